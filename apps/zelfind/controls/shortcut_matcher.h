// Turns the letters typed while Ctrl and Shift are held into the code of a data set.
#pragma once

#include <string>
#include <vector>

class QKeyEvent;

class CShortcutMatcher {
 public:
  static constexpr char kAmbiguous[] = "XXXAmbiguous";

  // Lines of CUnivState::data_sets.
  void SetCandidates(const std::vector<std::string>& data_sets);
  void Reset() { typed_.clear(); }
  // For every press and release. The code, kAmbiguous, or empty for a key that is none of its
  // business.
  std::string Feed(const QKeyEvent& key);

 private:
  std::vector<std::string> candidates_;
  std::string typed_;
};
