#include "engine/auxiliary/dictionary/rematch.h"

#include <algorithm>
#include <bit>
#include <tuple>
#include <utility>

#include "engine/auxiliary/dictionary/term_score.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/scan_hit.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using namespace datafiles;
using house_numbers::Number;

constexpr size_t kMostPieces = 16;
constexpr unsigned kForPartOfName = 20, kForOtherSpelling = 10, kForWrongOrder = 40;
// A number behind a street may also be a whole postcode: "Main St 12395". That of "12395 Main St"
// is the house's.
constexpr DDFElementCode kHouses[] = {{kPremise}, {kPoBox}, {kPostcode}};

// The type in front of a number may have been matched by the dictionary already.
unsigned BKGWordScore(const LL2MatchItem& item, std::string_view word, bool type_is_known) {
  const uint32_t flaws = kMatchNumberOnly | kMatchSuffix | (type_is_known ? 0 : kMatchPart);
  unsigned score = kFullScore;
  if ((item.flags & flaws) != 0) score -= kForPartOfName;
  if ((item.flags & (kMatchNumber | kMatchSuffix)) != 0 && word.find_first_of("-/") == word.npos) {
    score -= kForOtherSpelling;
  }
  if ((item.flags & kMatchInexact) != 0) score -= kForOtherSpelling;
  return score;
}

// The text of the element that fits, or what a run has around its members: "Unit" of Unit 1 to 6.
std::string_view TextOf(const LL2Data& data, const LL2MatchItem& item) {
  const std::string_view text = ElementName(data, {item.object, item.level, item.tag});
  const LL2Range* run = text.empty() ? LL2GetRangeOfData(data) : nullptr;
  const bool has_words = run != nullptr && !run->empty() && !run->items.front().ptTag.empty();
  return has_words ? run->items.front().ptTag.front().sTagData : text;
}

}  // namespace

bool HasHouseNumber(const LL2Data& data) {
  constexpr DDFElementCode kHouse = {kPremise, 0, 0};
  const LL2Range* run = LL2GetRangeOfData(data);
  return LL2HasTag(data, kHouse) ||
         (run != nullptr && std::ranges::any_of(run->items, [&](const LL2RangeItem& item) {
            return ElementOf(item) == kHouse;
          }));
}

bool Leftovers::Piece::IsOfOwnElement() const {
  return match->TookPart() && !leads_name &&
         (match->object == kPoBox || (match->object == kPremise && match->level > 0));
}

bool Leftovers::Piece::IsOfPlace() const {
  return match->TookPart() &&
         (match->object == kPlace || match->object == kPostcode || match->object == kCountry);
}

bool Leftovers::Piece::IsHouseNumber() const {
  const bool is_of_street = is_passed_over && !numbers.empty() &&
                            numbers.front().counts == house_numbers::Counts::kNothing;
  return match->TookPart() && !IsOfPlace() && !is_of_street &&
         std::ranges::any_of(text, kernel::IsDigit);
}

bool Leftovers::Piece::IsLetterOfHouse() const {
  return is_passed_over && match->object == kStreet && text.size() == 1 &&
         kernel::IsAnyLetter(text.front());
}

bool Leftovers::Piece::HasPartOf(const Number& number, uint32_t covered) const {
  for (size_t word = 0; word < words.size(); ++word) {
    if (NumberOf(word) == &number && (covered >> word & 1) != 0) return true;
  }
  return false;
}

// The "unit" of "unit 1b" where the data have but 1B.
bool Leftovers::Piece::IsWordOfFoundUnit(size_t word, uint32_t covered) const {
  const Number* number = NumberOf(word);
  return number != nullptr && number->word.data() == words[word].data() &&
         HasPartOf(*number, covered);
}

// Of a word without digits at most the l of "l'Église" may be left: "Saint-Modèle" is no "Modèle".
uint32_t Leftovers::Piece::WordsOf(const LL2MatchItem& item) const {
  constexpr ptrdiff_t kMostLettersLeft = 1;
  const std::string_view matched = text.substr(item.start, item.length);
  uint32_t bits = 0;
  for (size_t i = 0; i < words.size(); ++i) {
    const char *start = std::max(words[i].data(), matched.data()),
               *end = std::min(words[i].data() + words[i].size(), matched.data() + matched.size());
    if (start >= end) continue;
    const bool is_name = std::ranges::none_of(words[i], kernel::IsDigit);
    const ptrdiff_t left = std::ranges::count_if(words[i], kernel::IsAnyLetter) -
                           std::count_if(start, end, kernel::IsAnyLetter);
    if (!is_name || left <= kMostLettersLeft) bits |= 1u << i;
  }
  return bits;
}

