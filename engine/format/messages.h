// The module's texts and its build mark.
#pragma once

#include <cstdint>
#include <string_view>

#include "kernel/types.h"

namespace format {

// Makes them known to the kernel. Creating an instance does it; only the first call counts.
void RegisterModule();

// Reports -3801 with the key or token at fault.
[[nodiscard]] KXStatus RefuseLayout(std::string_view detail);

// Texts that become part of an address, in the current language.
enum class Word : uint16_t { kEnd };  // of a range whose last member is not known
const char* WordText(Word word);

}  // namespace format
