// Keeps the log short where work is done again and again, and finds the same faults each time.
#pragma once

#include <string>
#include <string_view>
#include <unordered_set>

namespace kernel {

// While one lives, its thread logs no message that came during the last one with the same `known`.
// A thread has one at a time.
class LogOnlyNews {
 public:
  using Messages = std::unordered_set<std::string>;

  explicit LogOnlyNews(Messages& known);
  ~LogOnlyNews();
  LogOnlyNews(const LogOnlyNews&) = delete;
  LogOnlyNews& operator=(const LogOnlyNews&) = delete;

  bool IsNews(std::string_view message);

 private:
  Messages& known_;
  Messages now_;
};

}  // namespace kernel
