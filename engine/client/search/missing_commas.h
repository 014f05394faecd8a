// Where an address that was typed without commas may lack one.
#pragma once

#include <string_view>
#include <vector>

#include "engine/client/search/instance.h"

namespace search_client {

struct MissingCommas {
  std::vector<size_t> places;  // of the text, the likeliest first
  // The last of them, where only the last word stands behind the comma, or 0. It may be the town,
  // but hardly any other part of the address.
  size_t last_word = 0;
};

// As the answer shows that the text has led to. `leaves_house` says whether that has left over what
// may be the number of the house.
MissingCommas FindMissingCommas(const SLCInstance& instance, std::string_view text,
                                bool leaves_house);

}  // namespace search_client
