// A typedown index: searched and stepped into as the engine does it, and listed as the compiler
// does.
#include <cstdint>
#include <cstdlib>

#include "engine/indexes/typedown/instance.h"
#include "tools/lldbuild/indexes/key_listing.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Opened once and kept for later inputs; each input's index only borrows it through get().
  static const std::unique_ptr<LL2Search> addresses = [] {
    std::unique_ptr<LL2Search> opened;
    if (LL2Search::Open("GBR", ZEL_SAMPLE_DATA, nullptr, &opened) != 0) std::abort();
    return opened;
  }();
  static const datafiles::SharedImage file = [] {
    datafiles::SharedImage opened;
    const auto kind = datafiles::FileKind::kWords;
    if (datafiles::OpenImage(ZEL_SAMPLE_DATA, "GBR", kind, &opened) != 0) std::abort();
    return opened;
  }();
  // Runs on the raw bytes before OpenAreas, so that input which OpenAreas refuses is still listed.
  lldbuild::ListTypedown({data, size}, [](const std::string&) {});

  TIXInstance index;
  index.search = addresses.get();
  index.image = file;
  if (typedown::OpenAreas(index, {data, size}) != 0) return 0;
  for (const char* text : {"", "a", "Anytown"}) {
    TIXSearchRequest search{.instance = &index, .text = text, .limit = 25};
    if (TIXDispatch(search) != 0) continue;
    // Steps through the kinds from 0 to the mask, even ones with no text and odd ones with "12
    // hi". The first step that fails ends the kinds for this text, and the outer loop goes on with
    // the next.
    for (uint32_t kind = 0; kind <= typedown::kKindMask; ++kind) {
      TIXStepRequest step{&index, 0,   kind % 2 == 0 ? "" : "12 hi",
                          2,      750, kind | typedown::kRetryWithoutNumber};
      if (TIXDispatch(step) != 0) break;
    }
  }
  return 0;
}
