#include "engine/framework/road/unused_input.h"

#include <algorithm>

#include "engine/framework/picklist/pick_list.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr size_t kLongestKind = 3;

// How much a text looks like a premise; it does not unless this is above 0.
int Likeness(const UFUnusedInput& candidate, const TypedInput& input) {
  constexpr int kUsual = 200, kLastTerm = 10000, kPremiseKind = 100, kDigit = 10;
  constexpr int kPlaceKind = -1000, kStreetKind = -300;
  const std::string_view last_term = input.text.substr(input.text.rfind(',') + 1);
  const char kind = candidate.kind[0];

  int likeness = kUsual;
  if (input.prefers_last_term && kernel::EqualNoCase(candidate.text, kernel::Trim(last_term))) {
    likeness += kLastTerm;
  }
  if (kind == 'B' || kind == 'P') likeness += kPremiseKind;
  if (kind == 'C' || kind == 'L') likeness += kPlaceKind;
  if (kind == 'S') likeness += kStreetKind;
  if (kernel::HasDigit(candidate.text)) likeness += kDigit;
  return likeness;
}

// The share of the terms that are used, with the kept one, less what the used ones fell short by.
// In the United States the kept one counts half. Of 2 terms with 1 unused and a score of 40: the
// used one could have given 50, so 10 are lost, and the score is 100 - 10.
uint16_t ScoreWithKeptInput(std::span<const UFUnusedInput> unused, const TypedInput& input,
                            uint16_t score) {
  const auto terms = input.terms + std::ranges::count_if(unused, [](const UFUnusedInput& term) {
                       return (term.flags & UFUnusedInput::kCountsAsTerm) != 0;
                     });
  if (terms == 0) return 0;
  const int64_t used = std::max<int64_t>(terms - std::ssize(unused), 0);
  const int64_t lost = std::max<int64_t>(100 * used / terms - score, 0);
  const int64_t share = 100 * (2 * used + (input.is_usa ? 1 : 2)) / (2 * terms);
  return static_cast<uint16_t>(std::max<int64_t>(share - lost, 0));
}

}  // namespace

KeptInput ChooseUnusedInput(std::span<const UFUnusedInput> unused, const TypedInput& input,
                            uint16_t score) {
  auto likeness = [&](const UFUnusedInput& candidate) { return Likeness(candidate, input); };
  const auto best = std::ranges::max_element(unused, {}, likeness);
  if (best == unused.end() || likeness(*best) <= 0 || best->text.empty()) return {};

  KeptInput kept{best->text.substr(0, kLongestEntryText), ScoreWithKeptInput(unused, input, score)};
  if (!best->kind.empty() && kept.text.size() + kLongestKind < kLongestEntryText) {
    kept.text += datafiles::kNextGroup + best->kind.substr(0, kLongestKind);
  }
  return kept;
}

}  // namespace framework
