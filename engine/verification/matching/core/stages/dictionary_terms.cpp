#include "engine/verification/matching/core/stages/dictionary_terms.h"

#include <algorithm>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/text/term_texts.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/stage_scripts/stage_scripts.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// None when the stage does nothing to the words of the term.
std::optional<std::string_view> WithWordsChanged(const SLGInstance& instance,
                                                 const SLGToken& token) {
  using enum TermChange;
  const auto gets = [&](TermChange change) {
    return token.ChangesIn(instance.search.stage, change);
  };
  const std::string_view text = token.term_text;
  if (gets(kLastWord)) return SLGTextLastWord(instance, text, false);
  if (gets(kLastWordAtPunctuation)) return SLGTextLastWord(instance, text, true);
  if (gets(kFirstWord)) return SLGTextFirstWord(text);
  if (gets(kRemoveNumber)) return SLGTextRemoveNumberWord(text);
  if (gets(kDropFirstWord)) return SLGTextDropFirstWord(text);
  if (gets(kDropFirstTwoWords)) return SLGTextDropFirstTwoWords(text);
  if (gets(kDropLastWord)) return SLGTextDropLastWord(text);
  if (gets(kDropLastTwoWords)) return SLGTextDropLastTwoWords(text);
  return std::nullopt;
}

TermParts& AddTermOf(SLGInstance& instance, size_t token, std::string_view text) {
  TermParts& term = instance.data.finders->dictionaries->term_parts.Add();
  term.text = text;
  if (instance.options.Country().short_words_are_codes) {
    SLGUsaAbbreviateDirection(*instance.options.habits, term.text);
  }
  if (instance.options.Country().terms_keep_numbers) {
    term.flags = dictionary::kAlwaysExpected;
  }
  SLGBrenvikTermFilter(instance, token, term);
  term.distance = SLGStageEditDistance(instance, instance.search.stage, token);
  return term;
}

void TracePlaceTerm(const Trace& trace, const TermParts& term) {
  const char* before = " <Place positions: ";
  for (const std::vector<dictionary::Interval>& list : term.lists) {
    for (const dictionary::Interval& interval : list) {
      trace.Print("%s%u", before, interval.start);
      before = " ";
    }
    before = " | ";
  }
  trace.Write(">\n");
}

void TraceTextTerm(const Trace& trace, const TermParts& term) {
  trace.Print(" [%s (%d)", term.text.c_str(), term.distance);
  if (term.filter.empty()) return trace.Write(" (NULL)]\n");
  trace.Write(" {");
  for (const dictionary::FilterElement& element : term.filter) {
    trace.Print("%x%x%x ", element.object, element.level, element.tag);
  }
  trace.Write("}]\n");
}

bool IsPlaceTerm(const TermParts& term) { return (term.flags & dictionary::kOwnPositions) != 0; }

}  // namespace

void UsePlacePositions(const SLGToken& token, TermParts& term) {
  term.flags = dictionary::kOwnPositions;
  for (const PlaceGroup& group : token.chosen_groups) {
    std::vector<dictionary::Interval>& list = term.lists.emplace_back();
    for (const PositionRange& range : group.ranges) list.push_back({range.start, range.end});
  }
}

TermCounts AddTokenTerms(SLGInstance& instance, uint32_t left_out_tokens) {
  Tokens& tokens = instance.request.tokens;
  const auto takes_part = [&](size_t index) {
    const bool is_left_out = index < 32 && (left_out_tokens >> index & 1) != 0;
    return tokens[index].IsTermOf(instance.search.stage) && !is_left_out;
  };

  TermCounts counts;
  for (size_t index = 0; index < tokens.size(); ++index) {
    if (!takes_part(index)) continue;
    tokens[index].has_extra_term = false;
    const bool is_place = SLGBrenvikTermText(instance, index);
    TermParts& term = AddTermOf(instance, index, tokens[index].term_text);
    if (is_place) UsePlacePositions(tokens[index], term);
    counts.places += is_place;
  }
  for (size_t index = 0; index < tokens.size(); ++index) {
    if (!takes_part(index) || !tokens[index].has_extra_term) continue;
    AddTermOf(instance, index, tokens[index].extra_term_text);
    ++counts.extra;
  }
  counts.all = instance.data.finders->dictionaries->term_parts.size();
  return counts;
}

