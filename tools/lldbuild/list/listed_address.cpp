#include "tools/lldbuild/list/listed_address.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/building_reader.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/place_reader.h"

namespace lldbuild {

namespace {

using enum ColumnUse;

constexpr size_t kLongestText = 1023;  // that a data set holds
constexpr size_t kMostParts = 20;      // more than any address has

// "RD 2" for "R.D. 2", "RD2" and "Rural Delivery 2", a round of the post; empty for what is none.
std::string RoundOf(std::string_view place) {
  const size_t number = kernel::SkipBackWhile(place, place.size(), kernel::IsDigit);
  std::string before;
  for (char c : place.substr(0, number)) {
    if (kernel::IsAnyLetter(c)) before += kernel::ToUpper(c);
  }
  const bool is_round = number < place.size() && (before == "RD" || before == "RURALDELIVERY");
  return is_round ? std::string("RD ").append(place.substr(number)) : std::string();
}

// "The Nest" for "'The Nest'", but not for "'t Hof".
std::string_view WithoutQuotes(std::string_view name) {
  const bool is_quoted =
      name.size() > 2 && name.front() == name.back() && kernel::IsAmong(name.front(), "'\"");
  return is_quoted ? name.substr(1, name.size() - 2) : name;
}

// "G2"
bool IsLetterAndNumber(std::string_view text) {
  return kernel::IsLetter(text.front()) && text.size() > 1 &&
         std::ranges::all_of(text.substr(1), kernel::IsDigit);
}

// Puts the parts where the country's data have them.
void FitToData(const ListCountry& country, ListedAddress& address) {
  if (kernel::EqualNoCase(address.locality, address.town)) address.locality.clear();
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
  if (country.unit.empty() && !address.part.empty()) {
    std::string additions = std::exchange(address.part, {});
    for (size_t at = 0; (at = additions.find(", ")) != additions.npos;)
      additions.replace(at, 2, "-");
    address.number.append(" ").append(additions);
    // "12 3 hoog" is 12-3.
    const house_numbers::TypedNumbers numbers(house_numbers::HabitsOf(country.data_set),
                                              address.number);
    const std::string with_floor = house_numbers::WithFloorAsAddition(numbers);
    if (!with_floor.empty()) address.number = with_floor;
  }
}

// The fields of a row, by what their columns hold.
class CellReader {
 public:
  CellReader(const ListCountry& country, const CountryWords& words, ListedAddress& address)
      : country_(country), words_(words), address_(address) {}

  void Add(std::string cell, ColumnUse use, std::string_view unit) {
    if (cell.size() > kLongestText)
      return address_.Lose(cell.substr(0, 40) + "...", "it is too long");
    if (SaysNothing(cell)) return;
    // Spreadsheets take numbers of houses for amounts.
    const size_t digits = kernel::SkipWhile(cell, 0, kernel::IsDigit);
    if (digits > 0 && std::string_view(cell).substr(digits) == ".0") cell.resize(digits);
    if (use != kLine) std::ranges::replace(cell, '\n', ' ');
    const bool may_be_contact = use != kUnused && use != kNameless && use != kFirm && use != kCode;
    const auto may_be_owner = [&](std::string_view name) {
      return (use == kLine || use == kFlat) && !words_.Streets().HasType(name);
    };
    for (std::string contact;
         may_be_contact && !(contact = TakeContact(cell, may_be_owner)).empty();) {
      address_.Lose(contact, "it is a note");
    }
    if (cell.empty()) return;
    switch (use) {
      case kUnused:
        return;
      case kNameless:
        return address_.Lose(cell, "its column has no name");
      case kFirm:
        return AppendPart(address_.firm, cell);
      case kVillage:
        return AppendPart(address_.locality, WithoutRound(cell));
      case kTown:
        return AppendPart(address_.town, WithoutRound(cell));
      case kCounty:
        return AppendPart(address_.county, cell);
      case kCode:
        return AppendPart(address_.postcode, cell);
      case kRoadPart:
        return AddToRoad(cell);
      case kFlat:
        return AddFlat(std::move(cell), unit);
      case kBox:
        if (kernel::IsDigit(cell[0])) cell.insert(0, "PO Box ");
        return AddParts(std::move(cell), kLine);
      case kRoad:
        cell.insert(0, std::exchange(road_start_, {}));
        [[fallthrough]];
      case kPremise:
      case kLine:
        return AddParts(std::move(cell), use);
    }
  }

