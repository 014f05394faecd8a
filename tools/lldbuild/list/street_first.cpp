// "Hauptstr. 14": the number follows the street.
#include <algorithm>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/other_house.h"
#include "tools/lldbuild/list/part_reader.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using house_numbers::Counts;
using house_numbers::Number;
using settings::WordKind;

class StreetFirstReader : public PartReader {
 public:
  StreetFirstReader(std::span<const ListPart> parts, const CountryWords& words,
                    const ListNames& list, ListedAddress& address)
      : PartReader(parts, words, list, address) {
    street_ = FindStreet();
  }

 private:
  void ReadPart(const std::string& text, const ListPart& part) override;
  const ListPart* FindStreet();
  int EvidenceOfStreet(const ListPart& part) const;
  void ReadBehindHouse(const std::string& text, const PartNumbers& numbers, const Number& next);
  void TakeHouse(const PartNumbers& numbers, const Number& house);
  bool AddPart(std::string_view text);
  std::string_view WithoutOwnHouse(std::string_view street) const;
  const Number* FindHouse(const PartNumbers& numbers, ColumnUse use);
  bool IsDay(const Number& number, const PartNumbers& numbers) const;

  const ListPart* street_ = nullptr;  // the part with the street
};

// "Hinterhaus", "links" and "3 hoog", but neither "verzogen" nor "Klingel 3". "Musterdorf" is what
// the other rows say.
bool StreetFirstReader::AddPart(std::string_view text) {
  const std::string_view village = VillageNamedIn(text);  // "OT Beispielhausen"
  std::string_view unit = text;  // "3 Whg." are as many, and "Whg. 3" is one.
  const std::string_view amount = kernel::TakeWord(unit);
  const bool is_amount =
      std::ranges::all_of(amount, kernel::IsDigit) && words_.Has(WordKind::kUnit, unit);
  const bool is_part = village.empty() && !is_amount && !TellsOtherHouse(text, words_) &&
                       words_.MayBeBehindHouse(text);
  if (is_part) {
    AppendPart(address_.part, text);
  } else if (!village.empty()) {
    AppendPart(address_.locality, village);
  } else if (kernel::HasDigit(text) || names_.IsRemark(text, "")) {
    names_.LoseNote(text);
  } else {
    const std::string_view street = names_.Last();
    const bool may_be_it =  // "Flat Anna 188, Marktallee"
        !street.empty() && streets_.HasType(text) && !names_.IsStreet(street) &&
        names_.RowsOfStreet(street) == 0;
    if (may_be_it) address_.doubt = "nothing tells which is its street";
    AppendPart(address_.behind_street, text);
  }
  return is_part;
}

// What tells that the number of a part stands behind a street: its words, "Rheinstr. 1", other
// rows, both, or nothing, "Halle 2". -1 if there is no such number.
int StreetFirstReader::EvidenceOfStreet(const ListPart& part) const {
  const std::string text = WithUsualNumbers(part.text, words_);
  const PartNumbers numbers(words_.Habits(), text);
  int most = -1;
  for (const Number& number : numbers.All()) {
    const std::string_view name = numbers.Before(number);
    const bool may_be_house = number.counts == Counts::kHouse && kernel::HasLetter(name) &&
                              !IsDay(number, numbers) && !words_.MayBeBehindHouse(text) &&
                              !names_.IsRemark(FirstWord(name), "") && !names_.FollowsNote(name);
    if (!may_be_house) continue;
    const int by_words = names_.IsStreet(name) ? (part.use == ColumnUse::kFlat ? 2 : 3) : 0;
    const int by_column = part.use == ColumnUse::kRoad ? 1 : 0;
    most = std::max(most, by_words + by_column + (names_.RowsOfStreet(name) > 0 ? 1 : 0));
  }
  return most;
}

// Of "Halle 2, Rheinstr. 1" the second part.
const ListPart* StreetFirstReader::FindStreet() {
  const ListPart* street = nullptr;
  int most = -1, alike = 0;
  for (const ListPart& part : parts_) {
    const int evidence = HasOwnHouse(part.use) ? -1 : EvidenceOfStreet(part);
    if (evidence >= 0) alike = evidence > most ? 0 : alike + (evidence == most ? 1 : 0);
    if (evidence <= most) continue;
    most = evidence;
    street = &part;
  }
  constexpr int kByWords = 2;  // or by more
  if (alike > 0 && most < kByWords) address_.doubt = "nothing tells which is its street";
  return street;
}

