// What a moniker keeps of an entry besides its positions, and how an entry that was fetched anew
// gets it back.
#pragma once

#include <string>
#include <string_view>

#include "engine/framework/moniker/moniker.h"
#include "engine/framework/picklist/pick_list.h"

// With `with_parents` a range that has premises below it also names the entry stepped from, below
// which the server finds them again.
UFMonikerAddress MonikerAddressFromMatch(const UFMatch& match, bool with_parents, bool flattened);
// The entry must have an address.
void MonikerAddressIntoMatch(const UFMonikerAddress& address, UFMatch& match);

namespace framework {

// The text in at most so many characters: its longest terms are cut, or emptied.
std::string ShortenedSearchText(std::string_view text, size_t most);

}  // namespace framework
