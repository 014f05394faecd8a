// A kernel lock as an object.
#pragma once

#include "kernel/classlib/zobject.h"
#include "kernel/thread.h"

class ZLock : public ZObject {
 public:
  const char* TypeName() const override { return "Kernel lock"; }
  void Enter() { lock_.lock(); }
  void Leave() { lock_.unlock(); }
  void lock() { Enter(); }
  void unlock() { Leave(); }

 private:
  KXLock lock_;
};
