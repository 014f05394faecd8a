// The bridge, the engine's thread and the library together, on the samples.
#include "apps/zelfind/engine/univ_interface.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>
#include <semaphore>

#include "apps/zelfind/engine/status_line.h"
#include "engine/transport/testing/test_port.h"
#include "gui/framework/base/exception.h"
#include "kernel/testing/test_folder.h"
#include "kernel/testing/test_kernel.h"
#include "samples/testing/running_server.h"

namespace {

using ::testing::Contains;
using ::testing::Field;
using ::testing::HasSubstr;

constexpr char kHighStreet[] = "12 High Street|Anytown|AB1 2CD";

class BridgeThreads : public ::testing::Test, protected IUnivEventSink {
 protected:
  explicit BridgeThreads(const std::string& data = ZEL_SAMPLE_DATA)
      : kernel("ProgDir=" + data + "\n") {}

  void OnStateChanged(CUnivState& state) override { shown.push_back(state); }
  void OnOneLineAddress(const std::string& text) override { one_line = text; }
  void OnMessagePosted() override {
    if (on_posted) on_posted();
  }

  void Open(int engine = KX_ENGINE_TYPEDOWN, const char* country = "GBR", bool strict = false) {
    bridge.SetSink(this);
    bridge.Open("", "", "", country, strict, engine);
  }
  const CUnivState& Now() {
    bridge.WaitForCore();
    return bridge.State();
  }
  std::string List() {
    std::string list;
    for (const CSearchResult& entry : Now().pick_list) list += entry.WholeText() + "\n";
    return list;
  }
  void Pick(const std::string& start) {
    for (const CSearchResult& entry : Now().pick_list) {
      if (entry.text.starts_with(start))
        return bridge.NewPicklistSelection(entry.index, Now().search_text);
    }
    ADD_FAILURE() << start << " is not in\n" << List();
  }
  // The lines that are not empty.
  std::string Address() {
    std::string address;
    for (const XFinalAddressLine& line : Now().final_address) {
      if (!line.text.empty()) address += (address.empty() ? "" : "|") + line.text;
    }
    return address;
  }
  void GoToHighStreet() {
    bridge.NewSearchText("AB1 2CD");
    if (Now().history.empty()) Pick("AB1 2CD");
  }
  void FindHighStreet() {
    GoToHighStreet();
    bridge.NewSearchText("12");
    if (!Now().HasFinalAddress()) Pick("12");
  }
  static KXStatus Thrown(const std::function<void()>& request) {
    try {
      request();
    } catch (const COrvoException& failure) {
      return failure.Code();
    }
    return 0;
  }

