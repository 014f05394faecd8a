// Turns the matches of a search into the message for the client.
#pragma once

#include "kernel/bytes.h"
#include "kernel/types.h"

struct SLGInstance;

// Appends the whole result block.
[[nodiscard]] KXStatus SLGEncodeReply(SLGInstance& instance, ByteWriter& reply);
