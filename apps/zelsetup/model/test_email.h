// The test of the mail settings. The editor only hands the message over; sending it is the work of
// the program that hosts the server.
#pragma once

#include <string>
#include <string_view>

#include "apps/zelsetup/model/options.h"
#include "engine/transport/connection.h"

namespace zelsetup {

// The subject, a tab and an XML document. The time stamp is that of KXTimeStampText.
[[nodiscard]] KXStatus ComposeTestEmail(const GeneralOptions& options, std::string_view time_stamp,
                                        std::string* message);

[[nodiscard]] KXStatus SendTestEmail(const GeneralOptions& options, COMConnection* connection);

}  // namespace zelsetup
