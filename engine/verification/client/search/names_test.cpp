// Names that differ from the typed ones, in every country: one slip is forgiven, another name is
// never a sure answer, and a street is found by every form of its type.
#include "engine/verification/client/search/testing/test_client.h"
#include "samples/testing/settings_line.h"

namespace search_client {
namespace {

using Names = ClientTest;

// Tests that leave the engine out run with the default of TestClient.
constexpr uint32_t kBatch = framework::kBatchEngine, kVerification = framework::kVerificationEngine;

// Each row runs two searches on the same map, and the pair shows where forgiveness ends. "Anytwn"
// lacks one letter of Anytown and must still be sure, while "Sandytown" has two letters more than
// Anytown, s and d, and must not be.
TEST_F(Names, AnotherTownStreetOrFlatIsNeverSure) {
  struct Near {
    const char* map;
    uint32_t engine;
    // The slip has letters missing or swapped, and must be forgiven. The other is a plausible
    // address in its own right, close enough to be mistaken for the first.
    const char *slip, *another;
  };
  // In some rows more than a name differs. The second address for Singapore drops the 3 behind its
  // Avenue, so a street that lacks its number must not pass as sure either.
  for (const Near& row : std::initializer_list<Near>{
           {"GBR", kBatch, "12 High Street,Anytwn", "12 High Street,Sandytown"},
           {"WLS", kBatch, "2 High Street,Sampltown", "2 High Street,Stapletown"},
           {"IRL", kBatch, "Hillview,Knocksampel,Ballysample", "Hillview,Knockdimple,Ballysample"},
           {"NZL", kBatch, "14 Queen Street,Sampeton", "14 Queen Street,Dumpleton"},
           {"NZG", kBatch, "14 Queen Street,Sampeton", "14 Queen Street,Dumpleton"},
           {"AUG", kBatch, "12 High Street,Sampeton NSW", "12 High Street,Templeton NSW"},
           {"USA", kVerification, "123 Main St,Anytwn,NY", "123 Main St,Sandytown,NY"},
           {"USA", kVerification, "20 Elm St,Anytown,NY", "20 Elmhurst St,Anytown,NY 12395"},
           {"CAN", kVerification, "7 Lakeshroe Dr,Sampleville ON K9Z 4C3",
            "7 Lakeside Dr,Sampleville ON"},
           {"CAN", kVerification, "100 Mani St N,Sampleville ON", "100 Malton St N,Sampleville ON"},
           {"AUS", kBatch, "Sample House,High Street,Sampleton NSW",
            "Sampleton,High Street,Sampleton NSW"},
           {"SGF", kBatch, "36 Cotnoh Avenue 3,Singapore", "36 Contoh Avenue,Singapore"},
           {"DEU", kBatch, "Hauptstr. 3,Mustestadt", "Hauptstr. 3,Meisterstadt"},
           {"DEU", kBatch, "Am M\xFChlbach 7 Hinterhuas,Musterstadt",
            "Am M\xFChlbach 7 Vorderhaus,Musterstadt"},
           {"NLD", kBatch, "Hoofdstraat 5,Vorbeeldstad", "Hoofdstraat 5,Noordbeeldstad"},
           {"LUX", kVerification, "12 Avenue de la Gare,Modelagne",
            "12 Avenue de la Gare,Modersange"}}) {
    // Map and engine are set when the client is made, so each row needs one of its own. Both
    // searches of the row then run on it.
    const TestClient client({.map = row.map, .engine = row.engine, .scripted = false});
    // Only the last character is compared, which leaves open the letter that stands before it in
    // results such as "R9" and "O5".
    EXPECT_THAT(client.Search(row.slip), testing::EndsWith("9")) << row.slip;
    // This holds for a weaker answer and for none at all, since an empty result does not end in 9
    // either.
    EXPECT_THAT(client.Search(row.another), testing::Not(testing::EndsWith("9"))) << row.another;
  }
}

// The forms must work in both directions: "Dr" finds a street that is stored as "Drive" in New
// Zealand, and "Drive" finds one stored as "Dr" in Canada. The line shows the stored form,
// whatever was typed.
TEST_F(Names, AStreetIsFoundByTheFormsOfItsType) {
  struct Street {
    const char* map;
    uint32_t engine;
    const char *typed, *line;
  };
  for (const Street& row : std::initializer_list<Street>{
           {"IRL", kBatch, "8 Harbour Tce,Dublin 4", "8 Harbour Terrace"},
           {"NZL", kBatch, "20 Pohutukawa Dr,Sampleton", "20 Pohutukawa Drive"},
           {"SGF", kBatch, "35 Contoh Ave 3", "35 Contoh Avenue 3"},
           {"USA", kVerification, "Rural Route 1 Box 7,Anytown,NY", "RR 1 Box 7"},
           {"CAN", kVerification, "7 Lakeshore Drive,Sampleville ON", "7 Lakeshore Dr"}}) {
    const TestClient client({.map = row.map, .engine = row.engine, .scripted = false});
    EXPECT_THAT(client.Search(row.typed), testing::EndsWith("9")) << row.typed;
    // Lines() gives what the search just before it has led to, so the order of the two matters. A
    // part of the text is enough here, because town and postcode may stand around the street.
    EXPECT_THAT(client.Lines(), testing::HasSubstr(row.line));
  }
}

// Streets are named after people, whose given names few write out.
TEST_F(Names, AStreetIsFoundByInitials) {
  // A record that begins with a semicolon keeps the town of the one above. John and Jane Example
  // share the initial, the type and house 5, so only the postcode can tell them apart: with AB1
  // 1AB it is Jane, and without it neither may be chosen. South Sample Road alone has a 9, and
  // "Oak" is no initial of Oakley.
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:John Example^Street; C11:AB1 1AA; P11:5\n"
                     "; S11:Jane Example^Street; C11:AB1 1AB; P11:5\n"
                     "; S11:Mary Ann Sample^Road; C11:AB1 1AC; P11:5\n"
                     "; S11:Charles de Exemple^Road; C11:AB1 1AD; P11:5\n"
                     "; S11:Oakley Park^Road; C11:AB1 1AE; P11:5\n"
                     "; S11:South Sample^Road; C11:AB1 1AF; P11:9\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row :
       std::initializer_list<Row>{{"5 J. Example St,Sampleford,AB1 1AB", "5 Jane Example Street"},
                                  {"5 J. Example St,Sampleford", "Sampleford"},  // one or the other
                                  {"5 M. A. Sample Rd,Sampleford", "5 Mary Ann Sample Road"},
                                  {"5 M.A. Sample Rd Sampleford", "5 Mary Ann Sample Road"},
                                  {"5 Ch. de Exemple Rd,Sampleford", "5 Charles de Exemple Road"},
                                  {"5 Oak Park Road,Sampleford", "Sampleford"},
                                  {"9 S Sample Rd,Sampleford", "9 South Sample Road"}}) {
    // The result itself is not compared, because the rows mix streets that are found with streets
    // that must stay open. The lines tell the two apart.
    client.Search(row.input);
    // An expected "Sampleford" means that the town comes first, so no street line was filled in.
    // For the other rows the town and postcode may follow the street.
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string(row.expected))) << row.input;
  }
}

