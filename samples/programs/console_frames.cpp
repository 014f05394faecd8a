#include "samples/programs/console_frames.h"

#include <algorithm>

#include "kernel/text/characters.h"

namespace samples {
namespace {

std::string Rule(size_t columns) {
  std::string rule;
  while (columns-- > 0) rule += "─";
  return rule;
}

}  // namespace

std::string DrawFrames(std::span<const Frame> frames, size_t width) {
  size_t height = 0;
  for (const Frame& frame : frames) height = std::max(height, frame.lines.size());

  std::vector<std::string> rows(height + 2);
  for (const Frame& frame : frames) {
    size_t inside = std::max(width, frame.title.size());
    for (const std::string& line : frame.lines) inside = std::max(inside, line.size());

    rows.front() +=
        "  ╭ " + kernel::ToUtf8(frame.title) + " " + Rule(inside - frame.title.size()) + "╮";
    for (size_t i = 0; i < height; ++i) {
      rows[i + 1] += "  │ " + Padded(i < frame.lines.size() ? frame.lines[i] : "", inside) + " │";
    }
    rows.back() += "  ╰" + Rule(inside + 2) + "╯";
  }

  std::string drawn;
  for (const std::string& row : rows) drawn += row + "\n";
  return drawn;
}

std::string Padded(const std::string& text, size_t width) {
  return kernel::ToUtf8(text) + std::string(width - std::min(width, text.size()), ' ');
}

}  // namespace samples
