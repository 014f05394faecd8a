// The search below a hit for what the dictionary does not hold: house numbers, units, and names of
// buildings that it missed.
#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/framework/base/address_questions.h"
#include "engine/indexes/dictionary/name_words.h"
#include "engine/indexes/dictionary/term_words.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/typing/sagora/engine/instance.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

using namespace datafiles;

// --- The text to look for.

void JoinElements(Scan& scan, const TQETerm& term) {
  for (const DDFElementCode& code : term.classifications) {
    auto has_found = [&](const BKSTermMatch& match) {
      return code.object != kPremise && match.object == code.object && match.level == code.level;
    };
    if (std::ranges::any_of(scan.hit.matches, has_found)) continue;
    if (std::ranges::count(scan.elements, code) == 0) scan.elements.push_back(code);
  }
}

// Each term is normalised alone, so that the items keep their places in the text.
void JoinTerm(Scan& scan, uint16_t index) {
  const TQETerm& term = scan.Terms()[index];
  std::string text = term.text;
  LL2NormaliseText(
      text, scan.search.profile.drops_leading_zeros ? TextKind::kTerms : TextKind::kDictionary);
  kernel::TrimInPlace(text);
  if (text.empty()) return;
  const house_numbers::Habits& habits = *scan.search.instance.habits;
  const house_numbers::TypedNumbers numbers(habits, text);
  const house_numbers::Number* house = numbers.House();
  const bool has_letter = house != nullptr && house_numbers::IsAddition(habits, house->addition);
  if (scan.letter_apart && Has(term, kHouseNumber) && has_letter) {
    text = house_numbers::WithPartsApart(numbers);
    scan.elements.push_back({kPremise});
  }
  if (scan.bare_unit && Has(term, kSubPremise) && !numbers.All().empty()) {
    text = std::string(numbers.All().front().value);
  }
  if (!scan.text.empty()) scan.text += ' ';
  const bool digits_only =
      Has(term, kHasDigit) && text.find_first_not_of("0123456789 /-") == text.npos;
  scan.items.push_back({scan.text.size(), scan.text.size() + text.size(), index, digits_only});
  scan.text += text;
  scan.has_dash |= Has(term, kDashedNumber);
  scan.hit.needs_number |= Has(term, kHouseNumber | kSubPremise);
  JoinElements(scan, term);
}

// Scores the term, unless it is one that only the data can confirm.
void TakeMatchedTerm(Scan& scan, uint16_t index, const BKSTermMatch& match) {
  const TQETerm& term = scan.Terms()[index];
  const Role role = scan.search.profile.RoleOf({match.object, match.level}, term.flags);
  if (role.number_like || role.mark == kSubPremise) return JoinTerm(scan, index);
  const bool is_name = match.object == kStreet || match.object == kPlace;
  const std::string_view lacking =
      is_name && !match.IsLikeOtherPlace()
          ? dictionary::BKGPassedOver(*scan.search.instance.habits, term.text, match, scan.hit.data)
          : std::string_view();
  if (!lacking.empty()) {
    scan.hit.lacking.push_back(lacking.substr(0, lacking.size() - lacking.ends_with('*')));
    scan.hit.has_other_street |= match.object == kStreet;
    // Such a place is listed only where nothing has all that was typed, and another street never.
    // But in New Zealand "RD 4" may stand beside a street in RD 3.
    const bool is_other =
        dictionary::IsAllOf(term.text, match, lacking) &&
        std::ranges::count(scan.hit.matches, kStreet, &BKSTermMatch::object) == 1 &&
        match.object == kStreet;
    if (is_other || scan.search.pass.kind == PassState::Kind::kExact) scan.hit.to_check = false;
  }
  scan.hit.first_matched_term = std::min(scan.hit.first_matched_term, index);
  scan.hit.term_score += TQETermScore(term, match, scan.hit);
}

// A number that the hit's own record has is found as surely as one that a scan finds.
bool TakeIfInRecord(Scan& scan, uint16_t index) {
  const TQETerm& term = scan.Terms()[index];
  if (term.classifications.empty()) return false;
  const std::string_view name = ElementName(scan.hit.data, term.classifications[0]);
  if (name.empty() || !kernel::EqualNoCase(framework::DisplayCopy(name), term.text)) return false;
  scan.hit.first_matched_term = std::min(scan.hit.first_matched_term, index);
  ++scan.hit.found_in_record;
  return true;
}

