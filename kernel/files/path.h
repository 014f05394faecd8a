// The only place that turns the paths of settings and messages ("C:\DATA\gbr.tpx") into paths of
// this system and back. Both separators are accepted; letter case is settled component by
// component.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "kernel/types.h"

// The path to hand to the system or to an outside library, in UTF-8. What does not exist keeps the
// spelling given. -1021 for an empty name, one with control bytes and the devices that this system
// lacks; -1027 for a drive letter that is not mapped.
[[nodiscard]] KXStatus KXHostPath(const char* document_path, std::string* host_path);

// Gives a drive letter a directory of this system, or takes it away (none). Types as KXDriveType
// gives them. C: is "/".
void KXMapDrive(char letter, const char* host_directory, int type);

namespace kernel {

struct Drive {
  std::string host_directory;  // without a closing separator, so "" for "/"
  int type = 0;
};
// The drive of a path that begins with a mapped letter and a colon.
std::optional<Drive> FindDrive(std::string_view path);
bool HasDriveLetter(std::string_view path);
// NUL, CON, COM1 and their like: no files, whatever the directory. Only NUL can be opened.
bool IsDeviceName(std::string_view name);

// A path of this system as settings and messages hold it: Windows-1252, or the bytes of the system
// when that set lacks a character; KXHostPath finds both again.
std::string DocumentPath(std::string_view host_path);
std::string CurrentDirectory();
// Joined with the separator that the directory already uses, "\" when it has none.
std::string JoinPath(std::string_view directory, std::string_view name);
bool IsAbsolutePath(std::string_view path);
inline bool IsSeparator(char c) { return c == '/' || c == '\\'; }

}  // namespace kernel
