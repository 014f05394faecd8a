/*
 * Collects the texts that a search for premises is to look for, out of what a step's map leaves
 * uncovered in the input. SLGPremiseStackBuild clears the stack, lets StackBuilder turn gaps into
 * entries, reworks them by the country's use of the hyphen, adds the name tokens and notes last
 * whether a digit is present. Entries come in through SLGPremiseStackPush, which trims them and
 * settles their order, while later steps change the texts in place. The builder works in the
 * instance's scratch map and gap list, so a second build overwrites what the first left there.
 */
#include "engine/verification/matching/scoring/descent/premise_stack.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/finders.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// A token whose objects have none of these bits is left out whole, whatever its gaps hold.
constexpr uint32_t kStackedObjects =
    ObjectBits(datafiles::kPremise, datafiles::kOrganisation, datafiles::kPoBox);

// Turns the gaps in one step's map into entries of the stack.
class StackBuilder {
 public:
  // street_ and place_ point into the caller's map, not into the filtered copy in map_, so that
  // map must outlive the builder. They are set before the copying starts because MayNameFirm needs
  // street_.
  StackBuilder(SLGInstance& instance, MapView map)
      : instance_(instance),
        tokens_(instance.request.tokens),
        map_(instance.scratch.step_map),
        gaps_(instance.scratch.gaps),
        street_(FindEntryOfObject(map, datafiles::kStreet)),
        place_(FindEntryOfObject(map, datafiles::kPlace)) {
    map_.clear();
    // The lambda must take the entry by reference, since MayNameFirm compares its address with
    // street_. A town dropped here counts as unmatched, so ListGaps gives "Anytown Library" as one
    // piece and not just "Library".
    std::ranges::copy_if(map, std::back_inserter(map_),
                         [&](const SLGMapEntry& entry) { return !MayNameFirm(entry); });
    ListGaps(tokens_, map_, gaps_);
  }

  KXStatus Build(const Step& step) {
    // Has to run before the first push, because IsStacked reads places_behind_.
    RETURN_IF_ERROR(FindPlaceTokens(step.position));
    const auto push = step.push_numbers ? SLGPremiseStackPushNumbers : SLGPremiseStackPush;
    for (const Gap& gap : gaps_) Push(push, gap.token, gap.from, gap.size());
    // A place beside unmatched text may be part of a name: "Anytown Library".
    for (const SLGMapEntry& entry : map_) {
      if (entry.element.object != datafiles::kPlace) continue;
      // IsStacked lets a place through only when its token also has a gap with a letter or digit.
      // "High Street, Anytown Library" gives "Library" from the gap and then "Anytown"; a bare
      // "Anytown" gives nothing.
      Push(push, entry.token, entry.characters.first, entry.characters.Length());
    }
    return 0;
  }

