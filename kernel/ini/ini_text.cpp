#include "kernel/ini/ini_text.h"

#include <algorithm>

#include "kernel/ini/ini.h"
#include "kernel/text/scanning.h"

namespace kernel {

namespace {

bool IsHeader(std::string_view line) {
  line = Trim(line);
  return line.starts_with('[') && line.find(']') != std::string_view::npos;
}

// Up to the last bracket, so that a name may hold brackets too.
std::string_view NameInHeader(std::string_view header) {
  size_t start = header.find('[') + 1;
  return header.substr(start, header.rfind(']') - start);
}

std::string_view KeyInLine(std::string_view line) {
  size_t equals = line.find('=');
  if (equals == std::string_view::npos || line.starts_with('+')) return {};
  std::string_view key = Trim(line.substr(0, equals));
  return key.starts_with(';') ? std::string_view() : key;
}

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

bool IsComment(std::string_view line) {
  line = Trim(line);
  return line.starts_with(';') || line.starts_with('#');
}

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

bool IniLineEndsValue(std::string_view line) {
  if (IsContinuation(line) || IsEmpty(line)) return false;
  if (!IsComment(line)) return true;
  const std::string_view comment = Trim(Trim(line).substr(1));
  const std::string_view key = Trim(comment.substr(0, comment.find('=')));
  return key.size() < comment.size() && !key.empty() &&
         std::ranges::all_of(key, [](char c) { return IsAlnum(c) || c == '_'; });
}

IniText::IniText(IniText& original)
    : fingerprint(original.fingerprint.load()),
      names_(original.names_),
      open_end_(original.open_end_) {
  sections_.reserve(original.sections_.size());
  for (SharedSection& section : original.sections_) sections_.push_back(section.Share());
}

void IniText::Append(std::string_view text) {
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
}

void IniText::AppendLine(std::string line) {
  if (IsHeader(line)) {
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
  std::string_view key = KeyInLine(section.lines[line]);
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
  return section == 0 ? std::string_view() : NameInHeader(sections_[section]->header);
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

void IniText::DeleteSection(uint32_t section) {
  sections_.erase(sections_.begin() + section);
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
  return KeyInLine(sections_[section]->lines[line]);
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

void IniText::DeleteKey(uint32_t section, std::string_view key) {
  // Equal keys further down go too: they must not come to light now.
  bool deleting = false;
  auto is_deleted = [&](const std::string& line) {
    const bool is_new_value = IniLineEndsValue(line);
    if (is_new_value) deleting = EqualNoCase(KeyInLine(line), key);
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
  for (auto& [key, line] : section.keys) {
    if (line > behind) line += static_cast<uint32_t>(by);
  }
}

}  // namespace kernel
