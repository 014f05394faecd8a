#include "kernel/text/plain_text.h"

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

}  // namespace kernel