void TQEBuildScanText(Scan& scan) {
  auto match = scan.hit.matches.begin();
  for (uint16_t index = 0; index < scan.Terms().size() && scan.hit.to_check; ++index) {
    const TQETerm& term = scan.Terms()[index];
    if (Has(term, kScanned)) {
      if (!Has(term, kCarried) && !TakeIfInRecord(scan, index)) JoinTerm(scan, index);
    } else if (const BKSTermMatch& found = *match++; found.object != BKSTermMatch::kNone) {
      TakeMatchedTerm(scan, index, found);
    } else if (Has(term, kMayBePremise)) {
      JoinTerm(scan, index);
    }
  }
  if (scan.text.empty()) return;

  // A run of premises is searched from above, so that the scan chooses its member.
  scan.position = DeepestPosition(scan.data, [](uint16_t object, const LL2Level& level) {
    return object != kRange || std::ranges::any_of(level.range.items, &LL2RangeItem::wObjType);
  });
  if (scan.position < scan.hit.position) CutData(scan.data, scan.position);
}

// Whether that is all that was typed of the premise.
bool HasOnlyHouseNumber(const Scan& scan) {
  size_t parts = 0;
  bool has_number = false;
  for (const ScanItem& item : scan.items) {
    parts += Has(scan.Terms()[item.term], kOnlyPremise);
    has_number |= Has(scan.Terms()[item.term], kHouseNumber);
  }
  return parts == 1 && has_number;
}

// --- Scans.

KXStatus RunScan(Scan& scan, const LL2ScanCallback& callback) {
  Search& search = scan.search;
  RETURN_IF_ERROR(CheckLimits(search, indexes::SearchWork::kStepsOfAddress));
  auto take = [&](const LL2ScanHit& hit) -> KXStatus {
    RETURN_IF_ERROR(CheckLimits(search, indexes::SearchWork::kStepsOfAddress));
    return callback(hit);
  };
  LL2ScanRequest request{
      .search = search.instance.data.get(),
      .kind = search.profile.drops_leading_zeros ? ScanKind::kTermMatches : ScanKind::kMatches,
      .start = scan.position,
      .text = scan.text,
      .elements = scan.elements,
      .whole_words = true,
      .callback = take,
      .progress = [&search](uint32_t, uint32_t) {
        return CheckLimits(search, indexes::SearchWork::kStepsOfScan);
      }};
  return LL2Dispatch(request);
}

// Notes the scan; false when it would only find again what an earlier one has.
bool IsNewScan(const Scan& scan) {
  KXAllocating what("TQE: Unable to allocate new scan match searches");
  std::vector<MadeScan>& made = scan.search.pass.scans[scan.position];
  const bool is_made = std::ranges::any_of(made, [&](const MadeScan& earlier) {
    return earlier.text == scan.text && earlier.terms >= scan.hit.terms_found;
  });
  if (!is_made) made.push_back({scan.text, scan.hit.terms_found});
  return !is_made;
}

// The addresses in a building that was found get the scores of the building.
KXStatus ListAddressesBelow(Scan& found_by, const TQEMatch& above) {
  Search& search = found_by.search;
  Scan scan{.search = search, .hit = found_by.hit, .position = above.resolved_position};
  scan.above = &above;
  const size_t before = search.results.size();
  RETURN_IF_ERROR(RunScan(scan, [&](const LL2ScanHit& hit) {
    TQEScoreCandidate(scan, hit.items, *hit.data);
    return 0;
  }));
  // A building that is no address itself only stands in for addresses that cannot be listed.
  const bool has_listed =
      std::any_of(search.results.begin() + static_cast<ptrdiff_t>(before), search.results.end(),
                  [](const TQEMatch& match) { return !match.unresolved_range; });
  const auto& tree = search.instance.data->Tree();
  const bool is_address = DeepestWithFlag(above.data, kLevelBaseEnd) == above.resolved_position &&
                          !(has_listed && tree.Object(above.resolved_position + 1) == kPlaceholder);
  if (has_listed && !is_address) {
    std::erase_if(search.results, [&](const TQEMatch& match) {
      return match.partial && match.resolved_position == above.resolved_position;
    });
  }
  return 0;
}

KXStatus TQEScan(Scan& scan) {
  if (!scan.text.empty()) {
    if (!IsNewScan(scan)) return 0;
    const size_t listed = scan.search.results.size();
    scan.accepted = false;
    RETURN_IF_ERROR(RunScan(scan, [&](const LL2ScanHit& hit) {
      scan.has_more_below = !hit.leaf;
      TQEScoreCandidate(scan, hit.items, *hit.data);
      return 0;
    }));
    std::vector<TQEMatch> buildings;
    const bool lacks_flat = scan.search.profile.has_flats && (scan.left_out & kSubPremise) != 0;
    for (const TQEMatch& match : std::span(scan.search.results).subspan(listed)) {
      if (match.partial && !lacks_flat) buildings.push_back(match);
    }
    for (const TQEMatch& building : buildings) RETURN_IF_ERROR(ListAddressesBelow(scan, building));
    if (scan.accepted) return 0;
  }
  scan.hit.deferred |= !scan.hit.is_address && !scan.split_made;
  return 0;
}

