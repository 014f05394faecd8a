/*
 * Parses lines of sections and keys into one ordered store and writes the store out again as text.
 * Read drives it: a header picks the sections, ReadKey puts a value into all of them through
 * KeyOf, and Include lines lead through ReadIncluded and ReadFile back into Read. The store is
 * shared by all these calls, so a file read later can replace or extend what an earlier one gave.
 * A running source number tells such a replacement from a key given twice by mistake. Set and
 * AddRegions change values once they are read, and ErrorAt leads from a key back to its line.
 */
#include "tools/lldbuild/input/settings_text.h"

#include <algorithm>

#include "kernel/files/file.h"
#include "kernel/files/settings_block.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/program/command_line.h"
#include "kernel/text/characters.h"

namespace lldbuild {

namespace {

constexpr const char kTooLong[] = "settings of more than 4 MiB";

// "[A,B]"
std::vector<std::string> NamesInHeader(std::string_view header) {
  auto names = kernel::Split(header.substr(1, header.size() - 2), ',');
  // For a lone "[" the length above wraps round and substr clips it to nothing, so the missing "]"
  // is what refuses it here.
  if (!header.ends_with(']') || names.empty() || std::ranges::count(names, "") != 0) {
    throw InputError("expected a section such as [Common]");
  }
  return {names.begin(), names.end()};
}

// Takes the sign of "Key+=", "Key|=" or "Key&=" off the key; 0 when there is none.
char TakeSign(std::string& key) {
  // The key must not be empty. ReadKey sees to that: its line is trimmed and does not begin with
  // "=".
  const char sign = key.back();
  const bool is_sign = key.size() > 1 && (sign == '+' || sign == '|' || sign == '&');
  if (!is_sign) return '\0';
  key.pop_back();
  key = std::string(kernel::Trim(key));
  return sign;
}

// With "A" as the value, Rule|=B makes "A+(B)" and Rule&=B makes "A.(B)". An empty value just
// becomes what is added, whatever the sign.
void Join(char sign, std::string_view added, std::string& value) {
  if (value.empty()) {
    value = added;
  } else if (sign == '+') {
    value.append("\n+").append(added);
  } else if (value.find('\n') == std::string::npos) {
    value.append(sign == '|' ? "+(" : ".(").append(added).append(")");
  } else {
    throw InputError("a condition cannot join a value of several lines");
  }
}

}  // namespace

// Entries are found by index, as the vector may move them when it grows. For the same reason the
// reference returned holds only until the next name is added. Case is ignored in the search, and
// the first spelling is the one kept.
template <typename Entry>
Entry& SettingsText::Named<Entry>::FindOrAdd(std::string_view name) {
  auto [place, is_new] = places.try_emplace(std::string(name), entries.size());
  if (is_new) entries.push_back({place->first});
  return entries[place->second];
}

SettingsText::Key& SettingsText::KeyOf(std::string_view section, std::string_view key) {
  return sections_.FindOrAdd(section).keys.FindOrAdd(key);
}

void SettingsText::ReadFile(InputFile& input, const std::filesystem::path& folder,
                            std::string_view name) {
  const std::filesystem::path path = folder / kernel::ToUtf8(name);
  // The path is noted before the file is read, so files that include one another in a circle come
  // to an end.
  if (!files_.insert(path.lexically_normal()).second) return;
  input.ReadOther(folder, name, [&](InputFile& other) { Read(other, path.parent_path()); });
}

// "Include=english.ini french_words.ini"
void SettingsText::ReadIncluded(InputFile& input, const std::filesystem::path& folder) {
  constexpr std::string_view kInclude = "Include=";
  const std::string_view line = kernel::Trim(input.Line());
  if (!line.starts_with(kInclude)) throw InputError("expected a section such as [Common]");
  for (const std::string& file : kernel::SplitArguments(line.substr(kInclude.size()))) {
    ReadFile(input, folder, file);
  }
  // The included files have raised the number in their own Read. Without a new one here, the last
  // of them would share it with the lines below, and replacing one of its keys would be refused as
  // a repetition.
  ++sources_;
}

// "Key=value", or with a sign in front of the "=". Gives the key.
std::string SettingsText::ReadKey(std::string_view line, const std::vector<std::string>& sections,
                                  const std::string& place) {
  const size_t equals = line.find('=');
  if (equals == 0 || equals == std::string_view::npos) {
    throw InputError("expected Key=value, or + and a further line of the value");
  }
  std::string key(kernel::Trim(line.substr(0, equals)));
  const char sign = TakeSign(key);
  const bool replaces = sign == '\0';
  for (const std::string& section : sections) {
    Key& entry = KeyOf(section, key);
    // Numbers start at 1 in Read, so a new key, with 0, passes. "Key+=a" marks the key too, so
    // "Key=b" after it in the same file is refused, while the other order is allowed.
    if (replaces && entry.source == sources_) {
      throw InputError(key + " stands in [" + section + "] twice");
    }
    entry.source = sources_;
    entry.place = place;
    if (replaces) entry.value.clear();
    Join(sign, kernel::Trim(line.substr(equals + 1)), entry.value);
  }
  return key;
}

void SettingsText::Read(InputFile& input, const std::filesystem::path& folder) {
  ++sources_;
  place_ = input.Place();
  std::vector<std::string> sections;
  std::string key;  // that further lines belong to
  size_t size = 0;
  while (input.NextLine()) {
    const std::string_view line = kernel::Trim(input.Line());
    if (line.starts_with(';')) {
      // Its further lines would join the key above.
      if (kernel::IniLineEndsValue(line)) key.clear();
    } else if (line.starts_with('[')) {
      sections = NamesInHeader(line);
      for (const std::string& name : sections) {
        Section& section = sections_.FindOrAdd(name);
        // A section opened again keeps its first place, which ErrorAt gives for keys missing from
        // it.
        if (section.place.empty()) section.place = input.Place();
      }
      // A "+" line straight after a header is thus refused, and does not add to a key of the same
      // name in the new section.
      key.clear();
    } else if (sections.empty()) {
      ReadIncluded(input, folder);
    } else {
      // A line is stored once for each section of the header, so 100 characters below "[A,B]"
      // count as 200. Included files count for themselves; Text checks the whole.
      size += line.size() * sections.size();
      if (size > kSettingsTextLimit) throw InputError(kTooLong);
      if (line.starts_with('+')) {
        if (key.empty()) throw InputError("expected a key before its further lines");
        // The "+" stays in the stored line: "a" and then "+b" give "a\n+b", the same form that
        // Join makes of "Key+=b".
        for (const std::string& section : sections) (KeyOf(section, key).value += '\n') += line;
      } else {
        key = ReadKey(line, sections, input.Place());
      }
    }
  }
}

void SettingsText::Set(std::string_view section, std::string_view key, std::string_view value) {
  // A key that was read keeps its place for ErrorAt. A new one has none, and its section is made
  // if need be.
  KeyOf(section, key).value = value;
}

std::string SettingsText::Value(std::string_view section, std::string_view key) const {
  const Section* found = sections_.Find(section);
  const Key* entry = found != nullptr ? found->keys.Find(key) : nullptr;
  return entry != nullptr ? entry->value : std::string();
}

bool SettingsText::HasSection(std::string_view name) const {
  return sections_.Find(name) != nullptr;
}

std::vector<std::string> SettingsText::SectionNames() const {
  std::vector<std::string> names;
  for (const Section& section : sections_.entries) names.push_back(section.name);
  return names;
}

std::vector<std::string> SettingsText::KeyNames(std::string_view section) const {
  std::vector<std::string> names;
  const Section* found = sections_.Find(section);
  if (found == nullptr) return names;
  for (const Key& key : found->keys.entries) names.push_back(key.name);
  return names;
}

InputError SettingsText::ErrorAt(std::string_view section, std::string_view key,
                                 std::string_view what) const {
  const Section* found = sections_.Find(section);
  const Key* entry = found != nullptr ? found->keys.Find(key) : nullptr;
  // The nearest place known: the key's line, else the first header of the section, else where the
  // last Read began.
  const std::string& place = entry != nullptr   ? entry->place
                             : found != nullptr ? found->place
                                                : place_;
  std::string text("[");
  text.append(section).append("]");
  if (!key.empty()) text.append(" ").append(key);
  const bool is_there = entry != nullptr || (found != nullptr && key.empty());
  // When the key or section is absent, the caller's text is dropped for "missing".
  text.append(": ").append(is_there ? what : "missing");
  return InputError(place, text);
}

void SettingsText::AddRegions() {
  for (const char* list : {"USStateList", "CANProvinceList"}) {
    const std::string rows = Value("Common", list);
    // Without the test for the section, Set would create it. Rows already under Region are
    // replaced, and if both lists are there, the provinces stay.
    if (HasSection("Words") && !rows.empty()) Set("Words", "Region", rows);
  }
}

std::string SettingsText::Text() const {
  std::string text;
  for (const Section& section : sections_.entries) {
    text += "[" + section.name + "]\n";
    for (const Key& key : section.keys.entries) text += key.name + "=" + key.value + "\n";
  }
  // Rows put in by Set were not counted in Read, so the limit is checked again, on the text as
  // FileLines gives it.
  if (kernel::FileLines(text).size() > kSettingsTextLimit) throw InputError(kTooLong);
  return text;
}

}  // namespace lldbuild
