#include "gui/framework/paste/unknown_keys.h"

#include "gui/framework/paste/key_parser.h"
#include "gui/framework/paste/text_output.h"
#include "kernel/text/text.h"

namespace gui {
namespace {

class UnknownKeys : public PasteOutput {
 public:
  std::vector<std::string> names;

 private:
  void Key(std::string_view name, uint16_t) override {
    const bool is_command = kernel::EqualNoCase(name, "match") || kernel::EqualNoCase(name, "wait");
    if (!is_command && name.size() > 1 && KeyParser::OfAnyKeyboard().Parse(name) == 0) {
      names.emplace_back(name);
    }
  }
};

}  // namespace

std::vector<std::string> UnknownKeysIn(std::string_view keys) {
  UnknownKeys unknown;
  PasteLine(unknown, keys, 0);
  return std::move(unknown.names);
}

std::vector<std::string> UnknownNamesIn(std::string_view keys) {
  std::vector<std::string> names = UnknownKeysIn(keys);
  std::erase_if(names,
                [](const std::string& name) { return FillCharacterNamed(name).has_value(); });
  return names;
}

}  // namespace gui
