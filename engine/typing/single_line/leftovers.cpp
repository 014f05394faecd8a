#include "engine/typing/single_line/leftovers.h"

#include <algorithm>
#include <bit>
#include <tuple>
#include <utility>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/scans/scan_hit.h"
#include "engine/framework/base/address_questions.h"
#include "engine/indexes/dictionary/name_words.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using namespace datafiles;
using house_numbers::Counts;
using house_numbers::Number;
using house_numbers::Verdict;

constexpr size_t kMostPieces = 16;
constexpr unsigned kForPartOfName = 20, kForOtherSpelling = 10, kForWrongOrder = 40;
constexpr unsigned kForOtherWord = 20, kForPartOfNumber = 30;
// A number behind a street may also be a postcode: "Main St 12395". But that of "12395 Main St" is
// the house's, and so is the only one of "Main St 12". That of a box is no house's: there is no PO
// Box 30 at "30 Bridge Street".
constexpr DDFElementCode kHouses[] = {{kPremise}, {kPostcode}};
constexpr DDFElementCode kBoxes[] = {{kPoBox}, {kPremise}};

// The type in front of a number may have been matched by the dictionary already.
unsigned BKGWordScore(const LL2MatchItem& item, bool type_is_known) {
  const uint32_t flaws = kMatchNumberOnly | kMatchSuffix | (type_is_known ? 0 : kMatchPart);
  unsigned score = kFullScore;
  if ((item.flags & flaws) != 0) score -= kForPartOfName;
  if ((item.flags & (kMatchNumber | kMatchSuffix | kMatchInexact)) != 0) score -= kForOtherSpelling;
  return score;
}

bool IsOfHouse(const LL2MatchItem& item) {
  return item.object == kPremise || item.object == kOrganisation;
}

unsigned ScoreOf(const house_numbers::Answer& answer, const Number& number, bool is_flat_of_other) {
  unsigned score = kFullScore;
  if (answer.verdict != Verdict::kWhole) score -= kForPartOfNumber;
  const bool has_other_word = !answer.has_word && number.counts != Counts::kHouse;
  if (has_other_word || is_flat_of_other) score -= kForOtherWord;
  return score;
}

}  // namespace

bool Leftovers::Piece::IsOfPlace() const {
  return match->object == kPlace || match->object == kPostcode || match->object == kCountry;
}

bool Leftovers::Piece::IsHouseNumber() const {
  const bool is_of_street = is_passed_over && !numbers.empty() &&
                            numbers.front().counts == house_numbers::Counts::kNothing;
  return match->TookPart() && !IsOfPlace() && !is_of_street && kernel::HasDigit(text);
}

bool Leftovers::Piece::IsLetterOfHouse() const {
  return match->object == kStreet && text.size() == 1 && kernel::IsAnyLetter(text.front());
}

// Of a word at most the l of "l'Église" may be left: "Saint-Modèle" is no "Modèle".
uint32_t Leftovers::Piece::WordsOf(const LL2MatchItem& item) const {
  constexpr ptrdiff_t kMostLettersLeft = 1;
  const std::string_view matched = text.substr(item.start, item.length);
  uint32_t bits = 0;
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string_view word = words[i].text;
    const char *start = std::max(word.data(), matched.data()),
               *end = std::min(word.data() + word.size(), matched.data() + matched.size());
    if (start >= end) continue;
    const ptrdiff_t left = std::ranges::count_if(word, kernel::IsAnyLetter) -
                           std::count_if(start, end, kernel::IsAnyLetter);
    if (left <= kMostLettersLeft) bits |= 1u << i;
  }
  return bits;
}

bool Leftovers::Piece::AreInitials(uint32_t covered) const {
  for (size_t i = 0; i < words.size(); ++i) {
    const bool is_one = words[i].text.size() == 1 && words[i].number == nullptr;
    if ((covered >> i & 1) != 0 && !is_one) return false;
  }
  return covered != 0;
}

std::string Leftovers::Piece::Without(uint32_t covered) const {
  std::string rest;
  const char* end = nullptr;  // of the word before, if that is left too
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string_view word = words[i].text;
    if ((covered >> i & 1) != 0) {
      end = nullptr;
      continue;
    }
    const std::string_view between = end != nullptr ? std::string_view(end, word.data()) : " ";
    if (!rest.empty()) rest += between.find(' ') != between.npos ? " " : between;
    rest += word;
    end = word.data() + word.size();
  }
  return rest;
}

