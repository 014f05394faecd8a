// Instances, data, layouts and engines, through the framework's door.
#include "engine/framework/instance.h"

#include <filesystem>
#include <thread>

#include "engine/framework/base/po_box_entry.h"
#include "engine/framework/base/texts.h"
#include "engine/framework/testing/test_search.h"
#include "kernel/program/language.h"

namespace framework {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

Lines LayoutNames(TestSearch& search) {
  Lines names;
  for (auto& layout : search.Ask(UFListLayouts{search.instance}).layouts)
    names.push_back(layout.name);
  return names;
}

// The expected values show the rule: 0 gives 750, 3 is raised to 5, 1001 is cut to 1000, and -1
// ends at the upper bound, not at the lower one.
TEST(Instance, SettingsAreKeptWithinTheirBounds) {
  const std::pair<const char*, uint32_t> thresholds[] = {
      {"0", 750}, {"3", 5}, {"1000", 1000}, {"1001", 1000}, {"-1", 1000}};
  for (const auto& [text, threshold] : thresholds) {
    const TestSearch search({.map = "", .settings = std::string("ShowAllThreshold=") + text});
    EXPECT_EQ(search.instance->show_all_threshold, threshold) << text;
  }
  // Only the punctuation mark is kept. A letter, a digit and a byte beyond ASCII all leave the
  // setting at 0.
  const std::pair<const char*, char> characters[] = {{"!", '!'}, {"A", 0}, {"9", 0}, {"\xE9", 0}};
  for (const auto& [text, character] : characters) {
    const TestSearch search({.map = "", .settings = std::string("044ForceAccept=") + text});
    EXPECT_EQ(search.instance->cForceAccept, character) << text;
  }
}

TEST(Instance, RequestsOutOfSequenceAreRefused) {
  // With an empty map no data are selected yet, so engine and layout requests are refused until
  // UFSelectCountry has succeeded.
  TestSearch search({.map = ""});
  UFInstance* instance = search.instance;
  search.Ask(UFSearch{nullptr}, kNotInitialised);
  search.Ask(UFSetEngine{instance, kSingleLineEngine}, kOutOfSequence);
  search.Ask(UFListLayouts{instance}, kOutOfSequence);
  search.Ask(UFSelectCountry{instance, "USA"});
  // Data are selected by now, so what is refused here is a search that has no text.
  search.Ask(UFSearch{instance}, kNoSearch);

  EXPECT_EQ(search.Ask(UFListEngines{instance}).engines.size(), 1U);
  search.Ask(UFSetEngine{instance, kSingleLineEngine});
  // A data map is there, so the answer is no longer kOutOfSequence: these engines are refused
  // because the one listed engine is not among them.
  search.Ask(UFSetEngine{instance, kVerificationEngine}, kEngineNotUsable);
  search.Ask(UFSetEngine{instance, kTypedownEngine}, kEngineNotUsable);
  search.Ask(UFOptionList{instance}, kOutOfSequence);
  // The refusals above must leave the instance usable, which this search proves.
  EXPECT_FALSE(search.Search("main st").empty());
}

TEST(Instance, AFailedCreationLeavesNothingRunning) {
  const TestKernel kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestEngine::Script script;
  UFCatalogue catalogue = TestCatalogue(&script);
  // This server refuses to register after the others in the list have had their turn, so the
  // creation fails halfway and has something to undo.
  catalogue.servers.push_back([](transport::EndPoint&) { return kNotPossible; });
  UFCreateInstance create{.catalogue = &catalogue, .server = "kxlocal:"};
  EXPECT_EQ(UFDispatch(create), kNotPossible);
  EXPECT_EQ(create.instance, nullptr);
  // A higher count would mean that the failed creation had kept a start of its own.
  EXPECT_EQ(KXStartCount(), 1U);

  // The same request succeeds once the failing server is gone, so the first attempt left nothing
  // behind that stands in its way.
  catalogue.servers.pop_back();
  EXPECT_EQ(UFDispatch(create), 0);
  create.instance.reset();
  // COMConnect goes past Connection::Open, so it neither counts as a user nor starts the servers.
  // It can succeed only if they are still running.
  COMConnect connect{.address = "KXLOCAL:"};
  EXPECT_NE(COMDispatch(connect), 0) << "the servers go with the last instance";
}

TEST(InstanceThreads, ShareTheLocalServers) {
  const TestKernel kernel;
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestEngine::Script script;
  const UFCatalogue catalogue = TestCatalogue(&script);
  // The instance ends with `create` at the end of each call, so the number of server users rises
  // and falls all the time. It may reach 0 between two calls, and then the next one has to start
  // the servers again.
  auto search_once = [&] {
    UFCreateInstance create{.catalogue = &catalogue};
    ASSERT_EQ(UFDispatch(create), 0);
    UFInstance* instance = create.instance.get();
    UFSelectCountry select{instance, "GBR"};
    UFGetResultCount count{instance};
    ASSERT_EQ(UFDispatch(select), 0);
    ASSERT_EQ(UFDispatch(UFSetEngine{instance, kSingleLineEngine}), 0);
    ASSERT_EQ(UFDispatch(UFSearch{instance, 0, "high street"}), 0);
    ASSERT_EQ(UFDispatch(count), 0);
    EXPECT_EQ(count.held, 2U);
  };
  // The threads are joined when this vector is destroyed. It is declared last, so that happens
  // before the lambda, the catalogue and the kernel that they use by reference go away.
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      for (int round = 0; round < 3; ++round) search_once();
    });
  }
}

