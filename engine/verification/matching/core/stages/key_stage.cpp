/*
 * Links the address search to the key-finder indexes: it opens the sets of the data map, looks up
 * the request's key tokens, and turns the results into candidates, suppression entries and reply
 * entries. The finder in instance.data carries the state between the calls, so SLGKeyFinderSearch
 * must run before the functions that fetch results, and its next run discards them. Without sets
 * the finder stays null, and the functions then succeed without adding anything.
 */
#include "engine/verification/matching/core/stages/key_stage.h"

#include <algorithm>

#include "engine/indexes/keyfinder/key_finder.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/verification/matching/core/data/address_place.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Without a key finder the items are left untouched, so callers pass an empty vector and read it
// as "nothing found".
KXStatus FetchKeyResults(const SLGInstance& instance, int32_t selector, std::string_view name,
                         std::vector<KFSReturnItem>& items) {
  if (instance.data.key_finder == nullptr) return 0;
  KFSGetMatches get{
      .instance = instance.data.key_finder.get(), .names = name, .selector = selector};
  RETURN_IF_ERROR(KFSDispatch(get));
  items = std::move(get.items);
  return 0;
}

// An address of an additional set is a candidate only through that set's own keys.
bool IsOfOtherSet(const LL2Data& record) {
  const LL2Object* findings = record.FindObject(datafiles::kFinding);
  if (findings == nullptr || record.data_set.empty()) return false;
  std::string_view index;
  // The last tag that is not empty names the index. A record without such a tag or without a data
  // set counts as not being of another set.
  for (const LL2Tag& tag : findings->levels.front().tags) {
    if (!tag.sTagData.empty()) index = tag.sTagData;
  }
  return !index.empty() && !kernel::EqualNoCase(index, record.data_set);
}

// The client merges the results into the match, so another address or person must not be there. An
// address that has not been found is not that of whoever has the telephone number.
bool BelongsTo(const LL2Data& result, const LL2Data& match) {
  const AddressPlace place = PlaceOfAddress(result);
  // A result whose address has no position cannot contradict the match, so it is let through.
  if (place.position == 0) return true;
  const bool both_name_somebody = result.FindObject(datafiles::kName) != nullptr &&
                                  match.FindObject(datafiles::kName) != nullptr;
  // The same address is enough if at least one side names nobody. If both have a name, the result
  // must also contain the match's last position, or it would bring in another person at that
  // address.
  return place == PlaceOfAddress(match) &&
         (!both_name_somebody || SLGHasPosition(result, SLGGetLastPosition(match)));
}

}  // namespace
}  // namespace matching

KXStatus SLGOpenKeyFinder(SLGInstance& instance, const framework::CacheDescription* chosen,
                          framework::CacheDescription* sizes) {
  matching::Data& data = instance.data;
  // Dropped first, so that a failure below or a map without sets does not leave the finder of an
  // earlier opening in use.
  data.key_finder.reset();
  std::vector<keyfinder::KeySet> sets;
  for (const HKHDataSet* set : data.map->key_finders) {
    // Sets that belong to another root than the map's base are left out, as the finder is opened
    // on the one tree of this instance.
    if (&HKHRootDataSet(*set) != data.map->base) continue;
    sets.push_back(
        {set->directory, set->file, (set->contents & HKHDataSet::kSuppressionData) != 0});
  }
  if (sets.empty()) return 0;

  std::vector<keyfinder::CacheRequest> cached;
  if (chosen != nullptr) {
    for (const auto& index : chosen->key_finders) {
      cached.push_back({index.name, static_cast<uint32_t>(index.chosen_size)});
    }
  }
  KFSOpenIndexes open{.search = data.tree, .sets = sets, .cache_requests = cached};
  RETURN_IF_ERROR(KFSDispatch(open));
  if (sizes != nullptr) {
    for (const keyfinder::CacheResult& index : open.cache_results) {
      sizes->key_finders.push_back({.name = index.name, .size = index.size});
    }
  }
  data.key_finder = std::move(open.instance);
  return 0;
}

KXStatus SLGKeyFinderSearch(SLGInstance& instance, matching::KeyLists lists) {
  KFSReset reset{instance.data.key_finder.get()};
  if (reset.instance == nullptr) return 0;
  // The searches below run with no_reset so that the results of several tokens add up. This single
  // reset is what removes those of the request before.
  RETURN_IF_ERROR(KFSDispatch(reset));
  for (const SLGToken& token : instance.request.key_tokens) {
    KFSSearch search{.instance = reset.instance,
                     .text = token.text,
                     .flags = lists == matching::KeyLists::kAll ? keyfinder::kAnyReturnKind : 0,
                     .no_reset = true,
                     .elements = token.user.items};
    RETURN_IF_ERROR(KFSDispatch(search));
  }
  return 0;
}

KXStatus SLGScoreKeyFinderMatches(SLGInstance& instance) {
  std::vector<KFSReturnItem> items;
  RETURN_IF_ERROR(matching::FetchKeyResults(instance, keyfinder::kOtherSets, {}, items));
  // Set for any result, even if none of them passes the test below and becomes a candidate.
  instance.search.key_found = !items.empty();
  for (const KFSReturnItem& item : items) {
    // An item that is not exact or has no results gives no address to score.
    if (!item.exact || item.result_count == 0 || matching::IsOfOtherSet(*item.data)) continue;
    LL2Data record = *item.data;
    RETURN_IF_ERROR(GenericScoreResult(instance, record, {.position = SLGGetLastPosition(record)}));
  }
  return 0;
}

KXStatus SLGAppendKeyFinderSetData(const SLGInstance& instance, const SLGSuppressionSet& set,
                                   protocol::SuppressionResult& sent) {
  std::vector<KFSReturnItem> items;
  RETURN_IF_ERROR(
      matching::FetchKeyResults(instance, keyfinder::kSuppressionSets, set.name, items));
  if (items.empty()) return 0;

  // An exact item is preferred wherever it stands. Failing that, the first one is sent, with
  // passed and value false. With no items at all, the entry stays as the caller made it.
  const auto listed = std::ranges::find(items, true, &KFSReturnItem::exact);
  const KFSReturnItem& item = listed != items.end() ? *listed : items.front();
  sent.addenza = *item.data;
  if (LL2Object* findings = sent.addenza.FindObject(datafiles::kFinding)) {
    // The finding gets the number of the suppression set in place of the one it came with.
    findings->levels.front().number = set.number;
  }
  sent.passed = sent.value = item.exact;
  return 0;
}

KXStatus SLGEncodeKeyFinderResults(const SLGInstance& instance,
                                   std::vector<protocol::KeyResult>& sent) {
  std::vector<KFSReturnItem> items;
  RETURN_IF_ERROR(matching::FetchKeyResults(instance, keyfinder::kOtherSets, {}, items));
  for (const KFSReturnItem& item : items) {
    // This compares with the best match, so the search must have settled on one before the results
    // are encoded.
    if (!matching::BelongsTo(*item.data, instance.search.best.data)) continue;
    // For an item that is not exact, the client gets an empty record and false, not the data
    // found.
    sent.push_back({item.exact ? *item.data : LL2Data(), item.exact});
  }
  return 0;
}
