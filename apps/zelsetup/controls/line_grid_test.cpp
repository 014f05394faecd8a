// Where an element lands. A line is written as its elements' codes, "AB"; "|" parts the lines.
#include "apps/zelsetup/controls/line_grid.h"

#include <gtest/gtest.h>

#include "kernel/text/text.h"

namespace zelsetup {
namespace {

KXAddrElem Coded(char code) { return {std::string(1, code), code, 0}; }

// The first line exists before a code is read, so an empty string gives one empty line and "A|D"
// gives two.
LineGrid GridOf(std::string_view written, Place current) {
  std::vector<KXAddrLine> lines(1);
  for (const char code : written) {
    // The index lies behind the elements there are, so each code is appended.
    code == '|' ? void(lines.emplace_back())
                : lines.back().InsertElement(Coded(code), LineGrid::kMostElements);
  }
  LineGrid grid(lines);
  grid.Select(current);
  return grid;
}

std::string Written(const LineGrid& grid) {
  std::vector<std::string> lines;
  for (const KXAddrLine& line : grid.Lines()) {
    lines.emplace_back();
    for (const KXAddrElem& element : line.Elements()) lines.back() += element.code;
  }
  return kernel::Join(lines, "|");
}

// From a gap the place moves on by two entries, from an element by one, so that both end in the
// gap behind X: AB at gap 2 gives AXB and entry 4. The last case starts on the end marker.
TEST(LineGrid, FixesIntoAGapOrOverAnElement) {
  const struct {
    const char* before;
    Place at;
    const char* after;
    int entry;
  } cases[] = {{"", {0, 0}, "X", 2},    {"A", {0, 0}, "XA", 2},   {"A", {0, 2}, "AX", 4},
               {"A", {0, 1}, "X", 2},   {"AB", {0, 2}, "AXB", 4}, {"ABC", {0, 3}, "AXC", 4},
               {"AB", {0, 3}, "AX", 4}, {"A", {1, 0}, "A|X", 2}};
  for (const auto& test : cases) {
    LineGrid grid = GridOf(test.before, test.at);
    EXPECT_EQ(grid.InsertEntry(Coded('X')), LineGrid::Outcome::kDone);
    EXPECT_EQ(Written(grid), test.after);
    EXPECT_EQ(grid.Current().entry, test.entry) << test.after;
  }
}

// Taking A from ABC leaves entry 1, which is now B; taking C falls back from 5 to 3. Entry 2 of AB
// is a gap, where nothing is removed.
TEST(LineGrid, ARemovedElementLeavesTheNextOneCurrent) {
  for (const auto& [before, entry, after, then] :
       {std::tuple{"A", 1, "", 0}, {"ABC", 1, "BC", 1}, {"ABC", 5, "AB", 3}, {"AB", 2, "AB", 2}}) {
    LineGrid grid = GridOf(before, {0, entry});
    grid.RemoveEntry();
    EXPECT_EQ(Written(grid), after);
    EXPECT_EQ(grid.Current().entry, then) << after;
  }
}

// B starts at entry 3. Gaps 2 and 4 adjoin it and leave the order as it was, entries 1 and 5 lose
// the element that stood there, and row 2 is the end marker.
TEST(LineGrid, ADroppedElementMovesAndStaysCurrent) {
  const std::pair<Place, const char*> drops_of_b[] = {
      {{0, 0}, "BAC|D"}, {{0, 1}, "BC|D"},  {{0, 2}, "ABC|D"}, {{0, 3}, "ABC|D"},
      {{0, 4}, "ABC|D"}, {{0, 5}, "AB|D"},  {{0, 6}, "ACB|D"}, {{1, 0}, "AC|BD"},
      {{1, 1}, "AC|B"},  {{1, 2}, "AC|DB"}, {{2, 0}, "AC|D|B"}};
  for (const auto& [target, after] : drops_of_b) {
    LineGrid grid = GridOf("ABC|D", {0, 3});
    EXPECT_EQ(grid.DropEntry(target), LineGrid::Outcome::kDone);
    EXPECT_EQ(Written(grid), after);
    ASSERT_NE(grid.ElementAt(grid.Current()), nullptr) << after;
    EXPECT_EQ(grid.ElementAt(grid.Current())->code, "B") << after;
  }
}

TEST(LineGrid, WhatIsRefusedChangesNothing) {
  // Fifty lines, the first with 23 elements. The insertion below brings it to 24, so that both
  // limits are reached.
  LineGrid grid = GridOf(std::string(23, 'A') + std::string(49, '|') + "B", {0, 0});
  EXPECT_EQ(grid.InsertEntry(Coded('X')), LineGrid::Outcome::kDone);
  const std::string full = Written(grid);

  EXPECT_EQ(grid.InsertEntry(Coded('Y')), LineGrid::Outcome::kTooManyElements);
  EXPECT_EQ(grid.InsertLine(), LineGrid::Outcome::kTooManyLines);
  // B is alone on the last line. Its line would stay behind empty, so moving it to the end marker
  // still needs a 51st.
  grid.Select({49, 1});
  EXPECT_EQ(grid.DropEntry({0, 0}), LineGrid::Outcome::kTooManyElements);
  EXPECT_EQ(grid.DropEntry({50, 0}), LineGrid::Outcome::kTooManyLines);
  EXPECT_EQ(Written(grid), full);
}

}  // namespace
}  // namespace zelsetup
