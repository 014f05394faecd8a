#include "apps/zelpaste/logic/mappings.h"

#include "apps/zelpaste/logic/line_settings.h"
#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/ini/layout_lines.h"
#include "kernel/ini/merging.h"
#include "kernel/ini/section_keys.h"
#include "kernel/logs/log.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr int kRankOfAnyCharacter = INT8_MAX + 1;
constexpr int kRankOfAnyRest = INT8_MAX + 2;

int RankOf(char character) {
  if (character == '*') return kRankOfAnyRest;
  if (character == '?') return kRankOfAnyCharacter;
  return static_cast<int8_t>(kernel::ToUpper(character));
}

std::string LineOf(const LSTMapping& mapping) { return mapping.output + " = " + mapping.keys; }

void LogLeftOut(const char* reason, std::string_view what) {
  KXLogWrite((reason + kernel::Printable(what) + "\n\n").c_str());
}

std::optional<LSTMapping> ParseMapping(std::string_view line) {
  const size_t equals = line.find('=');
  if (equals == line.npos) {
    LogLeftOut("Illegal mapping entry in INI.\n", line);
    return std::nullopt;
  }

  const std::string output(kernel::Trim(line.substr(0, equals)));
  const std::string keys(kernel::Trim(line.substr(equals + 1)));
  if (HasMisplacedWildcard(output)) {
    LogLeftOut("Illegal mapping entry in INI. Bad wildcard. Ignoring.\n", output);
  } else if (keys.empty()) {
    LogLeftOut("Incomplete mapping entry in INI. Ignoring.\n", output);
  } else {
    return LSTMapping{output, keys, {}};
  }
  return std::nullopt;
}

std::vector<std::string> StoredMappingLines(const LSTState& state) {
  KXIni keys = CountryKeys(state);
  std::vector<std::string> lines = kernel::IniLines(
      keys, state.layout.c_str(), PasteConvertKey(state.selectedLine.number).c_str());
  if (lines.empty() || !kernel::IsTrue(lines.front())) return {};
  lines.erase(lines.begin());
  return lines;
}

// The entries are those of now when nobody knows what the list box held then.
MadeFor StoredMadeFor(const LSTState& state) {
  const uint32_t number = state.storedContentsIndex;
  const bool is_known = number >= 1 && number <= state.storedContents.size() &&
                        !state.storedContents[number - 1].empty();
  return {is_known ? state.storedContents[number - 1]
                   : LSTReadListboxLayout(state, state.contentsIndex),
          state.storedKeys};
}

int32_t PlaceOfEntry(std::span<const std::string> entries, std::string_view entry) {
  const auto found = std::ranges::find_if(
      entries, [entry](const std::string& text) { return kernel::EqualNoCase(text, entry); });
  return found != entries.end() ? static_cast<int32_t>(found - entries.begin()) : kNoEntry;
}

// Where the entry that the keys were made for stands now, or kNoEntry for keys of the user's own.
// An entry that is no longer there has been renamed if a new one has just its keys; otherwise it
// has been removed, and there is no answer.
std::optional<int32_t> FollowEntry(const MadeFor& before, std::span<const std::string> entries,
                                   std::string_view keys) {
  const int32_t then = LSTSimulateKeys(before.entries, before.keys, keys);
  const int32_t now = LSTSimulateKeys(entries, before.keys, keys);
  if (then == kNoEntry) return now;
  // Of two entries with the same text, the keys tell which is meant.
  const std::string& entry = before.entries[then];
  if (now != kNoEntry && kernel::EqualNoCase(entries[now], entry)) return now;
  if (const int32_t moved = PlaceOfEntry(entries, entry); moved != kNoEntry) return moved;

  const bool is_renamed =
      now != kNoEntry && PlaceOfEntry(before.entries, entries[now]) == kNoEntry &&
      LSTMakeKeys(entries, before.keys, now) == LSTMakeKeys(before.entries, before.keys, then);
  return is_renamed ? std::optional(now) : std::nullopt;
}

// A "?" stands in for the characters that an output cannot hold.
std::string OutputFor(std::string_view entry) {
  std::string output(kernel::Trim(entry));
  for (size_t at = 0; at < output.size(); ++at) {
    const bool is_inner_star = output[at] == '*' && at + 1 < output.size();
    if (output[at] == '=' || is_inner_star) output[at] = '?';
  }
  return output;
}

