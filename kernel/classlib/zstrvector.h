// Texts in order or as added, unique or not, with or without regard to case.
#pragma once

#include <string>
#include <vector>

#include "kernel/classlib/zcontainer.h"

class ZStrVector : public ZObject {
 public:
  // Flags: kZSorted and kZUnique.
  explicit ZStrVector(uint32_t flags = 0, bool no_case = false)
      : flags_(flags), no_case_(no_case) {}

  const char* TypeName() const override { return "String vector"; }
  uint32_t Count() const { return static_cast<uint32_t>(texts_.size()); }
  // 0; 1 when a unique vector has the text already; -1001.
  [[nodiscard]] KXStatus Add(const char* text);
  const char* Get(uint32_t position) const;  // null beyond the end
  bool Find(const char* text, uint32_t* position = nullptr) const;
  void Delete(uint32_t position);
  void Clear() { texts_.clear(); }
  auto begin() const { return texts_.begin(); }
  auto end() const { return texts_.end(); }

 private:
  int Compare(const std::string& a, const char* b) const;

  uint32_t flags_;
  bool no_case_;
  std::vector<std::string> texts_;
};
