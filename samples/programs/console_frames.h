// Frames around lines of text, for the console. Takes the engine's single-byte texts, in which a
// byte is a column, and gives UTF-8.
#pragma once

#include <span>
#include <string>
#include <vector>

namespace samples {

struct Frame {
  std::string title;
  std::vector<std::string> lines;
};

// Side by side and equally high, each `width` columns wide inside or as wide as its texts need.
std::string DrawFrames(std::span<const Frame> frames, size_t width);

// The text with blanks behind it, up to the width.
std::string Padded(const std::string& text, size_t width);

}  // namespace samples
