/*
 * Finds how many address lines a layout has and what they say, from its own section, the one that
 * BaseLayout names, or those of the map's additional sets. LayoutLineCount takes the largest count
 * among the base and the sets, and LayoutLineTexts chooses its source by the count it is given.
 */
#include "engine/format/layouts/layout_lines.h"

#include <algorithm>
#include <optional>

#include "kernel/text/text.h"

namespace format {
namespace {

constexpr char kBaseLayout[] = "BaseLayout";
constexpr char kLineCount[] = "AddressLineCount";
constexpr size_t kLongestLine = 255;
constexpr size_t kLongestSection = 79;
constexpr size_t kLongestElement = 7;

// Joins the first lines of two additional sets: organisations go behind names.
void MergeFirstLine(const std::string& line, std::optional<std::string>* merged) {
  if (!*merged) {
    *merged = line;
    return;
  }
  std::string& text = **merged;
  // "O11,P12,L11" is looked for by its first seven characters, "O11,P12"; if the text has them
  // already, the line adds nothing. Otherwise "O11" joins "N11" as "N11,O11", whichever came
  // first.
  const std::string element = line.substr(0, std::min(line.find(' '), kLongestElement));
  if (text.find(element) != std::string::npos) return;
  text = element.starts_with('O') ? text + "," + line : line + "," + text;
  text.resize(std::min(text.size(), kLongestLine));
}

}  // namespace

int32_t LayoutLineCount(LayoutKeys& keys, const HKDataMap_t& map, bool prefixed) {
  if (!prefixed && keys.Has(kBaseLayout)) {
    int32_t count = keys.In(keys.Text(kBaseLayout, kLongestSection)).Number(kLineCount);
    for (const HKHDataSet* set : map.additional) {
      count = std::max(count, keys.In(set->name).Number(kLineCount));
    }
    // Without a positive count there, the section's own count applies.
    if (count > 0) return count;
  }
  return std::max(keys.Number(kLineCount), 0);
}

std::vector<std::string> LayoutLineTexts(LayoutKeys& keys, const HKDataMap_t& map,
                                         FMTPurpose purpose, uint16_t count) {
  LayoutKeys source = keys;
  std::optional<std::string> first_line;
  if (purpose == FMTPurpose::kAddress && keys.Has(kBaseLayout)) {
    LayoutKeys base = keys.In(keys.Text(kBaseLayout, kLongestSection));
    if (base.Number(kLineCount) == count) {
      source = base;
    } else {
      for (const HKHDataSet* set : map.additional) {
        LayoutKeys additional = keys.In(set->name);
        if (additional.Number(kLineCount) != count) continue;
        MergeFirstLine(additional.Text("AddressLine1", kLongestLine), &first_line);
        // The last set with the right count gives the lines from the second on, while the first
        // line is merged from all such sets.
        source = additional;
      }
    }
  }
  std::vector<std::string> lines(count);
  for (size_t i = 0; i < lines.size(); ++i) {
    lines[i] = source.Text(kernel::Format("AddressLine%zu", i + 1).c_str(), kLongestLine);
  }
  if (first_line) lines[0] = std::move(*first_line);
  return lines;
}

}  // namespace format