 private:
  // With DontAddPlaceTokenToStack, unmatched text behind the place and the street is taken for a
  // further place, which steps do not score.
  KXStatus FindPlaceTokens(uint32_t position) {
    const DDFVelmoraSettings& settings = instance_.Settings();
    const bool applies = settings.DontAddPlaceTokenToStack && place_ != nullptr &&
                         DDFElementInList(settings.DontScoreStreet, {.object = datafiles::kPlace});
    if (!applies) return 0;
    if (street_ != nullptr) {
      // Only tokens behind both the street and the place count, so text between the two stays on
      // the stack.
      places_behind_ = std::max(place_->token, street_->token);
      return 0;
    }

    // The finders' step_record is a shared buffer, and reading the record here overwrites its
    // contents.
    LL2Data& record = instance_.data.finders->step_record;
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &record));
    const auto street = SLGFindElement(record, {.object = datafiles::kStreet});
    // The map has no street, so the record decides. If the record has no street name either, the
    // place alone sets the limit; if it has one, the limit stays at SIZE_MAX and no token is
    // dropped as a place.
    if (street.value_or("").empty()) places_behind_ = place_->token;
    return 0;
  }

  // Where people write the firm before the street and the town behind it, a town before the street
  // is part of the firm's name: "Anytown Library, High Street".
  bool MayNameFirm(const SLGMapEntry& entry) const {
    // Comparing addresses gives the order in the input only because both entries lie in the same
    // sorted map.
    const Options& options = instance_.options;
    return entry.element.object == datafiles::kPlace && street_ != nullptr && &entry < street_ &&
           options.organisation_before_street && !options.place_before_street;
  }

  // Whether something of the token is left over, and may name what the stack is for.
  bool IsStacked(size_t index) const {
    const SLGToken& token = tokens_[index];
    const auto is_here = [&](const auto& part) { return part.token == index; };
    // A box word without its number is dropped, unless the street was matched in the same token.
    const bool is_empty_box = (token.flags & TokenFlags::kBoxWithoutNumber) != 0 &&
                              std::ranges::none_of(map_, [&](const SLGMapEntry& entry) {
                                return is_here(entry) && entry.element.object == datafiles::kStreet;
                              });
    // Needs a token with no digit and no map entry at all. With the street and "Town" matched in
    // "High St, Town, Shire, 12", "Shire" is dropped and "12" stays.
    const bool is_place =
        index > places_behind_ && !SLHHasDigit(token.text) && std::ranges::none_of(map_, is_here);
    return (token.objects & kStackedObjects) != 0 && !is_empty_box && !is_place &&
           std::ranges::any_of(gaps_, [&](const Gap& gap) {
             return is_here(gap) && kernel::HasAlnum(TextOf(tokens_, gap));
           });
  }

  void Push(decltype(SLGPremiseStackPush)* push, size_t token, size_t start, size_t length) const {
    const std::string_view text = std::string_view(tokens_[token].text).substr(start, length);
    if (!kernel::HasAlnum(text) || !IsStacked(token)) return;
    // Compares the token first and the character second, so both sides of a street within one
    // token are told apart. In "0025 High Street" the number starts at 0 and the street at 5,
    // which makes it false; without a street it is false too.
    const bool after_street =
        street_ != nullptr && std::pair<size_t, size_t>(street_->token, street_->characters.first) <
                                  std::pair(token, start);
    push(instance_, text, tokens_[token].objects, after_street);
  }

  SLGInstance& instance_;
  TokensView tokens_;
  Map& map_;  // the step's, without towns that may belong to a firm's name
  Gaps& gaps_;
  const SLGMapEntry* street_;  // the step's first entries for these objects
  const SLGMapEntry* place_;
  // No index is greater than SIZE_MAX, so until FindPlaceTokens sets a limit no token is taken for
  // a further place.
  size_t places_behind_ = SIZE_MAX;  // a token
};

// British suppression data alone have names too, but there a name must not find a wrong house.
bool StacksNames(const SLGInstance& instance) {
  // The last test reads the stack as the premises have left it, so this must be asked after they
  // are pushed and before the names are.
  return !instance.options.Country().has_sets_of_people ||
         SLGIsDataSetAvailable(instance, "GBRNAM") || SLGIsDataSetAvailable(instance, "GBRFER") ||
         instance.options.suppression_sets.empty() || instance.search.premise_stack.empty();
}

// The addition to a Dutch house number is an item of its own: "17A" and "17-A" are "17 A".
void SetAdditionsApart(SLGPremiseStackEntry& entry) {
  if ((entry.objects & ObjectBit(datafiles::kPremise)) == 0) return;
  std::string& text = entry.text;
  // The bounds keep both neighbours inside the text, so a hyphen at either end stays.
  for (size_t at = 1; at + 1 < text.size(); ++at) {
    if (text[at] == '-' && kernel::IsDigit(text[at - 1]) && IsAlnum(text[at + 1])) text[at] = ' ';
  }
  // Only a number at the very start is parted from its letter: "17A" has end 2 and becomes "17 A",
  // while "Flat 17A" has end 0 and stays.
  const size_t end = SkipWhile(text, 0, kernel::IsDigit);
  if (end > 0 && kernel::IsAnyLetter(CharAt(text, end))) text.insert(end, 1, ' ');
}

