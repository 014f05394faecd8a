/*
 * Puts input that matched nothing into an element of the match, chosen by its place between
 * neighbouring map entries or before the first one. A Collection lists the gaps, holds the
 * accepted pieces and writes them to record and map. Retention decides for one RetainUnused entry
 * which pieces it takes and where each is cut; the insertion setting picks its pieces directly.
 * Both look up the pair and read the target first and call Store last, because Store changes the
 * map on which the gaps and the entry numbers rest.
 */
#include "engine/verification/matching/rules/leftovers/unused_text.h"

#include <algorithm>

#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/types/flag_masks.h"
#include "engine/verification/matching/rules/leftovers/retained_tags.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace unused_text {

// Goes back from the end of the piece to a digit that opens a word, then forward over its digits.
// "Flat 12 Rear" shrinks to "12"; in "A12" the digits follow a letter, so nothing is found unless
// the piece itself begins at the 1. When nothing is found the piece stays as it was.
bool SLGTextLastNumber(std::string_view text, Gap& piece) {
  for (uint16_t at = piece.to; at-- > piece.from;) {
    if (!kernel::IsDigit(text[at]) || (at > piece.from && !kernel::IsSpace(text[at - 1]))) continue;
    piece.from = at;
    piece.to = static_cast<uint16_t>(SkipWhile(text.substr(0, piece.to), at, kernel::IsDigit));
    return true;
  }
  return false;
}

// The number of the first entry for the second element that follows one for the first; else 0.
size_t EndOfPair(MapView map, const DDFElementCode& first, const DDFElementCode& second) {
  const auto found = std::ranges::adjacent_find(map, [&](const auto& a, const auto& b) {
    return kernel::ElementsAgree(a.element, first) && kernel::ElementsAgree(b.element, second);
  });
  // The iterator points at the first of the two entries, so 1 is added to number the second. A
  // real result is therefore at least 1, which leaves 0 free to mean that there is no such pair.
  return found != map.end() ? static_cast<size_t>(found - map.begin()) + 1 : 0;
}

// The pieces that are to go into one element of a match.
class Collection {
 public:
  Collection(const SLGInstance& instance, SLGMatch& match, const DDFElementCode& target)
      : instance_(instance), match_(match), target_(WholeElement(target)) {}

  std::string_view TextOf(size_t token) const { return instance_.request.tokens[token].text; }
  std::string_view TextOf(const Gap& piece) const {
    return matching::TextOf(instance_.request.tokens, piece);
  }

  // What is left over between an entry and the one before it.
  Gaps Before(size_t entry, bool with_suffix = false) const {
    const Tokens& tokens = instance_.request.tokens;
    Gaps gaps, pieces;
    // The gaps are worked out from the map as it is now, so a call after Store would give other
    // pieces than one before it.
    ListGaps(tokens, match_.map, gaps);
    for (const Gap& gap : GapsBefore(gaps, entry)) {
      const Gap piece = WordsOf(tokens, gap, with_suffix);
      if (piece.size() > 0) pieces.push_back(piece);
    }
    return pieces;
  }
  bool IsWholeToken(const Gap& piece) const { return piece.size() == TextOf(piece.token).size(); }

  // Each piece becomes one map entry in Store, so the pieces held count as if they were in the map
  // already. With 5 entries, 2 pieces and a limit of 8 the sum is 8 and nothing more is taken;
  // with a limit of 9 a third piece still goes in.
  bool HasRoom() const { return match_.map.size() + pieces_.size() + 1 < MapLimit(instance_); }
  size_t size() const { return pieces_.size(); }

  void Add(const Gap& piece) {
    // A piece that is empty or has no room is dropped without notice, so callers look at size()
    // and not at how many pieces they offered.
    if (piece.size() > 0 && HasRoom()) pieces_.push_back(piece);
  }

  // Whether the record has the target, and with which text.
  bool ReadTarget(std::string& text) const {
    return SLHGetElementText(match_.data, target_, text, TextChoice::kExists);
  }

