// Names, suppression, moves and telephone numbers: the client with the real engine on the samples.
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "kernel/error.h"

namespace search_client {
namespace {

// The fixture for tests that search with a name in the first input line and often a telephone
// number in the fifth. Its helpers are protected because TEST_F derives a class from the fixture
// for each test. Clients are made with scripted off, so results depend on the sample data or on a
// set that the test has installed.
class MailingList : public ClientTest {
 protected:
  // Goes in front of the input lines as part of the settings. A line that begins with "+" goes on
  // with the Suppression list, so the order of these lines matters. The last line turns on the
  // following of moves: with GBRNCA listed but without NCOATracking, a person who has moved is
  // reported at the old address and no set passes.
  static constexpr char kSets[] =
      "Suppression=GBRNCA,1\n+GBRTPS,1\n+GBRMOR,2\n+GBRGSF,3\n+GBRMPS,4\nNCOATracking=Yes\n";

  // The caller's settings stand before the default input lines. The test with six input lines
  // relies on this: its own InputLineCount and InputLine keys come first and have to win over the
  // five that follow here.
  static ClientSetup Setup(const std::string& settings = {}, const std::string& map = "GBS") {
    // The extra lines name fields of GBRMPS, GBRMOR and GBRNCA, and are asked for with the map GBS
    // alone. An expected text such as "Mr John Specimen|7 Station Road, Anytown, AB1 3EF||Y" is
    // therefore name, address, an empty NoMail and a Deceased of "Y"; the empty fifth line leaves
    // no bar behind.
    const std::string rest =
        map != "GBS" ? "AddressLineCount=2\n"
                     : "AddressLineCount=5\nAddressLine3=W9,GBRMPS.NoMail\nAddressLine4=W9,GBRMOR."
                       "Deceased\nAddressLine5=W9,GBRNCA.AddressStatus\n";
    return {.map = map,
            .settings = settings +
                        "InputLineCount=5\nInputLine1=N00\nInputLine2=P00,S00,O00\n"
                        "InputLine3=L00\nInputLine4=C11\nInputLine5=T11\n",
            .layout = "AddressLine1=W40,N23,N21,N22,N11\nAddressLine2=W99,...\n" + rest,
            .scripted = false};
  }

  // With redirected set, the lines are those of the forwarding address; where nobody has moved
  // they are the lines of the address found.
  static std::string Lines(const TestClient& client, bool redirected = false) {
    std::string lines = client.Lines(redirected);
    // These two control characters are dropped from the copy so that expected texts can be written
    // as plain words.
    std::erase_if(lines, [](char c) { return c == '\x13' || c == '\x14'; });
    return lines;
  }

