/*
 * Opens the record files of the sets that the client asked for, scores positions as candidates of
 * those sets, and judges each new match. SLGSuppOpenServer has to run first: it builds the results
 * that SLGSuppFindSetResult searches and the handle through which records are looked up. Positions
 * noted by ListForSuppression wait in the search state until SLGSuppScoreListedPositions sends
 * them through SLGSuppScoreLinkedSets to the common scoring. For a new match SLGSuppressionScoring
 * asks the rules, fetches records only if one holds, and leaves the decision to
 * TestSuppressionSet. SLGSuppEncodeResults finally turns the results into message entries.
 */
#include "engine/verification/matching/rules/suppression/sets.h"

#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/format/addenza/set_files/set_lookup.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/stages/key_stage.h"
#include "engine/verification/matching/rules/suppression/set_tests.h"
#include "engine/verification/matching/scoring/choice/candidate.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Fetches the records that one set has for a match.
class RecordFetcher {
 public:
  // Holds references only, so the instance, the set and the record list must outlive the fetcher.
  // The tree must be loaded, since its pointer is dereferenced here.
  RecordFetcher(SLGInstance& instance, const SLGSuppressionSet& set, SuppressionRecords& records)
      : instance_(instance), tree_(*instance.data.tree), set_(set), records_(records) {}

  // Of the person who has matched; if none has, of everybody below the match.
  KXStatus Fetch(SLGSuppressionResult& result) {
    constexpr uint16_t kOwnRecords = datafiles::kLevelAdditionalEnd | datafiles::kLevelSuppressed;
    uint16_t object = 0;
    const LL2Level& deepest = *SLGFindLastLevel(result.match.data, &object);
    // Both flags are needed for a lookup of the match itself; with only one of them the walk below
    // it is taken. A match that ends in a range gets no records at all, which is not an error.
    if ((deepest.wAdsFlags & kOwnRecords) != kOwnRecords) {
      return object == datafiles::kRange ? 0 : SLGSuppLookupSubtree(deepest.dwPos);
    }
    RETURN_IF_ERROR(SLGSuppCacheAdd(result.match.data, deepest.dwPos));
    // Only a match with records of its own can set this number. After a walk it stays as it was,
    // and SLGSuppEncodeResults sends the level if it is 0.
    result.record_value = OnlyNumber();
    return 0;
  }

 private:
  // Looks the address up in the open files and keeps only the answer of this set, found by its
  // code without regard to case. If the set gave no answer, nothing is added; if it answered
  // without lines, an item with no lines is added, which LookUpLeaf takes out again.
  KXStatus SLGSuppCacheAdd(const LL2Data& address, uint32_t position) {
    KXAllocating what("SLG: Failed to allocate Addenza results cache");
    addenza::AddressKey key;
    LL2BuildDataRef(address, key.references.emplace_back());
    WD2Lookup lookup{.instance = instance_.data.suppression_files.get(), .address = &key};
    RETURN_IF_ERROR(WD2Dispatch(lookup));
    const auto own = std::ranges::find_if(lookup.results, [&](const AddenzaSetResult& result) {
      return kernel::EqualNoCase(result.set->code, set_.name);
    });
    if (own != lookup.results.end()) records_.push_back({position, own->lines});
    return 0;
  }

  // Goes down depth first and looks up just the nodes that have no children. Branches of other
  // additional sets and ranges are passed over, so a node whose children are all passed over adds
  // nothing, and is not looked up in their place.
  KXStatus SLGSuppLookupSubtree(uint32_t position) {
    const datafiles::JoinedTree& nodes = tree_.Tree();
    uint32_t child = 0;
    KXStatus moved = nodes.FirstChild(position, &child);
    if (moved == datafiles::kNoSuchPosition) return LookUpLeaf(position);
    for (; moved == 0; moved = nodes.NextSibling(child, &child)) {
      const LL2SetInfo* owner = AdditionalSetAt(instance_, child);
      const bool is_foreign = owner != nullptr && !kernel::EqualNoCase(owner->name, set_.name);
      if (is_foreign || nodes.Object(child) == datafiles::kRange) continue;
      RETURN_IF_ERROR(SLGSuppLookupSubtree(child));
    }
    // The loop ends with any status other than 0, be it the end of the siblings or a failure, so
    // the status still has to be sorted out here.
    return EndOfWalk(moved);
  }

