// Australian addresses through the client and the real matching engine.
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "kernel/logs/engine_log.h"
#include "kernel/text/text.h"
#include "samples/testing/settings_line.h"

namespace search_client {
namespace {

using Aus = ElementFlags::Aus;

// A row that leaves road at zero still asserts something: none of the flags that Expect looks at
// may be set after its search.
struct Case {
  const char* input;
  const char* answer;  // the code, the confidence and the lines
  uint32_t road = 0;   // the flags that say by which stage, or why not
};

// Searches go to the real engine, since scripted is false. The fifth line holds L21, L11 and C11
// in that order, as in "Port Example VIC 3997", and the four before it take the rest. The layout
// is a field of its own, so a test can vary the settings without touching it.
ClientSetup Real(const char* map = "AUS", const char* settings = "",
                 uint32_t engine = framework::kBatchEngine) {
  return {map, engine, settings,
          "AddressLineCount=5\nAddressLine1=W30\nAddressLine2=W30\nAddressLine3=W30\n"
          "AddressLine4=W30\nAddressLine5=W40,L21,L11,C11\n",
          /*scripted=*/false};
}

// Joins the code and the lines into one text, such as "R9 12 High Street|Sampleton VIC 3998".
// Empty lines are skipped, because a short address does not fill the five that Real asks for.
std::string AnswerTo(const TestClient& client, std::string_view input) {
  std::string answer = client.Search(input);
  // A refusal is compared by its code alone. Expect still reads the flags afterwards, and they
  // tell kAmbiguous from kNoResult.
  if (answer == "K0") return answer;
  const std::string lines = client.Lines();
  char separator = ' ';
  for (const std::string_view line : kernel::Split(lines, '|')) {
    // std::exchange hands out the old separator and stores the bar, so a blank follows the code
    // and bars part the lines. The inner assignment needs its brackets, for += groups from the
    // right.
    if (!line.empty()) (answer += std::exchange(separator, '|')) += line;
  }
  return answer;
}

class Australia : public ClientTest {
 protected:
  // The flags read are those of the search that AnswerTo has just made, so the two checks of a row
  // must stay in this order. A failed check does not end the loop.
  static void Expect(const TestClient& client, std::span<const Case> cases) {
    // Flags outside this mask are not compared. "12 Hihg Street,Sampelton NSW 2998" can therefore
    // expect zero although two names are corrected; kStreetName and kLocality are checked in
    // FlagsSayWhatWasCorrected.
    constexpr uint32_t kRoads = Aus::kRescored | Aus::kBordering | Aus::kGroupMatch |
                                Aus::kLocalityMatch | Aus::kSecondarySwapped | Aus::kNoResult |
                                Aus::kAmbiguous;
    for (const Case& row : cases) {
      EXPECT_EQ(AnswerTo(client, row.input), row.answer) << row.input;
      EXPECT_EQ(client.Number(Information::kElementFlags) & kRoads, row.road) << row.input;
    }
  }

