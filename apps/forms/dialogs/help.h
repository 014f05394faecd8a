// Context help. The help map NAME.hcm beside the program is an ini text with a section for each
// form, which gives numbers to its controls and, under "Dialog", to itself. The page of number 12
// is the resource :/FILE/help/12.md, where FILE is the section's HelpFile or the program's name.
#pragma once

namespace forms {

void CloseHelp();
void DestroyHelp();

}  // namespace forms
