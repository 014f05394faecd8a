/*
 * Searches the tree below a step for the texts of the premise stack and judges each hit while the
 * scan is running. SLGScanBelowForPremises builds the request, and the scan calls a ScanMatch,
 * which works out the address of the hit, notes what may serve as a partial match and sends new
 * addresses on to be scored. A hit that ends at no address is noted as a partial match at most.
 * Texts, elements and the record in work lie in the finders of the instance, so one scan must be
 * over before the next begins. SLGPrepareScans lays down the abbreviations beforehand.
 */
#include "engine/verification/matching/scoring/descent/premise_scan.h"

#include <algorithm>
#include <functional>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/rules/suppression/sets.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// From the node that was found up to below the step.
using ScanPath = std::span<const LL2MatchItem>;

// The flag for a delivery point is not among these: it tells where an address ends, and nothing
// about what was typed.
bool FitsText(const LL2MatchItem& item) {
  constexpr uint32_t kFits =
      datafiles::kMatchWhole | datafiles::kMatchWords | datafiles::kMatchNumber;
  return (item.flags & kFits) != 0;
}
bool FitsWhole(const LL2MatchItem& item) { return (item.flags & datafiles::kMatchWhole) != 0; }
bool EndsAddress(const LL2MatchItem& item) {
  return (item.flags & datafiles::kMatchDeliveryPoint) != 0;
}

struct ScannedAddress {
  uint32_t position = 0;
  bool leaf = false;
};

// Judges the hits of one scan.
class ScanMatch {
 public:
  ScanMatch(SLGInstance& instance, const Descent& descent, const LL2Data& step)
      : instance_(instance), descent_(descent), step_(step) {}

  KXStatus operator()(const LL2ScanHit& hit) {
    if (hit.items.empty()) return 0;
    ScannedAddress address;
    RETURN_IF_ERROR(SLGScoreScanLeafPosition(hit, &address));
    if (instance_.trace.On()) {
      instance_.trace.Print("%sScanMatch returned: %u\n", instance_.trace.Detail() ? "\n" : "",
                            hit.items.front().position);
    }
    if (!address.leaf) return NoteAsPartial(hit.items);
    RETURN_IF_ERROR(TakeAddress(hit, address.position));
    return TakeAddressAboveSuppression(hit);
  }

 private:
  // A name is scored at the address above it.
  KXStatus SLGScoreScanLeafPosition(const LL2ScanHit& hit, ScannedAddress* address) const {
    const ScanPath path = hit.items;
    *address = {path.front().position, hit.leaf || EndsAddress(path.front())};
    // Climbs over placeholders and names to the first other node. For the path name, name, premise
    // the address is the premise, and the premise's own flag decides whether it is a leaf. If the
    // front is already something else, such as a firm, the loop ends at once and the front stays
    // the address.
    for (size_t i = 0; i < path.size(); ++i) {
      if (path[i].object == datafiles::kPlaceholder) continue;
      if (path[i].object != datafiles::kName) break;

      // Nothing but names up to the end of the path, so the address is not in the path at all. The
      // tree is asked for the parent of the topmost name.
      if (i + 1 == path.size()) {
        address->leaf = true;
        return instance_.data.tree->Tree().Parent(path[i].position, &address->position);
      }
      if (path[i + 1].object != datafiles::kName) {
        *address = {path[i + 1].position, EndsAddress(path[i + 1])};
        break;
      }
    }
    return 0;
  }

  // The path runs upwards, so the last node that passes is the highest. All objects that fit are
  // noted together at that one position; nodes that a suppression set covers add nothing.
  KXStatus NoteAsPartial(ScanPath path) const {
    uint32_t objects = 0, highest = 0;
    for (const LL2MatchItem& item : path) {
      if (!FitsText(item) || SLGSuppSetCoversPosition(instance_, item.position)) continue;
      objects |= ObjectBit(item.object);
      highest = item.position;
    }
    return objects != 0 ? SLGPartialAddPosition(instance_, objects, highest) : 0;
  }

