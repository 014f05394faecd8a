#include "tools/lldbuild/list/notes.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using settings::WordKind;

constexpr std::string_view kPartEnds = ",;\n", kBetween = " ,;\n";
bool IsBetween(char c) { return kernel::IsAmong(c, kBetween); }

// "Tel.", "Ann:"
bool LabelsContact(std::string_view word, const CountryWords& words) {
  return word.ends_with(':') ? !kernel::HasDigit(word) : words.Has(WordKind::kContact, word);
}

// Where the labels begin that stand in front of the place; the place itself if there are none.
size_t StartOfLabels(std::string_view text, size_t at, const CountryWords& words) {
  for (;;) {
    const size_t end = kernel::SkipBackWhile(text, at, kernel::IsSpace);
    const size_t start = kernel::WordStart(text, end);
    if (start == end || !LabelsContact(text.substr(start, end - start), words)) return at;
    at = start;
  }
}

// Where the telephone number, mail address or website ends that begins there; the start if none
// does.
size_t EndOfContact(std::string_view text, size_t start, bool has_label,
                    const CountryWords& words) {
  const std::string_view word =
      text.substr(start, std::min(text.find_first_of(kBetween, start), text.size()) - start);
  const bool is_address = word.find('@', 1) != word.npos || word.find("://") != word.npos ||
                          kernel::StartsWithNoCase(word, "www.");
  if (is_address) return start + word.size();

  // "Tel:" and "Fax: -" have none yet, but "Phone" may be the end of a name.
  const size_t before = kernel::SkipBackWhile(text, start, kernel::IsSpace);
  const bool begins_part = before == 0 || kernel::IsAmong(text[before - 1], kPartEnds);
  const size_t part_end = std::min(text.find_first_of(kPartEnds, start), text.size());
  const std::string_view behind = text.substr(start, part_end - start).substr(word.size());
  const bool is_label = LabelsContact(word, words) && (begins_part || word.ends_with(':'));
  if (is_label && SaysNothing(kernel::Trim(behind), words)) return part_end;

  constexpr size_t kShortest = 8;  // "555 0199" alone
  const bool is_local = start == 0 && text.size() >= kShortest &&
                        std::ranges::count(text, ' ') == 1 &&
                        text.find_first_not_of(" 0123456789") == text.npos;
  if (is_local) return text.size();

  // "01234 567890", "+49 351 1234567" and "(555) 123-4567"; but 1200-1210 are houses.
  const auto begins_number = [&](size_t at) {
    return kernel::IsAmong(kernel::CharAt(text, at), "0+(");
  };
  const bool has_sign = begins_number(start);
  size_t end = start;
  int digits = 0;
  for (size_t at = start; at < text.size(); ++at) {
    constexpr int kFewestDigits = 7;  // "905 555 0123" is one number
    const bool may_go_on = kernel::CharAt(text, at + 1) == '0' && digits < kFewestDigits;
    const bool is_next = !has_sign && text[at] == ' ' && begins_number(at + 1) && !may_go_on;
    if (is_next || !(kernel::IsDigit(text[at]) || kernel::IsAmong(text[at], "+()-/. "))) break;
    if (!kernel::IsDigit(text[at])) continue;
    ++digits;
    end = at + 1;
  }
  if (kernel::CharAt(text, end) == ')') ++end;
  const bool ends_part = end == text.size() || kernel::IsAmong(text[end], kPartEnds);
  constexpr int kWholeNumber = 10;  // "819-555-0140 after six"
  const bool may_end =
      ends_part || ((has_sign || has_label || digits == kWholeNumber) && text[end] == ' ');
  const int fewest = has_label ? 5 : has_sign ? 7 : 9;
  const bool is_number =
      digits >= fewest && may_end && !IsDate(text.substr(start, end - start), words);
  return is_number ? end : start;
}

}  // namespace

std::string TakeContact(std::string& text, const CountryWords& words,
                        const std::function<bool(std::string_view)>& may_be_owner) {
  constexpr std::ptrdiff_t kMostLetters = 6;  // of "Ann" and "or", but not of Mill House
  size_t start = 0, end = 0;
  for (; start < text.size(); start = kernel::SkipWhile(text, end + 1, IsBetween)) {
    const bool has_label = StartOfLabels(text, start, words) < start;
    end = EndOfContact(text, start, has_label, words);
    if (end > start) break;
    end = std::min(text.find_first_of(kBetween, start), text.size());
  }
  if (start >= text.size()) return {};

  start = StartOfLabels(text, start, words);
  const size_t comma = text.find_last_of(kPartEnds, start);
  const size_t part = comma < start ? comma + 1 : 0;
  const std::string_view before = std::string_view(text).substr(part, start - part);
  const bool is_mail = text.find('@', start) < end;
  const bool belongs_to_it =
      !kernel::HasDigit(before) && may_be_owner(kernel::Trim(before)) &&
      (is_mail || std::ranges::count_if(before, kernel::IsAnyLetter) <= kMostLetters);
  if (belongs_to_it) start = part;

  std::string contact(kernel::Trim(std::string_view(text).substr(start, end - start)));
  text.replace(start, end - start, " ");
  while (!text.empty() && IsBetween(text.back())) text.pop_back();
  constexpr size_t kShortestWord = 4;  // "Dale. Tel 01234 567890", but "High St."
  if (text.ends_with('.') && kernel::LastWord(text).size() > kShortestWord) text.pop_back();
  text.erase(0, kernel::SkipWhile(text, 0, IsBetween));
  return contact;
}

