// All settings of a layout in words, for its Layout Properties page.
#pragma once

#include <string>
#include <vector>

class KXLayout;

namespace zelsetup {

// Each line is the name of a setting, a tab and its value.
std::vector<std::string> BuildSummary(const KXLayout& layout);

}  // namespace zelsetup
