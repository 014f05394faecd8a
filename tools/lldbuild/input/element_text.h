// Texts of address lines as the data files hold them; address_line.h describes how they are
// written. What cannot be read leaves as InputError.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/element_data.h"

namespace lldbuild {

void ReadElementText(std::string_view written, std::string* text);

// By number: whatever order a line has its elements in, equal addresses are the same.
void SortElements(LL2Data& elements);

// Whether the text holds a run, such as "Flat^{1..8}".
bool IsRun(std::string_view written);
// Adds the run to a range, whose other runs must have as many members.
void ReadRun(const DDFElementCode& code, std::string_view written, LL2Range& range);

// Bytes of an address code that is only a number.
inline constexpr int kNumericCodeSize = 8;

// Ancillary bytes from the codes of an address or of the members of a range, separated by commas.
std::vector<uint8_t> ReadAddressCodes(std::string_view written, datafiles::CodeScheme scheme,
                                      uint32_t members);

}  // namespace lldbuild