void Leftovers::Take(std::span<const BKSTermMatch> matches) {
  pieces_.clear();
  not_compared_.clear();
  numbers_.Read(matches);
  for (uint16_t term = 0; term < matches.size(); ++term) {
    const BKSTermMatch& match = matches[term];
    // The 96 of "96, rue du Lac" is found as its department, and may be the house's number.
    const bool may_be_house = match.state == BKSTermMatch::State::kMatched &&
                              match.object == kPlace && numbers_.House() != nullptr &&
                              NumbersOf(term).AreAll();
    if (match.state == BKSTermMatch::State::kMatched && !may_be_house) continue;
    const bool is_whole = may_be_house || !match.TookPart();
    AddPiece(term, is_whole ? task_.terms[term].text : numbers_.TextAside(term), match, false);
  }
  SortPieces();
}

void Leftovers::TakePassedOver(uint16_t term, std::string_view words, const BKSTermMatch& match) {
  const bool is_whole_term = words.size() == task_.terms[term].text.size();
  // The b of "Hanegade 17 b" has been set aside with the 17.
  auto is_known = [&](const Piece& piece) {
    return piece.text.data() == words.data() || (!is_whole_term && Overlap(piece.text, words));
  };
  if (pieces_.size() == kMostPieces || std::ranges::any_of(pieces_, is_known)) return;
  if (is_whole_term) std::erase_if(pieces_, [&](const Piece& piece) { return piece.term == term; });
  AddPiece(term, words, match, true);
  SortPieces();
}

void Leftovers::AddPiece(uint16_t term, std::string_view text, const BKSTermMatch& match,
                         bool passed_over) {
  if (!kernel::HasAlnum(text)) return;
  if (pieces_.size() == kMostPieces) {
    const bool is_whole = text.size() == task_.terms[term].text.size();
    not_compared_.push_back({term, std::string(is_whole ? "" : text)});
    return;
  }
  Piece piece{.term = term, .text = text, .match = &match, .is_passed_over = passed_over};
  piece.is_place_too = match.state == BKSTermMatch::State::kMatched;
  piece.names_street =
      !match.TookPart() && (task_.IsRoute(term) || (numbers_.IsStreetUnknown() &&
                                                    numbers_.House() == NumbersOf(term).House()));
  piece.names_box =
      !match.TookPart() &&
      std::ranges::any_of(task_.instance.box_types, [&](const std::string& type) {
        return !type.empty() && kernel::FindNoCase(piece.text, type + " ") != piece.text.npos;
      });
  piece.numbers = numbers_.ReadLeft(term, text);

  // A word ends at a blank, and where a number or the last of a range begins.
  const char *end = text.data() + text.size(), *start = text.data();
  auto add_word = [&](const char* word_end) {
    std::string_view word(start, word_end);
    while (!word.empty() && !kernel::IsAlnum(word.back())) word.remove_suffix(1);
    start = word_end;
    if (!kernel::HasAlnum(word) || piece.words.size() == kMostWords) return;
    const auto number = std::ranges::find_if(
        piece.numbers, [&](const Number& each) { return Overlap(each.whole, word); });
    piece.words.push_back({word, number != piece.numbers.end() ? &*number : nullptr});
  };
  for (const char* at = text.data(); at < end; ++at) {
    const bool begins_number = std::ranges::any_of(piece.numbers, [&](const Number& number) {
      return at == number.whole.data() || at == number.last.data();
    });
    if (*at == ' ' || begins_number) add_word(at);
    if (*at == ' ') start = at + 1;
  }
  add_word(end);
  pieces_.push_back(std::move(piece));
}

// Of "Apt 6, 12395-2001" the unit says more than the postcode, which may be the neighbour's.
void Leftovers::SortPieces() {
  std::ranges::sort(pieces_, {}, [](const Piece& piece) {
    return std::tuple(!piece.names_street, !IsUnitOrBox(*piece.match), !piece.IsHouseNumber(),
                      piece.IsOfPlace(), piece.term);
  });
}

