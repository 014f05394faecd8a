/*
 * Gathers pairs of interchangeable words from the settings, the street filters and the habits into
 * one list, normalising the first two kinds and keeping their text in words_.
 */
#include "engine/framework/server/abbreviated_words.h"

#include <algorithm>

#include "engine/datafiles/scans/charmap.h"
#include "engine/framework/base/text_filters.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace framework {

KXStatus AbbreviatedWords::Read(const DDFInstance* settings) {
  DDFRawValues lines{settings, "Common", "Abbreviations"};
  RETURN_IF_ERROR(DDFDispatch(lines));
  for (const std::string& line : lines.values) {
    const auto fields = kernel::Split(line, ',');
    const bool cuts_at_length = fields.size() > 1 && fields[1].find('X') != std::string_view::npos;
    // Skips lines that are too short or have an X in their second field. From "S,E,Street,St"
    // comes the pair of "St" and "Street", short form first.
    if (fields.size() < 4 || cuts_at_length) continue;
    pairs_.push_back({Normalised(fields[3]), Normalised(fields[2])});
  }
  return 0;
}

void AbbreviatedWords::AddStreetTypes(const DDFBrenvikRecord& filters) {
  using settings::TextFilter;
  auto is_word = [](std::string_view text) {
    return std::ranges::all_of(text, kernel::IsAnyLetter);
  };
  for (const auto* rules : {&filters.filters, &filters.nonCertFilters}) {
    for (const TextFilter& rule : *rules) {
      const bool is_type = WritesOutStreetType(rule);
      if (!is_type || !is_word(rule.pattern) || !is_word(rule.replacement)) continue;
      pairs_.push_back({Normalised(rule.pattern), Normalised(rule.replacement)});
    }
  }
}

void AbbreviatedWords::AddShortForms(const settings::Habits& habits) {
  // Taken over as they are, without passing through Normalised.
  pairs_.insert(pairs_.end(), habits.short_forms.begin(), habits.short_forms.end());
}

std::string_view AbbreviatedWords::Normalised(std::string_view word) {
  // Growing a deque at its end leaves its elements in place, so views returned earlier stay valid;
  // a vector could move them.
  LL2NormaliseText(words_.emplace_back(word), datafiles::TextKind::kData);
  return words_.back();
}

}  // namespace framework
