/*
 * Reads the numbers and secondary parts of a premise, such as flats and levels, in two stages.
 * SLHParsePremiseText cuts a text into typed words that remember their offsets;
 * SLHBuildSecondaryItems then groups neighbouring words into items, so that a name and its number
 * become one. Between the stages a caller may add words of its own, such as markers, through
 * SLHAddPremiseWord. The order of the words decides the grouping.
 */
#include "engine/verification/client/support/premise_words.h"

#include <utility>

#include "engine/verification/client/support/numbers.h"
#include "kernel/text/text.h"

namespace support {
namespace {

using WordType = PremiseWord::Type;
using ItemKind = SecondaryItem::Kind;

// Lengths count the letters too, so each form allows five digits: "12345th", "12345A" and "12345".
// Longer ones are read as other words.
constexpr size_t kLongestOrdinal = 7, kLongestNumberWithLetter = 6, kLongestNumber = 5;
constexpr std::string_view kLot = "LOT";

// Classifies the word at one offset of a text. It keeps references to the lists and separators and
// a view of the text, so all three must outlive it.
class PremiseWordReader {
 public:
  PremiseWordReader(const SecondaryInfoLists& lists, const PremiseSeparators& separators,
                    std::string_view text)
      : lists_(lists), separators_(separators), text_(text) {}

  // `start` must lie on a character within the text that is not blank. The lists are asked before
  // "LOT" and before lone letters, so an entry there wins over both.
  PremiseWord WordAt(size_t start) const {
    if (kernel::IsDigit(text_[start])) return NumberAt(start);
    if (!kernel::IsAnyLetter(text_[start])) return OtherAt(start);

    const std::string_view rest = text_.substr(start);
    const auto secondary = SLHLookupSecondaryInfo(lists_, rest);
    if (secondary && EndsWord(start + secondary->end)) {
      // A name of one letter keeps that letter as well, so that it can still serve as the number
      // of a flat before it.
      return {.type = WordType::kSecondary,
              .start = start,
              .end = start + secondary->end,
              .letter = secondary->end == 1 ? text_[start] : '\0',
              .secondary = *secondary};
    }
    if (kernel::StartsWithNoCase(rest, kLot) && EndsWord(start + kLot.size())) {
      return {WordType::kLot, start, start + kLot.size()};
    }
    return IsLoneLetter(start) ? LetterAt(start) : OtherAt(start);
  }

  bool IsLoneLetter(size_t at) const {
    return kernel::IsAnyLetter(CharAt(text_, at)) && EndsWord(at + 1);
  }
  PremiseWord LetterAt(size_t at) const {
    return {WordType::kLetter, at, at + 1, kNoNumber, text_[at]};
  }

 private:
  bool IsIn(std::string_view set, size_t at) const { return set.find(text_[at]) != set.npos; }
  bool EndsWord(size_t at) const {
    return at >= text_.size() || kernel::IsSpace(text_[at]) || IsIn(separators_.element, at);
  }
  // A number may also end at a range or flat separator, which does not end other words. EndsWord
  // comes first because it catches the end of the text, where IsIn has no character to look at.
  bool EndsNumber(size_t at) const {
    return EndsWord(at) || IsIn(separators_.range, at) || IsIn(separators_.flat, at);
  }

  // Runs to the next blank, across any separators.
  PremiseWord OtherAt(size_t start) const {
    return {WordType::kOther, start, SLHSkipToSpace(text_, start)};
  }

  // Tries the forms with letters before the bare number. "12Street" passes as an ordinal in
  // SLHParseOrdinal but fails EndsWord here, has too many letters for a suffix and no proper end
  // after 12, and so becomes an other word.
  PremiseWord NumberAt(size_t start) const {
    const std::string_view rest = text_.substr(start);
    auto word = [&](WordType type, const Number& number) {
      return PremiseWord{type, start, start + number.end, number.value, number.letter};
    };
    auto found = SLHParseOrdinal(rest);
    if (found && found->end <= kLongestOrdinal && EndsWord(start + found->end)) {
      return word(WordType::kOrdinal, *found);
    }
    found = SLHParseNumberSuffix(rest);
    if (found && found->single && found->end <= kLongestNumberWithLetter &&
        EndsNumber(start + found->end)) {
      return word(WordType::kNumberWithLetter, *found);
    }
    found = SLHParseLeadingNumber(rest);
    // Used without a test, since WordAt has already seen a digit at `start`.
    if (found->end <= kLongestNumber && EndsNumber(start + found->end)) {
      return word(WordType::kNumber, *found);
    }
    return OtherAt(start);
  }

