#include "tools/lldbuild/list/row_names.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

void RowNames::Add(std::string_view name, Sign sign) {
  if (sign < Sign::kType && words_.Streets().HasType(name)) sign = Sign::kType;
  names_.push_back({std::string(name), sign});
}

void RowNames::AddToLast(std::string_view number) { names_.back().text.append(" ").append(number); }

void RowNames::AddInFrontOfLast(std::string_view number) {
  names_.back().text.insert(0, std::string(number) + " ");
  names_.back().sign = Sign::kNone;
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

// Without any sign "Hillview, Knockbrack" is a house in a street, but "14, The Green" a street. Of
// names with a type the last one is: "Mill Court, High Street", and behind them the name that
// follows the number: "Mill Court, 14, The Green".
size_t RowNames::FindStreet(const ListedAddress& address) const {
  if (!HasStreet()) return address.number.empty() && address.plot.empty() ? 1 : 0;
  size_t street = 0;
  for (size_t i = 1; i < names_.size(); ++i) {
    const Sign sign = names_[i].sign, best = names_[street].sign;
    const bool follows_building = sign == Sign::kBehindNumberAndComma && best == Sign::kType;
    if (sign > best || (sign == best && sign == Sign::kType) || follows_building) street = i;
  }
  return street;
}

void RowNames::Sort(ListedAddress& address) const {
  const size_t street = FindStreet(address);
  for (size_t i = 0; i < names_.size(); ++i) {
    const std::string& name = names_[i].text;
    if (i > street && country_.IsRemark(name, names_[street].text)) {
      address.Lose(name, "it is a note");
    } else {
      AppendPart(i < street    ? address.house
                 : i == street ? address.street
                               : address.locality,
                 name);
    }
  }
}

}  // namespace lldbuild
