// What the caller has read of an engine's own lists, at the top of a search and one step down. The
// engine forgets them when it steps on; prompts and the test for changed postcodes still ask.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace framework {

struct InitialList {
  struct Entry {
    uint32_t flags = 0;
    std::string text;
    uint16_t score = 0;
  };

  // Forgets the entries. The search text stays.
  void Reset();
  // For a list that is counted, perhaps once more: what has been read of it stays.
  void Renew(uint32_t count, uint32_t new_hints);
  // Keeps a text that is not empty in the form in which texts are compared, without blanks.
  void RecordSearch(std::string_view text);
  // Nothing for an index beyond the count.
  void RecordEntry(uint32_t index, uint32_t flags, std::string_view text, uint16_t score);
  // Null before a step.
  const Entry* SteppedInto() const;

  std::vector<Entry> entries;
  uint32_t hints = 0;
  int32_t step_in_offset = -1;
  std::string search;
};

struct InitialLists {
  // The list of the step stack's top index: -1 has the first, 0 the second, deeper ones none.
  InitialList* AtLevel(int top) { return top == -1 ? &lists[0] : top == 0 ? &lists[1] : nullptr; }

  std::array<InitialList, 2> lists;
};

}  // namespace framework
