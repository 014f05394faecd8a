#include "kernel/text/plain_text.h"

#include <string_view>

#include "kernel/text/characters.h"

namespace kernel {

std::string PlainText(std::string content) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (content.starts_with(kByteOrderMark)) content.erase(0, kByteOrderMark.size());
  return IsUtf8(content) ? FromUtf8(content) : content;
}

}  // namespace kernel
