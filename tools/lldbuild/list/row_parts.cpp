/*
 * Regroups the parts of a row, each a text with the use of its column, so that an address spread
 * over columns, or two things written in one, can be told apart by part. The vector is changed in
 * place, and stays as it is where no pattern fits. Joining puts the merged text into one part and
 * drops the other, splitting marks the new part as going on from the one before it, and a column
 * whose use proves wrong is turned into a plain line. Whether the country writes the number behind
 * the street decides which rules apply.
 */
#include "tools/lldbuild/list/row_parts.h"

#include <algorithm>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/counted_names.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

using enum ColumnUse;
using settings::WordKind;

namespace {

// Where a part without a number begins behind a street: "12 Mill Road Top Floor Flat" and, where no
// street is called so, "456 Oak Ave Lower". The text's size if there is none.
size_t StartOfFloor(std::string_view text, const CountryWords& words) {
  const size_t street =  // behind the number: "456 rue Haute sous-sol"
      kernel::IsDigit(text[0]) ? kernel::SkipBlanks(text, kernel::WordEnd(text, 0)) : 0;
  // Tries each blank behind the first word of the street, from the left. In "12 Mill Road Top
  // Floor Flat" the cut at 12 is the first with a typed street, "Mill Road", before it and a floor
  // behind it.
  for (size_t at = kernel::WordEnd(text, street); at < text.size();
       at = kernel::WordEnd(text, at + 1)) {
    const std::string_view part = text.substr(at + 1);
    // A word that may also be a street's own name counts as a floor only in countries with
    // directions.
    const bool is_name = words.Has(WordKind::kFloorName, part) && words.IsPart(part) &&
                         (!words.Has(WordKind::kName, part) || words.Habits().has_directions);
    const bool is_part = is_name || words.EndOfFloor(part) == part.size();
    if (is_part && words.Streets().HasType(text.substr(street, at - street))) return at;
  }
  return text.size();
}

}  // namespace

void JoinBox(std::vector<ListPart>& parts, const CountryWords& words) {
  const auto street = std::ranges::find(parts, kRoad, &ListPart::use);
  const auto number = std::ranges::find(parts, kPremise, &ListPart::use);
  if (street == parts.end() || number == parts.end()) return;
  const std::string box = street->text + " " + number->text;
  if (!words.Boxes().Read(box)) return;
  // Set before the erase, which moves the street's part if the house stands in front of it.
  street->text = box;
  parts.erase(number);
}

void JoinHouse(std::vector<ListPart>& parts, const CountryWords& words) {
  if (!words.Country().number_follows_street) {
    for (size_t i = 1; i < parts.size(); ++i) {
      const auto& [before, use, goes_on] = parts[i - 1];
      const bool points_to_it = (use == kFlat || use == kPremise) &&
                                kernel::IsDigit(parts[i].text[0]) && !kernel::HasDigit(before) &&
                                !words.NamesPart(before) && words.PointsToNumber(before);
      if (!points_to_it) continue;
      parts[i].text.insert(0, before + " ");
      // Stepping back keeps the index on the joined part, so the next round compares it with its
      // new neighbour. As it has a digit now, it is not joined on to another number.
      parts.erase(parts.begin() + static_cast<std::ptrdiff_t>(--i));
    }
    return;
  }
  const auto house =
      std::ranges::find_if(parts, [](const ListPart& part) { return kernel::HasDigit(part.text); });
  // Only the first part with a digit is tried, and a year is left alone, as it may be a date.
  const bool may_be_house = house != parts.end() && house->goes_on && !IsYear(house->text);
  if (!may_be_house) return;
  const house_numbers::TypedNumbers numbers(words.Habits(), house->text);
  if (!numbers.AreAll() || numbers.All()[0].counts != house_numbers::Counts::kHouse) return;
  (house - 1)->text.append(" ").append(house->text);
  parts.erase(house);
}

