// The little that the desktop must know of single-byte texts. It does without the kernel's tables
// because zelhook is loaded by programs that have no kernel.
#pragma once

#include <cstdint>
#include <string_view>

namespace desktop {

char32_t FromAnsi(uint8_t byte);  // Windows-1252
char32_t FromOem(uint8_t byte);   // code page 850

// Only the letters of ASCII have a case here.
bool EqualNoCase(std::string_view a, std::string_view b);

}  // namespace desktop