std::vector<std::string> Leftovers::TextsBelow() const {
  std::vector<std::string> texts(1);
  auto add = [&](std::string_view text) {
    if (texts.size() < kMostWords && std::ranges::count(texts, text) == 0) texts.emplace_back(text);
  };
  for (const Piece& piece : pieces_) {
    (texts.front() += texts.front().empty() ? "" : " ") += piece.text;
  }
  std::vector<const Piece*> in_words;  // others are there as a whole, or not at all
  for (const Piece& piece : pieces_) {
    IsNameBelow(piece) ? add(piece.text) : in_words.push_back(&piece);
  }
  for (const Piece* piece : in_words) {
    for (const Word& word : piece->words) add(word.text);
  }
  for (const Piece* piece : in_words) {
    for (const Number& number : piece->numbers) {
      if (number.counts == Counts::kNothing) continue;
      house_numbers::ForEachRun(*task_.instance.habits, number, add);
    }
  }
  return texts;
}

// The items of a piece, the best first: the longest, the most exact, and for a street's number the
// house before the flat.
std::span<LL2MatchItem> Leftovers::FindItems(const Piece& piece, const LL2Data& data) {
  constexpr size_t kMostItems = 64;
  constexpr DDFElementCode kPostcodes[] = {{kPostcode}}, kRoutes[] = {{kStreet}, {kPremise}};
  MatchOptions options{.po_box_types = task_.instance.box_types,
                       .abbreviations = task_.instance.abbreviations.All(),
                       .whole_words = true};
  const bool is_route = task_.IsRoute(piece.term);
  const bool is_of_postcode =
      piece.match->object == kPostcode && kernel::IsDigit(piece.text.front());
  if (is_of_postcode || task_.IsClearPostcode(task_.terms[piece.term].text)) {
    options.elements = kPostcodes;  // the 2 of "AB1 2CD" is no house
  } else if (is_route) {
    options.elements = kRoutes;
  } else if (piece.IsHouseNumber() && piece.match->object == kPoBox) {
    options.elements = kBoxes;
  } else if (piece.IsHouseNumber()) {
    const Number* house = numbers_.House();
    const bool may_be_postcode = task_.terms[piece.term].text.ends_with(piece.text) &&
                                 (house == nullptr || !Overlap(house->whole, piece.text));
    options.elements = std::span(kHouses).first(may_be_postcode ? 2 : 1);
  }
  size_t count = 0;
  found_.resize(kMostItems);
  LL2MatchDataWithOptions(data, piece.text, found_, &count, options);
  std::span items = std::span(found_).first(count);
  // All of "RR 2" may name a house, but its 2 is none.
  const auto end = std::remove_if(items.begin(), items.end(), [&](const LL2MatchItem& item) {
    return is_route && item.object == kPremise && piece.WordsOf(item) != piece.AllWords();
  });
  items = items.first(static_cast<size_t>(end - items.begin()));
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
    return other.position == item.position && (is_same || other.member != item.member);
  });
}

// Numbers of premises have been compared as such, and count here only as parts of names.
bool Leftovers::MayBeNamed(const Piece& piece, uint32_t words, const LL2MatchItem& item,
                           const LL2Data& data) const {
  bool has_name = false, has_unit = false;
  for (size_t i = 0; i < piece.words.size(); ++i) {
    if ((words >> i & 1) == 0) continue;
    const Number* number = piece.words[i].number;
    // The C of "1º C" is no "C/" for the street's Calle.
    if (number != nullptr && number->counts == Counts::kDoor) return false;
    has_name |= number == nullptr || number->counts == Counts::kNothing;
    has_unit |= number != nullptr && number->counts == Counts::kUnit;
  }
  // The Hinterhaus of number 7 is not that of number 9.
  if (item.object == kPremise) return has_name && (item.level == 0 || !IsElsewhere(data));
  // The 3 of "Flat 3" is neither in the postcode AB1 3EF nor a number that the data only note.
  return !has_unit || item.object == kOrganisation || item.object == kStreet ||
         item.object == kPoBox;
}

