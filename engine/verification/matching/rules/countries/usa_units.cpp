// The last steps down to an American address: to the flat that scoring could not tell from the
// input, as the 5 of "200 Main St 5", and to the only firm or box at a match.
#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/rules/countries/usa.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "engine/verification/matching/scoring/position/typed_numbers.h"

namespace matching {
namespace {

namespace usa_units {

constexpr DDFElementCode kNumber = "P11"_element, kBoxNumber = "P12"_element, kUnit = "P21"_element,
                         kStreet = "S11"_element;

// Both flag words carry a mark for a partial match, so they are cleared together; a match with one
// cleared and the other set would contradict itself.
void MakeWhole(SLGMatch& match) {
  match.match_flags &= ~MatchFlags::kPremisePartial;
  match.result_flags &= ~ResultFlags::kPartial;
}

// --- Between equal matches.

bool SLGTextInInputTokens(const Tokens& tokens, std::string_view text) {
  // The text has to be found within a single token. A unit whose words are spread over two tokens
  // does not count.
  return std::ranges::any_of(tokens, [&](const SLGToken& token) {
    return kernel::FindWords(token.text, text) != text.npos;
  });
}

// Counts the candidates whose unit occurs in the input and acts only if there is exactly one. With
// none or with two, the best match and all alternatives stay as they were.
void ChooseByUnit(SLGInstance& instance) {
  SearchState& search = instance.search;
  const Trace& trace = instance.trace;
  trace.Tell(
      "\n\nMultiple match found: checking to see if results can be refined through string "
      "matching on subpremise...\n");

  SLGMatch* chosen = nullptr;
  int exact = 0;
  std::string unit;
  // Index 0 stands for the best match and i for alternatives[i - 1], hence the <= in the bound.
  // The loop ends at the second hit, as two can no longer decide anything, so the count told below
  // is 2 at most.
  for (size_t i = 0; i <= search.alternatives.size() && exact < 2; ++i) {
    SLGMatch& match = i == 0 ? search.best : search.alternatives[i - 1];
    SLHGetElementText(match.data, kUnit, unit);
    if (unit.empty() || !SLGTextInInputTokens(instance.request.tokens, unit)) continue;
    trace.Tell("Exact Match found at %u\n", match.position);
    chosen = &match;
    ++exact;
  }

  if (exact == 1) {
    trace.Tell("\nSingle exact match found and will be returned\n\n");
    // The chosen match may lie in the vector of alternatives, so it has to be moved out before
    // that is cleared. The comparison keeps the best match from being moved onto itself.
    if (chosen != &search.best) search.best = std::move(*chosen);
    search.best_position = search.best.position;
    search.alternatives.clear();
  } else if (exact == 0) {
    trace.Tell("\nNo matches found - original multiple match will be returned\n\n");
  } else {
    trace.Tell("\n%d matches found - original multiple match will be returned\n\n", exact);
  }
}

// --- Below the only match.

// The map entry that the number at the end of the street's token would have as a flat.
std::optional<SLGMapEntry> SLGCountryUSAUnmappedSubpremise(const SLGInstance& instance,
                                                           const SLGMatch& match) {
  constexpr uint16_t kExactScore = 100;
  const SLGMapEntry *number = FindEntry(match.map, kNumber),
                    *street = FindEntry(match.map, kStreet), *unit = FindEntry(match.map, kUnit);
  // The number and the street have to come from the same token, and both have to score well enough
  // by themselves. Otherwise the number at the end might be the house number, or belong to a
  // street that is itself in doubt.
  const bool is_house_sure =
      number != nullptr && street != nullptr && number->token == street->token &&
      SLGScoreReachesThreshold(instance, kNumber, match.figures.premise.total, /*close=*/true) &&
      SLGScoreReachesThreshold(instance, kStreet, match.figures.street.total, /*close=*/true);
  // Both pointers lead into the same map, so comparing them compares the places of the entries. A
  // unit that stands ahead of the house number rules out another one at the end.
  if (!is_house_sure || (unit != nullptr && unit < number)) return std::nullopt;

  const std::string_view text = instance.request.tokens[number->token].text;
  const size_t digits = kernel::SkipBackWhile(text, text.size(), kernel::IsDigit);
  // In "200 Main St 5" the digits at the end start at 12 and the text has 13 characters, so there
  // is a number, and the blank at 11 sets it apart. "Main St 5B" ends in no digit, and in "Main St
  // A5" no blank stands before the 5.
  if (digits == text.size() || !kernel::IsSpace(CharAt(text, digits - 1))) return std::nullopt;
  const Gaps& gaps = ListGaps(instance.request.tokens, match.map, instance.scratch.gaps);
  // No entry of the map may have used the number: the gap has to begin at or before its first
  // digit and reach the end of the token.
  const bool is_left_over = std::ranges::any_of(gaps, [&](const Gap& gap) {
    return gap.token == number->token && gap.from <= digits && gap.to == text.size();
  });
  const house_numbers::TypedNumbers numbers(*instance.options.habits, text);
  const house_numbers::Number* last = numbers.At(digits);
  const bool is_floor = last != nullptr && last->counts == house_numbers::Counts::kFloor;
  if (is_floor || !is_left_over) return std::nullopt;

  // The last character is inclusive, hence the size less one: the 5 of "200 Main St 5" gives 12
  // for both ends.
  return SLGMapEntry{
      .token = number->token,
      .score = kExactScore,
      .characters = {static_cast<uint8_t>(digits), static_cast<uint8_t>(text.size() - 1)},
      .element = kUnit};
}

// Chooses the flat in a record whose run holds it.
bool SLGRangeHoldsNumber(LL2Data& record, std::string_view number) {
  LL2Range* range = LL2GetRangeOfData(record);
  for (size_t i = 0; range != nullptr && i < range->items.size(); ++i) {
    const LL2RangeItem& run = range->items[i];
    // The first numeric run of units decides. If the number is not a member of it, the answer is
    // no, and later runs are not tried.
    if (!run.bIsNumeric || !SameElement(datafiles::ElementOf(run), kUnit)) continue;
    const uint32_t member = datafiles::MemberOfText(*range, run, number);
    if (member == datafiles::kNoMember) return false;
    datafiles::ChooseMember(*range, member);
    return true;
  }
  return false;
}

// Tries the whole name of the unit, then its sub-item 1, and only then the run. The order matters
// because the last test changes the record when it succeeds: it chooses the member.
bool IsFlatOfNumber(LL2Data& record, std::string_view number) {
  const std::string_view unit = datafiles::ElementName(record, kUnit);
  return unit == number || datafiles::SubItem(unit, 1) == number ||
         SLGRangeHoldsNumber(record, number);
}

// The first flat of that number becomes the match's record, and ends the scan. "Ste 2" is no Fl 2.
KXStatus SLGCountryUSASubpremiseScanCallback(SLGInstance& instance, const LL2ScanHit& hit,
                                             std::string_view number, const SLGMapEntry& entry) {
  const uint32_t position = SLGGetLastPosition(*hit.data);
  LL2Data& record = instance.scratch.node;
  RETURN_IF_ERROR(instance.data.tree->GetDataAt(position, &record));
  // The flat is tested first, so a run has already been narrowed to the member when the second
  // test looks at the record. Returning 0 lets the scan go on, and the best match is still
  // untouched then.
  if (!IsFlatOfNumber(record, number) || GivesUnitToOther(instance, record, {&entry, 1})) return 0;
  instance.search.best.data = record;
  instance.search.best.position = position;
  return kStopSearch;
}

// The tree answers 0 when it has found a child. Only that answer counts here; the child's position
// is dropped.
bool SLGDataHasChild(const LL2Search& tree, uint32_t position) {
  uint32_t child = 0;
  return tree.Tree().FirstChild(position, &child) == 0;
}

// Scans below the matched record for the number left over at the end of the street's token. Until
// the callback accepts a flat the match is not changed, so a scan without a hit leaves it as it
// was.
KXStatus LookForUnitBelow(SLGInstance& instance) {
  SLGMatch& best = instance.search.best;
  const Trace& trace = instance.trace;
  const uint32_t start = best.position;
  if (start == 0 || best.usa.unit_matched || !SLGDataHasChild(*instance.data.tree, start)) return 0;
  const std::optional<SLGMapEntry> entry = SLGCountryUSAUnmappedSubpremise(instance, best);
  if (!entry) return 0;

  const std::string number =
      instance.request.tokens[entry->token].text.substr(entry->characters.first);
  trace.Tell("Scanmatch on possible unmapped subpremise: %s, from %u\n", number.c_str(), start);
  LL2ScanRequest scan{.search = instance.data.tree.get(),
                      .kind = datafiles::ScanKind::kAddresses,
                      .start = start,
                      .text = number,
                      .whole_words = true};
  scan.callback = [&](const LL2ScanHit& hit) {
    return SLGCountryUSASubpremiseScanCallback(instance, hit, number, *entry);
  };
  // Here kStopSearch means success, since the callback returns it once it has stored the flat. Any
  // other status means that no flat was taken, and goes back to the caller by way of EndOfWalk.
  if (const KXStatus status = LL2Dispatch(scan); status != kStopSearch) return EndOfWalk(status);

  // The callback has replaced the record and position of the best match, but not the copy of the
  // position in the search, nor the map. Both are brought into line here, and the map is sorted
  // again because the new entry was added at its end.
  instance.search.best_position = best.position;
  best.map.push_back(*entry);
  SLGSortMap(best.map);
  best.match_flags &= ~(MatchFlags::kStreetPartial | MatchFlags::kPlacePartial);
  if (SLGIsPositionFlag4000(best.data, best.position)) MakeWhole(best);
  trace.Tell("\nScanmatch has returned a better match at %u\n", best.position);
  return 0;
}

}  // namespace usa_units
}  // namespace
}  // namespace matching

