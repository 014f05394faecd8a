// The dialog "Searching options", with a page for each engine that has one and may be used.
#pragma once

class CStatusManager;
class QWidget;

namespace gui {
class Help;
}

namespace zelfind {

// Without `help` there is no Help button. Without a page there is no dialog.
void RunSearchOptions(QWidget* parent, CStatusManager& manager, gui::Help* help);

}  // namespace zelfind
