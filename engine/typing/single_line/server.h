// The server half of the single-line engine: it has the dictionary say where the terms of a line
// meet, looks there for what the dictionary does not hold, such as house numbers, and scores what
// it finds. The messages stand in dictionary_wire.h.
#pragma once

#include <chrono>

#include "engine/transport/transport.h"

[[nodiscard]] KXStatus BKGRegister(transport::EndPoint& end_point);

namespace single_line {

// The same with another unit than the second for time limits and the pauses between progress
// messages.
[[nodiscard]] KXStatus RegisterServer(transport::EndPoint& end_point,
                                      std::chrono::milliseconds second);

}  // namespace single_line
