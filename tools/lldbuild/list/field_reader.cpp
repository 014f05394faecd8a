#include "tools/lldbuild/list/field_reader.h"

#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/building_reader.h"
#include "tools/lldbuild/list/counted_names.h"
#include "tools/lldbuild/list/counted_things.h"
#include "tools/lldbuild/list/data_places.h"
#include "tools/lldbuild/list/field_use.h"
#include "tools/lldbuild/list/line_signs.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/other_house.h"
#include "tools/lldbuild/list/place_reader.h"
#include "tools/lldbuild/list/row_parts.h"
#include "tools/lldbuild/list/unused_fields.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using enum ColumnUse;

constexpr size_t kLongestText = 1023;  // that a data set holds
constexpr size_t kMostParts = 20;      // more than any address has

// "G2" and the "GF1" of a Scottish stair
bool IsCodeOfFlat(std::string_view text) {
  constexpr size_t kMostLetters = 2;
  const size_t letters = kernel::SkipWhile(text, 0, kernel::IsLetter);
  return letters > 0 && letters <= kMostLetters && kernel::AreDigits(text.substr(letters));
}

// The fields of a row, by what their columns hold.
class CellReader {
 public:
  // The postcode is that of the column for it.
  CellReader(const CountryWords& words, const ListNames& names, std::string_view postcode,
             ListedAddress& address)
      : country_(words.Country()),
        words_(words),
        names_(names),
        postcode_(postcode),
        address_(address) {}

  void Add(std::string cell, ColumnUse use, std::string_view unit) {
    const bool is_call = cell.find('!') != cell.npos;  // "DOG!", but "Westward Ho!" is a village
    TakeOthers(cell, use);
    const bool is_number = kernel::IsDigit(kernel::CharAt(cell, 0)) && FirstWord(cell) == cell;
    if (use == kRound && is_number) cell.insert(0, "RD ");
    if (use == kRound || IsOfAddress(use)) {
      cell = WithoutNumberSigns(cell, words_);
      const size_t at = cell.find(" @ ");
      if (at != cell.npos) cell.replace(at, 3, " at ");  // "key @ 14"
      TakeRoute(cell, use);
      if (HoldsPlace(use) || HoldsStreet(use)) TakeBox(cell, HoldsStreet(use));
    }
    if (SaysNothing(cell, words_)) return;
    const std::string_view first = FirstWord(cell);
    const bool tells_other =  // "now: 15 Quay Road", but "New Ashby 4340" is a town
        HoldsPlace(use) && kernel::Lower(first) == first &&
        words_.Has(settings::WordKind::kNow, first.substr(0, first.find(':'))) &&
        TellsOtherHouse(cell, words_);
    if (tells_other) address_.doubt = cell + " may be meant as well";
    use = UseOfField(cell, use, is_call, {words_, names_, postcode_, parts_, address_});
    AddTo(use, std::move(cell), unit);
  }

  // "43a" in a column for flats is the house, if nothing else is: "43a | Mill Road". Plots, rooms
  // and floors have numbers of their own.
  void TakeFlatForHouse() {
    const auto flat = std::ranges::find(parts_, mere_flat_, &ListPart::text);
    if (flat == parts_.end() || country_.number_follows_street) return;
    const bool has_house =
        words_.Has(settings::WordKind::kBuilding, kernel::LastWord(address_.owner)) ||
        std::ranges::any_of(parts_, [&](const ListPart& part) {
          return &part != &*flat && (kernel::HasDigit(part.text) || words_.NamesHouse(part.text));
        });
    const bool has_street = std::ranges::any_of(
        parts_, [this](const ListPart& part) { return words_.Streets().HasType(part.text); });
    if (has_street && !has_house) {
      *flat = {std::string(kernel::LastWord(flat->text)), kPremise, flat->goes_on};
    }
  }

  // The columns for streets, filled or not, stand before the next one.
  void PassStreet() { is_behind_street_ = true; }

  std::vector<ListPart>& Parts() { return parts_; }

  void AddBoxOfPlace() {
    if (!box_.empty()) parts_.push_back({box_, kLine});
  }

