// What a layout's data offer to choose from on the Format Options page.
#pragma once

#include <string>
#include <vector>

class KXLayout;

namespace zelsetup {

struct FormatChoice {
  std::string name, value;
};

// That of the form of address comes first. The layout's own is always among them.
std::vector<FormatChoice> ElementSeparators(const KXLayout& layout);

struct ConditionalFormats {
  std::string caption;
  std::vector<FormatChoice> choices;  // none for most data
};
ConditionalFormats ConditionalFormatsOf(const KXLayout& layout);

}  // namespace zelsetup
