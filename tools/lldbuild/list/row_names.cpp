#include "tools/lldbuild/list/row_names.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/spellings.h"

namespace lldbuild {

void RowNames::Add(std::string_view name, Sign sign) {
  const bool has_type = sign < Sign::kType && words_.Streets().HasType(name);
  names_.push_back({std::string(name), has_type ? Sign::kType : sign, sign == Sign::kGoesOn});
}

void RowNames::AddToLast(std::string_view number, Sign sign) {
  std::string& name = names_.back().text;
  name = country_.number_follows_street ? name + " " + std::string(number)
                                        : std::string(number) + " " + name;
  names_.back().sign = sign;
}

bool RowNames::HasStreet() const {
  return std::ranges::any_of(names_, [](const Name& name) { return name.sign > Sign::kNone; });
}

bool RowNames::LastFollowsNumber() const {
  return !names_.empty() && names_.back().sign == Sign::kBehindNumber;
}

std::string_view RowNames::Last() const {
  return names_.empty() ? std::string_view() : std::string_view(names_.back().text);
}

bool RowNames::MayBeBuilding(std::string_view name) const {
  return !words_.Streets().HasType(name) ||
         words_.Has(settings::WordKind::kFirm,
                    kernel::LastWord(words_.Streets().InFull(std::string(name))));
}

// Without any sign "Hillview, Knockbrack" is a house in a street, but "14, The Green" a street. Of
// names with a type the last one is: "Mill Court, High Street" and "2 The Mews, High Street".
// Behind them it is the name that follows the number: "Mill Court, 14, The Green".
size_t RowNames::FindStreet(const ListedAddress& address) const {
  size_t street = 0;
  for (size_t i = 1; i < names_.size(); ++i) {
    const Sign sign = names_[i].sign, best = names_[street].sign;
    const std::string &name = names_[i].text, &building = names_[street].text;
    if (country_.IsRemark(name, building)) continue;  // "steep drive"
    const bool follows_building =
        best == Sign::kBehindNumber && sign == Sign::kType && MayBeBuilding(building);
    const bool has_number = best == Sign::kType && sign == Sign::kBehindNumberAndComma;
    const bool is_next_type = best == Sign::kType && sign == best;
    // A row that has slipped has its street in the field for the house.
    const bool has_slipped = !address.number.empty() && sign == Sign::kColumn &&
                             best == Sign::kType && !MayBeBuilding(building) &&
                             !words_.Streets().HasType(name);
    if (has_slipped) continue;
    if (sign > best || is_next_type || has_number || follows_building) street = i;
  }
  if (names_[street].sign > Sign::kNone) return street;
  if (address.number.empty() && address.plot.empty()) return 1;
  const bool is_building =
      names_.size() == 1 && words_.Has(settings::WordKind::kFirm, kernel::LastWord(names_[0].text));
  return is_building ? 1 : 0;  // "Garage 7"
}

// "2nd Left" and "key under the mat", but not "Dublin 4".
bool RowNames::IsNoteBehind(const std::string& street, const std::string& name,
                            const ListedAddress& address) const {
  const bool has_number = kernel::HasDigit(name) && !name.starts_with(address.town);
  return has_number || country_.IsRemark(name, street + " " + address.town);
}

// "widow", but neither "rose cottage" nor "Land adj 14".
bool RowNames::IsNoteBefore(const std::string& name, const std::string& town) const {
  return !kernel::HasDigit(name) && !words_.MayEndName(kernel::LastWord(name)) &&
         country_.IsRemark(name, town);
}

void RowNames::Sort(ListedAddress& address) {
  if (names_.empty()) return;
  const size_t street = FindStreet(address);
  for (size_t i = 0; i < std::min(street, names_.size()); ++i) {
    if (names_[i].sign != Sign::kBehindNumber || address.number.empty()) continue;
    names_[i].text.insert(0, std::exchange(address.number, {}) + " ");
    address.guesses.push_back(names_[i].text + " to a house in " + names_[street].text);
  }
  for (size_t i = 0; i < names_.size(); ++i) {
    const std::string& name = names_[i].text;
    const bool is_note =
        i > street ? IsNoteBehind(names_[street].text, name, address)
                   : i < street && !(names_[i].sign == Sign::kHouse && HasOwnCapitals(name)) &&
                         IsNoteBefore(name, address.town);
    if (is_note) {
      address.LoseNote(name);
    } else {
      // "Station Estate" and "St Joseph's Park", but no note
      const std::string_view last = kernel::LastWord(name);
      const bool is_village = names_[i].sign == Sign::kType ||
                              (last != name && (words_.Has(settings::WordKind::kNameEnding, last) ||
                                                words_.Has(settings::WordKind::kName, last)));
      AppendPart(i < street          ? address.house
                 : i == street       ? address.street
                 : names_[i].goes_on ? address.behind_street
                 : is_village        ? address.locality
                                     : address.below_street,
                 name);
    }
  }
}

}  // namespace lldbuild
