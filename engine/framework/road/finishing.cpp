// The steps that several kinds of list share on their way to being shown.
#include "engine/datafiles/records/range.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"

namespace framework {

// Builds up the list's matched elements from two sources: those the engine reports, and those that
// the address above has matched texts for. A range run counts as matched when it has a psMatch, a
// tag when its text is not empty. At the top of the search there is no address above and the
// engine's elements are all.
void CompleteMatchedElements(UFInstance& instance, const LL2Data* above) {
  KXAllocating what("reallocating matched element array");
  UFPicklist& list = *instance.current;
  for (const DDFElementCode& element : instance.search.ptMatchedByEngine) {
    AddMatchedElement(list, element);
  }
  if (above == nullptr) return;

  for (const LL2Object& object : above->objects) {
    for (const LL2Level& level : object.levels) {
      if (IsTypedHouse(object.type, level)) continue;
      for (const LL2RangeItem& run : level.range.items) {
        if (!run.psMatch.empty()) AddMatchedElement(list, datafiles::ElementOf(run));
      }
      for (const LL2Tag& tag : level.tags) {
        if (!tag.sTagData.empty()) AddMatchedElement(list, {object.type, level.number, tag.number});
      }
    }
  }
}

// Scores stay only in the crude list of a search other than typedown.
void ClearScoresBelowFirstList(UFInstance& instance) {
  if (IsTypedown(instance) || !AtCrudeList(instance)) ClearScores(*instance.current);
}

void GroupNamesOfList(UFInstance& instance) {
  if (!instance.data->has_additional_sets) return;
  TraceDump(instance, "NamesGrouping1", kDetailDump);
  GroupNames(ListContextOf(instance), *instance.current);
  TraceDump(instance, "NamesGrouping2", kDetailDump);
}

// Merging happens at one of two points. Elsewhere the first sort merges, before the entries have
// texts. For "IRL" that sort only orders; FormatTexts must run before MergeNeighbours, which
// compares the texts of adjacent entries, and a second sort follows because merging changes
// entries.
KXStatus FinishList(UFInstance& instance, const LL2Data* above) {
  UFPicklist& list = *instance.current;
  const ListContext context = ListContextOf(instance);
  // Irish entries that look alike differ in elements that are not shown, so their texts decide.
  const bool merges_by_text = instance.data->code == "IRL";
  CompleteMatchedElements(instance, above);
  SortPicklist(context, list, {.merge = !merges_by_text});
  ClearScoresBelowFirstList(instance);
  RETURN_IF_ERROR(FormatTexts(context, list));
  if (!merges_by_text) return 0;
  RETURN_IF_ERROR(MergeNeighbours(instance));
  SortPicklist(context, list);
  return 0;
}

}  // namespace framework
