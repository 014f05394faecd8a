#include "engine/format/values/value_conditions.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/format/values/element_value.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using settings::ConditionalFormat;
using Combine = ConditionalFormat::Combine;
using Test = ConditionalFormat::Test;

constexpr size_t kLongestOperand = 127;

std::string OperandText(const ConditionalFormat::Operand& operand, uint32_t item_flags,
                        const UFElementData& data) {
  const bool submitted = ((operand.flags | item_flags) & kSubmittedElement) != 0;
  std::string text;
  datafiles::ForEachTag(data, [&](const DDFElementCode& code, const LL2Tag& tag) {
    const bool is_meant = code.object == operand.element.object;
    if (is_meant && kernel::ElementsAgree(operand.element, code)) text += NameOf(tag, submitted);
  });
  text.resize(std::min(text.size(), kLongestOperand));
  return text;
}

bool Holds(const ConditionalFormat& entry, uint32_t item_flags, const UFElementData& data) {
  bool result = entry.conditions.empty();
  for (const ConditionalFormat::Node& node : entry.conditions) {
    const std::string text = OperandText(node.first, item_flags, data);
    bool holds = text.empty() == (node.test == Test::kEmpty);
    if (node.test == Test::kEqual) {
      holds = kernel::EqualNoCase(text, OperandText(node.second, item_flags, data));
    }
    if (node.combine == Combine::kAnd) holds = holds && result;
    if (node.combine == Combine::kOr) holds = holds || result;
    result = holds;
  }
  return result;
}

}  // namespace

const ConditionalFormat* FindCondition(const FMTLayoutSpec& layout, const FMTLayoutItem& item,
                                       const UFElementData& data) {
  for (const ConditionalFormat& entry : layout.variation->conditional) {
    if (entry.element == item.element && Holds(entry, item.flags, data)) return &entry;
  }
  return nullptr;
}

}  // namespace format

uint16_t FMTResolveItemTag(const FMTLayoutSpec& layout, const UFElementLevel& level,
                           uint16_t object, const FMTLayoutItem* item) {
  if (item == nullptr) {
    auto found = std::ranges::find_if(layout.items, [&](const auto& entry) {
      return entry.element.object == object && entry.element.level == level.number;
    });
    if (found == layout.items.end()) return kAnyElement;
    item = &*found;
  }
  if (layout.variation->conditional.empty()) return kAnyElement;
  UFElementData only;
  UFAppendLevelCopy(only, level, object);
  const settings::ConditionalFormat* entry = format::FindCondition(layout, *item, only);
  const bool same_level = entry != nullptr && entry->substitute.object == item->element.object &&
                          entry->substitute.level == item->element.level;
  return same_level ? entry->substitute.tag : kAnyElement;
}