 private:
  void AddTo(ColumnUse use, std::string cell, std::string_view unit) {
    switch (use) {
      case kUnused:
        ReadRemark(cell, words_, address_);
        // Customers come first, the last of them next to their address: "Gold member | Jim Orr".
        // What they have stands behind it: "Yamaha Music".
        if (!is_behind_street_) ReadOwner(cell, words_, address_);
        return;
      case kHomeNumber:
      case kRecipient:
      case kNumber:
      case kArea:
        return;
      case kRegion:
        return AddRegion(cell);
      case kNameless:
        if (words_.NamesOtherCountry(cell, /*may_be_town=*/false)) address_.told_country = cell;
        return address_.Lose(cell, "its column has no name");
      case kFirm:
        return AddFirm(cell);
      case kRound:
      case kVillage:
        return AppendPart(address_.locality, VillageIn(cell));
      case kTown:
        return AppendPart(address_.town, cell);
      case kCounty:
        return AppendPart(address_.county, cell);
      case kCountry:
        if (!words_.NamesCountry(cell)) address_.country = cell;
        return;
      case kCode:
        return AppendPart(address_.postcode, cell);
      case kRoadPart:
        return AddToRoad(cell);
      case kFlat:
        return CountsThings(cell, words_) ? address_.LoseNote(cell)
                                          : AddFlat(std::move(cell), unit);
      case kBox:
        // "412" and "12 34", but "30 Park St" and "502 1/2" have slipped.
        if (cell.find_first_not_of("0123456789 ") == cell.npos) cell.insert(0, "PO Box ");
        return AddParts(std::move(cell), kLine);
      case kPremise:  // also "Unit / building"
        if (!unit.empty() && CountsThings(cell, words_)) return address_.LoseNote(cell);
        return AddParts(std::move(cell), use);
      case kRoad:
        cell.insert(0, std::exchange(road_start_, {}));
        [[fallthrough]];
      case kLine:
        return AddParts(std::move(cell), use);
    }
  }

  // Leaves what belongs to an address.
  void TakeOthers(std::string& cell, ColumnUse use) {
    if (cell.size() > kLongestText) {
      address_.Lose(cell.substr(0, 40) + "...", "it is too long");
      cell.clear();
    }
    if (SaysNothing(cell, words_)) return;
    if (LeavesOpen(cell, use)) address_.doubt = cell + " leaves it open";
    const std::string_view marks = use == kFirm ? ",; " : ",;?! ";
    while (kernel::IsAmong(cell.back(), marks)) cell.pop_back();
    if (HoldsStreet(use)) std::erase(cell, '?');  // "71? Mill Road"
    // Spreadsheets take numbers of houses for amounts.
    const size_t digits = kernel::SkipWhile(cell, 0, kernel::IsDigit);
    if (digits > 0 && std::string_view(cell).substr(digits) == ".0") cell.resize(digits);
    if (!HoldsStreet(use)) std::ranges::replace(cell, '\n', ' ');
    const bool may_be_contact = use != kUnused && use != kNameless && use != kFirm && use != kCode;
    const auto may_be_owner = [&](std::string_view name) {
      return (use == kLine || use == kFlat) && !words_.Streets().HasType(name) &&
             !name.ends_with('.') && names_.RowsOfPlace(name) == 0;  // "Thirsk. Tel 01234 567890"
    };
    for (std::string contact;
         may_be_contact && !(contact = TakeContact(cell, words_, may_be_owner)).empty();) {
      address_.LoseNote(contact);
    }
    if (use != kPremise && use != kFlat && !HoldsStreet(use)) return;
    address_.LoseNote(TakeAmount(cell));
    if (IsDate(cell, words_)) {
      address_.Lose(cell, "it is a date");
      cell.clear();
    }
  }

  // Whether the column has a part of the address below its firm.
  static bool IsOfAddress(ColumnUse use) {
    return HoldsStreet(use) || HoldsPlace(use) || use == kPremise || use == kFlat || use == kBox;
  }

  // "which?" anywhere, and in an address "Ashby?", "12 or 14", "12 -> 14" and "14 - no! 41"; but
  // "14 Mill Lane, keys?" has a note.
  bool LeavesOpen(std::string_view cell, ColumnUse use) const {
    const bool is_small = kernel::Lower(cell) == cell;
    bool follows_or = false;  // "Unit 2 or 3" and "Ashby or Hopton"
    const char* before = cell.data();
    if (cell.starts_with("??")) return true;
    return kernel::AnyWord(cell, [&](std::string_view word) {
      const bool is_offered =
          follows_or && (kernel::IsDigit(word[0]) || HoldsPlace(use) || HoldsStreet(use));
      follows_or = words_.Has(settings::WordKind::kOr, word) || word.ends_with("->");
      const size_t sign = word.find_first_of("?!,");
      const std::string_view name = word.substr(0, sign);
      const bool is_mark =  // "Ashby ??" and "14 Mill (?) Road", but not "9999 ?? Ashby"
          !kernel::HasAlnum(word) && (HoldsStreet(use) || word.end() == cell.end());
      const bool is_asked =
          kernel::CharAt(word, sign) == '?' &&
          (is_small || is_mark || kernel::HasDigit(name) || kernel::Lower(name) != name);
      const bool is_denial =
          kernel::CharAt(word, sign) == '!' && words_.Has(settings::WordKind::kNothing, name);
      const std::string_view both(std::exchange(before, word.data()), name.end());  // "of these"
      return words_.Has(settings::WordKind::kDoubt, name) ||
             words_.Has(settings::WordKind::kDoubt, both) ||
             (IsOfAddress(use) && (is_offered || is_asked || is_denial));
    });
  }

