// Monikers of what an instance shows, and the way back from one.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/framework/moniker/moniker.h"

struct UFInstance;

// These leave the text empty where there is no moniker. `room` is that of MonikerEncode.

// Of an entry of the current list, or for -1 of the search. With typedown's state bytes of the
// entry the list may be the engine's own.
[[nodiscard]] KXStatus MonikerForEntry(const UFInstance& instance, int32_t index,
                                       std::span<const uint8_t> typedown_state, size_t room,
                                       std::string* text);
// Of the entry stepped into last, to be stepped into again. A first list, or one that was refined,
// has that of its entries or, when these do not fit, of the step or of the search text.
[[nodiscard]] KXStatus MonikerForSearch(const UFInstance& instance, size_t room, std::string* text);

// Makes the instance show what the moniker stands for. It must have the moniker's data and engine.
[[nodiscard]] KXStatus MonikerApply(UFInstance& instance, std::string_view text);
