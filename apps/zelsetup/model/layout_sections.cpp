// What the model does to the sections of its private copy: the keys of layouts, their hot keys and
// names, and the scratch section of the preview.
#include <algorithm>
#include <utility>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/layout_keys.h"
#include "apps/zelsetup/model/texts.h"
#include "kernel/ini/server_keys.h"
#include "kernel/memory.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using namespace zelsetup;

namespace {

// Commas and brackets are refused. Hot key lines such as "CTRL+F3 [Abroad,GBR]" use them to mark
// off the section and the mapping.
bool MayStandInName(char character) {
  return kernel::IsAlnum(character) || character == ' ' || character == '\'' || character == '*';
}

// Compares whole words in any case, so GB is not among "GBR LPN".
bool IsAmong(std::string_view word, std::string_view words) {
  const std::vector<std::string_view> all = kernel::Split(words, ' ');
  return std::any_of(all.begin(), all.end(),
                     [&](std::string_view one) { return kernel::EqualNoCase(one, word); });
}

}  // namespace

// Returns the former source, so that a caller can put it back afterwards.
ReadSource CCfgConfiguration::SetReadSource(ReadSource source) {
  return std::exchange(read_source_, source);
}

// The layout and list functions below read and write through this, so what they change is the
// private copy.
SectionKeys CCfgConfiguration::Keys(const std::string& section, const std::string& mapping) const {
  return {remote_.PrivateCopy(), section, mapping};
}

std::string CCfgConfiguration::ReadLayoutKey(const KXLayout& layout, const std::string& key,
                                             const std::string& fallback) const {
  if (read_source_ == ReadSource::kDataSetDefaults) {
    // Defaults depend on the mapping and the form of address alone; the layout's name plays no
    // part.
    return layout.owner->CfgReadDataSetDefault(layout.variation_index, key, fallback);
  }
  return Keys(layout.name, layout.owner->Name()).Text(key, fallback);
}

bool CCfgConfiguration::ReadLayoutBool(const KXLayout& layout, const std::string& key,
                                       bool fallback) const {
  const std::string value = ReadLayoutKey(layout, key);
  // Empty text means that the key is not set, which is not the same as false.
  return value.empty() ? fallback : kernel::IsTrue(value);
}

int32_t CCfgConfiguration::ReadLayoutLong(const KXLayout& layout, const std::string& key,
                                          int32_t fallback) const {
  const std::string value = ReadLayoutKey(layout, key);
  return value.empty() ? fallback : kernel::ToLong(value);
}

KXStatus CCfgConfiguration::WriteLayoutKey(const KXLayout& layout, const std::string& key,
                                           const Lines& value) {
  // Does not look at read_source_: a write goes to the section even while reads come from the
  // defaults.
  return Keys(layout.name, layout.owner->Name()).Set(key, value);
}

Lines CCfgConfiguration::ReadKeyList(const std::string& section, const std::string& key) const {
  return Keys(section).List(key);
}

Lines CCfgConfiguration::ReadDefaultKeyList(const std::string& key) const {
  return ReadKeyList(kDefaultSection, key);
}

KXStatus CCfgConfiguration::WriteKeyList(const std::string& section, const std::string& key,
                                         const Lines& lines) {
  return Keys(section).Set(key, lines);
}

HotKey CCfgConfiguration::GetLayoutHotKey(const std::string& section,
                                          const std::string& mapping) const {
  return ReadHotKey(remote_.PrivateCopy(), section, mapping);
}

KXStatus CCfgConfiguration::SetLayoutHotKey(const std::string& section, const std::string& mapping,
                                            HotKey hot_key) {
  return WriteHotKey(remote_.PrivateCopy(), section, mapping, hot_key);
}

bool CCfgConfiguration::CheckHotKeyUnique(HotKey hot_key, const KXLayout* edited,
                                          std::string& message) const {
  // Without a key there is nothing to clash, even if modifiers are set, as in "Alt+Ctrl". The
  // message is filled only where the answer is false.
  if (hot_key.key == 0) return true;
  if (desktop::IsNeededInPrograms(zelsetup::CodeOf(hot_key))) {
    message = gui::Text(text::kHotKeyOfEveryProgram, CfgFormatHotKey(hot_key));
    return false;
  }
  for (const auto& mapping : mappings_) {
    for (const auto& layout : mapping->Layouts()) {
      // The edited layout is passed over, or its own hot key would count as taken.
      if (layout.get() == edited || layout->hot_key != hot_key) continue;
      message =
          gui::Text(text::kHotKeyOfLayout, CfgFormatHotKey(hot_key), mapping->Name(), layout->name);
      return false;
    }
  }
  // Layouts that were written by hand have hot keys too.
  for (const HotKeyEntry& entry : ReadHotKeys(remote_.PrivateCopy())) {
    const KXDataMap* const mapping = FindDataMap(entry.mapping);
    // Layouts known to the model were compared above by the hot key they have there, which may
    // differ from the one in the text.
    const bool was_compared = mapping != nullptr && mapping->FindLayout(entry.section) != nullptr;
    // An entry without a section belongs to no layout. The program's own hot key is compared at
    // the end.
    if (entry.section.empty() || was_compared || entry.hot_key != hot_key) continue;
    if (IsOfRemovedMapping(entry, remote_.PrivateCopy())) continue;
    message =
        gui::Text(text::kHotKeyOfLayout, CfgFormatHotKey(hot_key), entry.mapping, entry.section);
    return false;
  }
  // Without an edited layout the program's own hot key is not compared, so the check can be used
  // for that hot key itself.
  if (edited == nullptr || hot_key != options.hot_key) return true;
  message = gui::Text(text::kHotKeyOfProgram, CfgFormatHotKey(hot_key));
  return false;
}

