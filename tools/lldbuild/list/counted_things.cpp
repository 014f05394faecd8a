#include "tools/lldbuild/list/counted_things.h"

#include <algorithm>
#include <string>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

std::string_view WithoutBrackets(std::string_view text) { return text.substr(0, text.find(" (")); }

bool CountsThings(std::string_view cell, const CountryWords& words) {
  std::string_view things = WithoutBrackets(cell);
  const std::string_view number = kernel::TakeWord(things);
  const std::string_view first = things.substr(0, kernel::WordEnd(things, 0));
  return kernel::IsDigit(number[0]) && std::ranges::count_if(number, kernel::IsAnyLetter) < 2 &&
         first.size() > 1 && kernel::HasLetter(first) && kernel::Lower(first) == first &&
         !words.NamesPart(cell) && !words.IsPart(first) && !JoinsNumbers(first, words) &&
         !words.Country().number_follows_street && words.StartOfNote(things) == things.size();
}

bool CountsSeveral(std::string_view text, const CountryWords& words, const ListNames& names) {
  const std::string_view number = kernel::TakeWord(text);
  const std::string_view thing = FirstWord(text);
  const std::string_view street = text.substr(0, words.Streets().EndWithin(text));
  if (words.Country().number_follows_street) return false;
  const bool is_multiple =  // "47s" and "2x flats"
      (number.ends_with('s') || number.ends_with('x')) &&
      kernel::AreDigits(number.substr(0, number.size() - 1));
  const bool is_part =  // "1/2 way down", but "1/2 Mill Rd" is a flat
      (number == "1/2" || number == "1/4" || number == "3/4") && kernel::Lower(thing) == thing;
  if (is_multiple || (is_part && !words.Streets().HasType(text))) return true;
  return std::ranges::all_of(number, kernel::IsDigit) && words.NamesThings(thing) &&
         !words.Streets().HasType(street) && names.RowsOfStreet(text) == 0;
}

bool IsMeasure(std::string_view text) {
  constexpr std::string_view kMeasures = " m2 m3 km kms kg min mins hr hrs ltr gal ha acre acres ";
  const bool is_number = kernel::AreDigits(kernel::TakeWord(text));
  return is_number && !text.empty() &&
         kMeasures.find(" " + std::string(FirstWord(text)) + " ") != kMeasures.npos;
}

size_t StartBehindCount(std::string_view text, const CountryWords& words) {
  std::string_view house = text;
  const std::string_view number = kernel::TakeWord(house), thing = kernel::TakeWord(house);
  const bool is_count = kernel::IsDigit(kernel::CharAt(number, 0)) && words.NamesThings(thing) &&
                        !words.Country().number_follows_street && words.IsHouseInStreet(house);
  return is_count ? static_cast<size_t>(house.data() - text.data()) : 0;
}

}  // namespace lldbuild
