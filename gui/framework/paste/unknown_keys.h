// Pasting passes over a key that it does not know, and goes on with the next one in the wrong
// field. So misspelt names are looked for while somebody is there to correct them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace gui {

// The names in braces for which no key is pressed: "Tabb" of "Dear {Tabb}".
std::vector<std::string> UnknownKeysIn(std::string_view keys);

// The same where the text may also go to the clipboard or a file, which take "{FormFeed}".
std::vector<std::string> UnknownNamesIn(std::string_view keys);

}  // namespace gui
