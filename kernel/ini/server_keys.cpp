#include "kernel/ini/server_keys.h"

#include <algorithm>

#include "kernel/files/path.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace kernel {

namespace {

// Takes the text before the first comma away, with that comma; false when there is none.
bool TakeField(std::string_view& line, std::string* field) {
  const size_t comma = line.find(',');
  if (comma == std::string_view::npos) return false;
  *field = FirstField(line);
  line.remove_prefix(comma + 1);
  return true;
}

}  // namespace

const SharedList* FindSharedList(std::string_view key) {
  static constexpr SharedList kLists[] = {{kHotKeyList, false},
                                          {"ServerAddress", false},
                                          {"AddressBookData", false},
                                          {kDataMappingsKey, true},
                                          {kInstalledDataKey, true},
                                          {kNewInstalledDataKey, false},
                                          {kPreviousInstalledDataKey, false},
                                          {kAllInstalledDataKey, false}};
  const auto list = std::ranges::find_if(
      kLists, [&](const SharedList& known) { return EqualNoCase(known.key, key); });
  return list != std::end(kLists) ? list : nullptr;
}

std::vector<std::string> DataMappingLines(KXIni& configuration) {
  std::vector<std::string> lines = IniLines(configuration, KXDefaultSection(), kDataMappingsKey);
  return lines.empty() ? IniLines(configuration, "Merrow Batch Session", kDataMappingsKey) : lines;
}

std::string_view FirstField(std::string_view line) { return Trim(line.substr(0, line.find(','))); }

std::optional<InstalledDataLine> InstalledDataLine::Parse(std::string_view line) {
  InstalledDataLine parsed;
  if (!TakeField(line, &parsed.code)) return std::nullopt;
  parsed.folder = DocumentPath(Trim(line));  // scripts and editors write it in UTF-8
  return parsed;
}

std::string InstalledDataLine::Text() const { return code + "," + folder; }

std::optional<DataMappingLine> DataMappingLine::Parse(std::string_view line) {
  DataMappingLine parsed;
  if (!TakeField(line, &parsed.id) || !TakeField(line, &parsed.name)) return std::nullopt;
  for (std::string_view set : Split(line, '+')) parsed.sets.emplace_back(set);
  return parsed;
}

std::string DataMappingLine::Text() const { return id + "," + name + "," + Join(sets, "+"); }

HotKeyLine HotKeyLine::Parse(std::string_view line) {
  const size_t open = std::min(line.find('['), line.size());
  std::string_view named = line.substr(std::min(open + 1, line.size()));
  named = named.substr(0, named.rfind(']'));
  const size_t comma = std::min(named.rfind(','), named.size());
  return {Trim(line.substr(0, open)), Trim(named.substr(0, comma)),
          Trim(named.substr(std::min(comma + 1, named.size())))};
}

}  // namespace kernel
