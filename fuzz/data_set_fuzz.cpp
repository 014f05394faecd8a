// The input of the data-set compiler, up to the point where files would be written.
#include <cstdint>
#include <sstream>

#include "tools/lldbuild/indexes/typedown_index.h"
#include "tools/lldbuild/input/data_set.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::istringstream stream(std::string(reinterpret_cast<const char*>(data), size));
  lldbuild::InputFile input(stream, "input");
  lldbuild::DataSet set;
  try {
    lldbuild::ReadDataSet(input, "no folder", set);
    lldbuild::TypedownIndex typedown(set.store, set.typedown);
    for (const auto& additional : set.additional) {
      lldbuild::TypedownIndex own(additional->store, set.typedown, &typedown);
    }
    for (const auto& [name, keys] : set.key_files) keys.Content();
  } catch (const lldbuild::InputError&) {
  }
  return 0;
}
