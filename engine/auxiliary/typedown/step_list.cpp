// The second list of a typedown search: the streets, organisations and boxes within a place, each
// with its record. An entry that is more than a name has no text: the framework makes one of the
// record.
#include <algorithm>
#include <functional>
#include <set>

#include "engine/auxiliary/typedown/names.h"
#include "engine/auxiliary/typedown/server_instance.h"
#include "engine/auxiliary/typedown/spellings.h"
#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

using namespace datafiles;

// The place that is searched, or null. The client names it by its number in a list that the server
// may have replaced since, as after a step out of "show all"; its positions say which one is meant.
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
  if (is_there && (request.parents.empty() || is_meant(places[named]))) return &places[named];
  const auto place = std::ranges::find_if(places, is_meant);
  return place != places.end() ? &*place : nullptr;
}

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
  for (const EntryObject& parent : std::span(task.request.parents).subspan(1)) {
    RETURN_IF_ERROR(task.instance.data->GetDataAt(parent.position, &other));
    std::erase_if(elements, [&](const DDFElementCode& code) {
      const LL2Tag* tag = LL2FindTag(other, code);
      return tag == nullptr || tag->sTagData != LL2FindTag(first, code)->sTagData;
    });
  }
  return 0;
}

class StepList {
 public:
  StepList(Task& task, const Step& step)
      : task_(task), step_(step), tree_(task.instance.data->Tree()), entries_(task.reply.entries) {}

  KXStatus Build() {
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
  bool IsNew(uint32_t position, uint32_t member = kNoMember) {
    KXAllocating what("TIG: Unable to allocate positions");
    return listed_.emplace(position, member).second;
  }

  void AddAddressesWithoutStreet() {
    for (const StepMatch& match : step_.matches) {
      if ((match.found.flags & kWithoutKey) == 0 || !IsNew(match.found.position)) continue;
      if (entries_.empty()) entries_.push_back({.flags = match.found.flags});
      entries_.front().objects.push_back({match.found.position});
    }
  }

  // An organisation with departments, or a box with its holder: the list shows what is below it.
  bool OnlyHoldsAddresses(const StepMatch& match) const {
    const uint32_t flags = match.found.flags, position = match.found.position;
    if (match.is_ready || (flags & kFoundByScan) != 0) return false;
    if ((flags & (kIsOrganisation | kIsBox)) == 0) return false;
    const NodeEntry& node = tree_.Node(*tree_.PartOf(position), position);
    uint32_t child = 0;
    return (node.flags & (kLevelBaseEnd | kLevelAdditionalEnd)) == 0 &&
           tree_.FirstChild(position, &child) == 0;
  }

  KXStatus AddAddressesBelow(const StepMatch& match) {
    auto add = [&](const LL2ScanHit& hit) {
      const uint32_t position = PickChild(hit);
      if (!IsNew(position)) return 0;
      PickEntry& entry = entries_.emplace_back(
          PickEntry{match.found.flags | kAddressLeaf, "", {{position}}, *hit.data});
      LL2Data& data = *entry.data;
      const LL2Object& deepest = data.objects.front();
      const bool is_run_with_names =
          deepest.type == kRange && (deepest.levels.front().wAdsFlags & kLevelHasAdditional) != 0;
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
        if (marks == kMatchDeliveryPoint) return item.position;
      }
    }
    return hit.items.front().position;
  }

  // What lies below an entry says of it.
  KXStatus AddFlagsFromBelow(const StepMatch& match, uint32_t& flags) const {
    const uint32_t position = match.found.position;
    uint32_t child = 0;
    if (tree_.FirstChild(position, &child) != 0) {
      flags |= kBottom;
      return 0;
    }
    const uint16_t own = tree_.Object(position), below = tree_.Object(child);
    if (below == kName && own != kName) flags |= kAddressLeaf;
    // Below a run, additional sets repeat its houses; what the base data have there is more.
    const bool is_repeated = below == kPremise && child >= tree_.PositionLimit();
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
    if (LL2Object* runs = data.FindObject(kRange); runs != nullptr && match.member != kNoMember) {
      ChooseMember(runs->levels.front().range, match.member);
    }
    if (!match.is_ready) RETURN_IF_ERROR(AddFlagsFromBelow(match, entry.flags));
    if ((entry.flags & kIsBox) != 0) entry.text.clear();

    // A street whose postcode lies below one of its houses is still only the street.
    const uint32_t keeps_premise = kFoundByScan | kIsBox | kIsOrganisation | kBottom;
    if (!match.is_ready && (entry.flags & keeps_premise) == 0) RemoveAll(data, kPremise);
    MarkNames(entry);
    return 0;
  }

