#include "apps/zelpaste/logic/line_settings.h"

#include <map>
#include <set>

#include "apps/zelpaste/logic/item_analysis.h"
#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/file.h"
#include "kernel/ini/merging.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/plain_text.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr char kFirstKey[] = "ItemFirst";
constexpr char kUpKey[] = "ItemUp";
constexpr char kDownKey[] = "ItemDown";
constexpr char kIndexingKey[] = "ItemIndex";
constexpr char kContentsKey[] = "ContentsIndex";
constexpr char kStoredLineKey[] = "AddressLine";
constexpr char kEntriesKey[] = "ListboxText";
constexpr char kContentsCountKey[] = "LayoutSections";

std::string LinePrefix(const LSTCountry& country, uint32_t line) {
  return kernel::Format("%s%02u", country.id.c_str(), line);
}

std::string ContentsSection(uint32_t number) { return "ListboxLayout" + std::to_string(number); }

// The line of the country that a key belongs to. "GB003ItemUp" is one of GB0, not of GB.
std::optional<uint32_t> LineOfKey(const LSTCountry& country, std::string_view key) {
  const size_t digits = country.id.size();
  const size_t end = kernel::SkipWhile(key, digits, kernel::IsDigit);
  if (end == digits) return std::nullopt;
  const auto line = static_cast<uint32_t>(kernel::ToLong(key.substr(digits, end - digits)));
  if (!kernel::EqualNoCase(key.substr(0, end), LinePrefix(country, line))) return std::nullopt;
  return line;
}

// Where each of the lines stands now that still pastes into a list box. An editor may have moved it
// since its text was stored.
std::map<uint32_t, uint32_t> PlacesNow(const LSTState& state, const std::set<uint32_t>& lines) {
  KXIni server = CountryKeys(state);
  const auto is_converted = [&](uint32_t line) {
    return KXIniGetBool(server, state.layout.c_str(), PasteConvertKey(line).c_str(), false);
  };
  const auto stored = [&](uint32_t line) {
    KXIni own = WithPrefix(state.own, LinePrefix(state.country, line));
    return kernel::IniValue(own, state.layout.c_str(), kStoredLineKey);
  };

  std::map<uint32_t, uint32_t> places;
  std::set<uint32_t> free;
  for (const LSTPasteLine& line : state.ghListPastelines) {
    if (is_converted(line.number)) free.insert(line.number);
  }
  const auto take = [&](auto fits) {
    for (const uint32_t line : lines) {
      if (places.contains(line)) continue;
      const auto place =
          std::ranges::find_if(free, [&](uint32_t candidate) { return fits(line, candidate); });
      if (place == free.end()) continue;
      places[line] = *place;
      free.erase(place);
    }
  };
  const auto has_text = [&](uint32_t line, uint32_t place) {
    return stored(line) == CurrentAddressLine(state, place);
  };
  take([&](uint32_t line, uint32_t place) { return line == place && has_text(line, place); });
  take([&](uint32_t line, uint32_t place) { return has_text(line, place); });
  take([&](uint32_t line, uint32_t place) { return line == place; });
  return places;
}

// If not, another copy may be about to save mappings of the line, so its keys stay in the file.
bool WasDeletedHere(const LSTState& state, uint32_t line) {
  const UnsavedKey deletion = {state.layout, state.country.id, line, {}};
  return std::ranges::any_of(state.unsaved, [&](const UnsavedKey& change) {
    return change.IsOfSameLine(deletion) && change.lines.empty();
  });
}

int32_t HighestContents(const LSTState& state) {
  KXIni own = WithPrefix(state.own, "");
  return KXIniGetLong(own, KXKernelSection(), kContentsCountKey, 0);
}

// A file that is there but cannot be read is an error, since the next save would replace it.
KXStatus OpenOwnFile(const std::string& path, KXIni& file) {
  const KXStatus status = KXIniOpen(file, path.c_str());
  if (status != kFileNotFound) return status;
  KXLogWrite(("Default INI file not found: " + path + "\n\n").c_str());
  return KXIniOpen(file, nullptr);
}

// For each line that is remembered, with the number of its contents.
template <typename Work>
void ForEachContentsKey(KXIni& own, const Work& work) {
  for (const std::string& layout : kernel::IniSections(own)) {
    for (const std::string& key : kernel::IniKeys(own, layout.c_str())) {
      if (!key.ends_with(kContentsKey)) continue;
      work(layout, key, static_cast<uint32_t>(KXIniGetLong(own, layout.c_str(), key.c_str(), 0)));
    }
  }
}

KXStatus RenumberContents(LSTState& state, uint32_t number, uint32_t new_number) {
  RETURN_IF_ERROR(LSTWriteListboxLayout(state, LSTReadListboxLayout(state, number), new_number));
  if (state.contentsIndex == number) state.contentsIndex = new_number;

  KXIni own = WithPrefix(state.own, "");
  KXStatus status = 0;
  ForEachContentsKey(own, [&](const std::string& layout, const std::string& key, uint32_t its) {
    if (its != number || status != 0) return;
    status = KXIniSetLong(own, layout.c_str(), key.c_str(), new_number);
  });
  return status;
}

