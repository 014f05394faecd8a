// The suite's icons: small line drawings in icons/, named by their file without ".svg". They are
// drawn when they are shown, in the palette's colour of that moment and at the screen's scale. In
// the mode QIcon::Selected they take the colour of selected text.
#pragma once

#include <QIcon>
#include <string_view>

#include "gui/framework/qt/colours.h"

namespace gui {

QIcon Icon(std::string_view name);
QIcon Icon(std::string_view name, Tone tone);
// With a second icon as a small mark at its lower right.
QIcon MarkedIcon(std::string_view name, std::string_view mark);
// The sign of a tone in its colour: a triangle for a warning.
QIcon ToneIcon(Tone tone);

// The flag for the code of a data set, or a globe.
QIcon FlagIcon(std::string_view data_set);
QIcon ProgramIcon();

}  // namespace gui
