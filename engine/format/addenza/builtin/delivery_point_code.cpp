/*
 * Builds the delivery-point code of an address from its postcode, its unit and its house number or
 * PO box. DPCBuild resolves ranges to their chosen members, refuses addresses without a full ZIP
 * and +4 code, and then asks one of two rules for the two digits in the middle. A unit takes
 * precedence, and the house number or PO box counts only without one. The check digit comes last
 * because it is summed over the eleven digits before it.
 */
#include "engine/format/addenza/builtin/delivery_point_code.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/datafiles/records/range.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

using datafiles::ElementName;
using kernel::AreDigits;
using kernel::IsDigit;
using kernel::IsLetter;

// Stands for a text that gives no usable number. House 199 ends in the same two digits, so 99 does
// not prove that a number was missing.
constexpr char kNoNumber[] = "99";

// From a to z, with j as 0. Before a digit the value is multiplied by ten and cut to two digits,
// so K7 gives 217 and then 17, the same as A7.
constexpr std::array<unsigned, 26> kLetterValues = {
    1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 41, 42, 43, 44, 45, 46};

// The letter has to lie between a and z in either case, since other characters would index outside
// the table.
unsigned LetterValue(char letter) {
  return kLetterValues[static_cast<size_t>(kernel::ToLower(letter) - 'a')];
}

unsigned DigitValue(char digit) { return static_cast<unsigned>(digit - '0'); }

// Callers may pass sums above 99, of which the last two digits stay.
std::string TwoDigits(unsigned number) { return kernel::Format("%02u", number % 100); }

bool IsFraction(std::string_view text) {
  const size_t slash = text.find('/');
  return slash != std::string_view::npos && AreDigits(text.substr(0, slash)) &&
         AreDigits(text.substr(slash + 1));
}

// "12 1/2" becomes "12".
std::string_view WithoutFraction(std::string_view text) {
  const size_t space = text.rfind(' ');
  const bool has = space != std::string_view::npos && IsFraction(text.substr(space + 1));
  return has ? text.substr(0, space) : text;
}

// Needs at least one digit, since an empty text would give a single "0". Both callers rule that
// out first.
std::string LastTwo(const std::string& digits) {
  return digits.size() < 2 ? "0" + digits : digits.substr(digits.size() - 2);
}

// For house numbers and PO boxes.
std::string PointOfPremise(std::string_view text) {
  text = WithoutFraction(text);
  const std::string digits = kernel::Only(text, IsDigit);
  // A slash that is still here belongs to the number itself, as in "12/3" or a bare "1/2", and
  // makes it ambiguous.
  if (digits.empty() || text.find('/') != std::string_view::npos) return kNoNumber;
  return LastTwo(digits);
}

// Longer numbers are spread over all hundred values, so that 305 and 405 differ.
std::string PointOfNumericUnit(const std::string& digits) {
  const size_t count = digits.size();
  const auto digit = [&](size_t from_end) {  // from 1
    return from_end <= count ? DigitValue(digits[count - from_end]) : 0;
  };
  // Digits beyond the fourth from the end are ignored, so 10012 has no hundreds and gives 12.
  const unsigned hundreds = digit(4) * 10 + digit(3);
  if (hundreds == 0) return LastTwo(digits);
  // 305 has 3 hundreds, which gives 75 plus 5, or 80; 405 gives 0 plus 5, or 05. The largest sum
  // is 75 + 24, so it fits two digits.
  return TwoDigits(hundreds % 4 * 25 + (digit(2) * 10 + digit(1)) % 25);
}

// For apartments and suites: "Apt^12" or "12".
std::string PointOfUnit(std::string_view text, bool has_placeholder) {
  text.remove_prefix(text.find(datafiles::kNextItem) + 1);  // whole without one
  if (!text.empty() && !IsLetter(text[0]) && !IsDigit(text[0])) return kNoNumber;
  // Comes before the placeholder test, so a bare "Apt" or "1/2" gives 00 even with a placeholder.
  if (text.empty() || IsFraction(text)) return "00";
  if (has_placeholder) return kNoNumber;
  text = WithoutFraction(text);
  const std::string digits = kernel::Only(text, IsDigit);
  const auto letter = std::ranges::find_if(text, IsLetter);
  if (digits.empty()) {
    // There is a letter to find: the text starts with a letter or a digit, and it has no digits.
    const char last_letter = *std::find_if(text.rbegin(), text.rend(), IsLetter);
    // "C" is 99 in ASCII and gives 75; the letters a to z give 73 to 98.
    return TwoDigits(static_cast<unsigned>(kernel::ToLower(last_letter)) - 24);
  }
  const unsigned last_digit = DigitValue(digits.back());
  // A letter at the end outweighs one at the start. "12A" gives 2 * 10 + 1, or 21.
  if (IsLetter(text.back())) return TwoDigits(last_digit * 10 + LetterValue(text.back()));
  if (letter != text.end() && IsDigit(text.back())) {
    return TwoDigits(LetterValue(*letter) * 10 + last_digit);
  }
  // Reached by plain numbers, and by texts such as "B12-" that end in neither a letter nor a
  // digit.
  return PointOfNumericUnit(digits);
}

char CheckDigit(std::string_view digits) {
  unsigned sum = 0;
  for (char digit : digits) sum += DigitValue(digit);
  // The outer remainder turns 10 into 0 when the sum is already a multiple of ten.
  return static_cast<char>('0' + (10 - sum % 10) % 10);
}

}  // namespace

std::optional<DeliveryPointCode> DPCBuild(const UFElementData& data) {
  // Kept in a local because the texts below are views that may point into it.
  const UFElementData address = datafiles::WithChosenMembers(data);
  const std::string_view zip = ElementName(address, {datafiles::kPostcode, 0}).substr(0, 5);
  const std::string_view add_on = ElementName(address, {datafiles::kPostcode, 1}).substr(0, 4);
  if (zip.size() != 5 || !AreDigits(zip) || add_on.size() != 4 || !AreDigits(add_on)) return {};

  const std::string_view unit = ElementName(address, {datafiles::kPremise, 1});
  std::string_view premise = ElementName(address, {datafiles::kPremise, 0});
  if (premise.empty()) premise = ElementName(address, {datafiles::kPoBox, 0});
  const bool has_placeholder = address.FindObject(datafiles::kPlaceholder) != nullptr;

  DeliveryPointCode result;
  result.delivery_point =
      unit.empty() ? PointOfPremise(premise) : PointOfUnit(unit, has_placeholder);
  result.code.append(zip).append(add_on).append(result.delivery_point);
  result.check_digit = CheckDigit(result.code);
  result.code += result.check_digit;
  return result;
}
