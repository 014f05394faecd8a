// The labels of which the framework's windows are made.
#pragma once

#include <QLabel>

namespace gui {

// Shows its text as it is, whatever markup it may look like, and lets it be copied.
QLabel* PlainLabel(const QString& text);
// Text that steps back from what stands around it, in any palette.
QLabel* QuietLabel(const QString& text);
// An icon that is as high as so many lines, and sharp on every screen.
QWidget* Picture(const QIcon& icon, double lines);

}  // namespace gui
