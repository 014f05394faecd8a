#include "tools/lldbuild/list/data_places.h"

#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

namespace {

// Whether it is a floor that is no part of the house's number: "12, 3e etage" is in number 12.
bool IsOtherFloor(std::string_view part, const CountryWords& words) {
  const house_numbers::TypedNumbers numbers(words.Habits(), part);
  const house_numbers::Number* floor = numbers.Find(house_numbers::Counts::kFloor);
  const settings::WordRow* row =
      floor != nullptr ? words.Habits().words.Find(settings::WordKind::kFloor, floor->word)
                       : nullptr;
  return row != nullptr && row->forms.front() != words.Country().floor_of_number;
}

// Where houses have no units, their numbers have additions: "5 A-2".
void AddPartToNumber(const CountryWords& words, ListedAddress& address) {
  const std::string part = std::exchange(address.part, {});
  if (address.number.empty()) return address.LoseNote(part);
  std::vector<std::string> additions;
  for (const std::string_view each : kernel::Split(part, ',')) {
    if (IsOtherFloor(each, words)) {
      address.LoseNote(kernel::Trim(each));
    } else if (!each.empty()) {
      additions.emplace_back(kernel::Trim(each));
    }
  }
  if (!additions.empty()) address.number.append(" ").append(kernel::Join(additions, "-"));
  // "12 3 hoog" is 12-3.
  const house_numbers::TypedNumbers numbers(words.Habits(), address.number);
  const std::string with_floor = house_numbers::WithFloorAsAddition(numbers);
  if (!with_floor.empty()) address.number = with_floor;
}

}  // namespace

void FitToData(const CountryWords& words, ListedAddress& address) {
  const ListCountry& country = words.Country();
  if (kernel::EqualNoCase(address.locality, address.town)) address.locality.clear();
  if (country.IsRemark(address.locality, address.town)) {  // "blue gate" in a column for villages
    address.LoseNote(std::exchange(address.locality, {}));
  }
  // "private" in a column for firms, but "mill & co" is one, and "ebay" in a list without capitals.
  const std::string_view last = kernel::LastWord(address.firm);
  const bool is_company = last != address.firm && words.Has(settings::WordKind::kCompany, last);
  const bool is_note = !is_company && kernel::Lower(address.firm) == address.firm &&
                       kernel::Lower(address.town) != address.town;
  if (is_note) address.LoseNote(std::exchange(address.firm, {}));
  // A German house has no name of its own.
  if (country.house.empty() && !country.part.empty()) {
    AppendPart(address.part, std::exchange(address.house, {}));
  }
  if (country.plot.empty()) {
    AppendPart(address.plot, std::exchange(address.house, {}));
    address.house = std::exchange(address.plot, {});
  }
  if (!address.unit.empty() && country.unit == country.part) {
    AppendPart(address.part, address.unit_type + " " + std::exchange(address.unit, {}));
  }
  if (country.unit.empty()) AddPartToNumber(words, address);
}

}  // namespace lldbuild
