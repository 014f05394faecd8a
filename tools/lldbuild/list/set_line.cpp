#include "tools/lldbuild/list/set_line.h"

#include <vector>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"

namespace lldbuild {

namespace {

// An element of a line, of one or more parts. Signs that mean something there are doubled, and a
// part within the name is a blank when it is empty.
std::string AsElement(std::string_view code, const std::vector<std::string>& parts) {
  std::string text;
  for (const std::string& part : parts) {
    if (&part != parts.data()) text += part.empty() ? "^ " : "^";
    for (char c : part) text.append(kernel::IsAmong(c, "\\/^;{}=") ? 2 : 1, c);
  }
  return kernel::HasAlnum(text) ? "; " + std::string(code) + ":" + text : std::string();
}

// Dutch numbers have their additions apart: "12 hs", "12a" and "12-3" are 12 with hs, A and 3.
std::string NumberElement(const std::string& number, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const size_t end = kernel::SkipWhile(number, 0, kernel::IsDigit);
  const bool has_letter_apart = !country.addition.empty() && end > 0 && end + 1 == number.size();
  if (has_letter_apart) {
    return AsElement("P11", {number.substr(0, end)}) +
           AsElement(country.addition, {number.substr(end)});
  }
  if (!country.unit.empty()) return AsElement("P11", {number});
  std::string addition = number.substr(
      kernel::SkipWhile(number, end, [](char c) { return kernel::IsAmong(c, " -/,"); }));
  if (addition.empty()) return AsElement("P11", {number});
  const std::string_view in_data =
      house_numbers::AdditionInFull(words.Habits(), addition);  // 2 for II
  const bool begins_with_letter = addition.size() == 1 || addition.find('-') == 1;
  if (!in_data.empty()) addition = in_data;
  if (begins_with_letter) addition = kernel::Upper(addition);
  return AsElement("P11", {number.substr(0, end), addition});
}

}  // namespace

std::string SetLineOf(ListedAddress& address, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const auto element = [&](std::string_view code, const std::string& text) {
    if (!code.empty()) return AsElement(code, {text});
    if (!text.empty()) address.Lose(text, "the data have no place for it");
    return std::string();
  };
  const std::string unit =
      address.unit.empty() ? "" : AsElement(country.unit, {address.unit_type, address.unit});
  const std::string house =
      AsElement(address.box_element, {address.box}) + NumberElement(address.number, words) +
      element(country.house, address.house) + AsElement(country.plot, {address.plot}) + unit +
      element(country.part, address.part) + AsElement("O11", {address.firm});
  // Where houses have numbers alone, a mere name is none: "Selbstabholer".
  const bool has_house = !country.house.empty() || address.part.empty() ||
                         !address.street.empty() || !address.number.empty();
  if (house.empty() || !has_house) return {};

  std::string line("X11:");
  line.append(country.name);
  line += AsElement("X12", {std::string(country.letters)});
  if (const auto* names = words.AllProvinces().Find(address.county)) {
    for (size_t i = 0; i < names->size(); ++i) {
      line += AsElement("L1" + std::to_string(i + 1), {(*names)[i]});
    }
  } else {
    line += element(country.county, address.county);
  }
  const std::vector<std::string> street = country.has_plain_streets
                                              ? std::vector{address.street}
                                              : words.Streets().Parts(address.street);
  return line + AsElement(country.town, {address.town}) +
         element(country.village, address.locality) + AsElement(country.round, {address.round}) +
         AsElement(country.street, street) + AsElement("C11", {address.postcode}) + house;
}

}  // namespace lldbuild
