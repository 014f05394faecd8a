// The post wants every part of the address typed as it knows it, and nothing else. Texts are
// compared without regard to case; the mark between two sub-items is a blank, and several blanks
// are one.
#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/rules/countries/new_zealand/grading.h"
#include "kernel/text/text.h"

namespace matching::new_zealand {
namespace {

// Keep these in capitals: SLGNzTokenHasBoxWord searches for them in a text that has been put into
// capitals, and that search heeds the case.
constexpr std::string_view kBoxWords[] = {"PO BOX", "PRIVATE BAG"};
// The blank at the end is part of the word. "RD 1" begins with it, "RD1" and "Rdale" do not.
constexpr std::string_view kRoundWords[] = {"RD ", "R D "};
constexpr std::string_view kFloorWords[] = {"FLOOR", "FLR", "LEVEL", "LVL"};
// Used in both directions: a token may begin with one of these, and NamesFloor asks whether a word
// is the beginning of one. A new entry therefore also admits its shortened forms as floors.
constexpr std::string_view kGroundWords[] = {
    "GROUND", "LOWER GROUND", "LWR GROUND", "UPPER GROUND", "UPR GROUND", "BASEMENT", "MEZZANINE"};
// Compared with the whole token in capitals, so a country name with anything beside it is not
// recognised here.
constexpr std::string_view kCountryWords[] = {"NZL", "NEW ZEALAND"};

// --- Comparing texts.

std::string Plain(std::string_view text) {
  // The marks become blanks before the blanks are collapsed, so a mark beside a blank leaves only
  // one. Trimming comes last, to remove what is left at the ends.
  std::string plain = kernel::Upper(text);
  std::ranges::replace(plain, datafiles::kNextItem, ' ');
  kernel::CollapseBlanks(plain);
  kernel::TrimInPlace(plain);
  return plain;
}

// Whether the typed text is one of the element's names.
bool SLGNzTextIsPart(std::string_view names, std::string_view typed) {
  // The whole text has to equal one name; a beginning is not enough. An empty text is never a
  // part, not even of an element with an empty name.
  const std::string wanted = Plain(typed);
  for (ValuePart name; !names.empty();) {
    SLGTextNextValuePart(names, name);
    if (!wanted.empty() && Plain(name.text) == wanted) return true;
  }
  return false;
}

// Flat is not the beginning of Flatbush, nor Level that of Levels Road.
bool BeginsWithWord(std::string_view text, std::string_view word) {
  // A digit may follow directly, so "Flat2" begins with Flat. A word that ends in a blank carries
  // its own boundary and needs no further test.
  return kernel::StartsWithNoCase(text, word) &&
         (word.ends_with(' ') || !kernel::IsAnyLetter(CharAt(text, word.size())));
}

template <typename Words>
bool BeginsWithOneOf(const Words& words, std::string_view text) {
  return std::ranges::any_of(words,
                             [&](std::string_view word) { return BeginsWithWord(text, word); });
}

// The reverse of BeginsWithOneOf: here the list holds the longer text, so LEV is accepted for
// LEVEL.
bool IsBeginningOfOneOf(std::span<const std::string_view> words, std::string_view start) {
  return std::ranges::any_of(
      words, [&](std::string_view word) { return kernel::StartsWithNoCase(word, start); });
}

// --- The words of flats and floors.

// Notes a word like FLAT at the start of the text. The result is whether it lacks its number.
bool CheckPremiseWord(Grading& grading, std::string_view text) {
  // Once has_unit_word is set, the words are not searched again and the result is false. It is
  // shared by all checks of one Grading, so the order of the calls matters.
  const DDFVelmoraSharedSettings& shared = *grading.instance.tables.shared;
  for (const std::string& word : shared.premise.plain) {
    if (grading.has_unit_word) break;
    if (!kernel::StartsWithNoCase(text, word) || IsAlnum(CharAt(text, word.size()))) continue;
    const std::string_view rest = text.substr(word.size());
    // In "Unit Street" the word belongs to the name of the street, and no number is missing.
    const bool names_street =
        rest.starts_with(' ') && BeginsWithOneOf(shared.streetDesc.plain, rest.substr(1));
    if (names_street) continue;

    grading.has_unit_word = !NamesFloor(word);
    const bool lacks_number = rest.empty() || (rest[0] == ' ' && !IsAlnum(CharAt(rest, 1)));
    // "Flat" and "Flat -" lack their number, "Flat 2" does not. A word like GROUND is complete
    // without one.
    if (lacks_number && !IsBeginningOfOneOf(kGroundWords, word)) return true;
  }
  return false;
}

enum class Agreement { kUnknown, kAgrees, kContradicts };

// A token that stops agreeing where a further word begins may be about something else.
Agreement CompareFromStart(std::string_view known, std::string_view typed) {
  // With FLAT 2 known, "FLAT 2 QUEEN" runs to the end of the known text and agrees. "FLAT 3" parts
  // at the digit and "FLAT 25" behind the 2, so both contradict. With UNIT 2A known, "UNIT 2
  // QUEEN" parts at a blank before a letter and stays unknown.
  const auto at = static_cast<size_t>(std::ranges::mismatch(known, typed).in1 - known.begin());
  if (at == known.size() && kernel::IsBlankOrEnd(typed, at)) return Agreement::kAgrees;
  return CharAt(typed, at) == ' ' && kernel::IsAnyLetter(CharAt(typed, at + 1))
             ? Agreement::kUnknown
             : Agreement::kContradicts;
}

// --- Single tokens.

// A box whose number the client has had to clean.
bool SLGNzTokenHasBoxWord(const Grading& grading, const SLGToken& token, std::string_view checked) {
  if (grading.instance.request.box_wording) return true;
  // Only tokens that the filters have changed are of interest, and only if they began with a
  // letter and now begin with a digit or are empty.
  const std::string text = kernel::Upper(token.text), filtered = kernel::Upper(token.filtered_text);
  if (checked.empty() || text == filtered || (!text.empty() && !kernel::IsDigit(text[0])) ||
      !kernel::IsAnyLetter(CharAt(filtered, 0))) {
    return false;
  }
  // For "PO BOX 1-23" cleaned to 123, the rest from the first digit is 1-23, which differs, so the
  // number was not in its proper form. "PO BOX 123" cleaned to 123 passes. A box word without any
  // digit fails.
  const size_t digit = SLGFindDigits(filtered, Digits::kFirst);
  return std::ranges::any_of(kBoxWords,
                             [&](auto word) { return filtered.find(word) != filtered.npos; }) &&
         (digit == filtered.npos || !kernel::EqualNoCase(filtered.substr(digit), checked));
}

bool NamesOtherBox(const Grading& grading, const SLGToken& token) {
  const std::string_view box = datafiles::FirstName(grading.Text("B10"_element));
  // Applies only where the client has said that the token is nothing but a box. Text behind the
  // right number is accepted.
  return token.determined.IsOnly(datafiles::kPoBox) && !kernel::StartsWithNoCase(token.text, box);
}

// Behind the house number and whatever else has matched there, the token must be the street. That
// is no question of what is left over: "Quen Street" leaves nothing, and is not how the post has
// it.
bool SLGNzCompareStreetToken(const Grading& grading, const SLGMapEntry& street) {
  const std::string_view whole = grading.Input()[street.token].text;
  // For "2/14 Queen Street" the first word is taken off as the number, and the street begins at 5.
  // The text must stay the end of the whole token, since the start is worked out from the two
  // lengths.
  std::string_view text = SLGCareOfSkip(grading.instance, whole);
  text.remove_prefix(SkipWhile(text, 0, [](char c) { return c == '/' || c == '-'; }));
  // A street whose own name begins with a digit is left whole when the text is exactly that name.
  if (kernel::IsDigit(CharAt(text, 0)) && !SLGNzTextIsPart(grading.Text(kStreet), text))
    TakeWord(text);

  size_t start = whole.size() - text.size();
  // Moves the start behind the last other mapping that ends before the street, so a matched
  // building name is not taken for a part of the street. Mappings behind the street are left in
  // and make the comparison fail.
  for (const SLGMapEntry& entry : grading.match.map) {
    if (entry.token == street.token && entry.element.object != datafiles::kStreet &&
        entry.characters.last < street.characters.first) {
      start = std::max<size_t>(start, entry.characters.last + 1);
    }
  }
  return SLGNzTextIsPart(grading.Text(kStreet), whole.substr(start));
}

// Words that belong to another kind of delivery.
bool SLGNzWordChecks(const Grading& grading, const SLGToken& token) {
  using enum Delivery;
  // The filtered text is used, as the cleaned text may have lost the box words.
  if (!grading.IsBox() && BeginsWithOneOf(kBoxWords, token.filtered_text)) return true;
  const bool has_round = grading.delivery == kRural || grading.delivery == kToRuralBox;
  if (!has_round && BeginsWithOneOf(kRoundWords, token.text)) return true;
  // Beside a box, any word for a flat is out of place.
  if (grading.IsBox())
    return BeginsWithOneOf(grading.instance.tables.shared->premise.plain, token.text);
  // With a round, floors are refused. Flats are not, and are left to CheckPremiseWord.
  return has_round &&
         (BeginsWithOneOf(kFloorWords, token.text) || BeginsWithOneOf(kGroundWords, token.text));
}

bool IsInvalidToken(Grading& grading, size_t index) {
  const SLGToken& token = grading.Input()[index];
  // The filters have emptied this token, so only its filtered text can show whether it was about a
  // box. The other checks would find nothing in it.
  if (token.text.empty() && !token.filtered_text.empty())
    return SLGNzTokenHasBoxWord(grading, token, token.filtered_text);
  if (std::ranges::count(kCountryWords, kernel::Upper(token.text)) > 0) return true;

  if (grading.IsBox()) {
    if (SLGNzTokenHasBoxWord(grading, token, token.text) || NamesOtherBox(grading, token))
      return true;
  } else if (const SLGMapEntry* street = grading.Entry(kStreet); street && street->token == index) {
    if (!SLGNzCompareStreetToken(grading, *street)) return true;
  }
  // A hyphen between flat and house number, 2-14, is not the post's form.
  if (SLGNzWordChecks(grading, token) || grading.instance.request.hyphen_seen) return true;
  // Called for has_unit_word alone, which the grading of the house needs. A missing number does
  // not make the token invalid here, so the result is dropped.
  CheckPremiseWord(grading, SLGCareOfSkip(grading.instance, token.text));
  return false;
}

// --- All tokens together.

bool IsTypedAsToken(const Grading& grading, const DDFElementCode& element) {
  // The token must hold the element and nothing else. "Wellington 6011" in one token counts
  // neither for the town nor for the postcode.
  return std::ranges::any_of(grading.Input(), [&](const SLGToken& token) {
    return SLGNzTextIsPart(grading.Text(element), token.text);
  });
}

// Whether a token that begins with a letter is nothing that the record has.
bool SLGNzCrossCheckTokens(const Grading& grading) {
  // The street's token is left out because SLGNzCompareStreetToken has compared it already. Tokens
  // that begin with a digit are not judged either, as house numbers are graded by position.
  const SLGMapEntry* street = grading.Entry(kStreet);
  for (size_t i = 0; i < grading.Input().size(); ++i) {
    const std::string_view text = grading.Input()[i].text;
    if (!kernel::IsAnyLetter(CharAt(text, 0)) || (street != nullptr && street->token == i))
      continue;
    // A token that begins with a word for a flat is known whatever follows. Any other must equal a
    // name of some element in the record.
    const bool is_known =
        BeginsWithOneOf(grading.instance.tables.shared->premise.plain, text) ||
        SLGWalkElements(grading.match.data, [&](const DDFElementCode&, std::string_view names) {
          return SLGNzTextIsPart(names, text);
        });
    if (!is_known) return true;
  }
  return false;
}

bool PlaceIsFarFromBox(const Grading& grading) {
  const auto first_entry = [&](std::initializer_list<DDFElementCode> elements) {
    const SLGMapEntry* entry = nullptr;
    // The order of the list is the preference: the town is used only if neither lobby is mapped.
    for (const DDFElementCode& element : elements) entry = entry ? entry : grading.Entry(element);
    return entry;
  };
  const SLGMapEntry *place = first_entry({kLobby, kOtherLobby, kTown}),
                    *box = first_entry({kBox, kCounter});
  // With the box in token 0, a place in token 1 is next to it, and one in token 2 is too far away.
  // If either is not mapped, nothing is found wrong.
  return place != nullptr && box != nullptr && place->token > box->token + 1;
}

bool RunIsContradicted(Grading& grading) {
  const LL2Range* range = LL2GetRangeOfData(grading.match.data);
  return range != nullptr && !range->empty() &&
         SLGNzCompareElementText(grading, datafiles::ElementOf(range->items.front()));
}

bool SLGNzCheckTexts(Grading& grading) {
  if (RunIsContradicted(grading) || SLGNzCompareElementText(grading, "O11"_element) ||
      SLGNzCompareElementText(grading, "O21"_element)) {
    return true;
  }
  // A mapping of the town is not enough, as it may rest on a misspelt name. Some token must also
  // be exactly one of its names.
  const bool has_town = (grading.Entry(kTown) != nullptr && IsTypedAsToken(grading, kTown)) ||
                        IsLobbyTypedAsTown(grading);
  const bool has_last_line = has_town && IsTypedAsToken(grading, kPostcode);
  // For a street address, the street, the town and the postcode must all be there before the
  // remaining tokens are compared.
  if (!grading.IsBox())
    return grading.Entry(kStreet) == nullptr || !has_last_line || SLGNzCrossCheckTokens(grading);

  if (PlaceIsFarFromBox(grading)) return true;
  if (!IsTypedAsToken(grading, "L40"_element)) return !grading.Text(kLobby).empty();
  return !has_last_line || SLGNzCrossCheckTokens(grading);
}

}  // namespace

std::string_view Grading::Text(const DDFElementCode& element) const {
  // The view points into the record of the match, so it must not be kept across a change to that
  // record.
  return SLGFindElement(match.data, element, {.ranges = true, .non_empty = true}).value_or("");
}

// Expects the bare word. "LEV" is the beginning of LEVEL and passes, while "LEVEL 2" is longer
// than the entry and does not.
bool NamesFloor(std::string_view word) {
  return IsBeginningOfOneOf(kFloorWords, word) || IsBeginningOfOneOf(kGroundWords, word);
}

bool IsLobbyTypedAsTown(const Grading& grading) {
  const auto names_both = [&](const SLGToken& token) {
    return SLGNzTextIsPart(grading.Text("L40"_element), token.text) &&
           SLGNzTextIsPart(grading.Text(kTown), token.text);
  };
  // Applies to boxes only. For a street address the town needs a token of its own.
  return grading.IsBox() && std::ranges::any_of(grading.Input(), names_both);
}

bool SLGNzCompareElementText(Grading& grading, const DDFElementCode& element) {
  std::string known;
  // Without a text in the record nothing can be contradicted, and the tokens are not searched for
  // words like FLAT either.
  if (!SLHGetElementText(grading.match.data, element, known)) return false;
  known = Plain(known);
  // For UNIT 2 this is UNIT, and only tokens that begin with it are compared. A text that begins
  // with a digit has no first word, so no token can agree with it or contradict it.
  const std::string first_word = known.substr(0, SkipWhile(known, 0, kernel::IsAnyLetter));

  const SLGMapEntry* place = FindEntryOfObject(grading.match.map, datafiles::kPlace);
  // Stops at the first place, so that a town or suburb with a similar beginning is not taken for a
  // flat.
  for (size_t i = 0; i < (place != nullptr ? place->token : grading.Input().size()); ++i) {
    const std::string typed = Plain(SLGCareOfSkip(grading.instance, grading.Input()[i].text));
    const Agreement agreement = !first_word.empty() && BeginsWithWord(typed, first_word)
                                    ? CompareFromStart(known, typed)
                                    : Agreement::kUnknown;
    // The first token that gives a clear answer decides, even if a later one would say otherwise.
    if (agreement != Agreement::kUnknown) return agreement == Agreement::kContradicts;
    if (CheckPremiseWord(grading, typed)) return true;
  }
  return false;
}

bool SLGNzCheckTokens(Grading& grading) {
  // Stops at the first invalid token, so has_unit_word may then not reflect the tokens behind it.
  // Without an invalid token the texts are compared as a whole.
  for (size_t i = 0; i < grading.Input().size(); ++i) {
    if (IsInvalidToken(grading, i)) return true;
  }
  return SLGNzCheckTexts(grading);
}

// The other names of a suburb find the address, but the post does not deliver by them.
bool SLGNzCheckPlaceTokens(Grading& grading) {
  const bool is_typed = std::ranges::any_of(grading.Input(), [&](const SLGToken& token) {
    const auto is_within = [&](const DDFElementCode& place) {
      return kernel::FindNoCase(grading.Text(place), token.text) != std::string_view::npos;
    };
    // A token found anywhere within the town, the suburb or the lobby is taken for that one. Only
    // a token that fits none of them and equals one of the other suburb names counts.
    return !is_within(kTown) && !is_within(kSuburb) && !is_within("L40"_element) &&
           !kernel::IsDigit(token.text[0]) &&
           SLGNzTextIsPart(grading.Text(kOtherSuburb), token.text);
  });
  if (is_typed) grading.match.element_flags |= ElementFlags::Nzl::kOtherSuburbTyped;
  return is_typed;
}

// The postcode follows the town, and ends the address.
bool SLGNzCheckTownAndPostcode(const Grading& grading) {
  const Map& map = grading.match.map;
  const SLGMapEntry *town = grading.Entry(kTown), *postcode = grading.Entry(kPostcode);
  if (town == nullptr || postcode == nullptr) return false;

  const Gaps& gaps = ListGaps(grading.Input(), map, grading.instance.scratch.gaps);
  // The index of the postcode in the map selects the gaps before it, so this needs the entry to be
  // in this same map and not in a copy.
  const auto between = GapsBefore(gaps, static_cast<size_t>(postcode - map.data()));
  const auto any = [&](auto test) {
    return std::ranges::any_of(between,
                               [&](const Gap& gap) { return test(TextOf(grading.Input(), gap)); });
  };
  const bool holds_words = any(kernel::HasAlnum) && !any(SLHHasDigit);
  // Words without any digit between the two are not allowed, unless the record has a region, which
  // may be what was typed there.
  if (grading.Text(kRegion).empty() && holds_words) return true;
  // Something mapped between town and postcode must have matched in full. The last mapping must
  // also lie in the last token, otherwise further input follows it.
  return (postcode - town > 1 && town[1].score < kFullScore) ||
         map.back().token + size_t{1} != grading.Input().size();
}

bool SLGNzCheckDescriptorToken(const Grading& grading) {
  // True only if the first token is the bare word, as in "Flat" typed on a line of its own. "Flat
  // 2" is not in the list, and a floor word is allowed.
  const std::string& first = grading.Input().front().text;
  return settings::HasWord(grading.instance.tables.shared->premise.plain, first) &&
         !NamesFloor(first);
}

}  // namespace matching::new_zealand
