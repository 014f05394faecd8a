// The dialog "Select Layout". The engine takes each layout as it is highlighted, which is how the
// preview gets its example addresses; Cancel brings the first one back.
#pragma once

class CUnivInterface;
class QWidget;

namespace zelfind {

void RunLayoutDialog(QWidget* parent, CUnivInterface& bridge);

}  // namespace zelfind
