// The menu from which the display language of the next start is chosen. With fewer than two
// languages installed there is none.
#pragma once

#include <functional>

class QMenu;
class QMenuBar;

namespace gui {

// `refused` is called when a choice could not be taken.
void AppendLanguageMenu(QMenu* menu, const std::function<void()>& refused = {});

}  // namespace gui
