/*
 * Turns texts into positions, either through the typedown index or by scanning the postcodes below
 * a start position. SLGLookupFindPositions joins the two: the index gives the candidate places, a
 * scan below each looks for the second text, and the tree supplies the chain of the node found.
 * SLGTypedownOpen has to run before the index is asked, and itself needs the map, the tree and the
 * finders of the instance to be set.
 */
#include "engine/verification/matching/core/data/typedown_lookup.h"

#include "engine/transport/housekeeping/data_sets.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/types/instance.h"

namespace {

constexpr uint32_t kMostEntries = 50;
constexpr uint32_t kMostSingaporeEntries = 300;

KXStatus SearchIndex(SLGInstance& instance, std::string_view text, uint32_t limit,
                     std::span<const TIXStageResult>* entries) {
  *entries = {};
  TIXSearchRequest search{
      .instance = instance.data.finders->typedown.get(), .text = text, .limit = limit};
  RETURN_IF_ERROR(TIXDispatch(search));
  if (search.results != nullptr) *entries = *search.results;
  return 0;
}

KXStatus LookUpPositions(SLGInstance& instance, std::string_view text,
                         std::vector<uint32_t>& positions) {
  constexpr size_t kMostPositions = 256;
  std::span<const TIXStageResult> entries;
  // An empty text is not looked up and adds no positions, which is no error.
  if (!text.empty()) RETURN_IF_ERROR(SearchIndex(instance, text, kMostEntries, &entries));
  for (const TIXStageResult& entry : entries) {
    for (const TIXDataObject& object : entry.objects) {
      // Positions beyond the first 256 are dropped without notice to the caller.
      if (positions.size() < kMostPositions) positions.push_back(object.position);
    }
  }
  return 0;
}

}  // namespace

KXStatus SLGTypedownOpen(SLGInstance& instance) {
  const HKHDataSet& base = *instance.data.map->base;
  TIXOpenRequest open{.directory = base.directory.c_str(),
                      .name = base.file.c_str(),
                      .search = instance.data.tree.get()};
  RETURN_IF_ERROR(TIXDispatch(open));
  // The index goes into the finders, which OpenDataAPI replaces before it changes the tree that
  // this index was opened with.
  instance.data.finders->typedown = std::move(open.instance);
  instance.data.finders->boxes_are_scanned = (open.features & typedown::kBoxesAreScanned) != 0;
  return 0;
}

KXStatus SLGTypedownIndexSearch(SLGInstance& instance, std::string_view text,
                                std::span<const TIXStageResult>* entries) {
  const bool has_many = instance.options.Country().has_floors_and_units;
  return SearchIndex(instance, text, has_many ? kMostSingaporeEntries : kMostEntries, entries);
}

KXStatus SLGScoreCollectScanPositions(SLGInstance& instance, std::string_view text, uint32_t start,
                                      size_t most, std::vector<uint32_t>& positions) {
  static constexpr DDFElementCode kPostcodes[] = {{.object = datafiles::kPostcode}};
  positions.clear();
  LL2ScanRequest scan{.search = instance.data.tree.get(),
                      .start = start & ~datafiles::kPositionMark,
                      .text = text,
                      .elements = kPostcodes,
                      .whole_words = true};
  // Hits with position 0 are passed over. Once enough positions are there, kStopSearch breaks off
  // the scan and is turned back into 0 below, so that it does not look like a failure. With a
  // limit of 1 the first usable hit ends it.
  scan.callback = [&](const LL2ScanHit& hit) {
    if (const uint32_t position = SLGGetLastPosition(*hit.data)) positions.push_back(position);
    return positions.size() < most ? 0 : matching::kStopSearch;
  };
  const KXStatus status = LL2Dispatch(scan);
  return status == matching::kStopSearch ? 0 : status;
}

KXStatus SLGLookupFindPositions(SLGInstance& instance, std::string_view place,
                                std::string_view below, std::vector<uint32_t>& chain) {
  chain.clear();
  std::vector<uint32_t> places, found;
  RETURN_IF_ERROR(LookUpPositions(instance, place, places));
  // The places are tried in the order of the index, and the first with a hit ends the loop. An
  // empty second text skips the scans altogether.
  for (size_t i = 0; i < places.size() && found.empty() && !below.empty(); ++i) {
    RETURN_IF_ERROR(SLGScoreCollectScanPositions(instance, below, places[i], 1, found));
  }
  // A place stands for itself only if it is the sole candidate, also when the second text was
  // given but not found. With two or more places the chain stays empty.
  if (found.empty() && places.size() == 1) found = places;
  if (found.empty() || found.front() == 0) return 0;

  std::span<const uint32_t> positions;
  // Chain reads from the tree's current position, so that has to be set first.
  RETURN_IF_ERROR(instance.data.tree->SetPosition(found.front()));
  RETURN_IF_ERROR(instance.data.tree->Chain(&positions));
  chain.assign(positions.begin(), positions.end());
  chain.push_back(0);
  return 0;
}
