#include "kernel/ini/merging.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <unordered_set>

#include "kernel/error.h"
#include "kernel/ini/comments.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/ini/layout_lines.h"
#include "kernel/ini/server_keys.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

using Lines = SectionKeys::Lines;
using Names = std::unordered_set<std::string, HashNoCase, SameNoCase>;

// Those of `first` as they are written there, and then what only `second` has.
Lines KeysOf(const KXIni& first, const KXIni& second, const std::string& section) {
  Lines keys = IniKeys(first, section.c_str());
  const Names known(keys.begin(), keys.end());
  for (std::string& key : IniKeys(second, section.c_str())) {
    if (!known.contains(key)) keys.push_back(std::move(key));
  }
  return keys;
}

std::optional<std::string> SectionText(KXIni view, const std::string& section) {
  const Block<char> text(KXIniGetSectionText(view, section.c_str()));
  return text != nullptr ? std::optional<std::string>(text.get()) : std::nullopt;
}

// Each new entry comes to stand where it stands in `edited`. Anybody may have made a list of any
// length, so no entry is looked for among all others.
Lines MergeLists(const Lines& origin, const Lines& edited, Lines current, bool has_ids) {
  using Entries = std::unordered_set<std::string>;
  const Entries in_origin(origin.begin(), origin.end()), in_edited(edited.begin(), edited.end());
  std::erase_if(current, [&](const std::string& line) {
    return line.empty() || (in_origin.contains(line) && !in_edited.contains(line));
  });
  Entries known(current.begin(), current.end());
  std::vector<size_t> added;
  Names new_ids;
  for (size_t place = 0; place < edited.size(); ++place) {
    const std::string& line = edited[place];
    const bool says_nothing = line.empty() && !known.empty();
    if (in_origin.contains(line) || says_nothing || !known.insert(line).second) continue;
    added.push_back(place);
    new_ids.emplace(FirstField(line));
  }
  std::erase_if(current, [&](const std::string& line) {
    return has_ids && !in_edited.contains(line) && new_ids.contains(FirstField(line));
  });

  Lines merged;
  auto rest = current.begin();
  for (const size_t place : added) {
    while (merged.size() < place && rest != current.end()) merged.push_back(std::move(*rest++));
    merged.push_back(edited[place]);
  }
  std::move(rest, current.end(), std::back_inserter(merged));
  return merged;
}