KXStatus Attempt(Scan& scan) {
  const TQEDictHit& hit = scan.hit;
  const bool stands_at_scan = scan.position == hit.position
                                  ? hit.is_address
                                  : IsAddressAt(scan.search.instance, scan.data, scan.position);
  if (stands_at_scan &&
      (scan.text.empty() || (hit.is_address && scan.search.profile.unmatched_info))) {
    TQEScoreCandidate(scan, std::nullopt, scan.data);
    return 0;
  }
  return TQEScan(scan);
}

// The ways to read one number as a unit and a house: "214" as "2 14" and "21 4", "2-14" as "2 14".
std::vector<std::string> SplitsOf(const Scan& scan) {
  std::vector<std::string> splits;
  const std::string& text = scan.text;
  const bool is_dash_mode = scan.has_dash && scan.search.profile.single_range;
  if (const size_t dash = text.find('-'); is_dash_mode && dash != text.npos) {
    splits.push_back(text.substr(0, dash) + ' ' + text.substr(dash + 1));
  } else if (!scan.has_dash && dictionary::IsBareNumber(*scan.search.instance.habits, text)) {
    for (size_t at = 1; kernel::IsDigit(kernel::CharAt(text, at)); ++at) {
      if (text[at] != '0') splits.push_back(text.substr(0, at) + ' ' + text.substr(at));
    }
  }
  return splits;
}

KXStatus AttemptSplits(Scan& scan) {
  const std::vector<std::string> splits = SplitsOf(scan);
  if (splits.empty()) return 0;
  scan.may_split = true;
  Scan split = scan;
  split.split_made = true;
  split.elements = {{kPremise}};
  for (const std::string& text : splits) {
    const size_t blank = text.find(' ');
    const uint16_t term = scan.items[0].term;
    split.text = text;
    split.items = {{0, blank, term, true}, {blank + 1, text.size(), term, false}};
    RETURN_IF_ERROR(Attempt(split));
  }
  return 0;
}

// A scan finds only what has all of its text, so there are further tries: with the letter of 16A
// as an element or a flat of its own, with "Flat 2" as any unit of that number, and without a name
// or a unit that would hide the house.
KXStatus AttemptOtherwise(const Scan& whole) {
  constexpr struct {
    bool letter_apart = false, bare_unit = false;
    uint16_t left_out = 0;
  } kTries[] = {{.letter_apart = true},
                {.bare_unit = true, .left_out = kBuildingName},
                {.letter_apart = true, .bare_unit = true, .left_out = kBuildingName},
                {.left_out = kBuildingName | kSubPremise},
                {.letter_apart = true, .left_out = kBuildingName | kSubPremise}};
  for (const auto& [letter_apart, bare_unit, left_out] : kTries) {
    Scan scan{whole.search, whole.hit, whole.position, whole.data};
    scan.letter_apart = letter_apart;
    scan.bare_unit = bare_unit;
    scan.left_out = left_out;
    for (const ScanItem& item : whole.items) {
      if (!Has(whole.Terms()[item.term], left_out)) JoinTerm(scan, item.term);
    }
    if (scan.items.empty() || scan.text == whole.text) continue;
    RETURN_IF_ERROR(Attempt(scan));
    if (!scan.accepted) continue;
    whole.hit.deferred = false;
    break;
  }
  return 0;
}

}  // namespace

KXStatus TQEScanCandidate(Search& search, TQEDictHit& hit) {
  if (LL2Range* range = LL2GetRangeOfData(hit.data); range != nullptr && hit.member >= 0) {
    ChooseMember(*range, static_cast<uint32_t>(hit.member));
  }
  Scan scan{search, hit, hit.position, hit.data};
  TQEBuildScanText(scan);
  if (!hit.to_check) return 0;

  const bool may_split = search.profile.partial_range && HasOnlyHouseNumber(scan);
  if (may_split) RETURN_IF_ERROR(AttemptSplits(scan));
  RETURN_IF_ERROR(Attempt(scan));
  return scan.accepted ? 0 : AttemptOtherwise(scan);
}

KXStatus TQESearchAtPosition(Search& search, TQEDictHit& hit) {
  Scan scan{search, hit, hit.position, hit.data};
  if (!IsNewScan(scan)) return 0;
  // The street or building itself is the answer to a premise that it lacks; otherwise its addresses
  // are.
  const size_t before = search.results.size();
  scan.has_more_below = true;
  TQEScoreCandidate(scan, std::nullopt, hit.data);
  if (hit.needs_number || search.results.size() == before) return 0;
  return ListAddressesBelow(scan, TQEMatch(search.results.back()));
}

}  // namespace tarquesh