  // When the address itself was not typed whole, or has another floor between it and its house,
  // what was typed above it may be all there is to find.
  KXStatus NotePartialsAbove(ScanPath path) const {
    // The search runs from the top, and base() points just past the highest node that was typed.
    // For a flat that fits whole, a floor that was not typed and a typed house, the range holds
    // all three; the floor breaks all_of, and the house is noted below. Without the floor
    // everything fits and nothing is noted.
    const auto last_typed = std::ranges::find_if(path.rbegin(), path.rend(), FitsText).base();
    if (FitsWhole(path.front()) && std::all_of(path.begin(), last_typed, FitsText)) return 0;
    // A placeholder stands for the building at index 1, so both are the address itself and what is
    // above begins at 2.
    const size_t lowest = path.front().object == datafiles::kPlaceholder ? 2 : 1;
    uint32_t objects = SLGElementObjectBits(step_);
    // Runs from the top down, and objects grows on the way. A node that refines without having
    // been typed is thus noted with everything typed above it, the step included. With a path of 3
    // and lowest at 1, i takes the values 2 and 1.
    for (size_t i = path.size(); i-- > lowest;) {
      const LL2MatchItem& item = path[i];
      if (FitsText(item) && !EndsAddress(item) &&
          !SLGSuppSetCoversPosition(instance_, item.position)) {
        objects |= ObjectBit(item.object);
        RETURN_IF_ERROR(SLGPartialAddPosition(instance_, ObjectBit(item.object), item.position));
      } else if (RefinesWhatIsAbove(item)) {
        RETURN_IF_ERROR(SLGPartialAddPosition(instance_, objects, item.position));
      }
    }
    return 0;
  }

  // The scan passes over a building in which something fits too, as Unit 1 does in number 1. The
  // building may be meant, unless what is in it was typed whole and is a firm, or has a number
  // of its own. That may be a floor's, as in "2nd Floor, 25 High Street".
  KXStatus TakeBuildingsAbove(const LL2ScanHit& hit) const {
    const ScanPath path = hit.items;
    // Counts the entries of the stack that are not textual. With exactly one number it is open
    // whether the unit or the house was meant, so the building is tried too. With two, as in "Unit
    // 46, 33 High Street", a unit that fits whole normally keeps the building out.
    const auto numbers =
        std::ranges::count(instance_.search.premise_stack, false, &SLGPremiseStackEntry::textual);
    const auto deepest = std::ranges::find_if(path, FitsText);
    if (deepest == path.end()) return 0;
    const bool stands_apart = deepest->object == datafiles::kOrganisation || numbers != 1;
    if (FitsWhole(*deepest) && stands_apart && !HasFloor() && !IsHouseNumber(hit)) return 0;

    for (const LL2MatchItem& item : ScanPath(deepest, path.end())) {
      // Items at the position of the deepest are that same node and no building above it.
      if (!FitsText(item) || item.position == deepest->position) continue;
      if (const uint32_t own = OwnAddressOf(item.position)) {
        RETURN_IF_ERROR(SLGScoreDrillPosition(instance_, descent_.CandidateAt(own)));
      }
    }
    return 0;
  }

  // The 33 of "Unit 46, 33 High Street" also finds the unit 33 there.
  static bool IsHouseNumber(const LL2ScanHit& hit) {
    // The hit on 33 at house number 33 is true, and a hit on 46 there is false. An empty text is
    // ruled out first, since it would equal the missing digits of a house that has just a name.
    return !hit.text.empty() &&
           LeadingDigits(datafiles::ElementName(*hit.data, kHouseNumber)) == hit.text;
  }

  bool HasFloor() const {
    return std::ranges::any_of(
        instance_.search.premise_stack,
        [&](const SLGPremiseStackEntry& entry) { return HasFloorWord(instance_, entry.text); });
  }

  // The child that stands for a building as a whole: a placeholder, or nothing but a postcode, such
  // as the +4 code of an American block of flats. 0 when it has none.
  uint32_t OwnAddressOf(uint32_t building) const {
    const datafiles::JoinedTree& tree = instance_.data.tree->Tree();
    uint32_t child = 0, below = 0;
    // The tree gives 0 for success, so the loop ends after the last child. A postcode that has
    // children of its own is a level on the way to other addresses and is passed over; below is
    // there just to receive the child and is not read.
    for (KXStatus moved = tree.FirstChild(building, &child); moved == 0;
         moved = tree.NextSibling(child, &child)) {
      const uint16_t object = tree.Object(child);
      if (object == datafiles::kPlaceholder ||
          (object == datafiles::kPostcode && tree.FirstChild(child, &below) != 0)) {
        return child;
      }
    }
    return 0;
  }

  // The +4 code of the United States, and the lowest of the Irish places.
  bool RefinesWhatIsAbove(const LL2MatchItem& item) const {
    const bool is_plus_four =
        item.object == datafiles::kPostcode && item.level == 1 && item.tag == 0;
    return is_plus_four || (instance_.options.Country().villages_are_addresses &&
                            item.object == datafiles::kPlace && item.level == 3);
  }

  // The house that was found may also be the answer as a partial match.
  KXStatus NotePremise(ScanPath path) const {
    const CountryTraits& country = instance_.options.Country();
    const bool is_building =
        path.front().object == datafiles::kPlaceholder && path.size() > 1 && FitsWhole(path[1]);
    const bool is_firm_in_unit = country.units_are_houses && path.size() > 1 &&
                                 path.front().object == datafiles::kOrganisation;
    // The node noted is normally the one that was found. It is the one above it when the front is
    // the placeholder of a building that fits whole, or a firm where units are houses. For the
    // path placeholder, premise that is index 1. If the node chosen is no premise, nothing is
    // noted.
    const LL2MatchItem& item = path[is_building || is_firm_in_unit ? 1 : 0];
    if (!(country.buildings_are_addresses || country.units_are_houses) ||
        item.object != datafiles::kPremise)
      return 0;
    return SLGPartialAddPosition(instance_, ObjectBit(datafiles::kPremise), item.position, true);
  }

