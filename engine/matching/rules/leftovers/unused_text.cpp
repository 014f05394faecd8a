/*
 * Moves input that a match left unexplained into an element of its record. Settings name two
 * elements that must be neighbours in the map, or the one that must come first, and a target for
 * the text found there. A Collection gathers the pieces, and its Store writes the target's text
 * and maps each piece, so that the input counts as used. Retention decides which pieces to take
 * for the entries that only fill an absent target. The map must be sorted beforehand, which the
 * functions for all matches see to.
 */
#include "engine/matching/rules/leftovers/unused_text.h"

#include <algorithm>

#include "engine/client/protocol/result_flags.h"
#include "engine/client/support/element_texts.h"
#include "engine/matching/core/text/text_tools.h"
#include "engine/matching/core/text/token_text.h"
#include "engine/matching/core/types/flag_masks.h"
#include "engine/matching/rules/leftovers/retained_tags.h"
#include "engine/matching/scoring/position/leftovers.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace unused_text {

// Characters of a token from `start` up to, but without, `end`.
struct Piece {
  size_t token = 0, start = 0, end = 0;

  // The start may lie behind the end: between the entries of "12 Main" a tail starts at 3 and ends
  // at 2. Such a piece must be tested with this before its text is read, as the length would wrap
  // around.
  bool empty() const { return start >= end; }
};

// Narrows the piece to its last word that begins with a digit, and of that word to the leading
// digits. "Flat 12B Rear" gives 12, while the digits of B12 are not found. The piece is unchanged
// when the result is false.
bool SLGTextLastNumber(std::string_view text, Piece& piece) {
  for (size_t at = piece.end; at-- > piece.start;) {
    if (!kernel::IsDigit(text[at]) || (at > piece.start && !kernel::IsSpace(text[at - 1])))
      continue;
    piece = {piece.token, at, SkipWhile(text.substr(0, piece.end), at, kernel::IsDigit)};
    return true;
  }
  return false;
}

// The first entry for the one element that is followed by one for the other.
const SLGMapEntry* FindPair(MapView map, const DDFElementCode& first,
                            const DDFElementCode& second) {
  // In a sorted map two adjacent entries have nothing mapped between them, so whatever stands
  // there is free to take. The caller may read the second entry as the one after the result.
  const auto found = std::ranges::adjacent_find(map, [&](const auto& a, const auto& b) {
    return kernel::ElementsAgree(a.element, first) && kernel::ElementsAgree(b.element, second);
  });
  return found != map.end() ? &*found : nullptr;
}

// The pieces that are to go into one element of a match.
class Collection {
 public:
  Collection(const SLGInstance& instance, SLGMatch& match, const DDFElementCode& target)
      : instance_(instance), match_(match), target_{target.object, target.level, target.tag} {}

  std::string_view TextOf(size_t token) const { return instance_.request.tokens[token].text; }
  std::string_view TextOf(const Piece& piece) const {
    return TextOf(piece.token).substr(piece.start, piece.end - piece.start);
  }

  Piece Whole(size_t token) const { return {token, 0, TextOf(token).size()}; }

  // What stands before the word in which the entry begins.
  Piece Head(const SLGMapEntry& entry) const {
    // A word that is mapped only in part is not split. In "Rear 12B" with an entry for the B at 7,
    // the word starts at 5 and the head ends at 4, which gives "Rear".
    const std::string_view text = TextOf(entry.token);
    const size_t word =
        kernel::WordStart(text, std::min<size_t>(entry.characters.first, text.size()));
    return {entry.token, 0, kernel::SkipBackWhile(text, word, kernel::IsSpace)};
  }

  // What stands behind the first entry in its token, up to the second.
  Piece Tail(const SLGMapEntry& first, const SLGMapEntry& second, bool within_word = false) const {
    const std::string_view text = TextOf(first.token);
    size_t start = first.characters.last + size_t{1};
    // The rest of the word is normally skipped: behind 12 in "12B Rear" the tail is "Rear". With
    // within_word it is "B Rear", but only because the entry ends in a digit. Behind a letter the
    // rest of the word is still skipped.
    if (!within_word || kernel::IsAnyLetter(CharAt(text, first.characters.last))) {
      start = SkipToBlank(text, start);
    }
    return {first.token, SkipBlanks(text, start),
            first.token == second.token ? Head(second).end : text.size()};
  }

  // Store adds one entry for each piece, so pieces already collected count as well. With a limit
  // of 10, 6 entries and 2 pieces there is room for one more piece, and then for none. The map
  // thus stays below its limit.
  bool HasRoom() const { return match_.map.size() + pieces_.size() + 1 < MapLimit(instance_); }
  size_t size() const { return pieces_.size(); }

  void Add(const Piece& piece) {
    if (!piece.empty() && HasRoom()) pieces_.push_back(piece);
  }

  // Whether the record has the target, and with which text.
  bool ReadTarget(std::string& text) const {
    return SLHGetElementText(match_.data, target_, text, TextChoice::kExists);
  }

