/*
 * Keeps the entries read of a list by their index, the search text in comparable form, and the
 * entry stepped into, which both Reset and Renew forget.
 */
#include "engine/framework/input/initial_lists.h"

#include "engine/datafiles/scans/charmap.h"

namespace framework {
namespace {

constexpr size_t kLongestInitialText = 99;

}  // namespace

void InitialList::Reset() {
  entries.clear();
  hints = 0;
  step_in_offset = -1;
}

void InitialList::Renew(uint32_t count, uint32_t new_hints) {
  // Growing adds blank entries behind those already read; a smaller count cuts off the tail.
  entries.resize(count);
  hints = new_hints;
  step_in_offset = -1;
}

void InitialList::RecordSearch(std::string_view text) {
  if (text.empty()) return;
  search = text.substr(0, kLongestInitialText);
  LL2NormaliseText(search, datafiles::TextKind::kSearch);
  std::erase(search, ' ');
}

void InitialList::RecordEntry(uint32_t index, uint32_t flags, std::string_view text,
                              uint16_t score) {
  if (index < entries.size())
    entries[index] = {flags, std::string(text.substr(0, kLongestInitialText)), score};
}

const InitialList::Entry* InitialList::SteppedInto() const {
  const auto index = static_cast<size_t>(step_in_offset);
  // An offset beyond the entries also gives null, so callers have to test the result even after a
  // step.
  return step_in_offset >= 0 && index < entries.size() ? &entries[index] : nullptr;
}

}  // namespace framework