// The dictionary knows no "bis", so that it sets but the 13 of "13 bis rue Haute" aside.
std::string_view Leftovers::SetAside(size_t term, const BKSTermMatch& match) const {
  const std::span<const Number> numbers = NumbersOf(term).All();
  const auto number = std::ranges::find(numbers, match.non_indexed_word, &Number::value);
  const bool has_word = number != numbers.end() && number->addition.size() > 1 &&
                        house_numbers::IsAddition(number->addition);
  return has_word ? number->whole : match.non_indexed_word;
}

// Which of the numbers in several terms is the house's: the one beside the street, found or not, or
// else the last of those that stand alone. "2, 15 Old High Street" names number 15, whatever house
// 2 there is, and "Hauptstr. 15, 2" too.
void Leftovers::FindHouse() {
  enum Place { kNowhere, kAlone, kBesideName, kBesideStreet };
  const bool follows_street = task_.instance.habits->number_follows_street;
  auto is_bare_street = [&](size_t term) {
    return term < matches_.size() && matches_[term].object == kStreet &&
           matches_[term].non_indexed_word.empty();
  };
  house_ = nullptr;
  Place best = kNowhere;
  bool has_building = false;
  for (size_t term = 0; term < matches_.size(); ++term) {
    const house_numbers::TypedNumbers& numbers = NumbersOf(term);
    const BKSTermMatch& match = matches_[term];
    // The 35 of "Contoh Avenue 3 35".
    const auto aside = std::ranges::find(numbers.All(), match.non_indexed_word, &Number::whole);
    const Number* house = aside != numbers.All().end() ? &*aside : numbers.House();
    has_building |=
        (match.object == kPremise || match.object == kOrganisation) && !numbers.AreAll();
    if (house == nullptr || house->counts != house_numbers::Counts::kHouse) continue;
    const bool leads = house->whole.data() == numbers.Text().data();
    Place place = kNowhere;
    // Of "Am Mühlbach 9 Hinterhaus" the 9 may have been cut from its street.
    const bool is_at_street = (follows_street ? leads : numbers.Text().ends_with(house->whole)) &&
                              is_bare_street(follows_street ? term - 1 : term + 1);
    if (is_at_street) {
      place = kBesideStreet;
    } else if (numbers.AreAll()) {
      place = kAlone;
    } else if (match.object == kStreet && !match.non_indexed_word.empty()) {
      place = kBesideStreet;
    } else if (!match.TookPart() && leads != follows_street) {
      place = kBesideName;
    }
    const bool is_better = place > best || (place == best && !follows_street);
    if (place == kNowhere || !is_better || task_.HasFormOfPostcode(task_.terms[term])) continue;
    // "r Notre Dame 08310" has no house 08310.
    if (!leads && task_.HasFormOfPostcode({std::string(house->whole)})) continue;
    house_ = house;
    best = place;
  }
  bool has_street = false;
  is_street_found_ = has_postcode_ = false;
  for (size_t term = 0; term < matches_.size(); ++term) {
    has_street |= matches_[term].object == kStreet;
    is_street_found_ |= matches_[term].object == kStreet && matches_[term].differences == 0;
    has_postcode_ |= matches_[term].object == kPostcode && task_.IsClearPostcode(task_.terms[term]);
  }
  is_street_unknown_ = best == kBesideName && !has_street && !has_postcode_;
  // "7 Eleven, Unit 2, Long Drive" names no house 7.
  may_lack_number_ = has_building || (best == kBesideName && has_street);
}

void Leftovers::Take(std::span<const BKSTermMatch> matches) {
  matches_ = matches;
  pieces_.clear();
  parted_.clear();
  // Most searches find nothing, and never get here.
  typed_.reserve(task_.terms.size());
  for (size_t term = typed_.size(); term < task_.terms.size(); ++term) {
    typed_.emplace_back(*task_.instance.habits, task_.terms[term].text);
  }
  FindHouse();
  for (uint16_t term = 0; term < matches.size() && pieces_.size() < kMostPieces; ++term) {
    const BKSTermMatch& match = matches[term];
    if (match.state == BKSTermMatch::State::kMatched) continue;
    AddPiece(term, match.TookPart() ? SetAside(term, match) : task_.terms[term].text, match);
  }
  SortPieces();
}

