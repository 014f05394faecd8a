// The dialog "Raw Address Elements": the parts of an address as the data hold them.
#pragma once

class CUnivInterface;
class QWidget;

namespace zelfind {

// Shows nothing without a selection, or when the entry has no elements.
void RunRawElements(QWidget* parent, CUnivInterface& bridge, int pick_list_index);

}  // namespace zelfind