  // The pieces in the order of the input, between the two texts.
  void Store(std::string_view before = {}, std::string_view behind = {}) {
    // TakeBefore adds its pieces last first; sorting by token brings them back into the order of
    // the input.
    std::ranges::sort(pieces_, {}, &Gap::token);
    std::string text;
    for (const Gap& piece : pieces_) {
      text.append(text.empty() ? "" : " ").append(kernel::Trim(TextOf(piece)));
      match_.map.push_back(RetainedEntry(piece.token, piece.from, piece.to, target_));
    }
    // The new entries were appended at the end. EndOfPair compares neighbours, so the map has to
    // be in order again before the next entry of a setting looks at it.
    SLGSortMap(match_.map);
    LL2Tag& tag = OwnTagOf(match_.data, target_);
    tag.sTagData = std::string(before) + text + std::string(behind);
    tag.wMatchNum = 0;
  }

 private:
  const SLGInstance& instance_;
  SLGMatch& match_;
  const DDFElementCode target_;
  Gaps pieces_;
};

// Chooses the pieces for one entry of RetainUnused.
class Retention {
 public:
  Retention(const settings::UnusedText& entry, const SLGInstance& instance, SLGMatch& match,
            Collection& pieces)
      : entry_(entry), instance_(instance), match_(match), pieces_(pieces) {}

  void TakeBefore(size_t entry) {
    Gaps pieces = pieces_.Before(entry);
    // The piece nearest to the element comes first, so that the allowed number of pieces is spent
    // on the nearest ones.
    std::ranges::reverse(pieces);
    for (const Gap& piece : pieces) {
      if (MayTake(piece)) TakeBackwards(piece);
    }
  }

  void TakeBetween(size_t entry) {
    const SLGMapEntry first = match_.map[entry - 1];
    for (const Gap& piece : pieces_.Before(entry, Has(UnusedTextFlags::kWithinWord))) {
      if (!MayTake(piece)) continue;
      // This has to come before TakeForwards: IsSingleLetter asks that no piece is held yet, and
      // that ends as soon as the letter is added.
      if (piece.token == first.token && IsSingleLetter(piece)) ForgetLetterItem(first, piece);
      TakeForwards(piece);
    }
  }

 private:
  bool Has(uint16_t flag) const { return (entry_.flags & flag) != 0; }
  // Asked anew for each piece, because taking one changes the count, the room and is_over_.
  bool MayTake(const Gap& piece) const {
    return !is_over_ && counted_ < entry_.pieces && pieces_.HasRoom() &&
           (!Has(UnusedTextFlags::kWholeTokens) || pieces_.IsWholeToken(piece));
  }

  void TakeBackwards(Gap piece) {
    ++counted_;
    if (Has(UnusedTextFlags::kLastNumber)) {
      // The whole text of the token is passed because the bounds of a piece count from the start
      // of its token. A piece without a number is skipped but has been counted: with two pieces
      // allowed, "Rear" next to the element uses up one, and the 12 of "Flat 12" before it is
      // still kept.
      is_over_ = SLGTextLastNumber(pieces_.TextOf(piece.token), piece);
      if (!is_over_) return;
    }
    pieces_.Add(piece);
  }

  bool IsSingleLetter(const Gap& piece) const {
    // "B" and "B Rear" pass, "Ba" does not. Once a piece is held, a later letter is treated as
    // ordinary text.
    const std::string_view text = pieces_.TextOf(piece);
    return Has(UnusedTextFlags::kSingleLetter) && pieces_.size() == 0 &&
           kernel::IsAnyLetter(CharAt(text, 0)) && kernel::IsBlankOrEnd(text, 1);
  }

  void TakeForwards(Gap piece) {
    ++counted_;
    if (IsSingleLetter(piece)) {
      // Of "B Rear" just the B is kept, and no further piece is looked at.
      piece.to = piece.from + 1;
      is_over_ = true;
    } else if (Has(UnusedTextFlags::kUpToStreetType)) {
      const std::optional<size_t> type = SLGTextFindRuleWord(instance_, pieces_.TextOf(piece));
      // The offset found counts from the start of the piece: with from at 4 and an offset of 6 the
      // piece ends at 10. Without such a word the piece is taken whole and the next one may
      // follow.
      if (type) piece.to = piece.from + *type;
      is_over_ = type.has_value();
    }
    pieces_.Add(piece);
  }

