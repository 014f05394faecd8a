// Finds, reads and replaces the server configuration kxwserve.ini. What its keys mean is not known
// here.
//
// It is looked for in the program's directory, in the one above and in the one that the environment
// variable KXWSERVE names.
#pragma once

#include "kernel/ini.h"

// -1010 when no place has the file.
KXStatus HKSReadServerConfig(KXIni& configuration);

// Replaces the file as a whole or leaves it as it was. -1010 when no place has one: none is ever
// created.
KXStatus HKSWriteServerConfig(const KXIni& configuration);
