#include "kernel/ini/comments.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kernel/ini/ini_lines.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

// A setting that is switched off is one of these, with the further lines below it.
using LineViews = std::vector<std::string_view>;

bool IsBlank(std::string_view line) { return Trim(line).empty(); }

bool IsSetting(std::string_view line) {
  return IsFurtherIniLine(line) || !KeyInIniLine(line).empty();
}

bool IsNote(std::string_view line) {
  return !IsBlank(line) && !IsSetting(line) && !IsIniHeader(line);
}

// Whether lines below an entry of a list, which is switched off, are in force. Without it they
// would belong to the key above.
bool HasEntriesBelow(const LineViews& lines, size_t place) {
  if (!IniLineEndsValue(lines[place])) return false;
  const auto next = std::find_if(lines.begin() + place + 1, lines.end(), [](std::string_view line) {
    return IsFurtherIniLine(line) || IniLineEndsValue(line);
  });
  return next != lines.end() && IsFurtherIniLine(*next);
}

// A section with the comment that stands right above its header. The first part of a text is what
// stands before all sections.
struct Part {
  std::string_view name;
  LineViews lines;
};

std::vector<Part> PartsOf(std::string_view text) {
  std::vector<Part> parts(1);
  size_t switched_off = SIZE_MAX;  // where the setting stands whose further lines are read
  for (const IniLine& line : IniTextLines(text)) {
    if (IsIniHeader(line.text)) {
      LineViews& above = parts.back().lines;
      auto comment = above.end();
      // A setting that is switched off belongs to the section where it stood.
      while (comment != above.begin() && IsNote(comment[-1]) && !IniLineEndsValue(comment[-1])) {
        --comment;
      }
      Part part = {line.section, LineViews(comment, above.end())};
      above.erase(comment, above.end());
      parts.push_back(std::move(part));
    }
    LineViews& lines = parts.back().lines;
    const bool is_nobodys = IsFurtherIniLine(line.text) && line.key.empty();
    if (is_nobodys && switched_off < lines.size()) {
      const char* const start = lines[switched_off].data();
      lines.resize(switched_off);
      lines.emplace_back(start, line.text.data() + line.text.size() - start);
      continue;
    }
    if (IniLineEndsValue(line.text)) {
      switched_off = IsIniComment(line.text) ? lines.size() : SIZE_MAX;
    }
    lines.push_back(line.text);
  }
  return parts;
}

// Of sections with one name the first counts. Those without a name are nobody's.
class PartIndex {
 public:
  explicit PartIndex(const std::vector<Part>& parts) {
    for (size_t i = 1; i < parts.size(); ++i) {
      if (!parts[i].name.empty()) places_.try_emplace(parts[i].name, i);
    }
    places_.emplace(std::string_view(), 0);
  }
  std::optional<size_t> Find(std::string_view name) const {
    const auto found = places_.find(name);
    return found != places_.end() ? std::optional(found->second) : std::nullopt;
  }
  bool Counts(const std::vector<Part>& parts, size_t place) const {
    return Find(parts[place].name) == place;
  }

 private:
  std::unordered_map<std::string_view, size_t, HashNoCase, SameNoCase> places_;
};

using Counts = std::unordered_map<std::string_view, int>;

Counts CommentsOf(const LineViews& lines) {
  Counts counts;
  for (const std::string_view line : lines) {
    if (IsNote(line)) ++counts[Trim(line)];
  }
  return counts;
}

int CountOf(const Counts& counts, std::string_view line) {
  const auto found = counts.find(Trim(line));
  return found != counts.end() ? found->second : 0;
}

LineViews SettingsOf(const LineViews& lines) {
  LineViews settings;
  for (const std::string_view line : lines) {
    if (IsSetting(line)) settings.push_back(Trim(line));
  }
  return settings;
}

// By what a line is known although its value or its place may have changed.
std::string IdentityOf(std::string_view line) {
  if (IsIniHeader(line)) return "[";
  if (IsSetting(line) && !IsFurtherIniLine(line)) return Upper(KeyInIniLine(line)) + "=";
  return std::string(Trim(line));
}

// The lines [first, end) of an edited section, all of them new comments.
struct NewNotes {
  size_t first, end;
};

