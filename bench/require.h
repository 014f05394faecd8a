// Ends a benchmark whose set-up has failed: it would measure nothing but the failure.
#pragma once

#include <cstdio>
#include <cstdlib>

#include "kernel/error.h"

namespace bench {

inline void RequireSuccess(KXStatus status) {
  if (status == 0) return;
  std::fprintf(stderr, "The benchmark cannot run: %s (%d)\n", KXErrorText(status), status);
  std::exit(EXIT_FAILURE);
}

}  // namespace bench
