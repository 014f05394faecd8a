// The second list of a typedown search: the streets, organisations and boxes within a place, each
// with its record. An entry that is more than a name has no text: the framework makes one of the
// record.
#include <algorithm>
#include <set>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/text_filters.h"
#include "engine/typing/typedown/names.h"
#include "engine/typing/typedown/server_instance.h"
#include "engine/typing/typedown/spellings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

using namespace datafiles;

// Looks the object up afresh in each round, because a removal changes the record and the pointer
// found before can't be used again.
void RemoveAll(LL2Data& data, uint16_t type) {
  while (const LL2Object* object = data.FindObject(type)) {
    LLDRemoveLevelAtPos(data, object->levels.front().dwPos);
  }
}

// What all parents say of place and postcode; pick lists need not repeat it.
KXStatus ListMatchedElements(Task& task) {
  KXAllocating what("allocating matched elem array");
  std::vector<DDFElementCode>& elements = task.reply.matched_elements;
  LL2Data first, other;
  if (task.request.parents.empty()) return 0;
  RETURN_IF_ERROR(task.instance.data->GetDataAt(task.request.parents.front().position, &first));
  ForEachText(first, [&](const DDFElementCode& code, std::string_view) {
    if (code.object == kPostcode || code.object == kPlace) elements.push_back(code);
  });
  // Starts with all codes of the first parent and strikes out those that another parent lacks or
  // has with a different text. The check for no parents above is needed, as subspan(1) of an empty
  // span is undefined. The tag in `first` needs no null check, since the codes were read from
  // there.
  for (const EntryObject& parent : std::span(task.request.parents).subspan(1)) {
    RETURN_IF_ERROR(task.instance.data->GetDataAt(parent.position, &other));
    std::erase_if(elements, [&](const DDFElementCode& code) {
      const LL2Tag* tag = LL2FindTag(other, code);
      return tag == nullptr || tag->sTagData != LL2FindTag(first, code)->sTagData;
    });
  }
  return 0;
}

// Turns the matches of a step into the entries of the reply. Matches without a key are gathered in
// one entry at the front; the others follow in their order, each as itself or replaced by the
// addresses below it. All ways of adding share listed_, so what one of them has listed is not
// repeated by another.
class StepList {
 public:
  StepList(Task& task, const Step& step)
      : task_(task), step_(step), tree_(task.instance.data->Tree()), entries_(task.reply.entries) {}

  KXStatus Build() {
    entries_.reserve(step_.matches.size());
    // Has to run first: it collects its addresses in entries_.front(), which would otherwise be
    // the entry of some other match.
    AddAddressesWithoutStreet();
    for (size_t i = 0; i < step_.matches.size(); ++i) {
      RETURN_IF_ERROR(task_.progress.CheckAtEntry(i));
      const StepMatch& match = step_.matches[i];
      if ((match.found.flags & kWithoutKey) != 0 || !IsNew(match.found.position, match.member)) {
        continue;
      }
      RETURN_IF_ERROR(OnlyHoldsAddresses(match) ? AddAddressesBelow(match) : Add(match));
    }
    return entries_.empty() ? 0 : ListMatchedElements(task_);
  }

 private:
  // Asking also records the pair, so a candidate may be asked about just once. Two members of the
  // same run count as different, and so both can be listed.
  bool IsNew(uint32_t position, uint32_t member = kNoMember) {
    KXAllocating what("TIG: Unable to allocate positions");
    return listed_.emplace(position, member).second;
  }

  void AddAddressesWithoutStreet() {
    for (const StepMatch& match : step_.matches) {
      if ((match.found.flags & kWithoutKey) == 0 || !IsNew(match.found.position)) continue;
      // One entry holds all these addresses; its flags are those of the first match.
      if (entries_.empty()) entries_.push_back({.flags = match.found.flags});
      entries_.front().objects.push_back({match.found.position});
    }
  }

