// Forms, levels, runs and the focus.
#include <QApplication>
#include <QWidget>
#include <thread>

#include "apps/forms/form.h"
#include "apps/forms/form_window.h"
#include "apps/forms/testing/test_forms.h"
#include "kernel/error.h"
#include "kernel/program/language.h"

namespace forms {
namespace {

using testing::ElementsAre;

enum : ControlId {
  kPanel = 1,
  kLabelId,
  kName,
  kTown,
  kGroupId,
  kHome,
  kWork,
  kUrgent,
  kStreets,
  kMore
};

void AddEveryKind(FormHandle form, KXList* towns, KXList* streets) {
  DefinePicture("side", "list-ul");
  EXPECT_EQ(0, FRMAddBitmap(form, kPanel, 0, 0, 0, 11, 13, "side"));
  EXPECT_EQ(0, FRMAddText(form, kLabelId, kLabel, 0, 15, kAutoWidth, "&Name:"));
  EXPECT_EQ(0, FRMAddEdit(form, kName, 0, 0, 23, 35, 40));
  EXPECT_EQ(0, FRMAddText(form, 20, kLabel, 1, 15, kAutoWidth, "&Town:"));
  EXPECT_EQ(0, FRMAddComboBox(form, kTown, 0, 1, 23, 5, 35, towns));
  EXPECT_EQ(0, FRMAddGroup(form, kGroupId, 0, 2, 15, 9, 43, "&Delivery"));
  EXPECT_EQ(0, FRMAddRadio(form, kHome, kChecked | kFirstOfGroup, 3, 17, "At &home"));
  EXPECT_EQ(0, FRMAddRadio(form, kWork, 0, 4, 17, "At &work"));
  EXPECT_EQ(0, FRMAddCheckBox(form, kUrgent, 0, 3, 38, "&Urgent, for 5 \x80"));
  EXPECT_EQ(0, FRMAddListBox(form, kStreets, kActivates, 6, 17, 4, 39, streets));
  const Column columns[] = {{20, kColumnEllipsis | kColumnStretches}, {10, kColumnAlignsRight}};
  FRMSetListColumns(form, kStreets, columns);
  FRMSetListTitle(form, kStreets, "Customer\tPostcode");
  EXPECT_EQ(0, FRMAddButton(form, kMore, 0, 11, 0, 13, "&More..."));
  EXPECT_EQ(0, FRMAddButton(form, kOk, kEnterButton, 11, 35, 11, "&OK"));
  EXPECT_EQ(0, FRMAddButton(form, kCancel, kDisabled, 11, 47, 11, "Cancel"));
}

class Scenario : public testing::TestWithParam<FormUser::Look> {};

TEST_P(Scenario, APageWithEveryControlOpensAFormAndABox) {
  TestForms test("CommonDialogs=No\n", GetParam());
  FormUser& user = test.user;
  const std::string look = "look" + std::to_string(static_cast<int>(GetParam())) + "-";
  KXSetLanguage(dialling::kGerman);
  const auto towns = TextList({"Anytown", "Glen Example", "Samplebury"});
  const auto streets =
      TextList({"G\xE4rtnerei Gr\xFCn\t12345", "Sample & Daughters Solicitors\tAB1 2CD"});

  int32_t answer = 0;
  test.react = [&](FormHandle, ControlId control, Event event, intptr_t) -> int32_t {
    if (event != kPressed || control == kOk) return event == kPressed ? kOk : 0;
    if (control != kMore) return 0;
    const Level level;
    FormHandle inner = test.NewForm(kMainForm | kCentred, "More", 1);
    FRMAddButton(inner, kOk, 0, 0, 1, kAutoWidth, "&Go on");
    EXPECT_EQ(kOk, FRMRunForm(inner));
    answer = FRMMessageBox("Wirklich?", "Frage", kYesNoBox | kSecondIsDefault | kQuestionIcon);
    return 0;
  };
  FormHandle form = test.NewForm(kMainForm | kCentred | kStatusLine);
  AddEveryKind(form, towns.get(), streets.get());
  FRMSetStatusText(form, GetParam() == FormUser::Look::kDark ? kWarningStatus : 0, "Who gets it");

  EXPECT_EQ(kOk, test.Run(form, [&] {
    EXPECT_EQ("4096 4098 4102:3 4116", test.Events());
    user.Type("Al");
    EXPECT_EQ("4114:3 4104:3 4114:3 4104:3", test.Events());
    user.Press("Tab");
    user.Type("s");
    EXPECT_EQ("4103:3 4102:4 4104:4", test.Events());
    EXPECT_EQ("Samplebury", user.Text("Town"));
    user.Press("Tab");
    user.Press("Down");
    EXPECT_EQ("4103:4 4102:6 4103:6 4102:7 4104:7", test.Events());
    user.Press("Tab");
    user.Press("Space");
    user.Press("Tab");
    user.Press("Down");
    user.Press("Return");
    EXPECT_EQ("4103:7 4102:8 4104:8 4103:8 4102:9 4104:9 4106:9", test.Events());
    user.Screenshot(look + "page");

    user.Press("Alt+M");
    EXPECT_EQ("4103:9 4102:10 4105:10 4096 4103:10 4099 4098 4102:1024 4116", test.Events());
    user.Type("g");
    EXPECT_EQ("4105:1024 4103:1024 4099", test.Events());
    EXPECT_EQ("Ja", user.Text(kYes));
    EXPECT_TRUE(user.HasFocus("Nein"));
    user.Screenshot(look + "box");
    user.Type("j");
    EXPECT_EQ("4097 4098 4102:10", test.Events());
    EXPECT_TRUE(user.HasFocus(kMore));

    user.Press("Tab");
    user.Press("Tab");
    EXPECT_TRUE(user.HasFocus("Name")) << "The disabled button is passed over";
    test.Events();
    user.Press("Return");
  }));
  EXPECT_EQ("4103:3 4102:1024 4105:1024 4115 4103:1024 4099", test.Events());
  EXPECT_EQ(kYes, answer);
  EXPECT_EQ("Al", TextOf(form, kName));
  EXPECT_EQ(0, FRMGetNumber(form, kHome));
  EXPECT_EQ(1, FRMGetNumber(form, kUrgent));
}
INSTANTIATE_TEST_SUITE_P(Looks, Scenario,
                         testing::Values(FormUser::Look::kLight, FormUser::Look::kDark,
                                         FormUser::Look::kLargeFont));

TEST(Forms, AreRefusedWhenTooLargeOrUnwanted) {
  TestForms test;
  EXPECT_EQ(0, FRMInitialise());
  EXPECT_EQ(nullptr, test.NewForm(kDialog, "", 500));
  EXPECT_STREQ("Cannot display form", KXErrorText(KXLastError()));
  EXPECT_EQ("", test.Events());

  int rows = 0, columns = 0;
  FRMGetFormSize(FRMCreateForm(kStatusLine, 0, 0, 0, 0, "", {}), &rows, &columns);
  EXPECT_EQ(std::pair(2, 1), std::pair(rows, columns));

  test.react = [](auto...) { return 1; };
  EXPECT_EQ(nullptr, test.NewForm());
  EXPECT_EQ("4096 4097", test.Events());
  EXPECT_EQ(kInvalidControl, FRMRunForm(nullptr));
}

TEST(Forms, ALevelTakesOnlyItsOwnWithIt) {
  TestForms test;
  FormHandle outer = test.NewForm();
  FRMBeginLevel();
  FormHandle own = test.NewForm(), independent = test.NewForm(kIndependent);
  EXPECT_EQ(kInvalidLevel, FRMDestroyForm(outer));
  EXPECT_EQ(kDisabledControl, FRMSetFocus(outer, kTheForm));
  FRMEndLevel();
  EXPECT_EQ(kOutOfMemory, FRMSetTitle(own, ""));
  EXPECT_EQ(0, FRMSetTitle(independent, ""));

  test.Events();
  FRMTerminate();
  EXPECT_EQ("4097 4097", test.Events());
}

TEST(Forms, ABroadcastSkipsDisabledFormsAndStopsAtAnAnswer) {
  TestForms test;
  const FormHandle all[] = {test.NewForm(), test.NewForm(kFormDisabled), test.NewForm(),
                            test.NewForm(), test.NewForm()};
  std::vector<FormHandle> asked;
  test.react = [&](FormHandle form, ControlId, Event event, intptr_t) {
    if (event != kOwnEvent) return 0;
    asked.push_back(form);
    if (form == all[0]) FRMDestroyForm(form);
    return form == all[3] ? 7 : 0;
  };
  EXPECT_EQ(7, FRMSendEvent(nullptr, kNoControl, kOwnEvent));
  EXPECT_THAT(asked, ElementsAre(all[0], all[2], all[3]));
}

TEST(Forms, StayOnTheScreen) {
  TestForms test;
  FormHandle form = FRMCreateForm(kDialog, 500, 500, 5, 40, "", {});
  FRMShowForm(form);
  EXPECT_EQ(QPoint(1599, 999), form->window->geometry().bottomRight());
}

TEST(Runs, EscapeAndButtonsActWhenTheKeyComesUp) {
  TestForms test;
  FormHandle form = test.NewForm();
  FRMAddButton(form, 5, 0, 0, 0, 10, "&Five");
  FRMFormBindKey(form, desktop::kCtrl | 'K', 99);
  EXPECT_EQ(0, test.Run(form, [&] {
    test.Events();
    test.user.HoldDown("Space");
    test.user.HoldDown("Space");
    EXPECT_EQ("", test.Events());
    test.user.Release("Space");
    test.user.Press("Alt+Z");
    test.user.Press("Ctrl+K");
    test.user.Press("F1");
    test.user.Press("Ctrl+Tab");
    EXPECT_EQ("4105:5 4105:99 4113:5", test.Events());
    test.user.HoldDown("Esc");
    EXPECT_FALSE(test.user.HasEnded());
    test.user.Release("Esc");
  }));
}

TEST(Runs, ClosingTheWindowPressesTheEscapeButton) {
  TestForms test;
  FormHandle form = test.NewForm(kSideForm);
  EXPECT_EQ(kOk, test.Run(form, [&] {
    test.user.Press("Esc");
    test.user.CloseWindow();
    test.user.Do([](FormHandle page) { FRMAddButton(page, kOk, kEscapeButton, 0, 0, 10, "OK"); });
    test.user.CloseWindow();
  }));
  EXPECT_EQ(0, test.Run(test.NewForm(), [&] { test.user.CloseWindow(); }));
}

TEST(Runs, OnlyPostedEventsEndOneAndTheMainFormMayChangeTheResult) {
  TestForms test;
  FormHandle form = test.NewForm(kMainForm);
  FRMAddCheckBox(form, 1, 0, 0, 0, "Sent");
  test.react = [&](FormHandle, ControlId, Event event, intptr_t parameter) {
    if (event == kRunResult) Argument<int32_t>(parameter) += 1000;
    return event == kChanged ? 5 : event == kOwnEvent ? static_cast<int32_t>(parameter) : 0;
  };
  EXPECT_EQ(1077, test.Run(form, [&] {
    test.user.Click("Sent");
    test.user.Do([](FormHandle page) {
      for (int i = 0; i < 100; ++i) FRMPostEvent(page, kNoControl, kOwnEvent, 0);
      FRMPostEvent(page, kNoControl, kOwnEvent, 77);
    });
  }));
}

TEST(Runs, ANestedOneHasItsOwnQueueBlocksTheOuterFormAndGetsKeysTypedAhead) {
  TestForms test;
  FormHandle outer = test.NewForm();
  FRMAddButton(outer, 1, 0, 0, 0, 10, "&Open");
  std::string order, typed;
  test.react = [&](FormHandle form, ControlId, Event event, intptr_t parameter) {
    if (event == kOwnEvent) order += static_cast<char>(parameter);
    if (event == kRunStarted && form != outer) FRMPostEvent(outer, 0, kOwnEvent, 'n');
    if (event != kPressed) return 0;

    FRMPostEvent(outer, 0, kOwnEvent, 'o');
    FRMPostDelayed(outer, 0, kOwnEvent, 'd', 0);
    const Level level;
    FormHandle inner = test.NewForm(kDialog, "Inner");
    FRMAddEdit(inner, 1, 0, 0, 0, 20, 20);
    EXPECT_EQ(0, FRMRunForm(inner));
    typed = TextOf(inner, 1);
    return 0;
  };
  test.Run(outer, [&] {
    test.user.Type("oahead");
    test.user.SwitchTo("Page");
    EXPECT_EQ("Inner", test.user.Title());
    EXPECT_FALSE(outer->window->isEnabled());
    EXPECT_EQ("n", order);
    test.user.Press("Esc");
    test.user.WaitUntil([&] { return order.size() == 3; });
    test.user.Press("Esc");
  });
  EXPECT_EQ("nod", order);
  EXPECT_EQ("ahead", typed);
}

TEST(Runs, AnIndependentFormIsUsedBesideThePageAndDestroysItself) {
  TestForms test;
  FormHandle page = test.NewForm(kDialog, "Page");
  FRMAddEdit(page, 1, 0, 0, 0, 20, 20);
  FormHandle help = test.NewForm(kSideForm | kIndependent, "Help");
  FRMAddButton(help, 2, 0, 0, 0, 10, "Close");
  test.react = [](FormHandle form, ControlId, Event event, intptr_t) {
    if (event == kPressed || event == kCtrlEnter) FRMDestroyForm(form);
    if (event == kFormDestroyed) FRMPostEvent(form, 0, kOwnEvent);
    return event == kOwnEvent ? 1 : 0;
  };
  EXPECT_EQ(0, test.Run(page, [&] {
    test.user.Do([&](FormHandle) { FRMShowForm(help); });
    EXPECT_EQ("Page", test.user.Title());
    test.user.Press("Ctrl+Tab");
    EXPECT_EQ("Help", test.user.Title());
    test.user.SwitchTo("Page");
    EXPECT_TRUE(test.user.HasFocus(1));
    test.user.SwitchTo("Help");
    test.user.Click("Close");
    EXPECT_THAT(test.user.Windows(), ElementsAre("Page"));
    EXPECT_TRUE(test.user.HasFocus(1));
    test.user.Press("Ctrl+Return");
  }));
}

TEST(Runs, EndWhenTheFocusIsReleasedAlsoAfterABox) {
  TestForms test;
  FormHandle form = test.NewForm();
  FRMAddButton(form, 1, 0, 0, 0, 10, "Exit");
  test.react = [](FormHandle, ControlId, Event event, intptr_t) {
    if (event == kPressed && FRMMessageBox("Sure?", "", kYesNoBox) == kYes) ReleaseFocus();
    return 0;
  };
  EXPECT_EQ(0, test.Run(form, [&] {
    test.user.Click("Exit");
    test.user.Answer(kNo);
    EXPECT_TRUE(test.user.HasFocus("Exit"));
    test.user.Click("Exit");
    test.user.Answer(kYes);
  }));
}

TEST(Runs, TakeEventsFromOtherThreadsAndDropKeysWhenAsked) {
  TestForms test;
  FormHandle form = test.NewForm();
  FRMAddEdit(form, 1, 0, 0, 0, 20, 20);
  test.react = [](FormHandle, ControlId control, Event event, intptr_t parameter) {
    if (event == kChanged) FRMDiscardKeys();
    return event == kRaised ? control + static_cast<int32_t>(parameter) : 0;
  };
  EXPECT_EQ(42, test.Run(form, [&] {
    test.user.Type("abc");
    std::thread(FRMPostFromThread, form, 40, 2).join();
    test.user.WaitUntil([&] { return test.user.HasEnded(); });
  }));
  EXPECT_EQ("a", TextOf(form, 1));
}

TEST(Runs, MinimisingTheMainFormTakesTheOthersAlong) {
  TestForms test;
  FormHandle main = test.NewForm(kMainForm, "Main");
  FRMAddEdit(main, 1, 0, 0, 0, 20, 20);
  FRMShowForm(FRMCreateForm(kSideForm, 1, 1, 2, 20, "Side", {}));
  test.Run(main, [&] {
    test.Events();
    test.user.Do([](FormHandle form) { form->window->showMinimized(); });
    EXPECT_EQ("4103:1 4099 4100", test.Events());
    EXPECT_THAT(test.user.Windows(), ElementsAre("Main"));
    test.user.Do([](FormHandle form) { form->window->showNormal(); });
    EXPECT_EQ("4101 4098 4102:1", test.Events());
    EXPECT_THAT(test.user.Windows(), ElementsAre("Main", "Side"));
    test.user.Press("Esc");
  });
}

TEST(StatusLine, KeepsAWarningAgainstHints) {
  TestForms test;
  FormHandle form = test.NewForm(kDialog | kStatusLine);
  FRMAddEdit(form, 1, 0, 0, 0, 20, 20);
  FRMAddButton(form, 2, 0, 0, 30, 10, "Go");
  test.react = [](FormHandle page, ControlId control, Event event, intptr_t) {
    if (event == kHover || event == kFocusGained) {
      FRMSetStatusText(page, kPlainStatus, "Hint\t" + std::to_string(control));
    }
    if (event == kPressed) {
      FRMSetStatusText(page, kLastingStatus | kWarningStatus, std::string(300, 'w'));
      FRMSetFocus(page, 1);
    }
    return 0;
  };
  test.Run(form, [&] {
    test.Events();
    for (const int control : {2, 2, 0}) test.user.Hover(control);
    EXPECT_EQ("4120:2 4120:0", test.Events());
    EXPECT_EQ("Hint 0", test.user.Status());
    test.user.Click("Go");
    test.user.Hover(1);
    EXPECT_EQ(std::string(198, 'w'), test.user.Status());
    test.user.Press("Tab");
    EXPECT_EQ("Hint 2", test.user.Status());
    test.user.Press("Esc");
  });
}

}  // namespace
}  // namespace forms
