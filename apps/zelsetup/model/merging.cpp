#include "apps/zelsetup/model/merging.h"

#include <algorithm>
#include <new>
#include <unordered_set>

#include "apps/zelsetup/model/section_keys.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

constexpr char kLineCount[] = "AddressLineCount";
constexpr std::string_view kLines = "AddressLine", kExtraLines = "AddenzaLines";
constexpr std::string_view kPasteKeys = "Paste";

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

// "GBRPasteConvert3" belongs to the third line, which may be the fourth by now.
bool HasMovedWithItsLine(const std::string& key, const Keys& changed) {
  const size_t paste = kernel::FindNoCase(key, kPasteKeys);
  return paste != key.npos && kernel::IsDigit(key.back()) &&
         changed.contains(key.substr(0, paste) + kLineCount);
}

// Each layout has an entry of its own in the list of hot keys.
Lines MergeLists(const Lines& origin, const Lines& edited, Lines current) {
  const auto lacks = [](const Lines& lines, const std::string& line) {
    return std::ranges::count(lines, line) == 0;
  };
  std::erase_if(current, [&](const std::string& line) {
    return lacks(edited, line) && !lacks(origin, line);
  });
  for (size_t place = 0; place < edited.size(); ++place) {
    if (!lacks(origin, edited[place]) || !lacks(current, edited[place])) continue;
    current.insert(current.begin() + std::min(place, current.size()), edited[place]);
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
    if (!is_whole && !groups.contains(GroupOf(key)) && !HasMovedWithItsLine(key, changed)) continue;
    const bool is_list = kernel::EqualNoCase(key, kHotKeyList) && !is_whole;
    RETURN_IF_ERROR(target.Set(
        key, is_list ? MergeLists(before.All(key), now.All(key), target.All(key)) : now.All(key)));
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
  for (const std::string& section : kernel::IniSections(edited)) {
    RETURN_IF_ERROR(ApplyToSection(origin, edited, current, section));
  }
  return 0;
}

}  // namespace zelsetup
