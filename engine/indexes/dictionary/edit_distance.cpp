#include "engine/indexes/dictionary/edit_distance.h"

#include <algorithm>
#include <array>

#include "kernel/text/characters.h"

uint16_t BKSEditDistance(std::string_view a, std::string_view b) {
  constexpr size_t kLongest = 255;
  a = a.substr(0, kLongest);

  // row[i] is the distance between the first i characters of a and what has been read of b.
  std::array<size_t, kLongest + 1> row;
  row[0] = 0;
  for (size_t i = 0; i < a.size(); ++i) row[i + 1] = row[i] + (a[i] != '*');

  for (size_t j = 0; j < b.size(); ++j) {
    const char theirs = kernel::ToUpper(b[j]);
    size_t diagonal = row[0];
    row[0] += theirs != '*';
    for (size_t i = 0; i < a.size(); ++i) {
      const char ours = kernel::ToUpper(a[i]);
      const bool is_run = ours == '*' || theirs == '*';
      const bool agree = is_run || ours == theirs || (i == j && (ours == '?' || theirs == '?'));
      const size_t best = std::min(diagonal + !agree, std::min(row[i], row[i + 1]) + !is_run);
      diagonal = row[i + 1];
      row[i + 1] = best;
    }
  }
  return static_cast<uint16_t>(std::min<size_t>(row[a.size()], UINT16_MAX));
}