  bool FoundByName(ScanPath path) const {
    // Goes from the top down to the first node that has any flag besides that for a delivery
    // point. The answer is true only if this node is a name, so a house that fits above the name
    // makes it false. Without typed names the loop does not start.
    for (size_t i = path.size(); i-- > 0 && !instance_.request.name_tokens.empty();) {
      if ((path[i].flags & ~datafiles::kMatchDeliveryPoint) == 0) continue;
      return path[i].object == datafiles::kName;
    }
    return false;
  }

  KXStatus TakeAddress(const LL2ScanHit& hit, uint32_t position) const {
    Candidate candidate = descent_.CandidateAt(position);
    bool is_new = false;
    // Comes before all else, as it also sets the suppression set by which the candidate is scored.
    // The candidate is a local copy, so the descent stays as it was for the next hit.
    RETURN_IF_ERROR(AdmitCandidate(instance_, hit.data->data_set, candidate, &is_new));
    const ScanPath path = hit.items;
    // A ZIP+4 may have led to the house before.
    if (!is_new) return NotePremise(path);

    RETURN_IF_ERROR(NotePartialsAbove(path));
    RETURN_IF_ERROR(TakeBuildingsAbove(hit));
    const LL2MatchItem& node = path.front();
    // By now the partial matches and the buildings above have been dealt with, so a poor leaf
    // loses its own scoring but not theirs. Its position is already listed, and a later hit on it
    // ends at is_new.
    if (!FitsText(node) && DDFSearchElementList(instance_.Settings().DontScorePoorLeaf,
                                                {node.object, node.level, node.tag})) {
      instance_.trace.Tell("\nPoor leaf match not scored\n");
      RulesOfCountry(instance_.options.kind).NotePoorLeaf(instance_, path);
      return 0;
    }
    RETURN_IF_ERROR(NotePremise(path));

    candidate.name_matched = FoundByName(path);
    // RecordOf must fill finders->candidate no earlier than this, because TakeBuildingsAbove may
    // have read other addresses into the same record.
    RETURN_IF_ERROR(SLGScoreCandidate(instance_, RecordOf(hit, position), candidate));
    // The scoring can stop the search and still give 0, so the flag is turned into a status that
    // makes the scan end.
    return instance_.search.stopped ? kStopSearch : 0;
  }

  // In the dictionary stage, whoever is found in a suppression set also leads to their address.
  KXStatus TakeAddressAboveSuppression(const LL2ScanHit& hit) const {
    if (instance_.search.phase != Phase::kDictionary ||
        SLGSuppFindSetResult(instance_, hit.data->data_set) == nullptr) {
      return 0;
    }
    LL2Data& record = instance_.data.finders->candidate = *hit.data;
    // Has to be worked out before the call below, which reads the address into the same record. If
    // pruning leaves a position before the last one of the step, the step's is taken, so the climb
    // does not go beyond the step.
    const uint32_t above =
        std::max(SLGScorePruneFlaggedItems(record, step_), SLGGetLastPosition(step_));
    return SLGScoreDrillPosition(instance_, descent_.CandidateAt(above));
  }

  LL2Data& RecordOf(const LL2ScanHit& hit, uint32_t position) const {
    LL2Data& record = instance_.data.finders->candidate;
    record = *hit.data;
    // Scoring chooses the number again, by all of the input.
    if (LL2Range* range = LL2GetRangeOfData(record)) {
      for (LL2RangeItem& run : range->items) {
        if (run.bIsNumeric) run.psMatch.clear();
      }
    }
    // The step's data are merged in before the pruning, so that the cut is made on the full
    // record. Where the hit was a name, position is the address above it and not the name.
    datafiles::MergeData(record, step_);
    SLGScorePruneItemsAfter(record, position);
    return record;
  }

  SLGInstance& instance_;
  const Descent& descent_;
  const LL2Data& step_;
};

