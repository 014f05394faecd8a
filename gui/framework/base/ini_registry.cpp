#include "gui/framework/base/ini_registry.h"

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/base/user_store.h"
#include "kernel/text/text.h"

namespace {

// The sections of the store that stand directly below a key, without the key's path.
std::vector<std::string> SubKeys(const KXIni& store, const std::string& key) {
  const std::string start = key + "\\";
  std::vector<std::string> names;
  for (const std::string& section : kernel::IniSections(store)) {
    if (kernel::StartsWithNoCase(section, start)) names.push_back(section.substr(start.size()));
  }
  return names;
}

// The source is a view of its own, so the layer's prefix and mode play no part.
KXStatus CopyValues(KXIni from, const std::string& from_section, KXIni& to,
                    const std::string& to_section) {
  KXIniSetKeyPrefix(from, nullptr);
  KXIniSetMode(from, kIniNoDefault | kIniExactSections);
  for (const std::string& key : kernel::IniKeys(from, from_section.c_str())) {
    RETURN_IF_ERROR(kernel::IniSetLines(to, to_section.c_str(), key.c_str(),
                                        kernel::IniLines(from, from_section.c_str(), key.c_str())));
  }
  return 0;
}

}  // namespace

void CIniRegistry::Open(const std::string& path, uint32_t flags) {
  Close();
  name_ = path.starts_with('\\') ? path.substr(1) : CAppCommon::Instance().ProgramKey(path);
  const KXIni store = gui::ReadUserStore();
  const std::vector<std::string> sections = SubKeys(store, name_);
  if (sections.empty() && (flags & kLayerCreate) == 0) {
    throw COrvoException(kIniRegistryError, false, text::kRegistryKeyError, name_);
  }

  KXIni text = kernel::IniFromText("");
  KXIniSetMode(text, kIniNoDefault | kIniExactSections);
  for (const std::string& section : sections) {
    // What a damaged store holds that is no setting is left out; the rest still serves.
    (void)CopyValues(store, name_ + "\\" + section, text, section);
  }
  text_ = kernel::IniFromText(kernel::IniToText(text));
  Attach(&text_);
  read_only_ = (flags & kLayerReadOnly) != 0;
}

void CIniRegistry::Close() {
  Detach();
  KXIniClose(text_);
  read_only_ = false;
}

void CIniRegistry::ReleaseFile() { read_only_ = true; }

void CIniRegistry::Save() {
  if (GetIni() == nullptr) throw COrvoException(kIniNotOpen, false, text::kSavingUnopenedFile);
  const KXStatus status = gui::ChangeUserStore([this](KXIni& store) -> KXStatus {
    for (const std::string& section : SubKeys(store, name_)) {
      KXIniDeleteSection(store, (name_ + "\\" + section).c_str());
    }
    for (const std::string& section : kernel::IniSections(*GetIni())) {
      RETURN_IF_ERROR(CopyValues(*GetIni(), section, store, name_ + "\\" + section));
    }
    return 0;
  });
  if (status != 0) {
    ThrowLastError(kIniRegistryError, text::kRegistryWriteFailed);
    throw COrvoException(kIniRegistryError, true, text::kRegistryWriteFailed);
  }
}