// Whether an element answers for words that nothing else has answered.
bool Leftovers::Accept(const Piece& piece, const Answer& answer, LL2Data& data, const Fit& fit,
                       Covered& covered) {
  const uint32_t words = answer.words & ~covered.words;
  if (words == 0 || (!answer.shares_element && IsTaken(answer.item))) return false;
  const uint16_t object = answer.item.object;
  // A term that the dictionary has left, "Flat 2", must not lead away from the house typed.
  if (fit.lacks_house && !piece.match->TookPart() && object == kPremise) return false;
  if (fit.lacks_street && object != kPlace && object != kOrganisation) return false;
  // "New Sample" is neither the Sample Bakery nor Sample in New York. But a house is known by its
  // postcode too, whatever street was typed with it.
  const Number* number = piece.words[static_cast<size_t>(std::countr_zero(words))].number;
  const bool is_elsewhere =
      piece.match->names_other && !(numbers_.HasPostcode() && number != nullptr);
  if (is_elsewhere && std::popcount(words) < std::ssize(piece.words)) return false;

  covered.words |= words;
  covered.score += static_cast<unsigned>(std::popcount(words)) * answer.score;
  LL2MatchItem& item = taken_.emplace_back(answer.item);
  if (LL2Tag* tag = LL2FindTag(data, {item.object, item.level, item.tag})) {
    tag->wMatchNum = item.match_number;
  }
  item.flags &= ~kMatchRepeated;
  item.start += piece.term * static_cast<uint32_t>(dictionary::kLongestTerm);
  return true;
}

// "The Pavilion" is not The Red Lion, nor "Weir Barn" Weir Cottage.
bool Leftovers::IsOtherHouse(const Piece& piece, std::span<const LL2MatchItem> items) const {
  const house_numbers::Habits& habits = *task_.instance.habits;
  // The data may have another word for the flat of "flat G1A", or none.
  const auto says_number = [&](std::string_view word) {
    return kernel::HasDigit(word) || house_numbers::NamesUnit(habits, word) ||
           house_numbers::NamesFloor(habits, word) || house_numbers::NamesNumber(habits, word);
  };
  uint32_t in_house = 0;
  for (const LL2MatchItem& item : items) in_house |= IsOfHouse(item) ? piece.WordsOf(item) : 0;
  for (size_t i = 0; i < piece.words.size(); ++i) {
    if ((in_house >> i & 1) == 0 && !says_number(piece.words[i].text)) return true;
  }
  return false;
}

void Leftovers::CompareNumbers(const Piece& piece, LL2Data& data, const Fit& fit,
                               Covered& covered) {
  // The 4 of "Dublin 4" is no house, but that of "4 Knocksample" is, where there are no streets.
  const bool is_of_place =
      piece.IsOfPlace() && !piece.is_place_too && data.FindObject(kStreet) != nullptr;
  if (is_of_place) return;
  for (const Number& number : piece.numbers) {
    const house_numbers::Answer found = AnswerOf(numbers_.line, number, data);
    if (found.verdict < Verdict::kPart) continue;
    // "42 Edge Hill" is hardly Flat 42 of a building there that has but a name, nor Lot 42.
    const bool is_flat_of_other = number.counts == Counts::kHouse &&
                                  piece.match->object == kStreet && found.item.object == kPremise &&
                                  found.item.level + found.item.tag > 0 && !HasHouseNumber(data) &&
                                  !numbers_.line.house_may_be_unit.value_or(false);
    Answer answer{found.item, 0, ScoreOf(found, number, is_flat_of_other), found.shares_element};
    answer.item.start = static_cast<uint32_t>(number.value.data() - piece.text.data());
    for (size_t i = 0; i < piece.words.size(); ++i) {
      const bool is_there = found.IsThere() || !Overlap(piece.words[i].text, number.last);
      if (piece.words[i].number == &number && is_there) answer.words |= 1u << i;
    }
    Accept(piece, answer, data, fit, covered);
  }
}

void Leftovers::CompareNames(const Piece& piece, size_t first_number, LL2Data& data, Fit& fit,
                             Covered& covered) {
  const size_t numbers = taken_.size() - first_number;
  const std::span<const LL2MatchItem> items = FindItems(piece, data);
  const bool is_other_house = !piece.match->TookPart() && IsOtherHouse(piece, items);
  for (const LL2MatchItem& item : items) {
    const bool is_part_of_house = IsOfHouse(item) && (item.flags & kMatchWhole) == 0;
    if (is_other_house && is_part_of_house) continue;
    const uint32_t words = piece.WordsOf(item) & ~covered.words;
    if ((item.flags & kMatchKinds) == 0 || !MayBeNamed(piece, words, item, data)) continue;
    const bool type_is_known =
        item.object == piece.match->object && item.level == piece.match->level;
    // The word of "Box 7" belongs to the element that has answered the 7, and that of "Rear First
    // Floor Flat" to the First Floor Rear Flat.
    const bool is_flat = item.object == kPremise && item.level > 0;
    const bool goes_on = std::ranges::any_of(
        is_flat ? std::span(taken_) : std::span(taken_).subspan(first_number, numbers),
        [&](const LL2MatchItem& other) {
          return std::tie(other.object, other.level, other.tag, other.member) ==
                 std::tie(item.object, item.level, item.tag, item.member);
        });
    const bool answers = Accept(piece, {item, words, BKGWordScore(item, type_is_known), goes_on},
                                data, fit, covered);
    fit.by_other_name |= answers && (item.flags & kMatchOtherName) != 0;
  }
}

