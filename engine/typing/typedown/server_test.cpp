/*
 * Drives the server through its messages and through a test client. The first tests send bytes to
 * a fixture's server and check statuses, layouts, cut messages and odd texts. The later ones build
 * small British data sets, write a kxwserve.ini that maps them, open them and compare the entries
 * and counts that typing gives. The last has data large enough to meet the reply bound and to
 * watch and cancel a scan.
 */
#include "engine/typing/typedown/server.h"

#include <gmock/gmock.h>

#include "engine/typing/typedown/spellings.h"
#include "engine/typing/typedown/testing/test_typedown.h"
#include "engine/typing/typedown/typedown_wire.h"
#include "kernel/testing/test_hex.h"
#include "kernel/testing/test_kernel.h"
#include "samples/testing/settings_line.h"
#include "tools/lldbuild/build.h"

namespace typedown {
namespace {

// The order of the members matters: the kernel is built before the typedown that runs on it, and
// is destroyed after it.
class TypedownServer : public testing::Test {
 protected:
  KXStatus Send(uint32_t code, std::string_view hex, uint32_t version = kVersion) {
    return td_.server.Send(code, FromHex(hex), version);
  }

  TestKernel kernel_;
  TestTypedown td_;
};

// "AUS", English, no hidden levels, both modes off, one type of box.
constexpr char kInit[] = "41555300 2c00 0000 0000 0000 0100 504f424f5800";

// Written by hand, since both sides share the code that writes and reads the messages.
TEST_F(TypedownServer, SpeaksItsMessagesToTheByte) {
  // The first three statuses follow the life of a connection: no instance at all, an initialise
  // that fails because no data set is selected, then an instance that is there but has no index.
  EXPECT_EQ(-8400, Send(kSearchPlaces, ""));
  EXPECT_EQ(framework::kNoServerGlue, Send(kInitialise, kInit));
  EXPECT_EQ(-8409, Send(kSearchPlaces, ""));
  ASSERT_EQ(0, td_.server.Select("AUS"));
  ASSERT_EQ(0, Send(kInitialise, kInit));
  EXPECT_EQ(static_cast<int32_t>(kBoxesAreScanned), td_.server.number);
  // An empty body is enough for these two, since version and code are checked before the body is
  // read.
  EXPECT_EQ(transport::kVersionNotSupported, Send(kSearchPlaces, "", 5));
  EXPECT_EQ(transport::kUnknownMessage, Send(1202, ""));

  // "sampleton" at limit 1 in version 2: two towns as one entry, of two matches.
  ASSERT_EQ(0, Send(kSearchPlaces, "0100 03000000 00000000 0100 00 73616d706c65746f6e00", 2));
  EXPECT_THAT(Hex(td_.server.answer), testing::MatchesRegex("02000000"
                                                            "03000000"
                                                            "01000000"
                                                            "02000000"
                                                            "(..000000"
                                                            "00000106"
                                                            "00){2}"
                                                            "00000000"
                                                            "53616d706c65746f6e00"
                                                            "0000"));
  // A step into it for "x" with box retry: nothing yet, boxes exist, more text is needed.
  ASSERT_EQ(
      0, Send(kSearchWithin, "1900 03000000 00000400 0100 00 00000000 0000 ee020000 0100 00 7800"));
  // Numbers stand with their low byte first: 0f270000 is 0x270F, or 9999, which is
  // kTotalOfUnfinishedText. The reply has no entries but must not be taken for a miss.
  EXPECT_EQ(
      "00000000"
      "0f270000"
      "03000000"
      "04000400"
      "0000"
      "0100",
      Hex(td_.server.answer));
}

TEST_F(TypedownServer, RefusesMessagesThatAreShorterThanTheySay) {
  td_.Open("GBR", kWantsStates);
  // Gives an entry whose position and state fill the step and restore messages below.
  td_.Type("anytown");
  ByteWriter init, search, step, restore;
  WriteInitRequest({"GBR", 44, {1}, true, false, {"POBOX"}}, init);
  WriteSearchRequest(kSearchPlaces, {.limit = 25, .wants_states = true, .text = "a"}, search);
  WriteSearchRequest(kSearchWithin, {.limit = 25, .parents = {{td_.Entry(0).positions[0]}}}, step);
  WriteRestoreRequest(td_.Entry(0).state, restore);
  for (const auto& [code, message] : {std::pair(kInitialise, &init),
                                      {kSearchPlaces, &search},
                                      {kSearchWithin, &step},
                                      {kRestorePlace, &restore}}) {
    // Sizes run from 0 to one less than the whole, so each proper beginning of the message is
    // refused. The whole one is then sent to show that nothing but the length was wrong.
    for (size_t size = 0; size < message->Size(); ++size) {
      ASSERT_EQ(transport::kMalformedMessage,
                td_.server.Send(code, message->View().first(size), kVersion));
    }
    ASSERT_EQ(0, td_.server.Send(code, message->View(), kVersion));

    TIGReply reply;
    const std::span<const uint8_t> answer = td_.server.answer;
    // Only a step is answered with a step list; reading it under the other code would test the
    // wrong layout.
    const uint32_t reply_code = code == kSearchWithin ? kStepList : kPlaceList;
    // The same rule for the reader on the client's side: a reply cut anywhere must give an error.
    // An empty answer makes no round of this loop.
    for (size_t size = 0; size < answer.size(); ++size) {
      ASSERT_NE(0, ReadList({reply_code, kVersion, answer.first(size)}, &reply))
          << code << " " << size;
    }
  }
}

TEST_F(TypedownServer, TakesAnyText) {
  std::string numbers;
  // 2500 times four characters makes 10,000, as long as the run of blanks below, but full of
  // numbers to take apart.
  for (int i = 0; i < 2500; ++i) numbers += "12, ";
  td_.Open("USA");
  for (const std::string& text : {std::string("*?*"), numbers, std::string(10000, ' '),
                                  "po box " + std::string(10000, '7'), std::string("1 1/")}) {
    // Streets and boxes are searched in different ways, so each text goes through both.
    for (const uint32_t mode : {kStreetsAndOrganisations | kRetryWithoutNumber, kBoxes}) {
      ByteWriter place, step, other;
      WriteSearchRequest(kSearchPlaces, {.limit = 25, .text = text}, other);
      WriteSearchRequest(kSearchPlaces, {.limit = 25, .text = "ny"}, place);
      WriteSearchRequest(kSearchWithin,
                         {.limit = 25, .mode = mode, .text = text, .box_retry = true}, step);
      // The order counts: the odd text is first tried as a place, then "ny" leaves a list of
      // places for the step to work in. Only the status is checked, as what such texts find does
      // not matter here.
      EXPECT_EQ(0, td_.server.Send(kSearchPlaces, other.View(), kVersion));
      EXPECT_EQ(0, td_.server.Send(kSearchPlaces, place.View(), kVersion));
      EXPECT_EQ(0, td_.server.Send(kSearchWithin, step.View(), kVersion));
    }
  }
}

// A village of that name elsewhere has more streets than can be listed.
TEST(TypedownPlaces, AVillageWithinATownIsNotItsNamesakeElsewhere) {
  const TestKernel kernel;
  const std::string folder = kernel.folder.Path();
  std::string input = "@set GBR date=15/03/2026\n@order\nL1 L2 L3 S1 P1\n" +
                      samples::SettingsLine("british", "gbr") +
                      "@data\n"
                      "L11:Kent; L21:Alphaton; L31:Greenford; S11:Ash Road; P11:1\n"
                      "L11:Kent; L21:Alphaton; S11:Beech Road; P11:1\n";
  // 26 streets, A Street to Z Street, in the Greenford that belongs to Betaton.
  for (char c = 'A'; c <= 'Z'; ++c) {
    input += kernel::Format("L11:Kent; L21:Betaton; L31:Greenford; S11:%c Street; P11:1\n", c);
  }
  ASSERT_EQ("", lldbuild::BuildDataSet(kernel.folder.Write("gbr.set", input), folder).error);
  kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=gbr," + folder +
                                          "\nDataMappings=GBR,Twins,GBR\n");
  TestTypedown td("KXLOCAL:", folder);
  td.Open("GBR");
  td.Type("alphaton");
  td.StepIn();
  // Alphaton is the place stepped into, so its own Greenford counts. Beech Road lies in Alphaton
  // but outside the village and must not appear, nor may any of the 26 streets of the namesake.
  EXPECT_EQ("Ash Road", td.Type("greenford"));
}

// A street may have the name of its town, and the data shorten its type only at the end.
TEST(TypedownStreets, AreFoundByTheirWholeNamesFirst) {
  const TestKernel kernel;
  const std::string folder = kernel.folder.Path();
  const std::string input = "@set GBR date=15/03/2026\n@order\nL1 L2 S1 P1\n" +
                            samples::SettingsLine("british", "gbr") +
                            "@data\n"
                            "L11:Kent; L21:Alphaton; S11:Alphaton Road; P11:1\n"
                            "L11:Kent; L21:Alphaton; S11:Ash Road; P11:1\n"
                            "L11:Kent; L21:Alphaton; S11:Cherry Lane; P11:1\n"
                            "L11:Kent; L21:Alphaton; S11:Cherry Ln Extension; P11:2\n";
  ASSERT_EQ("", lldbuild::BuildDataSet(kernel.folder.Write("gbr.set", input), folder).error);
  kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=gbr," + folder +
                                          "\nDataMappings=GBR,Streets,GBR\n");
  TestTypedown td("KXLOCAL:", folder);
  td.Open("GBR");
  td.Type("alphaton");
  td.StepIn();
  // The town's name at the front belongs to the street here; taken off as a place, it would leave
  // only "rd" to search for.
  EXPECT_EQ("Alphaton Road", td.Type("alphaton rd"));
  // "Ln" stands for "Lane", so Cherry Lane is matched as a whole name and comes first. Cherry Ln
  // Extension has the typed letters as they are, but merely begins with them.
  EXPECT_EQ("Cherry Lane|Cherry Ln Extension", td.Type("cherry ln"));
  td.Type("1 cherry ln");
  // Number 1 exists in Cherry Lane, while the Extension has only number 2, so the first entry must
  // be the Lane.
  EXPECT_EQ("1 Cherry Lane", td.Elements(0, "P11 S11"));
}