// Chooses between equal matches or looks below a single one, but does not do both in one call: a
// match that ChooseByUnit has singled out is not searched for flats afterwards.
KXStatus SLGCountryUSARefineBySubpremise(SLGInstance& instance) {
  if (!instance.search.best.HasRecord()) return 0;
  if (instance.search.alternatives.empty()) return matching::usa_units::LookForUnitBelow(instance);
  matching::usa_units::ChooseByUnit(instance);
  return 0;
}

KXStatus SLGCountryUSADescendToChild(SLGInstance& instance) {
  using namespace matching;
  using namespace matching::usa_units;
  SLGMatch& best = instance.search.best;
  const uint32_t position = SLGGetLastPosition(best.data);
  if (position == 0 || !instance.search.alternatives.empty()) return 0;

  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  uint32_t child = 0, other = 0;
  // The tree returns something other than 0 when there is no such node. So the record must not be
  // a range, must have a first child, and that child must have neither a sibling nor children. A
  // building with two firms therefore stays a building.
  const bool has_only_leaf =
      tree.Object(position) != datafiles::kRange && tree.FirstChild(position, &child) == 0 &&
      tree.NextSibling(child, &other) != 0 && tree.FirstChild(child, &other) != 0;
  if (!has_only_leaf) return 0;

  LL2Data& record = instance.scratch.node;
  RETURN_IF_ERROR(instance.data.tree->GetDataAt(child, &record));
  const bool is_box =
      tree.Object(child) == datafiles::kPremise && SLGHasElement(record, kBoxNumber);
  if (!is_box && tree.Object(child) != datafiles::kOrganisation) return 0;

  best.data = record;
  best.position = instance.search.best_position = child;
  MakeWhole(best);
  // The minimum can only lower the confidence, so a box reached this way has average confidence at
  // best, while a firm keeps what the match had.
  if (is_box) best.figures.confidence = std::min(best.figures.confidence, kAverageConfidence);
  return 0;
}
