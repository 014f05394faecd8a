#include "engine/tokeniser/testing/test_tokeniser.h"

namespace tokeniser {
namespace {

constexpr char kFiveDigits[] = "PostcodeFormats=1\nPostcodeFormat1=PAT:NNNNN\n";

template <typename Rules, typename... Arguments>
void ExpectRules(TestTokeniser&& tokeniser, std::initializer_list<TokenCase> rows,
                 Arguments... arguments) {
  for (const TokenCase& row : rows) {
    tokeniser.Prepare(row.input);
    tokeniser.Run<Rules>(arguments...);
    EXPECT_EQ(tokeniser.Tokens(), row.tokens);
  }
}

TEST(CountryRules, Britain) {
  TestKernel kernel;
  ExpectRules<TOKRulesGBR>(
      TestTokeniser(),
      {{"2F1 9 Castle Terrace,Newport Sample EH97 1SA,United Kingdom",
        "P12,P21,P22=2F1|9 Castle Terrace|Newport Sample|C11=EH97 1SA|(United Kingdom)"},
       {"2F1 9 Castle Terrace,Anytown", "2F1 9 Castle Terrace|Anytown"},
       {"G/L,9 Castle Terrace,Glasgow", "P12,P21,P22=G/L|9 Castle Terrace|Glasgow"},
       {"9 Castle Terrace 2F1,Glasgow", "9 Castle Terrace|P12,P21,P22=2F1|Glasgow"},
       {"9 2F1 Castle Terrace,Glasgow", "9|P12,P21,P22=2F1|Castle Terrace|Glasgow"},
       {"2/1 Castle Terrace,Glasgow", "2/1 Castle Terrace|Glasgow"},
       {"12A  -  14 High Street,Anytown", "12A-14 High Street|Anytown"},
       {"Unit- 14 High Street,Anytown", "Unit- 14 High Street|Anytown"}},
      "-");
}

TEST(CountryRules, BritishTelephoneNumbers) {
  TestKernel kernel;
  ExpectRules<TOKRulesGBR>(TestTokeniser(DataSetKind::kGbr, "", "InputLineCount=1\nInputLine1=T11"),
                           {{"(01632) 960040", "01632960040"},
                            {"01632 960040 / 07700 900123", "01632960040|07700900123"},
                            {"01632 960040, 07700 900123", "01632960040|07700900123"},
                            {"none", "(none)"}},
                           "-");
}

TEST(CountryRules, Denmark) {
  TestKernel kernel;
  ExpectRules<TOKRulesDNK>(TestTokeniser(DataSetKind::kDnk, ""),
                           {{"12 3 Vej,By", "12 3 Vej|By"},
                            {"By,Vej 12 3", "By|Vej 12 3"},
                            {"Vej 12 1099 By,Danmark", "Vej 12 1099 By|(Danmark)"}});

  TestTokeniser tokeniser(DataSetKind::kDnk, "");
  tokeniser.Cut("Strandvej 12A  3 tv,By");
  tokeniser.Run<TOKRulesDNK>();
  const std::vector<TOKToken>& tokens = tokeniser.instance->block.tokens;
  EXPECT_EQ(tokeniser.Tokens(), "Strandvej 12A|3 tv|By");
  EXPECT_EQ(ItemsText(tokens[0].determined), "P11,P12,P22,P31,S11,B11,B12");
  EXPECT_EQ(ItemsText(tokens[1].determined), "P11,P12,P21,P22,P31,S11,B11,B12");
}

TEST(CountryRules, Singapore) {
  TestKernel kernel;
  TestTokeniser tokeniser(DataSetKind::kSgp, kFiveDigits);
  tokeniser.Prepare("Block 5,Sample Road,12345");
  tokeniser.Run<TOKRulesSGP>();
  const std::vector<TOKToken>& tokens = tokeniser.instance->block.tokens;
  EXPECT_TRUE(tokens[0].determined.IsUnrestricted());
  EXPECT_EQ(tokens[1].determined.mask, ObjectBits(datafiles::kPremise, datafiles::kStreet,
                                                  datafiles::kPoBox, datafiles::kPlace));
}

TEST(CountryRules, France) {
  TestKernel kernel;
  ExpectRules<TOKRulesFRX>(
      TestTokeniser(DataSetKind::kFrx, kFiveDigits + std::string("NonDepartementWords=CEDEX,RUE")),
      {{"12-14 rue Haute,Ville", "12-14 rue Haute|Ville"},
       {"12/8 rue Haute,Ville", "12/8 rue Haute|Ville"},
       {"12/132 rue Haute,Ville", "12/132 rue Haute|Ville"},
       {"2/17 rue Haute,Ville", "2/17 rue Haute|Ville"},
       {"12/14 rue Haute,Ville", "12-14 rue Haute|Ville"},
       {"12 rue Haute,Ville 96", "12 rue Haute|Ville|L11=96"},
       {"12 rue Haute,6 Ville", "12 rue Haute|L11=06|Ville"},
       {"12 rue Haute,Ville,96", "12 rue Haute|Ville|L11=96"},
       {"12 rue Haute,Ville Cedex 9", "12 rue Haute|Ville Cedex 9"},
       {"12 rue Haute,Ville,App 9", "12 rue Haute|Ville|App 9"},
       {"17 rue du 8 Mai,96100", "17 rue du 8 Mai|C11=96100"},
       {"12 rue Haute,96100", "12 rue Haute|C11=96100"}});
}

TEST(CountryRules, UnitedStates) {
  TestKernel kernel;
  const settings::Words premise_words = {"APT"};
  ExpectRules<TOKRulesUSA>(
      TestTokeniser(DataSetKind::kUsa, kFiveDigits + std::string("+OUT:NNNNN")),
      {{"1 Main St,Anytown NY 12395", "1 Main St|Anytown|L11=NY|C11=12395"},
       {"Firm,1 Main St,Apt 2,Anytown ny 12395", "Firm|1 Main St|Apt 2|Anytown|L11=ny|C11=12395"},
       {"1 Main St,Anytown West Virginia,USA", "1 Main St|Anytown|L12,L31,L32=West Virginia|(USA)"},
       {"1 Main St,Indianapolis", "1 Main St|Indianapolis"},
       {"1 Main St,Nyack", "1 Main St|Nyack"},
       {"12:14 Main St Apt# 5,# 6,a:1 Lot#7", "12-14 Main St Apt 5|#6|a:1 Lot#7"}},
      &premise_words);
}

TEST(CountryRules, Canada) {
  TestKernel kernel;
  ExpectRules<TOKRulesCAN>(
      TestTokeniser(DataSetKind::kCan, "SplitTokenSpotting=RR\n+GD"),
      {{"1 King St,Ville Colombie-Britannique", "1 King St|Ville|L13,L31,L32=Colombie-Britannique"},
       {"1 Terrace RR 2,Town", "1 Terrace|RR 2|Town"},
       {"1 Terrace RR Two,Town", "1 Terrace RR Two|Town"},
       {"Site 1 GD Town", "Site 1|GD Town"}});
}

}  // namespace
}  // namespace tokeniser