void StreetFirstReader::ReadPart(const std::string& text, const ListPart& part) {
  const ColumnUse use = part.use;
  if (HasOwnHouse(use)) return AddName(WithoutOwnHouse(text), SignOfColumn());
  if (street_ != nullptr && &part < street_ && use != ColumnUse::kFlat) {
    return AddName(text, Sign::kNone);
  }
  const PartNumbers numbers(words_.Habits(), text);
  if (use == ColumnUse::kFlat && &part != street_) {
    const bool is_house = street_ == nullptr && !has_own_house_ && address_.number.empty() &&
                          kernel::IsDigit(text[0]) && numbers.All().size() == 1 &&
                          numbers.Rest(numbers.EndOf(numbers.All()[0])).empty();
    if (is_house) {
      address_.number = house_.HouseOf(numbers.All()[0]);
    } else {
      AddPart(text);
    }
    return;
  }
  const Number* house = FindHouse(numbers, use);
  const bool has_house = !address_.number.empty();
  if (house == nullptr) {
    const bool is_part = has_house || !VillageNamedIn(text).empty() || numbers.Has(Counts::kUnit) ||
                         numbers.Has(Counts::kFloor);
    if (is_part) {
      AddPart(text);
      return;
    }
    return AddName(text, use == ColumnUse::kRoad ? SignOfColumn() : Sign::kNone);
  }

  if (has_house) {
    ReadBehindHouse(text, numbers, *house);
  } else {
    TakeHouse(numbers, *house);
  }
}

// What follows the number of a house and has one, too.
void StreetFirstReader::ReadBehindHouse(const std::string& text, const PartNumbers& numbers,
                                        const Number& next) {
  const std::string last(names_.Last());
  const bool is_next_house = kernel::LastWord(last).size() > 1 && numbers.Before(next).empty() &&
                             house_.MayBeNeighbours(address_.number, next.value);
  if (is_next_house) return house_.AddLastHouse(HouseAndUnits::TextOf(next), true);
  if (streets_.MayBeCalled(last, address_.number)) {  // "Q 7, 24"
    names_.AddToLast(std::exchange(address_.number, {}), Sign::kBehindNumber);
    const std::string_view sign = numbers.Before(next);
    const bool is_note =  // "B 213, km 14"
        names_.IsRemark(sign, "") && !words_.Has(WordKind::kNumber, sign);
    if (is_note) return address_.LoseNote(text);
    address_.guesses.push_back(std::string(names_.Last()) + ", " + text + " to number " + text);
    TakeHouse(numbers, next);
  } else if (AddPart(text)) {
    address_.guesses.push_back(text + " to a part of number " + address_.number);
  }
}

void StreetFirstReader::TakeHouse(const PartNumbers& numbers, const Number& house) {
  address_.number = house_.HouseOf(house);
  // "Haus Nr. 7" is in no street.
  std::string_view street = numbers.Before(house);
  const std::string_view sign = kernel::LastWord(street);
  if (words_.Has(WordKind::kNumber, sign)) street.remove_suffix(sign.size());  // "Plein 1813 nr 4"
  const size_t start = names_.StartOfStreet(street);
  AddName(street.substr(0, start), Sign::kNone);
  street.remove_prefix(start);
  const std::string_view village = VillageNamedIn(street);  // "OT Dorf Nr. 11"
  if (!village.empty()) {
    AppendPart(address_.locality, village);
  } else if (!words_.Has(WordKind::kBuilding, street)) {
    AddName(street, Sign::kBehindNumber);
  }
  size_t end = numbers.EndOf(house);
  for (const Number& next : numbers.All()) {
    if (&next <= &house) continue;
    // "5 + 7", "5 u. 7", "5/7" and "39/40", but "5/3" is a part of number 5
    const std::string_view between = numbers.Before(next, end);
    const int64_t after = StepBetween(house.value, next.value);
    const bool is_pair = between == "/" && (after == 1 || after == 2);
    const bool is_greater = after > 0 || (after == 0 && !next.addition.empty());  // "14 u. 14a"
    const bool is_next =
        is_pair || (next.counts == Counts::kHouse && is_greater && JoinsNumbers(between, words_));
    const std::string_view behind = numbers.Behind(next);
    const bool is_count =  // "5 - 25 cm"
        HasNoVowel(FirstWord(behind)) && names_.IsRemark(behind, "");
    if (!is_next || is_count) break;
    house_.AddLastHouse(HouseAndUnits::TextOf(next), !is_pair);
    end = numbers.EndOf(next);
  }
  if (numbers.Rest(end).starts_with('.') && house.HasLetterApart()) {  // "Dorf 7 b. Meier"
    address_.number = house.value;
    return address_.LoseNote(numbers.Rest(end - house.addition.size()));
  }
  const std::string_view behind = WithoutSigns(numbers.Rest(end));
  const bool counts_houses =  // "Kerkstraat, 2e woning v.d. hoek"
      country_.unit.empty() && house.addition == "e" && !house.HasLetterApart() &&
      kernel::IsAnyLetter(kernel::CharAt(behind, 0)) && kernel::Lower(behind) == behind;
  if (counts_houses) address_.doubt = "it only says where the house lies";
  const bool has_street = streets_.HasType(behind);
  if (has_street && names_.HasStreet() && !names_.IsStreet(street)) {  // "Flst. 214/3 Hauptstr."
    address_.doubt = "nothing tells which is its street";
  }
  if (has_street && !names_.HasStreet()) {  // "5 Hauptstraße"
    AddName(behind, Sign::kBehindNumber);
  } else if (!behind.empty() && !AddPart(behind) && house.HasLetterApart() &&
             kernel::IsDigit(house.addition[0])) {
    address_.number = house.value;  // "Kerkstraat 13 1 wit"
  }
}

