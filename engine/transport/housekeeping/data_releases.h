// Moves an installation from one release of its data to the next and back, through the management
// interface of the transport (API 1). Each row lists base sets as "description<tab>release<tab>
// directory" and acts on them:
//
//   row                    lists                                   a change
//   2 Report current data  what is in use                          as row 0
//   0 Change to new data   NewInstalledData                        puts all of it in use
//   1 Reset to old data    PreviousInstalledData                   puts all of it in use
//   3 Report unused data   of AllInstalledData what is not in use  puts the chosen set in use; with
//                                                                  `remove` deletes its files
//
// These are keys of the server configuration, as InstalledData is, which says what is in use. After
// a change everything is read again; the current data environment stays when that fails.
#pragma once

#include "engine/transport/management.h"

// Describes the rows in the current language.
[[nodiscard]] KXStatus GlueReportFields(COMApiInfo& info);

// The mark says whether the list had any sets, also when all of them are in use.
[[nodiscard]] KXStatus HKGReport(COMQuery& query);

// -4886 for data in a directory that also holds data in use, the program, its configuration or
// further directories: nothing is deleted. A change with an answer does nothing.
[[nodiscard]] KXStatus HKGAct(COMChange& change);