  // The pieces in the order of the input, between the two texts.
  void Store(std::string_view before = {}, std::string_view behind = {}) {
    // Pieces taken backwards arrive in reverse. The token is enough to sort by, because the
    // callers take at most one piece from a token.
    std::ranges::sort(pieces_, {}, &Piece::token);
    std::string text;
    for (const Piece& piece : pieces_) {
      text.append(text.empty() ? "" : " ").append(kernel::Trim(TextOf(piece)));
      match_.map.push_back(RetainedEntry(piece.token, piece.start, piece.end, target_));
    }
    // The new entries were appended at the end. Later settings look for neighbours in the same
    // map, so its order has to be restored here.
    SLGSortMap(match_.map);
    LL2Tag& tag = OwnTagOf(match_.data, target_);
    tag.sTagData = std::string(before) + text + std::string(behind);
    tag.wMatchNum = 0;
  }

 private:
  const SLGInstance& instance_;
  SLGMatch& match_;
  const DDFElementCode target_;
  std::vector<Piece> pieces_;
};

// Chooses the pieces for one entry of RetainUnused.
class Retention {
 public:
  Retention(const settings::UnusedText& entry, const SLGInstance& instance, SLGMatch& match,
            Collection& pieces)
      : entry_(entry), instance_(instance), match_(match), pieces_(pieces) {}

  // Works outwards from the first entry, so that the nearest text is taken first when the number
  // of pieces is limited.
  void TakeBefore(const SLGMapEntry& first) {
    const Piece head = pieces_.Head(first);
    if (!Has(UnusedTextFlags::kWholeTokens) && !head.empty()) TakeBackwards(head);
    for (size_t token = first.token; token-- > 0 && WantsMore();)
      TakeBackwards(pieces_.Whole(token));
  }

  void TakeBetween(const SLGMapEntry& first, const SLGMapEntry& second) {
    const bool takes_parts = !Has(UnusedTextFlags::kWholeTokens);
    const Piece tail = pieces_.Tail(first, second, Has(UnusedTextFlags::kWithinWord));
    if (takes_parts && !tail.empty() && pieces_.HasRoom()) {
      // Has to come before TakeForwards, because a letter only counts as single while no piece has
      // been collected.
      if (IsSingleLetter(tail)) ForgetLetterItem(first, tail);
      TakeForwards(tail);
    }
    for (size_t token = first.token + size_t{1}; token < second.token && WantsMore(); ++token) {
      TakeForwards(pieces_.Whole(token));
    }
    // When both entries share a token, the tail has already covered the text up to the second one,
    // and taking its head would repeat text.
    if (takes_parts && second.token > first.token && WantsMore())
      TakeForwards(pieces_.Head(second));
  }

 private:
  bool Has(uint16_t flag) const { return (entry_.flags & flag) != 0; }
  bool WantsMore() const { return !is_over_ && counted_ < entry_.pieces && pieces_.HasRoom(); }

  void TakeBackwards(Piece piece) {
    // Counts pieces looked at, not pieces kept. With a limit of 2 the search for a number gives up
    // after two pieces without one, however many tokens remain.
    ++counted_;
    if (Has(UnusedTextFlags::kLastNumber)) {
      is_over_ = SLGTextLastNumber(pieces_.TextOf(piece.token), piece);
      if (!is_over_) return;
    }
    pieces_.Add(piece);
  }

  bool IsSingleLetter(const Piece& piece) const {
    const std::string_view text = pieces_.TextOf(piece);
    return Has(UnusedTextFlags::kSingleLetter) && pieces_.size() == 0 &&
           kernel::IsAnyLetter(CharAt(text, 0)) && kernel::IsBlankOrEnd(text, 1);
  }

  void TakeForwards(Piece piece) {
    ++counted_;
    const bool ends_at_street = Has(UnusedTextFlags::kUpToStreetType) &&
                                instance_.options.Is(DataSetKind::kFrp, DataSetKind::kFrx);
    // "B Rear" is cut to "B", and nothing behind it is taken.
    if (IsSingleLetter(piece)) {
      piece.end = piece.start + 1;
      is_over_ = true;
    } else if (ends_at_street) {
      const std::optional<size_t> type = SLGTextFindRuleWord(instance_, pieces_.TextOf(piece));
      // The position found counts from the start of the piece. At 0 the piece becomes empty and
      // Add drops it, but the search is over all the same.
      if (type) piece.end = piece.start + *type;
      is_over_ = type.has_value();
    }
    pieces_.Add(piece);
  }

  // The letter of 12B is no longer one that the match lacks.
  void ForgetLetterItem(const SLGMapEntry& number, const Piece& letter) {
    const std::string_view text = pieces_.TextOf(letter.token);
    // The digits must touch the letter. In 12B the letter is at 2 and the digits start at 0, so
    // the item for 12 and B is removed. In "12 B" none are found before the blank, and the list
    // stays as it is.
    const size_t digits = kernel::SkipBackWhile(text, letter.start, kernel::IsDigit);
    if (digits == letter.start || number.element.object != datafiles::kPremise) return;
    const int32_t value = kernel::ToLong(text.substr(digits, letter.start - digits));
    SLGRemoveLetterItem(match_.letters, {.number = static_cast<uint16_t>(value),
                                         .letter = text[letter.start],
                                         .level = number.element.level,
                                         .tag = number.element.tag,
                                         .token = instance_.request.tokens[letter.token].index});
  }