  // An organisation with departments, or a box with its holder: the list shows what is below it.
  bool OnlyHoldsAddresses(const StepMatch& match) const {
    const uint32_t flags = match.found.flags, position = match.found.position;
    if (match.is_ready || (flags & kFoundByScan) != 0) return false;
    if ((flags & (kIsOrganisation | kIsBox)) == 0) return false;
    // A node that is marked as an end, or has no child, is listed itself, as there is nothing
    // below to show in its place.
    const NodeEntry& node = tree_.Node(*tree_.PartOf(position), position);
    uint32_t child = 0;
    return (node.flags & (kLevelBaseEnd | kLevelAdditionalEnd)) == 0 &&
           tree_.FirstChild(position, &child) == 0;
  }

  KXStatus AddAddressesBelow(const StepMatch& match) {
    auto add = [&](const LL2ScanHit& hit) {
      const uint32_t position = PickChild(hit);
      // Several hits can lead to the same child, which is then listed once. Returning 0 lets the
      // scan go on.
      if (!IsNew(position)) return 0;
      PickEntry& entry = entries_.emplace_back(
          PickEntry{match.found.flags | kAddressLeaf, "", {{position}}, *hit.data});
      LL2Data& data = *entry.data;
      // The first object is the deepest. What is read from it has to be settled here, before the
      // merging and removing below change the record.
      const LL2Object& deepest = data.objects.front();
      const bool is_run_with_names =
          deepest.type == kRange && (deepest.levels.front().wAdsFlags & kLevelHasAdditional) != 0;
      // Names are still in the record at this point. Without one there is no further step to take;
      // a run with additional names ends here as well. Once RemoveAll has run, the second test
      // would be true for every entry.
      if (is_run_with_names || data.FindObject(kName) == nullptr) entry.flags |= kBottom;
      LL2MergeRangeLevels(data);
      RemoveAll(data, kName);
      MarkNames(entry);
      return 0;
    };
    return task_.Scan(match.found.position, add);
  }

  uint32_t PickChild(const LL2ScanHit& hit) const {
    if (task_.instance.settings.child_scan_mode) {
      for (const LL2MatchItem& item : hit.items) {
        const uint32_t marks = item.flags & (kMatchDeliveryPoint | kMatchRepeated);
        // Takes the first delivery point that is not marked as repeated; an item with both marks
        // is passed over. If none qualifies, or the setting is off, the first item stands for the
        // hit.
        if (marks == kMatchDeliveryPoint) return item.position;
      }
    }
    return hit.items.front().position;
  }

  // What lies below an entry says of it.
  KXStatus AddFlagsFromBelow(const StepMatch& match, uint32_t& flags) const {
    const uint32_t position = match.found.position;
    uint32_t child = 0;
    // A nonzero result means that there is no child, so the entry is the end of its branch.
    if (tree_.FirstChild(position, &child) != 0) {
      flags |= kBottom;
      return 0;
    }
    const uint16_t own = tree_.Object(position), below = tree_.Object(child);
    if (below == kName && own != kName) flags |= kAddressLeaf;
    // Below a run, additional sets repeat its houses; what the base data have there is more.
    const bool is_repeated = below == kPremise && child >= tree_.PositionLimit();
    // The question of more data concerns a single house of a run; for other entries the flags are
    // complete by now.
    if (!is_repeated || own != kRange || match.member == kNoMember) return 0;
    bool has_more = false;
    RETURN_IF_ERROR(task_.instance.data->HasMoreAtMember(position, match.member, &has_more));
    if (!has_more) flags |= kBottom;
    return 0;
  }

  KXStatus Add(const StepMatch& match) {
    const uint32_t position = match.found.position;
    PickEntry& entry = entries_.emplace_back(
        PickEntry{match.found.flags, match.found.text, {{position}}, LL2Data(), match.weight});
    LL2Data& data = *entry.data;
    RETURN_IF_ERROR(task_.instance.data->GetDataAt(position, &data));
    // The record describes the whole run, and a match for one member has to be narrowed to it
    // before it is shown.
    if (LL2Object* runs = data.FindObject(kRange); runs != nullptr && match.member != kNoMember) {
      ChooseMember(runs->levels.front().range, match.member);
    }
    // Has to come before the premise is removed below, because kBottom, which may be set here, is
    // one of the flags that keep it.
    if (!match.is_ready) RETURN_IF_ERROR(AddFlagsFromBelow(match, entry.flags));
    // Without a text the entry is written from its record, which says more than the key of a box.
    if ((entry.flags & kIsBox) != 0) entry.text.clear();

    // A street whose postcode lies below one of its houses is still only the street.
    const uint32_t keeps_premise = kFoundByScan | kIsBox | kIsOrganisation | kBottom;
    if (!match.is_ready && (entry.flags & keeps_premise) == 0) RemoveAll(data, kPremise);
    MarkNames(entry);
    return 0;
  }

