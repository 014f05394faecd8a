/*
 * Checks whether the gender of the typed name agrees with that of the person it was mapped to.
 * Forenames are asked first: one typed in full and of the person's gender settles it, while a
 * conflict ends it only if none was typed in full. Titles come next. If they leave it open, a
 * forename typed in full and not by an alias is enough; otherwise the title of one side is held
 * against the forename of the other. A pair of genders with an unknown half decides nothing.
 */
#include "engine/matching/scoring/choice/name_gender.h"

#include <algorithm>
#include <utility>

#include "engine/matching/core/text/text_compare.h"
#include "engine/matching/core/text/text_tools.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr char kNoGender = 'A';

// A token and a character of it.
using InputPlace = std::pair<size_t, size_t>;
// Pairs compare by token and then by character, so this lies behind every real place.
constexpr InputPlace kEndOfInput = {SIZE_MAX, 0};

std::string_view LeadingLetters(std::string_view text) {
  return text.substr(0, SkipWhile(text, 0, kernel::IsAnyLetter));
}

// An initial is no word.
const settings::GenderWord* FindGenderWord(const settings::GenderWords& list,
                                           std::string_view word) {
  if (word.size() < 2) return nullptr;
  // The binary search needs the list in the order of CompareNoCase.
  const auto found = std::ranges::partition_point(
      list.words, [&](const auto& listed) { return kernel::CompareNoCase(listed.word, word) < 0; });
  return found != list.words.end() && kernel::EqualNoCase(found->word, word) ? &*found : nullptr;
}

// By the first word of one of the element's names.
const settings::GenderWord* ListedValue(const settings::GenderWords& list, const LL2Data& record,
                                        const DDFElementCode& element, uint16_t name = 0) {
  const LL2Tag* tag = LL2FindTag(record, element);
  if (tag == nullptr) return nullptr;
  return FindGenderWord(list, LeadingLetters(NameOfText(tag->sTagData, name).text));
}

char GenderOf(const settings::GenderWord* word) {
  return word != nullptr ? word->gender : kNoGender;
}

bool SLGNameTokenHasSelector(const SLGToken& token, const settings::ElementList& selectors) {
  const auto is_selected = [&](const DDFElementCode& item) {
    return std::ranges::any_of(selectors, [&](const DDFElementCode& selector) {
      return kernel::ElementsAgree(item, selector);
    });
  };
  return std::ranges::any_of(token.user.items, is_selected) ||
         std::ranges::any_of(token.determined.items, is_selected);
}

// Of the first listed word that begins no later than `last`.
char TypedGender(const Tokens& tokens, const settings::GenderWords& list, InputPlace last) {
  for (size_t number = 0; number < tokens.size(); ++number) {
    if (!SLGNameTokenHasSelector(tokens[number], list.elements)) continue;
    const std::string_view text = tokens[number].text;
    // With "Mr" and "John" as tokens 0 and 1 and `last` at (1, 0), John is still read; a word that
    // begins later is not.
    for (size_t at = 0; at < text.size() && InputPlace(number, at) <= last;) {
      const std::string_view word = LeadingLetters(text.substr(at));
      if (const settings::GenderWord* listed = FindGenderWord(list, word)) return listed->gender;
      at += word.size() + 1;
    }
  }
  return kNoGender;
}

struct Genders {
  char known = kNoGender;  // of the person in the data
  char typed = kNoGender;

  GenderCheck Check() const {
    if (known == kNoGender || typed == kNoGender) return GenderCheck::kUnknown;
    return known == typed ? GenderCheck::kAgrees : GenderCheck::kConflict;
  }
};

struct ForenameGenders : Genders {
  bool firm = false;  // a forename was typed in full
  bool firm_by_alias = false;
  bool settled = false;  // and it has the gender of the person
};

bool IsFirm(const SLGMapEntry& entry) {
  // A score of 98 is not firm, 99 is, and an abbreviation on either side isn't at any score.
  constexpr uint16_t kNearlyFullScore = 98;
  return entry.score > kNearlyFullScore && entry.pass != kDataAbbreviationPass &&
         entry.pass != kInputAbbreviationPass;
}

ForenameGenders SLGNameForenameGender(const SLGInstance& instance, const SLGNameResult& name) {
  const settings::GenderWords& list = instance.Settings().forenames;
  ForenameGenders genders;
  InputPlace earliest = kEndOfInput;
  char gender = kNoGender;
  for (const DDFElementCode& element : list.elements) {
    const SLGMapEntry* entry = FindEntry(name.map, element);
    gender = GenderOf(ListedValue(list, name.record, element));
    // Only the first element tells the person's gender, by the name that was matched, so an alias
    // can give another gender than name 0.
    if (&element == &list.elements.front()) {
      genders.known = GenderOf(
          ListedValue(list, name.record, element, entry != nullptr ? entry->name_number : 0));
    }
    if (entry == nullptr) continue;

    // Done before the test below, so an initial or a poor match moves the place too. Without a map
    // entry it stays at the end and a search covers the whole input.
    earliest = std::min(earliest, InputPlace(entry->token, entry->characters.first));
    if (!IsFirm(*entry)) continue;
    genders.firm = true;
    genders.firm_by_alias = entry->name_number != 0;
    // Name 0 is compared with the matched one: an alias of the other gender does not set this, and
    // a later element can't clear it.
    genders.settled |= gender != kNoGender && gender == genders.known;
  }
  if (!genders.firm || gender == kNoGender) {
    genders.typed = TypedGender(instance.request.name_tokens, list, earliest);
  }
  return genders;
}

Genders SLGNameTitleGender(const SLGInstance& instance, const SLGNameResult& name) {
  const settings::GenderWords& list = instance.Settings().titles;
  Genders genders;
  for (const DDFElementCode& element : list.elements) {
    const settings::GenderWord* title = ListedValue(list, name.record, element);
    if (title == nullptr) continue;
    // A title in the map counts as typed, so both halves get its gender. Otherwise the record's
    // first listed title is the known half and the input is searched for the other.
    if (SLGMapHasElement(name.map, element)) return {title->gender, title->gender};
    genders.known = title->gender;
    break;
  }
  genders.typed = TypedGender(instance.request.name_tokens, list, kEndOfInput);
  return genders;
}

}  // namespace
}  // namespace matching

matching::GenderCheck SLGNameGenderCheck(const SLGInstance& instance, const SLGNameResult& name) {
  using namespace matching;
  const ForenameGenders forenames = SLGNameForenameGender(instance, name);
  if (forenames.settled) return GenderCheck::kAgrees;
  // After a forename typed in full, a conflict is not final yet; the titles are asked first.
  if (!forenames.firm && forenames.Check() == GenderCheck::kConflict) return GenderCheck::kConflict;

  const Genders titles = SLGNameTitleGender(instance, name);
  if (titles.Check() != GenderCheck::kUnknown) return titles.Check();
  // Past this line, a known female title against a typed male forename is a conflict, and so is a
  // known male forename against a typed female title.
  if (forenames.firm && !forenames.firm_by_alias) return GenderCheck::kAgrees;
  // One side has no title, so its forename speaks for it.
  return titles.known != kNoGender ? Genders{titles.known, forenames.typed}.Check()
                                   : Genders{forenames.known, titles.typed}.Check();
}
