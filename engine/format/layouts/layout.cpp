#include "engine/format/layouts/layout.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"

using kernel::SameElement;

namespace format {

std::unique_ptr<FMTLayoutSpec> CopyLayout(const FMTLayoutSpec& layout,
                                          std::span<const DDFElementCode> picked,
                                          bool apply_mappings) {
  auto copy = std::make_unique<FMTLayoutSpec>();
  static_cast<FMTShownLayout&>(*copy) = layout;

  // A postcode's first part stays for as long as its second one is shown.
  FMTLayoutItem* outcode = nullptr;
  bool incode_shown = false;
  auto leave_out = [&](const DDFElementCode& element) {
    for (FMTLayoutItem& item : copy->items) {
      if (!SameElement(item.element, element)) continue;
      item.flags &= ~FMTLayoutItem::kInPicklist;
      if (element.object == datafiles::kPostcode && element.level == 0) outcode = &item;
    }
  };
  for (const DDFElementCode& element : picked) {
    leave_out(element);
    if (!apply_mappings) continue;
    for (const settings::ConditionalFormat& entry : layout.variation->conditional) {
      if (SameElement(entry.element, element)) leave_out(entry.substitute);
    }
  }
  for (const FMTLayoutItem& item : copy->items) {
    incode_shown =
        incode_shown || (item.element.object == datafiles::kPostcode && item.element.level == 1 &&
                         (item.flags & FMTLayoutItem::kInPicklist) != 0);
  }
  if (outcode != nullptr && incode_shown) outcode->flags |= FMTLayoutItem::kInPicklist;
  return copy;
}

}  // namespace format

uint16_t FMTGetLayoutVariation(const FMTLayoutSpec& layout, const settings::Variation** variation) {
  if (variation != nullptr) *variation = layout.variation.get();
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
  return std::ranges::any_of(layout.items, [line](const FMTLayoutItem& item) {
    return item.IsFixed() && item.first_line == line;
  });
}

std::span<const FMTLayoutItem> FMTGetLayoutItems(const FMTLayoutSpec& layout) {
  return layout.items;
}

bool FMTLayoutShowsElement(const FMTLayoutSpec& layout, const DDFElementCode& element,
                           bool use_mappings, uint16_t* item_index) {
  auto find = [&](auto shows) {
    auto item = std::ranges::find_if(
        layout.items, [&](const FMTLayoutItem& entry) { return shows(entry.element); });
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
  return find([&](const DDFElementCode& code) { return SameElement(code, target); });
}

bool FMTFindConditionalMapping(const FMTLayoutSpec& layout, const DDFElementCode& element,
                               DDFElementCode* target) {
  for (const settings::ConditionalFormat& entry : layout.variation->conditional) {
    if (!SameElement(entry.element, element)) continue;
    *target = entry.substitute;
    return true;
  }
  *target = {};
  return false;
}
