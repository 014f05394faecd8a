// Several servers that hold the same configuration: which has the newest, and how one text is
// written to each. Every call makes its own connection, so a server may have restarted since the
// last.
#pragma once

#include <string>

#include "apps/zelsetup/model/hkc_remote.h"
#include "apps/zelsetup/model/section_keys.h"

namespace zelsetup {

// Seconds since 1970 at the last save to all servers.
inline constexpr char kMirrorTimeKey[] = "MirrorTime";
// "TRUE" while an editor is at work.
inline constexpr char kLockedKey[] = "Locked";

// A failure is reported to the error log.
[[nodiscard]] KXStatus ConnectTo(const std::string& address, SharedConnection& connection);

struct CfgServerQuery {
  // Of the server with the newest MirrorTime, or the first of several such; empty when none
  // answered.
  std::string best_address;
  SharedConnection best_connection;
  Lines reached;
  Lines errors;  // the histories of those that failed
  int threads_not_started = 0;
};
// Asks them all at once, and waits for the last.
CfgServerQuery QueryServers(const Lines& addresses);

// Gives the configuration a MirrorTime by which it wins over the one that it was made from.
[[nodiscard]] KXStatus StampMirrorTime(const KXIni& configuration);
// Replaces a server's configuration, but for the keys that describe its own machine. A server that
// cannot be read is not written.
[[nodiscard]] KXStatus MirrorTo(const std::string& address, const KXIni& configuration);
// Changes nothing but the lock in what the server has now.
[[nodiscard]] KXStatus WriteLockOn(const std::string& address, bool locked);
[[nodiscard]] KXStatus SetLockIn(const KXIni& configuration, bool locked);
bool IsLocked(const KXIni& configuration);

}  // namespace zelsetup
