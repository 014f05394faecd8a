/*
 * Edits one key of the user's store as an ini text of its own. Open copies the key's sections into
 * the text, with the path cut off, and keeps a snapshot; reads and writes then touch only the
 * text. Save compares the two and brings just the keys that differ into the store, then renews the
 * snapshot.
 */
#include "gui/framework/base/ini_registry.h"

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/base/user_store.h"
#include "kernel/text/text.h"

namespace {

// The sections of the store that stand directly below a key, without the key's path.
std::vector<std::string> SubKeys(const KXIni& store, const std::string& key) {
  // The closing backslash keeps the key zelfind\UserIni from matching zelfind\UserIniOld. Of
  // zelfind\UserIni\KXDefault it leaves KXDefault; a deeper section keeps the rest of its path.
  const std::string start = key + "\\";
  std::vector<std::string> names;
  for (const std::string& section : kernel::IniSections(store)) {
    if (kernel::StartsWithNoCase(section, start)) names.push_back(section.substr(start.size()));
  }
  return names;
}

// A view of the text without a layer's prefix and mode.
KXIni PlainView(KXIni text) {
  KXIniSetKeyPrefix(text, nullptr);
  KXIniSetMode(text, kIniNoDefault | kIniExactSections);
  return text;
}

// Brings the keys of one section that differ between two texts into a third.
KXStatus CopyChanges(KXIni& from, KXIni& to, const std::string& section, KXIni& target,
                     const std::string& target_section) {
  // Both lists are needed: a key only in `from` was deleted since, one only in `to` is new. A key
  // in both comes up twice, and the second pass just sets the same lines.
  std::vector<std::string> keys = kernel::IniKeys(from, section.c_str());
  for (std::string& key : kernel::IniKeys(to, section.c_str())) keys.push_back(std::move(key));
  for (const std::string& key : keys) {
    const std::vector<std::string> lines = kernel::IniLines(to, section.c_str(), key.c_str());
    // Untouched keys are left alone, or a value another program saved meanwhile would be
    // overwritten.
    if (lines == kernel::IniLines(from, section.c_str(), key.c_str())) continue;
    RETURN_IF_ERROR(kernel::IniSetLines(target, target_section.c_str(), key.c_str(), lines));
  }
  return 0;
}

}  // namespace

void CIniRegistry::Open(const std::string& path, uint32_t flags) {
  Close();
  name_ = path.starts_with('\\') ? path.substr(1) : CAppCommon::Instance().ProgramKey(path);
  KXIni store = gui::ReadUserStore();
  const std::vector<std::string> sections = SubKeys(store, name_);
  if (sections.empty() && (flags & kLayerCreate) == 0) {
    throw COrvoException(kIniRegistryError, false, text::kRegistryKeyError, name_);
  }

  KXIni text = PlainView(kernel::IniFromText(""));
  for (const std::string& section : sections) {
    const std::string stored = name_ + "\\" + section;
    for (const std::string& key : kernel::IniKeys(store, stored.c_str())) {
      // What a damaged store holds that is no setting is left out; the rest still serves.
      (void)kernel::IniSetLines(text, section.c_str(), key.c_str(),
                                kernel::IniLines(store, stored.c_str(), key.c_str()));
    }
  }
  saved_text_ = kernel::IniToText(text);
  // Read back from the snapshot, so that both begin alike and Save can tell by comparing whether
  // anything changed.
  text_ = kernel::IniFromText(saved_text_);
  Attach(&text_);
  read_only_ = (flags & kLayerReadOnly) != 0;
}

void CIniRegistry::Close() {
  Detach();
  KXIniClose(text_);
  read_only_ = false;
}

void CIniRegistry::Save() {
  if (GetIni() == nullptr) throw COrvoException(kIniNotOpen, false, text::kSavingUnopenedFile);
  KXIni before = PlainView(kernel::IniFromText(saved_text_));
  KXIni now = PlainView(*GetIni());
  if (kernel::IniToText(now) == saved_text_) return;
  std::vector<std::string> sections = kernel::IniSections(before);
  for (std::string& section : kernel::IniSections(now)) sections.push_back(std::move(section));

  const KXStatus status = gui::ChangeUserStore([&](KXIni& store) -> KXStatus {
    for (const std::string& section : sections) {
      const std::string stored = name_ + "\\" + section;
      RETURN_IF_ERROR(CopyChanges(before, now, section, store, stored));
      // Asks the store and not the layer, so a section stays while another program's keys are in
      // it.
      const bool is_empty = kernel::IniKeys(store, stored.c_str()).empty();
      if (is_empty) KXIniDeleteSection(store, stored.c_str());
    }
    return 0;
  });
  if (status != 0) {
    // Throws with the system's reason if errno is set; otherwise the next line throws without one.
    ThrowLastError(kIniRegistryError, text::kRegistryWriteFailed);
    throw COrvoException(kIniRegistryError, true, text::kRegistryWriteFailed);
  }
  // Only after success, so a failed save can be tried again with the same changes.
  saved_text_ = kernel::IniToText(now);
}
