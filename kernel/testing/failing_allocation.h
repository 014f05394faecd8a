// Lets one chosen allocation of the calling thread fail. A test program that links the target
// failing_allocation has operator new replaced. Only tests include this.
#pragma once

#include <cstddef>

class FailingAllocation {
 public:
  // So many allocations succeed first; the next throws std::bad_alloc, and all later ones succeed.
  explicit FailingAllocation(size_t successes);
  ~FailingAllocation();
  FailingAllocation(const FailingAllocation&) = delete;
  FailingAllocation& operator=(const FailingAllocation&) = delete;

  bool HasFailed() const;
};