  // "2 miles out" is no village, and "near the church" is none either, unlike "near Ashby".
  std::string_view VillageIn(std::string_view cell) {
    const std::string_view name = WithoutQuotes(cell);
    const std::string_view village = PlaceWithoutNote(name, words_, address_);
    const bool lies_beside = village.data() != name.data() && names_.RowsOfPlace(village) == 0 &&
                             names_.RowsOfTown(village, "") == 0;
    const bool is_mere_round = words_.Has(settings::WordKind::kRound, village);
    if (!kernel::HasDigit(village) && !lies_beside && !is_mere_round) return village;
    address_.Lose(village, "it names no village");
    return {};
  }

  // The route of "12 Mill Road RD 2 Nether End" has a place of its own in some countries' data. In
  // others it is a part of the address, even of "RR 2 Ashby" in a column for towns.
  void TakeRoute(std::string& cell, ColumnUse use) {
    const auto route = FindRoute(cell, words_);
    const bool is_apart = !country_.round.empty();
    if (!route || !(is_apart || HoldsPlace(use))) return;
    cell.replace(route->start, route->end - route->start, ",");
    std::string rest;
    for (const std::string_view part : kernel::Split(cell, ','))
      AppendPart(rest, WithoutSigns(part));
    cell = rest;
    if (is_apart) {
      AppendPart(address_.round, route->name);
    } else {
      AddParts(route->name, kLine);
    }
  }

  // "Box 12 Ashby" and "Ashby PO Box 12" in a column for towns. The line above may have the town:
  // "Mill Road Ashby | Box 12". And "14 Highway 1 PO Box 12", whose box is no part of the road.
  void TakeBox(std::string& cell, bool is_line) {
    const auto is_box = [this](std::string_view text) {
      return words_.Boxes().Read(text).has_value();
    };
    const size_t start = is_box(cell) ? 0 : StartOfEnding(cell, is_box);
    if (start == cell.size()) return;
    const std::string_view before = std::string_view(cell).substr(0, start),
                           ending = kernel::Trim(std::string_view(cell).substr(start));
    const std::string_view rest = words_.Boxes().Read(ending)->rest;
    const bool is_on_line =  // unlike "Box 12", "Site 3 Box 14" and "14 Mill Road box 3 in cellar"
        is_line && kernel::IsDigit(cell[0]) && kernel::HasLetter(before) &&
        (rest.empty() || !kernel::EqualNoCase(FirstWord(ending), "Box"));
    if (is_line && !is_on_line) return;
    const std::string_view town = start == 0 ? rest : "";
    box_ = kernel::Trim(ending.substr(0, ending.size() - town.size()));
    cell = std::string(start == 0 ? town : WithoutSigns(before));
  }

  void AddRegion(const std::string& cell) {
    if (const std::string region = words_.RegionOf(cell); !region.empty()) {
      address_.county = region;
    } else if (words_.NamesOtherCountry(cell) || words_.NamesOtherRegion(cell)) {
      address_.country = cell;
    }
  }

  void AddFirm(const std::string& cell) {
    // Fields slip: "Hauptstr. 5 | Jones | 2nd floor"
    if (TellsOtherHouse(cell, words_) || words_.IsHouseInStreet(cell)) {
      address_.doubt = cell + " may be meant as well";
    } else if (words_.BeginsWithCareOf(cell)) {
      return address_.LoseNote(cell);
    }
    AppendPart(address_.firm, cell);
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
    // "Flat 2, 14 Mill Road"
    const std::string_view line = kernel::Trim(std::string_view(cell).substr(cell.rfind(',') + 1));
    if (words_.IsHouseInStreet(line)) return AddParts(std::move(cell), kLine);
    // "2", "2a", "2/1" and "2 (vacant)", but neither "2 dogs" nor "2. OG"
    const house_numbers::TypedNumbers numbers(words_.Habits(), WithoutBrackets(cell));
    const bool is_number = kernel::IsDigit(cell[0]) && numbers.AreAll() &&
                           numbers.Find(house_numbers::Counts::kFloor) == nullptr;
    const bool is_letter =
        !country_.number_follows_street && (cell.size() == 1 || IsCodeOfFlat(cell));
    // A column for whatever else there is may have the house too: "Am Markt | 3".
    const bool may_be_house = country_.number_follows_street && unit.empty();
    if ((is_number || is_letter) && !may_be_house) cell.insert(0, words_.UnitType(unit) + " ");
    if (is_number && words_.UnitType(unit) == country_.flat) mere_flat_ = cell;
    AddParts(std::string(kernel::Trim(cell)), kFlat);
  }

