/*
 * Gathers trace text in a fixed buffer, cut into pieces no larger than that buffer, and sends it
 * on when flushed.
 */
#include "engine/verification/matching/core/types/trace.h"

#include <cstdio>
#include <tuple>

#include "kernel/text/text.h"

namespace matching {

void Trace::Write(std::string_view text) const {
  if (copy_ != nullptr) copy_->append(text);

  char piece[sizeof buffer_.text];
  while (!text.empty()) {
    text.remove_prefix(kernel::CopyText(piece, text, sizeof piece) - piece);
    std::ignore = KXELG_TraceAppend(buffer_, piece);
    // An empty piece means that no text was taken, and the loop would not end.
    if (piece[0] == '\0') return;
  }
}

void Trace::Format(const char* format, va_list arguments) const {
  char text[sizeof buffer_.text];
  // Longer output is cut to the size of the buffer here, whereas text given straight to Write is
  // split.
  std::vsnprintf(text, sizeof text, format, arguments);
  Write(text);
}

void Trace::Print(const char* format, ...) const {
  va_list arguments;
  va_start(arguments, format);
  Format(format, arguments);
  va_end(arguments);
}

void Trace::Tell(const char* format, ...) const {
  // Tested first, so that nothing is formatted when no detail is wanted.
  if (!Detail()) return;
  va_list arguments;
  va_start(arguments, format);
  Format(format, arguments);
  va_end(arguments);
}

void Trace::Flush() const {
  if (buffer_.used == 0) return;
  std::ignore = KXELG_SendTrace(buffer_);
  buffer_.used = 0;
  buffer_.text[0] = '\0';
}

}  // namespace matching