TEST_F(Names, AShortTownMayHaveTwoLettersSwapped) {
  // Both towns have a 5 High Street, so nothing but the town decides. Compared letter by letter,
  // "Okae" differs from Oake in two places of four, which is half the name, and yet it has to
  // count as one slip.
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Elmby; S11:High^Street; C11:AB1 1AA; P11:5\n"
                     "L21:Oake; S11:High^Street; C11:AB1 2AA; P11:5\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"5 High Street,Emlby", "5 High Street|Elmby"},
                                                   {"5 High Street,Elmyb", "5 High Street|Elmby"},
                                                   {"5 High Street,Okae", "5 High Street|Oake"}}) {
    client.Search(row.input);
    EXPECT_THAT(client.Lines(), testing::StartsWith(std::string(row.expected))) << row.input;
  }
}

// Each is an even number, as the houses are.
TEST_F(Names, ANumberedStreetIsNoOther) {
  // House 30 lies beyond the 20 where 6th Ave ends, but within the 40 of 8th Ave. A search for "30
  // 6th Ave" must therefore not move to 8th Ave just because the house exists there. In Exemple,
  // 12 fits the houses of 6e, so only the number of the street can rule out "12 8e Avenue".
  Install("CAN",
          "@set CAN date=15/03/2026\n@order\nX1 L1 L3 S1 C1 P1\n" +
              samples::SettingsLine("can", "can") +
              "@data\n"
              "X11:Canada; L11:ON; L31:Sampleville; S11:^6th^Ave; C11:K9Z 4A1; P11:{2..20/2}\n"
              "; S11:^8th^Ave; C11:K9Z 4A2; P11:{2..40/2}\n"
              "X11:Canada; L11:QC; L31:Exemple; S11:Avenue^6e; C11:J9Z 2E4; P11:{2..40/2}\n"
              "@dictionary\n");
  const TestClient client({.map = "CAN", .engine = kVerification, .scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"12 6th Ave,Sampleville ON", "R9"},
                                                   {"12 Sixth Ave,Sampleville ON", "R9"},
                                                   {"30 6th Ave,Sampleville ON", "O5"},
                                                   {"30 10th Ave,Sampleville ON", ""},
                                                   {"12 6e Avenue,Exemple QC", "R9"},
                                                   {"12 6i\xE8me Avenue,Exemple QC", "R9"},
                                                   {"12 8e Avenue,Exemple QC", ""}}) {
    // An empty string is expected where the town has no street of that number: a numbered street
    // one digit away is not offered instead.
    EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

TEST_F(Names, AFrenchStreetMayBeADay) {
  // Numbers stand in words in one street and in digits in the other, and each is typed the
  // opposite way. They also invite confusion with houses: 11 is a valid house in the range 1 to
  // 15, and the house 8 of the first search is the day in the name of the second street.
  Install("FRX", "@set FRX date=15/03/2026\n@order\nX1 L1 L2 C1 S1 P1\n" +
                     samples::SettingsLine("french", "frx") +
                     "@data\nX11:France; L11:96; L21:Villexemple; C11:96100; "
                     "S11:Rue^du^Onze Novembre; P11:{1..15}\n; S11:Rue^du^8 Mai 1945; P11:3\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.map = "FRX", .scripted = false});
  for (const char* typed : {"8 rue du 11 novembre Villexemple", "3 rue du huit mai 1945,96100"}) {
    EXPECT_EQ(client.Search(typed), "R9") << typed;
  }
}

// What lacks its number or its type may be any of them.
TEST_F(Names, AStreetWhoseNumberFollowsItsTypeIsNoOther) {
  // House 35 is in all three streets, and 36 only in Contoh Street 3. So "36 Contoh 3" fits a
  // single record, and still gets no more than R5, since the missing type was not confirmed by
  // what was typed.
  Install("SGF", "@set SGF date=15/03/2026\n@order\nX1 L1 S1 C1 P1\n" +
                     samples::SettingsLine("singapore", "sgf") +
                     "@data\n"
                     "X11:Singapore; L11:Singapore; S11:Contoh Avenue 3; C11:990035; P11:35\n"
                     "; S11:Contoh Street 3; C11:990335; P11:{35..36}\n"
                     "; S11:Contoh Road; C11:990435; P11:35\n@dictionary\n");
  const TestClient client({.map = "SGF", .scripted = false});
  for (const Row& row : std::initializer_list<Row>{{"35 Contoh Ave 3,Singapore", "R9"},
                                                   {"35 Contoh Avenue 3 Singapore", "R9"},
                                                   {"36 Contoh St 3,Singapore", "R9"},
                                                   {"36 Contoh 3,Singapore", "R5"},
                                                   {"35 Contoh,Singapore", "R5"}}) {
    EXPECT_EQ(client.Search(row.input), row.expected) << row.input;
  }
}

// "Village" and "Fort" are types too, where the type stands behind the name.
TEST_F(Names, AStreetOfQuebecEndsInItsName) {
  // SAMPLE_SETTINGS has to be a string literal, as the compiler joins it to the pieces beside it.
  // Each street has just a house 5, so the number can't help to choose, and the name behind the
  // type must do it.
  Install("CAN",
          "@set CAN date=15/03/2026\n@order\nX1 L1 L3 S1 C1 P1\n"
          "@settings file=\"" SAMPLE_SETTINGS "/common.ini\" \"" SAMPLE_SETTINGS
          "/can.ini\"\n@data\n"
          "X11:Canada; L11:QC; L12:Quebec; L31:Exemple; S11:Rue^du Village; C11:J9Z 2E4; P11:5\n"
          "; S11:Chemin^du Fort; C11:J9Z 2E5; P11:5\n; S11:Rue^Saint-Jean; C11:J9Z 2E6; P11:5\n"
          "@dictionary\n");
  const TestClient client({.map = "CAN", .engine = kVerification, .scripted = false});
  // The short form of Saint must be understood with a hyphen and with a blank.
  for (const char* street : {"rue du Village", "chemin du Fort", "rue St-Jean", "rue St Jean"}) {
    EXPECT_EQ(client.Search(std::string("5 ") + street + ",Exemple QC"), "R9") << street;
  }
}

// Two things are checked: that the street is found in spite of its type, and that the misspelt
// type is not reported as left over. In Danish and German the slip sits inside a joined word, as
// in "Havngeade" for Havnegade.
TEST_F(Names, AMisspeltTypeIsNoTextOfItsOwn) {
  struct Street {
    const char* map;
    uint32_t engine;
    const char *typed, *line;
  };
  // The German line is split behind \xDF because a hex escape takes in every hex digit that
  // follows: the e of "Stra\xDFe" would become part of the character.
  for (const Street& row : std::initializer_list<Street>{
           {"GBR", kBatch, "7 Station Rllad,Anytown", "7 Station Road"},
           {"LUX", kVerification, "7 Ruue Principale,Exemplerange", "7, Rue Principale"},
           {"FRX", kBatch, "4 Ruue des Ateliers,96100 Villexemple", "4 Rue des Ateliers"},
           {"FRX", kBatch, "3 Grande Ruue,96210 Saint-Modele", "3 Grande Rue"},
           {"DNK", kBatch, "Havngeade 9,1099 Proveby", "Havnegade 9"},
           {"DNK", kBatch, "Havneg 9,1099 Proveby", "Havnegade 9"},
           {"DEU", kBatch, "Hauptstrae 5,05999 Musterstadt",
            "Hauptstra\xDF"
            "e 5"},
           {"USA", kVerification, "123 Main Sretet,Anytown,NY", "123 Main St"},
           {"CAN", kVerification, "7 Lakeshore Dirve,Sampleville ON", "7 Lakeshore Dr"}}) {
    const TestClient client({.map = row.map, .engine = row.engine, .scripted = false});
    client.Search(row.typed);
    // Lines are divided by bars, and the one put in front gives the first line a border too. So
    // the whole line must match: "17 Station Road" would not pass for "7 Station Road".
    EXPECT_THAT("|" + client.Lines(), testing::HasSubstr("|" + std::string(row.line) + "|"));
    EXPECT_EQ(client.Unused(), "") << row.typed;
  }
}

// "Queen's" is Queens, and "and" is "&".
TEST_F(Names, SignsTellNoNamesApart) {
  // Houses 5, 7 and 9 share the street and postcode of the first record. Each search brings one
  // sign: an apostrophe in the street, one in the firm, and "and" for the & of a firm whose last
  // word, Florists, is left out and must not be missed.
  Install("GBR", "@set GBR date=15/03/2026\n@order\nL2 S1 C1 P1 O1\n" +
                     samples::SettingsLine("british", "gbr") +
                     "@data\n"
                     "L21:Sampleford; S11:Samples Park^Road; C11:AB1 1AA; P11:5\n"
                     "; P11:7; O11:Testers\n"
                     "; P11:9; O11:Tester & Daughters Florists\n"
                     "@dictionary\nbuiltin=yes\n");
  const TestClient client({.scripted = false});
  for (const char* typed :
       {"5 Sample's Park Road,Sampleford", "Tester's,7 Samples Park Road,Sampleford",
        "Tester and Daughters,9 Samples Park Road,Sampleford"}) {
    EXPECT_EQ(client.Search(typed), "R9") << typed;
    // A good result is not enough: no piece of a name, such as the s behind an apostrophe, may be
    // told of as left over.
    EXPECT_EQ(client.Unused(), "") << typed;
  }
}

// An operator is offered the street of that name, and told of the other type.
TEST_F(Names, AStreetOfAnotherTypeIsOffered) {
  // The last entry is what the operator should be told. Where the type is a word of its own, that
  // is the type alone, "Lane", but where it is joined to the name it is the whole word,
  // "Hauptweg".
  for (const auto& [map, typed, unused] : std::initializer_list<std::array<const char*, 3>>{
           {"CAN", "8 avenue Principale,Saint-Exemple QC", "avenue"},
           {"LUX", "3 avenue de l'Eglise,Modelange", "avenue"},
           {"GBR", "7 Station Lane,Anytown", "Lane"},
           {"DEU", "Hauptweg 5,Musterstadt", "Hauptweg"},
           {"DEU", "Bahnhofsallee 4,Musterstadt", "Bahnhofsallee"},
           {"DNK", "Havnevej 9,1099 Proveby", "Havnevej"},
           {"NLD", "Dijkstraat 3,Proefdam", "Dijkstraat"}}) {
    const TestClient client({.map = map, .engine = kVerification, .scripted = false});
    EXPECT_EQ(client.Search(typed), "R5") << typed;
    // Upper and lower case may differ from what was typed. The message adds the actual text, which
    // a failed EXPECT_TRUE would not show.
    EXPECT_TRUE(kernel::EqualNoCase(client.Unused(), unused)) << typed << ": " << client.Unused();
  }
}

// A saint may be taken for a woman, and whatever else stands before the hyphen is told of once.
TEST_F(Names, ATownIsFoundByWhatStandsBehindItsSaint) {
  const TestClient client({.map = "CAN", .engine = kVerification, .scripted = false});
  for (const char* town : {"Sainte-Exemple", "St-Exemple", "Saint Exemple"})
    EXPECT_EQ(client.Search(std::string("8 rue Principale,") + town + " QC"), "R9") << town;
  // The street and the rest of the town's name still lead to the address, but Mont is no form of
  // Saint, so the answer can't be sure.
  EXPECT_EQ(client.Search("8 rue Principale,Mont-Exemple QC"), "R5");
  // This belongs to the search right above. Comparing the whole text also rules out that Mont is
  // reported twice.
  EXPECT_EQ(client.Unused(), "Mont");
}

// "Rear" has two of the letters of Rue, the French type of Water Street.
TEST_F(Names, AWordOfThreeLettersMustBeExact) {
  const TestClient client({.map = "CAN", .engine = kVerification, .scripted = false});
  // First the French type must be shown to work for this street. Otherwise the next search would
  // prove nothing about Rear being confused with it.
  EXPECT_EQ(client.Search("3 rue Water,Sample Bay NB E9Z 1B1"), "R9");
  EXPECT_EQ(client.Search("3 Water St,Rear,Sample Bay NB E9Z 1B1"), "R5");
  EXPECT_EQ(client.Unused(), "Rear");
}

TEST_F(Names, ATownMayBeCalledLikeItsState) {
  // Both towns lie in the state of New York and have a 12 Main St. If "New York" were read as the
  // state only, either address would fit, so it must count as the town. "La Sample" begins with
  // what is also the postal code of Louisiana, and must not be taken for that state.
  Install(
      "USA",
      "@set USA date=15/03/2026\n@order\nX1 L1 L3 C1 S1 P1\n"
      "@settings file=\"" SAMPLE_SETTINGS "/common.ini\" \"" SAMPLE_SETTINGS
      "/usa.ini\"\n@data\n"
      "X11:United States; L11:NY; L12:New York; L31:New York; C11:12345; S11:^Main^St; P11:12\n"
      "X11:United States; L11:NY; L12:New York; L31:La Sample; C11:12346; S11:^Main^St; P11:12\n"
      "@dictionary\n");
  const TestClient client({.map = "USA", .engine = kVerification, .scripted = false});
  for (const char* town : {"New York", "New York,NY", "New York,New York", "La Sample"}) {
    EXPECT_EQ(client.Search(std::string("12 Main St,") + town), "R9") << town;
  }
}

}  // namespace
}  // namespace search_client