  KXStatus LookUpLeaf(uint32_t position) {
    RETURN_IF_ERROR(tree_.GetDataAt(position, &leaf_));
    RETURN_IF_ERROR(SLGSuppCacheAdd(leaf_, position));
    // The lookup may have added nothing, and then the last item is that of an earlier leaf. That
    // one has lines, as items without lines are removed at once, so it stays.
    if (!records_.empty() && records_.back().lines.empty()) records_.pop_back();
    return 0;
  }

  // Gives a number only if the first item has exactly one line with exactly one value: a single
  // "12" gives 12, but two lines, or one line of two values, give 0. Zero therefore stands for no
  // number.
  uint16_t OnlyNumber() const {
    if (records_.empty() || records_.front().lines.size() != 1) return 0;
    const std::vector<AddenzaFieldValue>& values = records_.front().lines.front().values;
    return values.size() == 1 ? static_cast<uint16_t>(kernel::ToLong(values.front().text)) : 0;
  }

  SLGInstance& instance_;
  LL2Search& tree_;
  const SLGSuppressionSet& set_;
  SuppressionRecords& records_;
  LL2Data leaf_;
};

// Joins the texts that text_of gives for the values of a line. The row is cut before the line
// break is added, so even the longest row ends its line.
template <typename TextOf>
void SLGSuppTraceRow(const Trace& trace, const AddenzaResultLine& line, TextOf text_of) {
  constexpr size_t kLongestRow = 1023;
  std::string row;
  for (const AddenzaFieldValue& value : line.values) row += text_of(value);
  trace.Write(row.substr(0, kLongestRow) + "\n");
}

void SLGSuppTraceCache(const Trace& trace, const SuppressionRecords& records) {
  // Pads or cuts a text to nine characters and adds a separator of three: "GoneawayDeceasedFlag"
  // becomes "GoneawayD | ". The twelve dashes under the heading match this width and must change
  // with it.
  const auto cell = [](const std::string& text) {
    return kernel::Format("%-9.9s | ", text.c_str());
  };
  for (const SLGSuppCacheItem& item : records) {
    trace.Print("\n\nAddenza lookup result: %u\n\n", item.position);
    if (item.lines.empty()) {
      trace.Write("NO ADDENZA");
    } else {
      // The names come from the first line alone, so the values of later lines stand under them by
      // position. A value without a field gets a blank heading.
      SLGSuppTraceRow(trace, item.lines.front(), [&](const AddenzaFieldValue& value) {
        return cell(value.field != nullptr ? value.field->name : "");
      });
      SLGSuppTraceRow(trace, item.lines.front(), [](const auto&) { return "------------"; });
    }
    for (const AddenzaResultLine& line : item.lines) {
      SLGSuppTraceRow(trace, line,
                      [&](const AddenzaFieldValue& value) { return cell(value.text); });
    }
    trace.Write("\n\n");
  }
}

// Evaluates the rules against the match and the element states of its scoring. Bits without a rule
// are not touched, so the caller must have cleared the verdict before.
void AskRulesOfSet(const SLGInstance& instance, SLGSuppressionResult& result,
                   const SLGElementStateTable& states) {
  SLGMatch& match = result.match;
  const SLGScriptContext context = {.states = states,
                                    .record = match.data,
                                    .map = match.map,
                                    .names = &match.data,
                                    .name_map = match.name_map};
  const std::vector<SLGRuleScript>& rules = result.set->rules;
  // The shorter of the two lengths is the limit: rules for which the result has no bit are not
  // asked.
  for (size_t i = 0; i < std::min(rules.size(), result.rules.size()); ++i) {
    instance.trace.Tell("Suppression rule %zu= ", i + 1);
    result.rules[i] = SLGEvaluateScript(instance, rules[i], context);
    if (instance.trace.Detail()) instance.trace.Write(result.rules[i] ? " = 1\n" : " = 0\n");
  }
}

