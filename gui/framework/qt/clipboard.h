// Gives the paste engine the desktop's clipboard, and a way to wait without starving it.
#pragma once

#include <functional>

namespace gui {

// The clipboard is served by its owner's event loop, so a program that has just filled it must not
// block while another one pastes. This does the work on a thread of its own and meanwhile turns the
// loop, without input from the user. What the work throws is thrown here.
void RunBlocking(const std::function<void()>& work);

void InstallPasteServices();

}  // namespace gui