  // "Home: 14 High Street" and "Flat 2: 14 High Street", but "Attn: Jones" is one text.
  void TakeLabel(std::string& cell) {
    const size_t colon = cell.find(':');
    if (colon == cell.npos || !kernel::IsBlankOrEnd(cell, colon + 1)) return;
    const std::string_view label = std::string_view(cell).substr(0, colon);
    // "14 High Street. Work: 3 Mill Lane"
    const bool has_other = kernel::IsDigit(cell[0]) && kernel::HasDigit(cell.substr(colon)) &&
                           !MeaningOfColumn(kernel::LastWord(label)).owner.empty();
    if (has_other) address_.doubt = cell + " are two houses";
    const bool is_former = words_.Has(settings::WordKind::kFormer, kernel::LastWord(label));
    if (is_former) address_.doubt = cell + " is an old address";
    const ColumnMeaning meaning = MeaningOfColumn(label);
    const bool is_name = meaning.use == kLine || !meaning.owner.empty() ||
                         words_.IsPartWord(label);  // "Office: 14 High Street"
    if (!kernel::HasDigit(label) && is_name) {
      const bool is_next = !meaning.owner.empty() && std::ranges::any_of(parts_, [](auto& part) {
        return kernel::HasDigit(part.text);
      });
      if (is_next) address_.doubt = cell + " may be another house";  // behind one in a row
      cell.erase(0, colon + 1);
    } else if (!words_.BeginsWithCareOf(cell) &&
               !TellsOtherHouse(std::string(label).append(" 1"), words_)) {  // "new: 3 High Street"
      cell[colon] = ',';
      const std::string_view behind = kernel::Trim(std::string_view(cell).substr(colon + 1));
      const bool is_person =  // "vicar: Fr Haydn", but "Yard: Unit 2, Mill Road"
          !kernel::HasDigit(behind) && !words_.NamesHouse(behind) &&
          !words_.Streets().HasType(behind) && behind.find(',') == behind.npos;
      if (is_person) address_.LoseNote(std::exchange(cell, {}));
    }
  }

  // "(AB1 2CD)" and "(VIC)"
  bool SaysWhere(std::string_view text) const {
    return !words_.RegionOf(text).empty() ||
           (country_.HasLetters() && !country_.PostcodeOf(text).empty());
  }

  // Sets parts of the house apart, "14 (2/1)", and leaves out the notes.
  void TakeAllBrackets(std::string& cell, ColumnUse use) {
    while (cell.find_first_of("([") != cell.npos) {
      const std::string inside = TakeBrackets(cell);
      const bool is_flat =  // "14 (2/1)"
          inside.find('/') != inside.npos && !kernel::HasLetter(inside) &&
          house_numbers::TypedNumbers(words_.Habits(), inside).AreAll();
      const bool is_house =  // "High Street (8)"
          use == kLine && kernel::AreDigits(inside) && !kernel::HasDigit(cell) &&
          words_.Streets().HasType(cell);
      if (is_house) {
        cell.insert(0, inside + " ");
      } else if (is_flat) {
        cell.append(", ").append(country_.flat).append(" ").append(inside);
      } else if (words_.IsPart(inside) || (use == kLine && SaysWhere(inside))) {
        cell.append(", ").append(inside);
      } else if (!inside.empty()) {
        address_.LoseNote(inside);
      }
    }
  }

  // "2 cats", "Lounge 4.2 x 3.6" and "Mr Orr", among the parts of an address
  bool IsNote(std::string_view part, ColumnUse use, bool goes_on) const {
    const bool is_amount =
        HasSize(part) || CountsSeveral(part, words_, names_) ||  // and "20, 3 pumps"
        (use == kPremise && goes_on && CountsThings(part, words_) && !words_.NamesHouse(part) &&
         country_.IsRemark(part, parts_.back().text));
    const bool is_person =  // but "Canon Fold" is a street, and "Canon Pyon" a village
        use != kRoad && words_.IsPersonWithTitle(part) && names_.RowsOfPlace(part) == 0;
    return is_person || IsMeasure(part) || (is_amount && !words_.Streets().HasType(part));
  }

