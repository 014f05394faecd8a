// Gives the paste engine the desktop's clipboard, and a way to wait without starving it.
#pragma once

#include <QEventLoop>
#include <functional>

namespace gui {

// The clipboard is served by its owner's event loop, so a program that has just filled it must not
// block while another one pastes. This does the work on a thread of its own and meanwhile turns the
// loop, without input from the user. What the work throws is thrown here.
void RunBlocking(const std::function<void()>& work);

// Handles all events that the display has sent by now. Qt reads them in a thread of its own, which
// may be late.
void CatchUpWithDisplay(QEventLoop::ProcessEventsFlags which = QEventLoop::AllEvents);

void InstallPasteServices();

}  // namespace gui
