// The workers for what there is to choose from: data sets and layouts; and for system information.
#include "api/library.h"
#include "api/workers.h"

using api::Output;
using api::WithInstance;

namespace {

constexpr const char* kCannotGetHandles = "Unable to get internal handles";

int32_t LayoutNumber(const CUfInstance::XLayout& layout, int32_t type) {
  const auto byte = [](char character) { return int32_t{static_cast<uint8_t>(character)}; };
  const std::pair<int32_t, int32_t> numbers[] = {
      {api::kLayoutSeparator, byte(layout.separator)},
      {api::kLayoutTerminator, byte(layout.terminator)},
      {api::kLayoutEditable, layout.options.editable},
      {api::kLayoutAllowsPartialAddress, layout.options.AllowPartialAddress},
      {api::kLayoutPadding, byte(layout.options.PaddingCharacter)},
      {api::kLayoutLineCount, static_cast<int32_t>(layout.lines.size())},
      {api::kLayoutPasteQuery, layout.options.PasteQuery},
      {api::kLayoutDirectSearch, layout.options.DirectSearch},
      {api::kLayoutDirectAccept, layout.options.DirectAccept},
      {api::kLayoutInitialEngine, layout.options.InitialEngine},
  };
  for (const auto& [known, number] : numbers) {
    if (known == type) return number;
  }
  return 0;
}

std::string LayoutOf(std::string_view name) {
  return std::string(name.empty() ? "( Orvo Standard Layout )" : name);
}

}  // namespace

KXStatus UPIGetDataCount(int32_t handle, int32_t* count) {
  Output sets(count);
  const auto list = [&](CApiInstance& instance) { return instance.GetDataCount(&sets.value); };
  return Deliver(WithInstance(handle, "Unable to get data count", list), sets);
}

KXStatus UPIGetData(int32_t handle, int32_t index, std::string* id, std::string* name,
                    std::string* country) {
  Output set_id(id), set_name(name), base_id(country);
  const auto read = [&](CApiInstance& instance) {
    const CSimpleDataSet* set = nullptr;
    RETURN_IF_ERROR(instance.GetData(index, &set));
    set_id.value = set->id;
    set_name.value = set->name;
    base_id.value = set->base_id;
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get data information", read), set_id, set_name,
                 base_id);
}

