/*
 * Cuts words off address texts, tells premise items, house numbers and street descriptors apart,
 * and looks for a street or a PO box in a stretch of tokens. The word tests rest on the lists in
 * the instance's shared tables and on a helper that measures the number at the front of a word.
 * The searches over a stretch run from its last token to its first, clip the outer tokens to the
 * stretch and enter a find in the caller's map. Returned views point into the text or the tokens,
 * which must stay unchanged while the views are in use.
 */
#include "engine/verification/matching/core/text/token_text.h"

#include <algorithm>

#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr size_t kNowhere = std::string_view::npos;

bool IsWordSeparator(char c) { return !IsAlnum(c); }

template <typename Test>
size_t FindLastIf(std::string_view text, Test test) {
  // The test comes before the decrement, so an empty text ends the loop at once and offset 0 is
  // still looked at.
  for (size_t at = text.size(); at-- > 0;) {
    if (test(text[at])) return at;
  }
  return kNowhere;
}

// The length of the number at the start of the text, with one letter behind it; 0 without one.
size_t NumberWordLength(std::string_view text) {
  const size_t digits = SkipWhile(text, 0, kernel::IsDigit);
  // Just one letter may follow: "12A" gives 3, but "12AB" gives 2 because its letters run on to
  // offset 4.
  const bool has_suffix = digits > 0 && SkipWhile(text, digits, kernel::IsAnyLetter) == digits + 1;
  return digits + has_suffix;
}

bool StartsWithHouseNumber(std::string_view text) {
  const size_t length = NumberWordLength(text);
  const char next = CharAt(text, length);
  // What follows the number decides: "12A/3" passes, while "1ST" has length 1 with an "S" behind
  // it and fails.
  return length > 0 && (next == '\0' || kernel::IsSpace(next) || next == '-' || next == '/');
}

bool IsListedAloneOrBehindNumber(const settings::Words& list, std::string_view word) {
  const size_t number = NumberWordLength(word);
  // The whole word is tried first, so a listed word that itself begins with a digit is found. For
  // "2FLOOR" the second try asks for "FLOOR".
  return settings::HasWord(list, word) ||
         (number > 0 && settings::HasWord(list, word.substr(number)));
}

// Takes the first part of "12A-14" off the word.
std::string_view SLGTextSplitAtSeparator(const Options& options, std::string_view& word) {
  size_t at = kNowhere;
  for (const std::string_view separators :
       {std::string_view("-/"), std::string_view(options.separators),
        std::string_view(options.extra_separators)}) {
    for (const char separator : separators) {
      // The separator that is asked for first wins, not the one furthest left: "12/14-16" gives
      // "12/14" and leaves "16".
      if (at == kNowhere) at = word.find(separator);
    }
  }
  const std::string_view part = word.substr(0, at);
  // Without a separator the word becomes empty, and that is what ends the caller's loop.
  word.remove_prefix(at == kNowhere ? word.size() : at + 1);
  return part;
}

const TokenItems* ItemsOfBoxToken(const SLGToken& token) {
  constexpr uint32_t kBoxOnly = ObjectBit(datafiles::kPoBox);
  // The mask must be the box and nothing else; a token that may also be another object does not
  // count. What was determined goes before what the user gave.
  if (token.determined.mask == kBoxOnly) return &token.determined;
  return token.user.mask == kBoxOnly ? &token.user : nullptr;
}

// The characters of a token that a stretch covers, from the first to behind the last.
std::pair<size_t, size_t> CoveredPart(const SLGToken& token, size_t index,
                                      const TokenStretch& stretch) {
  const size_t size = token.text.size();
  // The stretch includes its last character, hence the + 1. Tokens between the first and the last
  // are covered whole.
  const size_t end = index == stretch.last_token ? std::min(stretch.end + 1, size) : size;
  // The start is held at or below the end, so that end - start cannot wrap round in the callers.
  return {index == stretch.first_token ? std::min(stretch.start, end) : 0, end};
}

void MapFoundText(const SLGInstance& instance, Map& map, size_t token, size_t start, size_t end,
                  const DDFElementCode& element) {
  // An empty part must be turned away here, because the map stores the last character itself and
  // end - 1 would wrap round for an end of 0.
  if (instance.request.search_mode != SearchMode::kAddress || start >= end) return;
  map.push_back({.token = static_cast<uint8_t>(token),
                 .characters = {static_cast<uint8_t>(start), static_cast<uint8_t>(end - 1)},
                 .element = element});
  // The searches run backwards through the tokens, so entries do not arrive in the order of the
  // text.
  SLGSortMap(map);
}

bool IsNamedByRetentionRule(const DDFVelmoraSettings& settings, const DDFElementCode& element) {
  return std::ranges::any_of(settings.retention.rules, [&](const SLGRetentionRule& rule) {
    // It is enough that either side of a rule names the element.
    return DDFElementInList(rule.left.elements, element) ||
           DDFElementInList(rule.right.elements, element);
  });
}

}  // namespace
}  // namespace matching

