#include "kernel/ini/ini_text.h"

#include <algorithm>

#include "kernel/ini/ini.h"
#include "kernel/ini/server_keys.h"
#include "kernel/text/scanning.h"

namespace kernel {

bool IsIniHeader(std::string_view line) {
  line = Trim(line);
  return line.starts_with('[') && line.find(']') != std::string_view::npos;
}

static bool IsComment(std::string_view line) {
  line = Trim(line);
  return line.starts_with(';') || line.starts_with('#');
}

// Up to the last bracket, so that a name may hold brackets too.
std::string_view NameInIniHeader(std::string_view header) {
  size_t start = header.find('[') + 1;
  return header.substr(start, header.rfind(']') - start);
}

std::string_view KeyInIniLine(std::string_view line) {
  size_t equals = line.find('=');
  if (equals == std::string_view::npos || line.starts_with('+')) return {};
  return IsComment(line) ? std::string_view() : Trim(line.substr(0, equals));
}

namespace {

bool IsContinuation(std::string_view line) { return line.starts_with('+'); }

// The first line behind `line` that does not belong to its value.
size_t EndOfValue(const std::vector<std::string>& lines, size_t line) {
  size_t end = line + 1;
  for (size_t i = end; i < lines.size() && !IniLineEndsValue(lines[i]); ++i) {
    if (IsContinuation(lines[i])) end = i + 1;
  }
  return end;
}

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
    const size_t comment = skip_back(end, IsComment);
    const size_t above = skip_back(comment, IsEmpty);
    if (above == comment || above == 0) return end;
    end = above;
  }
}

}  // namespace

std::string_view IniSwitchedOffKey(std::string_view line) {
  if (!IsComment(line)) return {};
  line.remove_prefix(std::min(line.find_first_not_of(";# \t"), line.size()));
  if (IsContinuation(line)) return {};  // an entry of a list, "+Anytown = A"
  const size_t equals = line.find('=');
  if (equals == line.npos) return {};
  const std::string_view key = Trim(line.substr(0, equals));
  const bool is_word = std::ranges::all_of(key, [](char c) {
    return IsAlnum(c) || std::string_view("_+|&").find(c) != std::string_view::npos;
  });
  return is_word ? key : std::string_view();
}

bool IniLineEndsValue(std::string_view line) {
  if (IsContinuation(line) || IsEmpty(line)) return false;
  return !IsComment(line) || !IniSwitchedOffKey(line).empty();
}

IniText::IniText(IniText& original)
    : fingerprint(original.fingerprint.load()),
      names_(original.names_),
      open_end_(original.open_end_) {
  sections_.reserve(original.sections_.size());
  for (SharedSection& section : original.sections_) sections_.push_back(section.Share());
}

void IniText::Append(std::string_view text) {
  const uint32_t first_section = SectionCount() - 1;
  while (!text.empty()) {
    auto end =
        std::find_if(text.begin(), text.end(), [](char c) { return c == '\n' || c == '\r'; });
    std::string line(text.begin(), end);
    text.remove_prefix(line.size());
    open_end_ = text.empty();
    text.remove_prefix(text.starts_with("\r\n") ? 2 : std::min<size_t>(text.size(), 1));
    // What a crash or a wrong program left there must not cut texts short.
    std::replace(line.begin(), line.end(), '\0', ' ');
    AppendLine(std::move(line));
  }
  for (uint32_t i = first_section; i < SectionCount(); ++i) TakeUpLists(sections_[i].Own());
}

