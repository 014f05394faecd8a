#include "kernel/ini/ini_lines.h"

#include <algorithm>

#include "kernel/ini/server_keys.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace kernel {

bool IsIniHeader(std::string_view line) {
  line = Trim(line);
  return line.starts_with('[') && line.find(']') != std::string_view::npos;
}

// Up to the last bracket, so that a name may hold brackets too.
std::string_view NameInIniHeader(std::string_view header) {
  const size_t start = header.find('[') + 1;
  return header.substr(start, header.rfind(']') - start);
}

bool IsIniComment(std::string_view line) {
  line = Trim(line);
  return line.starts_with(';') || line.starts_with('#');
}

bool IsFurtherIniLine(std::string_view line) { return Trim(line).starts_with('+'); }

std::string_view KeyInIniLine(std::string_view line) {
  const size_t equals = line.find('=');
  if (equals == line.npos || IsFurtherIniLine(line) || IsIniComment(line)) return {};
  return Trim(line.substr(0, equals));
}

std::string_view ValueInIniLine(std::string_view line) {
  return IsFurtherIniLine(line) ? Trim(line).substr(1) : Trim(line.substr(line.find('=') + 1));
}

std::string_view IniSwitchedOffKey(std::string_view line) {
  if (!IsIniComment(line)) return {};
  line.remove_prefix(std::min(line.find_first_not_of(";# \t"), line.size()));
  if (IsFurtherIniLine(line)) return {};  // an entry of a list, "+Anytown = A"
  const size_t equals = line.find('=');
  if (equals == line.npos) return {};
  const std::string_view key = Trim(line.substr(0, equals));
  const bool is_word = std::ranges::all_of(key, [](char c) {
    return IsAlnum(c) || std::string_view("_+|&").find(c) != std::string_view::npos;
  });
  return is_word ? key : std::string_view();
}

bool IniLineEndsValue(std::string_view line) {
  if (IsFurtherIniLine(line) || Trim(line).empty()) return false;
  return !IsIniComment(line) || !IniSwitchedOffKey(line).empty();
}

std::string_view IniLineOwner::Of(std::string_view line) {
  if (IsFurtherIniLine(line)) return next_;
  if (!IniLineEndsValue(line)) return {};
  const std::string_view key = KeyInIniLine(line), switched_off = IniSwitchedOffKey(line);
  next_ = FindSharedList(switched_off) != nullptr ? switched_off : key;
  return key;
}

bool IsStrayIniLine(const IniLine& line) {
  if (Trim(line.text).empty() || IsIniComment(line.text) || IsIniHeader(line.text)) return false;
  return line.key.empty() || line.section.empty();
}

std::string_view TakeIniLine(std::string_view& text) {
  const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
  text.remove_prefix(line.size());
  text.remove_prefix(text.starts_with("\r\n") ? 2 : std::min<size_t>(text.size(), 1));
  return line;
}

IniTextLines::Iterator& IniTextLines::Iterator::operator++() {
  is_end_ = rest_.empty();
  line_.text = TakeIniLine(rest_);
  if (IsIniHeader(line_.text)) {
    line_.section = Trim(NameInIniHeader(line_.text));
    line_.key = {};
    owner_ = {};
  } else {
    line_.key = owner_.Of(line_.text);
  }
  return *this;
}

}  // namespace kernel
