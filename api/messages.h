// The library's error codes as the code inside uses them, their texts, and its build marks.
#pragma once

#include "api/zelcore.h"
#include "kernel/types.h"

namespace api {

inline constexpr const char* kLibraryName = "zelcore";
inline constexpr const char* kLibraryVersion = "7.28";
inline constexpr const char* kLibraryRevision = ":48 :1.93.1.43-";

// A pool can neither lend nor grow. Callers of the library never see this code.
inline constexpr KXStatus kPoolFull = -4503;

}  // namespace api

// The text of one of the library's own codes; null for any other.
const char* UPIErrorTextHandler(KXStatus code, uint16_t language);

// Fills the kernel's table of build marks: one for each module that the library is made of.
void UPIInitBuildMarks(const char** table);
