// Reads a typedown index or a key-finder file from end to end with the engine's own accessors, to
// print and to verify it. The functions are false when something is damaged, or is not as searches
// expect it.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace lldbuild {

using LineSink = std::function<void(const std::string& line)>;

// A line for each key of section TIXI in ascending order; in an additional set then one for each
// key that the base set has too:
//
//   Anytown at 5* 9 | High Street 4 | Sample Bakery 11 | 7 12
//
// First come the positions of the key, with a star where that is an address itself; then streets,
// organisations and boxes with theirs, with a star when they lie above. A further record follows
// " & ".
bool ListTypedown(std::span<const uint8_t> area, const LineSink& print);

// For each sub-index its name, and a line for each key: "01632960012 55 (member 5)".
bool ListKeyFile(std::span<const uint8_t> file, const LineSink& print);

}  // namespace lldbuild
