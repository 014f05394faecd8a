#include "engine/indexes/dictionary/name_words.h"

#include <algorithm>
#include <climits>
#include <vector>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace dictionary {

using house_numbers::Habits;

namespace {

size_t LengthOf(std::string_view text) {
  return static_cast<size_t>(std::ranges::count_if(text, kernel::IsAlnum));
}

// A state or country, whose name may be a code.
bool IsRegion(uint16_t object, uint16_t level) {
  return object == datafiles::kCountry || (object == datafiles::kPlace && level == 0);
}

// The E of "530 e 5th ave" is that of 5th Ave E, and "rd 1 mill road" is an address in RD 1. But
// the new of "5 new mill road" is not that of New Zealand or New York.
bool StandsInAddress(const LL2Data& data, std::string_view words) {
  return datafiles::AnyText(data, [&](const DDFElementCode& element, std::string_view text) {
    return !IsRegion(element.object, element.level) && kernel::HoldsWords(text, words);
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
bool IsNumber(std::string_view mark) { return kernel::IsDigit(kernel::CharAt(mark, 0)); }

// "patricks" is in "Saint Patrick's Terrace", which some countries keep in one part.
bool HoldsWithApostrophe(std::string_view part, std::string_view word) {
  return part.find('\'') != part.npos &&
         std::ranges::any_of(kernel::Split(part, ' '), [&](std::string_view each) {
           return ForComparing(each) == ForComparing(word);
         });
}

// How unlike the part of a name is that a word stands for: 0 in full, "Street", 1 if it is short,
// "str", and more if it is misspelt. kOther for any other part.
constexpr size_t kOther = SIZE_MAX;
size_t DifferenceOf(const Habits& habits, std::string_view part, std::string_view word) {
  if (kernel::HoldsWords(part, word) || HoldsWithApostrophe(part, word)) return 0;
  // The 11 of "Place du 11 Novembre" may be spelt out.
  const settings::WordRow* numeral = habits.words.Find(settings::WordKind::kNumeral, word);
  if (numeral != nullptr && kernel::HoldsWords(part, numeral->forms.front())) return 0;
  const std::string letters = ForComparing(word), full = ForComparing(part);
  // West is no misspelt East, nor 6th the 5th. The N of N Main St is no "Name", but may begin NW.
  const std::string_view mark = MarkOf(habits, letters), own = MarkOf(habits, full);
  if (!mark.empty() && (!own.empty() || letters.size() > 1)) {
    return mark == own || (!IsNumber(mark) && own.starts_with(mark)) ? 1 : kOther;
  }
  // Either may be the short one, but the S of S Main St is no "Street".
  const bool is_swapped = std::ranges::is_permutation(letters, full);  // "rgaftno" for Grafton
  if (letters.empty() || is_swapped || IsShortFor(letters, full) ||
      (full.size() > 1 && IsShortFor(full, letters)))
    return 1;
  // Nor is "st" a misspelt Ct.
  const size_t most = full.size() > 2 ? full.size() / 2 : 0, wrong = BKSEditDistance(letters, full);
  return wrong <= most ? 1 + wrong : kOther;
}

// Oak House is no misspelt Elm House, though most letters agree.
bool IsOtherBuilding(const Habits& habits, std::string_view typed, std::string_view name) {
  const std::vector<std::string_view> words = kernel::Split(kernel::Trim(typed), ' '),
                                      own = kernel::Split(name, ' ');
  const auto may_be_it = [&](std::string_view part, std::string_view word) {
    return DifferenceOf(habits, part, word) != kOther;
  };
  return words.size() > 1 && words.size() == own.size() &&
         !std::ranges::equal(own, words, may_be_it);
}

// The words that were typed beside the parts of the name that was found.
class NameComparison {
 public:
  NameComparison(const Habits& habits, const FoundName& found, unsigned differences)
      : habits_(habits),
        name_(found.text),
        typed_(found.typed),
        parts_(kernel::Split(name_, datafiles::kNextItem)) {
    // Of the two letters of "1 ct" one may be wrong, and then they are like any name.
    constexpr size_t kShortest = 3;
    is_vague_ = differences == BKSTermMatch::kReserve || LengthOf(typed_) < kShortest;
    for (const std::string_view text : kernel::Split(typed_, ' ')) {
      if (text.empty()) continue;
      const std::string_view mark = MarkOf(habits, text);
      words_.push_back({text, LengthOf(text), mark, HasMarkLike(mark)});
    }
  }

  std::string_view WordsBeside(const LL2Data& data) const {
    std::string_view beside;
    // The S that is not N Main St, the 6th that is not 5th Ave, and a number, which is no slip.
    bool is_other = false, name_goes_on = false;
    for (const Word& word : words_) {
      if (IsOfName(word)) {
        name_goes_on = !beside.empty();
        continue;
      }
      const bool is_number = IsNumber(word.mark) && word.mark.size() == word.length;
      // Of "calle de mayo 5" the 5 may not get lost.
      if (name_goes_on && !is_number) break;
      const char* start = beside.empty() ? word.text.data() : beside.data();
      beside = {start, word.text.data() + word.text.size()};
      is_other |= word.has_rival || is_number;
    }
    const bool is_clear = beside.empty() || is_vague_ || is_other;
    return is_clear || IsNoneOfName(beside, data) ? beside : std::string_view();
  }

 private:
  struct Word {
    std::string_view text;
    size_t length;  // in letters and digits
    std::string_view mark;
    bool has_rival;  // the name has a mark of that kind too, the same or another
  };

  bool HasMarkLike(std::string_view mark) const {
    return !mark.empty() && std::ranges::any_of(parts_, [&](std::string_view part) {
      const std::string_view own = MarkOf(habits_, part);
      return !own.empty() && IsNumber(own) == IsNumber(mark);
    });
  }

  bool IsOfName(const Word& word) const {
    return std::ranges::any_of(parts_, [&](std::string_view part) {
      if (part.empty()) return false;
      // The S does not stand for the "St" of N Main St.
      const bool is_initial = word.length == 1 && part.size() > 1;
      if (is_initial && word.has_rival && MarkOf(habits_, part).empty()) return false;
      const size_t difference = DifferenceOf(habits_, part, word.text);
      return difference != kOther && !HasBetterWord(part, is_initial ? kOther : difference);
    });
  }
  // Nor the E of "e elm st" for Elm, or the "old" of "old mill road" for Road.
  bool HasBetterWord(std::string_view part, size_t difference) const {
    return difference > 0 && part.find(' ') == part.npos &&
           std::ranges::any_of(words_, [&](const Word& word) {
             return word.length > 1 && DifferenceOf(habits_, part, word.text) < difference;
           });
  }

  // Else they are a misspelt part of it: the rest is not closer to the name by all their letters.
  bool IsNoneOfName(std::string_view beside, const LL2Data& data) const {
    const std::string full = ForComparing(name_);
    const auto start = static_cast<size_t>(beside.data() - typed_.data());
    const std::string rest =
        ForComparing(typed_.substr(0, start)) + ForComparing(typed_.substr(start + beside.size()));
    return !rest.empty() && !StandsInAddress(data, beside) &&
           BKSEditDistance(rest, full) + LengthOf(beside) ==
               BKSEditDistance(ForComparing(typed_), full);
  }

  const Habits& habits_;
  const std::string_view name_, typed_;
  const std::vector<std::string_view> parts_;
  std::vector<Word> words_;
  bool is_vague_ = false;
};

}  // namespace

std::string LettersAndDigits(std::string_view text) {
  std::string kept;
  for (const char c : text) {
    if (kernel::IsAlnum(c)) kept += c;
  }
  return kept;
}

std::string ForComparing(std::string_view text) {
  std::string kept = LettersAndDigits(text);
  for (char& c : kept) c = kernel::FoldUpper(c);
  return kept;
}

FoundName FindName(std::string_view term, const BKSTermMatch& match, LL2Data& data) {
  const std::string_view aside = match.non_indexed_word;
  if (term.starts_with(aside)) {
    term.remove_prefix(aside.size());
  } else if (term.ends_with(aside)) {
    term.remove_suffix(aside.size());
  }
  FoundName closest{.typed = term, .level = data.FindLevel(match.object, match.level)};
  if (closest.level == nullptr) return closest;
  auto& tags = closest.level->tags;
  const bool is_only =
      tags.size() == 1 && datafiles::FirstName(tags.front().sTagData) == tags.front().sTagData;
  if (is_only) {
    closest.tag = &tags.front();
    closest.text = closest.tag->sTagData;
    return closest;
  }
  const std::string wanted = ForComparing(term) + (term.ends_with('*') ? "*" : "");
  unsigned least = UINT_MAX;
  for (LL2Tag& tag : tags) {
    std::string_view rest = tag.sTagData;
    for (uint16_t number = 0; !rest.empty(); ++number) {
      const std::string_view name = datafiles::FirstName(rest);
      const unsigned distance =
          name.empty() ? UINT_MAX : BKSEditDistance(wanted, ForComparing(name));
      if (distance < least) {
        least = distance;
        closest.tag = &tag;
        closest.number = number;
        closest.text = name;
      }
      rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    }
  }
  return closest;
}

std::string_view WordsBeside(const Habits& habits, const FoundName& found,
                             const BKSTermMatch& match, const LL2Data& data) {
  return NameComparison(habits, found, match.differences).WordsBeside(data);
}

std::string_view BKGPassedOver(const Habits& habits, std::string_view term,
                               const BKSTermMatch& match, LL2Data& data) {
  if (!match.TookPart() || match.differences == 0) return {};
  LL2Data spelt_out;  // the Flat A that is one of a run
  FoundName found = FindName(term, match, data);
  if (found.level == nullptr) {
    spelt_out = datafiles::WithChosenMembers(data);
    found = FindName(term, match, spelt_out);
  }
  if (found.level == nullptr) return {};
  constexpr size_t kLongestCode = 3;
  const std::string name = ForComparing(found.text), typed = ForComparing(found.typed);
  // A postcode with another digit is that of other people, Flat A no misspelt Flat 4, and Mr Chan
  // no CAN.
  const bool has_name = typed.find(name) != std::string::npos;
  const bool is_other_unit = match.object == datafiles::kPremise && match.level > 0 &&
                             IsNumber(MarkOf(habits, typed)) &&
                             MarkOf(habits, typed) != MarkOf(habits, name);
  const bool is_other_code = name.size() <= kLongestCode && IsRegion(match.object, match.level);
  const bool is_other_postcode = match.object == datafiles::kPostcode && !has_name;
  // That of "3 Mill Cottages" has been set aside as a house's.
  const bool is_house = match.object == datafiles::kPremise && match.level == 0;
  const bool has_other_number =
      (is_house || match.object == datafiles::kStreet) &&
      house_numbers::HasOtherNumber(habits, is_house ? term : found.typed, found.text);
  const bool is_other_building = is_house && found.tag != nullptr && found.tag->number > 0 &&
                                 IsOtherBuilding(habits, found.typed, found.text);
  if (is_other_postcode || is_other_unit || is_other_code || has_other_number || is_other_building)
    return found.typed;
  // "Nortown" is hardly the Newtown by which some know Anytown, and nobody sees that name.
  const bool is_unlikely = match.object == datafiles::kPlace && found.number > 0 &&
                           match.differences > 1 && !std::ranges::is_permutation(typed, name);
  return is_unlikely ? found.typed : WordsBeside(habits, found, match, data);
}

bool HasOtherOrder(const Habits& habits, const FoundName& found, const BKSTermMatch& match) {
  const bool may_have_one = match.object == datafiles::kStreet && !habits.type_leads &&
                            match.differences != BKSTermMatch::kReserve;
  if (!may_have_one) return false;
  // "5 A Avenue" is Avenue A, and "main st n" N Main St.
  const auto may_move = [&](std::string_view word) {
    return word.size() == 1 || kernel::HasDigit(word) ||
           !house_numbers::DirectionOf(habits, word).empty();
  };
  constexpr char kGaps[] = {' ', datafiles::kNextItem, '\0'};
  std::string_view name = found.text, typed = kernel::Trim(found.typed);
  while (!name.empty() && !typed.empty()) {
    const std::string_view last = name.substr(name.find_last_of(kGaps) + 1);
    const auto is_last = [&](std::string_view word) {
      const auto is_row_of_both = [&](settings::WordKind kind) {
        const settings::WordRow* row = habits.words.Find(kind, last);
        return row != nullptr && row == habits.words.Find(kind, word);
      };
      return kernel::EqualFold(last, word) || is_row_of_both(settings::WordKind::kType) ||
             is_row_of_both(settings::WordKind::kNameEnding);
    };
    const std::string_view word = kernel::LastWord(typed);
    if (!is_last(word))
      return !may_move(last) && !may_move(word) && kernel::AnyWord(typed, is_last);
    name.remove_suffix(std::min(last.size() + 1, name.size()));
    typed = kernel::Trim(typed.substr(0, typed.size() - word.size()));
  }
  return false;
}

bool MayBeMisspeltStreet(const Habits& habits, std::string_view typed, const LL2Data& data) {
  const std::string_view name = datafiles::ElementName(data, {datafiles::kStreet});
  const std::vector<std::string_view> words = kernel::Split(typed, ' ');
  // Where a street is kept in one part, "rue" alone does not stand for "Rue de l'Église".
  auto stands_for = [&](std::string_view part, std::string_view word) {
    const bool is_type = habits.words.Has(settings::WordKind::kType, word) ||
                         habits.words.Has(settings::WordKind::kLeadingType, word);
    return !(is_type && part.find(' ') != part.npos) && DifferenceOf(habits, part, word) != kOther;
  };
  return !name.empty() &&
         std::ranges::all_of(kernel::Split(name, datafiles::kNextItem), [&](std::string_view part) {
           return std::ranges::any_of(
               words, [&](std::string_view word) { return stands_for(part, word); });
         });
}

}  // namespace dictionary
