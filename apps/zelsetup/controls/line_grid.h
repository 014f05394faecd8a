// The lines in a box of lines with the place that is selected, and the rules by which elements are
// put on them, moved and taken off. It knows no pixels and asks no questions.
//
// Every position where an element can go is an entry of its own, so a line of n elements has
// 2n + 1 entries: gaps at the even ones, elements at the odd ones.
//
//   entry   0    1     2     3      4
//              Town       Postcode
//
// Behind the last line stands one more row, the end marker. It is a single gap, and whatever is put
// there gets a new line.
#pragma once

#include <vector>

#include "apps/zelsetup/model/addr_line.h"

namespace zelsetup {

struct Place {
  int row = 0, entry = 0;
  friend bool operator==(const Place&, const Place&) = default;
};

class LineGrid {
 public:
  static constexpr int kMostLines = 50, kMostElements = 24;
  static constexpr int kNarrowestLine = 1, kWidestLine = 120;
  // Whatever is refused changes nothing.
  enum class Outcome { kDone, kTooManyLines, kTooManyElements };

  explicit LineGrid(std::vector<KXAddrLine> lines = {}) : lines_(std::move(lines)) {}

  const std::vector<KXAddrLine>& Lines() const { return lines_; }
  int EndRow() const { return static_cast<int>(lines_.size()); }
  int LastEntry(int row) const;
  // Null for a gap.
  const KXAddrElem* ElementAt(Place place) const;

  Place Current() const { return current_; }
  // Takes the nearest place that exists.
  void Select(Place place);

  // These act on the current place. A line is inserted above it.
  [[nodiscard]] Outcome InsertLine();
  void DeleteLine();
  void SetWidth(int width);
  // Into the gap, or in the place of the element. The gap behind it becomes current.
  [[nodiscard]] Outcome InsertEntry(KXAddrElem element);
  void RemoveEntry();
  // Moves the current element into a gap, or over another element. It stays the current one.
  [[nodiscard]] Outcome DropEntry(Place target);

 private:
  [[nodiscard]] Outcome CheckRoom(Place place) const;
  void Put(KXAddrElem element, Place place);

  std::vector<KXAddrLine> lines_;
  Place current_;
};

}  // namespace zelsetup