// A Canadian "3-9" is apartment 3 of number 9, and "C-9" and "5B-9" are apartments too.
void SetApartmentsApart(SLGPremiseStackEntry& entry) {
  std::string& text = entry.text;
  for (size_t at = 1; at + 1 < text.size(); ++at) {
    // One letter or digit may stand before the hyphen, with nothing but digits between it and the
    // start of the word. For "5B-9" the hyphen is at 2, and the skip goes back from "B" over "5"
    // to 0, where the word starts.
    const size_t start = kernel::SkipBackWhile(text, at - 1, kernel::IsDigit);
    const bool is_apartment = kernel::IsAlnum(text[at - 1]) && kernel::StartsWord(text, start);
    if (text[at] == '-' && is_apartment && kernel::IsDigit(text[at + 1])) text[at] = ' ';
  }
}

// "1-99" is a stretch of the street, and no house.
bool IsLongRange(std::string_view word) {
  constexpr uint32_t kMostBetweenEnds = 19;
  // Searching from 1 keeps a leading hyphen from counting as the dash of a range.
  const size_t dash = word.find('-', 1);
  if (dash == word.npos || word.find('/') != word.npos) return false;
  const uint32_t low = ValueOfDigits(LeadingDigits(word));
  // "1-99" is long, as 99 is more than 1 + 19. "1-20" just is not, and "304-306" is not either.
  return ValueOfDigits(LeadingDigits(word.substr(dash + 1))) > low + kMostBetweenEnds;
}

// "25/2" becomes "25 2", "5/7-9" becomes "5 7-9", and "19A" becomes "19". False when there was
// nothing to take away.
bool KeepNumbers(std::string& text) {
  bool has_changed = false;
  // Signs are overwritten one for one, so the word bounds stay right during the loop. That is why
  // spaces are collapsed only after it.
  for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
    end = std::min(text.find(' ', start), text.size());
    const std::string_view word = std::string_view(text).substr(start, end - start);
    if (!SLHHasDigit(word) || IsLongRange(word)) continue;
    // Must be settled before the inner loop, which blanks the slash. With a slash the hyphen is
    // kept, so "u5/7-9" gives "5 7-9"; without one it goes, so "304-306" gives "304 306".
    const bool are_two = word.find('/') != word.npos;
    for (char& c : std::span(text).subspan(start, word.size())) {
      if (kernel::IsDigit(c) || (are_two && c == '-')) continue;
      c = ' ';
      has_changed = true;
    }
  }
  if (has_changed) SLHCollapseSpaces(text = kernel::Trim(text));
  return has_changed;
}

}  // namespace
}  // namespace matching

KXStatus SLGPremiseStackBuild(SLGInstance& instance, const matching::Step& step) {
  instance.search.premise_stack.Clear();
  RETURN_IF_ERROR(matching::StackBuilder(instance, step.map).Build(step));
  using Hyphen = house_numbers::Habits::Hyphen;
  if (instance.options.habits->hyphen == Hyphen::kAddition) {
    for (SLGPremiseStackEntry& entry : instance.search.premise_stack) {
      matching::SetAdditionsApart(entry);
    }
    // Runs after the loop, because pushing changes the stack that the loop walks.
    SLGPremiseStackPushNumberPair(instance);
  }
  if (instance.options.habits->hyphen == Hyphen::kUnitAndHouse) {
    std::ranges::for_each(instance.search.premise_stack, matching::SetApartmentsApart);
  }
  // Names come after the hyphen rules, so SetApartmentsApart, which does not look at an entry's
  // objects, leaves them as typed.
  if (!instance.request.name_tokens.empty() && matching::StacksNames(instance)) {
    SLGPremiseStackAddNameTokens(instance);
  }
  // Needs the finished stack. The flag still holds after SLGPremiseStackSplitNumbers, which blanks
  // other signs but no digits.
  instance.search.premise_stack_has_digit = SLGPremiseStackHasDigit(instance);
  return 0;
}

