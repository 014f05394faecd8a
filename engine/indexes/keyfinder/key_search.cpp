#include "engine/indexes/keyfinder/key_search.h"

#include <algorithm>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/indexes/keyfinder/key_finder.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace keyfinder {
namespace {

// Keys that only begin with the text are never visited where their number can be estimated.
constexpr uint32_t kMatchLimit = 0;

KXStatus ReportDamagedList() { return KXReportError(kReadFailed, "KFS: Failed to read data area"); }

// An address without a person's name is complete as it stands.
void KFSFlagLevels(LL2Data& data) {
  if (data.FindObject(datafiles::kName) != nullptr) return;
  for (LL2Object& object : data.objects) {
    for (LL2Level& level : object.levels) level.wAdsFlags |= datafiles::kLevelDeliveryPoint;
  }
}

KXStatus KFSRangeMatch(LL2Data& data, uint32_t member) {
  if (member == datafiles::kNoMember) return 0;
  LL2MergeRangeLevels(data);
  LL2Range* range = LL2GetRangeOfData(data);
  if (range == nullptr) return 0;
  if (range->dwCount != 0 && member >= range->dwCount) return ReportDamagedList();
  datafiles::ChooseMember(*range, member);
  return 0;
}

}  // namespace

// A sub-index that has the name of an additional set holds that set's positions.
const LL2SetInfo* KeySearch::SetOf(const KFSIndexEntry& entry) const {
  for (const LL2SetInfo& set : data_.AdditionalSets()) {
    if (kernel::EqualNoCase(set.name, entry.index.name)) return &set;
  }
  return nullptr;
}

// A record that says which sub-index has answered, and with the further tags what.
LL2Data KeySearch::Finding(const KFSIndexEntry& entry,
                           std::initializer_list<std::string_view> tags) const {
  KXAllocating what("KFS: Failed to allocate Addenza result");
  LL2Data finding;
  if (const LL2SetInfo* set = SetOf(entry)) {
    finding.data_set = set->name;
    finding.position_base = set->first_position;
    finding.position_limit = data_.PositionLimit();
  }
  DDFElementCode code{datafiles::kFinding, entry.tag_value, 0};
  LL2AddAddressElement(finding, 0, code, entry.index.name);
  for (const std::string_view text : tags) {
    ++code.tag;
    LL2AddAddressElement(finding, 0, code, text);
  }
  return finding;
}

KXStatus KeySearch::ReadPositions(const KFSIndexEntry& entry, uint32_t value) {
  if (!KFSGetPositions(entry.index, value, &positions_, &members_)) return ReportDamagedList();
  const LL2SetInfo* set = SetOf(entry);
  if (set == nullptr) return 0;
  for (uint32_t& position : positions_) {
    if (position >= data_.PositionLimit()) position += set->first_position - data_.PositionLimit();
  }
  return 0;
}

// The house of a run has a node of its own in an additional set, which would only repeat the base
// address. What lies below it takes its place.
KXStatus KeySearch::AddResidents() {
  RETURN_IF_ERROR(data_.ExpandResultPositions(&positions_, &members_));
  const datafiles::JoinedTree& tree = data_.Tree();
  std::vector<uint32_t> positions, members;
  for (size_t i = 0; i < positions_.size(); ++i) {
    const datafiles::NodeEntry& node = tree.Node(*tree.PartOf(positions_[i]), positions_[i]);
    uint32_t position = positions_[i];
    const bool only_repeats = (node.flags & datafiles::kLevelMerged) != 0 &&
                              tree.FirstChild(positions_[i], &position) == 0;
    do {
      positions.push_back(position);
      members.push_back(members_[i]);
    } while (only_repeats && tree.NextSibling(position, &position) == 0);
  }
  positions_ = std::move(positions);
  members_ = std::move(members);
  return 0;
}

KXStatus KeySearch::AddAddresses(KFSIndexEntry& entry, std::string_view key) {
  auto exists = [&](uint32_t position) { return data_.Tree().PartOf(position) != nullptr; };
  if (!std::ranges::all_of(positions_, exists)) return ReportDamagedList();
  if (expand_) RETURN_IF_ERROR(AddResidents());

  LL2Data finding = Finding(entry, {});
  if (entry.index.key_element) {
    DDFElementCode code = *entry.index.key_element;
    if (code.level == kAnyElement) code.level = 0;
    if (code.tag == kAnyElement) code.tag = 0;
    LL2AddAddressElement(finding, 0, code, key);
  }
  for (size_t i = 0; i < positions_.size(); ++i) {
    LL2Data address;
    RETURN_IF_ERROR(data_.GetDataAt(positions_[i], &address));
    datafiles::MergeData(address, finding);
    KFSFlagLevels(address);
    RETURN_IF_ERROR(KFSRangeMatch(address, members_[i]));
    entry.blocks.push_back({std::move(address), true});
  }
  return 0;
}

KXStatus KeySearch::KFSAddMatch(KFSIndexEntry& entry, const indexes::KeyRecord& key) {
  KXAllocating what("KFS: Couldn't allocate match block");
  ++entry.total;
  if (entry.index.keys.has_values) RETURN_IF_ERROR(ReadPositions(entry, key.value));
  switch (entry.index.return_kind) {
    case kReturnsAvailability:
      entry.blocks.push_back({Finding(entry, {"Y", key.Text()}), true});
      break;
    case kReturnsPosition:
      entry.blocks.push_back({Finding(entry, {std::to_string(positions_.front())}), true});
      break;
    case kReturnsAddress:
      RETURN_IF_ERROR(AddAddresses(entry, key.Text()));
      break;
    default:
      entry.blocks.push_back({Finding(entry, {}), true});
  }
  ++entry.exact;
  ++entry.result_count;
  return 0;
}

KXStatus KeySearch::KFSTreeSearch(KFSIndexEntry& entry, std::string_view text) {
  KXStatus failure = 0;  // of adding a match, which has been reported
  auto visit = [&](const indexes::KeyRecord& key, bool exact) {
    const bool counts = exact && (entry.index.strategy == kFindsEveryKey || key.value != 0);
    return failure = counts ? KFSAddMatch(entry, key) : 0;
  };
  const KXStatus status =
      tree_search_.Run(entry.index.keys, text, kMatchLimit, entry.total, std::ref(visit));
  if (status != 0) return failure != 0 ? failure : KXReportError(status, entry.file->FullName());

  if (entry.index.return_kind == kReturnsAvailability && entry.exact == 0) {
    entry.blocks.push_back({Finding(entry, {""}), false});
    ++entry.total;
  }
  return 0;
}

}  // namespace keyfinder