TEST(Instance, OnlyAnOverrideWithMappingsReplacesTheDataMaps) {
  // An override without DataMappings leaves the first map as it was, GBR. One with mappings puts
  // its own in their place, so UK comes first.
  for (const auto& [text, first] :
       {std::pair{"Other=1", "GBR"}, {"DataMappings=UK,Own,GBR", "UK"}}) {
    TestSearch search({.map = "", .server_override = std::string("[KXDefault]\n") + text});
    EXPECT_EQ(search.Ask(UFListDataSets{search.instance}).details->maps.at(0).name, first);
  }
}

TEST(DataSelection, OnlyASelectionThatSucceedsChangesAnything) {
  TestSearch search({.map = "GBN"});
  const Lines streets = search.Search("high street");
  search.Ask(UFSelectCountry{search.instance, "XYZ"}, kNoDataMappings);
  // The third argument makes this a mere question: the answer describes the USA, while the current
  // country below is still GBR.
  EXPECT_EQ(search.Ask(UFSelectCountry{search.instance, "USN", true}).country.name, "USA");

  const UFCountry country = search.Ask(UFCurrentCountry{search.instance}).country;
  EXPECT_EQ(country.code + country.name, "GBNGBR");
  EXPECT_EQ(country.date, (KXDate{15, 3, 2026}));
  EXPECT_EQ(search.List(), streets);
  // Stepping in needs the state of the earlier search, so the list was not just copied but is
  // still alive.
  EXPECT_EQ(search.StepIn("Anytown").size(), 7U);

  search.Select("USA");
  EXPECT_THAT(search.Search("main st anytown").at(0), HasSubstr("NY|12395"));
  // A real selection drops the earlier search, so the new one has no list above it to step out to.
  EXPECT_EQ(search.count.hints & hint::kCanStepOut, 0U);
}

TEST(Layouts, AreThoseThatFitTheDataMap) {
  TestSearch search;
  EXPECT_THAT(LayoutNames(search), ElementsAre("( Orvo standard layout )", "< Default >", "Letter",
                                               "One line", "Customer form", "Orders", "Meters"));
  // The [KXDefault] section becomes the active layout although the standard one comes before it in
  // the list.
  EXPECT_EQ(search.Ask(UFActiveLayout{search.instance}).name, "< Default >");
  search.Select("USA");
  EXPECT_THAT(LayoutNames(search),
              ElementsAre("( Orvo standard layout )", "< Default >", "One line"));
  // Sections that are meant for other countries are left out of the list for the USA without a
  // report.
  EXPECT_THAT(search.kernel.Log(), testing::IsEmpty());
}

TEST(Layouts, AreMissedByNobodyWithoutAWordInTheLog) {
  // The keys carry the country code GBR, so the section is meant for these data and its unknown
  // element is a mistake worth logging.
  TestSearch search({.layouts = "[Form]\nGBRAddressLineCount=1\nGBRAddressLine1=GBRXYZ.Name\n"});
  EXPECT_THAT(LayoutNames(search), ElementsAre("( Orvo standard layout )"));
  EXPECT_THAT(search.kernel.Log(), HasSubstr("GBRXYZ.Name"));
}

// [KXDefault] has options but no address lines, so it gives no layout of its own. The name "Form
// *" is a pattern, and the preview section has a line count only to show that it is skipped all
// the same.
constexpr char kOwnLayouts[] = R"([KXDefault]
DirectAccept=Yes
InitialEngine=typedown
[Form *]
AddressLineCount=2
AddressLine1=TStreet,W30
AddressLine2=W10,GBRGRD.EASTING
ReadOnlyAddress=Yes
InvalidateAncillary=Yes
DirectSearch=Yes
GBRInitialEngine=key finder
PaddingCharacter=32
[KXFormatPreview]
AddressLineCount=1
[Query]
AddressLineCount=1
AddressLine1=W80
PasteQuery=Yes
InitialEngine=x
)";

