// The keyboard extension of xcb, whose header calls a field "explicit" and so is no C++ as it is.
#pragma once

#pragma GCC diagnostic push
#ifdef __clang__
#pragma clang diagnostic ignored "-Wkeyword-macro"
#endif
#define explicit explicit_components
#include <xcb/xkb.h>
#undef explicit
#pragma GCC diagnostic pop
