#include "kernel/ini/layout_lines.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

using Lines = SectionValues::Lines;

constexpr char kExtraLinesKey[] = "AddenzaLines";
constexpr char kFormatKey[] = "AddressLine";
// The line's number stands behind these.
constexpr const char* kKeysOfLine[] = {kFormatKey, "PasteLine", "PasteSelect", "PasteConvert",
                                       "PasteIgnore"};

enum Version { kOrigin, kEdited, kCurrent, kVersions };

struct Layout {
  std::vector<Lines> formats;  // of each line
  size_t first_extra = 0;

  bool operator==(const Layout&) const = default;
};

// Where a line stands in each version that has it.
struct Line {
  std::optional<size_t> in[kVersions];
  bool is_extra = false;
};

std::string KeyOf(const char* key, size_t line) { return key + std::to_string(line + 1); }

// Nothing for a text without the layout, and for more lines than any program writes.
std::optional<Layout> ReadLayout(const LayoutValues& keys) {
  constexpr int32_t kMostLines = 100;
  const int32_t count = keys.Number(kLineCountKey);
  if (count <= 0 || count > kMostLines) return std::nullopt;
  Layout layout;
  for (int32_t line = 0; line < count; ++line) {
    layout.formats.push_back(keys.All(KeyOf(kFormatKey, line)));
  }
  layout.first_extra = count - std::clamp(keys.Number(kExtraLinesKey), 0, count);
  return layout;
}

using Items = std::vector<std::string>;

// "TTOWN" and "L21" for "W30,TTown,L21"; a blank line has none. Lines that share one show the same
// part of an address, or have the same title.
std::vector<Items> ItemsOf(const std::vector<Lines>& formats) {
  std::vector<Items> all;
  for (const Lines& format : formats) {
    const std::string text = Upper(Join(format, ","));
    Items& items = all.emplace_back();
    for (const std::string_view item : Split(text, ',')) items.emplace_back(Trim(item));
    std::erase_if(items, [](std::string_view item) {
      return item.empty() || (item.starts_with('W') && IsDigit(CharAt(item, 1)));
    });
  }
  return all;
}

using Places = std::vector<std::optional<size_t>>;

// Where each line of `before` stands afterwards; none for one that has gone. Of the town's line in
// {street, town, postcode} an edit to {name, street, city, postcode} makes the third.
Places PlacesAfter(const std::vector<Lines>& before, const std::vector<Lines>& after) {
  Places places(before.size());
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
  const std::vector<Items> items = ItemsOf(before), items_after = ItemsOf(after);
  take_free([&](size_t from, size_t to) {
    return std::ranges::find_first_of(items[from], items_after[to]) != items[from].end();
  });

  // As many between two known lines as before: these were rewritten where they stand.
  for (size_t from = 0, end = 0; from < before.size(); from = end + 1) {
    end = std::find_if(places.begin() + from, places.end(), [](auto place) { return place; }) -
          places.begin();
    const size_t first = from == 0 ? 0 : *places[from - 1] + 1;
    const size_t last = end == before.size() ? after.size() : *places[end];
    if (first + (end - from) != last) continue;
    for (size_t line = from; line < end; ++line) {
      if (!is_taken[first + (line - from)]) take(line, first + (line - from));
    }
  }
  if (before.size() == after.size()) {
    take_free(
        [&](size_t from, size_t to) { return !items[from].empty() && !items_after[to].empty(); });
  }
  return places;
}