void Leftovers::TakePassedOver(uint16_t term, std::string_view words, const BKSTermMatch& match) {
  auto is_known = [&](const Piece& piece) { return piece.text.data() == words.data(); };
  const bool says_nothing = !kernel::HasAlnum(words);  // a piece would have no words
  if (says_nothing || pieces_.size() == kMostPieces || std::ranges::any_of(pieces_, is_known)) {
    return;
  }
  const bool is_whole_term = words.size() == task_.terms[term].text.size();
  if (is_whole_term) std::erase_if(pieces_, [&](const Piece& piece) { return piece.term == term; });
  AddPiece(term, words, match);
  pieces_.back().is_passed_over = true;
  SortPieces();
}

void Leftovers::AddPiece(uint16_t term, std::string_view text, const BKSTermMatch& match) {
  Piece piece{term, text, &match};
  for (size_t start = 0; start < piece.text.size() && piece.words.size() < kMostWords;) {
    const std::string_view word =
        piece.text.substr(start, kernel::WordEnd(piece.text, start) - start);
    if (kernel::HasAlnum(word)) piece.words.push_back(word);
    start += word.size() + 1;
  }
  if (piece.words.empty()) return;
  piece.names_street =
      !match.TookPart() && (task_.IsRoute(task_.terms[term]) ||
                            (is_street_unknown_ && house_ == NumbersOf(term).House()));
  piece.leads_name = match.TookPart() && NumbersOf(term).House() != nullptr &&
                     task_.terms[term].text.starts_with(piece.text);
  piece.names_box =
      !match.TookPart() &&
      std::ranges::any_of(task_.instance.box_types, [&](const std::string& type) {
        return !type.empty() && kernel::FindNoCase(piece.text, type + " ") != piece.text.npos;
      });
  ReadNumbers(piece);
  pieces_.push_back(std::move(piece));
}

void Leftovers::SortPieces() {
  std::ranges::sort(pieces_, {}, [](const Piece& piece) {
    return std::tuple(!piece.names_street, !piece.IsOfOwnElement(), !piece.IsHouseNumber(),
                      !piece.match->TookPart(), piece.term);
  });
}

// The dictionary sets the 2 of "Flat 2" aside; what it counts shows only in the whole term.
void Leftovers::ReadNumbers(Piece& piece) const {
  const std::span<const Number> whole = NumbersOf(piece.term).All();
  if (piece.match->TookPart()) {
    const house_numbers::TypedNumbers own(*task_.instance.habits, piece.text);
    piece.numbers.assign(own.All().begin(), own.All().end());
    auto next = whole.begin();  // "Hauptstr. 2/2a" has two that begin alike
    for (Number& number : piece.numbers) {
      auto same = std::find_if(next, whole.end(),
                               [&](const Number& other) { return other.value == number.value; });
      if (same == whole.end()) {
        same = std::find_if(next, whole.end(), [&](const Number& other) {
          return other.value.starts_with(number.value);
        });
      }
      if (same != whole.end()) {
        number.counts = same->counts;
        next = same + 1;
      }
      // The 7e of "7e rue des Pins" is no ordinal, as the street has its name without it.
      const std::string_view ending = number.whole.substr(number.value.size());
      const bool is_house = !piece.is_passed_over && piece.match->object == kStreet &&
                            number.counts == house_numbers::Counts::kNothing &&
                            house_numbers::IsAddition(ending);
      if (is_house) {
        number.counts = house_numbers::Counts::kHouse;
        number.addition = ending;
      }
      // The data may have words for units that nobody else knows: "Shed 10".
      const bool is_unit = piece.IsOfOwnElement() && number.counts == house_numbers::Counts::kHouse;
      if (is_unit) number.counts = house_numbers::Counts::kUnit;
    }
  } else {
    piece.numbers.assign(whole.begin(), whole.end());
    // The lone 2 of "2, 14 High Street" is a unit's.
    const Number* house = NumbersOf(piece.term).House();
    const bool is_unit = house != nullptr && house != house_ && NumbersOf(piece.term).AreAll();
    if (is_unit) piece.numbers[house - whole.data()].counts = house_numbers::Counts::kUnit;
  }
  for (size_t i = 0; i < piece.words.size(); ++i) {
    const std::string_view word = piece.words[i];
    const auto number = std::ranges::find_if(piece.numbers, [&](const Number& each) {
      return word.data() < each.whole.data() + each.whole.size() &&
             each.whole.data() < word.data() + word.size();
    });
    piece.number_of_word[i] = number != piece.numbers.end()
                                  ? static_cast<uint8_t>(number - piece.numbers.begin())
                                  : kNoNumber;
  }
}

