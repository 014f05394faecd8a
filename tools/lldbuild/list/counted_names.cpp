#include "tools/lldbuild/list/counted_names.h"

#include <algorithm>

#include "engine/indexes/numbered_roads.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

using settings::WordKind;

std::string_view WithoutMarks(std::string_view name) {
  while (!name.empty() && kernel::IsAmong(name.back(), " #:-")) name.remove_suffix(1);
  return name;
}

// "Postfach" for "Postfach-Nr.:"
std::string_view WithoutSign(std::string_view name, const CountryWords& words) {
  name = WithoutMarks(name);
  const std::string_view plain = name.substr(0, name.size() - (name.ends_with('.') ? 1 : 0));
  for (const settings::WordRow& row : words.Habits().words.Rows()) {
    if (row.kind != WordKind::kNumber) continue;
    for (const std::string& form : row.forms) {
      const size_t start = plain.size() - std::min(plain.size(), form.size());
      if (kernel::EqualNoCase(plain.substr(start), form))
        return WithoutMarks(plain.substr(0, start));
    }
  }
  return name;
}

// "RR" for "R.R." and "Rural Route"; empty for what is called otherwise.
std::string_view RouteCalled(std::string_view name, const CountryWords& words) {
  const std::string letters = LettersOf(name);
  for (const settings::WordRow& row : words.Habits().words.Rows()) {
    if (row.kind != WordKind::kRoute && row.kind != WordKind::kRound) continue;
    for (const std::string& form : row.forms) {
      if (LettersOf(form) == letters) return row.forms.front();
    }
  }
  return {};
}

std::string RouteOf(std::string_view name, std::string_view number) {
  return std::string(name).append(" ").append(number);
}

// Whether a number behind the name belongs to it.
bool IsCounted(std::string_view name, const CountryWords& words) {
  return words.Boxes().Has(name) || words.Has(WordKind::kPlot, kernel::LastWord(name)) ||
         indexes::EndsInNumberedRoad(words.Habits(), name);
}

}  // namespace

std::optional<Route> FindRoute(std::string_view text, const CountryWords& words) {
  constexpr size_t kMostDigits = 2;  // "Mill Rd 318" is a house
  for (size_t from = 0, digit, end; from < text.size(); from = end) {
    digit = kernel::SkipWhile(text, from, [](char c) { return !kernel::IsDigit(c); });
    end = kernel::SkipWhile(text, digit, kernel::IsDigit);
    const size_t last = kernel::SkipWhile(text, end, kernel::IsAlnum);
    const bool is_number =  // also "18C", but not the "2nd" of "Mill Rd 2nd floor"
        end > digit && end - digit <= kMostDigits && last - end <= 1;
    end = last;
    if (!is_number) continue;
    const std::string_view before = text.substr(0, digit), name = WithoutSign(before, words);
    const size_t comma = name.rfind(',') + 1;
    const size_t part_end = std::min(text.find(',', end), text.size());
    const std::string_view behind = kernel::Trim(text.substr(end, part_end - end));
    if (const std::string_view route = RouteCalled(behind, words);
        comma == name.size() && !route.empty()) {  // "Nether End, 10 RD"
      return Route{digit, part_end, RouteOf(route, text.substr(digit, end - digit))};
    }
    for (size_t at = std::max(from, comma); at < name.size(); at = kernel::WordEnd(name, at)) {
      at = kernel::SkipWhile(name, at, [](char c) { return !kernel::IsAnyLetter(c); });
      const std::string_view route = RouteCalled(name.substr(at), words);
      if (route.empty()) continue;
      const std::string_view street = kernel::Trim(text.substr(0, at));
      const bool may_be_type = words.Has(WordKind::kType, route) && !street.empty() &&
                               kernel::IsAnyLetter(street.back()) &&
                               !words.Streets().HasType(street);
      const bool has_sign = name.size() < kernel::Trim(before).size();
      const bool is_small = kernel::Upper(name.substr(at)) != name.substr(at);
      if (may_be_type && (has_sign || is_small)) continue;  // "School Rd #3" and "School Rd 3"
      return Route{at, end, RouteOf(route, text.substr(digit, end - digit))};
    }
  }
  return {};
}

int CountNames(std::string_view text) {
  int names = 0;
  for (; !text.empty(); ++names) {
    const std::string_view name = kernel::TakeWord(text), number = kernel::TakeWord(text);
    if (kernel::HasDigit(name) || !kernel::HasDigit(number)) return 0;
  }
  return names;
}

std::string WithoutNumberSigns(std::string_view text, const CountryWords& words) {
  if (!kernel::HasDigit(text)) return std::string(text);
  std::string plain;
  for (size_t from = 0, digit; from < text.size();) {
    digit = kernel::SkipWhile(text, from, [](char c) { return !kernel::IsDigit(c); });
    const std::string_view before = text.substr(from, digit - from);
    const std::string_view name = WithoutSign(before, words);
    const size_t start = std::min(name.rfind(',') + 1, name.size());
    const bool is_counted =
        digit < text.size() && IsCounted(kernel::Trim(name.substr(start)), words);
    plain.append(is_counted ? name : before).append(is_counted ? " " : "");
    from = kernel::SkipWhile(text, digit, kernel::IsDigit);
    plain.append(text.substr(digit, from - digit));
  }
  if (const auto route = FindRoute(plain, words)) {
    plain.replace(route->start, route->end - route->start, route->name);
  }
  return plain;
}

}  // namespace lldbuild
