// Several servers that hold the same configuration: which has the newest, and how one text is
// written to each. Every call makes its own connection, so a server may have restarted since the
// last.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "apps/zelsetup/model/hkc_remote.h"
#include "apps/zelsetup/model/layout_keys.h"
#include "apps/zelsetup/model/section_keys.h"
#include "engine/transport/transport.h"

namespace zelsetup {

// The servers of this process.
inline constexpr char kLocalAddress[] = "KXLOCAL:";

// Seconds since 1970 at the last save to all servers.
inline constexpr char kMirrorTimeKey[] = "MirrorTime";
// "TRUE" while an editor is at work.
inline constexpr char kLockedKey[] = "Locked";

// A server that has hung still accepts connections, and the time-out of a transaction leaves it two
// minutes. Handing over a configuration is no long work, nor is taking leave.
transport::Watch WatchServer();

// A failure is reported to the error log.
[[nodiscard]] KXStatus ConnectTo(const std::string& address, SharedConnection& connection);

// A file that others write too. What is common to all of them is the shared configuration; what a
// file says otherwise, it keeps until somebody edits just that.
struct SharedFile {
  std::string address;
  // The keys that a save leaves as they are: with servers those that describe each machine,
  // otherwise the lock alone.
  bool keeps_own_keys = false;
  // What the file was when it was last read or written; nothing when it never was.
  std::optional<KXIni> seen = {};
  // As much of the shared configuration as has reached the file, but with the names that layouts
  // have there now, and the renames that the file has missed. Of a server that has not answered
  // yet, it is what the others said when it was first asked.
  KXIni reached = {};
  std::vector<LayoutRename> missed_renames = {};
};
// For a file that is about to be written.
[[nodiscard]] KXStatus AddRenames(const std::vector<LayoutRename>& renames, SharedFile& file);

struct CfgServerQuery {
  // Of the server with the newest MirrorTime, or the first of several such; empty when none
  // answered.
  std::string best_address;
  SharedConnection best_connection;
  std::vector<SharedFile> files;  // one for each address
  std::vector<KXIni> texts;       // of each; one without text for a server that did not answer
  Lines errors;                   // the histories of those that failed
  int threads_not_started = 0;
};
// Asks them all at once, and waits for the last.
CfgServerQuery QueryServers(const Lines& addresses);

// Gives the configuration a MirrorTime by which it wins over the one that it was made from.
[[nodiscard]] KXStatus StampMirrorTime(const KXIni& configuration);

// Whether a key describes the machine. Each server keeps what it says of that.
bool IsOfEachServer(std::string_view key);
// Makes a text say of the machine, and of the lock, what the file says.
[[nodiscard]] KXStatus KeepOwnKeys(const SharedFile& file, const KXIni& current, const KXIni& text);
// Brings into the shared configuration what others have written into a file since it was seen, or
// if it never was, what only this file has. Says whether there was anything.
[[nodiscard]] KXStatus TakeInChanges(SharedFile& file, const KXIni& text, KXIni& shared,
                                     bool& found);
// The same for what the file says now.
[[nodiscard]] KXStatus ReadSharedFile(SharedFile& file, KXIni& shared, bool& found);

// Makes the changes by which the shared configuration has become `shared` in what the file says
// now. A server that cannot be read is not written. What it refuses stays there as it is until the
// next save tries it again, and the reasons are added to `refused`.
[[nodiscard]] KXStatus WriteSharedFile(SharedFile& file, const KXIni& shared, Lines& refused);
// Changes nothing but the lock in what the server has now.
[[nodiscard]] KXStatus WriteLockOn(const std::string& address, bool locked);
bool IsLocked(const KXIni& configuration);

}  // namespace zelsetup