  // Notes in the record by which names the entry and its place were typed.
  void MarkNames(PickEntry& entry) const {
    ApplyItemWords(*entry.data, task_.request.parents);
    if ((entry.flags & (kIsStreet | kIsOrganisation)) == 0) return;
    LL2Object* named =
        entry.data->FindObject((entry.flags & kIsStreet) != 0 ? kStreet : kOrganisation);
    if (named == nullptr) return;
    const uint16_t language = task_.instance.settings.language;
    const std::string& typed = (entry.flags & kFoundByScan) != 0 ? step_.street : step_.text;
    if (!entry.text.empty()) entry.text = NameOfKey(*named, entry.text, typed, language);
    for (LL2Level& level : named->levels) {
      const std::optional<NameMatch> match = TIGMatchAlias(level, typed, false, language);
      if (match && match->is_alternative) entry.flags |= framework::entry::kAliasMatch;
      if (match) return;
    }
  }

  Task& task_;
  const Step& step_;
  const JoinedTree& tree_;
  std::vector<PickEntry>& entries_;
  std::set<std::pair<uint32_t, uint32_t>> listed_;  // positions and members
};

KXStatus SearchWithin(Task& task) {
  const TIGSearchRequest& request = task.request;
  const auto place = static_cast<int32_t>(PlaceOf(task) - task.instance.places->data());
  Step step{.request = {task.instance.index.get(), place, request.text, request.limit,
                        request.show_all_threshold, request.mode, request.option_flags,
                        task.Constraint()},
            .text = request.text};
  RETURN_IF_ERROR(task.progress.Check());
  RETURN_IF_ERROR(FindNames(task, step.request));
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
  const size_t unlisted =
      step.request.total - std::min<size_t>(step.request.total, step.matches.size());
  reply.total = static_cast<uint32_t>(reply.entries.size() + unlisted);
  reply.flags = scans ? 0 : step.request.step_flags;
  reply.option_flags = step.request.option_flags;
  reply.skipped = static_cast<uint16_t>(step.request.skipped);
  return 0;
}

bool HasFound(const TIGReply& reply) {
  return reply.total != 0 && reply.total != kTotalOfUnfinishedText;
}

// Tells the house 3 of "hauptstr 3 b", and other neighbours of what was typed.
auto IsNeighbourOf(const Task& task) {
  return [typed = house_numbers::TypedNumbers(*task.instance.habits, task.request.text)](
             const PickEntry& entry) {
    return entry.data && house_numbers::IsNeighbour(typed, *entry.data);
  };
}

// Replaces the reply, if the other text finds something. Where that is only the house 2 for "2 a",
// *found stays false and the search goes on.
KXStatus SearchInstead(Task& task, std::string_view text, Task::Scope scope, bool* found,
                       std::span<const std::string> spellings = {}) {
  TIGSearchRequest request = task.request;
  request.text = text;
  TIGReply reply;
  Task other{task.instance, request, task.progress, reply, scope, spellings};
  RETURN_IF_ERROR(SearchWithin(other));
  const bool has_found = HasFound(reply);
  *found = has_found &&
           (reply.entries.empty() || !std::ranges::all_of(reply.entries, IsNeighbourOf(task)));
  const bool may_go_on = scope == Task::Scope::kWholePlace && reply.total != 0;
  if (has_found || may_go_on) task.reply = std::move(reply);
  return 0;
}

// Adds Cherry Ln to the Cherry Lane Ext that "cherry lane" has found: the data may shorten the type
// of a street only at its end.
KXStatus AddStreetOfOtherType(const Task& task, TIXStepRequest& step) {
  const std::string_view typed = kernel::Trim(step.text);
  const size_t last = kernel::WordStart(typed, typed.size());
  std::vector<TIXReturnMatch>& matches = *step.matches;
  const bool may_be_missing =
      last > 0 && !matches.empty() &&
      std::ranges::none_of(matches,
                           [&](const auto& match) { return Fits(typed, match.text, true); }) &&
      framework::NamesStreetType(*task.instance.filters, typed.substr(last));
  if (!may_be_missing) return 0;

  const std::string like_data = framework::SpeltLikeData(*task.instance.filters, typed);
  if (like_data.empty()) return 0;
  std::vector<TIXReturnMatch> found = std::move(matches);
  TIXStepRequest other = step;
  other.text = like_data;
  RETURN_IF_ERROR(TIXDispatch(other));
  std::erase_if(*other.matches,
                [&](const auto& match) { return !Fits(like_data, match.text, true); });
  step.total += static_cast<uint32_t>(other.matches->size());
  found.insert(found.begin(), other.matches->begin(), other.matches->end());
  matches = std::move(found);
  return 0;
}