  const SecondaryInfoLists& lists_;
  const PremiseSeparators& separators_;
  std::string_view text_;
};

bool IsNumberWord(const PremiseWord& word) {
  return word.type == WordType::kNumber || word.type == WordType::kNumberWithLetter;
}

// A name that needs a number takes one in either mode, one where it is optional only when
// combining.
bool TakesNumber(const PremiseWord& word, bool combine) {
  const NumberStyle style = word.secondary.style;
  return word.type == WordType::kSecondary &&
         (style == NumberStyle::kNeeded || (combine && style == NumberStyle::kOptional));
}

void NameItem(SecondaryItem& item, const PremiseWord& word) {
  item.kind = word.secondary.type == SecondaryType::kFlat ? ItemKind::kFlat : ItemKind::kLevel;
  item.entry = word.secondary.entry;
}

void NumberItem(SecondaryItem& item, const PremiseWord& word) {
  item.number = word.number;
  item.letter = word.letter;
}

// Describes the item that the words begin with, and returns how many of them it takes.
size_t ReadItem(std::span<const PremiseWord> words, bool combine, SecondaryItem& item) {
  const PremiseWord& word = words[0];
  // A default word stands in when nothing follows, which spares the cases a test of the length.
  const PremiseWord next = words.size() > 1 ? words[1] : PremiseWord();
  switch (word.type) {
    case WordType::kNumber:
    case WordType::kNumberWithLetter:
      item.kind = ItemKind::kNumber;
      NumberItem(item, word);
      return 1;
    case WordType::kOrdinal:
      // "2nd Floor" becomes one level with number 2 if Floor takes a number. An ordinal alone is
      // used up, but its item gets neither kind nor number.
      if (!TakesNumber(next, combine)) return 1;
      NameItem(item, next);
      NumberItem(item, word);
      return 2;
    case WordType::kSecondary:
      if (TakesNumber(word, combine) && (IsNumberWord(next) || next.MayBeLetter())) {
        NameItem(item, word);
        NumberItem(item, next);
        return 2;
      }
      // A name that needs a number and has none stays undescribed; the others are named without
      // one.
      if (word.secondary.style != NumberStyle::kNeeded) NameItem(item, word);
      return 1;
    case WordType::kLot:
      // The number behind "Lot" is taken along so that it does not become an item of its own, and
      // the item stays undescribed.
      return IsNumberWord(next) || next.type == WordType::kLetter ? 2 : 1;
    default:
      // Letters and other words in a row share one item, up to the next number, ordinal, name, lot
      // or marker.
      size_t run = 1;
      while (run < words.size() &&
             (words[run].type == WordType::kLetter || words[run].type == WordType::kOther)) {
        ++run;
      }
      return run;
  }
}

}  // namespace
}  // namespace support

void SLHParsePremiseText(const support::SecondaryInfoLists& lists,
                         const support::PremiseSeparators& separators, support::PremiseWords& words,
                         std::string_view text, size_t start) {
  const support::PremiseWordReader reader(lists, separators, text);
  bool flat_wants_number = false;  // then "Unit L" is a letter, though L also means Level
  for (size_t at = SLHSkipSpaces(text, start); at < text.size();) {
    const support::PremiseWord word =
        flat_wants_number && reader.IsLoneLetter(at) ? reader.LetterAt(at) : reader.WordAt(at);
    SLHAddPremiseWord(words, word);
    // Passing false limits this to flats that need a number; where it is optional, "L" is looked
    // up as usual.
    flat_wants_number =
        support::TakesNumber(word, false) && word.secondary.type == support::SecondaryType::kFlat;
    at = SLHSkipSpaces(text, word.end);
  }
}

void SLHAddPremiseWord(support::PremiseWords& words, const support::PremiseWord& word) {
  // Words beyond the limit are dropped without notice, though the text is still read to its end.
  if (words.size() < support::kMostPremiseWords) words.push_back(word);
}

// Appends to `items` without clearing it. A marker makes no item but waits for the next one; of
// two in a row the later counts, and one at the end is lost.
void SLHBuildSecondaryItems(bool combine, std::vector<support::SecondaryItem>& items, size_t list,
                            std::span<const support::PremiseWord> words) {
  uint8_t marker = support::kNoMarker;
  while (!words.empty()) {
    size_t taken = 1;
    if (words[0].type == support::WordType::kMarker) {
      marker = words[0].marker;
    } else {
      support::SecondaryItem& item = items.emplace_back();
      taken = support::ReadItem(words, combine, item);
      item.list = list;
      // Behind a marker the item starts at 0 instead of at its first word. This must be read
      // before the exchange below clears the marker, which keeps it from reaching a second item.
      item.start = marker == support::kNoMarker ? words[0].start : 0;
      item.end = words[taken - 1].end;
      item.marker = std::exchange(marker, support::kNoMarker);
    }
    words = words.subspan(taken);
  }
}

std::vector<support::SecondaryItem> SLHBuildAllSecondaryItems(
    std::span<const support::PremiseWords> lists) {
  std::vector<support::SecondaryItem> items;
  for (size_t list = 0; list < lists.size(); ++list) {
    // Offsets count within the text of each list, so `item.list` is needed to tell which text they
    // belong to. No marker carries over from one list to the next.
    SLHBuildSecondaryItems(true, items, list, lists[list]);
  }
  return items;
}
