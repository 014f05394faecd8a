// Base of the class library that the interface and the desktop programs share.
#pragma once

class ZObject {
 public:
  virtual ~ZObject() = default;
  virtual const char* TypeName() const = 0;  // a fixed display text
  virtual void Dump() {}
};