// Leaves out what lies elsewhere than the text says around the name.
void KeepEntriesAround(Task& task, std::string_view name) {
  std::string around = task.request.text;
  around.replace(static_cast<size_t>(name.data() - task.request.text.data()), name.size(), " ");
  if (kernel::HasAlnum(around)) KeepEntriesIn(task.instance, around, task.reply);
}

// What may be looked for: the text without what says where it lies.
struct TypedName {
  std::string_view name;
  std::vector<std::string> spellings;
};

KXStatus FindSpelling(Task& task, const std::vector<std::string>& spellings, bool* found) {
  for (size_t i = 0; i < spellings.size() && !*found; ++i) {
    RETURN_IF_ERROR(SearchInstead(task, spellings[i], Task::Scope::kBeginningsOfNames, found));
  }
  return 0;
}

// After the whole text and its spellings have found nothing.
KXStatus FindName(Task& task, const TypedName& typed, bool* found) {
  using Scope = Task::Scope;
  const auto& [name, spellings] = typed;
  if (name != task.request.text) {
    RETURN_IF_ERROR(SearchInstead(task, name, Scope::kBeginningsOfNames, found));
    RETURN_IF_ERROR(FindSpelling(task, spellings, found));
  }
  if (!*found) RETURN_IF_ERROR(SearchInstead(task, name, Scope::kWithinNames, found));
  if (!*found && !spellings.empty()) {
    RETURN_IF_ERROR(SearchInstead(task, spellings.front(), Scope::kWithinNames, found));
  }
  if (*found) KeepEntriesAround(task, name);
  return 0;
}

// The same for what is no name of a list: a building without its street, a house without one.
KXStatus FindAnywhere(Task& task, TypedName& typed, bool* found) {
  if (!task.request.box_retry) return 0;
  auto& [name, spellings] = typed;
  const auto& habits = *task.instance.habits;
  spellings.push_back(house_numbers::WithUnitFirst({habits, name}));
  spellings.push_back(house_numbers::WithLetterJoined({habits, name}));
  if (std::string apart = WithNumbersApart(name); apart != name) spellings.push_back(apart);
  RETURN_IF_ERROR(SearchInstead(task, name, Task::Scope::kWholePlace, found, spellings));
  if (*found) KeepEntriesAround(task, name);
  return 0;
}

KXStatus FindTyped(Task& task);

// Replaces the reply, if the other request finds anything.
KXStatus FindInstead(Task& task, const TIGSearchRequest& request, bool* found) {
  TIGReply reply;
  Task other{task.instance, request, task.progress, reply};
  RETURN_IF_ERROR(FindTyped(other));
  *found = HasFound(reply);
  if (*found) task.reply = std::move(reply);
  return 0;
}

// A postcode or district that is typed in the list of its town is another step: "9999 XB 18" is 18
// in that postcode.
KXStatus StepFurther(Task& task, std::string_view name, std::string_view rest, bool* found) {
  if (!kernel::HasAlnum(name)) return 0;
  std::vector<TIXStageResult> named;
  RETURN_IF_ERROR(FindPlacesWithin(task, *PlaceOf(task), name, 0, &named));
  if (named.empty()) return 0;

  named.resize(1);
  TIGSearchRequest request = task.request;
  request.text = rest;
  request.index = 0;
  request.parents.clear();
  for (const TIXDataObject& object : named.front().objects) {
    request.parents.push_back({object.position});
  }
  std::swap(*task.instance.places, named);
  const KXStatus status = FindInstead(task, request, found);
  std::swap(*task.instance.places, named);
  if (!kernel::HasAlnum(rest)) task.reply.needs_more_text = false;  // all of the place is listed
  return status;
}

// The place may stand before or behind what is looked for in it.
KXStatus StepFurtherByPart(Task& task, bool* found) {
  constexpr size_t kMostWordsOfPlace = 4;
  const std::string_view text = kernel::Trim(task.request.text);
  auto is_between = [](char c) { return !kernel::IsAlnum(c); };
  size_t end = 0, start = text.size();
  for (size_t words = 0; words < kMostWordsOfPlace && !*found; ++words) {
    end = kernel::WordEnd(text, kernel::SkipWhile(text, end, is_between));
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, is_between));
    if (start == 0 || end == text.size()) return 0;
    RETURN_IF_ERROR(StepFurther(task, text.substr(0, end), text.substr(end), found));
    if (!*found)
      RETURN_IF_ERROR(StepFurther(task, text.substr(start), text.substr(0, start), found));
  }
  return 0;
}

