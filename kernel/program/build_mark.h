// The texts of a program's table of build marks (system_info.h). They are whole literals, so that
// tools find them in the program's file.
#pragma once

#define ZEL_MARK_TEXT(text) "\r\n:RESDEFMARK:" text "\r\n"
#define ZEL_MARK(name, version, revision) ZEL_MARK_TEXT(name " " version "(" revision "):Linux")
#define ZEL_LAST_MARK ZEL_MARK_TEXT("ProductVersion(Base):ResDefBuildInfo")
