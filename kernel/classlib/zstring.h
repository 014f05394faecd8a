// A text that is never null.
#pragma once

#include <string>

#include "kernel/classlib/zobject.h"
#include "kernel/types.h"

class ZString : public ZObject {
 public:
  ZString() = default;
  explicit ZString(const char* text) { (void)Assign(text); }

  const char* TypeName() const override { return "String"; }
  // Null is an empty text. -1001 leaves the old one.
  [[nodiscard]] KXStatus Assign(const char* text);
  [[nodiscard]] KXStatus Append(const char* text);
  void Trim();
  void MakeUpper();

  const char* Text() const { return text_.c_str(); }
  uint32_t Length() const { return static_cast<uint32_t>(text_.size()); }
  int Compare(const char* text) const;
  int CompareNoCase(const char* text) const;

 private:
  std::string text_;
};