LayoutName CCfgConfiguration::CheckLayoutName(const std::string& name,
                                              const std::string& mapping) const {
  const std::string_view section = kernel::Trim(name);
  // The length is that of the whole name, with blanks at its ends, while emptiness and the
  // preview's name are judged after trimming. The scratch section is refused because
  // CopyLayoutToPreview deletes it.
  const bool is_valid = !section.empty() && name.size() <= kLongestLayoutName &&
                        std::all_of(name.begin(), name.end(), MayStandInName) &&
                        !kernel::EqualNoCase(section, kPreviewSection);
  if (!is_valid) return LayoutName::kInvalid;

  // Keys under the mapping's id would hide those of a layout that was written by hand, and the
  // formatter would refuse them in a section that is kept for other mappings.
  SectionKeys seen(remote_.PrivateCopy(), name, mapping, kIniNoDefault | kIniPlainKeysToo);
  // Three things make a name taken: a configured layout of this mapping, an AddressLineCount seen
  // from it, or a countries key that does not list it. A section kept for "GBR LPN" is no obstacle
  // to GBR by that key, but it is to AUS.
  const bool is_taken = IsLayoutSection(name, mapping, 0) || seen.Has("AddressLineCount") ||
                        (seen.Has(kCountriesKey) && !IsAmong(mapping, seen.Text(kCountriesKey)));
  return is_taken ? LayoutName::kTaken : LayoutName::kUsable;
}

bool CCfgConfiguration::IsLayoutSection(const std::string& name, const std::string& mapping,
                                        int32_t configured) const {
  KXIni view = remote_.PrivateCopy();
  if (!KXIniHasSection(view, SectionOf(name).c_str())) return false;
  // A missing Configured reads as -1. Asked with a negative number, the section only has to exist;
  // with 0, any value from 0 up will do; other numbers must match. Configured=200 thus answers to
  // 0 and 200 but not to 100.
  const int32_t found = Keys(name, mapping).Number("Configured", -1);
  return configured < 0 || (configured == 0 ? found >= 0 : found == configured);
}

// Also of the mappings that did not load.
Lines CCfgConfiguration::MappingIds() const {
  Lines ids;
  // A loaded mapping that also has a line in the text is listed twice. LayoutKeys needs the ids of
  // the others to tell their prefixes apart.
  for (const auto& mapping : mappings_) ids.push_back(mapping->Name());
  KXIni view = remote_.PrivateCopy();
  for (const std::string& line : kernel::DataMappingLines(view)) {
    if (!kernel::FirstField(line).empty()) ids.emplace_back(kernel::FirstField(line));
  }
  return ids;
}

KXStatus CCfgConfiguration::CopyLayoutSection(const std::string& from, const std::string& to,
                                              const std::string& mapping) {
  return LayoutKeys(remote_.PrivateCopy(), MappingIds()).Copy(from, to, mapping);
}

KXStatus CCfgConfiguration::RenameLayoutSection(const std::string& old_name,
                                                const std::string& new_name,
                                                const std::string& mapping) {
  const LayoutRename rename = {SectionOf(old_name), SectionOf(new_name), mapping, MappingIds()};
  // Compared with case, so that a name that changes only its capitals is still renamed.
  if (rename.from == rename.to) return 0;
  // Without a mapping the whole section is renamed, and nothing is added to renames_.
  if (mapping.empty()) return remote_.RenameSection(rename.from.c_str(), rename.to.c_str());
  // The rename is put on record as well as carried out. It holds the ids of this moment, so it can
  // be applied to another text without the model.
  AddRename(rename, renames_);
  return RenameLayouts(remote_.PrivateCopy(), {rename});
}

KXStatus CCfgConfiguration::DeleteSection(const std::string& section, const std::string& mapping) {
  return LayoutKeys(remote_.PrivateCopy(), MappingIds()).Delete(SectionOf(section), mapping);
}

KXStatus CCfgConfiguration::DeleteLayoutSection(const KXLayout& layout) {
  return DeleteSection(layout.name, layout.owner->Name());
}

KXStatus CCfgConfiguration::CopyLayoutToPreview(KXLayout& layout) {
  // Keys of the layout shown before would otherwise linger in the scratch section.
  remote_.DeleteSection(kPreviewSection);
  // The copy is made from the section, so the layout's current state has to be written there
  // first. This changes the private copy of the layout's own section too.
  RETURN_IF_ERROR(layout.WriteSection(*this));
  // Keys without prefix come along, since the formatter falls back on them.
  RETURN_IF_ERROR(remote_.CopySection(layout.SectionName().c_str(), kPreviewSection));

  SectionKeys own = Keys(kPreviewSection, layout.owner->Name());
  RETURN_IF_ERROR(own.Set("Configured", {}));
  // Counts the address lines only. A layout with 5 address and 2 addenza lines has 7 in its own
  // section and 5 here, so the addenza lines lie beyond the count.
  return own.Set("AddressLineCount", {std::to_string(layout.address_lines.size())});
}

KXStatus CCfgConfiguration::PreparePreview() {
  if (current_mapping_ == nullptr) return housekeeping::kNoDataMap;
  // Loads what CopyLayoutToPreview has put into the scratch section, so that has to run first.
  return current_mapping_->preview_formatter.Load(*current_mapping_, remote_.PrivateCopy(),
                                                  kPreviewSection, current_mapping_->Name());
}
