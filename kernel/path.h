// The only place that turns the paths of settings and messages ("C:\DATA\gbr.tpx") into paths of
// this system and back. Both separators are accepted; letter case is settled component by
// component.
#pragma once

#include <string>
#include <string_view>

#include "kernel/types.h"

// The path to hand to the system or to an outside library, in UTF-8. -1021 for names with control
// bytes, -1027 for a drive letter that is not mapped.
KXStatus KXHostPath(const char* document_path, std::string* host_path);

// Gives a drive letter a directory of this system. Types as KXDriveType gives them. C: is "/".
void KXMapDrive(char letter, const char* host_directory, int type);

namespace kernel {

// A path of this system as settings and messages hold it: Windows-1252.
std::string DocumentPath(std::string_view host_path);
// Joined with the separator that the directory already uses, "\" when it has none.
std::string JoinPath(std::string_view directory, std::string_view name);
bool IsAbsolutePath(std::string_view path);
inline bool IsSeparator(char c) { return c == '/' || c == '\\'; }

}  // namespace kernel
