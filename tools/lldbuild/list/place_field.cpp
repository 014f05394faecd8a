#include "tools/lldbuild/list/place_field.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/place_kind.h"

namespace lldbuild {

namespace {

constexpr char kDash = '\x96';  // for that of "01067 - Musterstadt", unlike a hyphen
constexpr std::string_view kSigns = ",;/()[]\x96";
constexpr char kGap = '\n';  // where something was taken off

bool IsInWord(char c) { return !kernel::IsSpace(c) && !kernel::IsAmong(c, kSigns); }
bool IsAround(char c) { return !IsInWord(c); }

// Leaves a gap. A postcode within the text may be the number of a house, unless it is all a place.
std::string FindCode(std::string& text, const ListCountry& country, bool is_place) {
  for (size_t end = text.size(); end > 0;) {
    end = kernel::SkipBackWhile(text, end, IsAround);
    size_t start = end;
    for (int words = 0; words < 2; ++words) {
      start = kernel::SkipBackWhile(text, kernel::SkipBackWhile(text, start, IsAround), IsInWord);
      const std::string_view part = std::string_view(text).substr(start, end - start);
      const std::string code = country.PostcodeOf(part);
      // But the "1455" of "1455 Mill Road Ashby" is a house.
      const bool may_begin = country.number_follows_street || country.HasLetters();
      const bool is_at_end =
          (start == 0 && may_begin) || std::none_of(text.begin() + end, text.end(), IsInWord);
      if (code.empty() || !(is_place || is_at_end)) continue;
      text.replace(start, end - start, 1, kGap);
      return code;
    }
    end = kernel::SkipBackWhile(text, end, IsInWord);
  }
  return {};
}

// The "AB9" of "AB9 Wexcombe" and the "1234 A" of "1234 A Voorbeeld"
std::string TakeHalfCode(std::string& text, const ListCountry& country) {
  size_t half = 0;
  for (size_t end = kernel::WordEnd(text, 0);
       end < text.size() && country.BeginsPostcode(text.substr(0, end));
       end = kernel::WordEnd(text, end + 1)) {
    half = end;
  }
  const std::string code = text.substr(0, half);
  if (half > 0) text.replace(0, half, 1, kGap);
  return code;
}

std::string TakeRegion(std::string& text, const CountryWords& words) {
  for (size_t end = text.size(); end > 0;) {
    const auto is_sign = [](char c) { return c == kGap || kernel::IsAmong(c, kSigns); };
    const size_t start = kernel::SkipBackWhile(text, end, [&](char c) { return !is_sign(c); });
    const std::string_view piece = kernel::Trim(std::string_view(text).substr(start, end - start));
    const std::string region = words.RegionOf(piece);
    const bool has_town =
        kernel::HasLetter(text.substr(0, start)) || kernel::HasLetter(text.substr(end));
    // The "Cork" of "Douglas, Cork" is a town, but not that of "Douglas (Cork)".
    const auto may_be_town = [&] {
      return !words.Country().village.empty() &&
             (start == 0 || kernel::IsAmong(text[start - 1], ",\n")) &&
             KindOfPlace(piece, words) != PlaceKind::kRegion;
    };
    if (!region.empty() && has_town && !may_be_town()) {
      text.replace(start, end - start, 1, kGap);
      return region;
    }
    end = kernel::SkipBackWhile(text, start, is_sign);
  }
  return {};
}

// What stood around the things that were taken off goes with them.
std::string WithoutGaps(const std::string& text) {
  std::string tidy;
  for (size_t at = 0; at < text.size();) {
    const size_t word = kernel::SkipWhile(text, at, IsAround);
    const std::string signs = text.substr(at, word - at);
    if (signs.find(kGap) == signs.npos) {
      tidy += signs;
    } else {
      const bool is_open = tidy.find('(', tidy.rfind(')') + 1) != tidy.npos;
      if (is_open && signs.find(')') != signs.npos) tidy += ')';  // "Halle (Saale)"
      if (word < text.size() && !tidy.empty()) tidy += ", ";
    }
    at = kernel::SkipWhile(text, word, IsInWord);
    tidy.append(text, word, at - word);
  }
  return tidy;
}

}  // namespace

std::string TakePostcode(std::string& text, const ListCountry& country) {
  const std::string code = FindCode(text, country, /*is_place=*/false);
  text = WithoutGaps(text);
  return code;
}

PlaceField ReadPlaceField(std::string text, const CountryWords& words) {
  PlaceField field;
  for (size_t at = 0; (at = text.find(" - ", at)) != text.npos;) text[at + 1] = kDash;
  field.postcode = FindCode(text, words.Country(), /*is_place=*/true);
  if (field.postcode.empty() && !words.Streets().HasType(text)) {
    field.postcode = TakeHalfCode(text, words.Country());
  }
  field.region = TakeRegion(text, words);
  field.town = WithoutGaps(text);
  std::ranges::replace(field.town, kDash, '-');
  return field;
}

}  // namespace lldbuild