// The lines of the merged layout. An edit that moves lines decides their order; otherwise the
// others do. What only one of them has added stands behind the same line as there.
std::vector<Line> MergedLines(const Layout (&layouts)[kVersions]) {
  const std::vector<Lines>& origin = layouts[kOrigin].formats;
  Places places[kVersions];
  for (const Version version : {kEdited, kCurrent}) {
    places[version] = PlacesAfter(origin, layouts[version].formats);
  }
  Places order = places[kEdited];
  std::erase(order, std::nullopt);
  const bool moves_lines = !std::is_sorted(order.begin(), order.end());
  const Version leader = moves_lines ? kEdited : kCurrent;
  const Version follower = moves_lines ? kCurrent : kEdited;

  const auto lines_of = [&](Version version) {
    std::vector<Line> lines(layouts[version].formats.size());
    for (size_t i = 0; i < lines.size(); ++i) lines[i].in[version] = i;
    for (size_t i = 0; i < origin.size(); ++i) {
      if (places[version][i]) lines[*places[version][i]].in[kOrigin] = i;
    }
    return lines;
  };
  const auto format = [&](const Line& line, Version version) -> const Lines& {
    return layouts[version].formats[*line.in[version]];
  };

  std::vector<Line> merged = lines_of(leader);
  size_t next = 0;
  for (const Line& line : lines_of(follower)) {
    auto same = std::ranges::find_if(merged, [&](const Line& other) {
      if (line.in[kOrigin] || other.in[kOrigin]) return line.in[kOrigin] == other.in[kOrigin];
      return !other.in[follower] && format(line, follower) == format(other, leader);
    });
    if (same == merged.end()) same = merged.insert(merged.begin() + next, line);
    same->in[follower] = line.in[follower];
    next = same - merged.begin() + 1;
  }

  for (Line& line : merged) {
    const bool stays_away = line.in[kOrigin] && line.in[kEdited] && !line.in[kCurrent] &&
                            format(line, kEdited) == format(line, kOrigin);
    // Then it is a new line, and all its keys count as edited.
    if (line.in[kEdited] && !line.in[kCurrent] && !stays_away) line.in[kOrigin].reset();

    const auto is_extra = [&](Version version) {
      return *line.in[version] >= layouts[version].first_extra;
    };
    const bool edit_decides =
        line.in[kEdited] &&
        (!line.in[kCurrent] || (line.in[kOrigin] && is_extra(kEdited) != is_extra(kOrigin)));
    line.is_extra = is_extra(edit_decides ? kEdited : kCurrent);
  }
  std::erase_if(merged, [](const Line& line) {
    return line.in[kOrigin] && !(line.in[kEdited] && line.in[kCurrent]);
  });
  std::stable_partition(merged.begin(), merged.end(),
                        [](const Line& line) { return !line.is_extra; });
  return merged;
}

void Renumber(LayoutValues& keys, size_t count, const std::vector<Line>& lines, Version version) {
  for (const char* key : kKeysOfLine) {
    std::vector<Lines> values(std::max(count, lines.size()));
    for (size_t i = 0; i < lines.size(); ++i) {
      if (lines[i].in[version]) values[i] = keys.All(KeyOf(key, *lines[i].in[version]));
    }
    for (size_t i = 0; i < values.size(); ++i) {
      keys.section.Set(keys.id + KeyOf(key, i), std::move(values[i]));
    }
  }

  const std::pair<const char*, size_t> counts[] = {
      {kLineCountKey, lines.size()},
      {kExtraLinesKey, std::ranges::count(lines, true, &Line::is_extra)}};
  for (const auto& [key, number] : counts) {
    if (keys.Number(key) == static_cast<int32_t>(number)) continue;
    keys.section.Set(keys.id + key, {std::to_string(number)});
  }
}

}  // namespace

int32_t LayoutValues::Number(const std::string& key) const {
  const SectionValues::Lines& lines = All(key);
  return lines.empty() ? 0 : ToLong(lines.front());
}

bool HasLayout(const LayoutValues& layout) { return layout.Number(kLineCountKey) > 0; }
bool HasLayout(SectionKeys keys) { return keys.Number(kLineCountKey, 0) > 0; }

void NumberLinesAlike(LayoutValues origin, LayoutValues edited, LayoutValues current) {
  LayoutValues* const keys[kVersions] = {&origin, &edited, &current};
  Layout layouts[kVersions];
  for (const Version version : {kOrigin, kEdited, kCurrent}) {
    std::optional<Layout> layout = ReadLayout(*keys[version]);
    if (!layout) return;
    layouts[version] = std::move(*layout);
  }
  if (layouts[kOrigin] == layouts[kEdited] && layouts[kOrigin] == layouts[kCurrent]) return;

  const std::vector<Line> lines = MergedLines(layouts);
  for (const Version version : {kOrigin, kEdited, kCurrent}) {
    // No layout is without lines. Where each side has removed what the other has kept, those of the
    // edit are all new.
    if (lines.empty() && version == kEdited) continue;
    Renumber(*keys[version], layouts[version].formats.size(), lines, version);
  }
}

bool LeaveLinesOf(const LayoutValues& other, LayoutValues layout) {
  const std::optional<Layout> wanted = ReadLayout(other), found = ReadLayout(layout);
  if (!wanted || !found) return false;

  std::vector<Line> lines;
  for (size_t i = 0; i < found->formats.size() && lines.size() < wanted->formats.size(); ++i) {
    if (found->formats[i] != wanted->formats[lines.size()]) continue;
    Line& line = lines.emplace_back();
    line.in[kOrigin] = i;
    line.is_extra = i >= found->first_extra;
  }
  const bool has_all = lines.size() == wanted->formats.size();
  if (has_all) Renumber(layout, found->formats.size(), lines, kOrigin);
  return has_all;
}

}  // namespace kernel
