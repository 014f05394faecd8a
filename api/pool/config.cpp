/*
 * Opens a configuration file and reads typed settings from one section of it, each lookup going
 * through the KXIni that Open fills.
 */
#include "api/pool/config.h"

#include "kernel/error.h"
#include "kernel/program/start.h"

KXStatus CConfig::Open(std::string_view file_name, std::string_view section_name) {
  Close();
  file = file_name;
  // An empty name is not resolved but goes to KXIniOpen as it is, so it must not be turned into a
  // path here.
  if (!file.empty()) file = kernel::IniFileName(file.c_str());
  section = section_name;
  if (KXIniOpen(ini, file.c_str()) == 0) return 0;
  Close();
  return KXReportError(kConfigurationUnreadable, "Unable to open configuration file");
}

KXStatus CConfig::OpenProgramSettings() { return Open(KXKernelIniFile(), KXKernelSection()); }

std::string CConfig::Text(const char* key, std::string_view fallback, bool* found) {
  return kernel::IniValue(ini, section.c_str(), key, fallback, found);
}

int32_t CConfig::Number(const char* key, int32_t fallback) {
  return KXIniGetLong(ini, section.c_str(), key, fallback);
}

bool CConfig::Switch(const char* key, bool fallback) {
  return KXIniGetBool(ini, section.c_str(), key, fallback);
}