KXStatus UPIGetDataDetail(int32_t handle, int32_t index, int32_t type, int32_t* number,
                          std::string* text) {
  Output always_zero(number);
  Output detail(text);
  const auto read = [&](CApiInstance& instance) {
    const CSimpleDataSet* set = nullptr;
    RETURN_IF_ERROR(instance.GetData(index, &set));
    if (type == KX_DATA_ID) detail.value = set->id;
    if (type == KX_DATA_NAME) detail.value = set->name;
    if (type == KX_DATA_COUNTRY) detail.value = set->base_id;
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get data detail", read), always_zero, detail);
}

KXStatus UPIGetActiveData(int32_t handle, std::string* id) {
  Output active(id);
  const auto read = [&](CApiInstance& instance) {
    active.value = instance.GetActiveData();
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get preferred data", read), active);
}

KXStatus UPISetActiveData(int32_t handle, std::string_view id) {
  return WithInstance(handle, "Unable to set preferred data", [&](CApiInstance& instance) {
    return instance.SetActiveData(kernel::Upper(id));
  });
}

KXStatus UPIGetLayoutCount(int32_t handle, int32_t* count) {
  Output number(count);
  const auto read = [&](CApiInstance& instance) {
    std::span<const CUfInstance::XLayoutInfo> layouts;
    RETURN_IF_ERROR(instance.GetLayouts(&layouts));
    number.value = static_cast<int32_t>(layouts.size());
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get layout count", read), number);
}

KXStatus UPIGetLayout(int32_t handle, int32_t index, std::string* name, std::string* comment) {
  Output layout_name(name), layout_comment(comment);
  const auto read = [&](CApiInstance& instance) {
    std::span<const CUfInstance::XLayoutInfo> layouts;
    RETURN_IF_ERROR(instance.GetLayouts(&layouts));
    if (!api::IsWithin(index, layouts.size())) {
      return KXReportError(KX_ERR_BAD_INDEX, "Layout offset too large");
    }
    layout_name.value = layouts[static_cast<size_t>(index)].name;
    layout_comment.value = layouts[static_cast<size_t>(index)].comment;
    return 0;
  };
  return Deliver(WithInstance(handle, "Unable to get layout name", read), layout_name,
                 layout_comment);
}

KXStatus UPIGetActiveLayout(int32_t handle, std::string* name) {
  Output active(name);
  const auto read = [&](CApiInstance& instance) { return instance.GetActiveLayout(&active.value); };
  return Deliver(WithInstance(handle, "Unable to get active layout name", read), active);
}

KXStatus UPISetActiveLayout(int32_t handle, std::string_view name) {
  return WithInstance(handle, "Unable to set active layout name", [&](CApiInstance& instance) {
    return instance.SetActiveLayout(LayoutOf(name));
  });
}

KXStatus UPITryLayout(int32_t handle, std::string_view name, std::string* objection) {
  std::string why;
  const auto attempt = [&](CApiInstance& instance) {
    const CUfInstance::XLayout* layout = nullptr;
    KXStatus status = instance.SetActiveLayout(LayoutOf(name));
    // Between searches that only notes the name.
    if (status == 0) status = instance.GetCurrentLayout(&layout);
    why = instance.LayoutObjection();
    return status;
  };
  const KXStatus status = WithInstance(handle, "Unable to set active layout name", attempt);
  if (objection != nullptr) *objection = std::move(why);
  return status;
}

KXStatus UPIGetLayoutInfo(int32_t handle, int32_t type, int32_t* number, std::string* text) {
  Output property(number);
  Output name(text);
  const auto read = [&](CApiInstance& instance) {
    const CUfInstance::XLayout* layout = nullptr;
    RETURN_IF_ERROR(instance.GetCurrentLayout(&layout));
    property.value = LayoutNumber(*layout, type);
    if (type == api::kLayoutName) name.value = layout->name;
    if (type == api::kLayoutObjection) name.value = layout->objection;
    return 0;
  };
  return Deliver(WithInstance(handle, kCannotGetHandles, read), property, name);
}

KXStatus UPIGetLayoutLineInfo(int32_t handle, int32_t line, int32_t type, int32_t* number,
                              std::string* text) {
  Output property(number);
  Output property_text(text);
  const auto read = [&](CApiInstance& instance) {
    const CUfInstance::XLayout* layout = nullptr;
    RETURN_IF_ERROR(instance.GetCurrentLayout(&layout));
    if (!api::IsWithin(line, layout->lines.size())) {
      return KXReportError(KX_ERR_BAD_INDEX, "Bad index into layout line");
    }
    const CUfInstance::XLayout::Line& found = layout->lines[static_cast<size_t>(line)];
    if (type == api::kLineLabel) property_text.value = found.description;
    if (type == api::kLineItemList) property_text.value = found.item_list;
    if (type == api::kLineHasFixedItem) property.value = found.fixed;
    if (type == api::kLineInvalidatedByEdit) property.value = found.invalidate;
    if (type == api::kLineWidth) property.value = found.width;
    if (type == api::kLineKind) property.value = found.kind;
    return 0;
  };
  return Deliver(WithInstance(handle, kCannotGetHandles, read), property, property_text);
}

KXStatus UPIGetInternalHandles(int32_t handle, api::InternalHandles* handles) {
  Output found(handles);
  const auto read = [&](CApiInstance& instance) {
    return instance.GetInternalHandles(&found.value);
  };
  return Deliver(WithInstance(handle, kCannotGetHandles, read), found);
}

KXStatus UPIGenerateSystemInfo(int32_t handle, int32_t type, int32_t* count) {
  Output lines(count);
  const auto generate = [&](CApiInstance& instance) {
    return type == KX_SYSTEM_INFO ? instance.GenerateSystemInfo(&lines.value) : 0;
  };
  return Deliver(WithInstance(handle, "Unable to generate system information", generate), lines);
}

KXStatus UPIGetSystemInfo(int32_t handle, int32_t line, std::string* text) {
  Output found(text);
  const auto read = [&](CApiInstance& instance) {
    return instance.GetSystemInfo(line, &found.value);
  };
  return Deliver(WithInstance(handle, "Unable to get system information", read), found);
}