// Whether a number that has a letter at it stands beside another one: "6/129a".
bool Leftovers::Piece::HasLetterBesideNumber() const {
  return numbers.size() > 1 && std::ranges::any_of(numbers, [](const Number& number) {
           return number.addition.size() == 1 &&
                  number.addition.data() == number.value.data() + number.value.size();
         });
}

bool Leftovers::PartNumbers(Parts parts) {
  const bool keeps_letters = parts == Parts::kNumbers;
  if (keeps_letters && std::ranges::none_of(pieces_, &Piece::HasLetterBesideNumber)) return false;
  for (Piece& piece : pieces_) {
    // "HC 1" without its word would be RR 1.
    if (piece.IsOfPlace() || task_.IsRoute(task_.terms[piece.term])) continue;
    std::string& text = parted_.emplace_back();
    std::vector<size_t> ends;
    NumberOfWord numbers;
    auto add = [&](std::string_view word, uint8_t number) {
      if (ends.size() == kMostWords) return;
      (text += text.empty() ? "" : " ") += word;
      numbers[ends.size()] = number;
      ends.push_back(text.size());
    };
    uint8_t done = 0;  // numbers
    for (size_t i = 0; i < piece.words.size(); ++i) {
      if (piece.number_of_word[i] == kNoNumber) add(piece.words[i], kNoNumber);
      const char* end = piece.words[i].data() + piece.words[i].size();
      for (; done < piece.numbers.size() && piece.numbers[done].whole.data() < end; ++done) {
        const Number& number = piece.numbers[done];
        if (keeps_letters && number.addition.size() == 1) {
          add(std::string(number.value).append(number.addition), done);
          continue;
        }
        house_numbers::ForEachRun(number, [&](std::string_view run) { add(run, done); });
      }
    }
    if (text == piece.text || piece.numbers.empty()) {
      parted_.pop_back();
      continue;
    }
    piece.words.clear();
    for (size_t i = 0, start = 0; i < ends.size(); start = ends[i++] + 1) {
      piece.words.push_back(std::string_view(text).substr(start, ends[i] - start));
    }
    piece.text = text;
    piece.number_of_word = numbers;
    piece.is_parted = true;
  }
  return !parted_.empty();
}

std::vector<std::string_view> Leftovers::Words() const {
  std::vector<std::string_view> words;
  for (const Piece& piece : pieces_) {
    for (const std::string_view word : piece.words) {
      if (words.size() < kMostWords && std::ranges::count(words, word) == 0) words.push_back(word);
    }
  }
  return words;
}

std::string Leftovers::Text() const {
  std::string text;
  for (const Piece& piece : pieces_) (text += piece.text) += ' ';
  return text;
}

// The items of a piece, the best first: the longest, the most exact, and for a street's number the
// house before the flat.
std::span<LL2MatchItem> Leftovers::FindItems(const Piece& piece, const LL2Data& data) {
  constexpr DDFElementCode kPostcodes[] = {{kPostcode}}, kStreetNames[] = {{kStreet}};
  constexpr DDFElementCode kNumbers[] = {{kPremise, 0, 0}}, kBoxes[] = {{kPoBox}};
  const DDFElementCode own[] = {{piece.match->object, piece.match->level}};
  MatchOptions options{.po_box_types = task_.instance.box_types,
                       .abbreviations = task_.instance.abbreviations.All(),
                       .whole_words = true};
  const bool is_of_postcode = piece.match->TookPart() && piece.match->object == kPostcode &&
                              kernel::IsDigit(piece.text.front());
  if (is_of_postcode || task_.IsClearPostcode(task_.terms[piece.term])) {
    options.elements = kPostcodes;  // the 2 of "AB1 2CD" is no house
  } else if (task_.IsRoute(task_.terms[piece.term])) {
    options.elements = kStreetNames;  // nor that of "RR 2"
  } else if (piece.names_box) {
    options.elements = kBoxes;
  } else if (piece.IsOfOwnElement()) {
    options.elements = own;
  } else if (piece.IsLetterOfHouse()) {
    options.elements = kNumbers;
  } else if (piece.IsHouseNumber()) {
    const bool ends_term = task_.terms[piece.term].text.ends_with(piece.text);
    options.elements = std::span(kHouses).first(ends_term ? 3 : 2);
  }
  size_t count = 0;
  LL2MatchDataWithOptions(data, piece.text, found_, &count, options);
  const std::span items = std::span(found_).first(count);
  std::ranges::sort(items, {}, [&](const LL2MatchItem& item) {
    return std::tuple(-std::popcount(piece.WordsOf(item)), item.flags & (kMatchPart | kMatchSuffix),
                      item.object, item.level, item.tag, item.start);
  });
  return items;
}

