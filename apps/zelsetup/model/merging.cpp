#include "apps/zelsetup/model/merging.h"

#include <algorithm>
#include <new>
#include <optional>
#include <unordered_set>

#include "apps/zelsetup/model/section_keys.h"
#include "kernel/error.h"
#include "kernel/ini/server_keys.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

constexpr char kLineCount[] = "AddressLineCount";
constexpr std::string_view kLines = "AddressLine", kExtraLines = "AddenzaLines";
// What is said of one address line has the line's number behind it.
constexpr const char* kKeysOfLine[] = {"PasteLine", "PasteSelect", "PasteConvert", "PasteIgnore"};

// Each line of these is an entry of its own, and several programs add to them.
constexpr struct {
  const char* key;
  bool has_ids;  // no two entries begin with the same field
} kSharedLists[] = {{kHotKeyList, false},
                    {kernel::kDataMappingsKey, true},
                    {kernel::kInstalledDataKey, true},
                    {kernel::kNewInstalledDataKey, false},
                    {kernel::kPreviousInstalledDataKey, false},
                    {kernel::kAllInstalledDataKey, false}};

using Keys = std::unordered_set<std::string, kernel::HashNoCase, kernel::SameNoCase>;

// Those of `first` as they are written there, and then what only `second` has.
Lines KeysOf(const KXIni& first, const KXIni& second, const std::string& section) {
  Lines keys = kernel::IniKeys(first, section.c_str());
  const Keys known(keys.begin(), keys.end());
  for (std::string& key : kernel::IniKeys(second, section.c_str())) {
    if (!known.contains(key)) keys.push_back(std::move(key));
  }
  return keys;
}

bool HasSection(const KXIni& text, const std::string& section) {
  KXIni view = text;
  return KXIniHasSection(view, section.c_str());
}

// "GBRAddressLine" for "GBRAddressLine3": such keys make sense only together.
std::string GroupOf(const std::string& key) {
  const size_t lines =
      std::min(kernel::FindNoCase(key, kLines), kernel::FindNoCase(key, kExtraLines));
  return lines == key.npos ? key : key.substr(0, lines) + std::string(kLines);
}

std::vector<Lines> AddressLines(SectionKeys keys) {
  constexpr int kMostLines = 1000;
  std::vector<Lines> lines(std::clamp(keys.Number(kLineCount, 0), 0, kMostLines));
  for (size_t i = 0; i < lines.size(); ++i) {
    lines[i] = keys.All(std::string(kLines) + std::to_string(i + 1));
  }
  return lines;
}

// Where each line of `before` stands afterwards; none for one that has gone. Of the town's line in
// {street, town, postcode} an edit to {name, street, town, postcode} makes the third.
std::vector<std::optional<size_t>> PlacesAfter(const std::vector<Lines>& before,
                                               const std::vector<Lines>& after) {
  std::vector<std::optional<size_t>> places(before.size());
  std::vector<bool> is_taken(after.size());
  const auto take = [&](size_t from, size_t to) {
    places[from] = to;
    is_taken[to] = true;
  };
  const size_t shorter = std::min(before.size(), after.size());
  size_t same = 0;
  for (; same < shorter && before[same] == after[same]; ++same) take(same, same);
  for (size_t from = before.size(), to = after.size(); from > same && to > same; take(from, to)) {
    if (before[--from] != after[--to]) break;
  }

  const auto take_free = [&](auto fits) {
    for (size_t from = same; from < before.size(); ++from) {
      for (size_t to = same; to < after.size() && !places[from]; ++to) {
        if (!is_taken[to] && fits(from, to)) take(from, to);
      }
    }
  };
  take_free([&](size_t from, size_t to) { return before[from] == after[to]; });
  // As many lines as before: these were edited where they stand.
  if (before.size() == after.size()) take_free([](size_t, size_t) { return true; });
  return places;
}

