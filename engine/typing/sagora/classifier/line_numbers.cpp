// Which boxes, units and houses a line names.
#include "engine/typing/sagora/classifier/line.h"

namespace classifier {

// Takes each phrase of the table that has such a number behind it, in the table's spelling.
template <typename Test>
void Line::TakeNumbered(const Table& table, Type type, Test is_number) {
  for (const Run run : FreeRuns()) {
    for (size_t at = run.first; at < run.end; ++at) {
      for (size_t end = std::min(at + Table::kMostWords, run.end - 1); end > at; --end) {
        const std::string* spelling = table.Find(Joined({at, end}, true));
        if (spelling == nullptr || !IsFree(at) || !is_number(end)) continue;
        Take({at, end + 1}, type, *spelling + ' ' + std::string(words_[end].text));
        break;
      }
    }
  }
}

void Line::TakeBoxes() {
  auto has_digits = [this](size_t at) { return words_[at].key.find_first_of(kDigits) == 0; };
  // In New Zealand "Mill Rd 12" is a street and a number, "Mill Road RD 12" a rural round.
  auto is_round = [&](size_t at) {
    if (!Is(Country::kNewZealand)) return has_digits(at);
    return AreDigits(words_[at].key) && words_[at].key.size() <= 2;
  };
  TakeNumbered(tables_->rural, kRuralDelivery, is_round);
  if (Is(Country::kUsa) && HasTaken(kRuralDelivery)) TakeNumbered("Box", kBox, has_digits);
  TakeNumbered(tables_->boxes, kPoBox, has_digits);
}

// "Ste 5", "2nd Floor", "appartement 7" and "2e étage", with the word in its usual spelling where
// the country has one.
void Line::TakeUnit(const Number& number) {
  auto first_from = [this](const char* place) {
    return static_cast<size_t>(
        std::ranges::count_if(words_, [&](const Word& word) { return word.text.data() < place; }));
  };
  const Run run{first_from(number.whole.data()),
                first_from(std::max(number.value.end(), number.word.end()))};
  const std::string key = KeyOf(number.word);
  // "Rue de la Porte 3" has a house 3, and the Lot of an Australian address is its house.
  const bool is_house = (key.empty() && Is(Country::kFrance)) || key == "LOT" ||
                        (run.first > 0 && IsIn(tables_->links, run.first - 1));
  if (is_house || std::ranges::any_of(Words(run), &Word::taken)) return;

  const std::string_view value = house_numbers::UsualName(numbers_->ReadBy(), number.value);
  const std::string* word = tables_->units.Find(key);
  const bool is_named_floor = !AreDigits(value) && number.word.data() > number.value.data();
  std::string text;
  if (word != nullptr && !is_named_floor) text = *word + ' ' + std::string(value);
  if (number.word == "#") text = value;
  Take(run, kSubPremise, std::move(text));
}

void Line::TakeUnits() {
  for (size_t at = 0; !Is(Country::kFrance) && at < words_.size(); ++at) {
    const size_t slash = words_[at].text.find('/');
    const bool is_two = slash != std::string_view::npos && IsFree(at) && NumberFrom(at) != nullptr;
    if (is_two) SplitAtSlash(at, slash);
  }
  for (const Number& number : numbers_->All()) {
    if (number.counts == Counts::kUnit || number.counts == Counts::kFloor) TakeUnit(number);
  }
  // "Unit B603", and words that nobody else takes for a unit's. "Sample House 12 High Street" names
  // no house 12: a unit has a house number besides.
  auto is_unit = [this](size_t at) {
    if (!IsUnitNumber(words_[at].key)) return false;
    const bool may_end_name = at > 1 && IsFree(at - 2) && !words_[at - 1].follows_comma;
    const bool is_building = may_end_name && !IsIn(tables_->street_types, at - 2) &&
                             !house_numbers::NamesUnit(numbers_->ReadBy(), words_[at - 1].text);
    if (is_building) return false;
    for (size_t other = 0; other < words_.size(); ++other) {
      if (other != at && IsFree(other) && IsHouse(other)) return true;
    }
    return !may_end_name;
  };
  TakeNumbered(tables_->units, kSubPremise, is_unit);
}

// "2/14" and "Unit 2/14" are unit 2 of house 14.
void Line::SplitAtSlash(size_t at, size_t slash) {
  const std::string_view unit = words_[at].text.substr(0, slash);
  const std::string_view house = words_[at].text.substr(slash + 1);
  const Number* number = numbers_->At(static_cast<size_t>(house.data() - numbers_->Text().data()));
  if (number == nullptr || number->counts != Counts::kHouse) return;
  const bool has_word = at > 0 && IsFree(at - 1) && IsIn(tables_->units, at - 1);
  const std::string word = has_word ? *tables_->units.Find(words_[at - 1].key) + ' ' : "";
  Take({at - has_word, at + 1}, kSubPremise, word + std::string(unit));
  TakeHouse(at, *number, std::string(house));
  premise_ = at;
}

// With all that belongs to it: "12 a" and "5 to 7".
void Line::TakeHouse(size_t at, const Number& number, std::string text) {
  size_t end = at + 1;
  while (GoesOn(end) && NumberAt(end) == &number) ++end;
  if (house_numbers::IsAddition(numbers_->ReadBy(), number.addition)) {
    text.assign(number.value).append(number.addition);
  } else if (number.MayBeRange()) {
    text.assign(number.value).append("-").append(number.last);
  }
  Take({at, end}, kPremise, std::move(text));
}

// The last number in front of a street, or else the first: in "2, 16 High Street" the 2 is a
// unit's. Those of "Route 66" and "Rue du 8 Mai" are part of the name.
Line::HouseAndFirst Line::FindPremise() const {
  std::optional<size_t> first, beside_street;
  for (const Run run : FreeRuns()) {
    if (IsBehindFrenchPostcode(run)) break;
    std::optional<size_t> street;
    for (size_t at = run.first; at < run.end; ++at) {
      if (IsHouse(at) && (!street || IsNumberBehindFrenchStreet(*street, at))) {
        if (!first) first = at;
        if (at + 1 < run.end && LooksLikeStreet({at + 1, run.end})) beside_street = at;
      }
      if (Is(Country::kFrance) && !street && IsIn(tables_->street_types, at)) street = at;
    }
  }
  return {beside_street && !HasPostcodeShape(*first) ? beside_street : first, first};
}

// "Rue Exemple 12", but neither "Rue du 8 Mai 1945" nor "Allée 5".
bool Line::IsNumberBehindFrenchStreet(size_t street, size_t at) const {
  constexpr size_t kLongestNumber = 3;
  if (GoesOn(at + 1) && IsIn(tables_->street_types, at + 1)) return true;
  return at > street + 1 && !IsIn(tables_->links, at - 1) &&
         words_[at].key.size() <= kLongestNumber;
}

void Line::TakePremise() {
  if (premise_) return;
  const auto [house, first] = FindPremise();
  if (!house) return;
  premise_ = house;
  // The 2 of "2, 16 High Street" and "2 Sample House, 16 High Street"
  if (first < house && !HasTaken(kSubPremise)) Take({*first, *first + 1}, kSubPremise);
  const size_t at = *house;
  if (Is(Country::kAustralia) && at > 0 && IsFree(at - 1) && words_[at - 1].key == "LOT") {
    return Take({at - 1, at + 1}, kPremise);
  }
  Is(Country::kFrance) ? TakeFrenchHouse(at) : TakeHouse(at, *NumberAt(at));
}

// The French data keep the "B" of 12B apart, like the "bis" of 12 bis.
void Line::TakeFrenchHouse(size_t at) {
  const std::string& key = words_[at].key;
  const size_t digits = IsOneLetter(key.substr(key.size() - 1)) ? key.size() - 1 : key.size();
  Take({at, at + 1}, kPremise, key.substr(0, digits));
  if (digits < key.size()) return Take({at, at + 1}, kPremiseSuffix, key.substr(digits));
  const bool letter_follows = GoesOn(at + 1) && IsOneLetter(words_[at + 1].key) &&
                              (!IsIn(tables_->street_types, at + 1) ||
                               (GoesOn(at + 2) && IsIn(tables_->street_types, at + 2)));
  if (letter_follows || (GoesOn(at + 1) && IsIn(tables_->suffixes, at + 1))) {
    Take({at + 1, at + 2}, kPremiseSuffix);
  }
}

// Americans leave out the "Apt" of "200 Main St 5". The 5 of "200 Old Highway 5" is no unit.
std::optional<size_t> Line::FindBareUnit() const {
  if (!Is(Country::kUsa) || !premise_ || HasTaken(kSubPremise)) return {};
  const std::vector<Run> runs = FreeRuns();
  const std::optional<size_t> street = FindStreet(runs);
  if (!street) return {};
  for (const size_t end : EndsByType(runs[*street])) {
    if (IsFree(end) && IsHouse(end)) return end;
  }
  return {};
}

}  // namespace classifier