  const TestKernel kernel;
  std::vector<CUnivState> shown;
  std::string one_line;
  std::function<void()> on_posted;  // in the engine's thread
  CUnivInterface bridge;
};

TEST_F(BridgeThreads, FindsEditsAndUndoesAnAddress) {
  Open();
  EXPECT_EQ(Now().active_line, "GBR,United Kingdom,GBR");
  FindHighStreet();
  ASSERT_EQ(Address(), kHighStreet);
  EXPECT_EQ(Now().status_flags & ~kStatusSteppedInUnasked, kStatusFinalAddress);
  EXPECT_THAT(bridge.GetRawElements(kCurrentLevel),
              Contains(Field(&XRawElement::text, HasSubstr("Anytown"))));

  EXPECT_TRUE(bridge.SplitFinalAddressLine(0, 3, false));
  EXPECT_EQ(Address(), "12|High Street|Anytown|AB1 2CD");
  int caret = 0;
  EXPECT_TRUE(bridge.JoinFinalAddressLines(0, caret, false));
  EXPECT_EQ(Now().final_address.at(0).text.substr(static_cast<size_t>(caret)), "High Street");

  bridge.NotifyFinalAddressLineChange(0, "14 High Street");
  EXPECT_TRUE(Now().status_flags & kStatusEdited);
  bridge.StepOut(1);
  EXPECT_EQ(Address(), kHighStreet);

  bridge.NotifyFinalAddressLineChange(0, "14 High Street");
  const std::string layout = Now().layout.name;
  bridge.SetLayout("One line");
  EXPECT_EQ(Address(), "12 High Street, Anytown, AB1 2CD");
  EXPECT_THAT(Now().status_text, HasSubstr("in the other layout"));
  bridge.SetLayout(layout);
  EXPECT_THAT(Address(), HasSubstr("14 High")) << "edits come back with their layout";
  bridge.SetLayout("No such layout");
  bridge.StepOut(1);
  bridge.SetLayout("One line");
  bridge.SetLayout(layout);
  EXPECT_EQ(Address(), kHighStreet);
  bridge.StepOut(1);
  EXPECT_FALSE(Now().HasFinalAddress());
  ASSERT_GE(Now().selected_index, 0);
  bridge.OneLineAddress(Now().selected_index);
  Now();
  EXPECT_THAT(one_line, HasSubstr("12 High Street"));
}

TEST_F(BridgeThreads, SteppingOutBringsBackEachLevelWithItsText) {
  Open();
  bridge.NewSearchText("anyt");
  const std::string places = List();
  Pick("Anytown");
  bridge.NewSearchText("hi");
  const std::string streets = List();
  Pick("High Street");
  EXPECT_EQ(Now().search_text, "");

  bridge.StepOut(1);
  EXPECT_EQ(List(), streets);
  EXPECT_EQ(Now().search_text, "hi");
  Pick("High Street");
  bridge.StepOut(2);
  EXPECT_EQ(List(), places);
  EXPECT_EQ(Now().search_text, "anyt");
  bridge.StepOut(1);
  EXPECT_EQ(Now().search_text, "");
}

TEST_F(BridgeThreads, TheEntryThatIsNamedLikeTheTextIsChosenFirst) {
  Open();
  bridge.NewSearchText("anyt");
  Pick("Anytown");
  const std::pair<const char*, const char*> cases[] = {
      {"station road", "Station Road"}, {"stat", "Station Road"}, {"goods", "Goods Yard"}};
  for (const auto& [typed, meant] : cases) {
    bridge.NewSearchText(typed);
    const CUnivState& state = Now();
    EXPECT_EQ(state.pick_list.at(static_cast<size_t>(state.selected_index)).MainText(), meant)
        << List();
  }
}

TEST_F(BridgeThreads, ASingleLineIsALevelAndComesBackToBeCorrected) {
  Open(KX_ENGINE_SINGLE_LINE);
  EXPECT_TRUE(Now().search_flags & KX_STATE_NO_SEARCH);
  bridge.NewSearchText("12 high street, anytown");
  EXPECT_EQ(Address(), kHighStreet) << List();
  ASSERT_FALSE(Now().history.empty());
  EXPECT_TRUE(Now().history[0].is_search_level);

  bridge.StepOut(static_cast<int>(Now().history.size()));
  EXPECT_TRUE(Now().search_flags & KX_STATE_NO_SEARCH);
  EXPECT_EQ(Now().search_text, "12 high street, anytown");
}

TEST_F(BridgeThreads, TypedTextBecomesAnAddressThatIsNotVerified) {
  Open();
  bridge.SelectFinalAddress(kCurrentLevel, "Nowhere House");
  EXPECT_EQ(Address(), "Nowhere House");
  EXPECT_EQ(Now().status_text, "WARNING - Address not verified");
  bridge.SetLayout("One line");
  EXPECT_EQ(Address(), "Nowhere House");

  bridge.ChangeDatabase("", KX_ENGINE_SINGLE_LINE, "");
  bridge.NewSearchText("Zzyzx Manor, Qqq");
  bridge.SelectFinalAddress(kCurrentLevel, "");
  EXPECT_EQ(Address(), "Zzyzx Manor, Qqq") << "the search emptied the field";
  bridge.ChangeDatabase("", KX_ENGINE_TYPEDOWN, "");

  bridge.Reset(0);
  GoToHighStreet();
  bridge.SelectFinalAddress(kCurrentLevel, "999");
  EXPECT_THAT(Address(), AllOf(HasSubstr("999"), HasSubstr("Anytown")));
  bridge.StepOut(1);
  EXPECT_EQ(Now().status_flags, 0u);
}

TEST_F(BridgeThreads, AWindowTitleIsNoLayoutAndHarmsNothing) {
  Open();
  bridge.SetLayout("One line");
  bridge.EndSearch();
  bridge.SetLayout("Untitled - Editor");
  EXPECT_EQ(Now().layout.name, "One line");
  EXPECT_EQ(bridge.LastLayoutResult(), kInvalidLayoutName);
  FindHighStreet();
  EXPECT_EQ(Address(), "12 High Street, Anytown, AB1 2CD");
}

TEST_F(BridgeThreads, TypedownIsReadyAgainAfterTheEndOfASearch) {
  Open();
  FindHighStreet();
  bridge.EndSearch();
  bridge.Refresh();
  EXPECT_TRUE(Now().search_flags & KX_STATE_REFINING);
  bridge.NewSearchText("anyt");
  EXPECT_THAT(List(), HasSubstr("Anytown"));
  EXPECT_TRUE(Now().history.empty());
}

TEST_F(BridgeThreads, NoStateOverwritesWhatWasTypedSince) {
  Open();
  shown.clear();
  bridge.Refresh();
  for (int i = 0; i < 1000; ++i) bridge.NewSearchText("x" + std::to_string(i));
  bridge.NewSearchText("anyt");
  EXPECT_THAT(List(), HasSubstr("Anytown"));
  for (const CUnivState& state : shown) EXPECT_EQ(state.search_text, "anyt");

  bridge.Reset(0);
  FindHighStreet();
  Now();
  shown.clear();
  bridge.Refresh();
  bridge.NotifyFinalAddressLineChange(0, "12a");
  Now();
  ASSERT_EQ(shown.size(), 1u);
  EXPECT_EQ(shown[0].final_address.at(0).text, "12a");
}

// The window waits for a state after each request, also after one that is dropped.
TEST_F(BridgeThreads, AChangeThatIsDroppedCostsNoState) {
  Open();
  shown.clear();
  std::binary_semaphore has_replied(0), may_go_on(0);
  on_posted = [&, is_first = true]() mutable {
    if (!std::exchange(is_first, false)) return;
    has_replied.release();
    may_go_on.acquire();
  };
  bridge.ChangeDatabase("DEU", 0, "");
  has_replied.acquire();
  bridge.DispatchPending();
  bridge.ChangeDatabase("DEU", 0, "");
  may_go_on.release();

  EXPECT_EQ(Now().active_country, "DEU");
  EXPECT_EQ(shown.size(), 1u);
}

TEST_F(BridgeThreads, ChangesOfDataKeepTheTextAndDropWhatTheDataLack) {
  Open();
  bridge.SetLayout("Letter");
  bridge.ChangeDatabase("DEU", 0, "muster");
  EXPECT_EQ(Now().active_country, "DEU");
  EXPECT_EQ(Now().layout.name, "< Default >");
  bridge.ChangeDatabase("GBR", 0, "");
  EXPECT_EQ(Now().layout.name, "Letter");
  bridge.ChangeDatabase("DEU", 0, "muster");
  EXPECT_THAT(List(), HasSubstr("Musterstadt"));

  bridge.ChangeDatabase("", KX_ENGINE_SINGLE_LINE, "muster");
  EXPECT_EQ(Now().engine, KX_ENGINE_SINGLE_LINE);
  EXPECT_EQ(Now().search_text, "muster");

  bridge.ChangeDatabase("XYZ", 0, "");
  EXPECT_EQ(Now().active_country, "DEU");
  EXPECT_EQ(Now().engine, KX_ENGINE_SINGLE_LINE);
  EXPECT_TRUE(Now().status_flags & kStatusWarning);
}

TEST_F(BridgeThreads, TellsOfLayoutsExamplesAndSettings) {
  Open();
  EXPECT_THAT(bridge.GetLayouts(), Contains(Field(&XLayoutDescription::name, "Letter")));
  ASSERT_GT(bridge.GetNumExamples(), 1);
  std::string comment;
  EXPECT_NE(bridge.GetExampleAddress(1, comment).at(0).text, "");
  EXPECT_NE(bridge.GetLegacyHandles().text, nullptr);
  bridge.SetEngineOption(KX_OPTION_THRESHOLD, 40);
  EXPECT_EQ(bridge.GetOption(KX_OPTION_THRESHOLD), 40);

  shown.clear();
  bridge.BeginDeferRefresh();
  bridge.Refresh();
  bridge.Refresh();
  bridge.EndDeferRefresh();
  Now();
  EXPECT_EQ(shown.size(), 1u);
}

TEST_F(BridgeThreads, EveryEngineLeadsToTheAddress) {
  Open();
  const std::pair<int, const char*> searches[] = {
      {KX_ENGINE_KEY_FINDER, "01632 960040"},
      {KX_ENGINE_VERIFICATION, "Sample Bakery, 40 High Street, Anytown, AB1 2CE"},
      {KX_ENGINE_SINGLE_LINE, "sample bakery, anytown"}};
  for (const auto& [engine, typed] : searches) {
    bridge.Reset(0);
    bridge.ChangeDatabase("", engine, "");
    ASSERT_EQ(Now().engine, engine);
    EXPECT_EQ(Now().prompts.size(), 1u) << engine;
    bridge.NewSearchText(typed);
    if (!Now().HasFinalAddress()) Pick("");
    EXPECT_EQ(Address(), "Sample Bakery|40 High Street|Anytown|AB1 2CE") << engine;
  }
}

TEST_F(BridgeThreads, NoScoreIsAboveAHundredPercent) {
  Open(KX_ENGINE_SINGLE_LINE);
  bridge.NewSearchText("high street");
  EXPECT_EQ(Now().pick_list.size(), 2u);
  bridge.NewSearchText("any");
  ASSERT_EQ(Now().pick_list.size(), 1u) << List();
  EXPECT_EQ(Now().pick_list[0].score, 100);
}

TEST_F(BridgeThreads, EveryDataSetCanBeChosenFromAnEngineThatFewHave) {
  Open();
  for (const std::string& line : std::vector(Now().data_sets)) {
    bridge.ChangeDatabase("GBR", KX_ENGINE_KEY_FINDER, "");
    Now();
    bridge.ChangeDatabase(CTokeniser(line).Field(0), 0, "");
    EXPECT_EQ(Now().active_line, line);
    EXPECT_THAT(Now().engines, Contains(Field(&XEngineInfo::number, Now().engine))) << line;
    EXPECT_EQ(Now().status_flags, 0u) << line << ": " << Now().status_text;
  }
}

TEST_F(BridgeThreads, AnAddressOutlivesItsServerAndTheNextOneIsFoundWhenThatReturns) {
  setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
  const TestPort port;
  std::optional<RunningServer> server(port.Place());
  const std::string file =
      kernel.folder.Write("remote.ini", "[KXDefault]\nServerAddress=" + port.Address() + "\n");
  bridge.Open(file, "", "", "GBR", true, KX_ENGINE_TYPEDOWN);
  FindHighStreet();
  Now();

  server.reset();
  bridge.NotifyFinalAddressLineChange(0, "12a High Street");
  EXPECT_EQ(Address(), "12a High Street|Anytown|AB1 2CD");
  bridge.Reset(0);
  EXPECT_NE(Thrown([&] { Now(); }), 0);
  EXPECT_TRUE(Now().status_flags & kStatusWarning);
  EXPECT_EQ(Now().prompts.at(0).prompt, "");

  server.emplace(port.Place());
  bridge.Reset(KX_ERR_CONNECTION_LOST);
  EXPECT_EQ(Now().active_country, "GBR");
  EXPECT_THAT(Now().status_text, HasSubstr("Lost connection"));
  FindHighStreet();
  EXPECT_EQ(Address(), kHighStreet);
}

TEST(TimedOutSearch, DoesNotClaimThatNothingMatches) {
  CUnivState state;
  state.search_flags = KX_STATE_TIMED_OUT;
  state.pick_list = {{.text = "No matches", .flags = KX_RESULT_WARNING}};
  zelfind::SayIfTimeWasShort(state);
  EXPECT_EQ(state.pick_list[0].text, "Search timed out");

  state.pick_list = {{.text = "Anytown", .flags = KX_RESULT_CAN_STEP}};
  zelfind::SayIfTimeWasShort(state);
  EXPECT_EQ(state.pick_list[0].text, "Anytown");
}

TEST(StatusLine, CallsNoSearchCancelledThatOnlyWaitsForTheNextLetter) {
  CUnivState state;
  state.search_flags = KX_STATE_REFINING | KX_STATE_TOO_MANY;
  state.pick_list = {{.text = "High Street", .flags = KX_RESULT_CAN_STEP}};
  EXPECT_EQ(zelfind::StatusLineOf(state).text, "Search cancelled (too many matches)");
  state.pick_list.push_back({.text = "Continue typing", .flags = KX_RESULT_INFORMATION});
  EXPECT_EQ(zelfind::StatusLineOf(state).text, "Type to reduce picklist or select an item");
  state.search_flags = KX_STATE_REFINING;
  state.pick_list = {{.text = "No matches", .flags = KX_RESULT_WARNING}};
  EXPECT_EQ(zelfind::StatusLineOf(state).text, "Enter search");
}

TEST(StatusLine, WarnsOfADeliveryPointBeforeItSpeaksOfChangesElsewhere) {
  CUnivState state;
  state.status_flags = kStatusFinalAddress;
  state.edits = CUnivState::Edits::kInOtherLayout;
  state.result_flags = KX_FORMAT_DPV_CHECKED;
  EXPECT_EQ(zelfind::StatusLineOf(state).text, "WARNING - DPV not validated");
}

struct DataWithoutWordIndex {
  DataWithoutWordIndex() {
    for (const char* file : {"GBR.dts", "GBR.tpx", "DEU.dts", "DEU.tpx", "DEU.bkx"}) {
      std::filesystem::copy(std::filesystem::path(ZEL_SAMPLE_DATA) / file, folder.Path());
    }
    folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=deu," + folder.Path() + "\n+gbr," +
                                     folder.Path() + "\nDataMappings=DEU,Germany,DEU\n" +
                                     "+GBR,United Kingdom,GBR\n");
  }
  const TestFolder folder;
};