// Adds a comment, parted by an empty line from what stands above and below where it is in `edited`.
// `below` is the identity of the line that comes next there, if any does.
void AddNotes(const LineViews& edited, const NewNotes& block,
              const std::optional<std::string>& below, LineViews& merged) {
  const auto& [first, end] = block;
  const bool has_gap_above = first > 0 && IsBlank(edited[first - 1]);
  if (has_gap_above && !merged.empty() && !IsBlank(merged.back())) merged.emplace_back();
  merged.insert(merged.end(), edited.begin() + first, edited.begin() + end);

  if (end == edited.size() || !IsBlank(edited[end])) return;
  const auto next = std::find_if_not(edited.begin() + end, edited.end(), IsBlank);
  const bool is_last = next == edited.end();
  if (is_last ? !below : IdentityOf(*next) == below) merged.emplace_back();
}

// Finds for new comments the place that they have in the edited section.
class NotePlaces {
 public:
  NotePlaces(const LineViews& edited, const LineViews& current)
      : edited_(edited), current_(current) {
    for (size_t i = 0; i < current.size(); ++i) {
      if (!IsBlank(current[i])) known_.try_emplace(IdentityOf(current[i]), i);
    }
    above_.resize(edited.size() + 1, kNone);
    below_.resize(edited.size() + 1, kNone);
    for (size_t i = 0; i < edited.size(); ++i) {
      above_[i + 1] = Find(edited[i]).value_or(above_[i]);
    }
    for (size_t i = edited.size(); i-- > 0;) below_[i] = Find(edited[i]).value_or(below_[i + 1]);

    const size_t end = current.size();
    gap_.resize(end + 1, end);
    entries_end_.resize(end + 1, end);
    value_end_.resize(end + 1, kNone);
    for (size_t i = end; i-- > 0;) {
      const bool is_entry = IsFurtherIniLine(current[i]);
      gap_[i] = IsBlank(current[i]) ? i : gap_[i + 1];
      entries_end_[i] = is_entry ? entries_end_[i + 1] : i;
      if (!IniLineEndsValue(current[i])) value_end_[i] = value_end_[i + 1];
      if (is_entry && value_end_[i] == kNone) value_end_[i] = i + 1;
    }
  }

  // Before which line of `current` the comment belongs. A setting that is switched off would end
  // the value above it, and so goes behind all lines of that.
  size_t Of(const NewNotes& block) const {
    const size_t place = Beside(block);
    const bool ends_value =
        std::any_of(edited_.begin() + block.first, edited_.begin() + block.end, IniLineEndsValue);
    return ends_value && value_end_[place] != kNone ? value_end_[place] : place;
  }

 private:
  static constexpr size_t kNone = SIZE_MAX;
  size_t Beside(const NewNotes& block) const {
    const auto& [first, end] = block;
    const bool touches_below = end < edited_.size() && !IsBlank(edited_[end]);
    const bool touches_above = first > 0 && !IsBlank(edited_[first - 1]);
    if (touches_below && below_[end] != kNone) return below_[end];
    if (above_[first] == kNone) return below_[end] != kNone ? below_[end] : current_.size();

    const size_t place = entries_end_[above_[first] + 1];
    return touches_above ? place : gap_[place];
  }
  std::optional<size_t> Find(std::string_view line) const {
    if (IsBlank(line)) return std::nullopt;
    const auto found = known_.find(IdentityOf(line));
    return found != known_.end() ? std::optional(found->second) : std::nullopt;
  }

  const LineViews& edited_;
  const LineViews& current_;
  std::unordered_map<std::string, size_t> known_;
  // For each place of `edited`, where the next known line above or below stands in `current`.
  std::vector<size_t> above_, below_;
  // For each place of `current`, the next empty line, the first line that is no further one, and
  // the end of the value that has lines below.
  std::vector<size_t> gap_, entries_end_, value_end_;
};

LineViews MergeLines(const LineViews& origin, const LineViews& edited, const LineViews& current) {
  const Counts before = CommentsOf(origin), now = CommentsOf(edited), theirs = CommentsOf(current);

  std::vector<bool> is_new(edited.size());
  Counts seen;
  for (size_t i = 0; i < edited.size(); ++i) {
    is_new[i] = IsNote(edited[i]) && ++seen[Trim(edited[i])] > std::max(CountOf(before, edited[i]),
                                                                        CountOf(theirs, edited[i]));
  }
  const NotePlaces places(edited, current);
  std::vector<std::vector<NewNotes>> blocks(current.size() + 1);
  for (size_t i = 0, end = 0; i < edited.size(); i = end) {
    end = i + 1;
    if (!is_new[i]) continue;
    while (end < edited.size() && is_new[end]) ++end;
    blocks[places.Of({i, end})].push_back({i, end});
  }

  Counts going;
  for (const auto& [line, count] : before) {
    const int removed = count - CountOf(now, line);
    going[line] = std::min(removed, CountOf(theirs, line) - CountOf(now, line));
  }
  LineViews merged;
  for (size_t i = 0; i <= current.size(); ++i) {
    const bool is_end = i == current.size();
    if (!blocks[i].empty()) {
      const auto below = is_end ? std::nullopt : std::optional(IdentityOf(current[i]));
      for (const NewNotes& block : blocks[i]) AddNotes(edited, block, below, merged);
    }
    if (is_end) break;
    const bool may_go = IsNote(current[i]) && !HasEntriesBelow(current, i);
    if (may_go && going[Trim(current[i])]-- > 0) continue;
    merged.push_back(current[i]);
  }

  // A section has one spelling.
  const auto old_header = std::ranges::find_if(origin, IsIniHeader);
  const auto new_header = std::ranges::find_if(edited, IsIniHeader);
  if (old_header != origin.end() && *old_header != *new_header) {
    *std::ranges::find_if(merged, IsIniHeader) = *new_header;
  }
  return merged;
}