// Whether the dictionary has found a unit, building or box by its word, whose number is another's.
bool Leftovers::IsOfAnotherPremise(const Piece& piece, const LL2Data& data) const {
  if (piece.names_box || piece.match->object == kPoBox) return !ElementName(data, {kPoBox}).empty();
  // A run that lacks "Unit 9" is listed all the same.
  return piece.match->object == kPremise && NumbersOf(piece.term).AreAll() &&
         !ElementName(data, {kPremise, piece.match->level}).empty();
}

bool Leftovers::IsNameBelow(const Piece& piece) const {
  return std::ranges::count(task_.below, piece.term) > 0 && !task_.IsUnit(piece.term);
}

// Whether the piece is nothing here unless all of it is: "12 Xyz Street" is not 12 High Street for
// its other words, nor "RR 3" RR 1.
bool Leftovers::MustFitWhole(const Piece& piece, const LL2Data& data) const {
  if (piece.names_box) return true;
  const std::string_view typed = task_.terms[piece.term].text;
  const bool is_other_street =
      piece.names_street &&
      (!dictionary::MayBeMisspeltStreet(*task_.instance.habits, typed, data) || IsElsewhere(data));
  return is_other_street || IsNameBelow(piece);
}

void Leftovers::ComparePiece(const Piece& piece, LL2Data& data, Fit& fit) {
  const size_t taken_before = taken_.size();
  // Of what the dictionary has passed over only a house's number can still be found.
  const bool is_lost = piece.is_passed_over && !piece.IsHouseNumber() && !piece.IsLetterOfHouse();
  Covered covered;
  if (!is_lost) CompareNumbers(piece, data, fit, covered);
  if (piece.is_place_too && covered.words == 0) {
    fit.is_perfect = false;  // the house may be below
    return;
  }
  if (!is_lost && covered.words != piece.AllWords()) {
    CompareNames(piece, taken_before, data, fit, covered);
  }
  const bool is_left_over = covered.words != piece.AllWords();
  const bool has_name_left = is_left_over || numbers_.IsBeforeUnknownName(piece.term);
  const bool is_initial = has_name_left && piece.AreInitials(covered.words);
  if (is_initial || (is_left_over && MustFitWhole(piece, data))) {
    taken_.resize(taken_before);
    covered = {};
    fit.lacks_street |= piece.names_street;
  }
  Note(piece, covered, data, fit);
}

void Leftovers::Note(const Piece& piece, const Covered& covered, const LL2Data& data,
                     Fit& fit) const {
  const unsigned score = covered.score / static_cast<unsigned>(piece.words.size());
  fit.score += score;
  fit.is_perfect = fit.is_perfect && score == kFullScore;
  const int found = std::popcount(covered.words), left = std::popcount(piece.AllWords()) - found;
  fit.covered += static_cast<uint16_t>(found);
  fit.uncovered += static_cast<uint16_t>(left);
  if (piece.is_passed_over) fit.passed_over += static_cast<uint16_t>(left);
  if (found == 0) {
    fit.lacks_house |= piece.IsHouseNumber() && piece.match->object == kStreet;
    // People know their town better than its postcode.
    fit.is_in_another_district |=
        piece.IsOfPlace() && !piece.match->names_other && !task_.HasFormOfPostcode(piece.text);
    fit.of_another_premise |= IsOfAnotherPremise(piece, data);
  }
  if (left == 0) return;
  // Another postcode is told whole, though its first half may be right.
  const bool is_whole_term = !piece.match->TookPart() &&
                             (found == 0 || task_.IsClearPostcode(task_.terms[piece.term].text));
  fit.unmatched.push_back({piece.term, is_whole_term ? "" : piece.Without(covered.words)});
}

Fit Leftovers::Compare(LL2Data& data) {
  Fit fit{.uncovered = static_cast<uint16_t>(not_compared_.size()), .unmatched = not_compared_};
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