class WithoutIndexThreads : protected DataWithoutWordIndex, public BridgeThreads {
 protected:
  WithoutIndexThreads() : BridgeThreads(folder.Path()) {}
};

TEST_F(WithoutIndexThreads, TheCountryIsKept) {
  Open(KX_ENGINE_SINGLE_LINE);
  EXPECT_EQ(Now().active_country, "GBR");
  EXPECT_EQ(Now().engine, KX_ENGINE_TYPEDOWN);
}

TEST_F(WithoutIndexThreads, DataOfAnotherFormatKeepNobodyFromTheOthers) {
  std::fstream(folder.Path("DEU.dts"), std::ios::binary | std::ios::in | std::ios::out) << "none";
  for (const char* wanted : {"DEU", ""}) {
    Open(KX_ENGINE_TYPEDOWN, wanted);
    EXPECT_EQ(Now().active_country, "GBR");
  }
}

TEST_F(BridgeThreads, FailuresReachTheWindowsThread) {
  EXPECT_EQ(Thrown([&] { bridge.NewSearchText("a"); }), kEngineNotConnected);
  EXPECT_EQ(Thrown([&] { Open(KX_ENGINE_TYPEDOWN, "XYZ", true); }), KX_ERR_DATA_UNAVAILABLE);

  Open(KX_ENGINE_SINGLE_LINE, "XYZ");
  EXPECT_NE(Now().active_country, "");
  bridge.ChangeDatabase("GBR", KX_ENGINE_SINGLE_LINE, "");
  bridge.RedoSearchWithStar();
  EXPECT_EQ(Thrown([&] { Now(); }), kWrongSearchState);

  bridge.Close();
  EXPECT_EQ(Thrown([&] { bridge.StepOut(1); }), kEngineNotConnected);
}

}  // namespace
