// A window's place and size between runs, in the section "Settings" of the program's key in the
// user's store.
#pragma once

class QDialog;
class QRect;
class QScrollArea;
class QWidget;

namespace gui {

// Whether enough of the rectangle lies on one of the screens to take hold of it.
bool IsWithinReach(const QRect& rectangle);

void CentreOnScreen(QWidget& window);
// Makes a window smaller that is larger than the screen: that has become smaller, or its letters
// larger. The content of a dialog then scrolls.
void FitIntoScreen(QWidget& window);
// For a dialog that shows more than before, which may reach over the edge of the screen.
void FitGrownDialog(QDialog& dialog);
// Without a frame. It is as large as its content where there is room.
QScrollArea* NewScroller(QWidget* parent);
// False, with nothing changed, when no placement is stored or its screen is gone. Shows nothing.
bool RestorePlacement(QWidget& window);
bool SavePlacement(const QWidget& window);

}  // namespace gui
