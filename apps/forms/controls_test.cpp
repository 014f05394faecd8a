// Buttons, fields, texts and pictures, and the grid that they stand on.
#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QToolButton>

#include "apps/forms/controls/control.h"
#include "apps/forms/metrics.h"
#include "apps/forms/testing/test_forms.h"
#include "kernel/error.h"

namespace forms {
namespace {

QRect PlaceOf(FormHandle form, ControlId id) { return form->Find(id)->widget.geometry(); }

TEST(Focus, CanBeSeenOnEveryKindOfControl) {
  TestForms test;
  const auto items = TextList({"a", "b"});
  FormHandle form = test.NewForm();
  FRMAddRadio(form, 1, kChecked, 0, 0, "Radio");
  FRMAddCheckBox(form, 2, 0, 1, 0, "Box");
  FRMAddComboBox(form, 3, 0, 2, 0, 3, 20, items.get());
  FRMAddListBox(form, 4, 0, 3, 0, 3, 20, items.get());
  test.Run(form, [&] {
    for (const ControlId id : {1, 2, 3, 4}) {
      QImage focused, left;
      test.user.Do([&](FormHandle) { focused = form->Find(id)->widget.grab().toImage(); });
      test.user.Press("Tab");
      test.user.Do([&](FormHandle) { left = form->Find(id)->widget.grab().toImage(); });
      EXPECT_TRUE(focused != left) << id;
    }
    test.user.Press("Esc");
  });
}

TEST(Values, SetByTheProgramSendNothing) {
  TestForms test;
  const auto items = TextList({"a", "b"});
  FormHandle form = test.NewForm();
  FRMAddEdit(form, 1, kUpperCase, 0, 0, 20, 3);
  FRMAddCheckBox(form, 2, 0, 1, 0, "Box");
  FRMAddComboBox(form, 3, 0, 2, 0, 3, 20, items.get());
  FRMAddListBox(form, 4, 0, 3, 0, 3, 20, items.get());
  // Reading the events empties the list, so the check below sees only what the calls from here on
  // send.
  test.Events();

  EXPECT_EQ(0, FRMSetValue(form, 1, "gr\xFCner"));
  // In Latin-1 the small u umlaut is FC and the capital DC. All six characters stay, though the
  // field was added with 3 as its last argument.
  EXPECT_EQ("GR\xDCNER", TextOf(form, 1));
  for (const ControlId id : {2, 3, 4}) {
    EXPECT_EQ(0, FRMSetNumber(form, id, 1));
    EXPECT_EQ(1, FRMGetNumber(form, id));
  }
  EXPECT_EQ("", test.Events());
  EXPECT_EQ(kInvalidControl, FRMSetValue(form, 9, "x"));
  EXPECT_EQ(kInvalidControl, FRMSetValue(form, 2, "x"));
  EXPECT_EQ(kOutOfMemory, FRMSetValue(nullptr, 1, "x"));

  const auto step = [&](const char* text, ReplayKeyCode code) {
    FRMSetValue(form, 1, text);
    return FRMStepLong(form, 1, 1, 99, code);
  };
  // Results stay within 1 to 99: 95 and a page up stops at 99, words that are no number end at 1,
  // and the largest 32-bit number does not overflow on its way up. 5 becomes 6, which is also
  // written to the field.
  EXPECT_EQ(99, step("95", key::kPageUp));
  EXPECT_EQ(1, step("abc", key::kDown));
  EXPECT_EQ(99, step("2147483647", key::kUp));
  EXPECT_EQ(6, step("5", key::kUp));
  EXPECT_EQ("6", TextOf(form, 1));
}

TEST(Buttons, ArrowsStayInsideTheirGroupGoingForward) {
  TestForms test;
  FormUser& user = test.user;
  FormHandle form = test.NewForm();
  // Radios 1 to 3 form one group, 4 and 5 the next. The first Down skips the disabled 2 and checks
  // 3; the second has nowhere to go in the group, so 3 stays and 4 keeps its own mark.
  const uint32_t styles[] = {kFirstOfGroup | kChecked, kDisabled, 0, kFirstOfGroup | kChecked, 0};
  for (ControlId id = 1; id <= 5; ++id) FRMAddRadio(form, id, styles[id - 1], id, 0, "Radio");
  test.Run(form, [&] {
    user.Press("Down");
    user.Press("Down");
    EXPECT_TRUE(user.HasFocus(3) && user.IsChecked(3) && !user.IsChecked(1) && user.IsChecked(4));
    user.Click(5);
    // A second click leaves the radio checked. Tab then wraps round to the checked 3, and not to
    // 1, the first of its group.
    user.Click(5);
    EXPECT_TRUE(user.IsChecked(5) && !user.IsChecked(4) && user.IsChecked(3));
    user.Press("Tab");
    EXPECT_TRUE(user.HasFocus(3));
    user.Press("Esc");
  });
}

TEST(Buttons, KeysReachThemUnlessTheyAreDisabledOrTextIsExpected) {
  TestForms test;
  FormUser& user = test.user;
  FormHandle form = test.NewForm();
  FRMAddButton(form, 1, 0, 0, 0, 10, "&Yes");
  // With kLiteralCaption the "&" belongs to the words, so Alt+D is no key of this button.
  FRMAddButton(form, 2, kLiteralCaption, 0, 12, 10, "R&D");
  FRMAddButton(form, 3, kDisabled, 0, 24, 10, "&Off");
  FRMAddText(form, 4, kLabel, 1, 0, kAutoWidth, "&Name:");
  FRMAddEdit(form, 5, 0, 1, 12, 10, 10);
  test.Run(form, [&] {
    test.Events();
    user.Type("y");
    user.Press("Alt+D");
    user.Press("Alt+O");
    EXPECT_EQ("", test.Events());
    // Right moves the focus from 1 to 2, Return presses 2, and Alt+N goes on to field 5, since the
    // label takes no focus. Each entry reads event:control, with 4103 for a focus lost, 4102 for
    // one gained and 4105 for a press.
    user.Press("Right");
    user.Press("Return");
    user.Press("Alt+N");
    EXPECT_EQ("4103:1 4102:2 4105:2 4103:2 4102:5", test.Events());

    user.Do([](FormHandle page) { Enable(page, 5, false); });
    EXPECT_TRUE(user.HasFocus(1)) << "The keyboard must not be left on a disabled control";
    user.Do([](FormHandle page) { FRMEnableRange(page, 1, 5, false); });
    user.Press("Tab");
    user.Press("Esc");
  });
}

TEST(Fields, ReportTheKeysAtTheirEnds) {
  TestForms test;
  FormUser& user = test.user;
  FormHandle form = test.NewForm();
  FRMAddEdit(form, 1, kSpinBar, 0, 0, 20, 4);
  FRMAddEdit(form, 2, kCaretAtStart, 1, 0, 20, 9);
  FRMSetValue(form, 2, "end");
  std::vector<int32_t> numbers;
  // Returning true for the 7 keeps it out of the field. From kCtrlEnter to kStepKey the parameter
  // is a number, which is kept for the check at the end.
  test.react = [&](FormHandle, ControlId, Event event, intptr_t parameter) {
    if (event >= kCtrlEnter && event <= kStepKey) numbers.push_back(Argument<int32_t>(parameter));
    return event == kCharacterTyped && Argument<char>(parameter) == '7';
  };
  test.Run(form, [&] {
    user.Type("a7bcd");
    EXPECT_EQ("abcd", user.Text(1));
    test.Events();
    // Del at the end reports caret 4, Backspace after Home reports 0, and Up reports its key. The
    // next Del removes the "a", which is an ordinary change; after Right, Ctrl+Return reports 1.
    for (const char* name : {"Del", "Home", "Backspace", "Up", "Del", "Right", "Ctrl+Return"})
      user.Press(name);
    EXPECT_EQ("4109:1 4108:1 4110:1 4104:1 4107:1", test.Events());

    user.Press("Tab");
    user.Type("x");
    EXPECT_EQ("xend", user.Text(2));
    // The second tool button is the one for down, as the last of the numbers shows. Clicking it
    // also brings the focus back to field 1.
    user.Do(
        [](FormHandle page) { page->Find(1)->widget.findChildren<QToolButton*>()[1]->click(); });
    user.Type("z");
    EXPECT_EQ("z", user.Text(1)) << "All is selected in a field that is entered";
    user.Screenshot("fields");

    user.Do([](FormHandle page) {
      uint16_t start = 9, end = 9;
      // Field 2 no longer has the focus and gets an error. In field 1 an end of 50 is cut to the
      // length of "z", which is 1.
      EXPECT_EQ(kInvalidControl, FRMGetEditSelection(page, 2, &start, &end));
      EXPECT_EQ(0, FRMSetEditSelection(page, 1, 0, 50));
      FRMGetEditSelection(page, 1, &start, &end);
      EXPECT_EQ(std::pair(0, 1), std::pair(int{start}, int{end}));
    });
    user.Press("Esc");
  });
  EXPECT_THAT(numbers, testing::ElementsAre(4, 0, key::kUp, 1, key::kDown));
}

TEST(Fields, TakeDroppedTextInPlaceOfTheirOwn) {
  TestForms test;
  FormHandle form = test.NewForm();
  FRMAddEdit(form, 1, 0, 0, 0, 20, 40);
  FRMAddEdit(form, 2, kReadOnly, 1, 0, 20, 40);
  QMimeData dragged;
  dragged.setText("new");
  test.Events();
  for (const ControlId id : {1, 2}) {
    FRMSetValue(form, id, "old");
    QDropEvent drop({}, Qt::CopyAction, &dragged, Qt::LeftButton, {});
    // event() is protected in QWidget but public in QObject, hence the cast. FRMSetValue sends
    // nothing, so the one change seen below comes from the drop.
    static_cast<QObject&>(form->Find(id)->widget).event(&drop);
  }
  EXPECT_EQ("new", TextOf(form, 1));
  EXPECT_EQ("old", TextOf(form, 2));
  EXPECT_EQ("4104:1", test.Events());
}

TEST(Grid, HalfStepsMoveTextsButResizeBoxes) {
  TestForms test;
  FormHandle form = test.NewForm();
  // The arrays run in parallel, and entry 0, without a step, is what the others are measured
  // against. With kBottomDown the text moves half a step down, while the box keeps its top and
  // only its bottom moves.
  const uint32_t steps[] = {0, kTopUp, kTopDown, kBottomDown, kBottomUp};
  const int text_moves[] = {0, -1, 1, 1, -1}, tops[] = {0, -1, 1, 0, 0},
            bottoms[] = {0, 0, 0, 1, -1};
  for (ControlId i = 0; i < 5; ++i) {
    FRMAddText(form, 10 + i, steps[i], 1, 10 * i, 8, "x");
    FRMAddListBox(form, 20 + i, steps[i], 4, 10 * i, 3, 8, nullptr);
  }
  FRMShowForm(form);
  const int half = TheMetrics().HalfStep();
  for (ControlId i = 0; i < 5; ++i) {
    EXPECT_EQ(text_moves[i] * half, PlaceOf(form, 10 + i).top() - PlaceOf(form, 10).top());
    EXPECT_EQ(tops[i] * half, PlaceOf(form, 20 + i).top() - PlaceOf(form, 20).top());
    EXPECT_EQ(bottoms[i] * half, PlaceOf(form, 20 + i).bottom() - PlaceOf(form, 20).bottom());
  }
}

TEST(Grid, WidensUntilFixedTextsFit) {
  TestForms test;
  FormHandle form = test.NewForm();
  FRMAddText(form, 1, 0, 0, 0, kAutoWidth, "WWWWWWWWW");
  FRMAddEdit(form, 2, 0, 0, 10, 90, 9);
  // Forty letters in 10 cells may be cut, thanks to kEllipsis; they have to end before column 10,
  // where the field begins.
  FRMAddText(form, 3, kEllipsis, 1, 0, 10, std::string(40, 'W'));
  test.Run(form, [&] {
    test.user.Screenshot("widened");
    test.user.Do([](FormHandle page) { FRMAddButton(page, 4, 0, 2, 0, 6, "Erneut versuchen"); });
    test.user.Screenshot("widened-again");
    test.user.Press("Esc");
  });
  EXPECT_LE(PlaceOf(form, 3).right(), PlaceOf(form, 2).left());
}

TEST(Grid, ButtonsBelowAFormThatIsTooTallStayInView) {
  constexpr int kRows = 16;
  TestForms test({}, FormUser::Look::kSmallScreen);
  FormHandle form = test.NewForm(kDialog, "Page", kRows);
  for (int row = 0; row < kRows - 1; ++row) {
    FRMAddEdit(form, static_cast<ControlId>(10 + row), 0, row, 0, 10, 9);
  }
  FRMAddButton(form, kOk, kEnterButton, kRows - 1, 0, 10, "Ok");
  const auto is_in_view = [&](ControlId id) {
    bool is_whole = false;
    test.user.Do([&](FormHandle page) {
      const QWidget& widget = page->Find(id)->widget;
      // A control that is scrolled partly out of view has a visible region smaller than itself.
      is_whole = widget.visibleRegion().boundingRect() == widget.rect();
    });
    return is_whole;
  };
  test.Run(
      form,
      [&] {
        EXPECT_TRUE(is_in_view(kOk) && is_in_view(10)) << "though the button has the focus";
        // From the button Tab wraps to field 10 and then goes down to field 24, while the button
        // stays in view.
        for (int row = 0; row < kRows - 1; ++row) {
          test.user.Press("Tab");
          const auto field = static_cast<ControlId>(10 + row);
          EXPECT_TRUE(test.user.HasFocus(field) && is_in_view(field) && is_in_view(kOk)) << row;
        }
        test.user.Click("Ok");
      },
      kOk);
}

TEST(Pictures, ComeFromTheFolderOfImages) {
  const TestFolder folder;
  QImage red(4, 4, QImage::Format_RGB32);
  red.fill(Qt::red);
  red.save(QString::fromStdString(folder.Path() + "/logo.png"));
  TestForms test("BitMapDll=" + folder.Path() + "\n");
  FormHandle form = test.NewForm();
  EXPECT_EQ(kOutOfMemory, FRMAddBitmap(form, 1, 0, 0, 0, 4, 10, "unknown"));
  // A failed call leaves no control behind, so id 1 is still free for the picture that follows.
  EXPECT_EQ(nullptr, form->Find(1));
  EXPECT_EQ(kOutOfMemory, FRMAddIcon(form, 1, 0, 0, 0, "unknown"));

  EXPECT_EQ(0, FRMAddBitmap(form, 1, 0, 0, 0, 4, 10, "logo"));
  EXPECT_EQ(0, FRMAddBitmap(form, 2, kAlignCentre, 0, 20, 4, 10, "logo"));
  FRMShowForm(form);
  EXPECT_EQ(QColor(Qt::red), form->Find(1)->widget.grab().toImage().pixelColor(1, 1));
  EXPECT_NE(QColor(Qt::red), form->Find(2)->widget.grab().toImage().pixelColor(1, 1));
}

TEST(Texts, AreWrappedAlignedAndMarked) {
  TestForms test("FixedFont=Courier; 10\nDefaultFont=Courier Italic Bold; 10 0 6\n");
  EXPECT_TRUE(TheMetrics().font.bold() && TheMetrics().font.italic());
  EXPECT_EQ("Courier", TheMetrics().font.family());
  EXPECT_FALSE(ReadFontDefinition("Bold", {}).font.bold());

  const auto wrapped = [](std::string line, std::string source, size_t limit) {
    const bool more = FRMWrapText(line, limit, source, 50);
    return line + (more ? "|" : ".") + source;
  };
  EXPECT_EQ("one two.", wrapped("one", "two", 99));
  EXPECT_EQ("one|two", wrapped("", "one\ntwo", 99));
  // A break at a blank drops the blank, while one after a hyphen keeps the hyphen on the line.
  EXPECT_EQ("one|three", wrapped("", "one three", 7));
  EXPECT_EQ("a-b-|cdef", wrapped("a-", "b-cdef", 5));
  EXPECT_EQ("one|three", wrapped("one", "three", 4));
  // A word too long for an empty line is split, and a limit of 4 leaves room for 3 characters.
  EXPECT_EQ("thr|ee", wrapped("", "three", 4));

  EXPECT_EQ("   ab", FRMAlignText(kAlignRight, 5, "ab"));
  EXPECT_EQ(" ab  ", FRMAlignText(kAlignCentre, 5, "ab"));
  EXPECT_EQ("abc..", FRMAlignText(kEllipsis, 5, "abcdef"));
  EXPECT_EQ("a&&b", FRMEscapeAmpersands("a&b"));
  // E9 is an e with an acute accent in Latin-1; the key is the bare capital letter.
  EXPECT_EQ(desktop::kAlt | 'E', FRMAcceleratorKey("R&\xE9ussi"));
  EXPECT_EQ(desktop::kAlt | '1', FRMAcceleratorKey("&1"));
  // An "&" at the end, a doubled one and none at all give no key.
  for (const char* none : {"a&", "a&&b", "ab"}) EXPECT_EQ(0U, FRMAcceleratorKey(none));
}

}  // namespace
}  // namespace forms
