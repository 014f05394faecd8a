/*
 * Replaces listed texts in the value of an element, entry by entry, so that each one works on what
 * those before it have left. ApplyAbbreviations rules entries out by their letters and element,
 * cuts the value itself where an entry gives a length, and leaves the rest to ApplyOne. That walks
 * from word to word, with FindInWord to decide on the place and Replace to change the text.
 * FMTDispatch serves a single text instead, which has to equal a whole long text, and stops at the
 * first match.
 */
#include "engine/format/values/apply_abbreviations.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "engine/format/instance.h"
#include "engine/format/values/word_case.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

constexpr size_t kLongestAbbreviatedValue = 255;

// The end of the value is tested first, since a view must not be read there.
bool IsWordEnd(std::string_view value, size_t place) {
  return place == value.size() || value[place] == ' ' || value[place] == datafiles::kNextItem;
}

bool IsWordStart(std::string_view value, size_t place) {
  return place == 0 || IsWordEnd(value, place - 1);
}

// Unlike IsWordEnd, a blank does not count, so kLastWord means the last word of a sub-item.
bool IsPartEnd(std::string_view value, size_t place) {
  return place == value.size() || value[place] == datafiles::kNextItem;
}

// Needs a place inside the value and a text that isn't empty, as it reads a character of both.
// ApplyAbbreviations skips empty texts for this reason.
bool StandsAt(std::string_view value, size_t place, std::string_view sought) {
  return kernel::FoldUpper(value[place]) == kernel::FoldUpper(sought[0]) &&
         kernel::EqualFold(value.substr(place, sought.size()), sought);
}

// Where the text is to be replaced in the word at `begin`; npos for not at all.
size_t FindInWord(std::string_view value, size_t begin, std::string_view sought, uint32_t flags) {
  if (StandsAt(value, begin, sought)) {
    const size_t end = begin + sought.size();
    const bool first = begin == 0 || value[begin - 1] == datafiles::kNextItem;
    // What follows is not looked at: "Street" is also found in "Streetly".
    if ((flags & Abbreviation::kWordStart) != 0) return begin;
    if (IsWordEnd(value, end) &&
        ((flags & Abbreviation::kWord) != 0 || ((flags & Abbreviation::kFirstWord) != 0 && first) ||
         ((flags & Abbreviation::kLastWord) != 0 && IsPartEnd(value, end)))) {
      return begin;
    }
  }
  // With "strasse", the word "Hauptstrasse" has 12 letters and the text 7, so the place is 5
  // behind its beginning.
  if ((flags & Abbreviation::kWordEnd) == 0) return std::string_view::npos;
  size_t end = begin;
  while (!IsWordEnd(value, end)) ++end;
  // Keeps the subtraction below from reaching in front of the word.
  if (end - begin < sought.size()) return std::string_view::npos;
  return StandsAt(value, end - sought.size(), sought) ? end - sought.size()
                                                      : std::string_view::npos;
}

// Returns where the text goes on behind the replaced words.
size_t Replace(std::string& value, size_t place, size_t length, std::string_view by) {
  // Has to be settled before the value changes. "High Street North" without "Street" loses the
  // blank behind it as well and becomes "High North"; at the end of a value the blank in front
  // goes.
  const bool whole_word = IsWordStart(value, place) && IsWordEnd(value, place + length);
  if (by.empty() && whole_word) {  // it goes with one of the blanks around it
    if (place + length < value.size() && value[place + length] == ' ') {
      ++length;
    } else if (place > 0 && value[place - 1] == ' ') {
      --place;
      ++length;
    }
  }
  value.replace(place, length, by);
  // Going on behind the new text keeps an entry from replacing its own result again.
  return place + by.size();
}

void ApplyOne(const Abbreviation& entry, std::string_view sought, std::string_view by,
              std::string& value) {
  const uint16_t wanted_part = entry.element.item;
  // Sub-items count from 0, so an entry for item 1 waits until one kNextItem has been passed.
  uint16_t part = 0;
  for (size_t place = 0; place < value.size(); ++place) {
    if (wanted_part == kAnyElement || wanted_part == part) {
      size_t found = FindInWord(value, place, sought, entry.flags);
      while (found != std::string::npos) {
        place = Replace(value, found, sought.size(), by);
        // Where words go without a trace, the next one has come to their place.
        const bool next_word = by.empty() && IsWordStart(value, place) && !IsWordEnd(value, place);
        // Otherwise the walk would step over the word that moved up: "A A B" without "A" would end
        // as "A B" and not as "B".
        found = next_word ? FindInWord(value, place, sought, entry.flags) : std::string::npos;
      }
    }
    while (!IsWordEnd(value, place)) ++place;
    if (place < value.size() && value[place] == datafiles::kNextItem) ++part;
  }
}

}  // namespace

void ApplyAbbreviations(const Abbreviations& list, const DDFElementCode& element,
                        const AbbreviationUse& use, std::string& value) {
  uint64_t letters = LettersOf(value);  // and perhaps some that it has lost
  for (const Abbreviation& entry : list) {
    const bool cut = (entry.flags & Abbreviation::kCut) != 0;
    const uint64_t needed = use.lengthen ? entry.short_letters : entry.long_letters;
    // The texts of a cut entry are not sought in the value, so its letters can't rule it out.
    if (((needed & ~letters) != 0 && !cut) || !kernel::ElementsAgree(entry.element, element))
      continue;
    if (cut) {
      // A negative length counts as 0 and empties the value.
      const auto length = static_cast<size_t>(std::max(kernel::ToLong(entry.shortText), 0));
      value.resize(std::min(value.size(), length));
      continue;
    }
    const std::string& sought = use.lengthen ? entry.shortText : entry.longText;
    if (sought.empty()) continue;
    std::string_view by = use.lengthen ? entry.longText : entry.shortText;
    // A variation's text counts even when it is empty; the word then goes.
    if (use.variation < entry.variation_texts.size() && entry.variation_texts[use.variation]) {
      by = *entry.variation_texts[use.variation];
    }
    ApplyOne(entry, sought, by, value);
    // Later entries may match what was just put in, and without its letters they would be skipped.
    letters |= LettersOf(by);
  }
  // Lengthening can make the value grow, so the limit is applied once all entries are through.
  value.resize(std::min(value.size(), kLongestAbbreviatedValue));
}

}  // namespace format

KXStatus FMTDispatch(FMTAbbreviate& request) {
  return kernel::AtDoor([&] {
    request.abbreviated = false;
    if (request.instance->abbreviations == nullptr) return 0;
    for (const format::Abbreviation& entry : *request.instance->abbreviations) {
      // Where in a value the entry applies plays no part here, as the text is compared as a whole.
      if ((entry.flags & format::Abbreviation::kCut) != 0 ||
          !kernel::ElementsAgree(entry.element, request.element) ||
          !kernel::EqualNoCase(entry.longText, request.text)) {
        continue;
      }
      format::ReplaceKeepingCase(request.text, 0, request.text.size(), entry.shortText);
      request.abbreviated = true;
      break;
    }
    return 0;
  });
}
