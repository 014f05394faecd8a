// The server half of the search framework. It runs where the data files are and answers the
// messages of search_wire.h; in the management interface it is API 8. For each connection it keeps
// the selected mapping, which the engines' servers borrow (mapping_data.h).
#pragma once

#include <chrono>

#include "engine/transport/transport.h"

[[nodiscard]] KXStatus USGRegister(transport::EndPoint& end_point);

// Makes the module and the framework's texts known to the kernel, once.
void USGRegisterModule();

namespace framework {

// USGRegister with another time than a second between the progress messages of a scan.
[[nodiscard]] KXStatus RegisterServer(transport::EndPoint& end_point,
                                      std::chrono::milliseconds progress_interval);

}  // namespace framework
