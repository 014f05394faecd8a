#include "engine/auxiliary/dictionary/rematch.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "engine/datafiles/scans/scan_hit.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using namespace datafiles;

constexpr size_t kMostWords = 32;  // of a term
constexpr size_t kMostPieces = 16;
constexpr unsigned kForPartOfName = 20, kForOtherSpelling = 10, kForWrongOrder = 40;
constexpr DDFElementCode kHouses[] = {{kPremise}, {kPoBox}};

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

// "Level 5" and "2nd Floor" are no Unit 5 and Unit 2. Bits say which words were found.
bool TakesFloor(std::span<const std::string_view> words, uint32_t found) {
  constexpr std::string_view kFloors[] = {"Level", "Lvl", "Floor", "Flr", "Storey"};
  auto is_found = [&](size_t word) { return (found >> word & 1) != 0; };
  auto is_ordinal = [](std::string_view word) {
    return std::ranges::count_if(word, kernel::IsAnyLetter) > 1;
  };
  for (size_t i = 0; i < words.size(); ++i) {
    const bool is_floor = std::ranges::any_of(
        kFloors, [&](std::string_view floor) { return kernel::EqualNoCase(words[i], floor); });
    if (!is_floor || is_found(i)) continue;
    const bool takes_next = i + 1 < words.size() && is_found(i + 1);
    const bool takes_ordinal = i > 0 && is_found(i - 1) && is_ordinal(words[i - 1]);
    if ((takes_next && kernel::IsDigit(words[i + 1].front())) || takes_ordinal) return true;
  }
  return false;
}

}  // namespace

bool Leftovers::Piece::IsOfOwnElement() const {
  return match->TookPart() &&
         (match->object == kPoBox || (match->object == kPremise && match->level > 0));
}

bool Leftovers::Piece::IsHouseNumber() const {
  return match->TookPart() && match->object != kPlace && match->object != kPostcode &&
         std::ranges::any_of(text, kernel::IsDigit);
}

uint32_t Leftovers::Piece::WordsOf(const LL2MatchItem& item) const {
  uint32_t bits = 0;
  for (size_t i = 0; i < words.size(); ++i) {
    const auto start = static_cast<size_t>(words[i].data() - text.data());
    if (start < item.start + item.length && item.start < start + words[i].size()) bits |= 1u << i;
  }
  return bits;
}

void Leftovers::Take(std::span<const BKSTermMatch> matches) {
  pieces_.clear();
  parted_.clear();
  const bool skips_first = task_.instance.is_validation && matches.size() > 1;
  for (uint16_t term = skips_first; term < matches.size() && pieces_.size() < kMostPieces; ++term) {
    const BKSTermMatch& match = matches[term];
    if (match.state == BKSTermMatch::State::kMatched) continue;
    Piece piece{term, match.TookPart() ? match.non_indexed_word : task_.terms[term].text, &match};
    for (size_t start = 0; start < piece.text.size() && piece.words.size() < kMostWords;) {
      const std::string_view word =
          piece.text.substr(start, kernel::WordEnd(piece.text, start) - start);
      if (kernel::HasAlnum(word)) piece.words.push_back(word);
      start += word.size() + 1;
    }
    if (!piece.words.empty()) pieces_.push_back(std::move(piece));
  }
  std::ranges::sort(pieces_, {}, [](const Piece& piece) {
    return std::tuple(!piece.IsOfOwnElement(), !piece.IsHouseNumber(), !piece.match->TookPart(),
                      piece.term);
  });
}

bool Leftovers::PartHouseNumbers() {
  for (Piece& piece : pieces_) {
    const size_t digits = kernel::SkipWhile(piece.text, 0, kernel::IsDigit);
    const size_t addition = digits + (kernel::CharAt(piece.text, digits) == '-');
    const bool has_addition = digits > 0 && kernel::HasAlnum(piece.text.substr(addition));
    if (piece.words.size() != 1 || !has_addition) continue;
    std::string& text = parted_.emplace_back(piece.text.substr(0, digits));
    piece.text = text.append(" ").append(piece.text.substr(addition));
    piece.words = {piece.text.substr(0, digits), piece.text.substr(digits + 1)};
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
  const DDFElementCode own[] = {{piece.match->object, piece.match->level}};
  MatchOptions options{.po_box_types = task_.instance.box_types,
                       .abbreviations = task_.instance.abbreviations,
                       .whole_words = true};
  if (piece.IsOfOwnElement()) {
    options.elements = own;
  } else if (piece.IsHouseNumber()) {
    options.elements = kHouses;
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

// Without its number the B of "8 B" would be the addition of every 12 bis in the street.
bool Leftovers::IsLoneAddition(const Piece& piece, const LL2MatchItem& item, LL2Data& data) const {
  const bool is_letter =
      item.length == 1 && kernel::IsAnyLetter(kernel::CharAt(piece.text, item.start));
  const bool is_addition = item.object == kPremise && item.level == 0 && item.tag > 0;
  const bool has_number = LL2FindTag(data, {kPremise}) != nullptr;
  if (!is_letter || !is_addition || !has_number || piece.match->object == kPremise) return false;
  return std::ranges::none_of(taken_, [](const LL2MatchItem& other) {
    return other.object == kPremise && other.level == 0 && other.tag == 0;
  });
}

void Leftovers::ComparePiece(const Piece& piece, LL2Data& data, Fit& fit) {
  uint32_t covered = 0;
  unsigned score = 0;
  for (LL2MatchItem& item : FindItems(piece, data)) {
    const uint32_t words = piece.WordsOf(item) & ~covered;
    if ((item.flags & kMatchKinds) == 0 || words == 0 || IsTaken(item)) continue;
    if (IsLoneAddition(piece, item, data)) continue;
    // A term that the dictionary has left, "Flat 2", must not lead away from the house typed.
    if (fit.lacks_house && !piece.match->TookPart() && item.object == kPremise) continue;
    if (piece.is_parted && std::popcount(words) < std::ssize(piece.words)) continue;
    if (item.object == kPremise && TakesFloor(piece.words, piece.WordsOf(item))) continue;
    covered |= words;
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

  score /= static_cast<unsigned>(piece.words.size());
  fit.score += score;
  fit.is_perfect = fit.is_perfect && score == kFullScore;
  std::string rest;
  for (size_t i = 0; i < piece.words.size(); ++i) {
    const bool is_covered = (covered >> i & 1) != 0;
    ++(is_covered ? fit.covered : fit.uncovered);
    if (!is_covered) (rest += rest.empty() ? "" : " ") += piece.words[i];
  }
  if (covered == 0 && piece.IsHouseNumber() && piece.match->object == kStreet)
    fit.lacks_house = true;
  const bool is_whole_term = covered == 0 && !piece.match->TookPart();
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
