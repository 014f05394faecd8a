// Errors for somebody who reads neither this process's log nor its history: the person in front of
// a client elsewhere.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "kernel/types.h"

namespace kernel {

struct ReportedError {
  KXStatus code;
  std::string detail;
};

// While one lives, it notes the first errors that its thread reports with a detail. An outer one
// notes them too.
class ErrorNotes {
 public:
  static constexpr size_t kMost = 20;

  ErrorNotes();
  ~ErrorNotes();
  ErrorNotes(const ErrorNotes&) = delete;
  ErrorNotes& operator=(const ErrorNotes&) = delete;

  std::vector<ReportedError> Take() { return std::move(noted_); }
  void Add(KXStatus code, const char* detail);  // for KXReportError

 private:
  ErrorNotes* const outer_;
  std::vector<ReportedError> noted_;
};

}  // namespace kernel
