// Finds the numbers in what people write into a field for one. Those of a known pattern are cut out
// wherever they begin and end; what else stands together is taken for one number.
#include <algorithm>

#include "engine/indexes/keyfinder/telephone.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"

namespace keyfinder {
namespace {

constexpr ptrdiff_t kDigitsWithArea = 9, kMostDigits = 15;

bool IsOfNumber(char c) { return kernel::IsDigit(c) || c == '+'; }
ptrdiff_t CountDigits(std::string_view text) {
  return std::ranges::count_if(text, kernel::IsDigit);
}

// Words part two numbers, and so do signs; but "01632/960040" is one.
size_t EndOfPart(std::string_view text) {
  const auto parts = [&](const char& c) {
    const std::string_view before = text.substr(0, &c - text.data());
    return kernel::IsAnyLetter(c) || kernel::IsAmong(c, ",;&|") ||
           (c == '/' && CountDigits(before) >= kDigitsWithArea);
  };
  return std::ranges::find_if(text, parts) - text.begin();
}

// Whether these characters may be a number, with no part of its digits outside.
bool MayBeNumber(std::string_view text, size_t first, size_t end) {
  const auto is_edge = [&](size_t outside, size_t inside) {
    return IsOfNumber(text[inside]) && (outside >= text.size() || !IsOfNumber(text[outside]));
  };
  const ptrdiff_t digits = CountDigits(text.substr(first, end - first));
  return is_edge(first - 1, first) && is_edge(end, end - 1) && digits >= kFewestDigits &&
         digits <= kMostDigits;
}

// What stands behind "+49" or "0049" is a number of that country.
bool FollowsCountry(std::string_view before) {
  before.remove_prefix(std::min(before.find_first_of("+0123456789"), before.size()));
  return (before.starts_with('+') || before.starts_with("00")) &&
         CountDigits(before) < kFewestDigits;
}

// The number in the form of a known pattern, also if it lacks its first 0; empty if it has none.
KXStatus MatchPattern(const KFCPreProcessor* settings, std::string text, std::string* number) {
  for (int tries = 0; tries < 2; ++tries, text.insert(0, 1, '0')) {
    KFCPreProcess prepare{settings, text};
    RETURN_IF_ERROR(KFCDispatch(prepare));
    const uint32_t flags = prepare.result_flags & (kPerfectMatch | kWasRecoded | kAreaCodeAdded);
    if (flags != kPerfectMatch && flags != kWasRecoded) continue;
    *number = std::move(prepare.number);
    break;
  }
  return 0;
}

KXStatus AddUnknown(KFCFindNumbers& request, std::string_view text) {
  if (CountDigits(text) < kFewestDigits) return 0;
  KFCPreProcess prepare{request.pre_processor, text};
  RETURN_IF_ERROR(KFCDispatch(prepare));
  if (!prepare.number.empty()) request.numbers.push_back(std::move(prepare.number));
  return 0;
}

KXStatus FindInPart(KFCFindNumbers& request, std::string_view part) {
  for (size_t first = 0; first < part.size(); ++first) {
    if (FollowsCountry(part.substr(0, first))) continue;
    for (size_t end = part.size(); end > first; --end) {
      if (!MayBeNumber(part, first, end)) continue;
      const std::string text(part.substr(first, end - first));
      std::string number;
      RETURN_IF_ERROR(MatchPattern(request.pre_processor, text, &number));
      if (number.empty()) continue;
      RETURN_IF_ERROR(AddUnknown(request, part.substr(0, first)));
      request.numbers.push_back(std::move(number));
      return FindInPart(request, part.substr(end));
    }
  }
  return AddUnknown(request, part);
}

}  // namespace
}  // namespace keyfinder

KXStatus KFCDispatch(KFCFindNumbers& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    request.numbers.clear();
    for (std::string_view rest = request.text; !rest.empty();) {
      const size_t end = keyfinder::EndOfPart(rest);
      RETURN_IF_ERROR(keyfinder::FindInPart(request, rest.substr(0, end)));
      rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return 0;
  });
}
