// Some events Qt handles otherwise than people expect, in every window: clicks on a blocked window,
// held keys, letters of menus, drags of text.
#pragma once

class QApplication;

namespace gui {

void FixEvents(QApplication& application);

}  // namespace gui
