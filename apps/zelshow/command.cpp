#include "apps/zelshow/command.h"

#include <cstdlib>

#include "kernel/text/characters.h"

namespace zelshow {
namespace {

bool BeginsWithDigit(const std::string& text) { return text[0] >= '0' && text[0] <= '9'; }

uint16_t ModeIn(const std::string& text) {
  return BeginsWithDigit(text) ? static_cast<uint16_t>(std::strtoull(text.c_str(), nullptr, 10))
                               : uint16_t{kPopupMinimise};
}

}  // namespace

Command ReadCommand(std::span<const char* const> arguments) {
  const auto take = [&] {
    if (arguments.empty()) return std::string();
    const char* first = arguments.front();
    arguments = arguments.subspan(1);
    return kernel::FromUtf8(first);
  };

  Command command;
  std::string first = take();
  command.is_quiet = first.starts_with("-Q") || first.starts_with("-q");
  if (command.is_quiet) first = take();

  if (BeginsWithDigit(first)) {
    command.mode = ModeIn(first);
    command.application = take();
  } else {
    command.application = first;
    if (!arguments.empty()) command.mode = ModeIn(take());
  }
  command.layout = take();
  command.search = take();
  return command;
}

}  // namespace zelshow
