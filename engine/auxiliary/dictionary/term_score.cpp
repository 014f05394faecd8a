#include "engine/auxiliary/dictionary/term_score.h"

#include <algorithm>
#include <climits>

#include "engine/datafiles/records/walks.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {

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

std::string LettersAndDigits(std::string_view text) {
  std::string kept;
  for (const char c : text) {
    if (kernel::IsAlnum(c)) kept += c;
  }
  return kept;
}

// The term without the number that was set aside at one of its ends.
std::string_view SearchedText(std::string_view term, std::string_view aside) {
  if (term.starts_with(aside)) return term.substr(aside.size());
  return term.ends_with(aside) ? term.substr(0, term.size() - aside.size()) : term;
}

struct ClosestName {
  LL2Tag* tag = nullptr;
  uint16_t number = 0;
  std::string_view text = {};
};

ClosestName FindClosestName(LL2Level& level, std::string_view term) {
  if (level.tags.size() == 1) {
    LL2Tag& only = level.tags.front();
    if (datafiles::FirstName(only.sTagData) == only.sTagData) return {&only, 0, only.sTagData};
  }
  const std::string wanted = ForComparing(term) + (term.ends_with('*') ? "*" : "");
  ClosestName closest;
  unsigned least = UINT_MAX;
  for (LL2Tag& tag : level.tags) {
    std::string_view rest = tag.sTagData;
    for (uint16_t number = 0; !rest.empty(); ++number) {
      const std::string_view name = datafiles::FirstName(rest);
      const unsigned distance = BKSEditDistance(wanted, ForComparing(name));
      if (!name.empty() && distance < least) closest = {&tag, number, name};
      if (!name.empty()) least = std::min(least, distance);
      rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    }
  }
  return closest;
}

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

// The E of "530 e 5th ave" is that of 5th Ave E, and "rd 1 mill road" is an address in RD 1.
bool StandsInAddress(const LL2Data& data, std::string_view words) {
  return datafiles::AnyText(data, [&](const DDFElementCode&, std::string_view text) {
    return kernel::HoldsWords(text, words);
  });
}

// Whether the first letter and others of a word, in their order, make the short form.
bool IsShortFor(std::string_view brief, std::string_view full) {
  size_t found = 0;
  for (const char letter : full) found += found < brief.size() && brief[found] == letter;
  return !brief.empty() && found == brief.size() && full.front() == brief.front();
}

// The letters of a direction, and the digits of a number: no other word of a name stands for these.
std::string_view MarkOf(const Habits& habits, std::string_view word) {
  const auto digit = std::ranges::find_if(word, kernel::IsDigit);
  const auto start = static_cast<size_t>(digit - word.begin());
  return digit == word.end()
             ? house_numbers::DirectionOf(habits, word)
             : word.substr(start, kernel::SkipWhile(word, start, kernel::IsDigit) - start);
}

// Whether a word is a part of a name, in full, short or misspelt: "Street", "str", "s".
bool StandsFor(const Habits& habits, std::string_view part, std::string_view word) {
  if (kernel::HoldsWords(part, word)) return true;
  const std::string letters = ForComparing(word), full = ForComparing(part);
  // West is no misspelt East, nor 6th the 5th. The N of N Main St is no "Name", but may begin NW.
  const std::string_view mark = MarkOf(habits, letters), own = MarkOf(habits, full);
  if (!mark.empty() && (!own.empty() || letters.size() > 1)) {
    return mark == own || (!kernel::IsDigit(mark.front()) && own.starts_with(mark));
  }
  // Nor is "st" a misspelt Ct.
  const size_t most = full.size() > 2 ? full.size() / 2 : 0;
  const bool is_swapped = std::ranges::is_permutation(letters, full);  // "rgaftno" for Grafton
  if (letters.empty() || is_swapped || BKSEditDistance(letters, full) <= most) return true;
  // Either may be the short one, but the S of S Main St is no "Street".
  return IsShortFor(letters, full) || (full.size() > 1 && IsShortFor(full, letters));
}