// An entry that could not be read whole is selected by no output.
void AddMappingOf(const LSTState& state, std::span<const std::string> entries, size_t entry,
                  std::vector<LSTMapping>& mappings) {
  const std::string& text = entries[entry];
  if (text.find(kernel::kUnknownLetter) != text.npos) return;
  AddMapping(mappings, {.output = OutputFor(text),
                        .keys = LSTMakeKeys(entries, state.workKeys, entry),
                        .entry = text});
}

// Each entry is selected by its own text.
std::vector<LSTMapping> MappingsOfEntries(const LSTState& state) {
  const std::vector<std::string> entries = LSTReadListboxLayout(state, state.contentsIndex);
  std::vector<LSTMapping> mappings;
  for (size_t i = 0; i < entries.size(); ++i) AddMappingOf(state, entries, i, mappings);
  return mappings;
}

// Fills ghListMapping with these, for the list box as it is now. Entries that have come since are
// selected by their own text.
void TakeMappings(LSTState& state, std::vector<LSTMapping> mappings, const MadeFor& before) {
  const std::vector<std::string> entries = LSTReadListboxLayout(state, state.contentsIndex);
  state.madeFor = {entries, state.workKeys};
  state.ghListMapping.clear();

  for (LSTMapping& mapping : mappings) {
    const std::optional<int32_t> selected = FollowEntry(before, entries, mapping.keys);
    if (!selected) {
      LogLeftOut("Listbox entry of mapping has been removed. Ignoring.\n", mapping.output);
      continue;
    }
    if (*selected != kNoEntry) {
      mapping.entry = entries[*selected];
      mapping.keys = LSTMakeKeys(entries, state.workKeys, *selected);
    }
    if (!AddMapping(state.ghListMapping, mapping)) {
      LogLeftOut("Duplicate mapping entry in INI. Ignoring.\n",
                 mapping.output + "  <--  " + mapping.keys);
    }
  }
  if (state.ghListMapping.empty()) return LSTResetMappings(state);

  for (size_t i = 0; i < entries.size(); ++i) {
    const bool has_mapping =
        std::ranges::any_of(state.ghListMapping,
                            [&](const LSTMapping& mapping) { return mapping.entry == entries[i]; });
    if (has_mapping || PlaceOfEntry(before.entries, entries[i]) != kNoEntry) continue;
    AddMappingOf(state, entries, i, state.ghListMapping);
  }
}

KXStatus SetPasteConvert(LSTState& state, uint32_t line, std::vector<std::string> lines) {
  const UnsavedKey change = {state.layout, state.country.id, line, std::move(lines)};
  std::erase_if(state.unsaved, [&](const UnsavedKey& other) { return other.IsOfSameLine(change); });
  state.unsaved.push_back(change);
  return kernel::SectionKeys(state.server, change.layout, change.country)
      .Set(PasteConvertKey(line), change.lines);
}

// The line may have another number by now.
bool HasMappings(const KXIni& file, const UnsavedKey& change) {
  kernel::SectionKeys keys(file, change.layout);
  return std::ranges::any_of(kernel::IniKeys(file, change.layout.c_str()),
                             [&](const std::string& key) { return keys.All(key) == change.lines; });
}

}  // namespace

std::optional<size_t> AddMapping(std::vector<LSTMapping>& mappings, LSTMapping mapping) {
  const auto place = std::ranges::partition_point(mappings, [&](const LSTMapping& other) {
    return LSTCompareOutputs(other.output, mapping.output) < 0;
  });
  if (place != mappings.end() && LSTCompareOutputs(place->output, mapping.output) == 0) {
    return std::nullopt;
  }
  const size_t position = place - mappings.begin();
  mappings.insert(place, std::move(mapping));
  return position;
}

bool HasMisplacedWildcard(std::string_view output) {
  const size_t star = output.find('*');
  return star != output.npos && star + 1 < output.size();
}

bool AreAllIdentical(const LSTState& state) {
  const auto is_same = [](const LSTMapping& a, const LSTMapping& b) {
    return a.entry == b.entry && LSTCompareOutputs(a.output, b.output) == 0;
  };
  return std::ranges::equal(state.ghListMapping, MappingsOfEntries(state), is_same);
}

bool FitsItsLine(const LSTMapping& mapping) {
  return LineOf(mapping).size() <= kLongestMappingLine;
}

