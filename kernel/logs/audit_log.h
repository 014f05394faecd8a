// The audit log: which program on which machine did what, line by line, in a file that the programs
// of all machines may share. Component lines come here by their route; nothing else writes to it.
#pragma once

#include <string_view>

#include "kernel/types.h"

struct KXIni;

namespace kernel {

inline constexpr uint32_t kToAudit = 8;  // a route of the component log, besides those of log.h

// Takes over AuditLog and AuditMode, as far as the settings hold them.
[[nodiscard]] KXStatus ConfigureAudit(KXIni& settings);
// Does nothing before KXAuditLogStart or without a file name.
void AuditLine(std::string_view line);

}  // namespace kernel
