// Columns without use, such as those for customers and remarks, tell something about the address
// beside them.
#pragma once

#include <string_view>

namespace lldbuild {

class CountryWords;
struct ListedAddress;

// What tells that the address may be another one.
void ReadRemark(std::string_view cell, const CountryWords& words, ListedAddress& address);
// Whose house it may be: customers have such a column before their address.
void ReadOwner(std::string_view cell, const CountryWords& words, ListedAddress& address);

}  // namespace lldbuild
