#include "engine/format/addenza/resources/external_resource.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/format/addenza/builtin/delivery_point_code.h"
#include "kernel/error.h"
#include "kernel/lasting.h"

namespace addenza {
namespace {

using datafiles::kNextItem;
using datafiles::kNoMember;
using enum OutsideRecord::Slot;

// Of several elements for one slot, the last one that the address has counts.
struct AddressField {
  OutsideRecord::Slot slot;
  DDFElementCode element;
};
constexpr AddressField kAddressFields[] = {
    {kZip, {datafiles::kPostcode, 0, 0}},
    {kAddOn, {datafiles::kPostcode, 1, 0}},
    {kPrimaryNumber, {datafiles::kPoBox, 0, 1}},
    {kPrimaryNumber, {datafiles::kPoBox, 0, 0}},
    {kPrimaryNumber, {datafiles::kPremise, 0, 1, 1}},  // the number of a box along a rural route
    {kPrimaryNumber, {datafiles::kPremise, 0, 0}},
    {kSecondaryAbbreviation, {datafiles::kPremise, 1, 0, 0}},
    {kSecondaryNumber, {datafiles::kPremise, 1, 0, 1}},
};

// The selection stands for the number where it may say more: "12A", "12 1/2". Parallel runs, such
// as that of the +4 codes, follow the member.
void ChooseMember(LL2Range& range, int32_t sub_item, std::string_view selection) {
  const auto numbers = std::ranges::find_if(
      range.items, [](const auto& item) { return item.wObjType != datafiles::kPostcode; });
  auto member = sub_item < 0 ? kNoMember : static_cast<uint32_t>(sub_item);
  if (numbers != range.items.end()) {
    selection.remove_prefix(selection.rfind(kNextItem) + 1);  // whole without one
    if (member == kNoMember || range.dwType != 0) numbers->psMatch = selection;
    if (member == kNoMember) member = datafiles::MemberOfText(range, *numbers, selection);
  }
  const bool exists = member != kNoMember && (range.dwCount == 0 || member < range.dwCount);
  if (exists) datafiles::ChooseMember(range, member);
}

// Empty unless a run with a chosen member stands for the element.
std::string MemberElement(const LL2Range& range, const DDFElementCode& element) {
  for (const LL2RangeItem& item : range.items) {
    const bool same_level = item.wObjType == element.object && item.wLevelNum == element.level;
    if (!same_level || item.psMatch.empty()) continue;
    if (item.ptTag.empty() && item.wTagNumber == element.tag) return item.psMatch;
    for (const LL2Tag& tag : item.ptTag) {
      if (item.wTagNumber + tag.number != element.tag) continue;
      return datafiles::FillTemplate(datafiles::FirstName(tag.sTagData), item.psMatch);
    }
  }
  return {};
}

// The sub-item that the code names, or all of them with blanks between.
std::string ElementText(const LL2Data& data, const DDFElementCode& element) {
  std::string text(datafiles::ElementName(data, {element.object, element.level, element.tag}));
  const LL2Range* range = LL2GetRangeOfData(data);
  if (text.empty() && range != nullptr) text = MemberElement(*range, element);
  if (element.item != kAnyElement) return std::string(datafiles::SubItem(text, element.item));
  std::ranges::replace(text, kNextItem, ' ');
  return text;
}

// -2302 for an address without delivery-point code.
KXStatus FillAddressFields(const LL2Data& data, OutsideRecord& record) {
  for (const auto& [slot, element] : kAddressFields) {
    std::string text = ElementText(data, element);
    if (!text.empty()) record.slots[slot] = std::move(text);
  }
  const auto code = DPCBuild(data);
  if (!code) return kNothingFound;
  record.slots[kDeliveryPoint] = code->delivery_point + code->check_digit;
  return 0;
}

OutsideRecord StoredValues(const AddenzaResultLine& line) {
  OutsideRecord record;
  for (size_t slot = 0; slot <= kZip && slot < line.values.size(); ++slot) {
    if ((line.values[slot].flags & GenericResource::kFromOutside) != 0) break;
    record.slots[slot] = line.values[slot].text;
  }
  return record;
}

// A set may have fewer fields than the engine has answers.
void CopyBack(OutsideRecord& record, AddenzaResultLine& line) {
  for (size_t slot = kZip; slot < std::min<size_t>(kSlots, line.values.size()); ++slot) {
    if (!record.slots[slot].empty()) line.values[slot].text = std::move(record.slots[slot]);
  }
  line.flags = record.flags;
}

}  // namespace

KXStatus ExternalResource::Open(const SetContext& set, AddenzaSetDef& definition) {
  RETURN_IF_ERROR(stored_.Open(set, definition));
  return KX3PTOpen(set.data_set.directory, set.file.name, set.configuration, &engine_);
}

KXStatus ExternalResource::OpenTree(const HKHDataSet& base, const std::string& additional) {
  if (tree_ != nullptr && additional == additional_) return 0;
  std::unique_ptr<LL2Search> tree;
  KXStatus status = LL2Search::Open(base.file.c_str(), base.directory.c_str(), nullptr, &tree);
  // The name comes with the request: only sets that are installed lead to a file.
  const HKHDataSet* set =
      HKHFindDataSetInList(additional, HKHDataSet::kAdditional, base.additional);
  if (status == 0 && set != nullptr) {
    status = tree->AddSet(set->file.c_str(), set->directory.c_str());
  }
  if (status != 0) return status;
  additional_ = additional;
  tree_ = std::move(tree);
  return 0;
}

// The address at the deepest of its positions that the tree has, with its member chosen.
KXStatus ExternalResource::ReadAddress(const HKHDataSet& base, const AddressKey& address,
                                       LL2Data* data) {
  const bool by_reference = address.positions.empty() && !address.references.empty();
  const LL2DataRef& reference =
      by_reference ? address.references.front() : kernel::OfProcess<const LL2DataRef>();
  RETURN_IF_ERROR(OpenTree(base, reference.data_set));

  std::span<const uint32_t> positions = address.positions;
  if (by_reference)
    positions = {reference.positions.begin(), std::ranges::find(reference.positions, 0)};
  const bool only_base = tree_->AdditionalSets().empty();
  const auto deepest = std::find_if(positions.rbegin(), positions.rend(), [&](uint32_t position) {
    return !only_base || position < tree_->PositionLimit();
  });
  if (deepest == positions.rend()) return kNothingFound;
  RETURN_IF_ERROR(tree_->GetDataAt(*deepest, data));
  if (LL2Range* range = LL2GetRangeOfData(*data)) {
    const int32_t sub_item =
        reference.range_offset != -1 ? reference.range_offset : address.sub_item;
    ChooseMember(*range, sub_item, address.selection);
  }
  return 0;
}

KXStatus ExternalResource::Lookup(const SetContext& set, const AddenzaSetDef& definition,
                                  std::span<const WD2RefEntry> entries, const AddressKey& address,
                                  std::vector<AddenzaResultLine>& lines) {
  const size_t first = lines.size();
  KXStatus status = stored_.Lookup(set, definition, entries, address, lines);
  // An address that cannot be validated has no line, which is no failure.
  if (status != 0) return status == kNothingFound ? 0 : status;

  KXAllocating what("allocating memory for intermediate Addenza lookup data");
  OutsideRecord record = StoredValues(lines[first]);
  const std::string& engine = set.data_set.file;
  if ((set.file.flags & SetFile::kAddressFields) != 0 && IsOutsideEngine(engine)) {
    LL2Data data;
    status = ReadAddress(HKHRootDataSet(set.data_set), address, &data);
    if (status == 0) status = FillAddressFields(data, record);
    if (!address.mailboxes.empty()) record.private_mailbox = address.mailboxes.front();
  }
  if (status == 0) status = KX3PTLookup(engine_, engine, record);
  if (status == 0) CopyBack(record, lines[first]);
  return status;
}

}  // namespace addenza
