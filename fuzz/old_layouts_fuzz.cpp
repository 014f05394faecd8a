// Any bytes as an old layout file. What the configuration held before is still there afterwards.
#include <cstdlib>

#include "apps/zelmigrate/conversion/sections.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  KXIni output = kernel::IniFromText("[KXDefault]\nDataMappings=GBR,UK,GBR\n[Kept]\nKey=Value\n");
  migration::Log no_log;
  std::vector<migration::NewLayout> made;
  if (migration::MIGConvertSections(std::string(bytes, bytes + size), 0, output, no_log, made) != 0)
    return 0;

  KXIni saved = kernel::IniFromText(kernel::IniToText(output));
  if (kernel::IniLines(saved, "KXDefault", "DataMappings").back() != "GBR,UK,GBR") std::abort();
  if (kernel::IniKeys(saved, "Kept") != std::vector<std::string>{"Key"}) std::abort();
  return 0;
}