  std::vector<ListPart>& Parts() { return parts_; }

 private:
  // What stands before "RD 2", where the country's data have a place for it.
  std::string_view WithoutRound(std::string_view text) {
    for (size_t at = 0; at < text.size() && !country_.round.empty();) {
      const std::string round = RoundOf(text.substr(at));
      if (!round.empty()) {
        AppendPart(address_.round, round);
        return kernel::Trim(text.substr(0, at));
      }
      at = kernel::SkipBlanks(text, kernel::WordEnd(text, at));
    }
    return text;
  }

  void AddToRoad(const std::string& cell) {
    const auto road = std::ranges::find(parts_, kRoad, &ListPart::use);
    if (road != parts_.end()) {
      road->text.append(" ").append(cell);
    } else {
      road_start_ += cell + " ";
    }
  }

  void AddFlat(std::string cell, std::string_view unit) {
    // "2. OG" is no flat of that number.
    const bool is_floor =
        country_.number_follows_street &&
        house_numbers::TypedNumbers(house_numbers::HabitsOf(country_.data_set), cell)
                .Find(house_numbers::Counts::kFloor) != nullptr;
    const bool is_number =
        kernel::IsDigit(cell[0]) ||
        (!country_.number_follows_street && (cell.size() == 1 || IsLetterAndNumber(cell)));
    if (is_number && !is_floor) cell.insert(0, words_.UnitType(unit) + " ");
    AddParts(std::string(kernel::Trim(cell)), kFlat);
  }

  void AddParts(std::string cell, ColumnUse use) {
    while (cell.find_first_of("([") != cell.npos) {
      const std::string inside = TakeBrackets(cell);
      if (words_.IsPart(inside)) {
        cell.append(", ").append(inside);
      } else if (!inside.empty()) {
        address_.Lose(inside, "it is a note");
      }
    }
    if (const size_t person = words_.FindCareOf(cell); person != cell.npos) cell[person - 1] = ',';
    cell = WithCommas(cell);
    for (const std::string_view quoted : kernel::Split(cell, ',')) {
      const std::string_view part = WithoutQuotes(WithoutRound(quoted));
      const bool is_repeated =
          use == kLine && !parts_.empty() && kernel::EqualNoCase(parts_.back().text, part);
      if (part.empty() || is_repeated) continue;
      if (parts_.size() == kMostParts) return address_.Lose(part, "the address is too long");
      parts_.push_back({std::string(part), use});
    }
  }

