/*
 * Keeps a layout's list of set codes and its own AddenzaSets, which PrepareSets makes once and
 * OpenSet opens set by set.
 */
#include "engine/format/layouts/layout_sets.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace format {

void AddSet(FMTLayoutSpec& layout, std::string_view code) {
  const bool known = std::ranges::any_of(
      layout.sets, [&](const auto& set) { return kernel::EqualNoCase(set, code); });
  if (!known) layout.sets.emplace_back(code);
}

KXStatus PrepareSets(const FMTInstance& instance, FMTLayoutSpec& layout) {
  if (layout.addenza != nullptr || instance.addenza == nullptr) return 0;
  std::unique_ptr<AddenzaSets> sets;
  KXStatus status = instance.addenza->CreateSets(*instance.data_map, instance.language, &sets);
  if (status != 0) {
    return KXReportError(status, "DDF: Failed to create and initialise Addenza handle");
  }
  // Handed over after success alone, so a failed attempt leaves layout.addenza null.
  layout.addenza = std::move(sets);
  return 0;
}

KXStatus OpenSet(FMTLayoutSpec& layout, const std::string& code) {
  // PrepareSets must have made layout.addenza before, as it is used here at once.
  if (layout.addenza->IsOpen(code)) return 0;
  const KXStatus status = layout.addenza->Open(code);
  return status == 0 ? 0 : KXReportError(status, "FMT: Unable to open Addenza set");
}

}  // namespace format