TEST(Layouts, TakeTheirOptionsFromTheirSectionOrTheProgramsOwn) {
  TestSearch search({.layouts = kOwnLayouts});
  search.Ask(UFSetLayout{search.instance, "form 7"});
  const UFActiveLayout form = search.Ask(UFActiveLayout{search.instance});
  // DirectSearch=Yes in the section has no effect, since the paste options of a section count only
  // together with PasteQuery=Yes. For the same reason DirectAccept keeps the Yes of [KXDefault].
  EXPECT_FALSE(form.options.editable || form.options.DirectSearch);
  EXPECT_TRUE(form.options.DirectAccept && form.options.AllowPartialAddress);
  // The key with the country code in front is found as InitialEngine, and its first letter, K,
  // chooses the engine.
  EXPECT_EQ(form.options.InitialEngine, kKeyFinderEngine);
  EXPECT_EQ(form.options.PaddingCharacter, ' ');
  ASSERT_EQ(form.lines.size(), 2U);
  EXPECT_EQ(form.lines[0].description, "Street");
  // Only the second line holds a derived item, so InvalidateAncillary marks that one alone.
  EXPECT_TRUE(!form.lines[0].invalidate && form.lines[1].invalidate);

  search.Ask(UFSetLayout{search.instance, "Query"});
  const UFLayoutOptions query = search.Ask(UFActiveLayout{search.instance}).options;
  // With PasteQuery=Yes the section answers for all three paste options, so the DirectAccept it
  // does not mention is off, whatever [KXDefault] says.
  EXPECT_TRUE(query.PasteQuery && !query.DirectAccept);
  // The value "x" names no engine, so the typedown of [KXDefault] holds.
  EXPECT_EQ(query.InitialEngine, kTypedownEngine);
}

TEST(Layouts, AreFoundByTheirNamesInEveryLanguage) {
  // Serves twice: as the mark for a name that must not be found, and as an index beyond the end of
  // the list.
  constexpr uint32_t kNone = 99;
  const struct {
    bool own_layouts;
    uint32_t startup_flags;
    const char* name;
    uint32_t index;
  } cases[] = {{false, 0, "< standard >", 1},
               {false, 0, "(dise\xF1o est\xE1ndar de orvo)", 0},
               {false, 0, "LETTER", 2},
               {false, 0, "L*", kNone},
               {true, 0, "KXFormatPreview", kNone},
               {true, 0, "KXDefault", 0},
               {true, startup_flag::kNoStandardLayout, "KXDefault", kNone},
               {true, startup_flag::kNoStandardLayout, "", 0}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    TestSetup setup{.startup_flags = test.startup_flags};
    if (test.own_layouts) setup.layouts = kOwnLayouts;
    TestSearch search(setup);
    // Starting from index 2 shows that a refused request leaves the active layout alone.
    search.Ask(UFSetLayout{.instance = search.instance, .index = 2});
    search.Ask(UFSetLayout{.instance = search.instance, .index = kNone}, kLayoutOutOfRange);
    search.Ask(UFSetLayout{search.instance, test.name}, test.index == kNone ? kNoSuchLayout : 0);
    EXPECT_EQ(search.Ask(UFActiveLayout{search.instance}).index,
              test.index == kNone ? 2 : test.index);
  }
}

TEST(Layouts, AreFoundByTheNameThatAnotherLanguageShowed) {
  TestSearch search;
  for (uint16_t language :
       {dialling::kGerman, dialling::kFrench, dialling::kSpanish, dialling::kDutch}) {
    for (Text name : {Text::kStandardLayout, Text::kDefaultLayout}) {
      // The name is taken in the other language, but the layouts were loaded under English names.
      // A plain comparison of the two would find nothing.
      ASSERT_EQ(KXSetLanguage(language), 0);
      const std::string stored = TextOf(name);
      ASSERT_EQ(KXSetLanguage(dialling::kEnglish), 0);
      search.Ask(UFSetLayout{search.instance, stored});
      EXPECT_EQ(search.Ask(UFActiveLayout{search.instance}).name, TextOf(name)) << stored;
    }
  }
}