// Scores the address at a position as a candidate of one set. Passing the result along ties the
// candidate to that set; the range levels are merged before the record is scored.
KXStatus SLGSuppScorePosition(SLGInstance& instance, SLGSuppressionResult& result,
                              uint32_t position) {
  LL2Data record;
  RETURN_IF_ERROR(instance.data.tree->GetDataAt(position, &record));
  LL2MergeRangeLevels(record);
  return GenericScoreResult(instance, record, {.position = position, .suppression = &result});
}

bool IsServedByKeyFinder(const SLGInstance& instance, const SLGSuppressionSet& set) {
  const HKHDataSet* installed = HKHFindDataSet(
      set.name, HKHDataSet::kKeyFinder | HKHDataSet::kAdditional, *instance.data.map);
  return installed != nullptr && (installed->contents & HKHDataSet::kKeyFinderData) != 0;
}

// A data map may do without a set. But where it has the set's people and not what is known of them,
// the file is missing or damaged, and the dead would come back as if they were alive.
bool HasLostItsFile(const SLGInstance& instance, const SLGSuppressionSet& set) {
  // All three tests must hold. A set that the data map lacks altogether fails the second one and
  // is merely left without records, while one served by the key finder needs no suppression file.
  return HKHFindDataSet(set.name, HKHDataSet::kSuppression, *instance.data.map) == nullptr &&
         HKHFindDataSet(set.name, HKHDataSet::kAdditional, *instance.data.map) != nullptr &&
         !IsServedByKeyFinder(instance, set);
}

}  // namespace

bool CountsAsAddress(const SLGInstance& instance, std::string_view data_set) {
  // While a move is being followed no candidate may become the address, not even one without a
  // data set.
  if (instance.search.suppression.redirecting) return false;
  return data_set.empty() ||
         std::ranges::none_of(instance.data.tree->AdditionalSets(), [&](const LL2SetInfo& set) {
           return set.suppression && set.name == data_set;
         });
}

// The position must lie in a part of the tree, since the part is dereferenced. Noting one twice
// does no harm: each set's visited positions let it be scored once.
void ListForSuppression(SLGInstance& instance, uint32_t position) {
  if (instance.options.suppression_sets.empty()) return;
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  const datafiles::NodeEntry& node = tree.Node(*tree.PartOf(position), position);
  // The members of a run have nodes of their own in a set, which the scan finds.
  if (node.object != datafiles::kRange && (node.flags & datafiles::kLevelDeliveryPoint) != 0) {
    instance.search.suppression.listed.push_back(position);
  }
}

}  // namespace matching

KXStatus SLGSuppOpenServer(SLGInstance& instance) {
  KXAllocating what("SLG: Unable to allocate suppression results");
  matching::SuppressionState& state = instance.search.suppression;
  matching::Data& data = instance.data;
  state.current.clear();
  for (const SLGSuppressionSet& set : instance.options.suppression_sets) {
    // The result points into the options, so their list of sets must not be changed while results
    // are in use.
    state.current.emplace_back().set = &set;
  }
  // A second list with the same sets in the same order, so that following a move does not
  // overwrite the results of the first search.
  state.redirected = state.current;
  // The old files go first and the new handle is stored only after every set has been handled.
  // After an error there is thus no handle, rather than one with some of the sets.
  data.suppression_files.reset();
  if (state.current.empty()) return 0;

  WD2CreateInstance create{.map = data.map};
  RETURN_IF_ERROR(WD2Dispatch(create));
  for (const SLGSuppressionSet& set : instance.options.suppression_sets) {
    if (matching::HasLostItsFile(instance, set)) {
      return KXReportError(kFileNotFound, "Suppression set " + set.name + ".sdp");
    }
    WD2OpenSet open{.instance = create.instance.get(),
                    .data_set = HKHFindDataSet(set.name, HKHDataSet::kSuppression, *data.map)};
    if (const KXStatus status = open.data_set != nullptr ? WD2Dispatch(open) : 0) {
      return KXReportError(status, "SLG: Unable to open suppression server Addenza set");
    }
  }
  data.suppression_files = std::move(create.instance);
  return 0;
}