std::string_view SLGTextDropFirstWord(std::string_view text) {
  // The inner scan passes the first word and the outer one the separators behind it. A text that
  // begins with a separator loses only its separators, and a single word leaves nothing.
  return text.substr(matching::SkipWhile(text, matching::SkipWhile(text, 0, matching::IsAlnum),
                                         matching::IsWordSeparator));
}

std::string_view SLGTextDropFirstTwoWords(std::string_view text) {
  return SLGTextDropFirstWord(SLGTextDropFirstWord(text));
}

std::string_view SLGTextDropLastWord(std::string_view text) {
  // A single word has no separator and stays whole, unlike in SLGTextDropFirstWord. Only one
  // separator goes with the word, so "HIGH  STREET" with two blanks leaves "HIGH ".
  return text.substr(0, matching::FindLastIf(text, matching::IsWordSeparator));
}

std::string_view SLGTextDropLastTwoWords(std::string_view text) {
  return SLGTextDropLastWord(SLGTextDropLastWord(text));
}

std::string_view SLGTextFirstWord(std::string_view text) { return text.substr(0, text.find(' ')); }

std::string_view SLGTextLastWord(const SLGInstance& instance, std::string_view text,
                                 bool punctuation_separates) {
  const auto separates = [&](char c) {
    return punctuation_separates ? !matching::IsAlnum(c) : c == ' ';
  };
  // Goes back word by word. In "12 HIGH STREET FLAT 3A" it passes over 3A, which has one letter,
  // and FLAT, which is a premise item, and stops at STREET.
  for (size_t at; (at = matching::FindLastIf(text, separates)) != matching::kNowhere && at > 0;) {
    const std::string_view word = text.substr(at + 1);
    if (SLGTextHasTwoLetters(word) && !SLGTextIsPremiseItem(instance, word)) return word;
    text = text.substr(0, at);
  }
  // The front of the text is given back untested when no later word will do: "FLAT 3A" gives
  // "FLAT".
  return text;
}

std::string_view SLGTextRemoveNumberWord(std::string_view text) {
  // Without a digit the search starts at npos and finds no blank either, so the text comes back
  // whole.
  const size_t blank = text.find(' ', SLGFindDigits(text, matching::Digits::kFirst));
  return blank == matching::kNowhere ? text : text.substr(blank);
}

bool SLGTextIsPremiseItem(const SLGInstance& instance, std::string_view word) {
  return matching::IsListedAloneOrBehindNumber(instance.tables.shared->premise.plain, word);
}

bool SLGTextHasPremiseToken(const SLGInstance& instance, std::string_view text) {
  return kernel::AnyWord(text, [&](std::string_view word) {
    return matching::StartsWithHouseNumber(word) || SLGTextIsPremiseItem(instance, word);
  });
}

bool SLGTextHasPremiseDescriptor(const SLGInstance& instance, std::string_view text) {
  return kernel::AnyWord(
      text, [&](std::string_view word) { return SLGTextIsPremiseItem(instance, word); });
}

bool SLGTextHasStreetDescriptor(const SLGInstance& instance, std::string_view text) {
  const settings::Words& descriptors = instance.tables.shared->streetDesc.plain;
  return kernel::AnyWord(text, [&](std::string_view word) {
    return matching::IsListedAloneOrBehindNumber(descriptors, word);
  });
}

std::optional<size_t> SLGTextFindRuleWord(const SLGInstance& instance, std::string_view text) {
  const settings::DescriptorList& types = instance.tables.shared->streetDesc;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view word = matching::TakeWord(rest);
    if (SLGWordListContains(types.plain, word) || SLGWordListContains(types.exact, word) ||
        SLGWordListFuzzyContains(types.tolerant, word)) {
      // The word is still a view into the text, so the distance between the pointers is its
      // offset.
      return static_cast<size_t>(word.data() - text.data());
    }
  }
  return std::nullopt;
}

bool SLGTextIsPremiseOnly(const SLGInstance& instance, std::string_view text) {
  size_t parts_with_letter = 0;
  // The callback answers true for a word that is something other than premises, which settles the
  // matter for the whole text.
  const bool has_other_word = kernel::AnyWord(text, [&](std::string_view word) {
    if (SLGTextIsPremiseItem(instance, word)) return false;
    while (!word.empty()) {
      const std::string_view part = matching::SLGTextSplitAtSeparator(instance.options, word);
      const auto letters = std::ranges::count_if(part, kernel::IsAnyLetter);
      if (letters == 0) continue;
      // Two letters in one part make a word, as AB in "12-AB". A lone letter passes, but with
      // another character that is no digit, as in "A.", it does not.
      if (letters > 1 || (part.size() > 1 && !kernel::HasDigit(part))) {
        return true;
      }
      ++parts_with_letter;
    }
    return false;
  });
  // Where short words are codes, two parts with a letter are too many: "1A-2B" is refused there
  // and accepted elsewhere.
  return !has_other_word &&
         !(instance.options.Country().short_words_are_codes && parts_with_letter > 1);
}