// Beside a mapping GBRA, GBRAComment is no key of GBR, but GBRAddressLine1 is.
Lines KeysOfMapping(Lines keys, const std::string& mapping, const std::set<std::string>& mappings) {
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

bool AreSame(SectionKeys& a, SectionKeys& b, const Lines& keys) {
  return std::ranges::all_of(keys,
                             [&](const std::string& key) { return a.All(key) == b.All(key); });
}

// Those that have a layout in a section with these keys.
std::set<std::string> MappingsIn(const Lines& keys) {
  std::set<std::string> mappings;
  for (const std::string& key : keys) {
    const size_t count = FindNoCase(key, kLineCountKey);
    if (count != key.npos) mappings.insert(key.substr(0, count));
  }
  return mappings;
}

// A section may hold a layout for each data mapping. One that one side has removed and the other
// has changed stays whole, whoever did which: it would be of no use in parts.
KXStatus MatchLayouts(const KXIni& origin, const KXIni& edited, const KXIni& current,
                      const std::string& section) {
  const std::set<std::string> mappings = MappingsIn(KeysOf(origin, edited, section));
  SectionKeys before(origin, section), now(edited, section), theirs(current, section);
  for (const std::string& mapping : mappings) {
    const bool is_old = HasLayout({origin, section, mapping});
    const bool is_kept = HasLayout({edited, section, mapping});
    const bool is_theirs = HasLayout({current, section, mapping});
    if (is_old && is_kept && is_theirs) {
      RETURN_IF_ERROR(NumberLinesAlike({origin, section, mapping}, {edited, section, mapping},
                                       {current, section, mapping}));
    }
    if (mapping.empty() || !is_old || is_kept == is_theirs) continue;

    Lines keys = KeysOf(origin, edited, section);
    if (is_theirs) keys = KeysOf(current, origin, section);
    keys = KeysOfMapping(keys, mapping, mappings);
    if (AreSame(before, is_kept ? now : theirs, keys)) continue;
    // Then all of it counts as just made, or as never removed.
    SectionKeys::Values values;
    for (const std::string& key : keys) values.emplace_back(key, is_kept ? Lines() : now.All(key));
    RETURN_IF_ERROR(before.Set(values));
  }
  return 0;
}

KXStatus ApplyToSection(const KXIni& origin, const KXIni& edited, KXIni& current,
                        const std::string& section) {
  RETURN_IF_ERROR(MatchLayouts(origin, edited, current, section));
  SectionKeys before(origin, section), now(edited, section), target(current, section);
  SectionKeys::Values values;
  for (const std::string& key : KeysOf(edited, origin, section)) {
    const Lines old_value = before.All(key), value = now.All(key);
    if (old_value == value) continue;
    const SharedList* const list = FindSharedList(key);
    values.emplace_back(
        key, list ? MergeLists(old_value, value, target.All(key), list->has_ids) : value);
  }
  return target.Set(values);
}

// A layout that stays although one side has removed it keeps its hot key, unless another has that
// by now.
KXStatus KeepHotKeys(const KXIni& keeper, const KXIni& remover, const KXIni& merged) {
  const auto has_layout = [](const KXIni& text, const HotKeyLine& line) {
    return HasLayout({text, std::string(line.section), std::string(line.mapping)});
  };
  SectionKeys target(merged, KXDefaultSection());
  Lines lines = target.All(kHotKeyList);
  Names taken;
  for (const std::string& line : lines) taken.emplace(HotKeyLine::Parse(line).key);
  for (const std::string& line : SectionKeys(keeper, KXDefaultSection()).All(kHotKeyList)) {
    const HotKeyLine kept = HotKeyLine::Parse(line);
    const bool is_taken = taken.contains(kept.key);
    if (is_taken || has_layout(remover, kept) || !has_layout(merged, kept)) continue;
    lines.push_back(line);
    taken.emplace(kept.key);
  }
  return target.Set(kHotKeyList, lines);
}

// The keys that a section has, but behind a semicolon.
std::set<std::string> KeysSwitchedOff(const KXIni& text, const std::string& section) {
  std::set<std::string> keys;
  const std::string lines = SectionText(text, section).value_or("");
  for (const std::string_view line : Split(lines, '\n')) {
    keys.insert(Upper(IniSwitchedOffKey(line)));
  }
  return keys;
}

// What an entry of a shared list is about: a data set, a data mapping, the layout of a hot key.
std::string_view SubjectOf(std::string_view key, std::string_view line) {
  if (!EqualNoCase(key, kHotKeyList)) return FirstField(line);
  return line.substr(std::min(line.find('['), line.size()));
}

// Takes out of a section what `other` lacks.
KXStatus LeaveCommonKeys(const KXIni& text, const KXIni& other, const std::string& section,
                         bool is_out_of_date) {
  const Lines keys = KeysOf(text, text, section);
  const std::set<std::string> mappings = MappingsIn(keys);
  std::set<std::string> kept = KeysSwitchedOff(other, section);
  // Lines of two layouts that have little in common would make a third that nobody wants, and those
  // that have been removed since would come back.
  for (const std::string& mapping : mappings) {
    SectionKeys layout(text, section, mapping), known(other, section, mapping);
    if (!HasLayout(known)) continue;
    bool has_all = layout.Number(kLineCountKey, 0) == known.Number(kLineCountKey, 0);
    if (has_all || !is_out_of_date) RETURN_IF_ERROR(LeaveLinesOf(known, layout, has_all));
    if (has_all) continue;
    for (const std::string& key : KeysOfMapping(keys, mapping, mappings)) kept.insert(Upper(key));
  }

  SectionKeys own(text, section), theirs(other, section);
  SectionKeys::Values values;
  for (const std::string& key : KeysOf(text, text, section)) {
    Lines lines = own.All(key);
    const Lines known = theirs.All(key);
    if (FindSharedList(key)) {
      Names subjects;
      for (const std::string& entry : known) subjects.emplace(SubjectOf(key, entry));
      std::erase_if(
          lines, [&](const std::string& line) { return !subjects.contains(SubjectOf(key, line)); });
    } else if (known.empty() && !kept.contains(Upper(key))) {
      lines.clear();
    }
    values.emplace_back(key, std::move(lines));
  }
  return own.Set(values);
}

}  // namespace

KXStatus FindCommonOrigin(const KXIni& text, const KXIni& other, bool is_out_of_date,
                          KXIni& origin) {
  if (IniToText(text) == IniToText(other)) {
    origin = IniCopy(text);
    return 0;
  }
  const KXIni common = IniFromText(WithCommentsOf(IniToText(text), IniToText(other)));
  for (const std::string& section : IniSections(common)) {
    const auto theirs = SectionText(other, section);
    if (theirs == SectionText(common, section)) continue;
    if (theirs) {
      RETURN_IF_ERROR(LeaveCommonKeys(common, other, section, is_out_of_date));
    } else {
      KXIni view = common;
      KXIniDeleteSection(view, section.c_str());
    }
  }
  origin = common;
  return 0;
}

KXStatus ApplyIniEdits(const KXIni& origin, const KXIni& edited, KXIni& current) {
  const std::string before = IniToText(origin), now = IniToText(edited);
  if (before == now) return 0;
  const std::string theirs = IniToText(current);
  if (before == theirs) {
    current = IniCopy(edited);
    return 0;
  }

  KXIni merged = IniFromText(MergeComments(before, now, theirs));
  const KXIni own_origin = IniCopy(origin), own_edited = IniCopy(edited);
  for (const std::string& section : IniSections(merged)) {
    const auto text_now = SectionText(edited, section);
    if (!text_now || text_now == SectionText(origin, section)) continue;
    RETURN_IF_ERROR(ApplyToSection(own_origin, own_edited, merged, section));
  }
  RETURN_IF_ERROR(KeepHotKeys(current, edited, merged));
  RETURN_IF_ERROR(KeepHotKeys(edited, current, merged));
  current = merged;
  return 0;
}

}  // namespace kernel