  // The sets that have passed with their levels; behind ">" those at the forwarding address.
  static std::string Passed(const TestClient& client, std::string_view input) {
    // Entries of group 0 are skipped, those of group 3 belong to the address that was found, and
    // an entry of another group gets the ">".
    constexpr uint16_t kNotForwarded = 0, kAddressItself = 3;
    // The search runs here, so a test that also checks the lines must call Lines after Passed and
    // gets those of the same search.
    client.Search(input);
    std::string passed;
    for (const auto& entry : client.Ask<UFEngineResult>().match_information) {
      if (entry.type != Information::kSuppressionItem || entry.group == kNotForwarded) continue;
      // Each item brings its own separator in front: "GBRNCA,1" in group 3 and "GBRMPS,1" in a
      // forwarded group make " GBRNCA,1 >GBRMPS,1". Trimming then takes off the leading space, and
      // with no items the result is empty.
      passed += (entry.group == kAddressItself ? " " : " >") + std::get<std::string>(entry.value);
    }
    return std::string(kernel::Trim(passed));
  }
};

// A name is filled in where one resident fits and otherwise stays as typed or is left out. "A
// Sample" becomes "Mr Alex Sample", but "J Specimen" stays, because both John and Jane live at 7
// Station Road. "Mrs J Specimen" is settled by the title and gets Jane's full name, though "Mr &
// Mrs Specimen" is kept as it is.
TEST_F(MailingList, ANameIsCompletedAsFarAsItIsCertain) {
  for (const char* map : {"GBN", "GBS"}) {
    const TestClient client(Setup({}, map));
    for (const Row& row : std::initializer_list<Row>{
             {"Alex Sample,12 High Street,Anytown,AB1 2CD", "Mr Alex Sample"},
             {"Mr. Alex Sample,12 High St,Anytown,", "Mr Alex Sample"},
             {"A Sample,12 High Street,Anytown,AB1 2CD", "Mr Alex Sample"},
             {"Sample,12 High Street,Anytown,AB1 2CD", "Sample"},
             {"SAMPLE ALEX,12 High Street,Anytown,AB1 2CD", "Mr Alex Sample"},
             {"Bob Other,12 High Street,Anytown,AB1 2CD", ""},
             {"Alex Sample,14 High Street,Anytown,AB1 2CD", ""},
             {",7 Station Road,Anytown,AB1 3EF", ""},
             {"John Specimen,7 Station Road,Anytown,AB1 3EF", "Mr John Specimen"},
             {"Mrs J Specimen,7 Station Road,Anytown,AB1 3EF", "Mrs Jane Mary Specimen"},
             {"Jane Specimen,7 Station Road,Anytown,AB1 3EF", "Jane Mary Specimen"},
             {"J Specimen,7 Station Road,Anytown,AB1 3EF", "J Specimen"},
             {"SPECIMEN J,7 Station Road,Anytown,AB1 3EF", "J Specimen"},
             {"Joan Specimen,7 Station Road,Anytown,AB1 3EF", "Joan Specimen"},
             {"Jhon Specimen,7 Station Road,Anytown,AB1 3EF", "Mr John Specimen"},
             {"Mr & Mrs Specimen,7 Station Road,Anytown,AB1 3EF", "Mr & Mrs Specimen"},
             {"Mr J & Mrs M Specimen,7 Station Road,Anytown,AB1 3EF", "Mr J & Mrs M Specimen"},
             {"Jane-Anne Specimen,7 Station Road,Anytown,AB1 3EF", "Jane-Anne Specimen"},
             {"Zo\xEB Specimen,7 Station Road,Anytown,AB1 3EF", "Zo\xEB Specimen"},
             {"John Jane Specimen,7 Station Road,Anytown,AB1 3EF", "John Jane Specimen"},
             {"Mr Mrs J Specimen,7 Station Road,Anytown,AB1 3EF", "Mr Mrs J Specimen"},
             {"J Peter Specimen,7 Station Road,Anytown,AB1 3EF", "J Peter Specimen"},
             {"J.P. Specimen,7 Station Road,Anytown,AB1 3EF", "J.P. Specimen"},
             {"Mr JP Specimen,7 Station Road,Anytown,AB1 3EF", "Mr John Specimen"},
             {"The late John Specimen,7 Station Road,Anytown,AB1 3EF", "The late John Specimen"},
             {"John Specimen Jnr,7 Station Road,Anytown,AB1 3EF", ""},
             {"John O'Specimen,7 Station Road,Anytown,AB1 3EF", ""},
             {"Mrs A Sample,12 High Street,Anytown,AB1 2CD", "Mrs A Sample"},
             {"Charlie Example,Flat 2 25 High Street,Anytown,AB1 2CD", "Charlie Example"},
             {"Morag Fisher,12 Harbour Road,Newport Sample,EH97 1SB", "Morag Fisher"},
         }) {
      // The code is R9 in all rows, also where the name is unknown at the address or does not come
      // back: a name must not lower the confidence in a sound address.
      EXPECT_EQ(client.Search(row.input), "R9") << map << ": " << row.input;
      const std::string lines = Lines(client);
      // Only the name is compared. An empty expectation means that the text begins with the bar,
      // as for Bob Other, who is not known at number 12.
      EXPECT_EQ(lines.substr(0, lines.find('|')), row.expected) << map << ": " << row.input;
    }
    // Searched again because the flags and the unused input belong to the last search, and the
    // loop has ended with another name.
    client.Search("Mrs A Sample,12 High Street,Anytown,AB1 2CD");
    EXPECT_NE(client.Number(Information::kDetailFlags) & DetailFlags::Gbr::kGenderConflict, 0u);
    // The title contradicts the data, which have Mr Alex Sample, but the name still counts as
    // used.
    EXPECT_EQ(client.Unused(), "");
  }
}

// Only what may be a person costs nothing.
TEST_F(MailingList, AFlatOrFirmInTheLineForNamesBelongsToTheAddress) {
  // Here code is the match letter with the confidence behind it, so R9 is a full match with a
  // postcode and R5 the same in doubt. The field line holds just the beginning of the address, and
  // unused joins the leftover texts with bars.
  struct Field {
    const char *map, *input, *code, *line, *unused;
  };
  // What is left over decides the confidence. "Seaview" alone could be a house and gives R5, while
  // "Seaview Kim" may be somebody's name and gives R9. "Kim Other Willow Barn" is split: the
  // person would cost nothing, but the barn brings it down to R5. A flat, firm or house that the
  // address does have moves into the address instead, as "Rose House" does.
  for (const Field& row : std::initializer_list<Field>{
           {"GBR", "Flat 2,25 High Street,Anytown,AB1 2CD", "R9", "Flat 2, ", ""},
           {"GBS", "\"J Nobody, Flat 2\",25 High Street,Anytown,AB1 2CD", "R9", "Flat 2, ",
            "J Nobody"},
           {"GBS", "J Nobody Flat 9,25 High Street,Anytown,AB1 2CD", "P5", "", "J Nobody|Flat 9"},
           {"GBR", "Ground Floor,12 High Street,Anytown,AB1 2CD", "R5", "", "Ground Floor"},
           {"GBR", "\"J Sample, Sample Bakery\",40 High Street,Anytown,AB1 2CE", "R9",
            "Sample Bakery, ", "J Sample"},
           {"GBR", "Anytown Dental Practice,42 High Street,Anytown,AB1 2CE", "R9",
            "Anytown Dental Practice, ", ""},
           {"GBR", "Rose House,High Street,Anytown,AB1 2CD", "R9", "Rose House, ", ""},
           {"GBR", "J Rose,25 High Street,Anytown,AB1 2CD", "R9", "Rose House, ", "J Rose"},
           // The data have a firm or building that is called so, at another address.
           {"GBR", "Seaview,12 High Street,Anytown,AB1 2CD", "R5", "", "Seaview"},
           {"GBR", "Anytown Gazette,42 High Street,Anytown,AB1 2CE", "N5", "", "Anytown Gazette"},
           {"GBR", "Seaview Kim,12 High Street,Anytown,AB1 2CD", "R9", "", "Seaview Kim"},
           {"GBR", "Kim Other Seaview,12 High Street,Anytown,AB1 2CD", "R9", "",
            "Kim Other Seaview"},
           {"GBR", "\"Seaview, Probe\",12 High Street,Anytown,AB1 2CD", "R9", "", "Seaview|Probe"},
           {"GBR", "Kim Other Willow Barn,12 High Street,Anytown,AB1 2CD", "R5", "",
            "Kim Other|Willow Barn"},
           {"GBN", "Specimen & Sons,7 Station Road,Anytown,AB1 3EF", "R5", "", "Specimen & Sons"},
           {"GBS", "Specimen Trust,7 Station Road,Anytown,AB1 3EF", "R5", "", "Specimen Trust"},
           {"NZL", "Unit 9,14 Queen Street,Sampleton,5998", "R5", "", "Unit 9"},
           {"WLS", "Ty Bach,5 Stryd Fawr,Trefsampl,AB7 1AA", "R5", "", "Ty Bach"},
           {"WLS", "Sue Capel,5 Stryd Fawr,Trefsampl,AB7 1AA", "R9", "", "Sue Capel"},
           {"DEU", "Muster Consulting,Hauptstr. 5,Musterstadt,05999", "R5", "",
            "Muster Consulting"},
           // A firm may stand beside the town or behind the postcode, too.
           {"AUS", ",20 Market Square,\"Sampleton NSW, Example Architects\",2998", "R9",
            "Example Architects, ", ""},
           {"AUS", ",20 Market Square,Sampleton NSW,\"2998, Sampleton Credit Union\"", "R9",
            "Sampleton Credit Union, ", ""},
           // And the house 1 is no Shop 1, in either place.
           {"AUS", ",\"Sample House, 1 High Street\",Sampleton NSW,2998", "R5", "1 High Street",
            "Sample House"},
           {"AUS", ",1 High Street,Sampleton NSW,\"2998, Sample House\"", "R5", "1 High Street",
            "Sample House"},
           {"FRX", "Marie Exemple,5 Impasse des Lilas,Villexemple,96100", "R9", "",
            "Marie Exemple"}}) {
    // A client for each row, since the map differs. It has no telephone line and a single output
    // line without names, so a flat or firm taken from the name field shows at the very start of
    // the text.
    const TestClient client({.map = row.map,
                             .settings = "InputLineCount=4\nInputLine1=N00\n"
                                         "InputLine2=P00,S00,O00\nInputLine3=L00\nInputLine4=C11\n",
                             .layout = "AddressLineCount=1\nAddressLine1=W99,...\n",
                             .scripted = false});
    EXPECT_EQ(client.Search(row.input), row.code) << row.input;
    // A row with an empty line accepts whatever address comes back, as every text begins with the
    // empty one; such rows are checked by code and unused input.
    EXPECT_THAT(client.Lines(), testing::StartsWith(row.line));
    EXPECT_EQ(client.Unused(), row.unused) << row.input;
  }
}

// The plain map GBR gives the standard, and the same inputs must then give identical answers with
// GBN, with GBS, and with GBS while the suppression sets are in use. No answer is written out
// here, so a change that affects all four alike goes unnoticed by this test.
TEST_F(MailingList, AdditionalSetsChangeNoAddressOfTheBaseData) {
  const auto answers = [](ClientSetup setup) {
    // The layout from Setup differs by map and prints names and fields of the sets, which would
    // make the answers differ even for the same address. The setup is a copy, so the caller's is
    // not touched.
    setup.layout = "AddressLineCount=1\nAddressLine1=W99,...\n";
    const TestClient client(setup);
    std::vector<std::string> all;
    // The inputs begin with a comma, which leaves the name empty: a name could choose a flat and
    // so change the address.
    for (const char* input :
         {",12 High Street,Anytown,AB1 2CD", ",3 Mill Lane,Anytown,", ",5 Pill Lane,Anytown,",
          ",25 High Street,Anytown,", ",2 High Street,Anytown,AB1 2CD",
          ",Flat 2 25 High Street,Anytown,", ",99 High Street,Anytown,",
          ",Ivy Cottage Green Lane,Samplebury,", ",Mill Lane,Anytown,AB1 3HJ",
          ",42 High Street,Anytown,AB1 2CE", ",13 Castle Terrace,Newport Sample,"}) {
      // Code and lines go into one string, so an answer with the right address but another
      // confidence also counts as different.
      all.push_back(client.Search(input));
      all.back() += client.Lines();
    }
    return all;
  };
  const std::vector<std::string> expected = answers(Setup({}, "GBR"));
  EXPECT_EQ(answers(Setup({}, "GBN")), expected);
  EXPECT_EQ(answers(Setup()), expected);
  EXPECT_EQ(answers(Setup(kSets)), expected);
}

// Both people are typed at 25 High Street without a flat. Robin Example leads to Flat 2, whereas
// Bob Example, with the same surname, leaves the search at the house.
TEST_F(MailingList, ANameChoosesAFlatOnlyForOnePerson) {
  const TestClient client(Setup());
  for (const Row& row : std::initializer_list<Row>{
           {"Robin Example,25 High Street,Anytown,AB1 2CD", "Flat 2, Rose House, 25 High Street"},
           {"Bob Example,25 High Street,Anytown,AB1 2CD", "Rose House, 25 High Street"},
       }) {
    client.Search(row.input);
    const std::string lines = Lines(client);
    // The address must begin with the expected text, not just contain it. For Bob a wrongly chosen
    // flat would put "Flat 2, " before "Rose House" and fail.
    EXPECT_EQ(lines.substr(lines.find('|') + 1).find(row.expected), 0u) << lines;
  }
}

// An address that matches is not enough, the person must be the one listed. "J Specimen" passes no
// set because it may be John or Jane, but "Mr J Specimen" passes GBRMOR. A telephone number needs
// no name: "07700 900123 or 1632960012 x4" passes GBRTPS by its second number, although that lacks
// the leading zero and has an extension.
TEST_F(MailingList, SetsPassForThoseWhomTheyList) {
  // One client serves all rows, and rows that expect nothing follow rows with a hit, so a result
  // that survived into the next search would show up.
  const TestClient client(Setup(kSets));
  for (const Row& row : std::initializer_list<Row>{
           {"Mr Alex Sample,12 High Street,Anytown,AB1 2CD", "GBRMPS,1"},
           {"Bob Other,12 High Street,Anytown,AB1 2CD", ""},
           {"Alex Sample,14 High Street,Anytown,AB1 2CD", ""},
           {"Alex Sample,12 Hgih Stret,Anytwn,AB1 9XX", ""},  // the address is in doubt
           {"Jane Specimen,7 Station Road,Anytown,AB1 3EF", ""},
           {"J Specimen,7 Station Road,Anytown,AB1 3EF", ""},
           {"Mr J Specimen,7 Station Road,Anytown,AB1 3EF", "GBRMOR,1"},
           {"Mr E Example,Ivy Cottage Green Lane,Sample Green,AB2 5LW", ""},
           {"Robert Sample,12 High Street,Anytown,AB1 2CD", ""},
           {"Edith Example,Ivy Cottage Green Lane,Sample Green,AB2 5LW", "GBRMOR,1"},
           {"Terry Gone,7 Mill Lane,Anytown,", "GBRGSF,1"},
           {"Pat Gone,7 Mill Lane,Anytown,", ""},
           {"Terry Gone-Away,7 Mill Lane,Anytown,", ""},
           {",14 High Street,Anytown,AB1 2CD,01632 960012", "GBRTPS,1"},
           {",14 High Street,Anytown,AB1 2CD,01632 960999", ""},
           {",14 High Street,Anytown,AB1 2CD,07700 900123 or 1632960012 x4", "GBRTPS,1"},
           {"John Specimen,7 Station Road,Anytown,AB1 3EF", "GBRMOR,1"},
       }) {
    EXPECT_EQ(Passed(client, row.input), row.expected) << row.input;
  }
  // Reads the lines of the last row's search, John Specimen: a person on the list still gets his
  // full name and address, with the mark in the fourth line.
  EXPECT_EQ(Lines(client), "Mr John Specimen|7 Station Road, Anytown, AB1 3EF||Y");
}

// In each house somebody has died who has nearly the name of somebody else.
TEST_F(MailingList, NobodyIsCalledDeadForAnother) {
  // The residents come first, under GBRNAM, and the dead are added under GBRMOR. House 2 has two
  // men called David Jones whose N24 ranges, 195001- and 198001-, overlap; the ranges of the two
  // Jane Prices in house 3 follow one another. House 4 has no resident on record.
  std::string set =
      "@set GBR date=15/03/2026\n@order\nX1 L1 L2 S1 C1 P1\n"
      "@settings file=\"" SAMPLE_SETTINGS "/common.ini\" \"" SAMPLE_SETTINGS
      "/british.ini\" \"" SAMPLE_SETTINGS
      "/gbr.ini\"\n@data\n"
      "X11:United Kingdom; L21:Anytown; S11:High^Street; C11:AB1 2CD; P11:{1..6}\n"
      "@ads GBRNAM key=GBN\n@order\nP1 N1 N2\n"
      "L21:Anytown; S11:High^Street; P11:1; N11:Brown; N21:Sarah; N23:Mrs\n"
      "L21:Anytown; S11:High^Street; P11:2; N11:Jones; N21:David; N23:Mr; N24:195001-\n"
      "; N11:Jones; N21:David; N23:Mr; N24:198001-\n"
      "L21:Anytown; S11:High^Street; P11:3; N11:Price; N21:Jane; N23:Mrs; N24:199001-200001\n"
      "; N11:Price; N21:Jane; N23:Ms; N24:200002-\n"
      "L21:Anytown; S11:High^Street; P11:5; N11:Thomas; N21:Cy\n"
      "L21:Anytown; S11:High^Street; P11:6; N11:Probeley; N21:Anne; N23:Mrs\n"
      "; N11:Probeley; N21:Anne-Marie; N23:Miss\n"
      "@suppression GBRMOR desc=Mortalities\nConfidLev type=number max=3\nDeathDate type=date "
      "max=8\n"
      "@ads GBRMOR key=MOR suppression=yes\n@order\nP1 N1 N2\n";
  // Each text starts with the house number, which completes the "P11:" that the loop puts before
  // it. The records must come after the last @order line in the set, which orders the fields of
  // GBRMOR.
  for (const char* dead :
       {"1; N11:Green; N21:Sarah", "2; N11:Jones; N21:David", "3; N11:Price; N21:Jane",
        "4; N11:Dunn; N21:Anne-Marie", "5; N11:Thomas; N21:James", "6; N11:Probeley; N21:Anne"}) {
    set += "L21:Anytown; S11:High^Street; P11:" + std::string(dead) +
           " +GBRMOR.ConfidLev=9 +GBRMOR.DeathDate=20240104\n";
  }
  Install("GBR", set, {"GBRNAM", "GBRMOR"});
  // Made after Install, because a client opens its data when it is constructed, as the test of the
  // missing file shows by its status.
  const TestClient client(Setup("Suppression=GBRMOR,1\n", "GBR"));
  // A doubt about who is meant has to end in no set. "David Jones" fits two people, "Sarah
  // Green-Brown" may be the living Sarah Brown, and "James Thomas III" or "JR" points to a
  // relative. Word order, a middle initial or name such as "Peter", and honours such as OBE or "BA
  // (Hons)" leave James Thomas recognisable, but "UK" and "CO" do not.
  for (const Row& row : std::initializer_list<Row>{
           {"Sarah Green,1 High Street,Anytown,", "GBRMOR,1"},
           {"Sarah Green-Brown,1 High Street,Anytown,", ""},
           {"Sarah Brown nee Green,1 High Street,Anytown,", ""},
           {"David Jones,2 High Street,Anytown,", ""},
           {"Jane Price,3 High Street,Anytown,", "GBRMOR,1"},
           {"Mrs A Dunn,4 High Street,Anytown,", "GBRMOR,1"},
           {"Anne Marie Dunn,4 High Street,Anytown,", "GBRMOR,1"},
           {"Anne Dunn,4 High Street,Anytown,", ""},
           {"Thomas James,5 High Street,Anytown,", "GBRMOR,1"},
           {"THOMAS J,5 High Street,Anytown,", "GBRMOR,1"},
           {"James Peter Thomas OBE,5 High Street,Anytown,", "GBRMOR,1"},
           {"James Thomas J.P.,5 High Street,Anytown,", "GBRMOR,1"},
           {"James Thomas BA (Hons),5 High Street,Anytown,", "GBRMOR,1"},
           {"James Thomas UK,5 High Street,Anytown,", ""},
           {"JAMES THOMAS CO,5 High Street,Anytown,", ""},
           {"Mr James Mr Peter Thomas,5 High Street,Anytown,", ""},
           {"James v. Thomas,5 High Street,Anytown,", ""},
           {"james p thomas,5 High Street,Anytown,", "GBRMOR,1"},
           {"James Cy Thomas,5 High Street,Anytown,", ""},
           {"James Ann Thomas,5 High Street,Anytown,", ""},
           {"James Thomas III,5 High Street,Anytown,", ""},
           {"THOMAS JAMES JR,5 High Street,Anytown,", ""},
           {"James van Thomas,5 High Street,Anytown,", ""},
           {"James Smith Thomas,5 High Street,Anytown,", ""},
           {"Mrs Anne Probeley,6 High Street,Anytown,", "GBRMOR,1"},
           {"Anne-Marie Probeley,6 High Street,Anytown,", ""},
       }) {
    EXPECT_EQ(Passed(client, row.input), row.expected) << row.input;
  }
}

TEST_F(MailingList, NobodyPassesForAliveBecauseTheFileOfTheDeadIsMissing) {
  // A small set is installed so that GBRMOR has a file of its own that can be taken away.
  Install("GBR",
          "@set GBR date=15/03/2026\n@order\nL2 S1 P1\n@settings file=\"" SAMPLE_SETTINGS
          "/common.ini\" \"" SAMPLE_SETTINGS "/british.ini\" \"" SAMPLE_SETTINGS
          "/gbr.ini\"\n@data\nL21:Anytown; S11:High^Street; P11:1\n"
          "@suppression GBRMOR desc=Mortalities\nConfidLev type=number max=3\n"
          "@ads GBRMOR key=MOR suppression=yes\n@order\nP1 N1 N2\n"
          "L21:Anytown; S11:High^Street; P11:1; N11:Green; N21:Sarah +GBRMOR.ConfidLev=9\n",
          {"GBRMOR"});
  const ClientSetup setup = Setup("Suppression=GBRMOR,1\n", "GBR");
  // Shows first that setup and data are in order, so that the later failure can come from nothing
  // but the missing file. The temporary client is destroyed at the end of this statement, before
  // the file is removed.
  EXPECT_EQ(TestClient(setup).status, 0);
  // Remove returns false when there was no such file. The test must stop then, since the next
  // check would prove nothing.
  ASSERT_TRUE(std::filesystem::remove(kernel.folder.Path("GBRMOR.sdp")));
  // Opening fails as a whole. A client that merely went without the set would report nobody as
  // dead, and that looks just like a person who is not listed.
  EXPECT_EQ(TestClient(setup).status, kFileNotFound);
}

// Lists have "Master" and "Parents of" in the column for titles.
TEST_F(MailingList, BesideHisTitleAnyWordTellsSomebodyFromTheDead) {
  // Title, first name and surname have input lines of their own here, so the word in the title
  // column is known to be meant as one.
  const TestClient client(
      Setup("Suppression=GBRMOR,1\nInputLineCount=6\nInputLine1=N23\nInputLine2=N21\n"
            "InputLine3=N11\nInputLine4=P00,S00,O00\nInputLine5=L00\nInputLine6=C11\n"));
  // No title and a rank such as "Brigadier" leave John Specimen recognisable. "Mr Jnr" does not,
  // although it contains the right title.
  for (const Row& row : std::initializer_list<Row>{{"", "GBRMOR,1"},
                                                   {"Mr", "GBRMOR,1"},
                                                   {"Brigadier", "GBRMOR,1"},
                                                   {"Master", ""},
                                                   {"Mr Jnr", ""},
                                                   {"Parents of", ""}}) {
    // An empty title still leaves its comma in front, which keeps "John" in the second input line.
    const std::string typed =
        std::string(row.input) + ",John,Specimen,7 Station Road,Anytown,AB1 3EF";
    EXPECT_EQ(Passed(client, typed), row.expected) << row.input;
  }
}

TEST_F(MailingList, TheClientSaysHowWideAndHowLongADeathCounts) {
  // An expectation has Jane's result before the semicolon and Bob Other's behind it.
  // "GBRMOR,2;GBRMOR,3" is therefore a hit by family for her and by household for him, and ";" is
  // none for either. Level Family shuts Bob out, and a minimum confidence of 95 or a period of M6
  // shuts out Jane as well.
  for (const Row& row : std::initializer_list<Row>{
           {"SpecifyPeriod=No\n", ";"},
           {"SpecifyPeriod=No\nSuppressMinMatchLevel=Household\n", "GBRMOR,2;GBRMOR,3"},
           {"SpecifyPeriod=No\nSuppressMinMatchLevel=Family\n", "GBRMOR,2;"},
           {"SpecifyPeriod=No\nSuppressMinMatchLevel=Family\nSuppressMinConfidence=95\n", ";"},
           {"BereavementPeriod=M6\nSuppressMinMatchLevel=Family\n", ";"},
       }) {
    const TestClient client(Setup(kSets + std::string(row.input)));
    // Kept in a variable so that the two searches run in a fixed order; the operands of "+" may be
    // evaluated in either.
    const std::string family = Passed(client, "Jane Specimen,7 Station Road,Anytown,AB1 3EF");
    EXPECT_EQ(family + ";" + Passed(client, "Bob Other,7 Station Road,Anytown,"), row.expected)
        << row.input;
  }
}

TEST_F(MailingList, FollowsThoseWhoHaveMoved) {
  // Here passed is in the form that Passed returns, and forwarded_to holds the redirected lines
  // joined by bars.
  struct Move {
    std::string_view input, passed, forwarded_to;
  };
  const TestClient client(Setup(kSets));
  // In Chris Mover's row GBRNCA passes at the old address, and behind the ">" GBRMPS passes at the
  // new one, whose NoMail line is "Y". Val Stayer's record leads back to the same house and still
  // counts as a hit. Lee Walker's new address comes as three plain lines, not in the layout with a
  // name line.
  for (const Move& move : std::initializer_list<Move>{
           {"Chris Mover,3 Mill Lane,Anytown,AB1 3HJ", "GBRNCA,1 >GBRMPS,1 >GBRNCA,1",
            "|10 High Street, Samplebury, AB2 4JA|Y"},
           {"Ash Rover,3 Hill Lane,Anytown,AB1 3HL", "GBRNCA,1 >GBRMPS,1 >GBRNCA,1",
            "|Rose Cottage, Green Lane, Sample Green, Samplebury, AB2 5LW|Y"},
           {"Drew Wander,12A Station Road,Anytown,AB1 3EF", "GBRNCA,1 >GBRNCA,1",
            "|The Vicarage, Church Street, Samplebury, AB2 4JB|||F"},
           {"Val Stayer,9 Hill Lane,Anytown,AB1 3HL", "GBRNCA,1 >GBRNCA,1",
            "|9 Hill Lane, Anytown, AB1 3HL|||F"},
           {"Lee Walker,8 High Street,Samplebury,AB2 4JA", "GBRNCA,1 >GBRNCA,1",
            "3 Orchard View|Farther Sample|AB2 7QQ"},
           // Kim has not moved, and who "A" is, Ash or Alex, cannot be said.
           {"Kim Rover,3 Hill Lane,Anytown,AB1 3HL", "", "|3 Hill Lane, Anytown, AB1 3HL"},
           {"A Rover,3 Hill Lane,Anytown,AB1 3HL", "", "|3 Hill Lane, Anytown, AB1 3HL"},
           // The records say nothing of Lee Walker's family, and "Mover Smith" is none of the
           // Movers.
           {"Liam Walker,8 High Street,Samplebury,AB2 4JA", "",
            "|8 High Street, Samplebury, AB2 4JA"},
           {"Mover Smith,3 Mill Lane,Anytown,AB1 3HJ", "", "|3 Mill Lane, Anytown, AB1 3HJ"},
           // He has gone abroad.
           {"Finn Sailor,6 Harbour Road,Newport Sample,", "GBRNCA,1 >GBRNCA,1",
            "|6 Harbour Road, Newport Sample, EH97 1SB|||G"},
       }) {
    // Must come before the check of the lines, as this call does the search.
    EXPECT_EQ(Passed(client, move.input), move.passed) << move.input;
    EXPECT_EQ(Lines(client, true), move.forwarded_to) << move.input;
  }
  // Pat shares the surname and the old address with Chris but is not followed. The lines asked for
  // are those of the address itself, where the fifth line shows "!".
  client.Search("Pat Mover,3 Mill Lane,Anytown,AB1 3HJ");
  EXPECT_EQ(Lines(client), "|3 Mill Lane, Anytown, AB1 3HJ|||!");
}

TEST_F(MailingList, FollowsAbroadOrNowhereAsItIsTold) {
  {
    // With NCOATrackForeign the address abroad is given in its own lines and the status is "F";
    // the test above has the same man without it, and there he keeps his old address with "G". The
    // braces close this client before the next one is made.
    const TestClient client(Setup(std::string(kSets) + "NCOATrackForeign=Yes\n"));
    client.Search("Finn Sailor,6 Harbour Road,Newport Sample,");
    EXPECT_EQ(Lines(client, true), "Havnegade 7|1099 Pr\xF8veby|Danmark||F");
  }
  // GBRNCA is listed but NCOATracking is not set, so the move neither passes nor changes the
  // lines.
  const TestClient client(Setup("Suppression=GBRNCA,1\n"));
  EXPECT_EQ(Passed(client, "Chris Mover,3 Mill Lane,Anytown,AB1 3HJ"), "");
  EXPECT_EQ(Lines(client, true), "|3 Mill Lane, Anytown, AB1 3HJ");
}

// The number comes back without its space, "01632 960040" as "01632960040", and only if it belongs
// to the address found. Typed with 14 High Street it is dropped, and the code stays R9.
TEST_F(MailingList, ATelephoneNumberComesBackOnlyWithItsOwnAddress) {
  const TestClient client(Setup());
  for (const Row& row : std::initializer_list<Row>{
           {",Sample Bakery 40 High Street,Anytown,AB1 2CE,01632 960040",
            "|Sample Bakery, 40 High Street, Anytown, AB1 2CE|01632960040"},
           {",14 High Street,Anytown,AB1 2CD,01632 960040", "|14 High Street, Anytown, AB1 2CD"},
           {"Alex Sample,12 High Street,Anytown,AB1 2CD,01632 960012",
            "Mr Alex Sample|12 High Street, Anytown, AB1 2CD|01632960012"},
           {",7 Station Road,Anytown,AB1 3EF,01632 960107",
            "|7 Station Road, Anytown, AB1 3EF|01632960107"},
           {",70 Meadow Way,Anytown,,01632 960040", "|70 Meadow Way, Anytown, AB1 3HP"},
       }) {
    EXPECT_EQ(client.Search(row.input), "R9") << row.input;
    const LL2Data& data = *client.Ask<UFEngineResult>().data;
    const std::string number(datafiles::ElementName(data, {datafiles::kTelephoneKey}));
    // The bar is added only with a number, so an expected text that ends in the address also says
    // that no number came back.
    EXPECT_EQ(Lines(client) + (number.empty() ? "" : "|" + number), row.expected);
  }
  // A number by itself must not lead to an address, even one that the data know: the code may not
  // be a full match with a postcode.
  EXPECT_THAT(client.Search(",,,,01632 960040"), testing::Not(testing::StartsWith("R")));
}

}  // namespace
}  // namespace search_client
