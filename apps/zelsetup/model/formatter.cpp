/*
 * Runs the formatting engine for the editor: it obtains an engine instance, loads one layout into
 * it, and formats addresses or fetches examples through it. Loading comes first, since formatting
 * needs both the instance and a layout, while examples need just the instance. The instance is
 * shared among the formatters of a mapping, but each has its own layout and objection.
 */
#include "apps/zelsetup/model/formatter.h"

#include "apps/zelsetup/model/data_map.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"

// Drops the old layout and objection first, so that a failure at any later point leaves none
// behind. For the mapping's own formatter, taking over the shared instance copies its own null
// pointer, and creation goes ahead.
KXStatus CCfgFormatter::Prepare(const KXDataMap& mapping) {
  layout_.reset();
  objection_.clear();
  // A mapping's formatters share one instance, so previews go on when the server has gone.
  if (instance_ == nullptr) instance_ = mapping.settings.formatter.instance_;
  if (instance_ != nullptr) return 0;
  const HKDataMap_t* const record = mapping.GetDataMapRecord();
  if (record == nullptr) return format::kNoDataSet;

  // With subsidiary sets the engine works with the last of them.
  FMTCreateInstance create{.addenza = mapping.Addenza(),
                           .housekeeping = mapping.Remote().Client(),
                           .settings = mapping.settings.instance,
                           .data_map = {mapping.GetDataDetails(), record},
                           .language = mapping.LanguageId(),
                           .data_set = static_cast<uint16_t>(record->subsidiary.size())};
  RETURN_IF_ERROR(FMTDispatch(create));
  instance_ = std::move(create.instance);
  return 0;
}

KXStatus CCfgFormatter::Load(const KXDataMap& mapping, const KXIni& configuration,
                             const std::string& section, const std::string& prefix) {
  RETURN_IF_ERROR(Prepare(mapping));
  FMTLoadLayout load{.instance = instance_.get(),
                     .configuration = &configuration,
                     .name = section,
                     .prefix = prefix};
  const KXStatus status = FMTDispatch(load);
  // Both are taken over before the status is returned, because the objection is wanted precisely
  // when loading fails.
  layout_ = std::move(load.layout);
  objection_ = std::move(load.objection);
  return status;
}

KXStatus CCfgFormatter::Load(const KXDataMap& mapping) {
  if (mapping.settings.variation == nullptr) return format::kNoDataSet;
  return Load(mapping, mapping.DataSetSettings(), mapping.settings.variation->name, {});
}

// The layout has to go before the instance it was loaded with. Other formatters that share the
// instance keep it alive.
void CCfgFormatter::Free() {
  layout_.reset();
  instance_.reset();
}

KXStatus CCfgFormatter::FormatAddress(UFElementData address, std::vector<std::string>& lines) {
  if (!HasLayout()) return format::kInvalidLayout;
  KXFAddr formatted;
  const KXStatus status = FMTDispatch(FMTFormatAddress{.instance = instance_.get(),
                                                       .layout = layout_.get(),
                                                       .data = &address,
                                                       .address = &formatted});
  // Warnings pass this test and still deliver lines; after an error the caller's lines are
  // untouched.
  if (gui::IsError(status)) return status;
  for (KXFAddr::Line& line : formatted.lines) lines.push_back(std::move(line.text));
  return status;
}

int CCfgFormatter::GetExampleCount() const {
  FMTExampleCount examples{.instance = instance_.get()};
  // Without an instance the engine is not called, and the count is 0, as it is when the call
  // fails.
  return instance_ != nullptr && FMTDispatch(examples) == 0 ? examples.count : 0;
}

KXStatus CCfgFormatter::FindExample(int index, const FMTExample** example) const {
  // The range is checked on the int, before the index is narrowed to 16 bits. With no instance the
  // count is 0, so every index is refused here.
  if (index < 0 || index >= GetExampleCount()) return kNoSuchItem;
  FMTGetExample get{.instance = instance_.get(), .index = static_cast<uint16_t>(index)};
  const KXStatus status = FMTDispatch(get);
  *example = get.example;
  return status;
}

KXStatus CCfgFormatter::GetExampleText(int index, std::string& description) const {
  const FMTExample* example = nullptr;
  RETURN_IF_ERROR(FindExample(index, &example));
  description = example->description;
  return 0;
}

// The data is copied out, so the caller may change the address without touching the engine's
// example.
KXStatus CCfgFormatter::GetExampleAddress(int index, UFElementData& address) const {
  const FMTExample* example = nullptr;
  RETURN_IF_ERROR(FindExample(index, &example));
  address = example->data;
  return 0;
}