std::string TakeAmount(std::string& text) {
  constexpr size_t kThousands = 4;  // ",500"
  for (size_t comma = text.find(','); comma != text.npos; comma = text.find(',', comma + 1)) {
    const size_t end = kernel::SkipWhile(text, comma + 1, kernel::IsDigit);
    const size_t start = kernel::SkipBackWhile(text, comma, kernel::IsDigit);
    const char unit = kernel::ToUpper(kernel::CharAt(text, end));
    const bool has_unit =
        unit > 'H' && kernel::IsLetter(unit) && kernel::IsBlankOrEnd(text, start - 1);
    const bool is_amount =
        start < comma && end == comma + kThousands &&
        (has_unit || (start > 0 && IsAmount(text.substr(start - 1, 1))));  // "\xA33,950"
    if (!is_amount) continue;
    const size_t next = std::min(text.find(',', end), text.size());
    std::string amount = text.substr(start, next - start);
    text.erase(start, next - start);
    return amount;
  }
  return {};
}

std::string_view WithoutSigns(std::string_view name) {
  constexpr std::string_view kAround = " ,-/()&+";
  while (!name.empty() && kernel::IsAmong(name.front(), kAround)) name.remove_prefix(1);
  while (!name.empty() && kernel::IsAmong(name.back(), kAround)) name.remove_suffix(1);
  return name;
}

bool HasSize(std::string_view text) {
  for (size_t at = text.find(" x "); at != text.npos; at = text.find(" x ", at + 1)) {
    const size_t number = kernel::WordStart(text, at);
    if (kernel::IsDigit(text[number]) && kernel::IsDigit(kernel::CharAt(text, at + 3))) return true;
  }
  return false;
}

bool SaysNothing(std::string_view text, const CountryWords& words) {
  return !kernel::HasAlnum(text) || words.Has(WordKind::kNothing, text);
}

bool IsYear(std::string_view text) {
  return text.size() == 4 && (text.starts_with("19") || text.starts_with("20"));
}

bool IsDate(std::string_view text, const CountryWords& words) {
  constexpr size_t kLettersOfMonth = 3;  // "2. So" may be many things
  int parts = 0, months = 0;
  for (size_t at = 0, end; at < text.size(); at = end + 1) {
    end = std::min(text.find_first_of("./- ", at), text.size());
    const std::string_view part = text.substr(at, end - at);
    if (part.empty()) continue;  // "2. Feb"
    ++parts;
    if (part.size() == kLettersOfMonth && words.Has(WordKind::kDate, part)) {
      ++months;
      continue;
    }
    if (!std::ranges::all_of(part, kernel::IsDigit) || (part.size() > 2 && !IsYear(part))) {
      return false;
    }
  }
  const bool has_year =  // "3/2020"
      text.find('/') != text.npos && IsYear(text.substr(text.rfind('/') + 1));
  return parts == 3 || (parts == 2 && (months == 1 || has_year));
}

bool IsTime(std::string_view word, const CountryWords& words) {
  constexpr size_t kHourDigits = 2;
  int days = 0, clocks = 0;
  const std::vector<std::string_view> ends =
      kernel::Split(word, word.find('-') != word.npos || !kernel::HasLetter(word) ? '-' : '/');
  if (ends.size() != 2) return false;
  for (const std::string_view end : ends) {
    const size_t digits = kernel::SkipWhile(end, 0, kernel::IsDigit);
    const size_t rest = kernel::SkipWhile(end, std::min(digits + 1, end.size()), kernel::IsDigit);
    const bool has_minutes =  // "8.30"
        digits > 0 && rest == end.size() && rest == digits + 3 &&
        kernel::IsAmong(end[digits], ".:");
    const bool is_hour = digits > 0 && digits <= kHourDigits && digits == end.size();
    if (!has_minutes && !is_hour && !words.Has(WordKind::kDate, end)) return false;
    days += digits == 0 ? 1 : 0;
    clocks += has_minutes ? 1 : 0;
  }
  const bool is_afternoon = kernel::ToLong(ends.back()) < kernel::ToLong(ends.front());
  return days == 2 || clocks > 0 || (days == 0 && is_afternoon);
}

bool IsAmount(std::string_view word) {
  return word.ends_with('%') || kernel::IsAmong(kernel::CharAt(word, 0), "\x80\xA3$");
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

}  // namespace lldbuild
