// Lines of InstalledData, InstalledCountries and DataMappings. What parses is written so that it
// parses the same.
#include <cstdlib>

#include "install-support/installed_entries.h"

namespace {

template <typename Line>
void ParseTwice(std::string_view text) {
  const auto line = Line::Parse(text);
  if (line && Line::Parse(line->Text()).value().Text() != line->Text()) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace install_support;
  for (const std::string& line : LinesOf(std::string(bytes, bytes + size))) {
    ParseTwice<kernel::InstalledDataLine>(line);
    ParseTwice<kernel::DataMappingLine>(line);
    _ParseDataInfo(line, LineForm::kCountry);
    _ParseDataInfo(line, LineForm::kData);
  }
  return 0;
}
