// An address book: searched as the engine does it, and listed as the compiler does.
#include <cstdint>

#include "engine/indexes/book/address_book.h"
#include "tools/lldbuild/indexes/dictionary_listing.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  lldbuild::ListAddressBook({data, size}, [](const std::string&) {});

  book::Contents contents;
  std::vector<book::Entry> entries;
  if (contents.Open({data, size}, "input") != 0) return 0;
  for (const char* key : {"SMITH", "S*"}) contents.Find(key, &entries);
  return 0;
}
