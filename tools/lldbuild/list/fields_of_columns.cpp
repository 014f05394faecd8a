/*
 * Judges what a column of a list holds by counting how many of its fields pass a test on their
 * text. Many of the tests go through MostHold, which wants more than half of the filled fields;
 * others count for themselves, because they compare two columns or need another share. They read
 * the same rows and words and change nothing, so they can be asked in any order. Their answers
 * overlap: a column of "14 High Street" also passes HoldsNames, so one yes does not settle what a
 * column is. HasFields looks at a single row instead.
 */
#include "tools/lldbuild/list/fields_of_columns.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>

#include "engine/settings/records/habits.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/column_names.h"
#include "tools/lldbuild/list/place_field.h"
#include "tools/lldbuild/list/place_kind.h"

namespace lldbuild {

namespace {

// MostHold stops after this many filled fields, but the loops over rows_.first() stop after this
// many rows, filled or not.
constexpr size_t kEnough = 1000;  // fields that tell what a column of a long list holds

// "14 High Street, Newtown", "Rose Cottage, Newtown", "14, rue Haute" and also "Ann Lee, 14 High
// Street"
bool HoldsHouse(std::string_view text, const CountryWords& words) {
  // One part between commas that looks like a house is enough. "14, rue Haute" passes by its
  // second part: "rue" is taken off as a leading type, "Haute" remains, and the comma makes up for
  // the missing number.
  const std::vector<std::string_view> parts = kernel::Split(text, ',');
  return std::ranges::any_of(parts, [&](std::string_view part) {
    part = kernel::Trim(part.substr(0, part.find('\n')));
    std::string_view street = part;
    const bool has_number = kernel::IsDigit(kernel::CharAt(part, 0));
    if (has_number) kernel::TakeWord(street);
    const bool begins_with_type =
        words.Has(settings::WordKind::kLeadingType, kernel::TakeWord(street));
    return words.IsHouseInStreet(part) ||
           (begins_with_type && !street.empty() && (has_number || parts.size() > 1)) ||
           (parts.size() > 1 && (words.Streets().IsRoad(part) || words.NamesHouse(part)));
  });
}

// "1e contactpersoon"
bool BeginsWithOrdinal(std::string_view text) {
  const std::string_view word = kernel::TakeWord(text);
  // For "1e" the ending is "e". A word of digits alone, as in "14 High Street", has no ending and
  // is no ordinal.
  const size_t ending = word.find_first_not_of("0123456789");
  return ending != word.npos && settings::IsKnownAnywhere(settings::WordKind::kOrdinalEnding,
                                                          kernel::Lower(word.substr(ending)));
}

// Stricter than HoldsHouse: a road or the name of a house beside a comma is not enough here.
bool HasNumberedHouse(std::string_view text, const CountryWords& words) {
  return std::ranges::any_of(kernel::Split(text, ','), [&](std::string_view part) {
    return words.IsHouseInStreet(kernel::Trim(part));
  });
}

}  // namespace

// Blanks go along with digits and signs, so "14 Mill Road" and "16 Mill Road" both give
// "MillRoad". MayHoldTowns and HoldsKinds rely on this to see one street there. The letter of
// "14a" stays, though.
std::string LettersIn(std::string_view name) {
  std::string letters(name);
  std::erase_if(letters, [](char c) { return !kernel::IsAnyLetter(c); });
  return letters;
}

// Fields without a letter or digit, such as "-", count neither for nor against. The majority is
// strict: 5 of 10 fail, 6 pass, and a column with nothing in it fails. A sign is shown no empty
// text here, so it may look at text[0].
bool ColumnFields::MostHold(size_t column, const Sign& sign) const {
  size_t filled = 0, have_it = 0;
  for (const ListRow& row : rows_) {
    if (filled == kEnough) break;
    if (!kernel::HasAlnum(row.Cell(column))) continue;
    ++filled;
    have_it += sign(row.Cell(column)) ? 1 : 0;
  }
  return 2 * have_it > filled;
}
bool ColumnFields::HoldsCodes(size_t column) const {
  return MostHold(
      column, [this](std::string_view text) { return !words_.Country().PostcodeOf(text).empty(); });
}
bool ColumnFields::HoldsHouses(size_t column) const {
  return MostHold(column, [this](std::string_view text) { return HoldsHouse(text, words_); });
}
// At least a third of the filled fields must be clear houses, and more than three quarters must at
// least look alike: of 100 fields, 34 and 76.
bool ColumnFields::MayHoldHouses(size_t column) const {
  int filled = 0, houses = 0, alike = 0;
  for (const ListRow& row : rows_.first(std::min(rows_.size(), kEnough))) {
    std::string_view text = row.Cell(column);
    if (!kernel::HasAlnum(text)) continue;
    ++filled;
    const bool is_house = HoldsHouse(text, words_);
    houses += is_house ? 1 : 0;
    // "28 Welch Gate" loses its number here, and the capital of "Welch" is then enough to be
    // alike. Without a number, the rest must also be known as the name of a house.
    const bool has_number = kernel::IsDigit(text[0]);
    if (has_number) kernel::TakeWord(text);
    const bool has_name = !text.empty() && kernel::ToLower(text[0]) != text[0];
    alike += is_house || (has_name && (has_number || words_.NamesHouse(text))) ? 1 : 0;
  }
  return 3 * houses >= filled && 4 * alike > 3 * filled;
}
bool ColumnFields::HoldsRoads(size_t column) const {
  return MostHold(column, [this](auto text) { return words_.Streets().IsRoad(text); });
}

// Unlike MostHold, this goes through all rows and shows the sign empty fields too, so a sign given
// here must bear an empty text.
std::ptrdiff_t ColumnFields::Count(size_t column, const Sign& sign) const {
  return std::ranges::count_if(rows_, [&](const ListRow& row) { return sign(row.Cell(column)); });
}

// Asks that fields which cannot be names are no majority. So a column passes if just half of them
// are such, and also if it has nothing in it.
bool ColumnFields::HoldsNames(size_t column) const {
  return !MostHold(column, [this](std::string_view text) {
    constexpr int kShortestName = 3;
    const bool is_short = std::ranges::count_if(text, kernel::IsAnyLetter) < kShortestName &&
                          text.find(' ') == text.npos;  // "1st" and "Y", but "RR 2"
    return !kernel::HasLetter(text) ||
           (is_short && words_.Country().DistrictOf(text).empty());  // "D04" is Dublin 4
  });
}

bool ColumnFields::HoldsNumberedHouses(size_t column) const {
  return MostHold(column, [this](auto text) { return HasNumberedHouse(text, words_); });
}

bool ColumnFields::HasStreets(size_t column) const {
  return std::ranges::any_of(rows_, [&](const ListRow& row) {
    return words_.Streets().HasType(row.Cell(column)) || HoldsHouse(row.Cell(column), words_);
  });
}

// More than a quarter of the filled fields is enough: of 20 fields, 6 do and 5 do not. A road
// beside a line that already has its house and street counts against the column.
bool ColumnFields::HasStreetsFor(size_t line, size_t column) const {
  int filled = 0, have_it = 0;
  for (const ListRow& row : rows_.first(std::min(rows_.size(), kEnough))) {
    if (row.Cell(column).empty()) continue;
    ++filled;
    const bool has_it =
        words_.Streets().IsRoad(row.Cell(column)) && !words_.IsHouseInStreet(row.Cell(line));
    have_it += has_it ? 1 : 0;
  }
  return 4 * have_it > filled;
}

bool ColumnFields::HoldsAll(size_t column) const {
  return MostHold(column, [this](std::string_view text) {
    const size_t comma = text.rfind(',');
    if (comma == text.npos) return false;
    const PlaceField place = ReadPlaceField(std::string(text.substr(comma + 1)), words_);
    // In "14 High Street, Wexcombe, AB1 2CD" the postcode stands alone behind the last comma, so
    // an earlier comma must set off the rest. A town beside the postcode must be free of digits.
    return !words_.Country().PostcodeOf(place.postcode).empty() &&
           (place.town.empty() ? text.find(',') < comma : !kernel::HasDigit(place.town));
  });
}

bool ColumnFields::EndsWithPlaces(size_t line) const {
  return MostHold(line, [this](std::string_view text) {
    const size_t comma = text.rfind(',');
    // Without a comma this is the whole text, as npos + 1 is 0; the test for npos below then
    // refuses it.
    const std::string_view last = kernel::Trim(text.substr(comma + 1));
    std::string_view rest = last;
    return comma != text.npos && !words_.Streets().HasType(last) && !HoldsHouse(last, words_) &&
           !words_.Has(settings::WordKind::kLeadingType, kernel::TakeWord(rest));
  });
}

// Remembers the first town seen with each street or village and checks later rows against it. Rows
// that lack either side are left out, and without any pairs the answer is no. Regions may be among
// the towns, but not be all of them.
bool ColumnFields::MayHoldTowns(size_t column, size_t other) const {
  std::map<std::string, std::string> towns;  // of the streets or villages
  int filled = 0, places = 0, regions = 0, persons = 0, recur = 0, differ = 0;
  for (const ListRow& row : rows_.first(std::min(rows_.size(), kEnough))) {
    const std::string name = TownOf(row.Cell(column)), place = LettersIn(row.Cell(other));
    if (place.empty() || name.empty()) continue;
    ++filled;
    places += MayBeTown(name, row.Cell(other)) ? 1 : 0;
    persons += words_.BeginsLikePerson(name) ? 1 : 0;
    regions += KindOfPlace(name, words_) == PlaceKind::kRegion ? 1 : 0;
    // An earlier town stays in place, so later ones are compared with the first, letter by letter.
    // If a street comes six times, recur is 5, and a single other town still passes, as 5 * 1 is
    // not above 5.
    const auto [town, is_new] = towns.try_emplace(place, name);
    recur += is_new ? 0 : 1;
    differ += town->second == name ? 0 : 1;
  }
  return 3 * places > 2 * filled && regions < filled && 2 * persons < filled && 5 * differ <= recur;
}

// The different towns may be at most half of the filled fields: of 40 fields, 20 names pass and 21
// do not. The empty name is erased, or it would count as a town.
bool ColumnFields::HoldsClearTowns(size_t column) const {
  std::set<std::string> names;
  for (const ListRow& row : rows_) names.insert(TownOf(row.Cell(column)));
  names.erase("");
  return 2 * std::ssize(names) <= CountFilled(column) &&
         MostHold(column, [this](std::string_view text) {
           return SoundsLikeTown(TownOf(text)) || !words_.Country().DistrictOf(text).empty();
         });
}

// The "Goslar" of "38640 Goslar"
std::string ColumnFields::TownOf(std::string_view text) const {
  // Text without a postcode comes back whole. A postcode without a town gives an empty name, which
  // MayHoldTowns skips.
  const PlaceField place = ReadPlaceField(std::string(text), words_);
  return place.postcode.empty() ? std::string(text) : place.town;
}

bool ColumnFields::MayBeTown(std::string_view text, std::string_view street) const {
  constexpr std::ptrdiff_t kFewestLetters = 3;
  const PlaceKind kind = KindOfPlace(text, words_);
  const bool has_number = kernel::HasDigit(text) && words_.Country().DistrictOf(text).empty();
  const bool is_day =  // "Tue B"
      words_.Has(settings::WordKind::kDate, text.substr(0, text.find(' ')));
  // Comparing the first character with its capital refuses "side gate".
  return !has_number && !is_day && !words_.NamesFirm(text) &&
         std::ranges::count_if(text, kernel::IsAnyLetter) >= kFewestLetters &&
         kernel::Upper(text.substr(0, 1)) == text.substr(0, 1) &&
         !words_.Country().IsRemark(text, street) &&
         (kind == PlaceKind::kPlace || kind == PlaceKind::kRegion);
}

// Wants many different values: more than 10 in 20 rows, and more than 16 from 32 rows on. All the
// empty fields together count as one value.
bool ColumnFields::HoldsNumbers(size_t column) const {
  constexpr size_t kFewestRows = 8, kLongest = 6, kManyNumbers = 16;
  constexpr long kSmall = 100;
  // Where this is false, most numbers must lie below 100.
  const bool may_be_great = !words_.Country().HasLetters() || words_.Habits().has_directions;
  const auto is_small = [](std::string_view text) { return kernel::ToLong(text) < kSmall; };
  std::set<std::string_view> numbers;
  for (const ListRow& row : rows_) numbers.insert(row.Cell(column));
  // With fewer than eight rows, at least one such field has to vouch for the column. The length is
  // tested first because Count also shows empty fields.
  const auto has_letter = [](std::string_view text) {  // "31a", as hardly anything but a house
    return text.size() > 1 && kernel::IsDigit(text[0]) && kernel::IsDigit(text[text.size() - 2]) &&
           kernel::IsLetter(text.back());
  };
  return (rows_.size() >= kFewestRows || Count(column, has_letter) > 0) &&
         numbers.size() > std::min(rows_.size() / 2, kManyNumbers) &&
         (may_be_great || MostHold(column, is_small)) &&
         MostHold(column, [&](std::string_view text) {
           return words_.EndsLikeHouse(text) ||
                  (kernel::IsDigit(text[0]) && text.size() <= kLongest &&
                   std::ranges::all_of(text, kernel::IsAlnum));
         });
}

// Gathers the streets of each name first, then asks whether most fields have a name with three or
// more. The keys are views into the rows, and each text that MostHold shows is already among them.
bool ColumnFields::HoldsKinds(size_t column, size_t street) const {
  constexpr size_t kFewestStreets = 3;
  std::map<std::string_view, std::set<std::string>> streets_of;  // by name
  for (const ListRow& row : rows_) {
    streets_of[row.Cell(column)].insert(LettersIn(row.Cell(street)));
  }
  return MostHold(column, [&](std::string_view text) {
    return !kernel::HasDigit(text) && streets_of[text].size() >= kFewestStreets;
  });
}

// A row is compared with the last one that had a number, and just where the street changes. Rows
// without a digit are passed over, so a pair may reach across them.
bool ColumnFields::CountsRows(size_t column, size_t street) const {
  constexpr int kFewest = 8, kFewestInARow = 2;  // "1", "2", "3"
  int pairs = 0, rises = 0, follow = 0;
  const ListRow* last = nullptr;
  long before = 0;
  for (const ListRow& row : rows_) {
    const std::string_view cell = row.Cell(column);
    const size_t digit = cell.find_first_of("0123456789");
    if (digit == cell.npos) continue;
    const long number = kernel::ToLong(cell.substr(digit));
    if (last != nullptr && row.Cell(street) != last->Cell(street)) {
      ++pairs;
      rises += number > before ? 1 : 0;
      follow += number == before + 1 ? 1 : 0;
    }
    last = &row;
    before = number;
  }
  // With eight pairs all must rise, since 8 * 7 is not above 7 * 8; with 16, one may fall. A short
  // list passes on two pairs if each number is one more than that before.
  return (pairs >= kFewest && 8 * rises > 7 * pairs) || (pairs >= kFewestInARow && follow == pairs);
}

// Unlike in MostHold, empty fields count against the column and "-" counts as filled. Just half is
// not enough.
bool IsMostlyFilled(std::span<const ListRow> rows, size_t column) {
  const auto is_filled = [&](const ListRow& row) { return !row.Cell(column).empty(); };
  return 2 * std::ranges::count_if(rows, is_filled) > std::ssize(rows);
}

bool HasFields(const ListRow& row, const CountryWords& words) {
  return std::ranges::any_of(row.cells, [&](const std::string& cell) {
    const bool is_year =  // when cards were sent
        cell.size() == 4 && cell.starts_with("20") && kernel::AreDigits(cell);
    if (is_year) return false;
    // The name of a column may begin with a digit, too. So the field must not begin with an
    // ordinal, and unless it holds a house, its meaning must not come after kUnused; this depends
    // on the order of ColumnUse.
    const bool has_number =
        kernel::IsDigit(kernel::CharAt(cell, 0)) && !BeginsWithOrdinal(cell) &&
        (MeaningOfColumn(cell).use <= ColumnUse::kUnused || HoldsHouse(cell, words));
    const bool has_address = HasNumberedHouse(cell, words);  // "Ann Lee, 14 High Street"
    // Without a comma the whole cell is tried as a postcode, as npos + 1 is 0.
    const std::string_view last = kernel::Trim(std::string_view(cell).substr(cell.rfind(',') + 1));
    return has_number || has_address ||
           (!words.Country().PostcodeOf(last).empty() &&  // unlike "P1 Road"
            MeaningOfColumn(kernel::LastWord(cell)).use <= ColumnUse::kUnused);
  });
}

}  // namespace lldbuild
