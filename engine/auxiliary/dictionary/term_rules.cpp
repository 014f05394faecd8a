#include <algorithm>

#include "engine/auxiliary/dictionary/line_terms.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/name_endings.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using settings::TextFilter;

bool BKCHasElement(const LineRules& rules, const TextFilter& rule) {
  auto is_in = [](uint8_t mask, uint16_t bit) { return bit < 8 && (mask >> bit & 1) != 0; };
  return std::ranges::any_of(rules.filter_elements, [&](const DDFElementCode& code) {
    return code.object == rule.object && is_in(rule.levelMask, code.level) &&
           is_in(rule.tagMask, code.tag);
  });
}

// Whether the rule applies to every term: the dictionary has the short forms of single words, but
// neither "Hauptstr." nor the RN of "RN 7", which is Route Nationale.
bool AppliesToAll(const TextFilter& rule) {
  const bool writes_out_words = rule.object == datafiles::kStreet &&
                                rule.replacement.find(' ') != std::string::npos &&
                                rule.replacement.find('#') == std::string::npos;
  return writes_out_words || framework::ShortensEndOfStreet(rule);
}

std::string BKCCleanPunctuation(const DDFBrenvikRecord& record, std::string_view text) {
  std::string clean;
  auto ends_with_gap = [&] {
    return !clean.empty() && (clean.back() == ' ' || clean.back() == record.itemSeparator);
  };
  for (const char c : text) {
    if (c == record.itemSeparator) {
      if (ends_with_gap()) clean.pop_back();
      clean += c;
    } else if (kernel::IsAlnum(c) || kernel::IsAmong(c, record.retained)) {
      clean += c;
    } else if (!clean.empty() && !ends_with_gap()) {
      clean += ' ';
    }
  }
  clean.erase(clean.find_last_not_of(" ,") + 1);
  return clean;
}

}  // namespace

std::string BKCApplyTermRules(const LineRules& rules, std::string_view term) {
  const DDFBrenvikRecord& record = *rules.brenvik;
  std::string text(kernel::Trim(term));
  settings::CharacterSet characters(text);
  for (const TextFilter& rule : record.filters) {
    if (!characters.MayHaveAll(rule.needs)) continue;
    if (BKCHasElement(rules, rule) || AppliesToAll(rule)) {
      framework::ApplyTextFilter(record, rule, text);
      characters = settings::CharacterSet(text);
    }
  }
  if (std::string full = indexes::WithEndingInFull(*rules.habits, text); !full.empty()) {
    text = std::move(full);
  }
  if (!record.removePunctuation) return std::string(kernel::Trim(text));
  return kernel::Fold(0, static_cast<uint16_t>(rules.common->language),
                      BKCCleanPunctuation(record, text));
}

}  // namespace single_line