TEST(Layouts, FormatTheExamplesOfTheDataSet) {
  TestSearch search;
  const uint32_t count = search.Ask(UFExampleCount{search.instance}).count;
  EXPECT_NE(search.Format(search.Ask(UFExample{search.instance, count - 1}).address).at(0), "");
  // Without an address the result still has one string for each line of the layout, here six empty
  // ones.
  EXPECT_EQ(search.Format(nullptr), Lines(6));
  // 65536 is one more than 16 bits can hold, so an index that was narrowed on its way would
  // wrongly find example 0.
  search.Ask(UFExample{search.instance, 65536}, kNoSuchItem);
}

TEST(Layouts, BringTheirCustomerInformationBack) {
  TestSearch search({.layouts = "[KXDefault]\nAddressLineCount=1\nCustomerInformation=C-1\n"});
  search.Ask(UFSetCustomerInfo{search.instance, "C-2"});
  EXPECT_EQ(CustomerInformation(*search.instance), "C-2");
  // An empty text is no text of its own: it takes the setting back to what the layout says.
  search.Ask(UFSetCustomerInfo{search.instance, ""});
  EXPECT_EQ(CustomerInformation(*search.instance), "C-1");
}

TEST(Layouts, KeepTheirCustomerInformationToThemselves) {
  // Plain has no key and takes the text of [KXDefault], while None has an empty one that counts.
  // [KXDefault] has no line count here, and its text holds for the others even so.
  TestSearch search(
      {.layouts =
           "[Plain]\nAddressLineCount=1\n[Club]\nAddressLineCount=1\nCustomerInformation=C-1\n"
           "[None]\nAddressLineCount=1\nCustomerInformation=\n"
           "[KXDefault]\nCustomerInformation=C-0\n"});
  const std::pair<const char*, const char*> cases[] = {
      {"Plain", "C-0"}, {"Club", "C-1"}, {"None", ""}, {"( Orvo standard layout )", "C-0"}};
  for (const auto& [layout, text] : cases) {
    search.Ask(UFSetLayout{search.instance, layout});
    EXPECT_EQ(CustomerInformation(*search.instance), text) << layout;
  }
}

TEST(PoBoxEntry, NamesTheTypesThatATextBegins) {
  const TestSearch search({.map = "AUS"});
  const Selection& data = *search.instance->data;
  const struct {
    const char *typed, *entry;
    bool exact = false;
  } cases[] = {{"", "<PO Box types>"},
               {"pri", "<Private Bag and other PO Box types>"},
               {"r m", "<RMB, RMS and other PO Box types>"},
               {"po b", "<PO Box and other PO Box types>"},
               {"pri", "<", true},
               {"cma", "<CMA and other PO Box types>", true},
               {"postf", "<"}};
  for (const auto& test : cases) {
    const UFPOBoxEntry entry =
        UFFormatPOBoxEntry(data.Elements(), data.Common(), test.typed, test.exact);
    EXPECT_EQ(entry.text, test.entry);
    // A lone "<" is the answer when nothing was found.
    EXPECT_EQ(entry.found, entry.text != "<");
  }
  EXPECT_THAT(UFFormatPOBoxEntry(data.Elements(), data.Common(), "rm", false).types,
              ElementsAre(8, 9));
  // The same beginning, "Postf", finds nothing in English above, so the names compared depend on
  // the language set.
  ASSERT_EQ(KXSetLanguage(dialling::kGerman), 0);
  EXPECT_EQ(UFFormatPOBoxEntry(data.Elements(), data.Common(), "Postf", false).text,
            "<PO Box types>");
}

TEST(TraceDump, ShowsTheListsOfASearchFromLevelThree) {
  for (int level : {2, 3}) {
    TestSearch search;
    KXSetAppTraceLevel(static_cast<uint16_t>(level));
    search.Search("high street");
    search.StepIn("Anytown");
    search.Refine("12");
    // The page stays empty if no file is written, and an empty page does not match, which is what
    // level 2 expects.
    std::string page;
    for (const auto& file : std::filesystem::directory_iterator(search.kernel.folder.Path())) {
      const std::string name = file.path().filename();
      if (name.ends_with("ufout_UFRefine.html")) page = search.kernel.folder.Read(name.c_str());
    }
    const auto whole = testing::ContainsRegex(
        "sCountryCode: GBR.*CURRENT PICKLIST.*PARENT PICKLIST - 0.*high street.*CRUDE PICKLIST - "
        "0.*"
        "STEP FROM MATCH 0.*CURRENT MATCH 0.*RESOLVEDRANGE RANGE BOTTOM");
    EXPECT_EQ(testing::Value(page, whole), level == 3) << page;
  }
}

}  // namespace
}  // namespace framework
