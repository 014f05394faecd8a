// The module's texts and its build mark.
#pragma once

#include <cstdint>

namespace format {

// Makes them known to the kernel. Creating an instance does it; only the first call counts.
void RegisterModule();

// Texts that become part of an address, in the current language.
enum class Word : uint16_t { kEnd };  // of a range whose last member is not known
const char* WordText(Word word);

}  // namespace format
