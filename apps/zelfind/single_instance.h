// Keeps a second copy of the program off the same user's display. The lock ends with its process,
// however that ends, and programs that it starts do not inherit it.
#pragma once

#include <string>

namespace zelfind {

class SingleInstance {
 public:
  explicit SingleInstance(const std::string& name);
  ~SingleInstance();
  SingleInstance(const SingleInstance&) = delete;
  SingleInstance& operator=(const SingleInstance&) = delete;

  // False, too, when no lock could be made: a second copy is better than none.
  bool AnotherRuns() const { return another_runs_; }

 private:
  int descriptor_;
  bool another_runs_ = false;
};

}  // namespace zelfind
