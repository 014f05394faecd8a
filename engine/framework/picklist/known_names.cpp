// What a text says again of the names that a list's entries have in common.
#include <algorithm>
#include <array>
#include <functional>

#include "engine/framework/base/elided_words.h"
#include "engine/framework/base/text_filters.h"
#include "engine/framework/picklist/refinement.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

// Behind the name of a street its type may be a short one, and a number the street's: of "35 contoh
// ave 3 #02-03" the unit is left.
void TakeOutEndOfStreet(const ListContext& context, std::string_view text,
                        std::span<const LL2MatchItem> items, std::string& rest) {
  auto is_of_street = [&](size_t start, std::string_view word) {
    return NamesStreetType(*context.filters, word) ||
           (std::ranges::all_of(word, kernel::IsDigit) &&
            std::ranges::any_of(items, [&](const LL2MatchItem& item) {
              return item.object == kStreet && item.start == start;
            }));
  };
  bool follows_name = false;
  for (size_t start = 0; start < text.size(); start = kernel::SkipBlanks(text, start)) {
    const size_t end = kernel::WordEnd(text, start);
    std::string_view word = text.substr(start, end - start);
    word = word.substr(0, kernel::SkipBackWhile(word, word.size(), std::not_fn(kernel::IsAlnum)));
    if (follows_name && !word.empty() && is_of_street(start, word)) {
      rest.replace(start, word.size(), word.size(), ' ');
    }
    // Of "calle 1 1" one is the house's.
    const bool is_taken_out = !kernel::HasAlnum(rest.substr(start, end - start));
    if (!word.empty()) follows_name = is_taken_out && !kernel::HasDigit(word);
    start = end;
  }
}

// Of "church hall, church street" and "church hall chu" the first word is the hall's: it is not the
// whole name, of which another item has more or, with as much, stands behind.
bool IsSaidAgain(std::string_view text, const LL2MatchItem& item,
                 std::span<const LL2MatchItem> items) {
  auto name_of = [&](const LL2MatchItem& of) { return text.substr(of.start, of.length); };
  if ((item.flags & kMatchWhole) != 0) return false;
  const std::string_view name = name_of(item);
  const auto words = std::ranges::count(name, ' ');
  return std::ranges::any_of(items, [&](const LL2MatchItem& other) {
    const std::string_view again = name_of(other);
    const auto more = std::ranges::count(again, ' ') - words;
    return other.object == item.object && other.level == item.level && other.tag == item.tag &&
           (more > 0 || (more == 0 && other.start > item.start)) &&
           (kernel::StartsWithNoCase(again, name) || kernel::StartsWithNoCase(name, again));
  });
}

// The text with blanks for what fits these elements of the address, so that only what else was
// typed is left: the 12 of "12 high str". None where nothing fits.
std::optional<std::string> WithoutNamesOf(const ListContext& context, const LL2Data& address,
                                          std::span<const DDFElementCode> elements,
                                          const house_numbers::TypedNumbers& typed,
                                          bool whole_names) {
  std::array<LL2MatchItem, 64> room;
  size_t count = 0;
  const std::string_view text = typed.Text();
  const ElidedWords words(typed.ReadBy().HasFrenchNames() ? text : std::string_view());
  LL2MatchDataWithOptions(
      address, text, room, &count,
      {.elements = elements, .abbreviations = words.All(), .whole_words = whole_names});
  std::string rest(text);
  const std::span<const LL2MatchItem> found = std::span(room).first(count);
  for (const LL2MatchItem& item : found) {
    const std::string_view name = text.substr(item.start, item.length);
    // The 3 of "3, 12 High Street" is not the one of Avenue 3.
    const bool is_house = item.object == kPremise && (item.flags & kMatchWhole) != 0;
    // The s of "12 s" begins Station Road, but that of "flat s" is a flat.
    const house_numbers::Number* number = typed.At(item.start);
    const bool is_begun = item.start + item.length == text.size() &&
                          kernel::IsAnyLetter(name.front()) &&
                          (number == nullptr || number->counts == house_numbers::Counts::kHouse ||
                           number->value.data() != name.data());
    // Many postcodes are mere digits, of which all or, behind the house's number, the first are
    // there.
    const bool is_postcode =
        item.object == kPostcode &&
        ((item.flags & kMatchWhole) != 0 ||
         (item.start + item.length == text.size() && typed.House() != nullptr &&
          number != typed.House() &&
          (number == nullptr || number->counts == house_numbers::Counts::kHouse)));
    const bool has_letters = std::ranges::count_if(name, kernel::IsAnyLetter) > 1;
    const bool is_name = is_house || is_begun || is_postcode || has_letters;
    const bool fits = (item.flags & kMatchKinds) != 0 && !IsSaidAgain(text, item, found);
    if (fits && is_name) rest.replace(item.start, name.size(), name.size(), ' ');
  }
  // The Croydon of "East Croydon Station" is the station's.
  auto is_letter_of_rest = [&](size_t at) { return kernel::IsAnyLetter(kernel::CharAt(rest, at)); };
  for (const LL2MatchItem& item : found) {
    const size_t end = item.start + item.length;
    const bool is_within_name = item.object == kPlace && kernel::CharAt(text, end) == ' ' &&
                                is_letter_of_rest(item.start - 2) && is_letter_of_rest(end + 1);
    if (is_within_name) rest.replace(item.start, item.length, text, item.start, item.length);
  }
  if (rest == text) return std::nullopt;
  TakeOutEndOfStreet(context, text, found, rest);
  return rest;
}

}  // namespace

std::optional<std::string> WithoutKnownNames(const ListContext& context,
                                             std::span<const DDFElementCode> elements,
                                             const LL2Data& address, std::string_view text,
                                             bool whole_names) {
  std::vector<DDFElementCode> known;
  for (const DDFElementCode& element : elements) {
    if (element.object != kCountry) known.push_back(element);
  }
  if (known.empty()) return {};
  const house_numbers::Habits& habits = *context.habits;
  const house_numbers::TypedNumbers typed(habits, text);
  std::optional<std::string> rest = WithoutNamesOf(context, address, known, typed, whole_names);
  // The filters would part "10b", and its b be taken for Beach Road.
  if (!typed.AreAll()) {
    std::string like_data = SpeltLikeData(*context.filters, text);
    std::optional<std::string> other;
    if (!like_data.empty()) {
      if (text.ends_with(' ')) like_data += ' ';  // the last word is finished
      other = WithoutNamesOf(context, address, known, {habits, like_data}, whole_names);
    }
    auto letters = [](std::string_view of) { return std::ranges::count_if(of, kernel::IsAlnum); };
    if (other && (!rest || letters(*other) < letters(*rest))) rest = std::move(other);
  }
  if (!rest) return {};
  kernel::CollapseBlanks(*rest);
  const size_t start = kernel::SkipWhile(*rest, 0, [](char c) { return kernel::IsAmong(c, " ,"); });
  return kernel::HasAlnum(*rest) ? rest->substr(start) : std::string();
}

}  // namespace framework
