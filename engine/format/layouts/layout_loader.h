// Builds a layout from the keys of its section.
//
// The section stands in the server configuration or, for the layouts that a data set brings along,
// in its own settings. Each key is looked for with the prefix in front and then as it stands, and
// never in KXDefault. The lines come first, because the other keys change the items on them; after
// any error there is no layout.
#pragma once

#include <memory>
#include <string>

#include "engine/format/formatter.h"
#include "engine/format/layouts/layout.h"
#include "kernel/ini/ini.h"

namespace format {

struct LayoutSource {
  KXIni configuration = {};
  std::string name = {};  // of the section; empty: that of the variation
  std::string prefix = {};
  uint32_t variation = 0;  // 0 and 1 are the first one
  FMTPurpose purpose = FMTPurpose::kAddress;
  bool quiet = false;  // a section without lines is not reported
};

// The objection is that of FMTLoadLayout.
[[nodiscard]] KXStatus AllocateSpec(const FMTInstance& instance, const LayoutSource& source,
                                    std::unique_ptr<FMTLayoutSpec>* layout,
                                    std::string* objection = nullptr);

}  // namespace format
