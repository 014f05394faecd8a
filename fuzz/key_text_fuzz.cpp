// Lines of any text: the keys for the first entry, up and down, a key text, and a list box's
// entries.
#include <cstdlib>

#include "apps/zelpaste/logic/key_text.h"
#include "kernel/text/text.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string text(bytes, bytes + size);
  const std::vector<std::string_view> lines = kernel::Split(text, '\n');
  if (lines.size() < 5) return 0;
  const std::string_view keys = lines[3];
  const std::vector<std::string> entries(lines.begin() + 4, lines.end());

  uint32_t flags = 0;
  LSTCheckKeyText(keys, &flags);
  const std::optional<std::string> rest = LSTMatchKeys(lines[0], keys);
  if (rest && rest->size() > keys.size()) std::abort();

  for (const bool indexing : {false, true}) {
    const LSTTraversalKeys traversal = {std::string(lines[0]), std::string(lines[1]),
                                        std::string(lines[2]), indexing};
    const int32_t selected = LSTSimulateKeys(entries, traversal, keys);
    if (selected < zelpaste::kNoEntry || selected >= std::ssize(entries)) std::abort();
    LSTMakeKeys(entries, traversal, entries.size() - 1);
  }
  return 0;
}