bool EndsWithGap(const LineViews& lines) { return !lines.empty() && IsBlank(lines.back()); }

std::string TextOf(const LineViews& lines, bool has_last_end) {
  std::string text;
  for (const std::string_view line : lines) text.append(line).append("\n");
  if (!has_last_end && !text.empty()) text.pop_back();
  return text;
}

}  // namespace

std::string MergeComments(const std::string& origin, const std::string& edited,
                          const std::string& current) {
  const std::vector<Part> before = PartsOf(origin), now = PartsOf(edited),
                          theirs = PartsOf(current);
  const PartIndex in_origin(before), in_edited(now), in_current(theirs);

  // Behind which section that others have each new one goes.
  std::vector<std::vector<size_t>> new_behind(theirs.size());
  for (size_t i = 0, last = 0; i < now.size(); ++i) {
    if (!in_edited.Counts(now, i)) continue;
    if (const auto place = in_current.Find(now[i].name)) {
      last = *place;
      continue;
    }
    const auto old = in_origin.Find(now[i].name);
    const bool is_edited = !old || SettingsOf(before[*old].lines) != SettingsOf(now[i].lines);
    if (is_edited) new_behind[last].push_back(i);
  }

  LineViews merged;
  const auto add = [&](const LineViews& lines) {
    merged.insert(merged.end(), lines.begin(), lines.end());
  };
  for (size_t i = 0; i < theirs.size(); ++i) {
    const LineViews& lines = theirs[i].lines;
    const bool counts = in_current.Counts(theirs, i);
    const auto old = in_origin.Find(theirs[i].name), place = in_edited.Find(theirs[i].name);
    const LineViews old_lines = old ? before[*old].lines : LineViews();
    if (counts && place) {
      add(old_lines == now[*place].lines ? lines : MergeLines(old_lines, now[*place].lines, lines));
    } else if (counts && old && SettingsOf(old_lines) == SettingsOf(lines)) {
      // What others have noted there stays, without the header.
      const Counts known = CommentsOf(old_lines);
      std::ranges::copy_if(lines, std::back_inserter(merged), [&](std::string_view line) {
        return IsNote(line) && CountOf(known, line) == 0;
      });
    } else {
      add(lines);
    }

    for (const size_t added : new_behind[i]) {
      const bool has_gap = added > 0 && EndsWithGap(now[added - 1].lines);
      if (has_gap && !merged.empty() && !EndsWithGap(merged)) merged.emplace_back();
      add(now[added].lines);
      if (has_gap && i + 1 < theirs.size() && !EndsWithGap(merged)) merged.emplace_back();
    }
  }
  const bool had_gap = EndsWithGap(now.back().lines) || EndsWithGap(theirs.back().lines);
  while (!had_gap && EndsWithGap(merged)) merged.pop_back();
  return TextOf(merged, current.empty() || current.ends_with('\n'));
}

std::string WithCommentsOf(const std::string& text, const std::string& other) {
  const std::vector<Part> parts = PartsOf(text), others = PartsOf(other);
  const PartIndex in_other(others);
  LineViews kept;
  for (const Part& part : parts) {
    const auto place = in_other.Find(part.name);
    Counts known = CommentsOf(place ? others[*place].lines : LineViews());
    for (size_t i = 0; i < part.lines.size(); ++i) {
      const std::string_view line = part.lines[i];
      const bool may_go = IsNote(line) && !HasEntriesBelow(part.lines, i);
      if (!may_go || known[Trim(line)]-- > 0) kept.push_back(line);
    }
  }
  return TextOf(kept, text.empty() || text.ends_with('\n'));
}

}  // namespace kernel
