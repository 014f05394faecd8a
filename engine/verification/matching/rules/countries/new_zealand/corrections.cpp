/*
 * Adjusts finished New Zealand matches so that they show the suburb, the unit and the words as
 * they were typed. The suburb and unit corrections read the token texts through the character
 * offsets in a match's map and write their result into that match's data. Restoring replaced words
 * changes the token texts themselves, which all matches share, and so shifts the offsets in the
 * map of every match along with them. Texts and offsets have to stay in step, as a span read with
 * old offsets from a new text would be cut in the wrong place.
 */
#include "engine/verification/matching/rules/countries/new_zealand/corrections.h"

#include <algorithm>

#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/rules/countries/new_zealand/grading.h"
#include "engine/verification/matching/scoring/units/token_index.h"
#include "kernel/text/text.h"

namespace matching::new_zealand {
namespace {

// From the first to the last character that the element has taken of the entry's token.
std::string_view MappedSpan(const Tokens& tokens, MapView map, const SLGMapEntry& first) {
  // Starts at the given entry and lets later ones of the same element and token extend the end. In
  // "Flat 12B", entries for 5 to 6 and for 7 give "12B", including anything that lies between
  // them.
  size_t last = first.characters.last;
  for (const SLGMapEntry& entry : map) {
    if (entry.token == first.token && SameElement(entry.element, first.element))
      last = std::max<size_t>(last, entry.characters.last);
  }
  return std::string_view(tokens[first.token].text)
      .substr(0, last + 1)
      .substr(first.characters.first);
}

bool HasSuburbBetweenStreetAndTown(const SLGMatch& match) {
  const SLGMapEntry *town = FindEntry(match.map, kTown), *street = FindEntry(match.map, kStreet);
  const auto holds = [&](const DDFElementCode& element) {
    return SLGHasElement(match.data, element, {.ranges = true, .non_empty = true});
  };
  // Two tokens apart leaves exactly one between street and town, the place where a suburb is
  // typed. SuburbToShow relies on the town entry found here and uses it without a check of its
  // own.
  return town != nullptr && street != nullptr && town->token == street->token + 2 &&
         !SLGMapHasElement(match.map, kOtherSuburb) && holds(kSuburb) && !holds(kRound) &&
         !holds(kBox) && !holds(kCounter);
}

// Empty when the suburb of the data is to stay.
std::string SuburbToShow(const SLGInstance& instance, SLGMatch& match) {
  const Tokens& tokens = instance.request.tokens;
  const std::string before = SLGMapTextBefore(tokens, match.map, kTown);
  // A text with a digit is taken for something other than a suburb and dropped, so from here on an
  // empty text means that no usable words stood before the town.
  const std::string typed(SLHHasDigit(before) ? "" : kernel::Trim(before));
  const auto suburb = std::ranges::find_if(
      match.map, [](const SLGMapEntry& entry) { return EntryIs(entry, kSuburb); });
  // What is left over in the tokens of the street and the town is no part of the suburb.
  if (suburb == match.map.end())
    return typed.empty() ? typed : tokens[FindEntry(match.map, kTown)->token - 1].text;

  if (suburb->name_number > 0) {
    LL2Tag& tag = *LL2FindTag(match.data, kSuburb);
    const std::string_view official = datafiles::FirstName(tag.sTagData);
    const bool differs = official != NameOfText(tag.sTagData, suburb->name_number).text;
    // The input matched another name of the suburb. Setting both numbers to 0 makes the tag and
    // the map refer to the first, official name again, which is returned if the two differ.
    tag.wMatchNum = suburb->name_number = 0;
    return differs ? std::string(official) : typed;
  }
  // Looks for words in the suburb's own token that no element has taken. If there are none, the
  // suburb was typed as the data has it and can stay.
  const Gaps& gaps = ListGaps(tokens, match.map, instance.scratch.gaps);
  const bool has_more_words = std::ranges::any_of(gaps, [&](const Gap& gap) {
    return gap.token == suburb->token && kernel::HasAlnum(TextOf(tokens, gap));
  });
  if (typed.empty() || !has_more_words || suburb->token + 1 != FindEntry(match.map, kTown)->token)
    return {};
  return std::string(
      kernel::Trim(std::string(MappedSpan(tokens, match.map, *suburb)).append(before)));
}

// Texts stop growing at kLongestTokenText, and so do offsets.
void MoveEntries(Map& map, size_t token, size_t start, int difference, size_t length) {
  // Offsets up to the start of the word stay; later ones move and are held between that start and
  // the last character. When "St" at 5 in "High St" becomes "Street", the difference is 4 and an
  // end at 6 moves to 10, the last of 11 characters.
  const auto move = [&](uint8_t& offset) {
    if (offset <= start) return;
    offset = static_cast<uint8_t>(std::min(std::max(offset + difference, static_cast<int>(start)),
                                           static_cast<int>(length) - 1));
  };
  for (SLGMapEntry& entry : map) {
    if (entry.token != token) continue;
    move(entry.characters.first);
    move(entry.characters.last);
  }
}

}  // namespace
}  // namespace matching::new_zealand

