// The fixed table of what each base set may be used for, alone and beside each additional set, and
// whether such a set is there. It stands on the kernel alone, as an installer asks it too.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace housekeeping {

// Uses of data, as bits.
inline constexpr uint16_t kBatchUse = 1;
inline constexpr uint16_t kInteractiveUse = 2;  // the dictionary search
inline constexpr uint16_t kVerificationUse = 4;
inline constexpr uint16_t kEighthUse = 8;  // no engine has this and the next but one
inline constexpr uint16_t kSixteenthUse = 16;
inline constexpr uint16_t kSagoraUse = 32;

struct BaseUses {
  uint16_t uses;
  uint16_t supplements;  // those that need a supplementary library
};

// Sets go by the beginning of their names. One that the table lacks has no use.
BaseUses UsesOfBase(std::string_view base);
uint16_t UsesBeside(std::string_view base, std::string_view additional);

// The use that a word of the setting VCMOverride names, or 0.
uint16_t UseOfWord(std::string_view word);

// Whether the additional set belongs to the base set and leaves it every engine that people type
// into, so that a data map may take it without being told to. GBRNAM does; GBRMOR, a list of the
// dead for batch searches, would end single line.
bool MayJoinUnasked(std::string_view base, std::string_view additional);

// Says in the error history when the folder of a base set lacks the file of a set that a data map
// names beside it. Nobody can search that map.
void ReportIfMissing(const std::string& set, const std::string& folder);

}  // namespace housekeeping
