#include "engine/typing/sagora/classifier/classify.h"

#include <cstdlib>
#include <utility>

#include "engine/typing/sagora/classifier/line.h"

namespace classifier {
namespace {

constexpr size_t kMostWords = 40, kLengthOfAddOn = 4;

size_t PostcodeLength(const Tables& tables) {
  return tables.country == Country::kUsa || tables.country == Country::kFrance ? 5 : 4;
}

// The length of the first of two words that were typed as one, as in "RD1", "U2/14", "12bis",
// "Anytown12395" and "NY12395"; 0 for any other word.
size_t GluedLength(std::string_view text, const Tables& tables) {
  if (const size_t digits = text.find_first_not_of(kDigits); digits > 0) {
    return digits != text.npos && tables.suffixes.Has(KeyOf(text.substr(digits))) ? digits : 0;
  }
  const size_t letters = text.find_first_of(kDigits);
  if (letters == text.npos) return 0;
  const std::string_view number = text.substr(letters);
  const std::string key = KeyOf(text.substr(0, letters));
  const bool is_postcode = number.size() == PostcodeLength(tables) && AreDigits(number);
  if (is_postcode && (letters > 2 || tables.states.Has(key))) return letters;
  return tables.units.Has(key) || tables.rural.Has(key) || tables.boxes.Has(key) ? letters : 0;
}

// Broken lines and the quotation marks of a copied table part like commas and blanks.
std::vector<Word> WordsOf(std::string_view input, const Tables& tables) {
  constexpr std::string_view kCommas = ",;\r\n", kAll = ",;\r\n \t\"()";
  std::vector<Word> words;
  bool follows_comma = false;
  while (!input.empty() && words.size() < kMostWords) {
    const size_t length = input.find_first_of(kAll);
    std::string_view text = input.substr(0, length);
    const std::string before = words.empty() ? "" : words.back().key;
    if (text.starts_with('#') && tables.boxes.Has(before)) text.remove_prefix(1);
    // In "Unit L2" the L is a part of the unit's number.
    const size_t glued = tables.units.Has(before) ? 0 : GluedLength(text, tables);
    if (glued > 0) {
      const std::string_view first = text.substr(0, glued);
      words.push_back({first, KeyOf(first), std::exchange(follows_comma, false)});
      text.remove_prefix(glued);
    }
    if (std::string key = KeyOf(text); !key.empty()) {
      words.push_back({text, std::move(key), std::exchange(follows_comma, false)});
    }
    if (length == input.npos) break;
    follows_comma |= kCommas.find(input[length]) != kCommas.npos;
    input.remove_prefix(length + 1);
  }
  return words;
}

}  // namespace

Line::Line(const house_numbers::TypedNumbers& numbers, const Tables& tables)
    : tables_(&tables), numbers_(&numbers), words_(WordsOf(numbers.Text(), tables)) {
  DropNamesOfNumbers();
}

void Line::Read(std::vector<Cut>& cuts) {
  if (const auto name = PhraseAtEnd(tables_->names); name && name->first > 0) {
    // "Rue de France" is a street.
    if (!Is(Country::kFrance) || HasPostcodeBefore(name->first)) words_.resize(name->first);
  }
  if (const size_t end = EndBeforeRemark(); end < words_.size()) {
    Line line = *this;
    line.words_.resize(end);
    line.Read(cuts);
  }
  TakePostcode();
  if (!postcode_) TakeArrondissement();
  if (MayBeginWithPostcode()) {
    Line line = *this;
    line.TakePostcodeAt(0);
    line.ReadFromState(cuts);
  }
  if (!MayEndInUnfinishedPostcode()) return ReadFromState(cuts);
  // Behind a state or a French street it is most likely one; else it may end a street's name.
  Line begun = *this;
  begun.TakePostcodeAt(words_.size() - 1);
  const bool is_likely = Is(Country::kFrance) || begun.PhraseAtEnd(tables_->states).has_value();
  (is_likely ? begun : *this).ReadFromState(cuts);
  (is_likely ? *this : begun).ReadFromState(cuts);
}

// The "No" of "High Street No. 12" and "No.12" says nothing more, and is no part of the street.
void Line::DropNamesOfNumbers() {
  for (size_t at = 0; at < words_.size(); ++at) {
    Word& word = words_[at];
    const Number* number = NumberAt(at);
    if (number == nullptr || number->counts != Counts::kHouse) continue;
    const auto start =
        static_cast<size_t>(std::max(number->value.data() - word.text.data(), ptrdiff_t{0}));
    std::string_view name = word.text.substr(0, start);
    while (name.ends_with('.')) name.remove_suffix(1);
    if (name != "#" && !house_numbers::NamesNumber(numbers_->ReadBy(), name)) continue;
    if (start < word.text.size()) {
      word.text.remove_prefix(start);
      word.key = KeyOf(word.text);
    } else if (at + 1 < words_.size()) {
      words_[at + 1].follows_comma |= word.follows_comma;
      words_.erase(words_.begin() + static_cast<ptrdiff_t>(at));
    }
  }
}

void Line::ReadFromState(std::vector<Cut>& cuts) {
  const std::optional<Run> state = PhraseAtEnd(tables_->states);
  if (!state || !HasNameBefore(state->first)) return ReadRest(cuts);
  // "Ct" may be a court, "Washington" a town, and "Wa" at the end the beginning of either.
  const std::string& key = words_[state->first].key;
  const bool may_go_on = state->end == words_.size();
  const bool is_doubtful = key.size() > 3 || tables_->street_types.Has(key) ||
                           tables_->directions.Has(key) || state->size() > 1 || may_go_on;
  Line without = *this;
  Take(*state, kState);
  ReadRest(cuts);
  if (is_doubtful) without.ReadRest(cuts);
}

// The number that the word is of; null for other words.
const Number* Line::NumberAt(size_t at) const {
  return numbers_->At(static_cast<size_t>(words_[at].text.data() - numbers_->Text().data()));
}

const Number* Line::NumberFrom(size_t at) const {
  const Number* number = NumberAt(at);
  return number != nullptr && number->value.data() == words_[at].text.data() ? number : nullptr;
}

bool Line::IsNumberOfRoad(size_t at) const {
  const auto start = static_cast<size_t>(words_[at].text.data() - numbers_->Text().data());
  return indexes::EndsInNumberedRoad(numbers_->ReadBy(), numbers_->Text().substr(0, start));
}

// Also the 12 of "Flat 12 High Street", where there is no other. A postcode is taken by then.
bool Line::IsHouse(size_t at) const {
  const Number* number = NumberFrom(at);
  if (number == nullptr || number->counts != Counts::kUnit) {
    return number != nullptr && number->counts == Counts::kHouse;
  }
  for (size_t other = 0; other < words_.size(); ++other) {
    const Number* rival = IsFree(other) ? NumberFrom(other) : nullptr;
    if (rival != nullptr && rival->counts == Counts::kHouse) return false;
  }
  return AreDigits(number->value);
}

std::string Line::Joined(Run run, bool as_key) const {
  std::string text;
  for (size_t at = run.first; at < run.end; ++at) {
    if (at > run.first) text += ' ';
    text += as_key ? words_[at].key : words_[at].text;
  }
  return text;
}

void Line::Take(Run run, Type type, std::string text) {
  if (run.size() == 0) return;
  pieces_.push_back({type, text.empty() ? Joined(run) : std::move(text), run.first});
  for (size_t at = run.first; at < run.end; ++at) words_[at].taken = true;
}

std::vector<Run> Line::FreeRuns() const {
  std::vector<Run> runs;
  for (size_t at = 0; at < words_.size(); ++at) {
    if (!IsFree(at)) continue;
    if (runs.empty() || runs.back().end != at || !GoesOn(at)) runs.push_back({at, at});
    ++runs.back().end;
  }
  return runs;
}

std::optional<Run> Line::PhraseAtEnd(const Table& table) const {
  const std::vector<Run> runs = FreeRuns();
  if (runs.empty()) return {};
  for (size_t size = std::min(runs.back().size(), Table::kMostWords); size > 0; --size) {
    const Run phrase{runs.back().end - size, runs.back().end};
    if (table.Has(Joined(phrase, true))) return phrase;
  }
  return {};
}

bool Line::HasNameBefore(size_t end) const {
  return std::ranges::any_of(Words({0, end}),
                             [](const Word& word) { return !IsUnitNumber(word.key); });
}

bool Line::HasPostcodeShape(size_t at) const {
  const std::string_view key = words_[at].key;
  const size_t length = PostcodeLength(*tables_);
  if (key.size() < length || !AreDigits(key.substr(0, length))) return false;
  // Of ZIP+4 any part may be typed so far, with or without the dash.
  std::string_view add_on = key.substr(length);
  if (!Is(Country::kUsa)) return add_on.empty();
  if (add_on.starts_with('-')) add_on.remove_prefix(1);
  return add_on.empty() || (add_on.size() <= kLengthOfAddOn && AreDigits(add_on));
}

// "12395 104 Main St" or "12395 Anytown, 104 Main St", though houses have such numbers too.
bool Line::MayBeginWithPostcode() const {
  if (postcode_ || words_.size() <= 2 || !HasPostcodeShape(0)) return false;
  size_t part = 1;
  while (GoesOn(part)) ++part;
  const bool has_street_behind =
      part + 1 < words_.size() && IsHouse(part) && LooksLikeStreet({part + 1, words_.size()});
  // "2998 unit 2 14 High Street"
  constexpr size_t kBehindUnit = 3;
  const bool has_unit_behind =
      words_.size() > kBehindUnit + 1 && IsIn(tables_->units, 1) && IsHouse(kBehindUnit);
  return IsHouse(1) || has_unit_behind || has_street_behind;
}

// The addresses must stay in the list while the postcode behind them is being typed.
bool Line::MayEndInUnfinishedPostcode() const {
  const size_t last = words_.size() - 1;
  if (postcode_ || !IsFree(last)) return false;
  const std::string& key = words_[last].key;
  if (!AreDigits(key) || key.size() >= PostcodeLength(*tables_)) return false;
  if (std::ranges::none_of(Words({0, last}), &Word::HasDigit)) return false;
  const bool is_numbered = IsIn(tables_->units, last - 1) || IsIn(tables_->rural, last - 1) ||
                           IsNumberOfRoad(last) || words_[last - 1].key == "#";
  return !is_numbered && !IsNumberOfSomething(last) && HasNameBefore(last);
}

// There stands the town, unless the postcode begins the line: "96100 Villexemple, 12 Rue ...".
bool Line::IsBehindFrenchPostcode(Run run) const {
  return Is(Country::kFrance) && postcode_.value_or(0) > 0 && run.first > *postcode_;
}

bool Line::HasPostcodeBefore(size_t end) const {
  while (end > 0 && !HasPostcodeShape(end - 1)) --end;
  return end > 0;
}

// What a comma parts from the postcode of a whole address is a remark: ", rear door".
size_t Line::EndBeforeRemark() const {
  for (size_t at = 2; at + 1 < words_.size() && !Is(Country::kFrance); ++at) {
    if (words_[at + 1].follows_comma && HasPostcodeShape(at) && !IsNumberOfSomething(at) &&
        !IsStreetAhead(at + 1) && HasNameBefore(at) &&
        std::ranges::any_of(Words({0, at}), &Word::HasDigit) &&
        std::ranges::none_of(Words({at + 1, words_.size()}), &Word::HasDigit)) {
      return at + 1;
    }
  }
  return words_.size();
}

// The number of "PO Box 2001" or "Unit 1204" is none.
bool Line::IsNumberOfSomething(size_t at) const {
  if (at == 0 || words_[at].follows_comma) return false;
  const std::string& before = words_[at - 1].key;
  if (before == "BAG" || tables_->boxes.Has(before)) return !tables_->states.Has(before);
  return tables_->units.Has(before) && !tables_->states.Has(before);
}

const Line::DividedTown* Line::DividedTownAt(size_t at) const {
  static constexpr DividedTown kTowns[] = {
      {"PARIS", 75000, 20}, {"LYON", 69000, 9}, {"MARSEILLE", 13000, 16}};
  const auto town = std::ranges::find(kTowns, words_[at].key, &DividedTown::name);
  return town != std::end(kTowns) ? town : nullptr;
}

// "Paris 19" and "Lyon 3e" name a part of the town that has a postcode of its own. "Rue de Paris
// 19" is a house.
void Line::TakeArrondissement() {
  const size_t last = words_.size() - 1;
  if (!Is(Country::kFrance) || words_.size() < 3 || !GoesOn(last)) return;
  if (IsIn(tables_->links, last - 2)) return;
  const std::string& key = words_[last].key;
  const size_t digits = std::min(key.find_first_not_of(kDigits), key.size());
  const int number = std::atoi(key.substr(0, std::min(digits, PostcodeLength(*tables_))).c_str());
  const bool is_ordinal =
      tables_->habits->words.Has(settings::WordKind::kOrdinalEnding, key.substr(digits));
  if (number == 0 || (digits < key.size() && !is_ordinal)) return;
  const DividedTown* town = DividedTownAt(last - 1);
  if (town == nullptr || number > town->parts) return;
  Take({last, last + 1}, kPostcode, std::to_string(town->postcode + number));
}

void Line::TakePostcode() {
  for (size_t at = words_.size(); at-- > 0;) {
    const bool is_last = at + 1 == words_.size();
    if (Is(Country::kUsa) && !is_last) return;
    if (!HasPostcodeShape(at) || IsNumberOfSomething(at)) continue;
    // Before all names it is a house number.
    if (!is_last && !Is(Country::kFrance) && !HasNameBefore(at)) continue;
    if (!is_last && IsStreetAhead(at + 1)) continue;
    return TakePostcodeAt(at);
  }
}

// Without the +4 of a ZIP Code.
void Line::TakePostcodeAt(size_t at) {
  postcode_ = at;
  Take({at, at + 1}, kPostcode, words_[at].key.substr(0, 5));
}

bool Line::IsStreetAhead(size_t at) const {
  if (Is(Country::kFrance)) return at == 1 && IsIn(tables_->street_types, at);
  while (GoesOn(++at)) {
    if (IsIn(tables_->street_types, at)) return true;
  }
  return false;
}

std::vector<Cut> Classify(std::string_view input, std::string_view data_set) {
  std::vector<Cut> cuts;
  const std::shared_ptr<const Tables> tables = TablesOf(data_set);
  if (tables == nullptr) return cuts;
  const house_numbers::Habits& habits = *tables->habits;
  const std::string line = house_numbers::WithPlainPostcode(habits, input);
  const house_numbers::TypedNumbers numbers(habits, line);
  Line(numbers, *tables).Read(cuts);
  // "B/5 Arbor Glen" may be number 5B as well as its Flat B, and the 4 of "Corner Shop 4 High
  // Street" the house's.
  for (const std::string& other :
       {house_numbers::WithLetterAtHouse(numbers), house_numbers::WithNameBeforeHouse(numbers)}) {
    if (!other.empty()) Line({habits, other}, *tables).Read(cuts);
  }
  return cuts;
}

Type PrincipalType(const Cut& cut) {
  for (const Piece& piece : cut) {
    if (piece.type != kStreet) return piece.type;
  }
  return kStreet;
}

}  // namespace classifier
