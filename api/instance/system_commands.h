// The commands that a search text may carry behind the setting SystemPrefix. They let a support
// desk look into the library through any program that can search.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "api/pool/resource_manager.h"

namespace api {

// The word behind the prefix and its colon; none when the text is no command.
std::optional<std::string_view> CommandWord(std::string_view text, std::string_view prefix,
                                            char delimiter);

// The lines of the answer.
[[nodiscard]] KXStatus RunSystemCommand(std::string_view word, CResourceManager& manager,
                                        const CServerRefList& servers,
                                        std::vector<std::string>* lines);

[[nodiscard]] KXStatus SystemInfoLines(std::vector<std::string>* lines);

}  // namespace api