  const settings::UnusedText& entry_;
  const SLGInstance& instance_;
  SLGMatch& match_;
  Collection& pieces_;
  size_t counted_ = 0;  // with those of which nothing was taken
  bool is_over_ = false;
};

// An operator is still to choose below a partial match, and what is left over helps with that.
template <typename Apply>
void ForEachFinishedMatch(SLGInstance& instance, Apply apply) {
  const auto visit = [&](SLGMatch& match) {
    const bool is_open =
        instance.options.verification && (match.result_flags & ResultFlags::kPartial) != 0;
    if (is_open || match.map.empty()) return;
    // Both FindPair and the test of the first entry depend on this order.
    SLGSortMap(match.map);
    apply(match);
  };
  visit(instance.search.best);
  std::ranges::for_each(instance.search.alternatives, visit);
}

}  // namespace unused_text
}  // namespace
}  // namespace matching

void SLGTextInsertUnmatched(SLGMatch& match, const SLGInstance& instance,
                            const settings::TextInsertion& entry) {
  using namespace matching::unused_text;
  constexpr uint16_t kOnlyNew = 0, kInFront = 1;
  KXAllocating what("SLG: Unable to extend tag for unmatched text insertion");
  const SLGMapEntry* pair = FindPair(match.map, entry.first, entry.second);
  Collection pieces(instance, match, entry.target);
  std::string current;
  // ReadTarget comes first in the condition because it also fills in the current text, which the
  // other modes need below.
  if (pair == nullptr || (pieces.ReadTarget(current) && entry.mode == kOnlyNew)) return;

  const SLGMapEntry &first = pair[0], &second = pair[1];
  // Without this option only tokens that lie wholly between the two entries are taken, and the
  // unmapped ends of the entries' own tokens stay unused.
  const bool takes_parts = instance.options.EnhancePartSpent;
  if (takes_parts) pieces.Add(pieces.Tail(first, second));
  for (size_t token = first.token + size_t{1}; token < second.token; ++token) {
    pieces.Add(pieces.Whole(token));
  }
  if (takes_parts && second.token > first.token) pieces.Add(pieces.Head(second));
  // Too many pieces cancel the insertion altogether; the surplus is not merely cut off. The
  // entries first and second must not be used after Store, which adds to the map and sorts it.
  if (pieces.size() > entry.pieces || match.map.size() >= matching::MapLimit(instance)) return;
  entry.mode == kInFront ? pieces.Store({}, current) : pieces.Store(current);
}

void SLGTextRetainUnused(const settings::UnusedText& entry, const SLGInstance& instance,
                         SLGMatch& match) {
  using namespace matching::unused_text;
  KXAllocating what("SLG: Unable to extend tag for retained text");
  Collection pieces(instance, match, entry.target);
  std::string current;
  // Retained text never replaces or extends a target that the record already has.
  if (match.map.empty() || pieces.ReadTarget(current)) return;

  Retention retention(entry, instance, match, pieces);
  const SLGMapEntry* pair = FindPair(match.map, entry.first, entry.second);
  // The side says where to look. Below 0 it is the text in front of the whole map, which requires
  // the second element to be the first one mapped. At 0 it is the text between the pair.
  if (entry.side < 0 && kernel::ElementsAgree(match.map.front().element, entry.second)) {
    retention.TakeBefore(match.map.front());
  } else if (entry.side == 0 && pair != nullptr) {
    retention.TakeBetween(pair[0], pair[1]);
  }
  if (pieces.size() == 0) return;
  pieces.Store();
  // Reached only when text was really stored, so the flags tell that the match holds retained
  // text.
  SLGAddMatchFlagExt(instance, match.element_flags, entry.matchFlags, 0);
}

void SLGTextInsertUnmatchedAll(SLGInstance& instance) {
  matching::unused_text::ForEachFinishedMatch(instance, [&](SLGMatch& match) {
    // The order of the settings matters: what one entry stores joins the map, and can part a pair
    // or fill a target that a later entry asks for.
    for (const settings::TextInsertion& entry : instance.Settings().retention.insertions) {
      SLGTextInsertUnmatched(match, instance, entry);
    }
  });
}

void SLGTextRetainUnusedAll(SLGInstance& instance) {
  using namespace matching;
  unused_text::ForEachFinishedMatch(instance, [&](SLGMatch& match) {
    for (const settings::UnusedText& entry : instance.Settings().retention.retainUnused) {
      const bool needs_sure_match = (entry.flags & UnusedTextFlags::kOnlyWhenSure) != 0;
      // Skips only this setting; those without the flag still apply to a less certain match.
      if (needs_sure_match && match.figures.confidence != kHighConfidence) continue;
      SLGTextRetainUnused(entry, instance, match);
    }
  });
}
