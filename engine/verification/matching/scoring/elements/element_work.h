// What the files of this folder share while they fill the match matrix. Nothing outside it needs
// this header.
#pragma once

#include <array>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/elements/element_score.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"

namespace matching {

// Bits of NamesTolerance.
struct NameOptions {
  static constexpr uint16_t kInexact = 1;      // a name may score below 100
  static constexpr uint16_t kInitials = 2;     // an initial matches a whole name
  static constexpr uint16_t kAliases = 4;      // the data's other forms of a name count
  static constexpr uint16_t kTitleGender = 8;  // any title of the same gender matches
};

// All that the settings say about one element, looked up once and not for every record.
struct ElementTraits {
  static constexpr int kNotListed = -1;

  uint16_t close = 0, exact = 0;  // thresholds
  // A score below this changes nothing, so it need not be worked out; 0 where any score may count.
  uint16_t least_useful = 0;
  int rank = kNotListed;  // in the order of typed addresses

  // Bits by SearchType.
  uint8_t not_scored = 0;
  bool not_scored_in_steps = false;

  // Whether the list of that name holds the element.
  bool PremMismatchDontHitScore = false, ScoreDontMask = false, ScoreContinue = false;
  bool CheckSubItemOrder = false, ScorePAFAbbreviations = false, ScoreInputAbbreviations = false;
  bool ScoreSkipWords = false, ScoreSkipCareOf = false, ScoreNumMatchAlways = false;
  bool ScoreOrgSpecial = false, GenderMatch = false, SmallStringExact = false;
  bool CheckUnmatchedNumerics = false, ScoreCountMappedChars = false;
  bool ScoreCountUnmappedChars = false;

  // Per cent. Without a private weight the names behind kNextName are not scored.
  int public_alias_weight = kFullScore, private_alias_weight = kNotListed;
  size_t most_units = SIZE_MAX;  // DontScoreLongStrings
  uint16_t strict_singles = 0;   // ScoreStrictSingleEquivs
  const settings::CoverageDowngrade* coverage = nullptr;
};

// For a scored element. The reference lasts until the threshold set changes.
const ElementTraits& TraitsOf(SLGInstance& instance, const DDFElementCode& element);

// Whether the client lets the token be that element at all.
bool TokenMayBe(const SLGToken& token, const DDFElementCode& element);

// Units of a token from the first up to, but without, the end.
struct UnitRange {
  uint8_t first = 0, end = 0;

  bool empty() const { return first >= end; }
  friend bool operator==(const UnitRange&, const UnitRange&) = default;
};

// Which object is heard first when nothing else tells two matches apart; the lowest is.
constexpr int ObjectPrecedence(uint16_t object) {
  // Of premises, ranges, organisations, streets, postcodes, boxes and places.
  constexpr uint8_t kPrecedence[] = {1, 9, 0, 2, 3, 9, 4};
  return object < std::size(kPrecedence) ? kPrecedence[object] : 9;
}

}  // namespace matching

// A row of the match matrix: one text of the record, or one sub-item of it.
struct SLGScoreEntry {
  DDFElementCode element = {};  // its item is kAnyElement unless the text has several
  uint16_t item = 0;
  uint16_t item_count = 1;     // the entries of one text follow each other
  std::string_view text = {};  // all names of the element; for a run of premises the template
  const matching::ElementTraits* traits = nullptr;

  // Only for a run of premises.
  const LL2Range* range = nullptr;
  const LL2RangeItem* run = nullptr;
  bool holds_member = false;  // the member's number stands in this sub-item of the template
  matching::MemberTextRef own_text = {};  // the member that the record came with

  bool skipped = false;            // not scored in this kind of search
  bool inherited = false;          // it has won a token outright and is not tried on the others
  bool already_matched = false;    // it has won a token and is tried further, but loses ties
  uint16_t rescores = 0;           // on the present token
  matching::UnitRange avoid = {};  // what it has lost there

  bool IsMultiWord() const { return item_count > 1; }
};

// A match that is good enough to claim its characters against other elements.
struct SLGConflictRecord {
  SLGWordMatch* cell = nullptr;
  bool already_matched = false;  // as its entry was then
  bool resolved = false;
  bool done = false;  // resolved as a winner
};

