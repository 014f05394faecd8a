// The raw elements of an address as an XML document in UTF-8:
//
//   <Elements>
//     <RawElement>
//       <Name>Street</Name> <Code>S11</Code> <Value>High Street</Value>
//       <Alias MatchNum="1">Main Street,Top Road</Alias>
//
// MatchNum says which of the other names was typed; 0 is the official one.
#pragma once

#include <span>
#include <string>

#include "engine/framework/framework.h"

namespace api {

[[nodiscard]] KXStatus RawElementXml(std::span<const UFRawElements::Element> elements,
                                     std::string* xml);

}  // namespace api