SLGSuppressionResult* SLGSuppFindSetResult(SLGInstance& instance, std::string_view data_set) {
  matching::SuppressionState& state = instance.search.suppression;
  if (data_set.empty()) return nullptr;
  for (SLGSuppressionResult& result : state.redirecting ? state.redirected : state.current) {
    // The sets up to the one that has forwarded have had their say.
    const uint16_t priority = result.set->priority;
    // With state.priority at 1, a set of priority 1 is done and one of priority 2 is still open.
    // Priority 0 is exempt and stays open throughout.
    const bool is_done = state.redirecting && priority != 0 && priority <= state.priority;
    if (!is_done && kernel::EqualNoCase(result.set->name, data_set)) return &result;
  }
  return nullptr;
}

bool SLGSuppSetCoversPosition(const SLGInstance& instance, uint32_t position) {
  const LL2SetInfo* set = matching::AdditionalSetAt(instance, position);
  return set != nullptr && set->suppression;
}

KXStatus SLGSuppScoreLinkedSets(SLGInstance& instance, uint32_t position) {
  std::vector<datafiles::LinkedSet> linked;
  RETURN_IF_ERROR(instance.data.tree->GetLinkedSets(position, &linked));
  for (const datafiles::LinkedSet& set : linked) {
    SLGSuppressionResult* result = SLGSuppFindSetResult(instance, set.name);
    // Sets that were not asked for, or are done, have no result here. The position is marked
    // before it is scored, and separately for each set, so one set's visit does not keep it from
    // another.
    if (result == nullptr || !result->visited.Insert(position)) continue;
    RETURN_IF_ERROR(matching::SLGSuppScorePosition(instance, *result, position));
  }
  return 0;
}

KXStatus SLGSuppScoreListedPositions(SLGInstance& instance) {
  std::vector<uint32_t>& listed = instance.search.suppression.listed;
  // Scoring must not add to this list, as growth would invalidate the loop's iterators. The list
  // is emptied only when all positions have succeeded.
  for (const uint32_t position : listed)
    RETURN_IF_ERROR(SLGSuppScoreLinkedSets(instance, position));
  listed.clear();
  return 0;
}

KXStatus SLGSuppressionScoring(SLGInstance& instance, SLGSuppressionResult& result,
                               const SLGElementStateTable& states) {
  using namespace matching;
  const Trace& trace = instance.trace;
  trace.Tell("\nSuppression scoring\n------------------------------\n");
  // Assigning through the base type clears the verdict alone; the set and the new match, which the
  // rules need next, are kept.
  static_cast<SuppressionVerdict&>(result) = {};
  result.forwarding = {};
  AskRulesOfSet(instance, result, states);
  // A match that no rule accepts is an ordinary outcome: the status is 0, the verdict stays
  // cleared and no records are read.
  if (result.rules.none()) {
    trace.Tell("\n# Suppression: Match to %s FAILS: no suppression rules evaluate true\n\n",
               result.set->name.c_str());
    return 0;
  }

  // The records live only until this call returns, so whatever the test wants to keep must be
  // copied into the result.
  SuppressionRecords records;
  RETURN_IF_ERROR(RecordFetcher(instance, *result.set, records).Fetch(result));
  if (trace.Detail()) SLGSuppTraceCache(trace, records);
  return TestSuppressionSet(instance, result, records);
}

// Appends one entry for each result, in the same order. The rules are sent also for sets that did
// not pass, and so are the items, unless the key finder serves the set.
KXStatus SLGSuppEncodeResults(const SLGInstance& instance,
                              const std::vector<SLGSuppressionResult>& results,
                              std::vector<protocol::SuppressionResult>& sent) {
  for (const SLGSuppressionResult& result : results) {
    protocol::SuppressionResult& entry = sent.emplace_back();
    for (size_t i = 0; i < result.rules.size(); ++i) entry.rules.push_back(result.rules[i]);
    if (matching::IsServedByKeyFinder(instance, *result.set)) {
      RETURN_IF_ERROR(SLGAppendKeyFinderSetData(instance, *result.set, entry));
      continue;
    }
    entry.addenza = result.items;
    if (!result.passed) continue;
    entry.match = result.match.data;
    entry.passed = 1;
    // A number from the record takes precedence over the level: 12 with level 1 sends 12, and 0
    // with level 1 sends 1.
    entry.value = result.record_value != 0 ? result.record_value : result.level;
  }
  return 0;
}