namespace matching {

// A conflict that was won only for the time being: if the loser finds no other place in the input,
// it takes the characters after all.
struct ConflictPair {
  SLGWordMatch* taking = nullptr;
  SLGWordMatch* giving = nullptr;
  UnitRange avoid;
};

// A unit of a text of the record.
struct ValueUnit : SLGEquivLookupResult {
  uint16_t offset = 0;
  uint8_t number = 0;  // among all units of the text
};

// Some units of a value, laid on units of a token from left to right.
struct Alignment {
  uint8_t exact = 0;    // units that follow their predecessor directly, and stand as they should
  uint8_t gaps = 0;     // all other units that were placed
  uint8_t penalty = 0;  // of the gaps together
  uint8_t end_points = 0;
  Span data_span = {}, input_span = {}, characters = {};
  bool range_form = false, equivalent_form = false;  // see SLGWordMatch
  bool loose = false;                                // two different forms of a "*" line matched
  bool by_letters = false;                           // a listed form was found misspelt

  bool empty() const { return exact + gaps == 0; }
};

struct AlignmentNode {
  Alignment alignment;
  int32_t next = -1;  // another node that ends at the same unit of the token
};

// The scores of texts that many records share, such as their town, against the tokens. A key holds
// all that the score depends on, so nothing in the list is ever stale; a newcomer takes the place
// of whatever has the same hash. A slot has no memory before its first use: most instances search
// for one address, which needs few.
class SLGRetainedScoreList {
 public:
  struct Key {
    uint64_t token_serial = 0;
    DDFElementCode element;
    UnitRange avoid;
    uint16_t threshold_set = 0;
    uint16_t circumstances = 0;  // bits for what else has a say
    uint32_t clearings = 0;      // of the list, when the score was kept

    friend bool operator==(const Key&, const Key&) = default;
  };
  struct Slot {
    Key key;
    std::string text;
    SLGWordMatch cell;
    bool box_tried = false;
  };

  // The slot in which that score is, if it is kept at all.
  Slot& SlotFor(const Key& key, std::string_view text);
  void Clear() { ++clearings_; }
  uint32_t Clearings() const { return clearings_; }

 private:
  static constexpr int kSlotBits = 9;
  std::array<std::unique_ptr<Slot>, size_t{1} << kSlotBits> slots_;
  uint32_t clearings_ = 0;
};

struct ElementWork {
  std::vector<SLGScoreEntry> entries;
  std::vector<uint16_t> stack;  // entries that wait to be scored against the present token
  std::vector<SLGConflictRecord> conflicts;
  std::vector<SLGConflictRecord*> rivals;
  std::vector<ConflictPair> pairs, duplicate_pairs;

  // The texts that were read last, which every token asks for in turn.
  struct ReadText {
    std::string text;
    std::vector<ValueUnit> units;
  };
  std::array<ReadText, 8> read_texts;
  size_t oldest_text = 0;
  std::span<const ValueUnit> value_units;  // of the text at hand
  std::vector<ValueUnit> pass_units;
  std::vector<AlignmentNode> nodes;
  std::string value_text, member_value, member, shortened;
  SLGRetainedScoreList score_cache;

  std::deque<ElementTraits> traits;
  std::array<uint16_t, kScoredElements> traits_of = {};  // the number in `traits` plus 1; 0: unread
  uint16_t traits_threshold_set = 0;
};

// One call of SLGScoreElement.
struct MatrixScoring {
  SLGInstance& instance;
  ElementWork& work;
  SLGMatchMatrix& matrix;
  std::span<SLGToken> tokens;
  ElementScoring& request;
  bool from_left;          // the order in which the tokens are taken
  bool input_has_care_of;  // some address token begins with a care-of word

  SLGScoreEntry& EntryOf(const SLGWordMatch& cell) const { return work.entries[cell.entry]; }
  bool IsClose(const SLGWordMatch& cell) const {
    return cell.scored && cell.score >= EntryOf(cell).traits->close;
  }
  bool IsExact(const SLGWordMatch& cell) const {
    return cell.scored && cell.score >= EntryOf(cell).traits->exact;
  }
  // The number of the token that is taken at that turn.
  size_t TokenAt(size_t turn) const { return from_left ? turn : tokens.size() - 1 - turn; }
};

}  // namespace matching
