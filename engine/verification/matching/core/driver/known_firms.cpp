/*
 * Looks typed names up in the main dictionary, to tell whether what a match leaves over is a firm
 * or building. Both entry points end in the same search, which accepts only a hit without
 * differences, further qualifiers or words outside the index. For names, the gaps of the best
 * match are cut at commas, joined again where two parts make one name, and tried both whole and
 * from behind a person. For places, the unused items are marked with a flag. A deadline is set
 * before each search.
 */
#include "engine/verification/matching/core/driver/known_firms.h"

#include <algorithm>
#include <array>

#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/support/person_words.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/stages/dictionaries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// What can't be looked up may be one.
bool IsFirmOrBuilding(SLGInstance& instance, std::string_view name) {
  constexpr dictionary::FilterElement kElements[] = {{.object = datafiles::kOrganisation},
                                                     {.object = datafiles::kPremise}};
  BKInstance_t* dictionary = instance.data.finders->dictionaries->main.get();
  // Without a dictionary the answer is no, whereas a search that fails counts as yes below.
  if (dictionary == nullptr) return false;
  bool is_known = false;
  const HitHandler on_hit = [&](BKSMatchReport& hit) {
    const BKSTermMatch& match = hit.terms.front();
    // Written anew for each hit, but the first good one ends the search, so no later hit can undo
    // it.
    is_known =
        match.differences == 0 && !match.has_further_qualifiers && match.non_indexed_word.empty();
    return is_known ? kSearchComplete : 0;
  };
  const BKSSearchTerm term{.text = name, .filter = kElements};
  SLGSetBrenvikDeadline(instance);
  return SearchDictionary(instance, *dictionary, {&term, 1}, 0, on_hit) != 0 || is_known;
}

bool IsOfMatch(const SLGInstance& instance, std::string_view name) {
  return SLGWalkElements(instance.search.best.data, [&](const DDFElementCode& element,
                                                        std::string_view text) {
    return (element.object == datafiles::kOrganisation || element.object == datafiles::kPremise) &&
           HoldsTyped(instance, text, name);
  });
}

// Whether the text is a firm's name, or ends with one behind somebody's: "Kim Other Willow Barn".
bool HasFirm(SLGInstance& instance, const support::PersonWords& people, std::string_view text) {
  // The search comes last, as the other checks spare it for persons and for names that the match
  // has already. An empty rest behind the person is passed over.
  return std::ranges::any_of(std::array{text, people.BehindPerson(text)}, [&](auto name) {
    return !name.empty() && !people.NamePerson(name) && !IsOfMatch(instance, name) &&
           IsFirmOrBuilding(instance, name);
  });
}

}  // namespace

bool HasFirmAsPerson(SLGInstance& instance) {
  const Tokens& tokens = instance.request.name_tokens;
  if (tokens.empty()) return false;
  SLGMatch& best = instance.search.best;
  Gaps gaps;
  // This sorts the map of the match itself, not a copy, before the gaps are listed from it.
  SLGSortMap(best.name_map);
  ListGaps(tokens, best.name_map, gaps);

  const support::PersonWords people(*instance.tables.settings, instance.options.habits->words);
  std::vector<std::string> names;
  for (const Gap& gap : gaps) {
    for (const std::string_view part : kernel::Split(TextOf(tokens, gap), ',')) {
      // A part is compared with the whole name built so far, not just with the part before it. A
      // joined name stands nowhere in the input, so the list owns its strings.
      if (names.empty() || !people.AreOneName(names.back(), part)) {
        names.emplace_back(part);
      } else {
        names.back().append(" ").append(part);
      }
    }
  }
  return std::ranges::any_of(
      names, [&](const std::string& name) { return HasFirm(instance, people, name); });
}

void MarkKnownFirms(SLGInstance& instance, std::vector<protocol::UnusedItem>& unused) {
  for (protocol::UnusedItem& item : unused) {
    const Tokens& tokens = instance.request.tokens;
    const auto token = std::ranges::find(tokens, item.token, &SLGToken::index);
    // An item without a token stays as it is, and so does one whose token could already be a firm.
    // The token's whole text is looked up.
    const bool was_no_firm = token != tokens.end() && !token->MayBe(datafiles::kOrganisation);
    if (was_no_firm && !kernel::HasDigit(token->text) && IsFirmOrBuilding(instance, token->text))
      item.flags |= UnusedFlags::kFirm;
  }
}

}  // namespace matching
