// PO boxes that are found by scanning the data below a place: those typed with their type in front,
// and all boxes of data sets that keep them in runs, which no index can list.
#include <algorithm>

#include "engine/auxiliary/typedown/server_instance.h"
#include "kernel/error.h"

namespace typedown {
namespace {

using namespace datafiles;

constexpr DDFElementCode kAnyBox = {kPoBox};

// Reports the boxes at the place that fit the step's text.
KXStatus ScanPlace(Task& task, const Step& step, const LL2ScanCallback& found) {
  const JoinedTree& tree = task.instance.data->Tree();
  // The search text says only "PO Box", which stands for all types.
  auto take = [&](const LL2ScanHit& hit) {
    const bool is_other = step.box_type && hit.items.front().tag != *step.box_type;
    return is_other ? 0 : found(hit);
  };
  LL2ScanRequest scan{.search = task.instance.data,
                      .text = step.text,
                      .elements = {&kAnyBox, 1},
                      .po_box_types = task.instance.settings.po_box_types,
                      .callback = take,
                      .progress = task.progress.ForScans()};
  uint32_t scanned_up_to = 0;  // a town may hold a district of the same name
  for (const TIXDataObject& parent : step.request.result->objects) {
    if (parent.position < scanned_up_to) continue;
    if (task.instance.ScansForBoxes() && parent.boxes == 0) continue;
    scan.start = parent.position;
    RETURN_IF_ERROR(LL2Dispatch(scan));
    RETURN_IF_ERROR(tree.SubtreeEnd(parent.position, &scanned_up_to));
  }
  return 0;
}

struct BoxMatch {
  StepMatch match;
  bool is_run;
  bool is_exact;  // it is listed however many others there are
  bool is_address;
};

// A box is shown with those who hold it.
KXStatus AddHolders(Task& task, const BoxMatch& box, std::vector<BoxMatch>& records) {
  const size_t before = records.size();
  if (box.is_address) records.push_back(box);
  auto add = [&](const LL2ScanHit& hit) {
    TIXReturnMatch& holder = records.emplace_back(box).match.found;
    holder.position = hit.items.front().position;
    holder.flags = kAddressLeaf | kBottom |
                   (hit.data->objects.front().type == kName ? framework::entry::kPerson : 0);
    return 0;
  };
  RETURN_IF_ERROR(task.Scan(box.match.found.position, add));
  if (records.size() == before) records.push_back(box);
  return 0;
}

}  // namespace

KXStatus AddNumberedBoxes(Task& task, Step& step) {
  return ScanPlace(task, step, [&](const LL2ScanHit& hit) {
    task.reply.needs_more_text = true;  // a further digit names another box
    if (!IsWholeNumber(hit)) return 0;
    const LL2MatchItem& box = hit.items.front();
    step.matches.push_back({{"", box.position, kIsBox | kFoundByScan}, box.member});
    ++step.request.total;
    return 0;
  });
}

KXStatus ScanForBoxes(Task& task, Step& step) {
  KXAllocating what("reallocating PO matches");
  step.matches.clear();
  if (step.text.empty() && step.request.total >= task.request.show_all_threshold) return 0;
  // "PO" is on its way to "PO Box 7", and is no miss.
  const bool is_unfinished = task.reply.needs_more_text && step.request.total > task.request.limit;

  std::vector<BoxMatch> boxes;
  RETURN_IF_ERROR(ScanPlace(task, step, [&](const LL2ScanHit& hit) {
    const LL2MatchItem& item = hit.items.front();
    const LL2Object& deepest = hit.data->objects.front();
    const bool is_run = deepest.type == kRange;
    const bool is_exact = !step.text.empty() && IsWholeNumber(hit);
    const uint32_t flags = kAddressLeaf | (hit.leaf || is_run ? kBottom : 0) |
                           (hit.text.empty() ? 0 : framework::entry::kRange);
    const StepMatch match{{"", item.position, flags},
                          hit.text.empty() ? kNoMember : item.member,
                          LL2ScoreMatchItems(hit.items, {&kAnyBox, 1}),
                          true};
    const bool is_address = (deepest.levels.front().wAdsFlags & kLevelDeliveryPoint) != 0;
    boxes.push_back({match, is_run, is_exact, is_address});
    return 0;
  }));

  // Where the boxes alone are too many to be shown, only the exact ones are looked into.
  const bool are_too_many = boxes.size() > task.request.show_all_threshold;
  std::vector<BoxMatch> records;
  for (const BoxMatch& box : boxes) {
    if (box.is_run || (are_too_many && !box.is_exact)) {
      records.push_back(box);
    } else {
      RETURN_IF_ERROR(AddHolders(task, box, records));
    }
  }
  for (const BoxMatch& record : records) {
    if (record.is_exact || records.size() <= task.request.limit)
      step.matches.push_back(record.match);
  }
  // A run stands for the member that was typed, and a further digit names another one.
  if (std::ranges::any_of(step.matches, [](const auto& box) { return box.member != kNoMember; })) {
    task.reply.needs_more_text = true;
  }
  if (!records.empty() || !is_unfinished)
    step.request.total = static_cast<uint32_t>(records.size());
  return 0;
}

}  // namespace typedown
