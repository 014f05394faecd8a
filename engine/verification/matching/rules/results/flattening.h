// For callers who want addresses and no pick lists: a partial match gives way to every address
// below it, and a run of which no member was typed to each of its members. "High Street, Anytown"
// becomes the houses of that street. When there are more than the caller's maximum, no match is
// left at all.
#pragma once

#include "kernel/types.h"

struct SLGInstance;

[[nodiscard]] KXStatus SLGFlattenMatches(SLGInstance& instance);
