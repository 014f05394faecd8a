// Which programs may have a file open at the same time. This system lets anybody open anything, so
// every open marks what it does and what it refuses by record locks far behind the end of the file,
// where nothing is ever stored. The locks belong to the open file: they hold between threads and
// programs alike and end with it. On a file system without such locks every open is let through.
#pragma once

#include <string>

#include "kernel/types.h"

namespace kernel {

inline constexpr unsigned kReads = 1;
inline constexpr unsigned kWrites = 2;
inline constexpr unsigned kKeepsReadersOut = 4;
inline constexpr unsigned kKeepsWritersOut = 8;
// Takes the file's place on the disk: only for the moment of a rename or a removal, which others
// that open the file wait for.
inline constexpr unsigned kReplaces = 16;

// open(2) with these marks. The handle, or -1 with errno set: EBUSY when another open stands
// against it.
int OpenShared(const std::string& host_path, int flags, unsigned marks, unsigned access = 0666);
// Closes the file and ends its marks at once, even while a program just being started still holds a
// copy of the handle.
void CloseShared(int file);

}  // namespace kernel