  // Notes in the record by which names the entry and its place were typed.
  void MarkNames(PickEntry& entry) const {
    // Applies to entries of all kinds, and so stands before the return for those that are neither
    // street nor organisation.
    ApplyItemWords(*entry.data, task_.request.parents);
    if ((entry.flags & (kIsStreet | kIsOrganisation)) == 0) return;
    LL2Object* named =
        entry.data->FindObject((entry.flags & kIsStreet) != 0 ? kStreet : kOrganisation);
    if (named == nullptr) return;
    const uint16_t language = task_.instance.settings.language;
    // An entry found by scanning is compared with the street part of the text, the others with the
    // whole of it.
    const std::string& typed = (entry.flags & kFoundByScan) != 0 ? step_.street : step_.text;
    if (!entry.text.empty()) entry.text = NameOfKey(*named, entry.text, typed, language);
    for (LL2Level& level : named->levels) {
      const std::optional<NameMatch> match = TIGMatchAlias(level, typed, false, language);
      if (match && match->is_alternative) entry.flags |= framework::entry::kAliasMatch;
      // The first level that fits decides. A later one can't add the alias flag any more.
      if (match) return;
    }
  }

  Task& task_;
  const Step& step_;
  const JoinedTree& tree_;
  std::vector<PickEntry>& entries_;
  std::set<std::pair<uint32_t, uint32_t>> listed_;  // positions and members
};

// Adds Cherry Ln to the Cherry Lane Ext that "cherry lane" has found: the data may shorten the type
// of a street only at its end.
KXStatus AddStreetOfOtherType(const Task& task, TIXStepRequest& step) {
  const std::string_view typed = kernel::Trim(step.text);
  const size_t last = kernel::WordStart(typed, typed.size());
  std::vector<TIXReturnMatch>& matches = *step.matches;
  // The second search is worth it only if there are at least two words, the last names a street
  // type, and something was found but nothing with the whole typed name. If Cherry Lane itself is
  // among the matches, nothing more is done.
  const bool may_be_missing =
      last > 0 && !matches.empty() &&
      std::ranges::none_of(matches,
                           [&](const auto& match) { return Fits(typed, match.text, true); }) &&
      framework::NamesStreetType(*task.instance.filters, typed.substr(last));
  if (!may_be_missing) return 0;

  const std::string like_data = framework::SpeltLikeData(*task.instance.filters, typed);
  if (like_data.empty()) return 0;
  // The copied request below shares this vector with the step, so its search writes into the same
  // place. The first matches are moved out beforehand to keep them.
  std::vector<TIXReturnMatch> found = std::move(matches);
  TIXStepRequest other = step;
  other.text = like_data;
  RETURN_IF_ERROR(TIXDispatch(other));
  // Only names that fit in full are kept. Longer ones that merely begin with the text are dropped
  // before the total is raised.
  std::erase_if(*other.matches,
                [&](const auto& match) { return !Fits(like_data, match.text, true); });
  step.total += static_cast<uint32_t>(other.matches->size());
  // The full matches go in front of the longer names from the first search.
  found.insert(found.begin(), other.matches->begin(), other.matches->end());
  matches = std::move(found);
  return 0;
}

}  // namespace

