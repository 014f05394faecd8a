/*
 * Decides whether a record found for a typed word is of use to a stage. SLGStageWordFilter turns a
 * stage number into a filter; SLGScoreRecordHasWord takes the filter from the search, looks for
 * the word as a whole name in the record and, if the filter asks for it, checks by which name the
 * street was typed. The record is read into the shared `step_record` and replaces what stood
 * there.
 */
#include "engine/verification/matching/scoring/descent/word_test.h"

#include <algorithm>

#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/text.h"

namespace {

constexpr DDFElementCode kBorderingElements[] = {{datafiles::kPostcode, 0, 1},
                                                 {datafiles::kPlace, 1, 2}};
constexpr DDFElementCode kOwnLocalityElements[] = {
    {datafiles::kPostcode, 0, 0}, {datafiles::kPlace, 1, 0}, {datafiles::kPlace, 1, 1}};

using StreetNames = matching::StageFilter::Names;

struct StageWordTest {
  bool in_bordering_localities;
  StreetNames street;
};
// The stage number is the index, from 0; higher stages share the last row, so 9 is treated as 6.
constexpr StageWordTest kStageWordTests[] = {
    {false, StreetNames::kOfficial}, {false, StreetNames::kAliases},
    {true, StreetNames::kOfficial},  {true, StreetNames::kAliases},
    {false, StreetNames::kOfficial}, {false, StreetNames::kOfficial},
    {false, StreetNames::kAll}};

bool HasWholeName(std::string_view text, std::string_view word) {
  // The step of one more than the name's length skips the separator and also ends the loop after
  // the last name, even when a name is empty.
  for (size_t at = 0; at <= text.size();) {
    const std::string_view name = datafiles::FirstName(text.substr(at));
    if (kernel::EqualFold(name, word)) return true;
    at += name.size() + 1;
  }
  return false;
}

}  // namespace

matching::StageFilter SLGStageWordFilter(const SLGInstance& instance, uint16_t stage) {
  const StageWordTest& test =
      kStageWordTests[std::min<size_t>(stage, std::size(kStageWordTests) - 1)];
  matching::StageFilter filter{.excluded = kBorderingElements};
  if (test.in_bordering_localities) filter.excluded = kOwnLocalityElements;

  // Without certification the official name is not insisted on, while a stage for aliases keeps
  // its test.
  const bool is_waived = test.street == StreetNames::kOfficial && !instance.options.Certification;
  if (test.street != StreetNames::kAll && !is_waived) {
    filter.names = test.street;
    filter.names_objects = ObjectBit(datafiles::kStreet);
  }
  return filter;
}

KXStatus SLGScoreRecordHasWord(SLGInstance& instance, uint32_t position,
                               const matching::TypedWords& typed, bool* found) {
  LL2Data& record = instance.data.finders->step_record;
  *found = false;
  if (const KXStatus read = instance.data.tree->GetDataAt(position, &record)) {
    return matching::EndOfWalk(read);
  }

  const matching::StageFilter& filter = instance.search.stage_filter;
  *found = SLGWalkElements(record, [&](const DDFElementCode& element, std::string_view text) {
    return element.object == typed.object && !DDFElementInList(filter.excluded, element) &&
           HasWholeName(text, typed.word);
  });
  if (!*found || filter.names == StreetNames::kAll) return 0;

  const LL2Object& deepest = record.objects.front();
  if ((filter.names_objects & ObjectBit(deepest.type)) == 0) return 0;
  // Part 0 of a tag is taken as the official name. A stage for official names keeps the record if
  // that part was typed, a stage for aliases if it was not.
  const bool was_typed = std::ranges::any_of(deepest.levels.front().tags, [&](const LL2Tag& tag) {
    return SLGTextEqualsValuePart(typed.street, tag.sTagData, typed.number_skipped, 0);
  });
  *found = was_typed == (filter.names == StreetNames::kOfficial);
  return 0;
}

bool SLGTextEqualsValuePart(std::string_view text, std::string_view value, bool number_skipped,
                            uint16_t name_number) {
  const std::string_view name = SLGCopyTextPart(value, name_number);
  if (name.empty()) return false;
  // After a mismatch the text is cut behind the word with the first digit and tried again: "12
  // High Street" differs from "High Street", but its rest fits. Each round shortens the text, and
  // a rest of less than two characters counts as no match.
  while (TIXCollateCompare(text, name) != 0) {
    const size_t digit = SLGFindDigits(text, matching::Digits::kFirst);
    if (!number_skipped || digit == std::string_view::npos) return false;
    text = SLGSkipToAlnum(text.substr(kernel::WordEnd(text, digit)));
    if (text.size() < 2) return false;
  }
  return true;
}