std::optional<matching::FoundStreet> SLGFindStreetDescriptor(const SLGInstance& instance,
                                                             std::string_view text,
                                                             const matching::StreetSearch& search) {
  const settings::Words& descriptors = instance.tables.shared->streetDesc.plain;
  std::optional<matching::FoundStreet> found;
  // The first moves behind each house number. The second keeps its value from the time of the
  // find, since in "High Street 12 Rear" the later number would put the start of the name behind
  // the descriptor.
  size_t name_start = 0, name_of_found = 0;
  const size_t first_word = kernel::SkipBlanks(text, 0);
  for (size_t at = first_word, next; at < text.size(); at = next) {
    next = kernel::SkipBlanks(text, kernel::WordEnd(text, at));
    if (matching::StartsWithHouseNumber(text.substr(at))) name_start = next;
    // The first word is never taken as a descriptor, so "Street" alone finds nothing.
    if (at == first_word || kernel::IsDigit(text[at])) continue;

    const auto descriptor = SLGWordListMatchPrefix(descriptors, text.substr(at));
    if (!descriptor) continue;
    // A later descriptor replaces an earlier one, so in "Old Road Street" Road can become part of
    // the name.
    found = matching::FoundStreet{
        .name = {}, .descriptor = descriptors[descriptor->index], .offset = at};
    name_of_found = name_start;
    // Without this stop, a later word of a descriptor made of several words could take its place.
    if (search.must_end && at + descriptor->length == text.size()) break;
  }
  if (!found || search.descriptor_only) return found;

  const std::string_view name = text.substr(name_of_found, found->offset - name_of_found);
  // The length is measured before trimming, so the blank in front of the descriptor counts. The
  // default limit of 0 refuses every name; a caller that wants one must set it.
  if (name.size() >= search.longest_name) return std::nullopt;
  found->name = kernel::Trim(name);
  found->offset = name_of_found;
  return found;
}

std::optional<matching::FoundStreet> SLGMatchTextInTokens(const SLGInstance& instance,
                                                          matching::Map& map,
                                                          const matching::TokenStretch& stretch,
                                                          const matching::StreetSearch& search) {
  // Starting one behind the last token lets the unsigned index reach token 0 without wrapping.
  for (size_t index = stretch.last_token + 1; index-- > stretch.first_token;) {
    const SLGToken& token = instance.request.tokens[index];
    if (!token.MayBe(datafiles::kStreet)) continue;

    const auto [start, end] = matching::CoveredPart(token, index, stretch);
    const std::string_view text = std::string_view(token.text).substr(start, end - start);
    if (auto street = SLGFindStreetDescriptor(instance, text, search)) {
      // The offset counts within the covered part, so its start is added. The entry runs to the
      // end of that part and takes in words behind the descriptor.
      matching::MapFoundText(instance, map, index, start + street->offset, end,
                             {datafiles::kStreet, 0, 0});
      return street;
    }
  }
  return std::nullopt;
}

std::optional<std::string_view> SLGTokensHoldObject(const SLGInstance& instance, matching::Map& map,
                                                    uint16_t box_type,
                                                    const matching::TokenStretch& stretch) {
  const DDFElementCode box{datafiles::kPoBox, 0, box_type};
  for (size_t index = stretch.last_token + 1; index-- > stretch.first_token;) {
    const SLGToken& token = instance.request.tokens[index];
    const auto [start, end] = matching::CoveredPart(token, index, stretch);
    const matching::TokenItems* own = matching::ItemsOfBoxToken(token);
    // A box that the stretch covers only in part is passed over.
    if (start > 0 || end < token.text.size() || own == nullptr) continue;

    // One item of a level other than 0 rules the token out, even when the box is listed beside it.
    const bool has_deeper_item =
        std::ranges::any_of(own->items, [](const DDFElementCode& item) { return item.level != 0; });
    if (has_deeper_item || !DDFElementInList(own->items, box)) continue;
    matching::MapFoundText(instance, map, index, start, end, box);
    // The map gets the whole token, while the caller gets a view without the outer blanks.
    return kernel::Trim(token.text);
  }
  return std::nullopt;
}

bool SLGTokenHasListedText(const SLGInstance& instance, const LL2Data& data, uint16_t object) {
  return SLGWalkElements(data, [&](const DDFElementCode& element, std::string_view text) {
    const std::string_view name = datafiles::FirstName(text);
    if (name.empty() || !matching::IsNamedByRetentionRule(instance.Settings(), element))
      return false;

    for (const SLGToken& token : instance.request.tokens) {
      if (SLGFindTextNoCase(token.text, name) == matching::kNowhere) continue;
      // The first token that holds the name decides. If it is of another object, later tokens with
      // the same text are not asked for this element.
      return DDFElementInList(token.determined.items, {.object = object});
    }
    return false;
  });
}
