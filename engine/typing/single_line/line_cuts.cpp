// Which words of a line belong together. People leave out commas, so the items of the request are
// cut between the names that the dictionary knows:
//
//   12 hihg street anytown ab1 2cd  ->  12 hihg street | anytown | ab1 2cd
//
// A mistyped name may hold others: there is a Bolton, but "12 Bolton Raod" is one term. So there is
// a second way, in which only the places at the end of an item stand apart. Where no name shows
// that a town follows, as in "12 hihg stret anytwn", the last word stands apart.
#include <algorithm>

#include "engine/typing/single_line/readings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using dictionary::CutText;
using Parts = std::span<const CutText::Part>;

constexpr size_t kMostTerms = 24;       // an item that follows so many is not cut
constexpr size_t kMostWordsOfName = 7;  // its house number among them

// The parts, which stand beside each other, become one term.
void Join(Parts parts, uint16_t item, Reading& reading) {
  const std::string_view last = parts.back().text;
  reading.terms.push_back(
      {std::string(parts.front().text.data(), last.data() + last.size()), {}, item});
}
void AddEach(Parts parts, uint16_t item, Reading& reading) {
  for (const CutText::Part& part : parts) Join({&part, 1}, item, reading);
}

// As letters of the name, the 1 and 9 of "Calle Mayor 2 1º 9" would cost the house 2.
bool MayBeMistypedName(Parts parts) {
  auto is_unknown_name = [](const CutText::Part& part) {
    return part.kind == CutText::Kind::kUnknown && kernel::HasLetter(part.text);
  };
  size_t words = 0;
  for (const CutText::Part& part : parts) words += 1 + std::ranges::count(part.text, ' ');
  return words <= kMostWordsOfName && std::ranges::any_of(parts, is_unknown_name);
}

size_t PlacesAtEnd(Parts parts) {
  size_t places = 0;
  while (places < parts.size() && parts.rbegin()[places].kind == CutText::Kind::kPlace) ++places;
  return places;
}

void CutBeforePlaces(Parts parts, uint16_t item, Reading& reading) {
  const size_t end = parts.size() - PlacesAtEnd(parts);
  // "The Bell 12 Castle Raod" and "96100 12 rue Hau" are two terms.
  auto has_number = [](const CutText::Part& part) {
    return part.kind != CutText::Kind::kPlace && kernel::IsDigit(part.text.front());
  };
  const auto house =
      static_cast<size_t>(std::ranges::find_if(parts.first(end), has_number) - parts.begin());
  for (const Parts name : {parts.first(house), parts.subspan(house, end - house)}) {
    MayBeMistypedName(name) ? Join(name, item, reading) : AddEach(name, item, reading);
  }
  AddEach(parts.subspan(end), item, reading);
}

}  // namespace

KXStatus Cuts::Make(const Task& line) {
  for (size_t term = 0; term < line.terms.size(); ++term) {
    const Item& item = line.terms[term];
    CutText cut{.instance = line.instance.index.get(),
                .text = item.text,
                .habits = line.instance.habits.get(),
                .may_be_unfinished = term + 1 == line.terms.size() && line.MayBeUnfinished(),
                .deadline = &line.watch.Deadline(),
                .work = &line.watch.Work()};
    // "Apt 5 12395" is a unit and a postcode, and "AB1 2CZ" no house 2 in AB1.
    const bool may_be_cut = item.filter.empty() && by_name.terms.size() < kMostTerms &&
                            !line.IsUnit(term) && !line.IsClearPostcode(item.text);
    if (may_be_cut) RETURN_IF_ERROR(BKSDispatch(cut));
    const Parts parts = cut.parts;
    ends_with_place = PlacesAtEnd(parts) > 0;
    if (parts.size() < 2) {
      by_name.terms.push_back(item);
      before_places.terms.push_back(item);
      continue;
    }
    AddEach(parts, item.number, by_name);
    CutBeforePlaces(parts, item.number, before_places);
    if (PlacesAtEnd(parts) > 1 || !MayBeMistypedName(parts)) may_be_as_typed = false;
  }
  return 0;
}

KXStatus Cuts::MakeBeforeLastWord(const Task& line) {
  const Item& last = line.terms.back();
  const size_t start = kernel::WordStart(last.text, last.text.size());
  // What stands by itself behind a comma is one name: "West Brom". And a word with digits is no
  // town.
  const bool is_name = line.terms.size() > 1 && !kernel::HasDigit(last.text);
  if (start == 0 || is_name || kernel::HasDigit(last.text.substr(start))) return 0;
  Reading apart = line;
  apart.terms.back() = {last.text.substr(0, start - 1), {}, last.number};
  apart.terms.push_back({last.text.substr(start), {}, last.number});
  return Make(line.ReadAs(apart));
}

}  // namespace single_line
