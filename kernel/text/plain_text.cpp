#include "kernel/text/plain_text.h"

#include <algorithm>

#include "kernel/text/characters.h"

namespace kernel {

std::string_view WithoutByteOrderMark(std::string_view content) {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  return content.substr(content.starts_with(kMark) ? kMark.size() : 0);
}

std::string PlainText(std::string_view content) {
  const std::string_view text = WithoutByteOrderMark(content);
  return IsUtf8(text) ? FromUtf8(text) : std::string(text);
}

std::string SettingsText(std::string content) {
  std::string_view rest = WithoutByteOrderMark(content);
  if (rest.size() == content.size()) return content;
  std::string text, converted;
  while (!rest.empty()) {
    const std::string_view line = rest.substr(0, std::min(rest.find('\n'), rest.size() - 1) + 1);
    text += FromUtf8Exactly(line, &converted) ? converted : line;
    rest.remove_prefix(line.size());
  }
  return text;
}

}  // namespace kernel