// An element answers for one stretch of the line, and runs in parallel for the same member.
bool Leftovers::IsTaken(const LL2MatchItem& item) const {
  return std::ranges::any_of(taken_, [&](const LL2MatchItem& other) {
    const bool is_same = std::tie(other.object, other.level, other.tag) ==
                         std::tie(item.object, item.level, item.tag);
    const bool is_other_member =
        other.member != kNoMember && item.member != kNoMember && other.member != item.member;
    return other.position == item.position && (is_same || is_other_member);
  });
}

// The ab of "Hauptstr. 2 ab", if there is a house 2ab. Returns its bit among the words, or 0.
uint32_t Leftovers::AdditionIn(const Piece& piece, const LL2Data& data) const {
  const std::optional<Number> house = house_numbers::HouseWithWordBehind(NumbersOf(piece.term));
  if (!house) return 0;
  const auto word = std::ranges::find(piece.words, house->addition);
  const bool is_there = word != piece.words.end() &&
                        house_numbers::CompareHouse(*task_.instance.habits, *house, data) ==
                            house_numbers::Fit::kWhole;
  return is_there ? 1u << (word - piece.words.begin()) : 0;
}

// "flat 2 high street" may have been cut into "flat" and "2 high street".
bool Leftovers::FollowsUnitWord(size_t term, const Number& number) const {
  const std::span<const uint16_t> items = task_.items_of_terms;
  if (term == 0 || items.empty() || items[term] != items[term - 1]) return false;
  const std::string_view before = task_.terms[term - 1].text;
  return task_.terms[term].text.starts_with(number.value) &&
         house_numbers::NamesUnit(before.substr(kernel::WordStart(before, before.size())));
}

// "2 rose house high street" may have been cut into "2", "rose house" and "high street".
bool Leftovers::PrecedesBuilding(size_t term) const {
  return term + 1 < matches_.size() && matches_[term + 1].TookPart() &&
         matches_[term + 1].object == kPremise;
}

// Whether the line names a house, and the record has another one. Unit 2 of a retail park, which
// has no houses, may be that of "Unit 2, 5 Long Drive", but not that of "Flat 2, 99 Hihg Street".
bool Leftovers::IsInAnotherHouse(const LL2Data& data) const {
  const LL2Object* premise = data.FindObject(kPremise);
  const bool stands_in_street =
      is_street_found_ && premise != nullptr && premise->FindLevel(0) == nullptr;
  const bool may_lack_number = may_lack_number_ || stands_in_street;
  return house_ != nullptr && (!may_lack_number || HasHouseNumber(data)) &&
         house_numbers::CompareHouse(*task_.instance.habits, *house_, data) ==
             house_numbers::Fit::kNone;
}

bool Leftovers::NamesOtherUnit(std::string_view letter) const {
  return std::ranges::any_of(typed_, [&](const house_numbers::TypedNumbers& numbers) {
    return std::ranges::any_of(numbers.All(), [&](const Number& number) {
      using enum house_numbers::Counts;
      const bool is_unit = number.counts != kHouse && number.counts != kNothing;
      return is_unit && !kernel::EqualFold(number.value, letter);
    });
  });
}

