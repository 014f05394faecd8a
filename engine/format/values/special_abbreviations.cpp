#include "engine/format/values/special_abbreviations.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/format/instance.h"
#include "engine/format/values/word_case.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using Rule = settings::Abbreviation;  // none makes a line longer
using settings::AbbreviationGroup;
using settings::AbbreviationRuleSet;
using settings::Condition;

struct Match {
  const Rule* rule;
  size_t place;
};

// Whether the rule's long text stands there as a whole word, where the rule wants it.
bool StandsAt(std::string_view line, size_t place, const Rule& rule) {
  const size_t end = place + rule.longText.size();
  if (end > line.size() || (place > 0 && line[place - 1] != ' ') ||
      (end < line.size() && line[end] != ' ') ||
      !kernel::EqualNoCase(line.substr(place, rule.longText.size()), rule.longText)) {
    return false;
  }
  uint32_t position = 0;
  if (place == 0) position |= Abbreviation::kFirstWord;
  if (end == line.size()) position |= Abbreviation::kLastWord;
  return (rule.flags & (position != 0 ? position : Abbreviation::kWord)) != 0;
}

std::vector<Match> FindMatches(std::string_view line, const AbbreviationGroup& group,
                               bool from_end) {
  std::vector<Match> matches;
  for (const Rule& rule : group.rules) {
    for (size_t place = 0; place + rule.longText.size() <= line.size(); ++place) {
      if (StandsAt(line, place, rule)) matches.push_back({&rule, place});
    }
  }
  std::ranges::stable_sort(matches, {}, &Match::place);
  if (from_end) std::ranges::reverse(matches);
  return matches;
}

void ApplyGroup(const AbbreviationGroup& group, uint16_t flags, size_t width, KXFAddr::Line& line) {
  if (line.text.size() <= width) return;
  const bool from_end = (flags & AbbreviationRuleSet::kFromLineEnd) != 0;
  // From the end, places in front of a replaced word do not change.
  const bool correct = !from_end && (flags & AbbreviationRuleSet::kCorrectOffsets) != 0;
  size_t removed = 0;
  for (const Match& match : FindMatches(line.text, group, from_end)) {
    if (line.text.size() <= width) return;
    if (match.place < removed || !StandsAt(line.text, match.place - removed, *match.rule)) continue;
    const size_t length = line.text.size();
    ReplaceKeepingCase(line.text, match.place - removed, match.rule->longText.size(),
                       match.rule->shortText);
    if (line.text.ends_with(' ')) line.text.pop_back();  // the last word has gone
    line.flags |= KXFAddr::kShortened;
    if (correct) removed += length - line.text.size();
  }
}

// Whether a layout line names the element, and nothing else may stand where it goes.
bool IsFixedOn(const FMTLayoutSpec& layout, size_t line, const DDFElementCode& element) {
  return std::ranges::any_of(layout.items, [&](const FMTLayoutItem& item) {
    return item.element.object == element.object && item.element.level == element.level &&
           item.element.tag == element.tag && (item.flags & FMTLayoutItem::kNamed) != 0 &&
           item.IsFixed() && item.first_line == line;
  });
}

const AbbreviationRuleSet* FindRuleSet(const settings::FormatRecord& rules,
                                       const FMTLayoutSpec& layout, size_t line) {
  auto holds = [&](const Condition& node) {
    return node.kind == settings::ConditionKind::kLeaf &&
           (node.text == "*" || node.text == "1" || IsFixedOn(layout, line, node.element));
  };
  const settings::ConditionTests tests{.leaf = holds,
                                       .qualifier = [](const Condition&) { return false; }};
  auto found = std::ranges::find_if(rules.ruleSets, [&](const AbbreviationRuleSet& set) {
    return DDFEvaluateCondition(set.condition, tests);
  });
  return found != rules.ruleSets.end() ? &*found : nullptr;
}

}  // namespace

bool ApplySpecialAbbreviations(const FMTInstance& instance, const FMTLayoutSpec& layout,
                               size_t line_index, KXFAddr::Line& line) {
  const settings::FormatRecord& rules = *instance.format;
  const size_t width = layout.lines[line_index].width;
  if (const AbbreviationRuleSet* set = FindRuleSet(rules, layout, line_index)) {
    auto apply = [&](const std::vector<size_t>& places,
                     const std::vector<AbbreviationGroup>& groups) {
      for (size_t place : places) ApplyGroup(groups[place], set->flags, width, line);
    };
    if (layout.special_abbreviations32) apply(set->groups32, rules.groups32);
    apply(set->groups, rules.groups);
  }
  if (line.text.size() <= width) return true;
  line.text.resize(width);
  return false;
}

}  // namespace format
