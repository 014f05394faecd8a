#include "engine/format/layout.h"

#include <algorithm>

uint16_t FMTGetLayoutVariation(const FMTLayoutSpec& layout, const settings::Variation** variation) {
  if (variation != nullptr) *variation = &layout.variation;
  return layout.variation_index;
}

uint16_t FMTGetLineCount(const FMTLayoutSpec& layout) {
  return static_cast<uint16_t>(layout.lines.size());
}

const std::string& FMTGetLayoutComment(const FMTLayoutSpec& layout) { return layout.Comment; }

const std::string& FMTGetLayoutLineTerminator(const FMTLayoutSpec& layout) {
  return layout.line_terminator;
}

const std::string& FMTGetLayoutElementSeparator(const FMTLayoutSpec& layout) {
  return layout.element_separator;
}

uint16_t FMTGetLineWidth(const FMTLayoutSpec& layout, uint16_t line) {
  return layout.lines[line].width;
}

uint16_t FMTGetLineKind(const FMTLayoutSpec& layout, uint16_t line) {
  return layout.lines[line].kind;
}

const std::string& FMTGetLineDescription(const FMTLayoutSpec& layout, uint16_t line) {
  return layout.lines[line].description;
}

const std::string& FMTGetLineItemList(const FMTLayoutSpec& layout, uint16_t line) {
  return layout.lines[line].item_list;
}

bool FMTLineHasFixedItem(const FMTLayoutSpec& layout, uint16_t line) {
  return std::any_of(layout.items.begin(), layout.items.end(), [line](const FMTLayoutItem& item) {
    return item.IsFixed() && item.first_line == line;
  });
}

std::span<const FMTLayoutItem> FMTGetLayoutItems(const FMTLayoutSpec& layout) {
  return layout.items;
}

bool FMTLayoutShowsElement(const FMTLayoutSpec& layout, const DDFElementCode& element,
                           bool use_mappings, uint16_t* item_index) {
  auto find = [&](auto shows) {
    auto item = std::find_if(layout.items.begin(), layout.items.end(),
                             [&](const FMTLayoutItem& entry) { return shows(entry.element); });
    const bool found = item != layout.items.end();
    if (item_index != nullptr) {
      *item_index = found ? static_cast<uint16_t>(item - layout.items.begin()) : kAnyElement;
    }
    return found;
  };
  const bool shown = find([&](const DDFElementCode& code) {
    return code.object == element.object && code.level == element.level &&
           (code.tag == element.tag || code.tag == kAnyElement || element.tag == kAnyElement);
  });
  DDFElementCode target;
  if (shown || !use_mappings || !FMTFindConditionalMapping(layout, element, &target)) return shown;
  return find([&](const DDFElementCode& code) {
    return code.object == target.object && code.level == target.level && code.tag == target.tag;
  });
}

bool FMTFindConditionalMapping(const FMTLayoutSpec& layout, const DDFElementCode& element,
                               DDFElementCode* target) {
  for (const settings::ConditionalFormat& entry : layout.variation.conditional) {
    const DDFElementCode& code = entry.element;
    if (code.object != element.object || code.level != element.level || code.tag != element.tag) {
      continue;
    }
    *target = entry.substitute;
    return true;
  }
  *target = {};
  return false;
}
