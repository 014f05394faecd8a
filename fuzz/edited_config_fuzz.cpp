// A layout as a client on another machine may save it, with any lines, and what is left of it as
// its keys are deleted one after the other. Whatever counts then, the server's own settings are
// read as they were, and nobody pastes into a file outside the current folder.
#include <cstdlib>

#include "engine/transport/housekeeping/edited_config.h"
#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/server_config.h"
#include "engine/transport/housekeeping/testing/test_installation.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

constexpr char kOwn[] = "[KXDefault]\nLogFile=own.log\nComponentLog=A,1\n+B,2\n";
const char* const kOwnKeys[] = {"LogFile", "ComponentLog", "DPVAPILoc"};

void Save(const KXIni& edited) {
  KXIni seen;
  (void)housekeeping::SaveEditedConfig(edited, /*from_this_process=*/false, seen);
}

KXIni Read() {
  KXIni read;
  if (HKSReadServerConfig(read) != 0) std::abort();
  return read;
}

void Check(KXIni read) {
  static KXIni own = kernel::IniFromText(kOwn);
  for (const std::string& section : kernel::IniSections(read)) {
    for (const char* key : kOwnKeys) {
      if (kernel::IniLines(read, section.c_str(), key) != kernel::IniLines(own, "KXDefault", key)) {
        std::abort();
      }
    }
    const std::string mode = kernel::IniValue(read, section.c_str(), "PasteMode");
    const bool is_file = kernel::StartsWithNoCase(mode, "F");
    if (is_file && mode.find('/', kernel::WordEnd(mode, 0)) != mode.npos) std::abort();
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestInstallation installation;
  installation.Configure(kOwn + TestInstallation::Configuration().substr(sizeof "[KXDefault]"));
  const std::string lines(reinterpret_cast<const char*>(data), size);
  KXIni edited = Read();
  KXIniDeleteSection(edited, "Letter");
  if (KXIniAddSection(edited, "Letter", lines.c_str()) != 0) return 0;
  Save(edited);
  edited = Read();
  Check(edited);
  for (const std::string& key : kernel::IniKeys(edited, "Letter")) {
    if (KXIniSetStr(edited, "Letter", key.c_str(), nullptr) != 0) continue;
    Save(edited);
    Check(Read());
  }
  return 0;
}
