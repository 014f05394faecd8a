// What the client reads in the trace that the engine sends it (message_codes.h, 2856), to repeat it
// at the end.
#pragma once

#include <string_view>

namespace protocol {

// Begins a reply of its own, which goes on with why another address than the best may be meant.
inline constexpr std::string_view kDoubtText = "\nThe best match is doubtful: ";

}  // namespace protocol
