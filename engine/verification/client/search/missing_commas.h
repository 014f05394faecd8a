// Where an address that was typed without commas may lack one.
#pragma once

#include <string_view>
#include <vector>

#include "engine/verification/client/search/instance.h"

namespace search_client {

struct MissingCommas {
  std::vector<size_t> places;  // of the text, the likeliest first
  // The last of them, where only the last word stands behind the comma, or 0. It may be the town,
  // but hardly any other part of the address.
  size_t last_word = 0;
};

// As the answer shows that the text has led to.
MissingCommas FindMissingCommas(const SLCInstance& instance, std::string_view text);

}  // namespace search_client
