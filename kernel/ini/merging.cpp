#include "kernel/ini/merging.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <iterator>
#include <optional>
#include <unordered_map>

#include "kernel/error.h"
#include "kernel/ini/comments.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/ini/layout_keys.h"
#include "kernel/ini/layout_lines.h"
#include "kernel/ini/server_keys.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

using Lines = SectionValues::Lines;

// Those of the first as they are written there, then what only the next one has.
Lines KeysOf(std::initializer_list<const SectionValues*> texts) {
  Lines keys;
  NameSet known;
  for (const SectionValues* const text : texts) {
    std::ranges::copy_if(text->Keys(), std::back_inserter(keys),
                         [&](const std::string& key) { return known.insert(key).second; });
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
  NameSet new_ids;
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

// Without a mapping, [KXDefault] has also keys that are no layout's.
std::vector<KeysOfMapping> LayoutsAmong(const Lines& keys) {
  std::vector<KeysOfMapping> layouts = KeysByMapping(keys);
  std::erase_if(layouts.front().keys, [](const std::string& key) { return !IsLayoutKey(key); });
  return layouts;
}

// A section may hold a layout for each data mapping. One that one side has removed and the other
// has changed stays whole, whoever did which: it would be of no use in parts.
void MatchLayouts(SectionValues& before, SectionValues& now, SectionValues& theirs) {
  for (const auto& [mapping, keys] : LayoutsAmong(KeysOf({&before, &now, &theirs}))) {
    const bool is_old = HasLayout({before, mapping});
    const bool is_kept = HasLayout({now, mapping}), is_theirs = HasLayout({theirs, mapping});
    if (is_old && is_kept && is_theirs) {
      NumberLinesAlike({before, mapping}, {now, mapping}, {theirs, mapping});
    }
    if (!is_old || is_kept == is_theirs) continue;

    const SectionValues& keeper = is_kept ? now : theirs;
    const bool is_changed = std::ranges::any_of(
        keys, [&](const std::string& key) { return before.All(key) != keeper.All(key); });
    if (!is_changed) continue;
    // Then all of it counts as just made, or as never removed.
    for (const std::string& key : keys) {
      const bool is_new = before.All(key).empty() && keeper.All(key).empty();
      if (!is_new) before.Set(key, is_kept ? Lines() : now.All(key));
    }
  }
}

KXStatus ApplyToSection(const KXIni& origin, const KXIni& edited, KXIni& merged,
                        const std::string& section, Lines* replaced) {
  SectionValues before(origin, section), now(edited, section), target(merged, section);
  MatchLayouts(before, now, target);
  for (const std::string& key : KeysOf({&now, &before})) {
    const Lines &old_value = before.All(key), &value = now.All(key);
    if (old_value == value) continue;
    const SharedList* const list = FindSharedList(key);
    const Lines& theirs = target.All(key);
    const bool is_lost = !list && !theirs.empty() && theirs != old_value && theirs != value;
    if (is_lost && replaced != nullptr) {
      replaced->push_back("[" + section + "] " + key + "=" + Join(theirs, " + "));
    }
    target.Set(key, list ? MergeLists(old_value, value, target.All(key), list->has_ids) : value);
  }
  return target.Write(merged, section);
}

// A layout that stays although one side has removed it keeps its hot key, unless another has that
// by now. One that goes takes along what the other side has given it meanwhile.
KXStatus KeepHotKeys(const KXIni& keeper, const KXIni& remover, const KXIni& merged) {
  const auto has_layout = [](const KXIni& text, const HotKeyLine& line) {
    return HasLayout({text, std::string(line.section), std::string(line.mapping),
                      kIniNoDefault | kIniPlainKeysToo});
  };
  SectionKeys target(merged, KXDefaultSection());
  Lines lines = target.All(kHotKeyList);
  std::erase_if(lines, [&](const std::string& line) {
    const HotKeyLine own = HotKeyLine::Parse(line);
    return has_layout(keeper, own) && !has_layout(merged, own);
  });
  NameSet taken;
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
NameSet KeysSwitchedOff(const KXIni& text, const std::string& section) {
  NameSet keys;
  const std::string lines = SectionText(text, section).value_or("");
  for (const std::string_view line : Split(lines, '\n')) keys.emplace(IniSwitchedOffKey(line));
  return keys;
}

// What an entry of a shared list is about: a data set, a data mapping, the layout of a hot key.
std::string_view SubjectOf(std::string_view key, std::string_view line) {
  if (!EqualNoCase(key, kHotKeyList)) return FirstField(line);
  return line.substr(std::min(line.find('['), line.size()));
}

// Takes out of a section what `other` lacks.
KXStatus LeaveCommonKeys(KXIni& text, const KXIni& other, const std::string& section,
                         bool is_out_of_date) {
  SectionValues own(text, section), theirs(other, section);
  NameSet kept = KeysSwitchedOff(other, section);
  // Lines of two layouts that have little in common would make a third that nobody wants, and those
  // that have been removed since would come back.
  for (const auto& [mapping, keys] : LayoutsAmong(own.Keys())) {
    const LayoutValues layout{own, mapping}, known{theirs, mapping};
    if (!HasLayout(known)) continue;
    const bool may_have_all =
        !is_out_of_date || layout.Number(kLineCountKey) == known.Number(kLineCountKey);
    if (!may_have_all || !LeaveLinesOf(known, layout)) kept.insert(keys.begin(), keys.end());
  }

  for (const std::string& key : KeysOf({&own})) {
    const Lines& known = theirs.All(key);
    if (FindSharedList(key)) {
      NameSet subjects;
      for (const std::string& entry : known) subjects.emplace(SubjectOf(key, entry));
      Lines lines = own.All(key);
      std::erase_if(
          lines, [&](const std::string& line) { return !subjects.contains(SubjectOf(key, line)); });
      own.Set(key, std::move(lines));
    } else if (known.empty() && !kept.contains(key)) {
      own.Set(key, {});
    }
  }
  return own.Write(text, section);
}

}  // namespace

KXStatus FindCommonOrigin(const KXIni& text, const KXIni& other, bool is_out_of_date,
                          KXIni& origin) {
  if (IniToText(text) == IniToText(other)) {
    origin = IniCopy(text);
    return 0;
  }
  KXIni common = IniFromText(WithCommentsOf(IniToText(text), IniToText(other)));
  NameSet absent;
  for (const std::string& section : IniSections(common)) {
    const auto theirs = SectionText(other, section);
    if (!theirs) absent.insert(section);
    if (!theirs || theirs == SectionText(common, section)) continue;
    RETURN_IF_ERROR(LeaveCommonKeys(common, other, section, is_out_of_date));
  }
  IniDeleteSections(common, absent);
  origin = common;
  return 0;
}

KXStatus ApplyIniEdits(const KXIni& origin, const KXIni& edited, KXIni& current,
                       std::vector<std::string>* replaced) {
  const std::string before = IniToText(origin), now = IniToText(edited);
  if (before == now) return 0;
  const std::string theirs = IniToText(current);
  if (before == theirs) {
    current = IniCopy(edited);
    return 0;
  }

  KXIni merged = IniFromText(MergeComments(before, now, theirs));
  for (const std::string& section : IniSections(merged)) {
    const auto text_now = SectionText(edited, section);
    if (!text_now || text_now == SectionText(origin, section)) continue;
    RETURN_IF_ERROR(ApplyToSection(origin, edited, merged, section, replaced));
  }
  RETURN_IF_ERROR(KeepHotKeys(current, edited, merged));
  RETURN_IF_ERROR(KeepHotKeys(edited, current, merged));
  current = merged;
  return 0;
}

}  // namespace kernel
