/*
 * Brings the bytes of a whole file to one encoding. The order of steps is fixed: UTF-16 becomes
 * UTF-8 first, so that its mark turns into the UTF-8 one, which is then passed over. PlainText
 * goes by whether the bytes are UTF-8, SettingsText by the mark alone.
 */
#include "kernel/text/plain_text.h"

#include <algorithm>
#include <utility>

#include "kernel/text/characters.h"

namespace kernel {

std::string FromUtf16(std::string content) {
  const bool is_low_first = content.starts_with("\xFF\xFE");
  const bool has_mark = is_low_first || content.starts_with("\xFE\xFF");
  // Each blank and line end has a zero byte there, and no other text has any.
  if (!has_mark || content.find('\0') == content.npos) return content;

  std::string utf8;
  char32_t first_half = 0;
  for (size_t i = 0; i + 1 < content.size(); i += 2) {
    const auto byte = [&](bool is_second) { return char32_t{uint8_t(content[i + is_second])}; };
    const char32_t unit = byte(is_low_first) << 8 | byte(!is_low_first);
    const bool is_half = unit >= 0xD800 && unit < 0xE000;
    if (is_half && unit < 0xDC00) {
      first_half = unit;
    } else {
      // The first half wrote nothing itself: D83D, then DE00 give 0x10000 + (0x3D << 10 | 0x200),
      // which is 0x1F600.
      AppendUtf8(is_half ? 0x10000 + ((first_half & 0x3FF) << 10 | (unit & 0x3FF)) : unit, &utf8);
    }
  }
  return utf8;
}

std::string_view WithoutByteOrderMark(std::string_view content) {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  return content.substr(content.starts_with(kMark) ? kMark.size() : 0);
}

std::string PlainText(std::string content) {
  content = FromUtf16(std::move(content));
  const std::string_view text = WithoutByteOrderMark(content);
  return IsUtf8(text) ? FromUtf8(text) : std::string(text);
}

std::string SettingsText(std::string content) {
  content = FromUtf16(std::move(content));
  std::string_view rest = WithoutByteOrderMark(content);
  if (rest.size() == content.size()) return content;
  std::string text, converted;
  while (!rest.empty()) {
    // Without a line end, find gives npos and the minimum makes the line all that is left;
    // otherwise it keeps its '\n'.
    const std::string_view line = rest.substr(0, std::min(rest.find('\n'), rest.size() - 1) + 1);
    text += FromUtf8Exactly(line, &converted) ? converted : line;
    rest.remove_prefix(line.size());
  }
  return text;
}

}  // namespace kernel
