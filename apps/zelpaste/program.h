// The program from its command line to its end.
//
//   zelpaste [-FILE:kxwserve.ini] [the kernel's options]
#pragma once

#include "kernel/types.h"

// Starts and stops the kernel and the forms library. A failure has been told when it returns.
[[nodiscard]] KXStatus LSTMain(int argc, char** argv);