// The words behind or in front of a name that are none of it: the E that Main St lacks.
std::string_view WordsBeside(const Habits& habits, std::string_view name, std::string_view typed,
                             unsigned differences, const LL2Data& data) {
  const std::vector<std::string_view> parts = kernel::Split(name, datafiles::kNextItem);
  const std::vector<std::string_view> words = kernel::Split(typed, ' ');
  // Of the two letters of "1 ct" one may be wrong, and then they are like any name.
  constexpr size_t kShortest = 3;
  const bool is_vague =
      differences == BKSTermMatch::kReserve || LettersAndDigits(typed).size() < kShortest;
  auto has_word = [&](std::string_view part) {
    return part.find(' ') == part.npos && std::ranges::any_of(words, [&](std::string_view word) {
             return LettersAndDigits(word).size() > 1 && StandsFor(habits, part, word);
           });
  };

  std::string_view beside;
  bool is_other = false;  // the S that is not N Main St, and the 6th that is not 5th Ave
  for (const std::string_view word : words) {
    const size_t letters = LettersAndDigits(word).size();
    const std::string_view mark = MarkOf(habits, word);
    const bool has_number = !mark.empty() && kernel::IsDigit(mark.front());
    const bool has_own = !mark.empty() && std::ranges::any_of(parts, [&](std::string_view part) {
      const std::string_view own = MarkOf(habits, part);
      return !own.empty() && kernel::IsDigit(own.front()) == has_number;
    });
    const bool is_of_name = std::ranges::any_of(parts, [&](std::string_view part) {
      // The E of "e elm st" does not stand for Elm, nor the S for the "St" of N Main St.
      const bool is_taken = letters == 1 && part.size() > 1 &&
                            (has_word(part) || (has_own && MarkOf(habits, part).empty()));
      return !part.empty() && !is_taken && StandsFor(habits, part, word);
    });
    // The 11 of "Place du 11 Novembre" may be spelt out, and the 12 of "Hoofdstraay 12 A" is a part
    // of the house.
    const bool is_number = has_number && !has_own && letters > (is_vague ? 0 : differences);
    if (is_of_name || is_number || word.empty()) {
      if (!beside.empty()) break;
    } else {
      const char* start = beside.empty() ? word.data() : beside.data();
      beside = {start, word.data() + word.size()};
      is_other |= has_own;
    }
  }
  if (beside.empty() || is_vague || is_other) return beside;

  // They may be a misspelt part of the name, unless the rest is closer to it by all their letters.
  const std::string full = ForComparing(name);
  const auto start = static_cast<size_t>(beside.data() - typed.data());
  const std::string rest =
      ForComparing(typed.substr(0, start)) + ForComparing(typed.substr(start + beside.size()));
  const bool is_none_of_name = !rest.empty() && !StandsInAddress(data, beside) &&
                               BKSEditDistance(rest, full) + LettersAndDigits(beside).size() ==
                                   BKSEditDistance(ForComparing(typed), full);
  return is_none_of_name ? beside : std::string_view();
}

}  // namespace

std::string ForComparing(std::string_view text) {
  std::string kept = LettersAndDigits(text);
  for (char& c : kept) c = kernel::FoldUpper(c);
  return kept;
}

std::string_view BKGPassedOver(const Habits& habits, std::string_view term,
                               const BKSTermMatch& match, LL2Data& data) {
  if (!match.TookPart() || match.differences == 0) return {};
  LL2Level* level = data.FindLevel(match.object, match.level);
  if (level == nullptr) return {};
  const std::string_view searched = SearchedText(term, match.non_indexed_word);
  const ClosestName found = FindClosestName(*level, searched);
  const std::string name = ForComparing(found.text), typed = ForComparing(searched);
  // A postcode with another digit is that of other people.
  const bool has_name = typed.find(name) != std::string::npos;
  if (match.object == datafiles::kPostcode && !has_name) return searched;
  // "Nortown" is hardly the Newtown by which some know Anytown, and nobody sees that name.
  const bool is_unlikely = match.object == datafiles::kPlace && found.number > 0 &&
                           match.differences > 1 && !std::ranges::is_permutation(typed, name);
  if (is_unlikely) return searched;
  return WordsBeside(habits, found.text, searched, match.differences, data);
}

bool MayBeMisspeltStreet(const Habits& habits, std::string_view typed, const LL2Data& data) {
  const std::string_view name = datafiles::ElementName(data, {datafiles::kStreet});
  const std::vector<std::string_view> words = kernel::Split(typed, ' ');
  // Where a street is kept in one part, "rue" alone does not stand for "Rue de l'Église".
  auto stands_for = [&](std::string_view part, std::string_view word) {
    const bool is_type = habits.words.Has(settings::WordKind::kType, word) ||
                         habits.words.Has(settings::WordKind::kLeadingType, word);
    return !(is_type && part.find(' ') != part.npos) && StandsFor(habits, part, word);
  };
  return !name.empty() &&
         std::ranges::all_of(kernel::Split(name, datafiles::kNextItem), [&](std::string_view part) {
           return std::ranges::any_of(
               words, [&](std::string_view word) { return stands_for(part, word); });
         });
}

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
  for (size_t number = 0; number < matches.size(); ++number) {
    const BKSTermMatch& match = matches[number];
    if (!match.TookPart()) continue;
    const std::string_view term = SearchedText(terms[number].text, match.non_indexed_word);
    // A run has no level of the object that it stands for.
    LL2Level* level = data.FindLevel(match.object, match.level);
    const ClosestName name = level != nullptr ? FindClosestName(*level, term) : ClosestName();
    const bool is_repeated = name.tag != nullptr && name.tag->wMatchNum == name.number;
    if (name.tag != nullptr) name.tag->wMatchNum = name.number;
    if (name.number > 0) scores.by_other_name = true;

    scores.sum += BKGTermScore(term, name.text, match.differences);
    if (match.differences == BKSTermMatch::kReserve) {
      const std::string_view other = WordsBeside(habits, name.text, term, match.differences, data);
      const bool is_type =
          habits.type_leads ? kernel::Trim(term).starts_with(other) : term.ends_with(other);
      const bool is_other = is_type || !house_numbers::DirectionOf(habits, other).empty();
      if (!other.empty() && is_other) scores.sum -= kForOtherType;
    }
    if (is_repeated) scores.sum -= kForSameElement;
    if (match.has_further_qualifiers) scores.sum -= kForFurtherQualifiers;
    if (level != nullptr && BKGLowConfidenceCheck(settings, match.object, *level, term)) {
      scores.sum -= kForLowConfidence;
    }
  }
  return scores;
}

}  // namespace single_line