// Finds the place of the earlier list in which the request searches. The pointer leads into that
// list and is good only until the list changes. Null means that there is no list or no such place.
const TIXStageResult* PlaceOf(const Task& task) {
  const TIGSearchRequest& request = task.request;
  if (task.instance.places == nullptr) return nullptr;
  const std::vector<TIXStageResult>& places = *task.instance.places;
  auto is_meant = [&](const TIXStageResult& place) {
    return std::ranges::equal(place.objects, request.parents, {}, &TIXDataObject::position,
                              &EntryObject::position);
  };
  const size_t named =
      request.index == TIXStepRequest::kAsBefore ? 0 : static_cast<size_t>(request.index);
  const bool is_there = named < places.size();
  // Without parents the index alone decides. With them the place at the index must have the same
  // positions in the same order; otherwise the first place that does is taken, wherever it stands.
  if (is_there && (request.parents.empty() || is_meant(places[named]))) return &places[named];
  const auto place = std::ranges::find_if(places, is_meant);
  return place != places.end() ? &*place : nullptr;
}

KXStatus SearchWithin(Task& task) {
  const TIGSearchRequest& request = task.request;
  // The place must be listed, as the result of PlaceOf is used without a null check;
  // TIGConstrainedSearch makes sure of it before the ways are tried.
  const auto place = static_cast<int32_t>(PlaceOf(task) - task.instance.places->data());
  Step step{.request = {task.instance.index.get(), place, request.text, request.limit,
                        request.show_all_threshold, request.mode, request.option_flags,
                        task.Constraint()},
            .text = request.text};
  RETURN_IF_ERROR(task.progress.Check());
  RETURN_IF_ERROR(FindNames(task, step.request));
  step.matches.reserve(step.request.matches->size());
  // Moves the names out, so from here on step.matches is the list to use; the vector in the
  // request keeps only its size.
  for (TIXReturnMatch& match : *step.request.matches) step.matches.push_back({std::move(match)});

  TIGReply& reply = task.reply;
  if (task.scope == Task::Scope::kWholePlace) {
    RETURN_IF_ERROR(FindInWholePlace(task, step));
  } else if (request.box_retry && !request.text.empty()) {
    RETURN_IF_ERROR(RetryWithNumbers(task, step));
  } else if (request.box_retry) {
    reply.needs_more_text = std::max<size_t>(step.request.total, step.matches.size()) > 1;
  }
  const bool scans = step.Kind() == kBoxes && task.instance.ScansForBoxes();
  if (scans) RETURN_IF_ERROR(ScanForBoxes(task, step));

  RETURN_IF_ERROR(StepList(task, step).Build());
  // What the index counted but didn't hand over. With a total of 40 and 25 matches, 15 are
  // unlisted; if repeats leave 22 entries, the reply says 37. The minimum keeps the difference
  // from wrapping when matches were added beyond the total.
  const size_t unlisted =
      step.request.total - std::min<size_t>(step.request.total, step.matches.size());
  reply.total = static_cast<uint32_t>(reply.entries.size() + unlisted);
  reply.flags = scans ? 0 : step.request.step_flags;
  reply.option_flags = step.request.option_flags;
  reply.skipped = static_cast<uint16_t>(step.request.skipped);
  return 0;
}

// Only where names are so few that each can be looked at.
KXStatus FindNames(const Task& task, TIXStepRequest& step) {
  RETURN_IF_ERROR(TIXDispatch(step));
  RETURN_IF_ERROR(AddStreetOfOtherType(task, step));
  // The comparison word by word is a last resort: for its own scope, with a text, and when the
  // index has found nothing.
  if (task.scope != Task::Scope::kWithinNames || step.total > 0 || step.text.empty()) return 0;

  TIXStepRequest all = step;
  // An empty text lifts the condition on the name, and the high limit is to bring in the names of
  // the place for comparison.
  all.text = {};
  all.limit = kHighestLimit;
  RETURN_IF_ERROR(TIXDispatch(all));
  const TypedWords typed(step.text, task.instance.abbreviations.All());
  // `all` shares its matches with `step`, so the names that remain here are already the result of
  // the step.
  std::erase_if(*all.matches,
                [&](const TIXReturnMatch& match) { return !typed.AreIn(match.text); });
  step.total = static_cast<uint32_t>(all.matches->size());
  // Too many for the list: the names go but the total stays. With 40 names and a limit of 25, the
  // caller gets no matches and a total of 40.
  if (step.total > step.limit) step.matches->clear();
  return 0;
}

}  // namespace typedown