// What says where the place lies may also stand in the middle: "high st vic 12".
KXStatus FindWithoutPlaces(Task& task, bool* found) {
  TIGSearchRequest request = task.request;
  std::string places;
  RETURN_IF_ERROR(TakeOutPlaces(task, *PlaceOf(task), request.text, places));
  if (places.empty() || !kernel::HasAlnum(request.text)) return 0;
  RETURN_IF_ERROR(FindInstead(task, request, found));
  if (*found) KeepEntriesIn(task.instance, places, task.reply);
  return 0;
}

KXStatus FindTyped(Task& task) {
  RETURN_IF_ERROR(SearchWithin(task));
  bool found = HasFound(task.reply);
  if (!found) RETURN_IF_ERROR(StepFurther(task, task.request.text, {}, &found));
  if (found) return 0;
  // Anytown Road lies in Anytown: only what is left of other texts is looked for without the town.
  const TypedName whole{
      task.request.text,
      OtherSpellings(*task.instance.habits, *task.instance.filters, task.request.text)};
  RETURN_IF_ERROR(FindSpelling(task, whole.spellings, &found));
  // The last word may still become a place: the sa of "1 high street sa" is no Sample House.
  std::vector<TypedName> names;
  for (const bool may_be_begun : {false, true}) {
    if (found) return 0;
    if (may_be_begun && task.names_street) break;
    std::string_view name = task.request.text;
    RETURN_IF_ERROR(CutPlaces(task, *PlaceOf(task), may_be_begun, name));
    if (!names.empty() && name == names.front().name) break;
    names.push_back(
        name == whole.name
            ? whole
            : TypedName{name, OtherSpellings(*task.instance.habits, *task.instance.filters, name)});
    RETURN_IF_ERROR(FindName(task, names.back(), &found));
  }
  for (size_t i = 0; i < names.size() && !found; ++i) {
    RETURN_IF_ERROR(FindAnywhere(task, names[i], &found));
  }
  if (!found) RETURN_IF_ERROR(FindWithoutPlaces(task, &found));
  return found ? 0 : StepFurtherByPart(task, &found);
}

// Number 3, for the "hauptstr 3 b" that may have become a place. True when there were any.
bool LeaveOutNeighbours(const Task& task, TIGReply& reply) {
  const auto left_out = std::erase_if(reply.entries, IsNeighbourOf(task));
  reply.total -= static_cast<uint32_t>(left_out);
  return left_out > 0;
}

}  // namespace

// Only where names are so few that each can be looked at.
KXStatus FindNames(const Task& task, TIXStepRequest& step) {
  RETURN_IF_ERROR(TIXDispatch(step));
  RETURN_IF_ERROR(AddStreetOfOtherType(task, step));
  if (task.scope != Task::Scope::kWithinNames || step.total > 0 || step.text.empty()) return 0;

  TIXStepRequest all = step;
  all.text = {};
  all.limit = kHighestLimit;
  RETURN_IF_ERROR(TIXDispatch(all));
  const TypedWords typed(step.text, task.instance.abbreviations.All());
  std::erase_if(*all.matches,
                [&](const TIXReturnMatch& match) { return !typed.AreIn(match.text); });
  step.total = static_cast<uint32_t>(all.matches->size());
  if (step.total > step.limit) step.matches->clear();
  return 0;
}

KXStatus TIGConstrainedSearch(Task& task) {
  if (PlaceOf(task) == nullptr) {
    return KXReportError(kNoSuchResult, "TIG : the place is not listed");
  }
  RETURN_IF_ERROR(FindTyped(task));
  const bool has_neighbour = LeaveOutNeighbours(task, task.reply);
  if (has_neighbour && task.reply.total == 0 &&
      house_numbers::TypedNumbers(*task.instance.habits, task.request.text).AreAll()) {
    // No number is a miss: "10b" has found only the houses 10, but its street is still to come.
    task.reply.needs_more_text = true;
    task.reply.total = kTotalOfUnfinishedText;
  }
  TIGSearchRequest request = task.request;
  request.text = house_numbers::WithoutBegunWords(*task.instance.habits, task.request.text);
  const bool is_clear = task.names_street || request.text.size() == task.request.text.size();
  if (task.reply.total != 0 || is_clear) return 0;
  TIGReply reply;
  Task other{task.instance, request, task.progress, reply};
  RETURN_IF_ERROR(FindTyped(other));
  LeaveOutNeighbours(task, reply);
  if (HasFound(reply)) task.reply = std::move(reply);
  return 0;
}

}  // namespace typedown