void SLGPremiseStackPush(SLGInstance& instance, std::string_view text, uint32_t objects,
                         bool after_street) {
  text = text.substr(0, matching::kLongestTokenText);
  // Settled on the text as given, before the care-of word is taken off. An empty text does not
  // count as textual.
  const bool textual = !text.empty() && !SLHHasDigit(text);
  // This holds for names as well, since SLGPremiseStackAddNameTokens pushes through here.
  if (textual && !instance.options.textual_premises) return;

  auto& stack = instance.search.premise_stack;
  SLGPremiseStackEntry& entry = stack.Add();
  entry.text = kernel::Trim(text);
  if ((objects & ObjectBit(datafiles::kPremise)) != 0) {
    SLGCareOfStrip(instance, entry.text);
    entry.text = SLGStripLeadingZeros(entry.text);
  }
  // A text that trimming or stripping has used up leaves no entry, whereas one that came in empty
  // keeps its entry.
  if (entry.text.empty() && !text.empty()) return stack.Remove(&entry);
  entry.objects = objects;
  entry.textual = textual;
  entry.after_street = after_street;

  SLGPremiseStackEntry* place = &entry;
  // Moves back over entries with digits on the same side of the street and stops at a textual one,
  // so textual entries keep their own order. After "25", "Rose House" is moved in front: "Rose
  // House|25".
  while (textual && place != stack.begin() && !place[-1].textual &&
         place[-1].after_street == after_street) {
    --place;
  }
  std::rotate(place, &entry, stack.end());
}

void SLGPremiseStackPushNumbers(SLGInstance& instance, std::string_view text, uint32_t objects,
                                bool after_street) {
  text = text.substr(0, matching::kLongestTokenText);
  // Each turn takes one word off the front, and a word ends at the first sign that is no letter or
  // digit.
  while (!(text = SLGSkipToAlnum(text)).empty()) {
    const std::string_view word = text.substr(0, matching::SkipWhile(text, 0, matching::IsAlnum));
    if (SLHHasDigit(word)) SLGPremiseStackPush(instance, word, objects, after_street);
    text.remove_prefix(word.size());
  }
}

void SLGPremiseStackPushNumberPair(SLGInstance& instance) {
  bool letter_seen = false;
  for (const SLGPremiseStackEntry& entry : instance.search.premise_stack) {
    if (!entry.after_street || (entry.objects & ObjectBit(datafiles::kPremise)) == 0) continue;

    std::string_view text = entry.text, first;
    while (!text.empty()) {
      const std::string_view number = text.substr(0, matching::SkipWhile(text, 0, kernel::IsDigit));
      if (number.empty()) {
        letter_seen |= !first.empty() && kernel::IsAnyLetter(text.front());
      } else if (first.empty() || !letter_seen) {
        // Until a letter has been seen, a later number replaces the first: "12 14 bis 3" gives "14
        // 3".
        first = number;
      } else {
        // The pair is copied into a string of its own because both numbers are views into an
        // entry's text, which a push may move. Zeros before the second number must come off here,
        // as they would stand inside the joined text.
        const std::string pair =
            std::string(first) + ' ' + std::string(SLGStripLeadingZeros(number));
        // Returning at once is needed, as the push changes the stack being walked. At most one
        // pair is added.
        return SLGPremiseStackPush(instance, pair, entry.objects, true);
      }
      // Signs other than digits are passed one at a time, which keeps the loop moving when no
      // number starts here.
      text.remove_prefix(std::max<size_t>(number.size(), 1));
    }
  }
}

void SLGPremiseStackAddNameTokens(SLGInstance& instance) {
  for (const SLGToken& token : instance.request.name_tokens) {
    // Without the premise bit a name keeps its care-of word and leading zeros. It counts as
    // standing before the street.
    SLGPremiseStackPush(instance, token.filtered_text, ObjectBit(datafiles::kName), false);
  }
}

bool SLGPremiseStackSplitNumbers(SLGInstance& instance) {
  bool has_changed = false;
  for (SLGPremiseStackEntry& entry : instance.search.premise_stack) {
    const bool has_numbers =
        !entry.textual && (entry.objects & ObjectBit(datafiles::kPremise)) != 0;
    // `|=` evaluates its right side each time, so KeepNumbers still runs on later entries once one
    // has changed.
    has_changed |= has_numbers && matching::KeepNumbers(entry.text);
  }
  return has_changed;
}

bool SLGPremiseStackHasDigit(const SLGInstance& instance) {
  // Reads the texts and not the `textual` flag, which is false for an empty text too.
  return std::ranges::any_of(instance.search.premise_stack, [](const SLGPremiseStackEntry& entry) {
    return SLHHasDigit(entry.text);
  });
}
