/*
 * Finds which keys of a section belong to the layout of one data mapping, and copies, renames or
 * deletes just those, because several layouts may share a section. Ownership is decided by
 * comparing key prefixes with the whole list of mapping ids. Rename builds on Copy and Delete
 * unless it can rename the section itself, and hot keys are moved or cleared along with the keys.
 * AddRename shortens a list of renames that RenameLayouts carries out in order.
 */
#include "apps/zelsetup/model/layout_keys.h"

#include <algorithm>
#include <utility>

#include "apps/zelsetup/model/layout.h"
#include "kernel/ini/layout_keys.h"
#include "kernel/memory.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

// Comments count too: those at the end of a section are often about the next one.
bool HoldsNothing(KXIni configuration, const std::string& section) {
  // A null text gives false, so Delete does not remove a section whose text it did not get.
  const kernel::Block<char> lines(KXIniGetSectionText(configuration, section.c_str()));
  return lines != nullptr && kernel::Trim(lines.get()).empty();
}

}  // namespace

LayoutKeys::LayoutKeys(KXIni configuration, Lines mapping_ids)
    : configuration_(std::move(configuration)), ids_(std::move(mapping_ids)) {}

Lines LayoutKeys::Of(const std::string& section, const std::string& mapping) const {
  const Lines all = kernel::IniKeys(configuration_, SectionOf(section).c_str());
  return mapping.empty() ? all : KeysFor(mapping, all);
}

Lines LayoutKeys::KeysFor(const std::string& mapping, const Lines& all) const {
  Lines ids = ids_;
  // The mapping asked for joins the ids, so its keys are found even if the list lacks it. The
  // empty id stands for keys without a prefix.
  ids.push_back(mapping);
  for (kernel::KeysOfMapping& found : kernel::KeysByMapping(all, ids)) {
    if (kernel::EqualNoCase(found.mapping, mapping)) return std::move(found.keys);
  }
  return {};
}

// They hold for every layout of the section that has no such key under its own prefix.
Lines LayoutKeys::WithoutPrefix(const std::string& section) const {
  Lines keys = KeysFor({}, Of(section, {}));
  std::erase_if(keys, [](std::string_view key) { return kernel::EqualNoCase(key, kCountriesKey); });
  return keys;
}

bool LayoutKeys::HasSection(const std::string& section) const {
  KXIni view = configuration_;
  return KXIniHasSection(view, section.c_str());
}

bool LayoutKeys::IsAloneIn(const std::string& section, const std::string& mapping) const {
  SectionKeys keys(configuration_, section);
  if (kernel::EqualNoCase(section, kDefaultSection) || keys.Has("AddressLineCount")) return false;
  // With two GBR keys, one plain key and the countries key, 2 + 1 + 1 equals the 4 keys of the
  // section, so GBR is alone. One LPN key makes it 5.
  const size_t known = Of(section, mapping).size() + WithoutPrefix(section).size() +
                       (keys.Has(kCountriesKey) ? 1 : 0);
  return known == Of(section, {}).size();
}

KXStatus LayoutKeys::Copy(const std::string& from, const std::string& to,
                          const std::string& mapping) const {
  SectionKeys source(configuration_, from), target(configuration_, to);
  for (const std::string& key : Of(from, mapping)) {
    RETURN_IF_ERROR(target.Set(key, source.All(key)));
  }
  // The keys without prefix of KXDefault are the program's, not the layout's.
  if (mapping.empty() || kernel::EqualNoCase(SectionOf(from), kDefaultSection)) return 0;
  for (const std::string& key : WithoutPrefix(from)) {
    // A plain Comment arrives as GBRComment, unless the source has a GBRComment, which was copied
    // above and wins.
    if (!source.Has(mapping + key)) RETURN_IF_ERROR(target.Set(mapping + key, source.All(key)));
  }
  return 0;
}

KXStatus LayoutKeys::Rename(const std::string& from, const std::string& to,
                            const std::string& mapping) const {
  if (Of(from, mapping).empty()) return 0;
  // A section has one spelling, which is then that of all the layouts in it.
  const bool is_same = kernel::EqualNoCase(kernel::Trim(from), kernel::Trim(to));
  KXIni view = configuration_;
  if (is_same || (!HasSection(to) && IsAloneIn(from, mapping))) {
    kernel::IniRenameSection(view, from, to);
    return is_same ? 0 : MoveHotKeys(configuration_, from, to, mapping);
  }
  // Delete must come last: it removes the keys that Copy reads and clears the old hot key that
  // MoveHotKeys needs. A failed copy leaves the old layout in place.
  RETURN_IF_ERROR(Copy(from, to, mapping));
  RETURN_IF_ERROR(MoveHotKeys(configuration_, from, to, mapping));
  return Delete(from, mapping);
}

KXStatus LayoutKeys::Delete(const std::string& section, const std::string& mapping) const {
  KXIni view = configuration_;
  if (!mapping.empty()) {
    RETURN_IF_ERROR(SectionKeys(configuration_, section).Delete(Of(section, mapping)));
  }
  if (mapping.empty() || HoldsNothing(configuration_, section)) {
    KXIniDeleteSection(view, section.c_str());
  }
  return WriteHotKey(configuration_, section, mapping, {});
}

KXStatus RenameLayouts(const KXIni& configuration, const std::vector<LayoutRename>& renames) {
  for (const LayoutRename& rename : renames) {
    const LayoutKeys layouts(configuration, rename.mapping_ids);
    RETURN_IF_ERROR(layouts.Rename(rename.from, rename.to, rename.mapping));
  }
  return 0;
}

void AddRename(const LayoutRename& rename, std::vector<LayoutRename>& renames) {
  for (auto earlier = renames.rbegin(); earlier != renames.rend(); ++earlier) {
    const bool is_same_layout =
        earlier->mapping == rename.mapping && kernel::EqualNoCase(earlier->to, rename.from);
    // A to B followed by B to C becomes A to C.
    if (is_same_layout) return void(earlier->to = rename.to);
    // After A to B and C to D, a rename of B to C is appended. Merged into the first entry, it
    // would give A the name C while that is still in use.
    if (kernel::EqualNoCase(earlier->from, rename.to)) break;  // it was not free before
  }
  renames.push_back(rename);
}

}  // namespace zelsetup
