#include "engine/typing/single_line/term_score.h"

#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/indexes/dictionary/name_words.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {

using dictionary::ForComparing;
using dictionary::LettersAndDigits;
using house_numbers::Habits;

namespace {

constexpr unsigned kPerDifference = 20, kMostScoredDifferences = 4;
// "Main St" also finds Main St North, which must not come first.
constexpr unsigned kForFurtherQualifiers = 10;
constexpr unsigned kForLowConfidence = 5;
// "3 e oak ct" finds all that is called Oak, and Oak Ct should come first, and for "west 5th ave"
// 5th Ave W.
constexpr unsigned kForOtherType = 5;
// "The Bell, The Bell" means the inn in the house of its name, not the house twice.
constexpr unsigned kForSameElement = 5;

constexpr struct {
  char a, b;
  unsigned points;
} kConfusions[] = {{'s', '5', 10}, {'l', '1', 10}, {'o', '0', 10}, {'z', '2', 10}, {'S', '5', 10},
                   {'O', '0', 10}, {'Z', '2', 10}, {'b', '6', 10}, {'B', '8', 10}, {'g', '9', 10},
                   {'i', '1', 10}, {'I', '1', 10}, {'b', '8', 5}};

// Whether the level has a doubtful text beside others, and the term stands in none of them.
bool BKGLowConfidenceCheck(const BKGInitRequest& settings, uint16_t object, const LL2Level& level,
                           std::string_view term) {
  auto is_listed = [&](std::span<const DDFElementCode> list, const LL2Tag& tag) {
    return std::ranges::any_of(list, [&](const DDFElementCode& code) {
      return code.object == object && code.level == level.number && code.tag == tag.number;
    });
  };
  auto is_doubtful = [&](const LL2Tag& tag) { return is_listed(settings.low_confidence, tag); };
  auto holds_term = [&](const LL2Tag& tag) {
    return !is_listed(settings.part_paf, tag) &&
           ForComparing(tag.sTagData).find(ForComparing(term)) != std::string::npos;
  };
  return level.tags.size() > 1 && std::ranges::any_of(level.tags, is_doubtful) &&
         std::ranges::none_of(level.tags, holds_term);
}

}  // namespace

unsigned BKGTermScore(std::string_view term, std::string_view name, unsigned differences) {
  unsigned score = kFullScore - kPerDifference * std::min(differences, kMostScoredDifferences);
  if (differences == 0) return score;
  const std::string typed = LettersAndDigits(term);
  const std::string written = LettersAndDigits(datafiles::FirstName(name));
  for (size_t i = 0; i < std::min(typed.size(), written.size()); ++i) {
    for (const auto& [a, b, points] : kConfusions) {
      if ((typed[i] == a && written[i] == b) || (typed[i] == b && written[i] == a)) score += points;
    }
  }
  return std::min<unsigned>(score, kFullScore);
}

TermScores BKGMatchTermToElements(const Habits& habits, std::span<const Item> terms,
                                  std::span<const BKSTermMatch> matches,
                                  const BKGInitRequest& settings, LL2Data& data) {
  TermScores scores;
  const bool has_postcode =
      std::ranges::count(matches, datafiles::kPostcode, &BKSTermMatch::object) > 0;
  for (size_t number = 0; number < matches.size(); ++number) {
    const BKSTermMatch& match = matches[number];
    if (!match.TookPart()) continue;
    const dictionary::FoundName name = dictionary::FindName(terms[number].text, match, data);
    const bool is_repeated = name.tag != nullptr && name.tag->wMatchNum == name.number;
    if (name.tag != nullptr) name.tag->wMatchNum = name.number;
    if (name.number > 0) scores.by_other_name = true;

    const bool may_lack_name = match.differences > 0 && match.object == datafiles::kStreet &&
                               match.differences != BKSTermMatch::kReserve;
    scores.lacks_name |=
        may_lack_name && !dictionary::MayBeMisspeltStreet(habits, name.typed, data);
    scores.sum += BKGTermScore(name.typed, name.text, match.differences);
    // Nor is "rue des vigne" the whole name of Rue de la Vigne.
    std::string_view behind_type = name.typed;
    kernel::TakeWord(behind_type);
    const bool has_other_word = habits.type_leads && &match == &matches.back() &&
                                match.object == datafiles::kStreet && !name.typed.ends_with('*') &&
                                !kernel::HoldsWords(name.text, behind_type);
    scores.may_go_on |= has_other_word || match.differences == BKSTermMatch::kReserve;
    if (match.differences == BKSTermMatch::kReserve) {
      const std::string_view other = dictionary::WordsBeside(habits, name, match, data);
      const bool is_type = habits.type_leads ? kernel::Trim(name.typed).starts_with(other)
                                             : name.typed.ends_with(other);
      const bool is_other = is_type || !house_numbers::DirectionOf(habits, other).empty();
      if (!other.empty() && is_other) scores.sum -= kForOtherType;
    }
    if (match.IsLikeOtherPlace() && match.differences == 0) scores.sum -= kPerDifference;
    if (dictionary::HasOtherOrder(habits, name, match)) {
      scores.sum -= kForOtherType;
      scores.may_go_on = true;
    }
    // But "Liverpool, Liverpool, L3 8JD" has its county too, for which the postcode answers.
    const bool may_repeat = match.object == datafiles::kPlace && has_postcode;
    if (is_repeated && !may_repeat) scores.sum -= kForSameElement;
    // "20 High Street flat" does not say that it is Flat 4.
    const std::string_view word =
        std::string_view(terms[number].text).substr(0, terms[number].text.find('*'));
    const bool is_mere_word = match.object == datafiles::kPremise && name.tag != nullptr &&
                              house_numbers::NamesUnit(habits, word) &&
                              datafiles::FirstName(name.tag->sTagData).size() > word.size();
    if (is_mere_word) scores.sum -= kForOtherType;
    if (match.has_further_qualifiers) scores.sum -= kForFurtherQualifiers;
    const bool is_doubtful = name.level != nullptr &&
                             BKGLowConfidenceCheck(settings, match.object, *name.level, name.typed);
    if (is_doubtful) scores.sum -= kForLowConfidence;
  }
  return scores;
}

}  // namespace single_line
