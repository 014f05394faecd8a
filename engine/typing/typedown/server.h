// The typedown server: it turns what the typedown index finds into the entries of pick lists, and
// finds house and box numbers below them. Its messages stand in typedown_wire.h.
#pragma once

#include <chrono>

#include "engine/transport/transport.h"

// Serves the messages 1200 to 1300.
[[nodiscard]] KXStatus TIGRegister(transport::EndPoint& end_point);

namespace typedown {

// The same with another time than two seconds between the progress messages of a long search.
[[nodiscard]] KXStatus RegisterServer(transport::EndPoint& end_point,
                                      std::chrono::milliseconds progress_interval);

}  // namespace typedown