// "Hauptstr." for a "Hauptstr. 5" beside the column with the 5, but "Plein 1944" is called so.
std::string_view StreetFirstReader::WithoutOwnHouse(std::string_view street) const {
  const auto house = std::ranges::find(parts_, ColumnUse::kPremise, &ListPart::use);
  const std::string_view number = kernel::LastWord(street);
  const std::string_view name = WithoutLastWord(street);
  if (number == house->text) return name;
  const bool has_other =
      kernel::IsDigit(number[0]) && names_.IsStreet(name) && !streets_.MayBeCalled(name, number);
  if (has_other) address_.doubt = "nothing tells which number is the house's";
  return street;
}

// The first number, unless it belongs to the street: "Straße des 17. Juni 5", "Plein 1944 85".
const Number* StreetFirstReader::FindHouse(const PartNumbers& numbers, ColumnUse use) {
  const bool may_begin_street = use != ColumnUse::kPremise && names_.Last().empty();
  const Number* house = nullptr;
  for (const Number& number : numbers.All()) {
    if (number.counts != Counts::kHouse || IsDay(number, numbers)) continue;
    if (house == nullptr) {
      house = &number;
      continue;
    }
    const std::string_view before = numbers.Before(*house), behind = numbers.Behind(*house);
    const bool is_named = behind.empty() && streets_.MayBeCalled(before, house->value);
    if (is_named) {
      address_.guesses.push_back(std::string(numbers.Rest(0)) + " to number " +
                                 std::string(number.whole));
    }
    const bool begins_street = before.empty() && may_begin_street;
    const bool follows_street =  // "Heim Abendruh Zi. 12 Hauptstr. 4"
        !streets_.HasType(before) &&
        streets_.HasType(numbers.Before(number, numbers.EndOf(*house)));
    const bool has_sign =  // "An der B 7 Nr. 12"
        words_.Has(WordKind::kNumber, behind) ||
        (behind.empty() && kernel::HasLetter(number.whole.substr(0, 1)));
    if (!is_named && !begins_street && !has_sign && !follows_street) break;
    // "De Kuil 1 nr. 316"
    const bool is_other = has_sign && kernel::LastWord(before).size() > 1 &&
                          !names_.NamesBuilding(before) &&
                          !streets_.MayBeCalled(before, house->value);
    if (is_other) address_.doubt = "nothing tells which number is the house's";
    house = &number;
  }
  return house;
}

// The 17 of "Straße des 17. Juni" and the 4 of "4 Meiplein", unlike that of "Dorf 7 b. Meier".
bool StreetFirstReader::IsDay(const Number& number, const PartNumbers& numbers) const {
  const std::string_view behind = numbers.Behind(number);
  return kernel::HasLetter(behind) && number.addition.empty() &&
         (behind.starts_with('.') || streets_.GoesOn(numbers.Before(number)) ||
          (numbers.Before(number).empty() && streets_.IsOfMonth(behind)));
}

}  // namespace

void ReadStreetFirst(std::span<const ListPart> parts, const CountryWords& words,
                     const ListNames& list, ListedAddress& address) {
  StreetFirstReader(parts, words, list, address).Read();
}

}  // namespace lldbuild