  const ListCountry& country_;
  const CountryWords& words_;
  ListedAddress& address_;
  std::vector<ListPart> parts_;
  std::string road_start_;  // the "Rue" of a column before "Principale"
};

// Columns may stand in any order, but what follows the street of a British address is a village.
bool IsReadFirst(ColumnUse use, const ListCountry& country) {
  return !country.number_follows_street && (use == kFlat || use == kPremise);
}

// "Postfach" and "1234" in the columns for a street and its house
void JoinBox(const CountryWords& words, std::vector<ListPart>& parts) {
  const auto street = std::ranges::find(parts, kRoad, &ListPart::use);
  const auto number = std::ranges::find(parts, kPremise, &ListPart::use);
  if (street == parts.end() || number == parts.end()) return;
  const std::string box = street->text + " " + number->text;
  if (!words.Boxes().Read(box)) return;
  street->text = box;
  parts.erase(number);
}

bool HoldsStreet(ColumnUse use) { return use == kLine || use == kRoad; }

// Of several addresses in a row the first is taken.
void LeaveOutOtherAddresses(const std::vector<std::string>& names, std::vector<ColumnUse>& uses) {
  // "Billing street,Billing city,Shipping street,Shipping city,Shipping postcode"
  std::vector<std::string> owners, others;
  for (size_t column = 0; column < uses.size(); ++column) {
    const std::string& owner = owners.emplace_back(OwnerOfColumn(names[column]));
    for (size_t before = 0; before < column && !owner.empty(); ++before) {
      if (owners[before] == owner || uses[before] != uses[column]) continue;
      if (HoldsStreet(uses[column])) others.push_back(owner);
      uses[column] = kUnused;
    }
  }
  for (size_t column = 0; column < uses.size(); ++column) {
    if (std::ranges::count(others, owners[column]) > 0) uses[column] = kUnused;
  }

  // "Street,City,Postcode,Street,City,Postcode"
  const auto code = std::ranges::find(uses, kCode);
  if (std::count(code, uses.end(), kCode) < 2) return;
  const auto again = std::find_if(code + 1, uses.end(), [&](ColumnUse use) {
    return use != kUnused && use != kNameless && std::count(uses.begin(), code + 1, use) > 0;
  });
  std::fill(again, uses.end(), kUnused);
}

}  // namespace

ListColumns::ListColumns(const ListRow& first, const ListCountry& country) : country_(country) {
  for (const std::string& name : first.cells) {
    uses_.push_back(name.empty() ? kNameless : UseOfColumn(name));
    units_.push_back(UnitOfColumn(name));
  }
  LeaveOutOtherAddresses(first.cells, uses_);
  for (size_t column = 0; column < uses_.size(); ++column) {
    // British addresses do without their county.
    if (uses_[column] == kCounty && country.provinces.empty()) uses_[column] = kUnused;
    if (uses_[column] == kUnused) unused_.push_back(first.cells[column]);
  }
  const auto has = [&](ColumnUse use) { return std::ranges::count(uses_, use) > 0; };
  // An Australian suburb is what others call a town.
  if (country.village.empty() && !has(kTown)) std::ranges::replace(uses_, kVillage, kTown);
  if (has(kLine) || (has(kRoad) && has(kTown))) {
    first_line_ = static_cast<size_t>(std::ranges::find_if(uses_, HoldsStreet) - uses_.begin());
    return;
  }

  has_names_ = false;
  unused_.clear();
  const auto code = std::ranges::find_if(
      first.cells, [&](const std::string& cell) { return !country.PostcodeOf(cell).empty(); });
  const auto place = static_cast<size_t>(code - first.cells.begin());
  if (code == first.cells.end() || place < 2) {
    throw InputError("expected the names of the columns, such as Number,Street,Town,Postcode");
  }
  uses_.assign(place + 1, kLine);
  uses_[place - 1] = kTown;
  uses_[place] = kCode;
}

size_t ListColumns::CountAdded(const ListRow& row) const {
  const auto code = static_cast<size_t>(std::ranges::find(uses_, kCode) - uses_.begin());
  if (row.cells.size() <= uses_.size() || code == uses_.size()) return 0;
  const size_t added = row.cells.size() - uses_.size();
  const bool has_moved = country_.PostcodeOf(row.cells[code]).empty() &&
                         !country_.PostcodeOf(row.cells[code + added]).empty();
  return has_moved ? added : 0;
}

void ListColumns::Read(const ListRow& row, const CountryWords& words,
                       ListedAddress& address) const {
  CellReader reader(country_, words, address);
  const size_t added = CountAdded(row);
  if (added > 0) {
    address.guesses.push_back(row.cells[first_line_] + "," + row.cells[first_line_ + 1] +
                              " to one field");
  }
  for (const bool is_first : {true, false}) {
    for (size_t cell = 0; cell < row.cells.size(); ++cell) {
      const size_t column = cell <= first_line_ ? cell : std::max(first_line_, cell - added);
      const bool is_named = column < uses_.size();
      const ColumnUse use = is_named ? uses_[column] : kNameless;
      if (row.cells[cell].empty() || IsReadFirst(use, country_) != is_first) continue;
      reader.Add(row.cells[cell], use,
                 is_named && column < units_.size() ? units_[column] : std::string());
    }
  }
  const bool has_town_column = std::ranges::count(uses_, kTown) > 0;
  JoinBox(words, reader.Parts());
  ReadPlace(has_town_column, country_, words, reader.Parts(), address);
  ReadBuilding(reader.Parts(), country_, words, address);
  FitToData(country_, address);
}

}  // namespace lldbuild