KXStatus SaveServerFile(LSTState& state, std::vector<std::string>* missing) {
  if (state.unsaved.empty()) return 0;
  const kernel::ChangeLock lock(state.serverPath);
  RETURN_IF_ERROR(lock.Status());
  KXIni file;
  RETURN_IF_ERROR(KXIniOpen(file, state.serverPath.c_str()));

  // Somebody else may have removed the layout since.
  const auto has_layout = [&](const UnsavedKey& change) {
    return kernel::HasLayout({file, change.layout, change.country});
  };
  const KXIni edited = kernel::IniCopy(state.server);
  for (const UnsavedKey& change : state.unsaved) {
    if (has_layout(change)) continue;
    const std::string key = PasteConvertKey(change.line);
    kernel::SectionKeys before(state.serverAsRead, change.layout, change.country);
    RETURN_IF_ERROR(
        kernel::SectionKeys(edited, change.layout, change.country).Set(key, before.All(key)));
  }
  RETURN_IF_ERROR(kernel::ApplyIniEdits(state.serverAsRead, edited, file));
  RETURN_IF_ERROR(KXIniSave(file, state.serverPath.c_str()));

  for (const UnsavedKey& change : state.unsaved) {
    const bool is_saved = has_layout(change) && HasMappings(file, change);
    if (change.lines.empty() || is_saved) continue;
    const std::string name =
        change.layout + (has_layout(change) ? ", line " + std::to_string(change.line) : "");
    if (std::ranges::count(*missing, name) == 0) missing->push_back(name);
  }
  state.unsaved.clear();
  state.server = file;
  state.serverAsRead = kernel::IniCopy(file);
  return 0;
}

KXStatus MoveMappingsOfOthers(LSTState& state) {
  for (const StoredLine& line : LinesWithEditedContents(state)) {
    const bool is_of_layout = kernel::EqualNoCase(line.country.id, state.country.id) &&
                              kernel::EqualNoCase(line.layout, state.layout);
    const bool is_own =
        line.number == state.wizardLine.number || line.number == state.selectedLine.number;
    if (is_of_layout && is_own) continue;

    LSTState other = state;
    other.country = line.country;
    other.layout = line.layout;
    other.selectedLine.number = other.wizardLine.number = line.number;
    if (StoredMappingLines(other).empty()) continue;
    LSTReadLineKeys(other);
    LSTLoadMappings(other);
    RETURN_IF_ERROR(LSTWriteMappings(other));
    state.unsaved = std::move(other.unsaved);
  }
  return 0;
}

}  // namespace zelpaste

int LSTCompareOutputs(std::string_view a, std::string_view b) {
  for (size_t at = 0;; ++at) {
    const int rank = zelpaste::RankOf(kernel::CharAt(a, at));
    const int difference = rank - zelpaste::RankOf(kernel::CharAt(b, at));
    if (difference != 0 || rank == 0 || rank == zelpaste::kRankOfAnyRest) return difference;
  }
}

void LSTLoadMappings(LSTState& state) {
  using namespace zelpaste;
  const KXAllocating what("Cannot create mapping list");
  std::vector<LSTMapping> mappings;
  for (const std::string& line : StoredMappingLines(state)) {
    if (std::optional<LSTMapping> mapping = ParseMapping(line)) mappings.push_back(*mapping);
  }
  TakeMappings(state, std::move(mappings), StoredMadeFor(state));
}

void UpdateMappings(LSTState& state) {
  if (!state.madeFor) return LSTLoadMappings(state);
  const zelpaste::MadeFor before = *state.madeFor;
  zelpaste::TakeMappings(state, std::exchange(state.ghListMapping, {}), before);
}

void LSTResetMappings(LSTState& state) { state.ghListMapping = zelpaste::MappingsOfEntries(state); }

KXStatus LSTWriteMappings(LSTState& state) {
  using namespace zelpaste;
  std::vector<std::string> lines = {"Yes"};
  for (const LSTMapping& mapping : state.ghListMapping) {
    if (FitsItsLine(mapping)) {
      lines.push_back(LineOf(mapping));
    } else {
      LogLeftOut("Mapping entry too long for INI. Ignoring.\n", mapping.output);
    }
  }
  return SetPasteConvert(state, state.wizardLine.number, std::move(lines));
}

KXStatus LSTDeleteMappings(LSTState& state) {
  return zelpaste::SetPasteConvert(state, state.selectedLine.number, {});
}

std::string LSTMappingText(const LSTMapping& mapping) {
  const std::string& target = mapping.entry.empty() ? mapping.keys : mapping.entry;
  return target + "\t<-\t" + mapping.output;
}
