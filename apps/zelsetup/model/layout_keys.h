// A layout as a whole in any text of the configuration: which keys are its own, and how it is
// copied, renamed and deleted with all that is said of it there.
#pragma once

#include <string>
#include <string_view>

#include "apps/zelsetup/model/section_keys.h"

namespace zelsetup {

class LayoutKeys {
 public:
  // The ids are those of all data mappings, also of those that did not load.
  LayoutKeys(KXIni configuration, Lines mapping_ids);

  // With their prefix. Those of GBR_0001 begin with GBR too, but are another mapping's.
  Lines Of(const std::string& section, const std::string& mapping) const;

  // Without a mapping these are about whole sections.
  [[nodiscard]] KXStatus Copy(const std::string& from, const std::string& to,
                              const std::string& mapping) const;
  // A section that holds nothing else gets the new name, and its comments stay in it. Does nothing
  // where there is no such layout.
  [[nodiscard]] KXStatus Rename(const std::string& from, const std::string& to,
                                const std::string& mapping) const;
  [[nodiscard]] KXStatus Delete(const std::string& section, const std::string& mapping) const;

 private:
  Lines KeysFor(const std::string& mapping, const Lines& all) const;
  Lines WithoutPrefix(const std::string& section) const;
  bool HasSection(const std::string& section) const;
  bool IsAloneIn(const std::string& section, const std::string& mapping) const;

  KXIni configuration_;
  Lines ids_;
};

struct LayoutRename {
  std::string from, to;  // sections
  std::string mapping;
  Lines mapping_ids = {};  // as LayoutKeys needs them
};
// One after the other.
[[nodiscard]] KXStatus RenameLayouts(const KXIni& configuration,
                                     const std::vector<LayoutRename>& renames);

// A name that a layout has had only in between is left out: others may have given it meanwhile.
void AddRename(const LayoutRename& rename, std::vector<LayoutRename>& renames);

}  // namespace zelsetup