// Whether the element may be what a word of a number names. Where a house has a number of its own,
// the number before the street is no flat's; nor is the 12 of "12 bis" another house's, or "Level
// 5" the Unit 5.
bool Leftovers::MayBeMeant(const Piece& piece, size_t word, const LL2MatchItem& item,
                           const LL2Data& data) const {
  using house_numbers::Counts;
  using house_numbers::Fit;
  const Number* number = piece.NumberOf(word);
  const bool says_nothing = number == nullptr || number->counts == Counts::kNothing;
  // The Hinterhaus of number 7 is not that of number 9.
  const bool is_unit = item.object == kPremise && item.level > 0;
  if (says_nothing) return !is_unit || !HasHouseNumber(data) || !IsInAnotherHouse(data);
  // The 3 of "Flat 3" is neither in the postcode AB1 3EF nor a number that the data only note.
  const bool is_noted = item.object != kOrganisation && item.object != kStreet &&
                        item.object != kPoBox && item.object != kPremise;
  if (number->counts == Counts::kUnit && is_noted) return false;
  if (item.object != kPremise) return true;
  // The 4 of "Dublin 4" is no house, but that of "4 Knocksample" is, where there are no streets. In
  // Florida "Fl 3" is a floor.
  const bool is_of_place =
      piece.match->TookPart() && piece.match->object == kPlace && number->counts == Counts::kHouse;
  if (is_of_place && data.FindObject(kStreet) != nullptr) return false;
  // "3/15" is no unit 3 of another house, and the right door of floor 3 none of floor 1.
  const char* word_end = piece.words[word].data() + piece.words[word].size();
  const bool are_two =
      !piece.is_parted && number != &piece.numbers.back() && number[1].whole.data() < word_end;
  if (are_two) return false;
  if (number->counts == Counts::kDoor) return house_numbers::MayName(NumbersOf(piece.term), data);
  const std::string_view text = TextOf(data, item);
  const bool is_addition =
      item.level == 0 && item.tag > 0 && house_numbers::IsAddition(FirstName(text));
  const bool is_house = item.level == 0 && (item.tag == 0 || is_addition);
  if (piece.is_parted && house_numbers::IsFlatOfLetter(*task_.instance.habits, *number, data)) {
    // "Calle Mayor 2a, 1º Dcha" is not the door A of another floor.
    return !NamesOtherUnit(number->addition);
  }
  // "Apartment 5" is no Apartment 1, and 4B not the neighbour's 4.
  const bool is_other_unit =
      !is_house &&
      house_numbers::CompareUnit(*task_.instance.habits, *number, data,
                                 {item.object, item.level, item.tag}) < Fit::kMoreInData;
  if (is_other_unit) return false;

  if (number->counts != Counts::kHouse) {
    if (IsInAnotherHouse(data)) return false;
    const std::string_view first = text.substr(0, text.find_first_of(" \x11\x07"));
    const bool is_other_kind = number->counts == Counts::kFloor && !number->word.empty() &&
                               house_numbers::NamesUnit(first);
    // The 2 of "2º dcha" is not that of 2º A.
    const bool has_door =
        number != &piece.numbers.back() && number[1].counts == Counts::kDoor &&
        house_numbers::Compare(*task_.instance.habits, *number, text) == Fit::kMoreInData;
    const bool is_other_door =
        has_door && house_numbers::Compare(*task_.instance.habits, number[1], text) == Fit::kNone;
    return !is_house && !is_other_kind && !is_other_door;
  }
  const DDFElementCode own = {kPremise, 0, 0};
  if (!is_house) {
    // The lone 2 of "2 Rose House" is a unit's if the building has one.
    const bool is_alone = !piece.match->TookPart() && PrecedesBuilding(piece.term);
    const bool is_in_building = piece.match->TookPart() && piece.match->object == kPremise &&
                                NumbersOf(piece.term).Find(Counts::kUnit) == nullptr;
    return is_alone || is_in_building || FollowsUnitWord(piece.term, *number) ||
           !LL2HasTag(data, own);
  }
  // The 2 of "25 High Street xx 2" is no house beside number 25.
  const bool is_beside = house_ != nullptr && number->value != house_->value;
  if (is_beside && IsInAnotherHouse(data)) return false;
  const Fit fit = house_numbers::CompareHouse(*task_.instance.habits, *number, data);
  const bool is_addition_typed = !kernel::IsDigit(piece.words[word].front()) ||
                                 piece.words[word].data() != number->value.data();
  if (piece.is_parted) return fit >= (number->addition.empty() ? Fit::kWhole : Fit::kMoreInData);
  if (is_addition || is_addition_typed) return fit >= Fit::kMoreInData;
  const bool is_joined = piece.words[word].size() > number->value.size();
  // The 6 of a Dutch 2-6 is an addition.
  const bool may_be_range = number->MayBeRange() && number->addition.empty();
  return is_joined && !may_be_range ? fit >= Fit::kMoreInData : fit != Fit::kNone;
}

