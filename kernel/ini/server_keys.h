// The lines by which [KXDefault] of kxwserve.ini says what is installed. The engine reads them; the
// editor, the migrator and the installation library also write them.
//
//   InstalledData=gbr,C:\Data\GBR                a base set and its folder
//   DataMappings=GBN,With names,GBR+GBRNAM       an id, a name, and the sets searched together
//
// Only the form stands here. Which line is meant by a code differs from program to program, and
// whoever changes one line writes the others back as they were, not as they were parsed.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/ini/ini.h"

namespace kernel {

inline constexpr char kServerConfigurationFile[] = "kxwserve.ini";

// What is in use, what waits to be put in use, what was in use before, and all that ever was.
inline constexpr char kInstalledDataKey[] = "InstalledData";
inline constexpr char kNewInstalledDataKey[] = "NewInstalledData";
inline constexpr char kPreviousInstalledDataKey[] = "PreviousInstalledData";
inline constexpr char kAllInstalledDataKey[] = "AllInstalledData";
inline constexpr char kDataMappingsKey[] = "DataMappings";
// The program's own hot key, and behind it those of layouts.
inline constexpr char kHotKeyList[] = "HotKey";

// Each line of these is an entry of its own, and several programs add to them.
struct SharedList {
  const char* key;
  bool has_ids;  // no two entries begin with the same field
};
// Null for any other key.
const SharedList* FindSharedList(std::string_view key);

// Fields are trimmed and of any length.
struct InstalledDataLine {
  // Nothing for a line without a comma.
  static std::optional<InstalledDataLine> Parse(std::string_view line);
  std::string Text() const;

  std::string code;  // also the name of the set's files; its letter case means nothing
  std::string folder;
};

struct DataMappingLine {
  // Nothing for a line with fewer than two commas.
  static std::optional<DataMappingLine> Parse(std::string_view line);
  std::string Text() const;

  std::string id;
  std::string name;
  std::vector<std::string> sets;  // the base set first
};

// "ALT+P [Orders,GBR]" brings up the layout of the section Orders; the program's own hot key stands
// alone. Views into the line.
struct HotKeyLine {
  static HotKeyLine Parse(std::string_view line);

  std::string_view key, section, mapping;
};

// The lines of DataMappings that count: those of the default section or, without any there, those
// that batch programs keep in a section of their own. Whoever changes them writes all that are left
// into the default section.
std::vector<std::string> DataMappingLines(KXIni& configuration);

// The code or id of a line of either kind, also of one that does not parse.
std::string_view FirstField(std::string_view line);

}  // namespace kernel
