// What the suite's programs remember of one user: a single ini file, "Orvo Systems/settings.ini" in
// the user's configuration directory. Its sections are key paths: [zelfind\Settings],
// [zelfind\UserIni\KXDefault], and [Suite] for what all programs share.
#pragma once

#include <functional>
#include <string>

#include "kernel/ini/ini.h"

namespace gui {

inline constexpr char kSuiteSection[] = "Suite";

// The file's name as the system spells it.
std::string UserStorePath();

// A private copy in which names are taken exactly. A missing or unreadable file gives an empty one.
KXIni ReadUserStore();

// Changes the file as it is now and replaces it. A lock keeps other programs' saves out meanwhile,
// so theirs and ours both stay. After a failure errno holds the system's reason, if it gave one.
[[nodiscard]] KXStatus ChangeUserStore(const std::function<KXStatus(KXIni& store)>& change);

}  // namespace gui
