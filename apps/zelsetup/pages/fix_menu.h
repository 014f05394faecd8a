// The menu from which an element is fixed to a line. The usual elements of the address stand in the
// menu itself and the others in "Additional Elements"; one that has parts, repeats or a submitted
// form gets a submenu.
#pragma once

#include <functional>

#include "apps/zelsetup/model/addr_line.h"

class QMenu;

namespace zelsetup {

// Replaces what the menu holds.
void BuildFixMenu(QMenu& menu, KXAddrElemPList catalogue, bool advanced_mode,
                  const std::function<void(const KXAddrElem& chosen)>& fix);

}  // namespace zelsetup