void JoinRoute(std::vector<ListPart>& parts, const CountryWords& words) {
  constexpr int kFewest = 3;  // of "Box 12, RR 2" the box is the post office's
  std::string whole;
  for (const ListPart& part : parts) whole.append(whole.empty() ? "" : " ").append(part.text);
  // A route may be spread over all columns, so it is sought in the whole row. If found, one line
  // replaces every part and their uses are lost.
  const bool is_route = CountNames(whole) >= kFewest && words.Country().round.empty() &&
                        FindRoute(whole, words).has_value();
  if (is_route) parts = {{whole, kLine}};
}

void ReadAsLines(std::vector<ListPart>& parts, const CountryWords& words) {
  const StreetNames& streets = words.Streets();
  const auto street = std::ranges::find(parts, kRoad, &ListPart::use);
  // Also true without a street column, so the iterator can be used below.
  const bool has_road = street == parts.end() || streets.IsRoad(street->text);
  if (has_road) return;
  const bool is_elsewhere = std::ranges::any_of(parts, [&](const ListPart& part) {
    return (part.use == kPremise || part.use == kLine) && streets.IsRoad(part.text);
  });
  if (!is_elsewhere) return;
  const auto house = std::ranges::find(parts, kPremise, &ListPart::use);
  street->use = kLine;
  if (house == parts.end()) return;
  house->use = kLine;
  if (kernel::HasLetter(house->text)) return;
  street->text.insert(0, house->text + " ");  // "12 | Rose Court | Mill Road"
  parts.erase(house);
}

void PartFlats(std::vector<ListPart>& parts, const CountryWords& words) {
  const ListCountry& country = words.Country();
  if (country.number_follows_street) return;
  for (size_t i = 0; i < parts.size(); ++i) {
    const size_t floor = StartOfFloor(parts[i].text, words);
    if (floor == parts[i].text.size()) continue;
    const ListPart behind = {parts[i].text.substr(floor + 1), parts[i].use, /*goes_on=*/true};
    parts[i].text.resize(floor);
    // The index moves on to the floor just inserted, which the loop then passes over.
    parts.insert(parts.begin() + static_cast<std::ptrdiff_t>(++i), behind);
  }
  for (size_t i = 0; i < parts.size(); ++i) {
    std::string_view rest = parts[i].text;
    const std::string_view unit = kernel::TakeWord(rest), number = kernel::TakeWord(rest);
    const std::string_view next = FirstWord(rest);
    // "Flat 2 Mill Road" is cut before "Mill", but "Flat 2 B" stays whole, as a single letter may
    // belong to the number.
    const bool is_flat = words.Has(WordKind::kUnit, unit) &&
                         kernel::IsDigit(kernel::CharAt(number, 0)) && next.size() > 1 &&
                         kernel::IsAnyLetter(next[0]) && !JoinsNumbers(next, words);
    const bool is_thing =  // "room 6 clock"
        country.IsRemark(rest, "") && words.UnitType(unit) != country.flat;
    const bool is_other = i > 0 && words.Streets().IsRoad(rest);  // "7 Mill Rd, shop 19 High St"
    if (!is_flat || is_thing || is_other) continue;
    std::string_view count = rest;
    // The total goes into neither part: "Unit 1 of 3 Mill Road" becomes "Unit 1" and "Mill Road".
    if (kernel::TakeWord(count) == "of" && kernel::AreDigits(FirstWord(count))) {  // "Unit 1 of 3"
      kernel::TakeWord(count);
      rest = count;
    }
    // Copied first, because the rest is a view into the text that the next line shortens. The new
    // part is looked at in the next round, so a second unit in it is split too.
    const ListPart behind = {std::string(rest), parts[i].use, /*goes_on=*/true};
    parts[i].text.resize(number.end() - std::string_view(parts[i].text).begin());
    parts.insert(parts.begin() + static_cast<std::ptrdiff_t>(i) + 1, behind);
  }
}

}  // namespace lldbuild