// Whether all words of a parted number are covered. Of "9/14" the house is enough, as it may lack
// the unit; of "#20-03" the 20 is not. A term with but a unit, "whg 4", may be missing.
bool Leftovers::HasEnoughOf(const Piece& piece, uint32_t covered) {
  using house_numbers::Counts;
  auto is_covered = [&](size_t word) { return (covered >> word & 1) != 0; };
  bool has_house = false, lacks_word = false;
  for (size_t i = 0; i < piece.words.size(); ++i) {
    const Number* number = piece.NumberOf(i);
    has_house |= is_covered(i) && number != nullptr && number->counts == Counts::kHouse;
    if (is_covered(i)) continue;
    lacks_word = true;
    const bool is_missing_unit =
        number != nullptr && number->counts == Counts::kUnit && !piece.HasPartOf(*number, covered);
    if (!is_missing_unit) return false;
  }
  const bool is_unit = std::ranges::count(piece.numbers, Counts::kHouse, &Number::counts) == 0;
  return has_house || !lacks_word || (covered == 0 && is_unit);
}

void Leftovers::ComparePiece(const Piece& piece, LL2Data& data, Fit& fit) {
  uint32_t covered = 0;
  unsigned score = 0;
  const size_t taken_before = taken_.size();
  // Of what the dictionary has passed over only a house's number can still be found.
  const bool is_lost = piece.is_passed_over && !piece.IsHouseNumber() && !piece.IsLetterOfHouse();
  for (LL2MatchItem& item : is_lost ? std::span<LL2MatchItem>() : FindItems(piece, data)) {
    const uint32_t words = piece.WordsOf(item) & ~covered;
    if ((item.flags & kMatchKinds) == 0 || words == 0 || IsTaken(item)) continue;
    const auto first = static_cast<size_t>(std::countr_zero(words));
    if (!MayBeMeant(piece, first, item, data)) continue;
    // A term that the dictionary has left, "Flat 2", must not lead away from the house typed.
    if (fit.lacks_house && !piece.match->TookPart() && item.object == kPremise) continue;
    if (fit.lacks_street && item.object != kPlace && item.object != kOrganisation) continue;
    // "New Sample" is neither the Sample Bakery nor Sample in New York. But a house is known by its
    // postcode too, whatever street was typed with it.
    const Number* number = piece.NumberOf(first);
    const bool is_house_of_postcode =
        has_postcode_ && number != nullptr && number->counts == house_numbers::Counts::kHouse;
    const bool is_elsewhere =
        !piece.match->TookPart() && piece.match->names_other && !is_house_of_postcode;
    if (is_elsewhere && std::popcount(words) < std::ssize(piece.words)) continue;
    covered |= words;
    const bool is_member = (item.flags & kMatchMember) != 0 && item.level == 0 && item.tag == 0;
    if (is_member && number != nullptr && number->counts == house_numbers::Counts::kHouse) {
      // The members of 2A ... 8A are all of "2A", and more than "2".
      const house_numbers::Fit own =
          house_numbers::CompareHouse(*task_.instance.habits, *number, data);
      if (own == house_numbers::Fit::kWhole) item.flags &= ~kMatchSuffix;
      if (own == house_numbers::Fit::kMoreInData) item.flags |= kMatchNumber;
    }
    const bool type_is_known =
        item.object == piece.match->object && item.level == piece.match->level;
    for (size_t i = 0; i < piece.words.size(); ++i) {
      if ((words >> i & 1) != 0) score += BKGWordScore(item, piece.words[i], type_is_known);
    }
    if (LL2Tag* tag = LL2FindTag(data, {item.object, item.level, item.tag})) {
      tag->wMatchNum = item.match_number;
    }
    if ((item.flags & kMatchOtherName) != 0) fit.by_other_name = true;
    item.flags &= ~kMatchRepeated;
    item.start += piece.term * static_cast<uint32_t>(dictionary::kLongestTerm);
    taken_.push_back(item);
  }

  if (std::popcount(covered) < std::ssize(piece.words)) {
    const uint32_t addition = AdditionIn(piece, data) & ~covered;
    covered |= addition;
    if (addition != 0) score += kFullScore;
  }

  // "12 Xyz Street" is not 12 High Street for its other words, nor "RR 3" RR 1.
  const Item& term = task_.terms[piece.term];
  const bool is_name =
      piece.names_box ||
      (piece.names_street && (task_.IsRoute(term) || !MayBeMisspeltStreet(term.text, data) ||
                              (HasHouseNumber(data) && IsInAnotherHouse(data)))) ||
      (std::ranges::count(task_.below, piece.term) > 0 && !task_.IsUnit(term));
  if (is_name && std::popcount(covered) < std::ssize(piece.words)) {
    taken_.resize(taken_before);
    covered = score = 0;
    fit.lacks_street = fit.lacks_street || piece.names_street;
  }
  score /= static_cast<unsigned>(piece.words.size());
  fit.score += score;
  fit.is_perfect = fit.is_perfect && score == kFullScore;
  std::string rest;
  const Number *last_left = nullptr, *last_found = nullptr;
  for (size_t i = 0; i < piece.words.size(); ++i) {
    const bool is_covered = (covered >> i & 1) != 0;
    // The 02 and 03 of "#02-03" are no more than the whole.
    const Number* parted = piece.is_parted ? piece.NumberOf(i) : nullptr;
    const bool is_counted = is_covered && parted != nullptr && parted == last_found;
    if (!is_counted) ++(is_covered ? fit.covered : fit.uncovered);
    if (is_covered) last_found = parted;
    fit.passed_over += !is_covered && piece.is_passed_over;
    if (is_covered || piece.IsWordOfFoundUnit(i, covered)) continue;
    // "4b" stays one word also where its parts were looked for.
    const bool is_whole = parted != nullptr && !piece.HasPartOf(*parted, covered);
    if (is_whole && parted == std::exchange(last_left, parted)) continue;
    (rest += rest.empty() ? "" : " ") += is_whole ? parted->whole : piece.words[i];
  }
  const bool is_of_premise = piece.match->TookPart() && piece.match->object == kPremise;
  const bool is_of_unit = is_of_premise && piece.match->level > 0;
  if (covered == 0 && piece.IsHouseNumber() && piece.match->object == kStreet) {
    fit.lacks_house = true;
  }
  // People know their town better than its postcode.
  const bool is_other_place = covered == 0 && piece.IsOfPlace();
  fit.is_in_another_district |= is_other_place && !piece.match->names_other &&
                                !task_.HasFormOfPostcode({std::string(piece.text)});
  if (covered == 0 && is_of_unit && HasHouseNumber(data) && IsInAnotherHouse(data)) {
    fit.of_another_premise = piece.term;
  }
  if (covered == 0 && is_of_premise && NumbersOf(piece.term).AreAll()) {
    // A run that lacks "Unit 9" is listed all the same.
    const std::string_view name = ElementName(data, {kPremise, piece.match->level});
    const house_numbers::Number& number = NumbersOf(piece.term).All().front();
    const bool is_house = number.counts == house_numbers::Counts::kHouse;
    const bool is_another = is_house || !name.empty() || IsInAnotherHouse(data);
    if (is_another) fit.of_another_premise = piece.term;
  }
  // Nor is a firm's box that of another one.
  const bool is_other_box = covered == 0 && piece.match->object == kPoBox &&
                            piece.IsOfOwnElement() && !ElementName(data, {kPoBox}).empty();
  if (is_other_box) fit.of_another_premise = piece.term;
  if (piece.is_parted && !HasEnoughOf(piece, covered)) fit.is_parted_in_vain = true;
  // Another postcode is told whole, though its first half may be right.
  const bool is_whole_term =
      !rest.empty() && !piece.match->TookPart() && (covered == 0 || task_.IsClearPostcode(term));
  if (!rest.empty()) fit.unmatched.push_back({piece.term, is_whole_term ? "" : std::move(rest)});
}

Fit Leftovers::Compare(LL2Data& data) {
  Fit fit;
  taken_.clear();
  for (const Piece& piece : pieces_) ComparePiece(piece, data, fit);
  ChooseFoundMembers(data, taken_);
  std::ranges::sort(fit.unmatched, {}, &UnmatchedText::term);

  const BKGInitRequest& settings = task_.instance.settings;
  if (settings.scores_order && fit.score >= kForWrongOrder &&
      !LL2MatchItemsInOrder(taken_, settings.premise_order)) {
    fit.score -= kForWrongOrder;
    fit.is_perfect = false;
  }
  return fit;
}

}  // namespace single_line
