// List boxes, combo boxes and their columns.
#include <QApplication>
#include <QScrollBar>
#include <QTableView>
#include <set>

#include "apps/forms/controls/columns.h"
#include "apps/forms/controls/control.h"
#include "apps/forms/testing/test_forms.h"

namespace forms {
namespace {

QTableView& ViewOf(FormHandle form, ControlId id) {
  return static_cast<QTableView&>(form->Find(id)->widget);
}

TEST(Lists, TenThousandItemsScrollWithoutBeingCopied) {
  TestForms test;
  const kernel::List numbers(KXListCreate(sizeof(int32_t)));
  for (int32_t number = 0; number < 10000; ++number) KXListAdd(numbers.get(), &number);
  std::set<uint32_t> read;
  const ItemFormatter format = [&](const void* item, uint32_t index) {
    read.insert(index);
    return "Item " + std::to_string(*static_cast<const int32_t*>(item));
  };
  FormHandle form = test.NewForm();
  FRMAddListBox(form, 1, kScrollsSideways, 0, 0, 10, 28, numbers.get(), format);
  FRMAddComboBox(form, 2, 0, 0, 30, 6, 28, numbers.get(), format);

  test.Run(form, [&] {
    test.user.Press("PgDown");
    test.user.Press("End");
    EXPECT_TRUE(read.contains(9999));
    test.user.Do([](FormHandle page) { ViewOf(page, 1).verticalScrollBar()->setValue(5000); });
    EXPECT_TRUE(read.contains(5001));

    *static_cast<int32_t*>(KXListItemPtr(numbers.get(), 9999)) = -1;
    EXPECT_EQ("Item -1", test.user.Text(1));
    test.user.Press("Tab");
    test.user.Press("F4");
    test.user.Screenshot("dropped");
    test.user.Press("Esc");
    test.user.Screenshot("long-list");
    test.user.Press("Esc");
  });
  EXPECT_LT(read.size(), 100U);
}

TEST(Lists, SelectWithinTheirItems) {
  TestForms test;
  const auto items = TextList({"a", "b", "c"});
  FormHandle form = test.NewForm();
  FRMAddListBox(form, 1, 0, 0, 0, 3, 20, nullptr);
  FRMAddListBox(form, 2, kAlwaysSelected, 4, 0, 3, 20, nullptr);
  const auto selected = [&](ControlId id, KXList* list, int32_t index) {
    FRMSetList(form, id, list, index);
    return FRMGetSelection(form, id);
  };
  EXPECT_EQ(2, selected(1, items.get(), 500));
  EXPECT_EQ(kNoItem, selected(1, items.get(), kNoItem));
  EXPECT_EQ(0, selected(2, items.get(), kNoItem));
  EXPECT_EQ(kNoItem, selected(2, nullptr, 1));

  const std::pair<ReplayKeyCode, int32_t> steps[] = {
      {key::kDown, 0}, {key::kUp, 0}, {key::kEnd, 2}, {key::kDown, 2}, {key::kHome, 0}};
  for (const auto& [code, item] : steps) {
    FRMListKey(form, 1, code);
    EXPECT_EQ(item, FRMGetSelection(form, 1));
  }

  FRMAddListBox(form, 3, 0, 0, 30, FRMListRows(3, 0), 20, items.get());
  FRMShowForm(form);
  QCoreApplication::processEvents();
  EXPECT_EQ(0, ViewOf(form, 3).verticalScrollBar()->maximum());
}

TEST(Lists, TellClicksFromKeys) {
  TestForms test;
  FormUser& user = test.user;
  const auto items = TextList({"Bath", "Acton", "  bray"});
  FormHandle form = test.NewForm();
  FRMAddListBox(form, 1, kActivates, 0, 0, 4, 20, items.get());
  FRMAddListBox(form, 2, 0, 0, 30, 4, 20, nullptr);
  SetEmptyText(form, 2, "Nothing was found.");
  FRMAddButton(form, kOk, kEnterButton, 5, 0, 10, "OK");
  EXPECT_EQ(kOk, test.Run(form, [&] {
    test.Events();
    user.Press("Return");
    EXPECT_EQ("", test.Events()) << "Nothing is selected yet";
    user.DoubleClick(1, 1);
    EXPECT_THAT(test.Events(), testing::MatchesRegex("4104:1 4105:1 .*4106:1"));
    for (const char* name : {"Up", "Up", "Ins", "Del", "Space"}) user.Press(name);
    EXPECT_EQ("4104:1 4111:1 4112:1 4104:1 4105:1", test.Events());

    user.Type("b");
    EXPECT_EQ(2, user.Selection(1));
    user.Type("B");
    EXPECT_EQ(0, user.Selection(1));
    user.Screenshot("empty-list");
    user.Press("Tab");
    user.Press("Return");
  }));
}

TEST(Lists, ADroppedComboBoxReportsOnceWhenItCloses) {
  TestForms test;
  const auto items = TextList({"1one", "2two", "3three"});
  FormHandle form = test.NewForm();
  FRMAddComboBox(form, 1, 0, 0, 0, 5, 20, items.get(), Skipping(1));
  FRMAddButton(form, kOk, kEnterButton, 1, 0, 10, "OK");
  test.Run(form, [&] {
    test.Events();
    for (const char* name : {"F4", "Down", "Down"}) test.user.Press(name);
    EXPECT_EQ("", test.Events());
    test.user.Press("Return");
    EXPECT_EQ("4104:1", test.Events());
    EXPECT_EQ("three", test.user.Text(1));
    for (const char* name : {"F4", "Up", "Tab"}) test.user.Press(name);
    EXPECT_EQ("4104:1 4103:1 4102:1024", test.Events());
    test.user.Press("Esc");
  });
}

TEST(Lists, HaveACaretAndHighlights) {
  TestForms test;
  const auto lines = TextList({"12 High Street", "Anytown"});
  FormHandle form = test.NewForm();
  FRMAddListBox(form, 1, kCaretMode, 0, 0, 4, 30, lines.get());
  int column = 0;
  std::set<int> queries;
  test.react = [&](FormHandle, ControlId, Event event, intptr_t parameter) {
    if (event == kCaretMoved) {
      Caret& caret = Argument<Caret>(parameter);
      column = caret.column;
      if (caret.key == 'L') caret.key = key::kRight;
    }
    if (event != kHighlightQuery) return 0;
    Highlight& highlight = Argument<Highlight>(parameter);
    queries.insert(highlight.query_count);
    highlight.start = 3 * highlight.query_count;
    highlight.end = highlight.start + 2;
    highlight.colour = static_cast<Scheme>(highlight.query_count);
    return highlight.query_count < 3 ? 1 : 0;
  };
  test.Run(form, [&] {
    const std::pair<const char*, int> steps[] = {{"Left", 0},       {"Right", 1},  {"L", 2},
                                                 {"Ctrl+End", 14},  {"Right", 14}, {"Ctrl+Home", 0},
                                                 {"Ctrl+Right", 14}};
    for (const auto& [name, expected] : steps) {
      test.user.Press(name);
      EXPECT_EQ(expected, column) << name;
    }
    test.user.Screenshot("caret");
    test.user.Press("Esc");
  });
  EXPECT_THAT(queries, testing::ElementsAre(0, 1, 2, 3));
}

TEST(Columns, CutAlignAndPush) {
  const TestForms test;
  const QFontMetrics font{QFont()};
  const auto lay_out = [&](const char* line, std::vector<Column> columns) {
    return LayOutFields(line, {font, columns, 10, 20, 400});
  };
  const char* const wide = "a much too long field\tb";

  std::vector<Field> fields = lay_out("a\tb\tc\t", {{5}, {5}});
  ASSERT_EQ(2U, fields.size());
  EXPECT_EQ("b c", fields[1].text);
  EXPECT_EQ(60, fields[1].x);
  EXPECT_EQ(110, lay_out("a\tb", {{5, kWideCells}, {5}})[1].x);
  EXPECT_EQ(350, lay_out("a\tb", {{5, kColumnStretches}, {5}})[1].x);
  EXPECT_EQ(50 - font.horizontalAdvance("a"), lay_out("a", {{5, kColumnAlignsRight}})[0].x);
  EXPECT_GT(lay_out(wide, {{5}, {5}})[1].x, 60);

  fields = lay_out(wide, {{5, kColumnCuts}, {5}});
  EXPECT_TRUE(QString(wide).startsWith(fields[0].text));
  EXPECT_EQ(60, fields[1].x);
  EXPECT_TRUE(lay_out(wide, {{5, kColumnEllipsis}, {5}})[0].text.endsWith(u'…'));
}

}  // namespace
}  // namespace forms
