#include "kernel/ini/ini_text.h"

#include <algorithm>
#include <iterator>

#include "kernel/ini/ini_lines.h"
#include "kernel/ini/server_keys.h"

namespace kernel {

namespace {

bool IsEmpty(std::string_view line) { return Trim(line).empty(); }

// Where a section's next key goes: before the empty lines that set the next section off, and
// before comments on that section, which an empty line parts from the keys.
size_t EndOfKeys(const std::vector<std::string>& lines) {
  const auto skip_back = [&](size_t end, bool (*is_skipped)(std::string_view)) {
    while (end > 0 && is_skipped(lines[end - 1])) --end;
    return end;
  };
  size_t end = skip_back(lines.size(), IsEmpty);
  while (true) {
    const size_t comment = skip_back(end, IsIniComment);
    const size_t above = skip_back(comment, IsEmpty);
    if (above == comment || above == 0) return end;
    end = above;
  }
}

}  // namespace

IniText::IniText(IniText& original)
    : fingerprint(original.fingerprint.load()),
      names_(original.names_),
      open_end_(original.open_end_) {
  sections_.reserve(original.sections_.size());
  for (SharedSection& section : original.sections_) sections_.push_back(section.Share());
}

void IniText::Append(std::string_view text) {
  if (!text.empty()) open_end_ = !text.ends_with('\n') && !text.ends_with('\r');
  while (!text.empty()) {
    std::string line(TakeIniLine(text));
    // What a crash or a wrong program left there must not cut texts short.
    std::replace(line.begin(), line.end(), '\0', ' ');
    AppendLine(std::move(line));
  }
}

void IniText::AppendLine(std::string line) {
  if (IsIniHeader(line)) {
    sections_.emplace_back().Own().header = std::move(line);
    const uint32_t section = SectionCount() - 1;
    names_.try_emplace(std::string(Trim(SectionName(section))), section);
    return;
  }
  Section& section = sections_.back().Own();
  section.lines.push_back(std::move(line));
  IndexLine(section, static_cast<uint32_t>(section.lines.size() - 1));
}

void IniText::IndexLine(Section& section, uint32_t line) {
  std::string_view key = KeyInIniLine(section.lines[line]);
  if (!key.empty()) section.keys.try_emplace(std::string(key), line);
}

std::string IniText::Text() const {
  std::string text;
  for (uint32_t i = 0; i < SectionCount(); ++i) {
    if (i > 0) text.append(sections_[i]->header).append("\n");
    text += SectionText(i);
  }
  if (open_end_ && !text.empty()) text.pop_back();
  return text;
}

std::string_view IniText::SectionName(uint32_t section) const {
  return section == 0 ? std::string_view() : NameInIniHeader(sections_[section]->header);
}

uint32_t IniText::FindSection(std::string_view name, bool exact) const {
  auto found = names_.find(Trim(name));
  if (found == names_.end()) return kNone;
  if (!exact) return found->second;
  for (uint32_t i = found->second; i < SectionCount(); ++i) {
    if (SectionName(i) == name) return i;
  }
  return kNone;
}

uint32_t IniText::AddSection(std::string_view name) {
  AppendLine("[" + std::string(name) + "]");
  open_end_ = false;
  return SectionCount() - 1;
}

void IniText::RenameSection(uint32_t section, std::string_view name) {
  sections_[section].Own().header = "[" + std::string(name) + "]";
  IndexSections();
}

void IniText::DeleteSections(const std::function<bool(std::string_view name)>& goes) {
  std::erase_if(sections_, [&](const SharedSection& section) {
    return !section->header.empty() && goes(NameInIniHeader(section->header));
  });
  IndexSections();
}

void IniText::LeaveFoundSections() {
  std::vector<SharedSection> found(1);
  for (uint32_t i = 1; i < SectionCount(); ++i) {
    const std::string_view name = Trim(SectionName(i));
    if (name.empty() || FindSection(name, false) != i) continue;
    const std::string header = "[" + std::string(name) + "]";
    SharedSection& section = found.emplace_back(sections_[i]);
    if (section->header != header) section.Own().header = header;
  }
  sections_ = std::move(found);
  open_end_ = false;
  IndexSections();
}

void IniText::IndexSections() {
  names_.clear();
  for (uint32_t i = 1; i < SectionCount(); ++i) {
    names_.try_emplace(std::string(Trim(SectionName(i))), i);
  }
}

std::string IniText::SectionText(uint32_t section) const {
  std::string text;
  for (const std::string& line : sections_[section]->lines) text.append(line).append("\n");
  return text;
}

std::vector<uint32_t> IniText::ValueLines(uint32_t section, std::string_view key) const {
  const std::vector<std::string>& lines = sections_[section]->lines;
  const NameIndex& keys = sections_[section]->keys;
  const auto known = keys.find(key);
  const bool is_list = FindSharedList(key) != nullptr;
  std::vector<uint32_t> value;
  if (known == keys.end() && !is_list) return value;

  IniLineOwner owner;
  for (uint32_t i = known != keys.end() ? known->second : 0; i < lines.size(); ++i) {
    if (!is_list && !value.empty() && IniLineEndsValue(lines[i])) break;
    if (EqualNoCase(owner.Of(lines[i]), key)) value.push_back(i);
  }
  return value;
}

uint32_t IniText::FindKey(uint32_t section, std::string_view key) const {
  const NameIndex& keys = sections_[section]->keys;
  if (const auto known = keys.find(key); known != keys.end()) return known->second;
  const std::vector<uint32_t> list = ValueLines(section, key);
  return list.empty() ? kNone : list[0];
}

std::vector<std::string> IniText::Keys(uint32_t section) const {
  std::vector<std::string> keys;
  NameSet known;
  IniLineOwner owner;
  for (const std::string& line : sections_[section]->lines) {
    const std::string_view key = owner.Of(line);
    if (!key.empty() && !known.contains(key)) keys.push_back(*known.emplace(key).first);
  }
  return keys;
}

void IniText::SetValues(uint32_t section, const IniValues& values) {
  Section& changed = sections_[section].Own();
  LineEdits edits = {EndOfKeys(changed.lines), std::vector<bool>(changed.lines.size()), {}};
  NameSet deleted;
  for (const auto& [key, value] : values) {
    if (value.empty()) {
      deleted.insert(key);
    } else {
      SetValue(section, key, value, edits);
    }
  }
  if (!deleted.empty()) {
    // Equal keys further down go too: they must not come to light now.
    IniLineOwner owner;
    for (size_t i = 0; i < changed.lines.size(); ++i) {
      if (deleted.contains(owner.Of(changed.lines[i]))) edits.goes[i] = true;
    }
  }
  if (!edits.added.empty() || std::ranges::count(edits.goes, true)) Apply(edits, changed);
}

// Writes into the lines that the value has, and notes which of them go and what is added.
void IniText::SetValue(uint32_t section, std::string_view key,
                       const std::vector<std::string>& value, LineEdits& edits) {
  std::vector<std::string>& lines = sections_[section].Own().lines;
  open_end_ = false;
  const std::vector<uint32_t> places = ValueLines(section, key);
  // What stands alike at the end of both keeps its lines, so that one entry can come or go among
  // many. Below a second line with the key none may, since that line might go.
  const auto has_key = [&](uint32_t line) { return !IsFurtherIniLine(lines[line]); };
  const bool is_in_one_place = std::ranges::count_if(places, has_key) <= 1;
  size_t kept = 0;
  while (is_in_one_place && kept + 1 < std::min(places.size(), value.size()) &&
         Value(section, places[places.size() - 1 - kept]) == value[value.size() - 1 - kept]) {
    ++kept;
  }
  const size_t old_count = places.size() - kept, new_count = value.size() - kept;
  const size_t common = std::min(old_count, new_count);
  for (size_t i = 0; i < common; ++i) {
    std::string& line = lines[places[i]];
    if (Value(section, places[i]) == value[i]) continue;
    line.replace(line.find(IsFurtherIniLine(line) ? '+' : '=') + 1, std::string::npos, value[i]);
  }
  for (size_t i = common; i < old_count; ++i) edits.goes[places[i]] = true;
  const size_t above = common > 0 ? places[common - 1] + 1 : edits.end_of_keys;
  for (size_t i = common; i < new_count; ++i) {
    edits.added.push_back({above, (i == 0 ? std::string(key) + "=" : "+") + value[i]});
  }
}

void IniText::Apply(LineEdits& edits, Section& section) {
  std::ranges::stable_sort(edits.added, {}, &LineEdits::NewLine::above);
  std::vector<std::string> old_lines = std::exchange(section.lines, {});
  std::vector<uint32_t> places(old_lines.size(), kNone), new_places;
  auto next = edits.added.begin();
  for (size_t i = 0; i <= old_lines.size(); ++i) {
    for (; next != edits.added.end() && next->above == i; ++next) {
      new_places.push_back(static_cast<uint32_t>(section.lines.size()));
      section.lines.push_back(std::move(next->text));
    }
    if (i == old_lines.size() || edits.goes[i]) continue;
    places[i] = static_cast<uint32_t>(section.lines.size());
    section.lines.push_back(std::move(old_lines[i]));
  }
  for (auto& [key, line] : section.keys) line = places[line];
  std::erase_if(section.keys, [](const auto& key) { return key.second == kNone; });
  for (const uint32_t line : new_places) IndexLine(section, line);
}

}  // namespace kernel
