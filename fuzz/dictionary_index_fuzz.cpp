// A dictionary file, as that of a base set and of an additional one. The last bytes are also typed.
#include <cstdint>
#include <memory>

#include "engine/indexes/dictionary/instance.h"
#include "tools/lldbuild/indexes/dictionary_listing.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  lldbuild::ListDictionary({data, size}, [](const std::string&) {});

  const auto header = std::make_shared<BKSIndexFile>();
  if (!header->Open({data, size})) return 0;
  BKInstance_t instance;
  // Both indexes share the one header and have an empty mapped file, so one search reads the input
  // under either flag.
  for (const BKSIndexFlags flags : {dictionary::kZipPlusFour, dictionary::kRunningValues}) {
    instance.indexes.emplace_back(flags, std::make_shared<kernel::MappedFile>(), header);
  }
  instance.match = [](BKSMatchReport&) { return 0; };
  // At most the last 20 bytes are typed; a shorter input is typed whole. They are also part of the
  // file, so the search term can agree with what the index holds.
  const size_t typed = std::min<size_t>(size, 20);
  const BKSSearchTerm terms[] = {
      {.text = "12 main st", .max_differences = 2},
      {.text = "a*", .max_differences = 1},
      {.text = {reinterpret_cast<const char*>(data) + size - typed, typed}, .max_differences = 1}};
  KXBKSSearch_t search{.instance = &instance, .terms = terms, .max_terms_not_found = 2};
  BKSDispatch(search);
  return 0;
}
