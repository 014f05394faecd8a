// Small services for the texts that programs put on their forms.
#include <algorithm>

#include "apps/forms/forms.h"

std::string FRMEscapeAmpersands(std::string_view text) {
  std::string escaped;
  for (const char c : text) escaped.append(c == '&' ? 2 : 1, c);
  return escaped;
}

bool FRMWrapText(std::string& line, size_t limit, std::string& source, int width) {
  const std::string start = line;
  const std::string joint = line.empty() || line.back() == '-' || source.empty() ? "" : " ";
  const auto with = [&](size_t count) {
    return count == 0 ? start : start + joint + source.substr(0, count);
  };

  size_t taken = 0;
  while (taken < source.size() && source[taken] != '\n' && joint.size() + taken + 1 < limit &&
         FRMTextWidth(with(taken + 1)) <= width) {
    ++taken;
  }

  const auto is_gap = [&](size_t at) { return source[at] == ' ' || source[at] == '\n'; };
  if (taken < source.size() && !is_gap(taken)) {
    // A word is split only when it is alone on its line, and then never into nothing.
    const size_t last_break = std::string_view(source).substr(0, taken).find_last_of(" -");
    if (last_break != std::string::npos) {
      taken = source[last_break] == '-' ? last_break + 1 : last_break;
    } else {
      taken = start.empty() ? std::max<size_t>(taken, 1) : 0;
    }
  }

  line = with(taken);
  const bool is_used_up = taken == source.size();
  source.erase(0, !is_used_up && is_gap(taken) ? taken + 1 : taken);
  return !is_used_up;
}

std::string FRMAlignText(uint32_t style, size_t width, std::string_view text) {
  constexpr std::string_view kDots = "..";
  std::string shown(text.substr(0, width));
  const bool shows_cut = text.size() > width && (style & forms::kEllipsis) != 0;
  if (shows_cut && width > kDots.size()) shown.replace(width - kDots.size(), kDots.size(), kDots);

  const size_t spare = width - shown.size();
  const uint32_t alignment = style & forms::kAlignBits;
  if (alignment == forms::kAlignRight) shown.insert(0, spare, ' ');
  if (alignment == forms::kAlignCentre) shown.insert(0, spare / 2, ' ');
  shown.resize(width, ' ');
  return shown;
}
