#include "tools/lldbuild/list/notes.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

bool EndsInNumber(std::string_view text) {
  return std::ranges::any_of(text.substr(kernel::WordStart(text, text.size())), kernel::IsDigit);
}

}  // namespace

bool IsContact(std::string_view text) {
  if (text.find('@') != text.npos || text.find("://") != text.npos ||
      kernel::StartsWithNoCase(text, "www.")) {
    return true;
  }
  // "Tel. 01234 567890", "+49 351 1234567" and "(555) 123-4567"; but 1200-1210 are houses.
  constexpr std::ptrdiff_t kFewestDigits = 7, kFewestWithoutSign = 9, kMostLetters = 6;
  const size_t start = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
  const std::string_view number = text.substr(start);
  const std::ptrdiff_t digits = std::ranges::count_if(number, kernel::IsDigit);
  const bool has_sign =
      number.starts_with('0') || kernel::IsAmong(kernel::CharAt(text, start - 1), "+(");
  const std::ptrdiff_t letters = std::ranges::count_if(text, kernel::IsAnyLetter);
  const bool has_several = has_sign && digits > 2 * letters;  // "Tel. 01234 567890 Fax 567891"
  return digits >= (has_sign ? kFewestDigits : kFewestWithoutSign) && letters <= kMostLetters &&
         (has_several || std::ranges::none_of(number, kernel::IsAnyLetter));
}

bool SaysNothing(std::string_view text) {
  constexpr std::string_view kFillers[] = {"n/a", "#n/a", "null", "none", "nil"};
  return !kernel::HasAlnum(text) || std::ranges::any_of(kFillers, [&](std::string_view filler) {
    return kernel::EqualNoCase(text, filler);
  });
}

bool NamesDate(std::string_view text) {
  constexpr int kFirstYear = 1900, kLastYear = 2099;
  const bool has_words = std::ranges::any_of(text, kernel::IsAnyLetter);
  int joined = 0;  // numbers with a sign between them, as in 1/2/19
  for (size_t at = 0, end = 0; at < text.size(); at = end + 1) {
    end = kernel::SkipWhile(text, at, kernel::IsDigit);
    if (end == at) {
      joined = 0;
      continue;
    }
    const int value = end - at == 4 ? kernel::ToLong(text.substr(at, end - at)) : 0;
    const bool is_year = value >= kFirstYear && value <= kLastYear &&
                         !kernel::IsAnyLetter(kernel::CharAt(text, end));
    ++joined;
    const bool is_month = joined == 2 && has_words && text[at - 1] == '/';  // "moved 03/19"
    if (joined == 3 || is_month || (is_year && (has_words || joined == 2))) return true;
    if (!kernel::IsAmong(kernel::CharAt(text, end), "./-")) joined = 0;
  }
  return false;
}

std::string TakeBrackets(std::string& text) {
  const size_t open = text.find_first_of("([");
  if (open == text.npos) return {};
  const size_t close = text.find_first_of(")]", open);
  const size_t end = std::min(close, text.size());
  std::string inside(kernel::Trim(std::string_view(text).substr(open + 1, end - open - 1)));
  text.replace(open, std::min(end + 1, text.size()) - open, " ");
  kernel::TrimInPlace(text);
  kernel::CollapseBlanks(text);
  return inside;
}

std::string WithCommas(std::string_view text) {
  std::string parted(text);
  for (size_t at = 0; at < text.size(); ++at) {
    const bool stands_apart =
        kernel::CharAt(text, at - 1) == ' ' && kernel::CharAt(text, at + 1) == ' ';
    const bool is_dash =
        kernel::IsAmong(text[at], "-/\x96") && stands_apart &&
        !(EndsInNumber(text.substr(0, at - 1)) && kernel::IsDigit(kernel::CharAt(text, at + 2)));
    if (is_dash || kernel::IsAmong(text[at], ";|\n")) parted[at] = ',';
  }
  // 12 Mill Lane "The Nook"
  const size_t quote = parted.ends_with('"') ? parted.rfind('"', parted.size() - 2) : 0;
  if (kernel::CharAt(parted, quote - 1) == ' ') parted[quote] = parted.back() = ',';
  return parted;
}

}  // namespace lldbuild
