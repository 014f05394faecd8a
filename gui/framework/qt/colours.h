// The few colours that the desktop's palette lacks. Each is worked out against the background it
// will stand on, so light and dark desktops need no cases of their own. Ask while painting: the
// palette can change at any time.
#pragma once

#include <QColor>

class QPalette;

namespace gui {

enum class Tone { kSuccess, kInformation, kWarning, kError };

// From 1 (none) to 21 (black on white), as the web accessibility guidelines count it.
double Contrast(const QColor& a, const QColor& b);
inline constexpr double kReadableContrast = 4.5;

// The shade of a tone that is readable on this background.
QColor ToneColour(Tone tone, const QColor& background);
// The background with a breath of the tone, for a banner.
QColor Tint(Tone tone, const QColor& background);
// Text that steps back, postcodes and prompts, and is readable all the same.
QColor QuietColour(const QColor& text, const QColor& background);
// `share` of the second colour, from 0 to 1, in the first.
QColor Mix(const QColor& first, const QColor& second, double share);

}  // namespace gui