void IniText::TakeUpLists(Section& section) {
  std::vector<std::string>& lines = section.lines;
  const auto skip_back = [&](size_t end, auto is_skipped) {
    while (end > 0 && is_skipped(lines[end - 1])) --end;
    return end;
  };
  size_t owner = 0;  // of the value above: the line of its key, or of one that is switched off
  for (size_t i = 0; i < lines.size(); ++i) {
    if (!IsContinuation(lines[i])) {
      if (!IniLineEndsValue(lines[i])) continue;
      const std::string_view key = KeyInIniLine(lines[i]);
      const bool is_list = !key.empty() && FindSharedList(key) != nullptr;
      const size_t first = is_list ? section.keys.find(key)->second : i;
      if (first < i && first == owner) lines[i].replace(0, lines[i].find('=') + 1, "+");
      if (first != owner) owner = i;
      continue;
    }
    const size_t above = skip_back(i, [](const std::string& line) {
      return !IsContinuation(line) && !IniLineEndsValue(line);
    });
    const std::string key(above > 0 ? IniSwitchedOffKey(lines[above - 1]) : std::string_view());
    // Entries such as "+Anytown = A", which stand below a "Yes", cannot take the place of a value.
    if (key.empty() || lines[i].find('=') != std::string::npos) continue;

    const auto known = section.keys.find(key);
    if (known == section.keys.end()) {
      lines[i].replace(0, 1, key + "=");
      IndexLine(section, static_cast<uint32_t>(i));
      owner = i;
      continue;
    }
    const size_t first =
        skip_back(above, [](const std::string& line) { return IsEmpty(line) || IsComment(line); });
    if (first != size_t{known->second} + 1) continue;
    std::rotate(lines.begin() + first - 1, lines.begin() + first, lines.begin() + i);
    known->second = static_cast<uint32_t>(i - 1);
    owner = i - 1;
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

void IniText::DeleteSection(uint32_t section) {
  sections_.erase(sections_.begin() + section);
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

uint32_t IniText::FindKey(uint32_t section, std::string_view key) const {
  const NameIndex& keys = sections_[section]->keys;
  auto found = keys.find(key);
  return found != keys.end() ? found->second : kNone;
}

std::string_view IniText::Key(uint32_t section, uint32_t line) const {
  return KeyInIniLine(sections_[section]->lines[line]);
}

std::string_view IniText::Value(uint32_t section, uint32_t line) const {
  std::string_view text = sections_[section]->lines[line];
  return Trim(text.substr(text.find('=') + 1));
}

const std::string* IniText::NextContinuation(uint32_t section, uint32_t line,
                                             uint32_t& passed) const {
  const std::vector<std::string>& lines = sections_[section]->lines;
  for (size_t i = size_t{line} + 1 + passed; i < lines.size(); ++i) {
    if (IsContinuation(lines[i])) {
      passed = static_cast<uint32_t>(i - line);
      return &lines[i];
    }
    if (IniLineEndsValue(lines[i])) break;
  }
  return nullptr;
}

void IniText::SetValue(uint32_t section, std::string_view key, std::string_view value) {
  Section& changed = sections_[section].Own();
  std::vector<std::string>& lines = changed.lines;
  uint32_t line = FindKey(section, key);
  open_end_ = false;
  if (line == kNone) {
    line = static_cast<uint32_t>(EndOfKeys(lines));
    lines.insert(lines.begin() + line, std::string(key).append("=").append(value));
    if (line > 0) MoveKeys(changed, line - 1, 1);
    IndexLine(changed, line);
    return;
  }
  lines[line].replace(lines[line].find('=') + 1, std::string::npos, value);
  const auto first = lines.begin() + line + 1;
  const auto end = lines.begin() + static_cast<ptrdiff_t>(EndOfValue(lines, line));
  const auto kept_end = std::remove_if(first, end, IsContinuation);
  if (kept_end == end) return;
  MoveKeys(changed, line, -static_cast<int32_t>(end - kept_end));
  lines.erase(kept_end, end);
}

void IniText::SetLines(uint32_t section, uint32_t line, const std::vector<std::string>& value) {
  Section& changed = sections_[section].Own();
  std::vector<std::string>& lines = changed.lines;
  std::vector<size_t> places = {line};
  const size_t end = EndOfValue(lines, line);
  for (size_t i = line + 1; i < end; ++i) {
    if (IsContinuation(lines[i])) places.push_back(i);
  }

  // What stands alike at the end of both keeps its lines, so that one entry can come or go among
  // many.
  const auto old_text = [&](size_t i) { return Trim(lines[places[i]]).substr(1); };
  size_t kept = 0;
  while (kept + 1 < std::min(places.size(), value.size()) &&
         old_text(places.size() - 1 - kept) == value[value.size() - 1 - kept]) {
    ++kept;
  }
  const size_t old_count = places.size() - kept, new_count = value.size() - kept;

  const std::string_view first = Value(section, line);
  if (first != value[0])
    lines[line].replace(lines[line].find('=') + 1, std::string::npos, value[0]);
  for (size_t i = 1; i < std::min(old_count, new_count); ++i) {
    if (old_text(i) != value[i]) lines[places[i]] = "+" + value[i];
  }

  const size_t common = std::min(old_count, new_count);
  for (size_t i = old_count; i > common; --i) lines.erase(lines.begin() + places[i - 1]);
  for (size_t i = new_count; i > common; --i) {
    lines.insert(lines.begin() + places[common - 1] + 1, "+" + value[i - 1]);
  }
  MoveKeys(changed, line, static_cast<int32_t>(new_count) - static_cast<int32_t>(old_count));
  open_end_ = false;
}

void IniText::DeleteKeys(uint32_t section, const KeySet& keys) {
  // Equal keys further down go too: they must not come to light now.
  bool deleting = false;
  auto is_deleted = [&](const std::string& line) {
    const bool is_new_value = IniLineEndsValue(line);
    if (is_new_value) deleting = keys.contains(KeyInIniLine(line));
    return deleting && (is_new_value || IsContinuation(line));
  };
  Section& changed = sections_[section].Own();
  std::erase_if(changed.lines, is_deleted);
  changed.keys.clear();
  for (uint32_t i = 0; i < changed.lines.size(); ++i) IndexLine(changed, i);
}

void IniText::AddContinuation(uint32_t section, uint32_t line, std::string_view text) {
  Section& changed = sections_[section].Own();
  std::vector<std::string>& lines = changed.lines;
  lines.insert(lines.begin() + static_cast<ptrdiff_t>(EndOfValue(lines, line)),
               "+" + std::string(text));
  MoveKeys(changed, line, 1);
  open_end_ = false;
}

void IniText::MoveKeys(Section& section, uint32_t behind, int32_t by) {
  if (by == 0) return;
  for (auto& [key, line] : section.keys) {
    if (line > behind) line += static_cast<uint32_t>(by);
  }
}

}  // namespace kernel