std::span<const LL2ScanText> TextsOfStack(SLGInstance& instance) {
  constexpr uint16_t kScannedObjects = 13;
  Finders& finders = *instance.data.finders;
  settings::ElementList& pool = finders.scan_elements;
  finders.scan_texts.clear();
  pool.clear();
  // Each entry adds at most 13 elements, so 3 entries need no more than 39. With that reserved,
  // the pool does not move while it is being filled, and the spans taken for earlier entries stay
  // valid.
  pool.reserve(instance.search.premise_stack.size() * kScannedObjects);  // the texts point into it

  for (const SLGPremiseStackEntry& entry : instance.search.premise_stack) {
    LL2ScanText& text = finders.scan_texts.emplace_back(LL2ScanText{entry.text, std::nullopt});
    // An entry without objects keeps nullopt, which is not the same as an empty list: a lone
    // postcode gets a list with no elements in it, because objects becomes 0 below.
    if (entry.objects == 0) continue;

    const size_t first = pool.size();
    const bool is_postcode = entry.objects == ObjectBit(datafiles::kPostcode);
    const uint32_t objects = is_postcode ? 0 : entry.objects | ObjectBit(datafiles::kPlaceholder);
    for (uint16_t object = 0; object < kScannedObjects; ++object) {
      if ((objects & ObjectBit(object)) != 0) pool.push_back({.object = object});
    }
    text.elements = std::span(pool).subspan(first);
  }
  return finders.scan_texts;
}

void TraceScan(const SLGInstance& instance, uint32_t position) {
  instance.trace.Print("\nScanning below %u for ", position);
  const char* before = "";
  for (const SLGPremiseStackEntry& entry : instance.search.premise_stack) {
    instance.trace.Print("%s%s", before, entry.text.c_str());
    before = ",";
  }
  instance.trace.Write("\n");
}

KXStatus SLGScanTimeCheck(SLGInstance& instance, uint32_t calls) {
  constexpr uint32_t kInterval = 101;
  // Asks the clock at calls 100, 201, 302 and so on, and not at each one.
  return calls % kInterval == kInterval - 1 && SLGSearchTimedOut(instance) ? kStopSearch : 0;
}

}  // namespace
}  // namespace matching

void SLGPrepareScans(SLGInstance& instance) {
  const DDFVelmoraSettings& settings = instance.Settings();
  // Starts from empty settings, so a second call replaces the words and does not pile them up.
  matching::ScanSettings& scans = instance.data.finders->scan_settings = {};
  scans.abbreviation_elements = settings.ScorePAFAbbreviations;
  for (const DDFElementCode& element : settings.ScoreInputAbbreviations) {
    kernel::InsertElement(scans.abbreviation_elements, element);
  }
  // Without elements to which abbreviations apply, the words would have no use, and both lists
  // stay empty.
  if (scans.abbreviation_elements.empty()) return;

  std::vector<std::string>& words = scans.abbreviation_words;
  for (const settings::AbbreviatedWord& abbreviation : settings.abbreviations) {
    LL2NormaliseText(words.emplace_back(abbreviation.first), datafiles::TextKind::kData);
    LL2NormaliseText(words.emplace_back(abbreviation.second), datafiles::TextKind::kData);
  }
  // Done in a pass of its own, when words has stopped growing and its strings stay where they are.
  // Words 0 and 1 make the first pair, 2 and 3 the second.
  for (size_t i = 0; i < words.size(); i += 2)
    scans.abbreviations.push_back({words[i], words[i + 1]});
}

KXStatus SLGScanBelowForPremises(SLGInstance& instance, const matching::Descent& descent,
                                 const LL2Data& step) {
  if (instance.trace.On()) matching::TraceScan(instance, descent.position);
  const DDFVelmoraSettings& settings = instance.Settings();
  const matching::ScanSettings& prepared = instance.data.finders->scan_settings;
  matching::ScanMatch judge(instance, descent, step);
  LL2MultiScanRequest scan{
      .search = instance.data.tree.get(),
      .start = descent.position,
      .texts = matching::TextsOfStack(instance),
      .po_box_types = instance.options.box_names,
      .textual_elements = settings.ScanTextualElements,
      .no_partial_elements = settings.ScanNoPartialElements,
      .abbreviation_elements = prepared.abbreviation_elements,
      .abbreviations = prepared.abbreviations,
      .stop_words = settings.scanStopwords,
      .callback = std::ref(judge),
      .progress = [&](uint32_t calls,
                      uint32_t) { return matching::SLGScanTimeCheck(instance, calls); },
  };
  // While suppression is redirecting, the scan runs without the time check and is not broken off
  // by it.
  if (instance.search.suppression.redirecting) scan.progress = {};
  // Within a building of Singapore, part of a name is enough.
  if (instance.options.Country().has_floors_and_units &&
      (SLGElementObjectBits(step) & ObjectBit(datafiles::kPremise)) != 0) {
    scan.no_partial_elements = {};
  }

  // Holds the start of the scan just while it runs. The status is kept and not returned directly,
  // so that the root goes back to 0 after a failed or stopped scan too.
  instance.search.scan_root = descent.position;
  const KXStatus status = LL2Dispatch(scan);
  instance.search.scan_root = 0;
  return status;
}