// Contents that another copy has stored since keep their number. Those that this one has made under
// the same number move behind them.
KXStatus TakeNewContents(LSTState& state, const KXIni& text) {
  LSTState file, before;
  file.own = text;
  before.own = state.ownAsRead;
  for (uint32_t number = ContentsCount(before) + 1; number <= ContentsCount(file); ++number) {
    const std::vector<std::string> theirs = LSTReadListboxLayout(file, number);
    const std::vector<std::string> ours = LSTReadListboxLayout(state, number);
    if (!theirs.empty() && !ours.empty() && theirs != ours) {
      const uint32_t last = std::max(ContentsCount(state), ContentsCount(file));
      RETURN_IF_ERROR(RenumberContents(state, number, last + 1));
    }
    RETURN_IF_ERROR(LSTWriteListboxLayout(state, theirs, number));
    RETURN_IF_ERROR(LSTWriteListboxLayout(before, theirs, number));
  }
  return 0;
}

}  // namespace

KXStatus ReadOwnFile(LSTState& state) {
  KXIni file;
  RETURN_IF_ERROR(OpenOwnFile(state.ownPath, file));
  if (state.own.text) RETURN_IF_ERROR(TakeNewContents(state, file));
  KXIni merged = kernel::IniCopy(file);
  RETURN_IF_ERROR(kernel::ApplyIniEdits(state.ownAsRead, state.own, merged));
  state.own = merged;
  state.ownAsRead = file;
  return 0;
}

KXStatus SaveOwnFile(LSTState& state) {
  const kernel::ChangeLock lock(state.ownPath);
  RETURN_IF_ERROR(lock.Status());
  KXIni file;
  RETURN_IF_ERROR(OpenOwnFile(state.ownPath, file));
  RETURN_IF_ERROR(TakeNewContents(state, file));
  RETURN_IF_ERROR(kernel::ApplyIniEdits(state.ownAsRead, state.own, file));
  RETURN_IF_ERROR(KXIniSave(file, state.ownPath.c_str()));
  // Without the others' lines: LSTPruneLineKeys would forget them, since `server` is older.
  state.ownAsRead = kernel::IniCopy(state.own);
  return 0;
}

KXStatus ReadNewContents(LSTState& state) {
  KXIni file;
  RETURN_IF_ERROR(OpenOwnFile(state.ownPath, file));
  return TakeNewContents(state, file);
}

uint32_t ContentsCount(const LSTState& state) {
  return std::clamp<int32_t>(HighestContents(state), 0, kMostContents);
}

void RememberContents(LSTState& state) {
  state.storedContents.clear();
  for (uint32_t number = 1; number <= ContentsCount(state); ++number) {
    state.storedContents.push_back(LSTReadListboxLayout(state, number));
  }
}

KXStatus RestoreContents(LSTState& state) {
  for (uint32_t number = 1; number <= state.storedContents.size(); ++number) {
    const std::vector<std::string>& entries = state.storedContents[number - 1];
    if (entries == LSTReadListboxLayout(state, number)) continue;
    RETURN_IF_ERROR(LSTWriteListboxLayout(state, entries, number));
  }
  return 0;
}

std::vector<StoredLine> LinesWithEditedContents(const LSTState& state) {
  std::vector<uint32_t> edited;
  for (uint32_t number = 1; number <= state.storedContents.size(); ++number) {
    const std::vector<std::string>& before = state.storedContents[number - 1];
    if (before != LSTReadListboxLayout(state, number)) edited.push_back(number);
  }

  KXIni own = WithPrefix(state.own, "");
  std::vector<StoredLine> lines;
  ForEachContentsKey(own, [&](const std::string& layout, const std::string& key, uint32_t number) {
    if (std::ranges::count(edited, number) == 0) return;
    for (const LSTCountry& country : state.ghCountryList) {
      if (const auto line = LineOfKey(country, key)) lines.push_back({country, layout, *line});
    }
  });
  return lines;
}

KXStatus ImportEntries(KXFileHandle file, std::vector<std::string>& entries,
                       std::vector<std::string>& changed) {
  return kernel::AtDoor([&] {
    std::string text;
    RETURN_IF_ERROR(kernel::ReadWholeFile(file, &text));

    text = kernel::FromUtf16(std::move(text));
    // Such bytes mean a file that is no plain text.
    if (text.find('\0') != text.npos) return kReadFailed;

    std::ranges::replace(text, '\r', '\n');
    const std::string_view content = kernel::WithoutByteOrderMark(text);
    const bool is_utf8 = kernel::IsUtf8(content);
    for (const std::string_view line : kernel::Split(content, '\n')) {
      if (line.empty()) continue;
      std::string& entry = entries.emplace_back(line);
      const bool is_kept = !is_utf8 || kernel::FromUtf8Exactly(line, &entry, true);
      if (!is_kept) changed.push_back(entry);
    }
    return 0;
  });
}

}  // namespace zelpaste

