// What a candidate becomes in the list of the client: a result, or for a flat list each address
// below it by itself, and if asked for, each member of a run.
#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/address_questions.h"
#include "engine/typing/single_line/candidates.h"

namespace single_line {
namespace {

using namespace datafiles;

// The run of the address whose members are still to be told apart, or none.
LL2Range* OpenRun(const Task& task, LL2Data& data) {
  LL2Range* range = LL2GetRangeOfData(data);
  if (range == nullptr || range->dwCount == 0 || ChosenMember(*range) != kNoMember) return nullptr;
  // A resident lives at one member, which the additional set names.
  if (framework::SpellsOutMember(data)) return nullptr;
  const bool is_delivery_id = task.instance.kind == DataSetKind::kAus &&
                              data.FindObject(kPlaceholder) != nullptr &&
                              data.FindObject(kPremise) == nullptr;
  return is_delivery_id ? nullptr : range;
}

KXStatus AddMembers(const Task& task, Result& address, Rank rank) {
  const bool expands = (task.request.flags & kExpandRanges) != 0;
  LL2Range* run = expands ? OpenRun(task, address.data) : nullptr;
  if (run == nullptr) return task.outbox.Add(address, rank);

  bool has_room = false;
  RETURN_IF_ERROR(task.outbox.MakeRoom(address, run->dwCount, rank, &has_room));
  for (uint32_t member = 0; has_room && member < run->dwCount; ++member) {
    for (LL2RangeItem& item : run->items) item.psMatch.clear();
    ChooseMember(*run, member);
    RETURN_IF_ERROR(task.watch.Look(indexes::SearchWork::kStepsOfAddress));
    RETURN_IF_ERROR(task.outbox.Add(address, rank));
  }
  return 0;
}

// A building that has a placeholder is an address through that, which a scan finds.
bool IsAddressItself(const JoinedTree& tree, uint32_t position) {
  uint32_t child = 0;
  if (tree.FirstChild(position, &child) == 0 && tree.Object(child) == kPlaceholder) return false;
  const uint16_t flags = JoinedTree::Node(*tree.PartOf(position), position).flags;
  return (flags & (kLevelBaseEnd | kLevelAdditionalEnd)) != 0;
}

// Below a run the data may hold what belongs to another member than the chosen one.
bool IsOfOtherMember(const LL2Data& below, const LL2Data& chosen) {
  bool is_other = false;
  ForEachLevel(chosen, [&](uint16_t, const LL2Level& run) {
    const uint32_t member = ChosenMember(run.range);
    is_other |= member != kNoMember && MemberMeant(below, run) != member;
  });
  return is_other;
}

KXStatus BKGRangeResults(const Task& task, const Result& result, uint32_t position, Rank rank) {
  Result address = result;
  address.flags = (result.flags & ~kMuchBelow) | kFinal;
  if ((result.flags & kFinal) != 0) return AddMembers(task, address, rank);
  if (IsAddressItself(task.instance.data->Tree(), position))
    RETURN_IF_ERROR(AddMembers(task, address, rank));

  constexpr KXStatus kNoMoreWanted = 1;
  address.flags &= ~kNamesBelow;
  auto take = [&](const LL2ScanHit& hit) -> KXStatus {
    if (!task.outbox.Wants(rank)) return kNoMoreWanted;
    if (IsOfOtherMember(*hit.data, result.data)) return 0;
    address.data = *hit.data;
    MergeData(address.data, result.data);
    return AddMembers(task, address, rank);
  };
  return std::min(task.Scan(ScanKind::kAddresses, position, "", take), 0);
}

KXStatus BKGGetPositionInfo(const Task& task, uint32_t position, uint16_t& flags) {
  const JoinedTree& tree = task.instance.data->Tree();
  uint32_t below = position, end = 0;
  while (tree.Object(below) != kName && tree.FirstChild(below, &below) == 0) {
    if (tree.Object(below) == kName) flags |= kNamesBelow;
  }
  const bool is_final = tree.FirstChild(position, &below) != 0;
  RETURN_IF_ERROR(task.instance.data->SubtreeEnd(position, &end));
  if (is_final) flags |= kFinal;
  if (end - position > task.request.most_below) flags |= kMuchBelow;
  return 0;
}

// The client knows the items of its request, but not the terms into which they were cut.
void NameByItems(const Task& task, std::vector<UnmatchedText>& unmatched) {
  auto name = [&](UnmatchedText& each, const Item& term) {
    each.term = term.number;
    const std::string& whole = task.request.items[term.number].text;
    if (!each.text.empty() || term.text == whole) return;
    const size_t length = term.text.size() - term.text.ends_with('*');
    if (whole != term.text.substr(0, length)) each.text = term.text.substr(0, length);
  };
  for (UnmatchedText& each : unmatched) name(each, task.terms[each.term]);
  if (task.doubted) name(unmatched.emplace_back(), *task.doubted);
}

}  // namespace

KXStatus Deliver(const Task& task, Candidate& candidate, uint16_t score, Rank rank) {
  NameByItems(task, candidate.fit.unmatched);
  Result result{score, 0, std::move(candidate.fit.unmatched), std::move(candidate.data)};
  LL2MergeRangeLevels(result.data);
  RETURN_IF_ERROR(BKGGetPositionInfo(task, candidate.position, result.flags));
  if (candidate.fit.by_other_name) result.flags |= kOtherName;

  const bool is_vague = result.score < kFullScore && !result.unmatched.empty() &&
                        (result.flags & kFinal) == 0 && candidate.fit.score == 0;
  if (is_vague && (task.request.flags & kExactIntensity) != 0) return 0;
  if (task.extra != nullptr && !candidate.has_extra_item) {
    result.unmatched.push_back({static_cast<uint16_t>(task.request.items.size() - 1)});
  }
  return (task.request.flags & kRangeResults) != 0
             ? BKGRangeResults(task, result, candidate.position, rank)
             : task.outbox.Add(result, rank);
}

}  // namespace single_line
