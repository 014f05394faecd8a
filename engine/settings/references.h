// Settings that name each other must come to an end somewhere, or their readers never would.
#pragma once

#include <cstddef>
#include <vector>

namespace settings {

// By entry, the entries that it names. An entry that is on a circle, or leads to one, comes back;
// without any, the number of entries.
size_t FindCircle(const std::vector<std::vector<size_t>>& references);

}  // namespace settings