void LSTReadLineKeys(LSTState& state) {
  using namespace zelpaste;
  KXIni keys = WithPrefix(state.own, LinePrefix(state.country, state.selectedLine.number));
  const char* layout = state.layout.c_str();
  const LSTTraversalKeys standard;

  state.storedKeys = {.first = kernel::IniValue(keys, layout, kFirstKey, standard.first),
                      .up = kernel::IniValue(keys, layout, kUpKey, standard.up),
                      .down = kernel::IniValue(keys, layout, kDownKey, standard.down),
                      .indexing = KXIniGetBool(keys, layout, kIndexingKey, standard.indexing)};
  state.workKeys = state.storedKeys;
  state.contentsIndex = KXIniGetLong(keys, layout, kContentsKey, 1);
  state.storedContentsIndex = state.contentsIndex;
  state.addressLine =
      kernel::IniValue(keys, layout, kStoredLineKey, {}, &state.hasStoredAddressLine);
}

KXStatus LSTWriteLineKeys(LSTState& state) {
  using namespace zelpaste;
  KXIni keys = WithPrefix(state.own, LinePrefix(state.country, state.wizardLine.number));
  const char* layout = state.layout.c_str();

  RETURN_IF_ERROR(KXIniSetStr(keys, layout, kFirstKey, state.workKeys.first.c_str()));
  RETURN_IF_ERROR(KXIniSetStr(keys, layout, kUpKey, state.workKeys.up.c_str()));
  RETURN_IF_ERROR(KXIniSetStr(keys, layout, kDownKey, state.workKeys.down.c_str()));
  RETURN_IF_ERROR(KXIniSetBool(keys, layout, kIndexingKey, state.workKeys.indexing));
  RETURN_IF_ERROR(KXIniSetLong(keys, layout, kContentsKey, state.contentsIndex));
  return KXIniSetStr(keys, layout, kStoredLineKey, state.addressLine.c_str());
}

KXStatus LSTPruneLineKeys(LSTState& state) {
  using namespace zelpaste;
  if (!state.hasLayouts) return 0;
  const KXAllocating what("Cannot create list hDeletions");
  KXIni own = WithPrefix(state.own, "");
  KXIni as_read = WithPrefix(state.ownAsRead, "");
  const char* layout = state.layout.c_str();

  const std::vector<std::string> keys = kernel::IniKeys(own, layout);
  std::set<uint32_t> lines;
  for (const std::string& key : keys) {
    if (const auto line = LineOfKey(state.country, key)) lines.insert(*line);
  }
  const std::map<uint32_t, uint32_t> places = PlacesNow(state, lines);

  std::vector<std::pair<std::string, std::vector<std::string>>> moved;
  for (const std::string& key : keys) {
    const auto line = LineOfKey(state.country, key);
    const auto place = line ? places.find(*line) : places.end();
    if (!line || (place != places.end() && place->second == *line)) continue;
    if (place != places.end()) {
      const std::string name = key.substr(LinePrefix(state.country, *line).size());
      moved.emplace_back(LinePrefix(state.country, place->second) + name,
                         kernel::IniLines(own, layout, key.c_str()));
    }
    RETURN_IF_ERROR(KXIniSetStr(own, layout, key.c_str(), nullptr));
    if (place != places.end() || WasDeletedHere(state, *line)) continue;
    RETURN_IF_ERROR(KXIniSetStr(as_read, layout, key.c_str(), nullptr));
  }
  for (const auto& [key, value] : moved) {
    RETURN_IF_ERROR(kernel::IniSetLines(own, layout, key.c_str(), value));
  }
  return 0;
}

std::vector<std::string> LSTReadListboxLayout(const LSTState& state, uint32_t number) {
  using namespace zelpaste;
  if (number == 0) return {};
  const KXAllocating what("Cannot create list hLayout");
  KXIni own = WithPrefix(state.own, "");
  return kernel::IniLines(own, ContentsSection(number).c_str(), kEntriesKey);
}

KXStatus LSTWriteListboxLayout(LSTState& state, const std::vector<std::string>& entries,
                               uint32_t number) {
  using namespace zelpaste;
  if (number == 0 || entries.empty()) return 0;
  KXIni own = WithPrefix(state.own, "");
  RETURN_IF_ERROR(kernel::IniSetLines(own, ContentsSection(number).c_str(), kEntriesKey, entries));

  if (int64_t{number} <= HighestContents(state)) return 0;
  return KXIniSetLong(own, KXKernelSection(), kContentsCountKey, number);
}
