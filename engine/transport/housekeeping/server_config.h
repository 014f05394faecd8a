// Finds, reads and replaces the server configuration kxwserve.ini. What its keys mean is not known
// here.
//
// It is looked for in the program's directory, in the one above and in the one that the environment
// variable KXWSERVE names.
#pragma once

#include <string>

#include "kernel/files/file.h"
#include "kernel/ini/ini.h"

// -1010 when no place has the file.
[[nodiscard]] KXStatus HKSReadServerConfig(KXIni& configuration);

// Replaces the file as a whole or leaves it as it was. -1010 when no place has one: none is ever
// created.
[[nodiscard]] KXStatus HKSWriteServerConfig(const KXIni& configuration);

// The file's full name, for the lock of whoever changes it.
std::string HKSServerConfigName();

// Opens the file that a program in the given directory uses, for reading.
[[nodiscard]] KXStatus HKSOpenServerConfigFile(const char* program_directory,
                                               std::string* full_name, kernel::File* file);
