#include "tools/lldbuild/list/data_places.h"

#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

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
  // Where houses have no units, their numbers have additions: "5 A-2".
  if (country.unit.empty() && address.number.empty()) {
    address.LoseNote(std::exchange(address.part, {}));
  } else if (country.unit.empty() && !address.part.empty()) {
    std::string additions = std::exchange(address.part, {});
    for (size_t at = 0; (at = additions.find(", ")) != additions.npos;)
      additions.replace(at, 2, "-");
    address.number.append(" ").append(additions);
    // "12 3 hoog" is 12-3, but "12 3e etage" is on the third floor of number 12.
    const house_numbers::TypedNumbers numbers(words.Habits(), address.number);
    const house_numbers::Number* floor = numbers.Find(house_numbers::Counts::kFloor);
    const settings::WordRow* kind =
        floor != nullptr ? words.Habits().words.Find(settings::WordKind::kFloor, floor->word)
                         : nullptr;
    if (kind != nullptr && kind->forms.front() != country.floor_of_number) {
      const size_t start = numbers.Before(*floor).size();
      address.LoseNote(address.number.substr(start));
      address.number.resize(start);
      return kernel::TrimInPlace(address.number);
    }
    const std::string with_floor = house_numbers::WithFloorAsAddition(numbers);
    if (!with_floor.empty()) address.number = with_floor;
  }
}

}  // namespace lldbuild