  // The letter of 12B is no longer one that the match lacks.
  void ForgetLetterItem(const SLGMapEntry& number, const Gap& letter) {
    const std::string_view text = pieces_.TextOf(letter.token);
    // In "12B" the letter stands at 2 and the digits begin at 0, which gives the number 12. If no
    // digit stands right before the letter, both positions are equal and there is nothing to
    // forget.
    const size_t digits = kernel::SkipBackWhile(text, letter.from, kernel::IsDigit);
    if (digits == letter.from || number.element.object != datafiles::kPremise) return;
    const int32_t value = kernel::ToLong(text.substr(digits, letter.from - digits));
    SLGRemoveLetterItem(match_.letters, {.number = static_cast<uint16_t>(value),
                                         .letter = text[letter.from],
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
  instance.search.ForEachMatch([&](SLGMatch& match) {
    if ((instance.options.verification && match.IsPartial()) || match.map.empty()) return;
    SLGSortMap(match.map);
    apply(match);
  });
}

}  // namespace unused_text
}  // namespace
}  // namespace matching

void SLGTextInsertUnmatched(SLGMatch& match, const SLGInstance& instance,
                            const settings::TextInsertion& entry) {
  using namespace matching::unused_text;
  constexpr uint16_t kOnlyNew = 0, kInFront = 1;
  KXAllocating what("SLG: Unable to extend tag for unmatched text insertion");
  const size_t second = EndOfPair(match.map, entry.first, entry.second);
  Collection pieces(instance, match, entry.target);
  std::string current;
  // The target is read as soon as the pair is found, whatever the mode, because Store below needs
  // its present text in `current`.
  if (second == 0 || (pieces.ReadTarget(current) && entry.mode == kOnlyNew)) return;

  for (const matching::Gap& piece : pieces.Before(second)) {
    if (instance.options.EnhancePartSpent || pieces.IsWholeToken(piece)) pieces.Add(piece);
  }
  // Too many pieces mean that none is stored, whereas SLGTextRetainUnused takes as many as its
  // entry allows and leaves the rest.
  if (pieces.size() > entry.pieces || match.map.size() >= matching::MapLimit(instance)) return;
  entry.mode == kInFront ? pieces.Store({}, current) : pieces.Store(current);
}

void SLGTextRetainUnused(const settings::UnusedText& entry, const SLGInstance& instance,
                         SLGMatch& match) {
  using namespace matching::unused_text;
  KXAllocating what("SLG: Unable to extend tag for retained text");
  Collection pieces(instance, match, entry.target);
  std::string current;
  // The test for an empty map also protects the access to its first entry below.
  if (match.map.empty() || pieces.ReadTarget(current)) return;

  Retention retention(entry, instance, match, pieces);
  const size_t second = EndOfPair(match.map, entry.first, entry.second);
  // For text before the pair, the second element must itself be the first entry of the map, so
  // that nothing matched stands in front of it.
  if (entry.side < 0 && kernel::ElementsAgree(match.map.front().element, entry.second)) {
    retention.TakeBefore(0);
  } else if (entry.side == 0 && second > 0) {
    retention.TakeBetween(second);
  }
  // With nothing taken, the record, the map and the flags stay as they were.
  if (pieces.size() == 0) return;
  pieces.Store();
  SLGAddMatchFlagExt(instance, match.element_flags, entry.matchFlags, 0);
}

void SLGTextInsertUnmatchedAll(SLGInstance& instance) {
  matching::unused_text::ForEachFinishedMatch(instance, [&](SLGMatch& match) {
    for (const settings::TextInsertion& entry : instance.Settings().retention.insertions) {
      SLGTextInsertUnmatched(match, instance, entry);
    }
  });
}

void SLGTextRetainUnusedAll(SLGInstance& instance) {
  using namespace matching;
  unused_text::ForEachFinishedMatch(instance, [&](SLGMatch& match) {
    // A target that one entry fills is no longer free for a later one, so the order of the setting
    // decides which entry gets it.
    for (const settings::UnusedText& entry : instance.Settings().retention.retainUnused) {
      const bool needs_sure_match = (entry.flags & UnusedTextFlags::kOnlyWhenSure) != 0;
      if (needs_sure_match && match.figures.confidence != kHighConfidence) continue;
      SLGTextRetainUnused(entry, instance, match);
    }
  });
}
