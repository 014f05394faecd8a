/*
 * Gathers the identifiers of streets, kinds of box and localities while the search runs, and later
 * scores them as answers of their own. SLGPartialNoteCandidate finds the identifier that belongs
 * to a position and, in the exact stage of a certified search, puts it in one of two lists in
 * search.aus_lists. SLGCountryAUSDeliveryIdStage takes the list of its stage and hands the
 * positions to an IdTrial, which scores them in the shared scratch match and stores a winner as
 * search.best. The lists must be filled before that stage runs.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include <algorithm>
#include <tuple>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/scoring/choice/decision.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"

namespace matching::australia {
namespace {

// What differs between the two levels, so that one IdTrial can serve both. The code tells the
// levels apart by the address of the constant, so a level has to be passed by reference: a copy of
// kLocalityIds would no longer be recognised.
struct IdLevel {
  const char* label;
  const char* rule_label;
  std::vector<uint32_t> AustralianLists::*positions;
  SearchType type;
  MaskKind mask;
  uint32_t objects_below;  // a record with one of them is no identifier of this level
  const char* refusal;
  const char* allocation;
};
constexpr IdLevel kGroupIds = {"GroupDID",
                               "StopAtGroupDID",
                               &AustralianLists::group_ids,
                               SearchType::kStreetPartial,
                               MaskKind::kStreetPartial,
                               ObjectBit(datafiles::kPremise),
                               "Can't score position containing premise data\n",
                               "SLG: Group DID allocation"};
constexpr IdLevel kLocalityIds = {
    "LocalityDID",
    "StopAtLocalityDID",
    &AustralianLists::locality_ids,
    SearchType::kPlacePartial,
    MaskKind::kPlacePartial,
    ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox),
    "Can't score position containing premise, street or po box data\n",
    "SLG: Locality DID allocation"};

void ListId(AustralianLists& lists, const IdLevel& level, uint32_t position) {
  KXAllocating what(level.allocation);
  std::vector<uint32_t>& positions = lists.*level.positions;
  // A second entry for a position would be scored against its own stored match. The two would be
  // equivalent, and the confidence would drop to average for no reason.
  if (std::ranges::count(positions, position) == 0) positions.push_back(position);
}

// --- What was typed in the place of an address.

// Takes the box, or else the street, from a stretch of the input. When whole addresses are being
// cleaned the record gets its text, as the identifier is good for any such.
bool TakeDeliveryType(const SLGInstance& instance, LL2Data& record, Map& map,
                      const TokenStretch& piece) {
  KXAllocating what("SLG: Unable to store postal delivery/street type for AUS Locality DID");
  const bool keeps_text = instance.request.search_mode == SearchMode::kAddress;
  // A typed box decides the matter alone: if its number fails, no street is tried. The stage has
  // already turned away input with several box types, so the lowest bit is the one that is set.
  if (instance.request.box_types != 0) {
    const uint16_t type = SLGLowestBitIndex(instance.request.box_types);
    const auto number = SLGTokensHoldObject(instance, map, type, piece);
    if (!number || !kernel::HasDigit(*number)) return false;
    if (keeps_text) SLHAddElementText(record, false, {datafiles::kPoBox, 0, type}, *number);
    return true;
  }
  if (instance.search.stage != AusStage::kLocality) return false;

  const auto street =
      SLGMatchTextInTokens(instance, map, piece, {.longest_name = kLongestTokenText});
  if (street && keeps_text) {
    SLHAddElementText(record, false, "S11"_element,
                      street->name + datafiles::kNextItem + std::string(street->descriptor));
  }
  return street.has_value();
}

// Tries what was typed before the locality.
bool SLGCountryAUSDeliveryTypeCheck(const SLGInstance& instance, LL2Data& record, Map& map) {
  if (map.empty()) return false;
  const SLGMapEntry* place = FindEntryOfObject(map, datafiles::kPlace);
  // The stretch ends just before the locality. Without a mapped locality, the last entry of the
  // map takes its role.
  const SLGMapEntry& end = place != nullptr ? *place : map.back();
  return TakeDeliveryType(instance, record, map,
                          {.last_token = end.token, .end = end.characters.first - size_t{1}});
}

// --- The choice.

bool IsBetterId(const Figures& own, const Figures& best) {
  if (own.score > best.score) return true;
  if (own.mismatches != best.mismatches) return own.mismatches < best.mismatches;
  if (own.deficit != best.deficit) return own.deficit < best.deficit;
  if (own.input_coverage != best.input_coverage) return own.input_coverage > best.input_coverage;
  return own.data_coverage > best.data_coverage || own.exact_mappings > best.exact_mappings ||
         own.aliases < best.aliases || own.item_distance < best.item_distance;
}

// Tries the identifiers of one level against the best match. The record and the match are scratch
// buffers that the next Score overwrites, so a winner has to be stored before that. One object has
// to last for the whole stage, as has_passed_ remembers whether the match of the earlier stages is
// gone.
class IdTrial {
 public:
  IdTrial(SLGInstance& instance, const IdLevel& level)
      : instance_(instance),
        level_(level),
        record_(instance.data.finders->candidate),
        match_(instance.scratch.candidate_match) {}

  KXStatus Try(uint32_t position) {
    bool passes = false;
    RETURN_IF_ERROR(Score(position, &passes));
    if (!passes) return 0;
    // The check comes first because it also writes a typed box into the record, and a group needs
    // that as well. Its answer counts for a locality alone; a group goes on to the comparison
    // whatever the answer is.
    if (!SLGCountryAUSDeliveryTypeCheck(instance_, record_, match_.map) &&
        &level_ == &kLocalityIds) {
      TellOfLevel("\n", " not acceptable - valid street/postal delivery type not found\n");
    } else if (BeatsBest()) {
      Store(position);
    }
    return 0;
  }

  // Another town of that name may have the street too, and no identifier for it.
  KXStatus TryRival(uint32_t street) {
    bool passes = false;
    RETURN_IF_ERROR(Score(street, &passes));
    if (passes && IsEquivalent(match_.figures, instance_.search.best.figures)) DoubtBest();
    return 0;
  }

  void TellOfLevel(const char* before, const char* after) const {
    instance_.trace.Tell("%s%s%s", before, level_.label, after);
  }

 private:
  // Fills record_ and match_, and sets passes for a position that may compete. A refusal returns 0
  // and leaves passes alone, so the caller has to start it as false.
  KXStatus Score(uint32_t position, bool* passes) {
    const Trace& trace = instance_.trace;
    if (trace.On())
      trace.Print("%s%s position: %u\n", trace.Detail() ? "\n" : "", level_.label, position);
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &record_));
    if ((SLGElementObjectBits(record_) & level_.objects_below) != 0) {
      instance_.trace.Tell("%s", level_.refusal);
      return 0;
    }

    SLGMatchClear(match_);
    SLGElementStateTable& states = instance_.scratch.candidate_states;
    PositionScoring scoring = {.position = position, .type = level_.type};
    RETURN_IF_ERROR(SLGScorePosition(instance_, record_, match_, states, scoring));
    if (match_.figures.score == 0 ||
        !RuleHolds(instance_, level_.rule_label, instance_.CurrentStage().StopAt,
                   {states, record_, match_.map})) {
      return 0;
    }

    ChargeForInput(scoring);
    *passes = true;
    return 0;
  }

  void ChargeForInput(const PositionScoring& scoring) {
    Figures& figures = match_.figures;
    const OutOfOrder order =
        SLGMapCountOutOfOrder(instance_, match_.map, match_.match_flags, level_.mask);
    figures.mismatches += order.charged;
    // This assigns the deficit and does not add to it, so the charge for an unmatched number has
    // to come after it.
    figures.deficit = SLGScoreUnmatchedInput(instance_, record_, match_, level_.mask);
    if (scoring.unmatched_number) ChargeUnmatchedNumber(instance_, match_, level_.mask);
    // The identifier of a street serves a house that the data lack, but nobody knows that house.
    constexpr uint32_t kUnknownInput = MatchFlags::kUnusedText | MatchFlags::kLeadingNumber |
                                       MatchFlags::kInnerNumber | MatchFlags::kPremiseSuffix;
    // With a deficit of 0 and nothing out of order, a single flag such as kLeadingNumber still
    // brings the confidence down to average.
    const bool is_whole =
        figures.deficit == 0 && order.charged == 0 && (match_.match_flags & kUnknownInput) == 0;
    figures.confidence = is_whole ? kHighConfidence : kAverageConfidence;
  }

  // The first identifier that passes takes the place of whatever the earlier stages have left.
  bool BeatsBest() {
    SLGMatch& best = instance_.search.best;
    // std::exchange gives the old value and sets the flag, so the clearing happens once. It comes
    // before the comparison, so that the first identifier competes with an empty match and not
    // with a leftover that may score higher.
    if (!std::exchange(has_passed_, true)) SLGMatchClear(best);
    if (IsBetterId(match_.figures, best.figures)) {
      return SLGBestDecideBetter(instance_, {match_, record_}, Contender(best),
                                 {.exact_secondary = false});
    }
    // Another town of that name has the street too.
    if (IsEquivalent(match_.figures, best.figures)) DoubtBest();
    return false;
  }

  // The minimum leaves a confidence that is already lower as it is.
  void DoubtBest() {
    uint16_t& confidence = instance_.search.best.figures.confidence;
    TellOfLevel("\n[Equivalent best ", " match located]\n\n");
    confidence = std::min(confidence, kAverageConfidence);
  }

  void Store(uint32_t position) {
    TellOfLevel("\n[", " address stored as best match to date]\n");
    const bool counts_as_address =
        instance_.options.DIDMatchesFull || instance_.request.search_mode == SearchMode::kPostcode;
    // The flags go on match_ before StoreAsBest takes it over. The result flags are replaced as a
    // whole, while the match flags from scoring are kept.
    if (!counts_as_address) {
      match_.result_flags = ResultFlags::kPartial;
      match_.match_flags |=
          &level_ == &kGroupIds ? MatchFlags::kStreetPartial : MatchFlags::kPlacePartial;
    }
    instance_.search.may_stop = true;
    instance_.search.best_is_ambiguous = false;
    StoreAsBest(instance_, match_, record_, position);
  }

  SLGInstance& instance_;
  const IdLevel& level_;
  LL2Data& record_;
  SLGMatch& match_;
  bool has_passed_ = false;
};

}  // namespace
}  // namespace matching::australia

matching::australia::PointKind SLGCountryAUSPointKind(const LL2Data& record) {
  constexpr uint16_t kLetterVariant = 1;
  std::string letter;
  // A record without an identifier has no kind, which is no error.
  (void)datafiles::CodeText(record, datafiles::CodeScheme::kIdentifier, kLetterVariant, 0, &letter);
  return static_cast<matching::australia::PointKind>(kernel::CharAt(letter, 0));
}

// Works out which tree position stands for a street, a kind of box or a locality. Say High Street
// is at 500 and its first child, 501, is a placeholder with houses after it: id becomes 501,
// is_alone is false, and the exact stage of a certified search that is no verification lists 501
// in group_ids. Without such a child, 500 itself is added as a partial and the note stays as the
// caller set it.
KXStatus SLGPartialNoteCandidate(SLGInstance& instance, const LL2Data* record, uint32_t position,
                                 matching::australia::DeliveryIdNote& note) {
  using namespace matching;
  using namespace matching::australia;
  const uint32_t objects = record ? SLGElementObjectBits(*record) : ObjectBit(datafiles::kPlace);
  const auto holds = [&](uint16_t object) { return (objects & ObjectBit(object)) != 0; };
  const bool is_group_point = record && SLGCountryAUSPointKind(*record) == PointKind::kGroup;
  // A firm or a box is an address, though it has no premise.
  const bool is_address = holds(datafiles::kPremise) || holds(datafiles::kOrganisation) ||
                          (holds(datafiles::kPoBox) && !is_group_point);
  const bool is_group = holds(datafiles::kStreet) || holds(datafiles::kPoBox);
  if (is_address || (!is_group && !holds(datafiles::kPlace))) return 0;

  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  // The mark is a bit in the number itself, and would spoil the tree lookups and the comparison of
  // id with position.
  position &= ~datafiles::kPositionMark;
  uint32_t id = position, sibling = 0;
  if (!is_group_point && tree.Object(position) != datafiles::kPlaceholder) {
    const KXStatus moved = tree.FirstChild(position, &id);
    RETURN_IF_ERROR(EndOfWalk(moved));
    // Having no child is no error, so moved can be other than 0 here. It is tested first, as id
    // names no child in that case.
    if (moved != 0 || tree.Object(id) != datafiles::kPlaceholder) {
      return SLGPartialAddPosition(instance, objects, position);
    }
  }

  const KXStatus moved = tree.NextSibling(id, &sibling);
  RETURN_IF_ERROR(EndOfWalk(moved));
  // The note is written before the stage is looked at, so stages that add no partial for an
  // identifier still get it.
  note = {.is_id = true, .is_alone = moved != 0};

  const Options& options = instance.options;
  const uint16_t stage = instance.search.stage;
  if (stage != AusStage::kExact && stage != AusStage::kTolerant) return 0;
  // An operator wants to choose from the houses of the street, which its identifier does not have.
  if (options.verification && !options.DIDMatchesFull) {
    return id == position ? 0 : SLGPartialAddPosition(instance, objects, position, true);
  }
  if (stage == AusStage::kExact && options.Certification) {
    ListId(instance.search.aus_lists, is_group ? kGroupIds : kLocalityIds, id);
  }
  return SLGPartialAddPosition(instance, objects, id);
}

KXStatus SLGCountryAUSDeliveryIdStage(SLGInstance& instance) {
  using namespace matching::australia;
  const IdLevel& level =
      instance.search.stage == matching::AusStage::kGroup ? kGroupIds : kLocalityIds;
  IdTrial trial(instance, level);
  if (SLGHasSeveralBits(instance.request.box_types)) {
    trial.TellOfLevel("\n", " not acceptable - multiple postal delivery types supplied\n");
    return 0;
  }
  for (const uint32_t position : instance.search.aus_lists.*level.positions) {
    RETURN_IF_ERROR(trial.Try(position));
  }
  if (&level != &kGroupIds || !instance.search.may_stop) return 0;
  const std::vector<uint32_t>& with_id = instance.search.aus_lists.group_ids;
  for (const uint32_t street : instance.search.partials.streets) {
    // Those in group_ids have been through Try. The winner among them would be found equivalent to
    // itself and lose its high confidence.
    if (std::ranges::count(with_id, street) == 0) RETURN_IF_ERROR(trial.TryRival(street));
  }
  return 0;
}
