// kwimport.log, in which the user reads what was carried over, what was approximated (warnings) and
// what was left behind (errors). Only such entries begin a line with "*": the viewer jumps to them.
// While no file is open nothing is written or counted, and a write that fails is passed over.
#pragma once

#include <string>
#include <string_view>

#include "kernel/files/file.h"

namespace migration {

inline const std::string kRule(70, '=');

enum class Entry { kWarning, kError };

class Log {
 public:
  // Creates or empties the file in the current folder; others may read it meanwhile.
  [[nodiscard]] KXStatus Open();
  bool IsOpen() const { return static_cast<bool>(file_); }
  // Known after an open that failed too.
  const std::string& FileName() const { return file_name_; }
  [[nodiscard]] KXStatus ReadBack(std::string* text) const;

  void Write(const std::string& text) const;
  // The technical lines of the option -X.
  void Extended(const std::string& text) const;
  // Further lines of the text bring their indentation of 15 blanks with them.
  void MIGLogMessage(Entry kind, const std::string& text);
  void Warning(const std::string& text) { MIGLogMessage(Entry::kWarning, text); }
  void Error(const std::string& text) { MIGLogMessage(Entry::kError, text); }

  int Errors() const { return errors_; }
  int Warnings() const { return warnings_; }

  bool is_extended = false;

 private:
  kernel::File file_;
  std::string file_name_;
  int errors_ = 0, warnings_ = 0;
};

}  // namespace migration
