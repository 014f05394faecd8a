// What a handler has reported of a connection's last request that failed. Its client only gets a
// code as the result, and may want to know more.
#pragma once

#include <vector>

#include "kernel/error_notes.h"

namespace transport {

// The connection's UserData<Failure>(), unless nothing was reported.
struct Failure {
  KXStatus status;
  std::vector<kernel::ReportedError> errors;
};

}  // namespace transport
