#include "kernel/ini/merging.h"

#include <algorithm>
#include <unordered_set>

#include "kernel/error.h"
#include "kernel/ini/layout_lines.h"
#include "kernel/ini/server_keys.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

using Lines = SectionKeys::Lines;

// Each line of these is an entry of its own, and several programs add to them.
constexpr struct {
  const char* key;
  bool has_ids;  // no two entries begin with the same field
} kSharedLists[] = {{kHotKeyList, false},
                    {kDataMappingsKey, true},
                    {kInstalledDataKey, true},
                    {kNewInstalledDataKey, false},
                    {kPreviousInstalledDataKey, false},
                    {kAllInstalledDataKey, false}};

// Those of `first` as they are written there, and then what only `second` has.
Lines KeysOf(const KXIni& first, const KXIni& second, const std::string& section) {
  Lines keys = IniKeys(first, section.c_str());
  const std::unordered_set<std::string, HashNoCase, SameNoCase> known(keys.begin(), keys.end());
  for (std::string& key : IniKeys(second, section.c_str())) {
    if (!known.contains(key)) keys.push_back(std::move(key));
  }
  return keys;
}

bool HasSection(const KXIni& text, const std::string& section) {
  KXIni view = text;
  return KXIniHasSection(view, section.c_str());
}

Lines MergeLists(const Lines& origin, const Lines& edited, Lines current, bool has_ids) {
  const auto lacks = [](const Lines& lines, const std::string& line) {
    return std::ranges::count(lines, line) == 0;
  };
  std::erase_if(current, [&](const std::string& line) {
    return line.empty() || (lacks(edited, line) && !lacks(origin, line));
  });
  for (size_t place = 0; place < edited.size(); ++place) {
    const std::string& line = edited[place];
    if (!lacks(origin, line) || !lacks(current, line) || (line.empty() && !current.empty()))
      continue;
    std::erase_if(current, [&](const std::string& other) {
      return has_ids && EqualNoCase(FirstField(other), FirstField(line)) && lacks(edited, other);
    });
    current.insert(current.begin() + std::min(place, current.size()), line);
  }
  return current;
}

bool IsEdited(const KXIni& origin, const KXIni& edited, const std::string& section) {
  SectionKeys before(origin, section), now(edited, section);
  return std::ranges::any_of(KeysOf(origin, edited, section), [&](const std::string& key) {
    return before.All(key) != now.All(key);
  });
}

// Beside a mapping GBRA, GBRAComment is no key of GBR, but GBRAddressLine1 is.
Lines KeysOfMapping(Lines keys, const std::string& mapping, const Lines& mappings) {
  const auto is_of = [](const std::string& key, const std::string& id) {
    return StartsWithNoCase(key, id) && (CharClass(CharAt(key, id.size())) & kCharUpper) != 0;
  };
  std::erase_if(keys, [&](const std::string& key) {
    return !is_of(key, mapping) || std::ranges::any_of(mappings, [&](const std::string& other) {
      return other.size() > mapping.size() && is_of(key, other);
    });
  });
  return keys;
}

// A section may hold a layout for each data mapping. Of one that somebody else has removed, its
// editor keeps all: nothing of it counts as known from before.
KXStatus MatchLayouts(const KXIni& origin, const KXIni& edited, const KXIni& current,
                      const std::string& section) {
  Lines mappings;
  for (const std::string& key : IniKeys(edited, section.c_str())) {
    const size_t count = FindNoCase(key, kLineCountKey);
    if (count != key.npos) mappings.push_back(key.substr(0, count));
  }
  SectionKeys before(origin, section), now(edited, section);
  for (const std::string& mapping : mappings) {
    if (mapping.empty() || HasLayout({current, section, mapping})) {
      RETURN_IF_ERROR(NumberLinesAlike({origin, section, mapping}, {edited, section, mapping},
                                       {current, section, mapping}));
      continue;
    }
    if (!HasLayout({origin, section, mapping})) continue;  // the editor has just made it
    const Lines keys = KeysOfMapping(KeysOf(origin, edited, section), mapping, mappings);
    const bool is_edited = std::ranges::any_of(
        keys, [&](const std::string& key) { return before.All(key) != now.All(key); });
    if (!is_edited) continue;
    for (const std::string& key : keys) RETURN_IF_ERROR(before.Set(key, {}));
  }
  return 0;
}

KXStatus ApplyToSection(const KXIni& origin, const KXIni& edited, KXIni& current,
                        const std::string& section) {
  // Of a layout that somebody else has removed, its editor keeps all.
  const bool is_whole = !HasSection(current, section);
  if (!is_whole) RETURN_IF_ERROR(MatchLayouts(origin, edited, current, section));

  SectionKeys before(origin, section), now(edited, section), target(current, section);
  for (const std::string& key : KeysOf(edited, origin, section)) {
    const Lines old_value = before.All(key), value = now.All(key);
    if (old_value == value && !is_whole) continue;
    const auto list = std::ranges::find_if(
        kSharedLists, [&](const auto& known) { return EqualNoCase(known.key, key); });
    const bool is_merged = !is_whole && list != std::end(kSharedLists);
    RETURN_IF_ERROR(target.Set(
        key, is_merged ? MergeLists(old_value, value, target.All(key), list->has_ids) : value));
  }
  return 0;
}

}  // namespace

KXStatus ApplyIniEdits(const KXIni& origin, const KXIni& edited, KXIni& current) {
  // Where only one side has changed anything, its comments and its order stay too.
  const std::string before = IniToText(origin);
  if (before == IniToText(edited)) return 0;
  if (before == IniToText(current)) {
    current = IniCopy(edited);
    return 0;
  }

  for (const std::string& section : IniSections(origin)) {
    if (!HasSection(edited, section)) KXIniDeleteSection(current, section.c_str());
  }
  const KXIni own_origin = IniCopy(origin), own_edited = IniCopy(edited);
  for (const std::string& section : IniSections(edited)) {
    if (!IsEdited(origin, edited, section)) continue;
    RETURN_IF_ERROR(ApplyToSection(own_origin, own_edited, current, section));
  }
  return 0;
}

}  // namespace kernel