  void AddParts(std::string cell, ColumnUse use) {
    TakeAllBrackets(cell, use);
    if (const size_t person = words_.FindCareOf(cell); person != cell.npos) cell[person - 1] = ',';
    TakeLabel(cell);
    // "now Dublin, 4 Mill Road", but "moved 2020, 4 Mill Road" has a note, and then the house.
    const std::string_view first = FirstWord(cell);
    const bool has_moved = words_.Has(settings::WordKind::kRemark, first) &&
                           words_.Has(settings::WordKind::kNow, first) &&
                           TellsOtherHouse(cell, words_);
    if (has_moved) address_.doubt = cell + " may be meant as well";
    if (HoldsTwoHouses(cell, words_)) address_.doubt = cell + " are two houses";
    address_.LoseNote(TakeOtherName(cell, words_));
    cell = WithCommas(cell, words_);
    bool goes_on = false;
    for (const std::string_view quoted : kernel::Split(cell, ',')) {
      const std::string_view name = kernel::Trim(quoted);
      std::string_view part = WithoutQuotes(name);
      if (const size_t house = StartBehindCount(part, words_); house > 0) {
        address_.LoseNote(kernel::Trim(part.substr(0, house)));
        part.remove_prefix(house);
      }
      // Shops write the whole address, and then its lines.
      const bool is_repeated =
          HoldsStreet(use) && std::ranges::any_of(parts_, [&](const ListPart& before) {
            return HoldsStreet(before.use) && kernel::EqualNoCase(before.text, part);
          });
      if (part.empty() || is_repeated) continue;
      if (IsNote(part, use, goes_on)) {
        address_.LoseNote(part);
        continue;
      }
      const std::string_view first_word = FirstWord(part);
      const bool is_begun_code =  // "AB1 2"
          first_word != part && kernel::HasLetter(first_word) && kernel::HasDigit(first_word) &&
          country_.BeginsPostcode(part);
      if (is_begun_code) {
        address_.Lose(part, "it is no postcode");
        continue;
      }
      if (parts_.size() == kMostParts) return address_.Lose(part, "the address is too long");
      // No name but a house's is written so: "Tigh na Mara"
      const bool is_house = part.size() < name.size() && !kernel::HasDigit(part);
      parts_.push_back({std::string(part), is_house ? kPremise : use, goes_on});
      goes_on = true;
    }
  }

  const ListCountry& country_;
  const CountryWords& words_;
  const ListNames& names_;
  const std::string_view postcode_;
  ListedAddress& address_;
  std::vector<ListPart> parts_;
  std::string road_start_;  // the "Rue" of a column before "Principale"
  std::string mere_flat_;   // "Flat 2" for a mere "2"
  std::string box_;         // that stood among the places
  bool is_behind_street_ = false;
};

// Columns may stand in any order, but what follows the street of a British address is a village.
bool IsReadFirst(ColumnUse use, const ListCountry& country) {
  return !country.number_follows_street && (use == kFlat || use == kPremise);
}

}  // namespace

void ReadFields(const ListRow& row, const std::vector<ColumnUse>& uses,
                const std::vector<std::string>& units, const CountryWords& words,
                const ListNames& names, ListedAddress& address) {
  const ListCountry& country = words.Country();
  const auto code = static_cast<size_t>(std::ranges::find(uses, kCode) - uses.begin());
  const std::string postcode = country.PostcodeInColumn(row.Cell(code));
  CellReader reader(words, names, postcode, address);
  for (const bool is_first : {true, false}) {
    for (size_t column = 0; column < row.cells.size(); ++column) {
      const bool is_named = column < uses.size();
      const ColumnUse use = is_named ? uses[column] : kNameless;
      if (HoldsStreet(use) && !is_first) reader.PassStreet();
      if (row.cells[column].empty() || IsReadFirst(use, country) != is_first) continue;
      reader.Add(row.cells[column], use, column < units.size() ? units[column] : std::string());
    }
  }
  const bool has_town_column = std::ranges::count(uses, kTown) > 0;
  JoinBox(reader.Parts(), words);
  JoinHouse(reader.Parts(), words);
  ReadPlace(has_town_column, words, names, reader.Parts(), address);
  // "Jersey", with a British postcode, and the Denmark of Nova Scotia
  if (country.IsSurelyOwn(address.postcode)) address.country.clear();
  reader.AddBoxOfPlace();
  reader.TakeFlatForHouse();
  PartFlats(reader.Parts(), words);
  JoinRoute(reader.Parts(), words);
  ReadAsLines(reader.Parts(), words);
  ReadBuilding(reader.Parts(), words, names, address);
  FitToData(words, address);
}

}  // namespace lldbuild
