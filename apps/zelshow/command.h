// The command line of zelshow: [-Q] [MODE NAME | NAME MODE] [LAYOUT[,COUNTRY]] [SEARCH].
#pragma once

#include <span>
#include <string>

#include "platform/desktop/hook_exports.h"

namespace zelshow {

// An empty text is one that was not given.
struct Command {
  bool is_quiet = false;
  uint16_t mode = kPopupShow;
  std::string application = {};
  std::string layout = {};
  std::string search = {};
  bool operator==(const Command&) const = default;
};

// The arguments come without the program's name. They are UTF-8, the command's texts Windows-1252.
Command ReadCommand(std::span<const char* const> arguments);

}  // namespace zelshow
