/*
 * Edits the lines at the selected place and moves that place along with the change. Inserting and
 * dropping ask CheckRoom before they touch a line, then share Put, which tells by the parity of
 * the entry whether an element is added or replaced.
 */
#include "apps/zelsetup/controls/line_grid.h"

#include <algorithm>
#include <cassert>

namespace zelsetup {
namespace {

bool IsGap(Place place) { return place.entry % 2 == 0; }
// Of the element at the place, or of the one that would be put into the gap.
int ElementIndex(Place place) { return place.entry / 2; }

}  // namespace

int LineGrid::LastEntry(int row) const {
  return row < EndRow() ? 2 * static_cast<int>(lines_[row].Elements().size()) : 0;
}

const KXAddrElem* LineGrid::ElementAt(Place place) const {
  return IsGap(place) ? nullptr : lines_[place.row].GetElement(ElementIndex(place));
}

void LineGrid::Select(Place place) {
  current_.row = std::clamp(place.row, 0, EndRow());
  current_.entry = std::clamp(place.entry, 0, LastEntry(current_.row));
}

LineGrid::Outcome LineGrid::InsertLine() {
  if (EndRow() >= kMostLines) return Outcome::kTooManyLines;
  // On the end marker this appends, and the new line takes over the marker's row.
  lines_.emplace(lines_.begin() + current_.row);
  current_.entry = 0;
  return Outcome::kDone;
}

void LineGrid::DeleteLine() {
  if (current_.row == EndRow()) return;
  lines_.erase(lines_.begin() + current_.row);
  current_.entry = 0;
}

void LineGrid::SetWidth(int width) {
  if (current_.row == EndRow()) return;
  lines_[current_.row].width = std::clamp(width, kNarrowestLine, kWidestLine);
}

LineGrid::Outcome LineGrid::CheckRoom(Place place) const {
  if (place.row == EndRow()) return EndRow() < kMostLines ? Outcome::kDone : Outcome::kTooManyLines;
  // With 24 elements the last entry is 48, so a 25th is refused; replacing one is still allowed.
  const bool overflows = IsGap(place) && LastEntry(place.row) >= 2 * kMostElements;
  return overflows ? Outcome::kTooManyElements : Outcome::kDone;
}

void LineGrid::Put(KXAddrElem element, Place place) {
  if (place.row == EndRow()) lines_.emplace_back();
  KXAddrLine& line = lines_[place.row];
  const int index = ElementIndex(place);
  // The line inserts behind the index it is given, so the gap at entry 0 passes -1.
  if (IsGap(place)) return line.InsertElement(std::move(element), index - 1);

  // Replaced in the list, it keeps its side of the tokens that are not shown.
  KXAddrElemPList elements = line.Elements();
  elements[index] = std::move(element);
  line.SetElements(std::move(elements));
}

LineGrid::Outcome LineGrid::InsertEntry(KXAddrElem element) {
  if (const Outcome room = CheckRoom(current_); room != Outcome::kDone) return room;
  Put(std::move(element), current_);
  current_.entry = 2 * ElementIndex(current_) + 2;
  return Outcome::kDone;
}

void LineGrid::RemoveEntry() {
  if (IsGap(current_)) return;
  lines_[current_.row].RemoveElement(ElementIndex(current_));
  const int last = LastEntry(current_.row);
  // ABC without C ends at entry 4, so entry 5 falls back to 3, which is B.
  if (current_.entry > last) current_.entry = std::max(last - 1, 0);
}

LineGrid::Outcome LineGrid::DropEntry(Place target) {
  assert(!IsGap(current_));
  Place source = current_;
  if (target == source) return Outcome::kDone;
  const bool on_one_line = target.row == source.row;
  // A move on one line adds nothing in the end, so a full line does not refuse it, though it may
  // hold one too many until the source is removed.
  if (const Outcome room = CheckRoom(target); room != Outcome::kDone && !on_one_line) return room;

  Put(*ElementAt(source), target);
  current_ = {target.row, 2 * ElementIndex(target) + 1};
  // On one line, what comes or goes shifts all that stands behind it.
  if (on_one_line && target.entry < source.entry && IsGap(target)) source.entry += 2;
  // B moved in ABC from entry 3 to gap 6 lands at 7, and is at 5 once the old B is gone.
  if (on_one_line && target.entry > source.entry) current_.entry -= 2;
  lines_[source.row].RemoveElement(ElementIndex(source));
  return Outcome::kDone;
}

}  // namespace zelsetup
