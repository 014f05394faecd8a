/*
 * Checks how text moves between the lines of an address, with no engine behind it. EditorOf turns
 * a compact string into a layout and an address in it, and Shown turns what the editor exports
 * back into such a string, without the marks. Splits and joins that need no cut run from tables,
 * with a new editor for each case. The last two tests take one editor through several steps, so
 * their order matters.
 */
#include "apps/zelfind/engine/addr_editor.h"

#include <gtest/gtest.h>

namespace {

// "12 High St|!Anytown|#0532": "!" marks a reserved line, "#" one of extra data.
CUnivAddrEditor EditorOf(std::string_view address, char separator = ',', char terminator = 0) {
  XLayoutInfo layout;
  layout.element_separator = separator;
  layout.line_terminator = terminator;
  std::vector<XFinalAddressLine> lines;
  for (std::string_view rest = address;;) {
    const size_t bar = rest.find('|');
    std::string_view line = rest.substr(0, bar);
    XLineInfo& info = layout.lines.emplace_back();
    // Expected texts depend on this width: "Little Hampton, " fills it exactly.
    info.width = 16;
    info.fixed = line.starts_with('!');
    info.read_only = line.starts_with('#');
    if (info.read_only) info.kind = XLineInfo::kAddenza;
    if (info.fixed || info.read_only) line.remove_prefix(1);
    lines.push_back({std::string(line)});
    // This has to come before the prefix is removed: npos + 1 is 0, so the loop would never end.
    if (bar == rest.npos) break;
    rest.remove_prefix(bar + 1);
  }
  CUnivAddrEditor editor;
  editor.LoadLayout(layout);
  editor.Format(lines, KX_FORMAT_DPV_CONFIRMED);
  return editor;
}

std::string Shown(const CUnivAddrEditor& editor) {
  std::vector<XFinalAddressLine> lines;
  uint32_t flags = 0;
  editor.ExportLines(lines, flags);
  std::string shown;
  for (const XFinalAddressLine& line : lines) shown += "|" + line.text;
  // Needs at least one line, since substr(1) throws on an empty string. EditorOf makes one even of
  // "".
  return shown.substr(1);
}

TEST(AddressEditor, SplitsWithoutLosingWords) {
  const struct {
    const char* before;
    int line, position;
    const char* after;
  } cases[] = {{"12 High St|Town||AB1", 0, 3, "12|High St|Town|AB1"},
               {"12 High St|Town|", 0, 2, "12| High St|Town"},
               {"12 High St|Town|", 0, 0, "|12 High St|Town"},
               {"12 High St|Little Hampton|Town|AB1", 0, 3, "12|High St|Little Hampton|Town, AB1"},
               {"12 High St|!Town", 0, 3, "12|High St, Town"},
               {"12 High St|Town|#0532|", 0, 3, "12|High St|0532|Town"},
               {"12 High St|#0532|", 0, 3, "12 High St|0532|"},
               {"Town|12 High St", 1, 3, "Town|12 High St"},
               {"Town|12 High St", -1, 3, "Town|12 High St"}};
  for (const auto& c : cases) {
    CUnivAddrEditor editor = EditorOf(c.before);
    // False says only that nothing had to be cut. Splits that are refused give it too, as with
    // line -1 or extra data directly below, so the text is compared as well.
    EXPECT_FALSE(editor.Split(c.line, c.position, false)) << c.before;
    EXPECT_EQ(Shown(editor), c.after);
  }
}

TEST(AddressEditor, JoinsAndMovesTheRestUp) {
  const struct {
    const char* before;
    char separator, terminator;
    const char* after;
    int caret;
  } cases[] = {{"Flat 2,|High St|Town|!AB1", ',', 0, "Flat 2, High St|Town||AB1", 8},
               {"12|High St|Town", ' ', 0, "12 High St|Town|", 3},
               {"12,|High St,|Town", ' ', ',', "12 High St,|Town|", 3},
               {"|High St|Town", ',', 0, "High St|Town|", 0},
               {"High St||Town", ',', 0, "High St|Town|", 7},
               {"High St|#0532", ',', 0, "High St|0532", -1}};
  for (const auto& c : cases) {
    CUnivAddrEditor editor = EditorOf(c.before, c.separator, c.terminator);
    // No successful join gives -1, so the case with extra data can expect it back.
    int caret = -1;
    EXPECT_FALSE(editor.Join(0, caret, false)) << c.before;
    EXPECT_EQ(Shown(editor), c.after);
    EXPECT_EQ(caret, c.caret) << c.before;
  }
}

TEST(AddressEditor, CutsOnlyWhenAllowedTo) {
  const char* const full = "12 High Street|Little Hampton|Greater Anytown";
  CUnivAddrEditor editor = EditorOf(full);
  int caret = 0;
  // "Little Hampton, Greater Anytown" would need 31 characters of 16, and the join below 30.
  EXPECT_TRUE(editor.Split(0, 3, false));
  EXPECT_TRUE(editor.Join(0, caret, false));
  EXPECT_EQ(Shown(editor), full);
  EXPECT_FALSE(editor.LinesChanged());

  EXPECT_FALSE(editor.Split(0, 3, true));
  EXPECT_EQ(Shown(editor), "12|High Street|Little Hampton, ");
  // Without this the join would start from "12" and "High Street".
  editor.ResetLines();
  EXPECT_FALSE(editor.Join(0, caret, true));
  EXPECT_EQ(Shown(editor), "12 High Street, |Greater Anytown|");
}

TEST(AddressEditor, ExtraDataGoWhenTheWordsChange) {
  CUnivAddrEditor editor = EditorOf("12 High St|#0532");
  editor.ChangeLine(0, "12, HIGH ST.");
  EXPECT_TRUE(editor.LinesChanged());
  EXPECT_EQ(Shown(editor), "12, HIGH ST.|0532");

  editor.ChangeLine(0, "14 High St");
  EXPECT_TRUE(editor.WordsChanged());
  EXPECT_EQ(Shown(editor), "14 High St|");

  // Edits are compared with the formatted address, not the previous step, so typing the old text
  // again brings "0532" back.
  editor.ChangeLine(0, "12 High St");
  EXPECT_FALSE(editor.LinesChanged());
  EXPECT_EQ(Shown(editor), "12 High St|0532");
}

}  // namespace
