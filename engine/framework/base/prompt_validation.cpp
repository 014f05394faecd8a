// The values of prompt fields by their types: dates, numbers and British telephone numbers.
#include <algorithm>
#include <charconv>

#include "engine/framework/base/messages.h"
#include "engine/framework/base/prompt_set.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

// Passes over the number; a text that has none at its start stays.
std::optional<int> TakeDecimal(std::string_view& text) {
  int number = 0;
  // from_chars takes a minus sign but neither a plus nor leading blanks. A number too large for an
  // int is an error too, and then the text also stays.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc()) return std::nullopt;
  text.remove_prefix(static_cast<size_t>(end - text.data()));
  return number;
}

std::optional<int> TakeDatePart(std::string_view& text) {
  // One character of any kind but a letter separates the parts, so 3/4/05, 3.4.05 and 3-4-05 read
  // alike.
  if (text.empty() || kernel::IsAnyLetter(text[0])) return std::nullopt;
  text = kernel::Trim(text.substr(1));
  return TakeDecimal(text);
}

KXStatus ValidateDate(std::string& value) {
  constexpr int kFirstShort = 10000, kLastShort = 311299, kLastLong = 31129999;
  auto refuse = [&](const char* reason) {
    return KXReportError(kInvalidPromptValue,
                         kernel::Format("Not a valid date format%s : %s", reason, value.c_str()));
  };
  std::string_view text = kernel::Trim(value);
  // Without a number at the start the day becomes 0, which the bounds below refuse if the rest can
  // be read.
  int day = TakeDecimal(text).value_or(0);
  std::optional<int> month, year;
  // A date typed without separators arrives as one number: 251299 gives year 99, month 12 and day
  // 25. A leading zero may be lost, as 030405 becomes 30405 and still gives day 3. Eight digits
  // are refused here, before they could be taken for a day.
  if (text.empty() && day >= kFirstShort && day <= kLastLong) {
    if (day > kLastShort) return refuse("");
    year = day % 100;
    month = day / 100 % 100;
    day /= 10000;
  } else {
    if (!(month = TakeDatePart(text))) return refuse(" (no month detected)");
    if (!(year = TakeDatePart(text))) return refuse(" (no year detected)");
    if (!text.empty()) return refuse(" (trailing characters)");
  }
  // Years 0 to 29 go to this century and 30 to 99 to the last: 29 becomes 2029, 30 becomes 1930.
  if (*year >= 0 && *year < 100) *year += *year < 30 ? 2000 : 1900;

  const struct {
    const char* name;
    int number, least, most;
  } parts[] = {{"day", day, 1, 31}, {"month", *month, 1, 12}, {"year", *year, 1850, 2199}};
  for (const auto& part : parts) {
    if (part.number >= part.least && part.number <= part.most) continue;
    return KXReportError(kInvalidPromptValue,
                         kernel::Format("Not a valid date - %s '%d' is bad - %s", part.name,
                                        part.number, value.c_str()));
  }
  value = kernel::Format("%02d/%02d/%04d", day, *month, *year);
  return 0;
}

KXStatus ValidateNumber(const std::string& value) {
  const char* end = nullptr;
  KXStrToLong(value.c_str(), &end);
  // The text is a number if the conversion stopped at its closing NUL; 12a stops at the a. The
  // value itself is never rewritten.
  if (*end == 0) return 0;
  return KXReportError(kInvalidPromptValue,
                       "Not a valid numeric format (trailing characters) : " + value);
}

// `typed` still has its blanks: "01387 35000" says where its area code ends.
size_t AreaCodeLength(std::string_view digits, std::string_view typed) {
  constexpr std::string_view kLongCodes[] = {"013873", "015242", "015394", "015396", "016973",
                                             "016974", "017683", "017684", "017687", "019467"};
  constexpr size_t kUsual = 5;
  if (digits[1] == '2') return 3;
  if (digits[1] == '1' && (digits[2] == '1' || digits[3] == '1')) return 4;
  size_t place = 0;
  // Leaves `place` just behind the fifth digit as typed, however many blanks came before. A blank
  // there means that the code ends after five digits, even if six would form a long one.
  for (size_t seen = 0; seen < kUsual; ++place) seen += typed[place] != ' ';
  const bool long_code =
      typed[place] != ' ' && std::ranges::count(kLongCodes, digits.substr(0, kUsual + 1)) != 0;
  return long_code ? kUsual + 1 : kUsual;
}

KXStatus ValidateTelephone(std::string& value) {
  constexpr size_t kFewestDigits = 6, kMostDigits = 13;
  std::string digits = value;
  std::erase(digits, ' ');
  // The size is tested first, so digits[0] exists.
  if (digits.size() < kFewestDigits || digits.size() > kMostDigits || digits[0] != '0' ||
      !std::ranges::all_of(digits, kernel::IsDigit)) {
    return KXReportError(kInvalidPromptValue, "telephone number (" + value + ") invalid");
  }
  // The length is worked out from the old value before that is overwritten. The result has exactly
  // one blank: 020 7123 4567 becomes 020 71234567.
  value = digits.insert(AreaCodeLength(digits, value), " ");
  return 0;
}

}  // namespace

KXStatus ValidatePromptValue(uint32_t flags, std::string& value) {
  // The first type found decides, in the order date, number, telephone. A field with none of them
  // takes any value unchanged.
  if ((flags & UFPromptStoreField::kDate) != 0) return ValidateDate(value);
  if ((flags & UFPromptStoreField::kNumeric) != 0) return ValidateNumber(value);
  return (flags & UFPromptStoreField::kTelephone) != 0 ? ValidateTelephone(value) : 0;
}

}  // namespace framework
