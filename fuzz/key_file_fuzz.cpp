// A key-finder file: searched as the engine does it, and listed as the compiler does.
#include <cstdint>
#include <cstdlib>

#include "engine/indexes/keyfinder/key_search.h"
#include "tools/lldbuild/indexes/key_listing.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Opened once and kept for all inputs, since only the key file varies. The searches need it to
  // look up addresses, so failing to open the sample data aborts.
  static const std::unique_ptr<LL2Search> addresses = [] {
    std::unique_ptr<LL2Search> opened;
    if (LL2Search::Open("GBR", ZEL_SAMPLE_DATA, nullptr, &opened) != 0) std::abort();
    if (opened->AddSet("GBRNAM", ZEL_SAMPLE_DATA) != 0) std::abort();
    return opened;
  }();
  lldbuild::ListKeyFile({data, size}, [](const std::string&) {});

  std::vector<keyfinder::SubIndex> sub_indexes;
  if (keyfinder::ReadKeyFile({data, size}, "input", &sub_indexes) != 0) return 0;
  keyfinder::KeySearch search(*addresses, true);
  for (const keyfinder::SubIndex& index : sub_indexes) {
    KFSIndexEntry entry{.file = std::make_shared<kernel::MappedFile>(), .index = index};
    for (const char* key : {"", "01632960012", "01632960044"}) {
      // A failed search ends the work on this sub-index only; the next one is still tried. The
      // empty key is searched for first, then two full numbers.
      if (search.KFSTreeSearch(entry, key) != 0) break;
    }
  }
  return 0;
}
