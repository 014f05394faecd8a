// The texts of the codes of transport and sockets.
#pragma once

namespace transport {

// Hands the texts to the kernel, at the first call. English serves every language until somebody
// translates them.
void RegisterTexts();

}  // namespace transport