uint16_t AllowedMissingTerms(const SLGInstance& instance, const TermCounts& counts) {
  const size_t plain = counts.all - counts.extra;
  size_t missing = (plain - 1) / 2 + counts.extra;
  if (instance.CurrentStage().engine.one_term) {
    missing = counts.all - 1;
  } else if (counts.places > 0 && instance.options.Country().all_places_must_be_met) {
    // The places must all be met, and one place alone is not enough.
    missing = counts.all - std::min(counts.all, std::max<size_t>(counts.places, 2));
  } else if (!instance.search.agreed_places.empty()) {
    missing = counts.all - 1;
  }
  return static_cast<uint16_t>(missing);
}

void AnnounceTerms(SLGInstance& instance, std::span<const TermParts> terms) {
  std::string& progress = instance.data.finders->progress;
  progress = "Brenvik searching with terms:";
  for (const TermParts& term : terms) {
    if (IsPlaceTerm(term)) {
      progress += "\n <Place position(s)>";
    } else {
      progress.append("\n [").append(term.text).append("]");
    }
  }
  SLGCheckTermination(instance, progress);

  const Trace& trace = instance.trace;
  if (trace.Flags() == Trace::kSearch) trace.Write(progress);
  if (!trace.Detail() && !trace.Scripts()) return;
  trace.Write("\nBrenvik searching with: [TERM (edit distance) {filters}]\n");
  for (const TermParts& term : terms) {
    IsPlaceTerm(term) ? TracePlaceTerm(trace, term) : TraceTextTerm(trace, term);
  }
}

}  // namespace matching

bool SLGBrenvikTermText(SLGInstance& instance, size_t index) {
  using matching::TermChange;
  SLGToken& token = instance.request.tokens[index];
  const uint16_t stage = instance.search.stage;
  if (token.ChangesIn(stage, TermChange::kCountryRules)) SLGCountryReformatToken(instance, index);
  if (token.ChangesIn(stage, TermChange::kPlacePositions)) return true;

  const size_t cut_off = instance.Settings().postcodeCutoff;
  if (const auto changed = matching::WithWordsChanged(instance, token)) {
    token.term_text = *changed;
  } else if (instance.options.Country().terms_keep_numbers) {
    // The number may be the street's, as in "Highway 12"; the 12 of "200 Main St Apt 12" is not.
    token.term_text =
        WithoutUnits(house_numbers::TypedNumbers(*instance.options.habits, token.filtered_text));
  } else if (token.term_text.size() > cut_off && token.ChangesIn(stage, TermChange::kCutPostcode)) {
    token.term_text.replace(cut_off, std::string::npos, "*");
  }
  return false;
}

void SLGBrenvikTermFilter(SLGInstance& instance, size_t index, matching::TermParts& term) {
  const SLGToken& token = instance.request.tokens[index];
  for (const DDFElementCode& item : token.user.items) term.AddToFilter(item);
  if (!term.filter.empty()) return;

  for (const SLGTermFilter& rule : instance.CurrentStage().filters) {
    if (!SLGScriptHolds(instance, rule.condition, index)) continue;
    for (const DDFElementCode& item : token.determined.items) {
      if (DDFElementInList(rule.selectors, item)) term.AddToFilter(item);
    }
    break;
  }
  if (!term.filter.empty() || !instance.tables.filter_by_own_items) return;
  for (const DDFElementCode& item : token.determined.items) term.AddToFilter(item);
}

void SLGUsaAbbreviateDirection(const settings::Habits& habits, std::string& text) {
  const auto named_by = [&](std::string_view word) {
    const settings::WordRow* row = habits.words.Find(settings::WordKind::kDirection, word);
    return row != nullptr && kernel::EqualNoCase(row->forms.front(), word) ? row : nullptr;
  };
  for (std::string_view rest = text; !rest.empty();) {
    std::string_view word = kernel::TakeWord(rest);
    const settings::WordRow* direction = named_by(word);
    if (direction == nullptr) continue;
    const std::string_view next = kernel::TakeWord(rest);
    // "North East"
    if (const settings::WordRow* joint = named_by(std::string(word).append(next))) {
      direction = joint;
      word = {word.data(), next.data() + next.size()};
    }
    text.replace(static_cast<size_t>(word.data() - text.data()), word.size(), direction->Short());
    return;
  }
}
