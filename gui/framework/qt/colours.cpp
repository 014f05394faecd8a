#include "gui/framework/qt/colours.h"

#include <algorithm>
#include <cmath>

namespace gui {
namespace {

constexpr double kShadeStep = 0.04;

double Luminance(const QColor& colour) {
  auto linear = [](double part) {
    return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) +
         0.0722 * linear(colour.blueF());
}

QColor PureTone(Tone tone) {
  switch (tone) {
    case Tone::kSuccess:
      return {0x1E, 0x9E, 0x4F};
    case Tone::kInformation:
      return {0x2B, 0x7B, 0xE4};
    case Tone::kWarning:
      return {0xF0, 0x9A, 0x00};
    case Tone::kError:
      break;
  }
  return {0xE5, 0x2F, 0x2F};
}

// Moves a colour towards another until it can be read on the background.
QColor MadeReadable(const QColor& colour, const QColor& towards, const QColor& background) {
  for (double share = 0; share < 1; share += kShadeStep) {
    const QColor shade = Mix(colour, towards, share);
    if (Contrast(shade, background) >= kReadableContrast) return shade;
  }
  return towards;
}

}  // namespace

double Contrast(const QColor& a, const QColor& b) {
  const double first = Luminance(a), second = Luminance(b);
  return (std::max(first, second) + 0.05) / (std::min(first, second) + 0.05);
}

QColor Mix(const QColor& first, const QColor& second, double share) {
  auto part = [share](int a, int b) { return static_cast<int>(std::lround(a + (b - a) * share)); };
  return {part(first.red(), second.red()), part(first.green(), second.green()),
          part(first.blue(), second.blue())};
}

QColor ToneColour(Tone tone, const QColor& background) {
  const bool is_light = Contrast(background, Qt::black) > Contrast(background, Qt::white);
  return MadeReadable(PureTone(tone), is_light ? Qt::black : Qt::white, background);
}

QColor Tint(Tone tone, const QColor& background) { return Mix(background, PureTone(tone), 0.16); }

QColor QuietColour(const QColor& text, const QColor& background) {
  return MadeReadable(Mix(text, background, 0.42), text, background);
}

}  // namespace gui