KXStatus MoveKeysOfLines(SectionKeys keys, const std::vector<Lines>& lines_after) {
  const auto places = PlacesAfter(AddressLines(keys), lines_after);
  for (const std::string key : kKeysOfLine) {
    std::vector<Lines> moved(std::max(places.size(), lines_after.size()));
    for (size_t line = 0; line < places.size(); ++line) {
      if (places[line]) moved[*places[line]] = keys.All(key + std::to_string(line + 1));
    }
    for (size_t line = 0; line < moved.size(); ++line) {
      RETURN_IF_ERROR(keys.Set(key + std::to_string(line + 1), moved[line]));
    }
  }
  return 0;
}

// Where one side has moved lines, what the other says of them under their old numbers moves along.
KXStatus FollowLines(const KXIni& edited, const std::string& section, const KXIni& origin,
                     const KXIni& current) {
  for (const std::string& key : kernel::IniKeys(edited, section.c_str())) {
    const size_t count = kernel::FindNoCase(key, kLineCount);
    if (count == key.npos) continue;
    const auto keys_in = [&](const KXIni& text) {
      return SectionKeys(text, section, key.substr(0, count));
    };
    const std::vector<Lines> before = AddressLines(keys_in(origin));
    const std::vector<Lines> others = AddressLines(keys_in(current));
    std::vector<Lines> lines = AddressLines(keys_in(edited));
    const bool is_edited = lines != before;
    if (!is_edited && (others == before || others.empty())) continue;
    if (!is_edited) lines = others;
    RETURN_IF_ERROR(MoveKeysOfLines(keys_in(is_edited ? current : edited), lines));
    RETURN_IF_ERROR(MoveKeysOfLines(keys_in(origin), lines));
  }
  return 0;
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
      return has_ids && lacks(edited, other) &&
             kernel::EqualNoCase(kernel::FirstField(other), kernel::FirstField(line));
    });
    current.insert(current.begin() + std::min(place, current.size()), line);
  }
  return current;
}

KXStatus ApplyToSection(const KXIni& origin, const KXIni& edited, KXIni& current,
                        const std::string& section) {
  SectionKeys before(origin, section), now(edited, section), target(current, section);
  Keys changed, groups;
  for (const std::string& key : KeysOf(origin, edited, section)) {
    if (before.All(key) == now.All(key)) continue;
    changed.insert(key);
    groups.insert(GroupOf(key));
  }
  if (changed.empty()) return 0;

  // Of a layout that somebody else has removed, its editor keeps all.
  const bool is_whole = !HasSection(current, section);
  for (const std::string& key : KeysOf(edited, current, section)) {
    if (!is_whole && !groups.contains(GroupOf(key))) continue;
    const auto list = std::ranges::find_if(
        kSharedLists, [&](const auto& known) { return kernel::EqualNoCase(known.key, key); });
    const bool is_merged = !is_whole && list != std::end(kSharedLists);
    RETURN_IF_ERROR(target.Set(
        key, is_merged ? MergeLists(before.All(key), now.All(key), target.All(key), list->has_ids)
                       : now.All(key)));
  }
  return 0;
}

}  // namespace

KXIni CopyOf(const KXIni& text) {
  if (!text.text) return kernel::IniFromText("");
  KXIni copy;
  copy.text = text.text;
  // An empty copy would be saved as one.
  if (KXIniCopyText(copy) != 0) throw std::bad_alloc();
  return copy;
}

KXStatus ApplyEdits(const KXIni& origin, const KXIni& edited, KXIni& current) {
  // Where only one side has changed anything, its comments and its order stay too.
  const std::string before = kernel::IniToText(origin);
  if (before == kernel::IniToText(edited)) return 0;
  if (before == kernel::IniToText(current)) {
    current = CopyOf(edited);
    return 0;
  }

  for (const std::string& section : kernel::IniSections(origin)) {
    if (!HasSection(edited, section)) KXIniDeleteSection(current, section.c_str());
  }
  const KXIni moved_origin = CopyOf(origin), moved_edited = CopyOf(edited);
  for (const std::string& section : kernel::IniSections(edited)) {
    RETURN_IF_ERROR(FollowLines(moved_edited, section, moved_origin, current));
    RETURN_IF_ERROR(ApplyToSection(moved_origin, moved_edited, current, section));
  }
  return 0;
}

}  // namespace zelsetup
