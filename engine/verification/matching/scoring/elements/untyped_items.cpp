/*
 * Tells whether a sub-item of a record's text scores below the useful limit in every token that
 * may hold its element, and remembers the answers. Contain looks in a table of 64 slots and on a
 * miss calls IsUntyped, which tries the sub-item on the request's tokens. The answers rest on
 * those tokens, so Forget has to be called when they change. The shared scratch work is
 * overwritten on the way.
 */
#include "engine/verification/matching/scoring/elements/untyped_items.h"

#include <algorithm>

#include "engine/verification/matching/scoring/elements/value_score.h"

namespace matching {
namespace {

bool IsUntyped(SLGInstance& instance, const SLGScoreEntry& entry, std::string_view item) {
  ElementWork& work = *instance.scratch.work;
  const EquivalenceTable& table = *instance.tables.equivalences;
  const int least_useful = entry.traits->least_useful;
  const bool is_read_as_it_stands = !entry.traits->ScoreSkipCareOf && !entry.traits->GenderMatch;
  // No score from 0 up lies below a limit of 0, so nothing can be ruled out then.
  if (least_useful == 0 || !is_read_as_it_stands) return false;

  ElementScoring request;
  const MatrixScoring scoring = {.instance = instance,
                                 .work = work,
                                 .matrix = instance.scratch.matrix,
                                 .tokens = {},
                                 .request = request,
                                 .from_left = true,
                                 .input_has_care_of = false};
  return std::ranges::all_of(instance.request.tokens, [&](const SLGToken& token) {
    if (!TokenMayBe(token, entry.element)) return true;
    ReadValue(table, item, work);
    // Where this settles it, the token is not scored. A street that may lack a given name is
    // scored all the same.
    const bool is_hopeless = IsHopeless(table, work.value_units, token.units, least_useful) &&
                             (entry.element.object != datafiles::kStreet ||
                              !MayLackGivenName(instance, item, work.value_units, token.units));
    return is_hopeless ||
           ValueScorer(scoring, entry, token, /*least_useful=*/0).SLGScoreEntryValue().score <
               least_useful;
  });
}

}  // namespace

void UntypedItems::Forget() {
  // An empty text marks a free slot, as Contain returns before the lookup for an empty sub-item.
  for (Answer& answer : answers_) answer.text.clear();
}

bool UntypedItems::Contain(SLGInstance& instance, const DDFElementCode& element,
                           std::string_view text, uint16_t item, uint16_t item_count) {
  constexpr size_t kAnswers = 64;
  const std::string_view own = datafiles::SubItem(text, item);
  if (own.empty()) return false;
  answers_.resize(kAnswers);
  // Texts that share a slot displace one another; the comparison below then fails and the answer
  // is worked out anew.
  Answer& answer = answers_[(std::hash<std::string_view>()(own) + item) % kAnswers];
  if (answer.text != own || answer.item != item || answer.item_count != item_count) {
    SLGScoreEntry entry = {.element = element,
                           .item = item,
                           .item_count = item_count,
                           .text = text,
                           .traits = &TraitsOf(instance, element)};
    if (entry.IsMultiWord()) entry.element.item = item;
    const bool is_untyped = IsUntyped(instance, entry, own);
    answer.text = own;
    answer.item = item;
    answer.item_count = item_count;
    answer.is_untyped = is_untyped;
  }
  return answer.is_untyped;
}

}  // namespace matching