bool SLGNzCorrectTown(const SLGInstance& instance, SLGMatch& match) {
  using namespace matching::new_zealand;
  if (!HasSuburbBetweenStreetAndTown(match)) return false;
  const std::string suburb = SuburbToShow(instance, match);
  if (!suburb.empty()) SLHAddElementText(match.data, false, kSuburb, suburb);
  return !suburb.empty();
}

void SLGNzCorrectPremiseRange(const SLGInstance& instance, SLGMatch& match) {
  using namespace matching;
  const SLGMapEntry* unit = FindEntry(match.map, new_zealand::kUnit);
  if (unit == nullptr) return;
  // A copy, because the type word may be cut from it below while the token has to stay as it is.
  std::string text(new_zealand::MappedSpan(instance.request.tokens, match.map, *unit));

  const SLGToken& token = instance.request.tokens[unit->token];
  const settings::Words& words = instance.tables.shared->premise.plain;
  const auto word = SLGWordListMatchPrefix(words, text, WordEnd::kBlankOrDigit);
  // Apt and Unti are in no list, but have matched the type all the same.
  const bool names_type = word ? !new_zealand::NamesFloor(words[word->index])
                               : SLGMapHasElement(match.map, new_zealand::kUnitType);
  // The FLAT of "FLAT B" is the client's, where B/10 was typed.
  if (word && token.flat_prefix_added) {
    text.erase(0, word->length);
  } else if (names_type && (token.user.mask == 0 || !word)) {
    // A unit typed with its type, such as a flat, is rewritten only if the client asked for that
    // format. A word that names a floor does not get here and stays part of the text.
    if (!instance.options.ConvertUnitFormat) return;
    SLHGetElementText(match.data, new_zealand::kUnit, text, TextChoice::kKeepItems);
    // The items before the last separator are dropped and the last one is kept. With a single item
    // there is nothing to convert, and the match is left unchanged.
    const size_t mark = text.rfind(datafiles::kNextItem);
    if (mark == std::string::npos) return;
    text.erase(0, mark + 1);
  }
  SLGStripSpaces(text);
  if (!text.empty())
    SLHAddElementText(match.data, false, new_zealand::kUnitAsTyped, kernel::Upper(text));
}

void SLGNzRestoreInputWords(SLGInstance& instance) {
  using matching::new_zealand::MoveEntries;
  for (size_t index = 0; index < instance.request.tokens.size(); ++index) {
    SLGToken& token = instance.request.tokens[index];
    if (token.words.empty()) continue;

    // From the right, so that the words before stay where they are.
    std::ranges::sort(token.words, std::greater(), &protocol::ReplacedWord::position);
    for (const protocol::ReplacedWord& word : token.words) {
      // Skips a replacement that no longer fits inside the text, which can happen after an earlier
      // one has been cut to the longest length. Replacing there would run past the end.
      if (word.text.empty() || word.position + size_t{word.length} > token.text.size()) continue;
      token.text.replace(word.position, word.length, word.text);
      // Cut before the entries are moved, so that they are held within the final length of the
      // text.
      kernel::CutAt(token.text, matching::kLongestTokenText);
      const int difference = static_cast<int>(word.text.size()) - word.length;
      // Every stored match has its own map over the same tokens, so each of them needs the shift.
      instance.search.ForEachMatch([&](SLGMatch& match) {
        MoveEntries(match.map, index, word.position, difference, token.text.size());
      });
    }
    // Emptied so that a second call finds nothing to restore and does not replace the words again.
    token.words.clear();
    // Comes last, because the equivalences depend on the text of the token and would otherwise
    // still belong to the replaced words.
    SLGTokenEquivalences(instance, token);
  }
}
