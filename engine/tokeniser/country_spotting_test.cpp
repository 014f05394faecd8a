/*
 * Checks the country table by itself, then country names in the tokeniser, then the spotting
 * requests from opening to answer. The tokeniser cases compare a whole address with its tokens and
 * so pin down where a name leaves the search and where it stays. Apart from the table test, each
 * sets up a TestKernel first, as the requests need a started kernel.
 */
#include "engine/tokeniser/country_spotting.h"

#include "engine/tokeniser/testing/test_tokeniser.h"

namespace tokeniser {
namespace {

TEST(CountryTable, KnowsKindsAndVariants) {
  // Counted from 0, GBR is row 24; a new code put before it would shift this number.
  EXPECT_EQ(TOKLookupCountry("gbr").index, 24);
  EXPECT_EQ(TOKLookupCountry("WLS").kind, DataSetKind::kGbr);
  EXPECT_EQ(TOKLookupCountry("GBRX").index, 0);
  EXPECT_EQ(TOKCountryGroupSize(DataSetKind::kGbr), 6u);
  EXPECT_EQ(TOKCountryRowOfGroup(DataSetKind::kUsa, 1).code, "USE");
  // kUsa has just the rows USA and USE, so position 2 lies past the group's end.
  EXPECT_EQ(TOKCountryRowOfGroup(DataSetKind::kUsa, 2).index, 0);
}

TEST(CountryNames, OnlyTheOwnCountryLeavesTheSearch) {
  TestKernel kernel;
  // Round brackets around a whole token mark a country taken out of the search; the one in "Ville
  // (96100" comes from the input. Position matters: England on the first of three lines goes, but
  // on the first of two it stays. A foreign name such as France stays for kGbr. For kFrx the F-
  // before a final postcode is dropped, yet "F-96100 Ville" is left whole.
  const struct {
    DataSetKind kind;
    TokenCase row;
  } rows[] = {
      {DataSetKind::kGbr, {"High Street,Anytown,U.K.", "High Street|Anytown|(U.K.)"}},
      {DataSetKind::kGbr, {"High Street,Ely United Kingdom", "High Street|Ely|(United Kingdom)"}},
      {DataSetKind::kGbr, {"High Street,France", "High Street|France"}},
      {DataSetKind::kGbr, {"England,High Street", "England|High Street"}},
      {DataSetKind::kGbr, {"England,High Street,Ely", "(England)|High Street|Ely"}},
      {DataSetKind::kGbr, {"France,High Street,Ely", "France|High Street|Ely"}},
      {DataSetKind::kLpg, {"High Street,Wales,AB1", "High Street|(Wales)|AB1"}},
      {DataSetKind::kGbr, {"High Street,New South Wales", "High Street|New South Wales"}},
      {DataSetKind::kAus, {"High Street,New South Wales", "High Street|New South Wales"}},
      {DataSetKind::kAug, {"High Street,New South Wales", "High Street|New South Wales"}},
      {DataSetKind::kSgp, {"High Street,Singapore", "High Street|L11=Singapore"}},
      {DataSetKind::kGbr, {"High Street Ely UK", "High Street Ely|(UK)"}},
      {DataSetKind::kGbr, {"12 High Street Ely England", "12 High Street Ely|(England)"}},
      {DataSetKind::kGbr, {"Research UK,High Street,Ely", "Research UK|High Street|Ely"}},
      {DataSetKind::kGbr, {"Road,Ely,England UK", "Road|Ely|(England)|(UK)"}},
      {DataSetKind::kLpg, {"Road,Ely,England,UK", "Road|Ely|(England)|(UK)"}},
      {DataSetKind::kGbr, {"Road,Wales,Ely,UK", "Road|Wales|Ely|(UK)"}},
      {DataSetKind::kGbr, {"Road,Wales,Ely AB1 2CD,UK", "Road|Wales|Ely AB1 2CD|(UK)"}},
      {DataSetKind::kAus,
       {"Road,Ely,New South Wales,Australia", "Road|Ely|New South Wales|(Australia)"}},
      {DataSetKind::kFrx, {"Rue,Ville F-96100", "Rue|Ville 96100"}},
      {DataSetKind::kFrx, {"Rue,Ville F-96100,France", "Rue|Ville 96100|(France)"}},
      {DataSetKind::kLux, {"Rue,L-9991 Ville Luxembourg", "Rue|L-9991 Ville|(Luxembourg)"}},
      {DataSetKind::kFrx, {"Rue,F-96100 Ville", "Rue|F-96100 Ville"}},
      {DataSetKind::kFrx, {"Rue,D-96100", "Rue|D-96100"}},
      {DataSetKind::kFrx, {"Rue,Ville (F96100", "Rue|Ville (96100"}},
      {DataSetKind::kGbr, {"Road,F96100", "Road|F96100"}},
      {DataSetKind::kDeu, {"Weg 1,Stadt DE", "Weg 1|Stadt|(DE)"}},
      {DataSetKind::kUsa, {"Road,Ely,DE", "Road|Ely|DE"}},
  };
  for (const auto& [kind, row] : rows)
    EXPECT_EQ(TestTokeniser(kind, "").Cut(row.input), row.tokens);

  EXPECT_EQ(TestTokeniser().Cut("High Street,Ely AB1 2CD Great Britain"),
            "High Street|Ely AB1 2CD|(Great Britain)");
  EXPECT_EQ(TestTokeniser().Cut("High Street,Ely,England AB1 2CD"),
            "High Street|Ely|(England)|AB1 2CD");
  // One name on each side of the postcode: both go, while Wales stayed above where Ely stood
  // between it and the postcode.
  EXPECT_EQ(TestTokeniser().Cut("High Street,Ely,Scotland,AB1 2CD,Great Britain"),
            "High Street|Ely|(Scotland)|AB1 2CD|(Great Britain)");
  EXPECT_EQ(TestTokeniser().Cut("High Street,Ely UK AB1 2CD"), "High Street|Ely|(UK)|AB1 2CD");
}

TEST(CountryNames, AreKeptForTheDataWhereTheyMayBelongToALongerName) {
  TestKernel kernel;
  const struct {
    DataSetKind kind;
    TokenCase row;
    // What the block's country_within must hold. Empty stands both for a name that was taken out,
    // as in "Ely UK", and for no country name at all, as in "Great Ely"; France in "Ville en
    // France" stays among the tokens and is recorded here.
    std::string_view kept;
  } rows[] = {
      {DataSetKind::kFrx, {"Rue,Ville en France", "Rue|Ville en France"}, "France"},
      {DataSetKind::kGbr, {"Road,Great Ely AB1 2CD", "Road|Great Ely AB1 2CD"}, ""},
      {DataSetKind::kGbr, {"Road,Merry England AB1 2CD", "Road|Merry England AB1 2CD"}, "England"},
      {DataSetKind::kGbr, {"Road,Ely AB1 2CD England", "Road|Ely AB1 2CD|(England)"}, ""},
      {DataSetKind::kGbr, {"Road,Ely,England", "Road|Ely|(England)"}, ""},
      {DataSetKind::kGbr, {"Road,Ely UK", "Road|Ely|(UK)"}, ""},
      {DataSetKind::kLux, {"Rue,Luxembourg", "Rue|Luxembourg"}, "Luxembourg"},
      {DataSetKind::kSgp, {"Road,Little Singapore", "Road|Little|L11=Singapore"}, ""},
  };
  for (const auto& [kind, row, kept] : rows) {
    TestTokeniser tokeniser(kind);
    TOKTokenise request{.instance = tokeniser.instance.get(),
                        .text = row.input,
                        .country = CountryName::kStaysWithin};
    EXPECT_EQ(TOKDispatch(request), 0);
    EXPECT_EQ(tokeniser.Tokens(), row.tokens);
    EXPECT_EQ(tokeniser.instance->block.country_within, kept) << row.input;
  }
}

TEST(CountrySpotting, NamesTheInstalledVariant) {
  TestKernel kernel;
  // One text serves as settings and as layout. It has a section Form with two input lines but none
  // called Free, so the cases can run with and without defined lines.
  KXIni settings =
      kernel::IniFromText("[Form]\nInputLineCount=2\nInputLine1=O11\nInputLine2=X11\n");
  const TOKCountryRow installed[] = {TOKLookupCountry("GBR"), TOKLookupCountry("FRX")};
  auto spot = [&](const char* layout, std::string_view text, DataSetKind current, bool cities) {
    // Each call opens a fresh instance, so no case sees the block of an earlier one.
    CSPOpen open{&settings, &settings, "", layout};
    EXPECT_EQ(CSPHandleRequest(open), 0);
    CSPSpot request{open.instance.get(), text, current, cities, installed};
    EXPECT_EQ(CSPHandleRequest(request), 0);
    return request.country.code;
  };
  // The tokens field holds the expected country code here; ^_^ is the code of row 0, for no
  // country. DEU and TTO are not installed and come back under their own codes, TTO although the
  // table has no such row.
  for (const TokenCase& row :
       std::initializer_list<TokenCase>{{"Weg 1,Stadt,Deutschland", "DEU"},
                                        {"Weg 1,Stadt,D-10115", "DEU"},
                                        {"Germany 10115", "DEU"},
                                        {"France,1 Road,Ville", "FRX"},
                                        {"Norway,1 Road,Anytown", "^_^"},
                                        {"1 rue,Ville,France", "FRX"},
                                        {"1 Road,Trinidad and Tobago", "TTO"},
                                        {"1 Road,New South Wales", "AUS"},
                                        {"1 Road,Belfast,N. Ireland", "GBR"},
                                        {"1 Road,Anytown,GBR", "GBR"},
                                        {"1 Road,New Holland", "^_^"},
                                        {"1 rue,Paris", "^_^"},
                                        {"", "^_^"}}) {
    EXPECT_EQ(spot("Free", row.input, DataSetKind::kGbr, false), row.tokens) << row.input;
  }
  // With cities allowed Paris is enough; the same line gave ^_^ above without them.
  EXPECT_EQ(spot("Free", "1 rue,Paris", DataSetKind::kLpg, true), "FRX");
  EXPECT_EQ(spot("Free", "1 Road,Holland", DataSetKind::kUsa, false), "^_^");
  EXPECT_EQ(spot("Free", "1 Road,Scotland", DataSetKind::kUsa, false), "GBR");  // is installed
  // On the second line of the Form layout Holland counts, though under Free it did not.
  EXPECT_EQ(spot("Form", "Firm,Holland", DataSetKind::kUsa, false), "NLD");
  // The code is found in small letters, and France on the first line of the form does not win over
  // it.
  EXPECT_EQ(spot("Form", "France,nzl", DataSetKind::kGbr, false), "NZL");
}

}  // namespace
}  // namespace tokeniser