// Anybody who reaches a server may save settings that say the same again and again. Were each row
// gone through with each other one, this would take hours.
TEST(TypedownSpellings, AreTheSameHoweverOftenTheSettingsNameThem) {
  const settings::TextFilter filter{.replacement = "Street",
                                    .pattern = "St",
                                    .object = datafiles::kStreet,
                                    .flags = settings::TextFilter::kE};
  DDFBrenvikRecord filters;
  // The filters live outside the lambda and resize only adds rows that are missing, so patterns
  // changed between two calls are kept. The short forms are made anew each time.
  const auto spellings = [&](size_t rows) {
    settings::Habits habits;
    habits.short_forms.assign(rows, {"ST", "SAINT"});
    filters.filters.resize(rows, filter);
    return OtherSpellings(habits, filters, "12 high st");
  };
  const std::vector<std::string> once = spellings(1);
  EXPECT_THAT(once, testing::Contains("12 high Street"));
  // 50,000 equal rows must give the very list that one row gives, in the same order.
  EXPECT_EQ(spellings(50'000), once);
  for (size_t i = 0; i < filters.filters.size(); ++i) {
    // Makes the patterns St00000 to St49999, all different, so that leaving out repeated rows no
    // longer shortens the work.
    filters.filters[i].pattern += kernel::Format("%05zu", i);
  }
  // The rows are already there, so resize changes nothing and the new patterns are used. Even with
  // so many different rows the list ends at 16 spellings.
  EXPECT_EQ(spellings(50'000).size(), 16U);
}

TEST(TypedownServerLarge, RepliesStayBoundedAndScansCanBeCancelled) {
  const TestKernel kernel;
  const std::string folder = kernel.folder.Path();
  std::string input = "@set GBR date=15/03/2026\n@order\nL1 L2 S1 B1 P1 O1\n" +
                      samples::SettingsLine("british", "gbr") +
                      "[PickList]\nTDPromptStart=\n@data\n";
  // With 140 more characters in each name, 999 of them need over 139,000 bytes, so the size of a
  // reply is reached before a threshold of 1000 entries.
  const std::string padding(140, 'x');
  for (int i = 0; i < 999; ++i) {
    input += kernel::Format("L11:Kent; L21:Town %d%s; P11:1\n", i, padding.c_str());
    input += kernel::Format("L11:Kent; L21:City; S11:Street %d%s; P11:1\n", i, padding.c_str());
  }
  // Boxes 100000 to 108999, so each of the 9000 numbers begins with "10".
  for (int i = 0; i < 9000; ++i)
    input += kernel::Format("L11:Kent; L21:City; B11:%d\n", 100000 + i);
  input += "L11:Kent; L21:City; B11:{1..5}\n";
  ASSERT_EQ("", lldbuild::BuildDataSet(kernel.folder.Write("gbr.set", input), folder).error);
  kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=gbr," + folder +
                                          "\nDataMappings=GBR,Large,GBR\n");
  // An interval of 0 makes each check send its message, so the count of calls below does not hang
  // on how fast the machine is.
  TestTypedown td("KXLOCAL:", folder, std::chrono::milliseconds(0));
  td.Open("GBR");
  UFEnginePrompt prompt;
  ASSERT_EQ(0, td.Ask(prompt));
  EXPECT_THAT(prompt.lines, testing::ElementsAre("Enter place or postcode"));
  EXPECT_EQ("Continue typing (too many matches)", td.Type("town"));
  ASSERT_EQ(0, td.Ask(UFEngineSetThreshold{1000}));
  // The 999 towns are now below the threshold, yet their list does not fit into a reply, and the
  // empty one is sent in its place.
  EXPECT_EQ("No matches", td.Type("town"));
  td.Type("city");
  td.StepIn();
  // Not a true count, as the city has 999 streets: 751 is one above a threshold of 750 and says
  // that there are too many to show.
  EXPECT_EQ(751u, td.Count().found);

  ASSERT_EQ(0, td.Ask(UFEngineStepInWithMode{kBoxes, UFStepLevel::Position::kPoBox}));
  // 9000 single boxes and the five of the run {1..5}.
  EXPECT_EQ(9005u, td.Count().found);
  td.Type("1");
  // "1" begins the 9000 long numbers and is box 1 of the run: 9001. Of these only box 1 is held,
  // being the whole number that was typed.
  EXPECT_EQ(9001u, td.Count().found);
  EXPECT_EQ(1u, td.Count().held) << "the box that is typed whole";
  // Cleared so that only the messages sent while "10" is searched are counted.
  td.calls.clear();
  td.Type("10");
  EXPECT_GT(td.calls.size(), 10u) << "progress messages of the scan";
  td.cancels = true;
  // The cancelled step still sends an empty list, but its status has to reach the caller as
  // kCancelled and not as success.
  EXPECT_EQ(kCancelled, td.Ask(UFEngineRefine{"1"}));
}

}  // namespace
}  // namespace typedown
