// Requests that name positions and no text: the address there, the entries below, or the positions
// themselves as entries.
#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/server/glue_instance.h"

namespace framework {
namespace {

using namespace datafiles;

// Moves to the first child, if there is one.
KXStatus TryFirstChild(LL2Search& data, bool* found, uint32_t* position, uint16_t* object) {
  const KXStatus status = data.FirstChild(position, object);
  *found = status == 0;
  // Having no child is an answer, not a failure: it comes back as 0 with *found false. Any other
  // status is passed on. Callers preset the position and object they hand in, because neither need
  // be written without a child.
  return status == kNoSuchPosition ? 0 : status;
}

// --- The address of a position

// A premise that an additional set has spelt out makes the range that it lies in superfluous.
void DropRangeOfMergedLevel(LL2Data& address) {
  // Only the first merged level counts. Of the range levels, the first with a smaller dwPos goes:
  // with ranges at 40 and 90 and a merged level at 70, the one at 40 is removed. With the merged
  // level at 30 nothing is. The return also ends the walk over lists that the removal may just
  // have changed.
  const LL2Object* ranges = address.FindObject(kRange);
  if (ranges == nullptr) return;
  for (const LL2Object& object : address.objects) {
    for (const LL2Level& merged : object.levels) {
      if ((merged.wAdsFlags & kLevelMerged) == 0) continue;
      const LL2Level* range = std::ranges::find_if(
          ranges->levels, [&](const LL2Level& level) { return level.dwPos < merged.dwPos; });
      if (range != ranges->levels.end()) LLDRemoveLevelAtPos(address, range->dwPos);
      return;
    }
  }
}

KXStatus SendAddress(UFGlueInstance& glue, uint32_t position) {
  LL2Search& data = glue.Data();
  bool has_child = false;
  uint16_t object = 0;
  RETURN_IF_ERROR(data.SetPosition(position));
  // This probe leaves the search standing on the child. GetData reads from where the search
  // stands, so staying there selects the placeholder's record, and setting the position again
  // selects the building's own.
  RETURN_IF_ERROR(TryFirstChild(data, &has_child, nullptr, &object));
  // A building's own codes stand in its placeholder.
  if (has_child && object != kPlaceholder) RETURN_IF_ERROR(data.SetPosition(position));
  RETURN_IF_ERROR(data.GetData(&glue.record, 0, /*merge_ranges=*/true));
  DropRangeOfMergedLevel(glue.record);

  glue.reply.Clear();
  wire::Write({wire::kOneAddress, 1, true, glue.reset_mark}, /*short_head=*/false, glue.reply);
  wire::WriteAddress(glue.record, glue.reply);
  return SendReply(glue, wire::kDataReply);
}

// --- Stepping in

// Goes down as long as there is only one way, but not from a street or place into its premises.
KXStatus Descend(LL2Search& data, uint32_t* position) {
  // The kind of the start is read once and holds for the whole descent. Going from a place through
  // its single street therefore still stops above the premises of that street.
  uint16_t start = 0;
  RETURN_IF_ERROR(data.SetPosition(*position, &start));
  const bool above_premises = start == kStreet || start == kPostcode || start == kPlace;
  for (;;) {
    bool has_child = false;
    uint32_t child = 0;
    uint16_t object = 0;
    RETURN_IF_ERROR(TryFirstChild(data, &has_child, &child, &object));
    const bool premise = object == kPremise || object == kOrganisation || object == kPoBox;
    if (!has_child || (above_premises && premise)) return 0;
    // The search stands on the child here, so a sibling means a second way: status 0 is returned
    // and *position stays at the parent. kNoSuchPosition means an only child, and the descent goes
    // on from it. If 10 has only 20, and 20 has 30 and 31, the result is 20.
    if (const KXStatus status = data.NextSibling(); status != kNoSuchPosition) return status;
    *position = child;
  }
}

// A match without items passes as well, since all_of is true for an empty range.
bool IsOnlyPostcode(const MatchList& found, const UFGlueMatch_t& match) {
  return std::ranges::all_of(found.ItemsOf(match),
                             [](const LL2MatchItem& item) { return item.object == kPostcode; });
}

// A farm without a street stands among the streets of its village.
std::vector<DDFElementCode> ListedBelow(const wire::GetData& request) {
  std::vector<DDFElementCode> elements = request.elements;
  // An empty list has to stay empty: it leaves the scan unrestricted, and adding kPremise would
  // narrow it to premises.
  if (!elements.empty()) elements.push_back({kPremise});
  return elements;
}

// An Irish townland can be an address itself: then only its own postcode lies below it.
KXStatus AddOwnAddress(UFGlueInstance& glue, uint32_t position) {
  LL2Search& data = glue.Data();
  uint32_t child = 0;
  uint16_t object = 0;
  RETURN_IF_ERROR(data.SetPosition(position));
  KXStatus moved = data.FirstChild(&child, &object);
  for (; moved == 0; moved = data.NextSibling(&child, &object)) {
    if (object != kPostcode) continue;
    bool has_child = false;
    RETURN_IF_ERROR(TryFirstChild(data, &has_child, nullptr, nullptr));
    RETURN_IF_ERROR(data.GetDataAt(child, &glue.record));
    // The front level of the front object is the deepest one, here the postcode itself, so the
    // flag tested is the child's own and not that of a level above it.
    const uint16_t flags = glue.record.objects.front().levels.front().wAdsFlags;
    if (!has_child && (flags & kLevelDeliveryPoint) != 0) {
      glue.found.Add({.dwDataPos = child, .dwFlags = wire::kLeaf | wire::kDeliveryPoint});
    }
    // The probe for a grandchild may have moved the search down. Without this reset NextSibling
    // would go on from the wrong level.
    RETURN_IF_ERROR(data.SetPosition(child));
  }
  return moved == kNoSuchPosition ? 0 : moved;
}

// The premises that additional sets have at members of the runs that were found: no other entry
// leads to them while runs are not expanded. Residents stay with the address that is typed.
KXStatus AddPremisesInRuns(UFGlueInstance& glue, size_t first) {
  std::vector<UFGlueMatch_t>& matches = glue.found.Matches();
  // The scans below append to this same vector. The fixed end keeps them from being scanned in
  // turn, and the index stays valid when the vector grows. The reference to the match does not, so
  // it must not be used after ScanBelow.
  const size_t end = matches.size();
  for (size_t i = first; i < end; ++i) {
    const UFGlueMatch_t& match = matches[i];
    const bool has_more = (match.dwFlags & wire::kLeaf) == 0;
    if (!has_more || glue.Data().Tree().Object(match.dwDataPos) != kRange) continue;
    RETURN_IF_ERROR(ScanBelow(glue, {.search = nullptr, .start = match.dwDataPos}));
  }
  // Taken after the scans, because growth would have invalidated an earlier iterator. Names are
  // removed from here on, while those found before this call stay.
  const auto added = matches.begin() + static_cast<ptrdiff_t>(end);
  matches.erase(std::remove_if(added, matches.end(),
                               [&](const UFGlueMatch_t& match) {
                                 return glue.Data().Tree().Object(match.dwDataPos) == kName;
                               }),
                matches.end());
  return 0;
}

KXStatus USGStepInMatches(UFGlueInstance& glue, const wire::GetData& request, uint32_t position) {
  std::vector<UFGlueMatch_t>& matches = glue.found.Matches();
  // The matches of earlier positions in the same request stay in the vector, so everything from
  // this index on belongs to the current position.
  const size_t before = matches.size();
  const std::vector<DDFElementCode> elements = ListedBelow(request);
  RETURN_IF_ERROR(glue.Data().SetPosition(position, &glue.wSearchUnder));
  RETURN_IF_ERROR(ScanBelow(glue, {.search = nullptr, .start = position, .elements = elements}));
  // Nothing of the wanted kinds lies below, so the scan is repeated without a restriction. With an
  // empty element list the first scan was unrestricted already, and neither branch runs.
  if (matches.size() == before && !elements.empty()) {
    RETURN_IF_ERROR(ScanBelow(glue, {.search = nullptr, .start = position}));
  } else if (!elements.empty()) {
    RETURN_IF_ERROR(AddOwnAddress(glue, position));
  }
  if (glue.premise_under_unexpandable_range) RETURN_IF_ERROR(AddPremisesInRuns(glue, before));

  // Where the data know nothing below but a postcode, the position itself is the entry.
  const bool nothing = matches.size() == before;
  const bool only_postcode = request.step_option && matches.size() == before + 1 &&
                             IsOnlyPostcode(glue.found, matches.back());
  if (!nothing && !only_postcode) return 0;

  uint32_t flags = wire::kLeaf;
  if (glue.mapping->view.usa) RETURN_IF_ERROR(glue.Data().GetDataAt(position, &glue.record));
  // The test for usa comes first because the record is read for this position only then. Otherwise
  // it may still hold another address.
  const bool has_whole_zip_code = glue.mapping->view.usa && LL2HasTag(glue.record, {kPostcode, 1});
  if (!has_whole_zip_code) {
    // With a whole zip code the position is taken as it stands, without descending and without
    // kDescended. A range gives no entry unless the step option is set.
    if (!request.step_option && glue.wSearchUnder == kRange) return 0;
    RETURN_IF_ERROR(Descend(glue.Data(), &position));
    flags |= wire::kDescended;
  }
  // Removes the lone postcode that the position replaces: with 3 matches before and 4 now, it goes
  // back to 3 and the next line makes 4 again. If nothing was found, this changes nothing.
  matches.resize(before);
  glue.found.Add({.dwDataPos = position, .dwFlags = flags});
  return 0;
}

// --- The positions themselves

// Adds the entries below a position, with a range only those that are members of it.
KXStatus AddEntriesBelow(UFGlueInstance& glue, uint32_t position, const LL2Range* range) {
  std::vector<DDFElementCode> elements;
  if (range != nullptr) {
    // The first item decides the object and level for the scan and for the membership test, so the
    // caller must not pass an empty range.
    elements.push_back({range->items.front().wObjType, range->items.front().wLevelNum});
  }
  auto add = [&](const LL2ScanHit& hit) {
    // Once the allowance of work is used up, this status ends the scan. USGGetData accepts it and
    // still sends the entries found so far.
    if (!glue.work.Do(kStepsOfMatch)) return kScanFoundTooMany;
    if (range == nullptr || InRange(*range, *hit.data, elements.front())) {
      glue.found.Add(
          {.dwDataPos = GreatestPosition(*hit.data), .dwFlags = hit.leaf ? wire::kLeaf : 0});
    }
    return 0;
  };
  return ScanBelow(glue,
                   {.search = nullptr, .start = position, .elements = elements, .callback = add});
}

KXStatus USGExpandUnder(UFGlueInstance& glue, const wire::GetData& request, uint32_t position) {
  bool has_child = false;
  uint16_t object = 0, child_object = 0;
  RETURN_IF_ERROR(glue.Data().SetPosition(position, &object));
  RETURN_IF_ERROR(TryFirstChild(glue.Data(), &has_child, nullptr, &child_object));
  // A placeholder without children is not marked as a leaf.
  const bool leaf = !has_child && object != kPlaceholder;
  glue.found.Add({.dwDataPos = position, .dwFlags = wire::kExact | (leaf ? wire::kLeaf : 0)});
  // The parents have three cases: absent, only the position is listed; empty, a box also gets the
  // names below it; filled, the members of the position's range are looked for below each parent.
  if (!request.parents) return 0;

  if (request.parents->empty()) {
    const bool box_with_names = object == kPoBox && has_child && child_object == kName;
    return box_with_names ? AddEntriesBelow(glue, position, nullptr) : 0;
  }
  // A local record rather than glue.record, which other steps overwrite: the range used below
  // refers into it while the scans run.
  LL2Data address;
  RETURN_IF_ERROR(glue.Data().GetDataAt(position, &address));
  if (address.objects.empty() || address.objects.front().type != kRange) return 0;
  const LL2Range& range = address.objects.front().levels.front().range;
  if (range.empty()) return 0;
  for (uint32_t parent : *request.parents) RETURN_IF_ERROR(AddEntriesBelow(glue, parent, &range));
  return 0;
}

KXStatus FindEntries(UFGlueInstance& glue, const wire::GetData& request) {
  if (request.mode == wire::DataMode::kExpand) {
    for (uint32_t position : request.positions) {
      RETURN_IF_ERROR(USGExpandUnder(glue, request, position));
    }
    return 0;
  }
  std::span<const uint32_t> shown;
  RETURN_IF_ERROR(glue.Data().PositionsToShow(request.positions, &shown));
  // The span shows memory that is not owned here, and each step goes on using the same
  // glue.Data(), so the positions are copied before the first one.
  for (uint32_t position : std::vector(shown.begin(), shown.end())) {
    RETURN_IF_ERROR(USGStepInMatches(glue, request, position));
  }
  return 0;
}

}  // namespace

KXStatus USGGetData(UFGlueInstance& glue, const wire::GetData& request) {
  BeginRequest(glue, request.threshold, /*step_in=*/true);
  glue.bHierarchical = request.hierarchical;
  if (request.mode == wire::DataMode::kAddress) {
    USGCountSearch();
    // Each position gets a reply of its own, so three positions give three. A failure ends the
    // loop after the earlier ones were sent.
    for (uint32_t position : request.positions) RETURN_IF_ERROR(SendAddress(glue, position));
    return 0;
  }

  wire::ReplyHead head{.with_entries = request.mode == wire::DataMode::kExpand};
  glue.reply.Clear();
  // The head goes in before its counts are known. It is completed below and handed to SendMatches
  // again.
  wire::Write(head, /*short_head=*/false, glue.reply);
  const KXStatus status = FindEntries(glue, request);
  // Too many matches or a cancelled scan still give a reply with what was found. Other errors end
  // the request here.
  if (status != kScanFoundTooMany && status != kScanCancelled) RETURN_IF_ERROR(status);
  RETURN_IF_ERROR(USGWriteMatches(glue, /*show_all=*/true, head));

  const uint32_t counted = glue.bHierarchical ? glue.found.PrimPointCount() : glue.found.Count();
  // The limit itself is still allowed: with a threshold of 100, a count of 100 passes and 101
  // gives kTooMany. The branch after it sets the plain count, but does not replace a kTooMany that
  // is already there.
  if (counted > glue.show_all_threshold) {
    head.total = wire::kTooMany;
  } else if (PremisesExceedThreshold(glue) && head.total != wire::kTooMany) {
    head.total = counted;
  }
  return SendMatches(glue, wire::kDataReply, head);
}

}  // namespace framework