  // Installs streets that are hard to tell apart in the place of the samples.
  void InstallLookalikes(const std::string& more_settings = "") const {
    // A line that begins with a semicolon takes over the leading elements of the address above, so
    // "; P11:20" is 20 Cliff Street in Port Example. A backslash parts alternatives: Pier Road is
    // answered as Jetty Road. L23 lists the bordering localities; Farside has none, so it is
    // nobody's neighbour. {2..6/2} stands for 2, 4 and 6. What a test passes as more_settings
    // follows the country's own settings and must come before @data.
    const std::string set = "@set AUS date=15/03/2026 scheme=0\n@order\nL1 L2 C1 S1 P1 P3 P4\n" +
                            samples::SettingsLine("australian", "aus") + more_settings + R"(@data
L11:VIC; L21:Port Example; L23:Dunefield\Highmoor; C11:3997; C12:3997\3995; S11:Jetty^Road\Pier^Road; P11:4
; S11:Marine^Street; P11:8
; S11:Beach^Road; P11:2
; S11:Cliff^Street; P11:10-12
; P11:12-14
; P11:20
; P11:20-22
; S11:Elm^Street; P11:11
; S11:Noel^Avenue; P11:1
; P11:1; P41:Unit^{1..5}
; P11:7; P41:Unit^7
; P11:9; P31:Level^2; P41:Suite^{2..6/2}
; P11:5; P12:East Tower; P41:Unit^1; A11:R40000002
; P11:5; P12:West Tower; P41:Unit^1; A11:R40000003
; S11:First^Avenue; P11:1
; S11:Second^Avenue; P11:1
; S11:Third^Avenue; P11:1
; S11:Fourth^Avenue; P11:1
; S11:Dune^Lane; A11:G40000001 !id=G
L11:VIC; L21:Dunefield; L23:Port Example\Highmoor; C11:3997; C12:3997\3995; S11:Border^Road; P11:5
; S11:Sandy^Lane\Rabbit^Lane; P11:3
L11:VIC; L21:Highmoor; L23:Port Example; C11:3995; C12:3997; S11:Border^Road; P11:5
L11:VIC; L21:Farside; C11:3997; S11:Marine^Road; P11:8
; S11:Beech^Road; P11:6
@typedown
omit=L23 C12
@dictionary
apart=L23 C12
builtin=yes
)";
    // AUS is the map that Real opens by default. The client has to be made after this call to
    // search the lookalikes.
    Install("AUS", set);
  }
};

// There is a 12 High Street in Sampleton in NSW and in VIC. A state or a postcode decides between
// them; without either the code is M5 and the last line has just the name they share. "Nowhere
// Street" is kept as typed with kLocalityMatch, whereas "9 Nowhere", which has no street type,
// gives the locality alone.
constexpr Case kSampleCases[] = {
    {"12 High Street,Sampleton VIC", "R9 12 High Street|Sampleton VIC 3998"},
    {"12 High Street,NSW 2998", "R9 12 High Street|Sampleton NSW 2998"},
    {"12 High Street,Sampleton", "M5 12 High Street|Sampleton"},
    {"12 High St Sampleton NSW 2998", "R9 12 High Street|Sampleton NSW 2998"},
    {"12 High St Sampleton VIC,3998", "R9 12 High Street|Sampleton VIC 3998"},
    {"12 High Street Sampleton 2998", "R9 12 High Street|Sampleton NSW 2998"},
    {"12 Hihg Street,Sampelton NSW 2998", "R9 12 High Street|Sampleton NSW 2998"},
    {"12 High,Sampleton NSW 2998", "R9 12 High Street|Sampleton NSW 2998"},
    {"12 High Road,Sampleton NSW 2998", "P5 High Road|Sampleton NSW 2998", Aus::kLocalityMatch},
    {"12 High Street,Sampleton NSW 2999", "R5 12 High Street|Sampleton NSW 2998"},
    {"3 Station Road,Sampleton NSW 2998", "N5 3 Station Road|Sampleton NSW 2998"},
    {"Lot 7 Wattle Court,Sampleton NSW 2998", "R9 Lot 7|Wattle Court|Sampleton NSW 2998"},
    {"Lookout Lodge Summit Drive Mount Sample NSW",
     "R9 Lookout Lodge|Summit Drive|Mount Sample NSW 2996"},
    {"PO Box 3 Sampleton NSW 2998", "R9 PO Box 3|Sampleton NSW 2998"},
    {"Post Office Box 3,Sampleton NSW 2998", "R9 PO Box 3|Sampleton NSW 2998"},
    {"RMB 102,Exampleton NSW 2997", "R9 RMB 102|Exampleton NSW 2997"},
    {"Care PO Exampleton,Exampleton NSW 2997", "R9 Care PO Exampleton|Exampleton NSW 2997"},
    {"PO Box 1001,Anytown NSW 2999", "P5 Anytown NSW 2999"},

    {"2/14 High St,Sampleton NSW 2998", "R9 Unit 2|14 High Street|Sampleton NSW 2998"},
    {"12 Station Road South,Sampleton NSW 2998", "P5 Station Road South|Sampleton NSW 2998",
     Aus::kLocalityMatch},
    {"14 High Street,Sampleton NSW 3998", "P5 14 High Street|Sampleton NSW 2998"},
    {"2/14 High Street Sampleton 2998", "R9 Unit 2|14 High Street|Sampleton NSW 2998"},
    {"u 2 14 High St Sampleton NSW 2998", "R9 Unit 2|14 High Street|Sampleton NSW 2998"},
    {"Flat 2,14 High St,Sampleton NSW 2998", "R9 Unit 2|14 High Street|Sampleton NSW 2998"},
    {"Unit 9,3 High Street,Sampleton NSW 2998", "R5 Unit 9|3 High Street|Sampleton NSW 2998"},
    {"Unit 2,2nd Floor,14 High Street,Sampleton NSW 2998",
     "R5 Unit 2|14 High Street|Sampleton NSW 2998"},
    {"9/3 High Street,Sampleton NSW 2998", "R5 9/3 High Street|Sampleton NSW 2998"},
    {"Shed 4,3 High Street,Sampleton NSW 2998", "R5 3 High Street|Sampleton NSW 2998"},
    {"Shop 3,14 High Street,Sampleton NSW 2998", "R5 Shop 3|14 High Street|Sampleton NSW 2998",
     Aus::kSecondarySwapped},
    {"Shop 3,16 High Street,Sampleton NSW 2998",
     "R5 Sample House|Shop 3|16 High Street|Sampleton NSW 2998", Aus::kSecondarySwapped},
    {"Suite 1,Level 2,20 Market Square,Sampleton NSW",
     "R9 Sample Accountants|Exchange Tower|Suite 1, Level 2|20 Market Square|Sampleton NSW 2998"},
    {"Suite 1,Level 2,Exchange Tower,20 Market Square,Sampleton NSW",
     "R9 Sample Accountants|Exchange Tower|Suite 1, Level 2|20 Market Square|Sampleton NSW 2998"},
    {"2/20 Market Square,Sampleton NSW",
     "R5 Exchange Tower|Level 2|20 Market Square|Sampleton NSW 2998"},
    {"20 Market Square,Sampleton NSW", "R5 Exchange Tower|20 Market Square|Sampleton NSW 2998"},

    // Next door is another locality than was typed, and found without commas too.
    {"230 Creek Road,Sampleton NSW 2998", "R5 230 Creek Road|Exampleton NSW 2997", Aus::kBordering},
    {"230 Creek Road Sampleton NSW 2998", "R5 230 Creek Road|Exampleton NSW 2997", Aus::kBordering},
    {"100 George Street Sampleton NSW 2998", "P5 George Street|Sampleton NSW 2998",
     Aus::kLocalityMatch},
    // Sampleton has 5-7, so the 5 of Exampleton is not meant.
    {"5 High Street,Sampleton NSW 2998", "R5 Sampleton Bakery|5-7 High Street|Sampleton NSW 2998"},
    {"7 High Street,Sampleton 2998", "R5 Sampleton Bakery|5-7 High Street|Sampleton NSW 2998"},
    {"1-99 High Street,Sampleton NSW 2998", "P5 High Street|Sampleton NSW 2998", Aus::kGroupMatch},
    {"2-4 High Street,Sampleton NSW 2998", "R5 2 High Street|Sampleton NSW 2998"},
    // Both are neighbours, but the postcode is that of the other.
    {"230 Creek Road,Sampleton NSW 2999", "O5 Sampleton NSW"},

    {"99 High Street,Sampleton NSW 2998", "P5 High Street|Sampleton NSW 2998", Aus::kGroupMatch},
    {"9 Nowhere Street,Sampleton NSW 2998", "P5 Nowhere Street|Sampleton NSW 2998",
     Aus::kLocalityMatch},
    {"PO Box 99,Sampleton NSW 2998", "P5 PO Box 99|Sampleton NSW 2998", Aus::kLocalityMatch},
    {"Nowhere Street,Sampleton NSW 2998", "P5 Nowhere Street|Sampleton NSW 2998",
     Aus::kLocalityMatch},
    {"9 Nowhere,Sampleton NSW 2998", "P5 Sampleton NSW 2998"},
    {"Exampleton NSW 2997", "P9 Exampleton NSW 2997"},
    {"Mount Sample, NSW 2996", "P9 Mount Sample NSW 2996"}};

// One client goes through the table forwards and then backwards, so a row has different
// predecessors in the two passes. Anything left over from an earlier search that changes a later
// one shows as a wrong answer.
TEST_F(Australia, EachStageFindsItsAddressesWhateverWasSearchedBefore) {
  const TestClient client(Real());
  Expect(client, kSampleCases);

  // The second pass must give the same answers with these flags set. The variable outlives the
  // test and is put back below, which a failed row does not prevent.
  KXTraceFlags = 7;
  // A span needs contiguous elements, which reverse iterators do not offer, so the rows are copied
  // into a vector that lives until Expect returns.
  Expect(client, std::vector(std::rbegin(kSampleCases), std::rend(kSampleCases)));
  KXTraceFlags = 0;
}

TEST_F(Australia, FlagsSayWhatWasCorrected) {
  const TestClient client(Real());
  // Two names are misspelt and the state is left out, but 3998 belongs to the Sampleton in VIC.
  // That makes three corrections: street name, locality and state.
  client.Search("12 Hihg Street,Sampelton 3998");
  // Equality also forbids any further flag in the low twenty bits; the higher ones are not judged
  // here.
  EXPECT_EQ(client.Number(Information::kElementFlags) & 0xFFFFF,
            Aus::kStreetName | Aus::kLocality | Aus::kState);
  EXPECT_EQ(client.Number(Information::kDetailFlags), DetailFlags::Aus::kVic);

  client.Search("Shop 3,16 High Street,Sampleton NSW 2998");
  // The sample table expects kSecondarySwapped for this input. A unit type that was swapped still
  // counts as used, so nothing may be left over.
  EXPECT_EQ(client.Unused(), "");
}

// Read these rows against kSampleCases, where 99 High Street gives P5 with kGroupMatch.
// Certification=No drops the flag, DIDMatchesFull=Yes turns the code into R5, and CleaningAction=P
// also keeps the typed 99 in the line. RetainBorderingLocality=Yes leaves the typed Anytown in the
// answer, though 230 Creek Road is otherwise answered in Exampleton.
TEST_F(Australia, TheCallersSettingsChangeTheAnswer) {
  const struct {
    const char* settings;
    Case search;
  } rows[] = {
      {"Certification=No",
       {"99 High Street,Sampleton NSW 2998", "P5 High Street|Sampleton NSW 2998"}},
      {"DIDMatchesFull=Yes",
       {"99 High Street,Sampleton NSW 2998", "R5 High Street|Sampleton NSW 2998",
        Aus::kGroupMatch}},
      // What the data lack is in the lines, but not certain.
      {"CleaningAction=P",
       {"99 High Street,Sampleton NSW 2998", "R5 99 High Street|Sampleton NSW 2998",
        Aus::kGroupMatch}},
      {"CleaningAction=P",
       {"High Street,Sampleton NSW 2998", "R9 High Street|Sampleton NSW 2998", Aus::kGroupMatch}},
      {"RetainSecondaryType=No",
       {"Shop 3,14 High St,Sampleton NSW 2998", "R5 Unit 3|14 High Street|Sampleton NSW 2998"}},
      {"IdenticalFlatUnitTypes=Unit,Apartment",
       {"Flat 3,14 High St,Sampleton NSW 2998", "R9 Flat 3|14 High Street|Sampleton NSW 2998",
        Aus::kSecondarySwapped}},
      {"RetainBorderingLocality=Yes",
       {"230 Creek Road,Anytown NSW 2999", "R9 230 Creek Road|Anytown NSW 2999", Aus::kBordering}},
      {"RetainBorderingLocality=Yes",
       {"230 Creek Road,Exampleton NSW 2997", "R9 230 Creek Road|Exampleton NSW 2997"}},
      {"InputLineCount=4\nInputLine1=P00\nInputLine2=S00\nInputLine3=L00\nInputLine4=C00",
       {"12,High Street,Sampleton,3998", "R9 12 High Street|Sampleton VIC 3998"}}};
  for (const auto& row : rows) {
    // The messages in Expect show the input alone, and 99 High Street occurs under three settings.
    SCOPED_TRACE(row.settings);
    // Settings are part of a client's setup, so a row gets a client of its own. The braces make a
    // span of one case from a pointer and a count.
    Expect(TestClient(Real("AUS", row.settings)), {&row.search, 1});
  }
}

// Here the level is judged and not the code. 14 High Street has units in the samples, so without
// one it is kPremisePartial; a 99 is not found, which leaves kStreetPartial; 12 High St without a
// state fits two Sampletons, hence kSeveral. The last input has the parts in reverse order and
// must still be verified.
TEST_F(Australia, AnOperatorGetsTheStreetInThePlaceOfItsIdentifier) {
  using enum protocol::ResultStatus;
  const TestClient client(Real("AUS", "", framework::kVerificationEngine));
  for (const auto& [input, status] :
       {std::pair("2/14 High St,Sampleton NSW", kVerified),
        std::pair("14 High St,Sampleton NSW", kPremisePartial),
        std::pair("99 High St,Sampleton NSW", kStreetPartial),
        std::pair("12 High St,Sampleton", kSeveral),
        std::pair("2998 Sampleton,7 Station Road South", kVerified)}) {
    client.Search(input);
    EXPECT_EQ(client.Number(Information::kVerifyLevel), static_cast<uint32_t>(status)) << input;
  }
}

TEST_F(Australia, LookalikesAreToldApartOrRefused) {
  InstallLookalikes();
  // How well a number fits decides the confidence: 20 Cliff Street is an address of its own and
  // gives R9, while 22 is found just as the end of 20-22 and gives R5. 1 Noel Avenue is listed
  // with and without units, so the bare number is complete; 7 is listed with Unit 7 alone, so
  // without the unit it gives P9. Dune Lane has no numbers, so the answer to 2 Dune Lane is the
  // street.
  const Case cases[] = {
      {"4 Pier Road,Port Example VIC 3997", "R9 4 Jetty Road|Port Example VIC 3997",
       Aus::kRescored},
      {"3 Rabbit Lane,Highmoor VIC 3995", "R5 3 Sandy Lane|Dunefield VIC 3997",
       Aus::kRescored | Aus::kBordering},
      // Two neighbours have it.
      {"5 Border Road,Port Example VIC 3997", "K0", Aus::kAmbiguous},
      // Either the street's name or the locality is wrong.
      {"6 Beech Road,Port Example VIC 3997", "K0", Aus::kNoResult},
      {"8 Marine Street,Port Exampel VIC", "R9 8 Marine Street|Port Example VIC 3997"},

      {"20 Cliff Street,Port Example VIC", "R9 20 Cliff Street|Port Example VIC 3997"},
      {"20 Clif Street,Port Example VIC 3997", "R9 20 Cliff Street|Port Example VIC 3997"},
      {"22 Cliff Street,Port Example VIC", "R5 20-22 Cliff Street|Port Example VIC 3997"},
      {"11 Passefield Street,Port Example VIC 3997", "P5 Port Example VIC 3997"},
      // A slip in the first letters, which the dictionary does not forgive a certified search.
      {"4 eJtty Road,Port Example VIC 3997", "R9 4 Jetty Road|Port Example VIC 3997"},

      // Beside the street stands the number of the house, which the data lack.
      {"7 99 Noel Avenue,Port Example VIC", "P5 Noel Avenue|Port Example VIC 3997"},
      {"1 99 Noel Avenue,Port Example VIC", "P5 Noel Avenue|Port Example VIC 3997"},

      // The number of the house is that of a unit too.
      {"1 Noel Avenue,Port Example VIC", "R9 1 Noel Avenue|Port Example VIC 3997"},
      {"Unit 3,1 Noel Avenue,Port Example VIC", "R9 Unit 3|1 Noel Avenue|Port Example VIC 3997"},
      {"3/1 Nole Avenue,Port Example VIC 3997", "R9 Unit 3|1 Noel Avenue|Port Example VIC 3997"},
      {"7 Noel Avenue,Port Example VIC", "P9 7 Noel Avenue|Port Example VIC 3997"},
      {"Suite 6,Level 2,9 Noel Avenue,Port Example VIC",
       "R9 Suite 6, Level 2|9 Noel Avenue|Port Example VIC 3997"},
      // Each of its towers has one.
      {"Unit 1,5 Noel Avenue,Port Example VIC 3997",
       "P9 Unit 1|5 Noel Avenue|Port Example VIC 3997"},
      {"2 Dune Lane,Port Example VIC", "P5 Dune Lane|Port Example VIC 3997", Aus::kGroupMatch}};
  const TestClient client(Real());
  Expect(client, cases);
  // 12 ends the range 10-12 and begins 12-14, so neither address can be certain. The check rules
  // out R9 and leaves open which other code is returned.
  EXPECT_NE(client.Search("12 Cliff Street,Port Example VIC"), "R9");
}

// 6 Beech Road exists in Farside, which has the postcode 3997 too, but Beach Road in Port Example
// is one letter away. Either part of the input may be wrong, so the search is refused. Dunefield
// has no street like Marine Road, so there the house in Farside is given, with confidence 5.
TEST_F(Australia, WithoutADictionaryStageARivalStreetIsLookedFor) {
  InstallLookalikes("[Velmora]\nEngines=TDa\n+TDa\n+TDa\n+TDa\n+TDa\n+TDa\n+TDa\n");
  // Port Example has a Beach Road, and too many streets to try them all.
  const Case cases[] = {
      {"6 Rear Beech Road,Port Example VIC 3997", "K0", Aus::kNoResult},
      {"8 Rear Marine Road,Dunefield VIC 3997", "R5 8 Marine Road|Farside VIC 3997"}};
  Expect(TestClient(Real()), cases);
}

// A single stage with an edit distance of zero finds the street that is spelt correctly. "4 Jety
// Road" lacks a letter and no later stage makes up for it, so the answer falls back to the
// locality.
TEST_F(Australia, SettingsWithTooFewStagesEndTheSearchEarly) {
  InstallLookalikes(
      "[Velmora]\nSearchStageCount=1\nSearchModes=VFE\nEngines=BKSa\nTerms=A\nTermFilters=BF,\n"
      "EditDistance=DEF:0\nNecessaryTerms=NULL\nTermsNotPresent=NULL\nMinTerms=1\n"
      "StoppingConfidence=9\nStopAt=P11M.S11E\n");
  const Case cases[] = {{"4 Jetty Road,Port Example VIC", "R9 4 Jetty Road|Port Example VIC 3997"},
                        {"4 Jety Road,Port Example VIC 3997", "P5 Port Example VIC 3997"}};
  Expect(TestClient(Real()), cases);
}

// Most of these inputs resemble the AUS samples, but the answers may differ: 9 Nowhere Street
// gives the locality alone here, while kSampleCases keeps the typed street. The flags are not
// compared.
TEST_F(Australia, GeocodedDataHaveTheUsualStages) {
  const TestClient client(Real("AUG"));
  for (const Row& row : std::initializer_list<Row>{
           {"12 Hihg Street Sampleton VIC 3998", "R9 12 High Street|Sampleton VIC 3998"},
           {"12 High Street,Exampleton NSW", "R5 12 High Street|Sampleton NSW 2998"},
           {"1B/14 High St,Sampleton NSW", "R9 Unit 1B|14 High Street|Sampleton NSW 2998"},
           {"Unit 9,12 High St,Sampleton NSW", "R5 Unit 9|12 High Street|Sampleton NSW 2998"},
           {"210 Old Hume Track,Sampleton NSW", "R9 Creekside|210 Hume Track|Sampleton NSW 2998"},
           {"9 Nowhere Street,Sampleton NSW 2998", "P5 Sampleton NSW 2998"}}) {
    EXPECT_EQ(AnswerTo(client, row.input), row.expected) << row.input;
  }
}

}  // namespace
}  // namespace search_client
