// Where an address that was typed without commas may lack one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/verification/client/search/instance.h"

namespace search_client {

struct MissingCommas {
  std::vector<std::string> texts;  // with them, the likeliest first
  // Whether the last text parts only the last word. It may be the town, but hardly any other part
  // of the address.
  bool has_last_word = false;
};

// As the answer shows that the text has led to.
MissingCommas FindMissingCommas(const SLCInstance& instance, std::string_view text);

}  // namespace search_client
