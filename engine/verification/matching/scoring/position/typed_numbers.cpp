/*
 * Judges whether the numbers of a typed address went to the right flats, floors, houses and
 * streets of a record. Most of the checks go through the map, whose entries tie characters of a
 * token to an element, and read the token's text again with TypedNumbers to see which word or
 * street a number belongs to. HasOtherUnit and IsAtOtherDoor need no map and ask the record about
 * the typed numbers directly. MoveOffOtherNumbers is the one entry point that changes the map; the
 * others only answer, and true speaks against the match or casts doubt on it.
 */
#include "engine/verification/matching/scoring/position/typed_numbers.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "engine/indexes/house_numbers/comparison.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/indexes/numbered_roads.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/elements/element_work.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

// One shared character is enough. An entry counts as mapped at its own place too, which MoveWithin
// relies on.
bool IsMapped(MapView map, size_t token, Span characters) {
  return std::ranges::any_of(map, [&](const SLGMapEntry& entry) {
    return entry.token == token && entry.characters.Overlaps(characters);
  });
}

// Also "Floor B".
bool IsFloorNumber(const SLGInstance& instance, MapView map, const SLGMapEntry& entry) {
  const SLGToken& token = instance.request.tokens[entry.token];
  const std::string_view text = token.text;
  // A single character passes whatever it is, so that letters can number a floor; anything longer
  // has to end in a digit.
  const bool is_number = entry.characters.Length() == 1 ||
                         kernel::IsDigit(kernel::CharAt(text, entry.characters.last));
  if (entry.element.object != datafiles::kPremise || !token.units.names_unit || !is_number)
    return false;
  const std::optional<Span> floor = FloorWordOf(instance, text, entry.characters);
  // If the floor's word is matched as well, the number was taken together with it and is no stray
  // one.
  return floor && !IsMapped(map, entry.token, *floor);
}

// "#" says no more than that it is a number, but a door stands behind its floor.
bool HasOwnWord(const house_numbers::Number& number) {
  return number.counts == house_numbers::Counts::kDoor ||
         (!number.word.empty() && number.word != "#");
}

// What the record has for a unit or floor, in whichever house. The 1 of "Flat 1-3" may be Flat 1.
house_numbers::Answer AnswerAlone(const house_numbers::Habits& habits, house_numbers::Number unit,
                                  const LL2Data& record) {
  // The unit is a copy, so the caller's number keeps its range. Without a dash, find gives npos
  // and the whole value stays.
  unit.value = unit.value.substr(0, unit.value.find('-'));
  return house_numbers::AnswerOf({habits, {&unit, 1}, nullptr}, unit, record);
}

// Whether the entry could be moved to another unit of the token.
bool MoveWithin(const SLGInstance& instance, MapView map, size_t token, SLGMapEntry& entry) {
  // A unit will do if it is equivalent to the present one, is not mapped yet and has no floor
  // word. The entry's own place is mapped by the entry itself, so it can't be chosen again. The
  // score stays as it was, which the equal equivalence allows. On failure the entry is unchanged.
  const Tokens& tokens = instance.request.tokens;
  const InputUnit& own = tokens[entry.token].units.units[entry.input_span.first];
  const std::vector<InputUnit>& units = tokens[token].units.units;
  for (size_t unit = 0; unit < units.size(); ++unit) {
    const Span place = units[unit].characters;
    if (units[unit].equivalence != own.equivalence || IsMapped(map, token, place) ||
        FloorWordOf(instance, tokens[token].text, place))
      continue;
    entry.token = static_cast<uint8_t>(token);
    entry.characters = place;
    // The new span is one unit long, so an entry of several units must not be passed in.
    entry.input_span = {static_cast<uint8_t>(unit), static_cast<uint8_t>(unit)};
    return true;
  }
  return false;
}

// In "Level 2 Suite 2" each word has the number behind it.
bool PartEqualNumbers(const SLGInstance& instance, Map& map) {
  // The word of a unit is item 0 of the element whose number is item 1. Null means that the entry
  // is no such number, or that its word was not matched.
  const auto word_of = [&](const SLGMapEntry& number) {
    DDFElementCode word = number.element;
    word.item = 0;
    const bool has_word = word.object == datafiles::kPremise && number.element.item == 1;
    return has_word ? FindEntry(map, word) : nullptr;
  };
  const auto unit_of = [&](const SLGMapEntry& entry) {
    return instance.request.tokens[entry.token].units.units[entry.input_span.first].equivalence;
  };
  bool has_parted = false;
  for (SLGMapEntry& entry : map) {
    const SLGMapEntry* word = word_of(entry);
    if (word == nullptr) continue;
    for (SLGMapEntry& later : std::span(&entry + 1, map.data() + map.size())) {
      const SLGMapEntry* other = word_of(later);
      // Suppose that in "Level 2 Suite 2" Suite has the 2 at offset 6 and Level the one at 14.
      // Level starts at 0, before Suite at 8, yet its number stands behind Suite's, so the two are
      // crossed. The swap gives Suite the 14 and Level the 6.
      const bool is_crossed = other != nullptr && later.token == entry.token &&
                              other->token == word->token &&
                              other->characters.first < word->characters.first &&
                              later.characters.first > entry.characters.first;
      // Only equal numbers may change places, because neither entry is scored again.
      if (!is_crossed || unit_of(entry) != unit_of(later)) continue;
      // The places are swapped and the entries stay where they are in the map, so the pointers to
      // the words remain valid. The caller sorts the map afterwards.
      std::swap(entry.characters, later.characters);
      std::swap(entry.input_span, later.input_span);
      has_parted = true;
    }
  }
  return has_parted;
}

// The offset of a character beside the street, where its country writes the house's number.
std::optional<size_t> PlaceBesideStreet(const SLGInstance& instance, std::string_view text,
                                        Span street) {
  using Settings = DDFVelmoraSharedSettings;
  // Behind the street it is the first character of the next word, in front of it the last
  // character of the word before. For the street Laan that is offset 5 in "Laan 12", and offset 1
  // in "12 Laan". There is no place if the street ends or begins the text.
  if (instance.tables.shared->numberAssociation == Settings::kNumberBehindStreet) {
    const size_t end = kernel::WordEnd(text, street.last);
    const size_t place = kernel::SkipWhile(text, end, std::not_fn(kernel::IsAlnum));
    return place < text.size() ? std::optional(place) : std::nullopt;
  }
  const size_t end = kernel::SkipBackWhile(text, street.first, std::not_fn(kernel::IsAlnum));
  return end > 0 ? std::optional(end - 1) : std::nullopt;
}

// In "14/3 High Street" the greater number is the house's, though the flat's stands beside the
// street.
bool IsHouseOfPair(std::string_view text, Span house, std::string_view number) {
  // The number must be a view into this very text, since its address shows whether it starts right
  // behind the stroke. In "14/3 High Street" the house's 14 ends at 1, the stroke is at 2 and the
  // 3 starts at 3; as 14 >= 3, the 14 is the house's. In "3/14" the 3 would fail.
  const size_t stroke = house.last + size_t{1};
  return kernel::CharAt(text, stroke) == '/' && text.data() + stroke + 1 == number.data() &&
         ValueOfDigits(LeadingDigits(text.substr(house.first))) >=
             ValueOfDigits(LeadingDigits(number));
}

// Whether the house's number has been taken for the addition to another, or the other way round:
// "Laan 3" is not Laan 12-3, nor is 14 1/2 number 2.
bool SwapsNumberAndAddition(const SLGInstance& instance, MapView map, const SLGMapEntry& house) {
  const std::string_view text = instance.request.tokens[house.token].text;
  const size_t first = house.characters.first;
  // There are two ways to swap. Either an addition was matched though no entry has the number
  // before it, or the number that was matched stands right behind a stroke, where it may be the
  // lower half of a fraction.
  const bool is_addition = house.element.item != kAnyElement && house.element.item > 0;
  const bool may_end_fraction = first > 0 && text[first - 1] == '/';
  const bool may_swap = is_addition ? FindEntry(map, "P111"_element) == nullptr : may_end_fraction;
  if (!may_swap) return false;

  const house_numbers::TypedNumbers numbers(*instance.options.habits, text);
  const house_numbers::Number* typed = numbers.At(first);
  if (typed == nullptr || typed->counts != house_numbers::Counts::kHouse) return false;
  // In "Laan 3" the typed number's value starts at 5, just where the entry for the addition does,
  // so a number was taken for an addition. In "14 1/2" the entry for 2 lies within a typed number
  // that has a fraction.
  return is_addition ? typed->value.data() == text.data() + first : typed->HasFraction();
}

// The Hotel of "Unit 7 Station Hotel Station Road" names a building, and no part of the street.
bool NamesBuildingBehind(const SLGInstance& instance, MapView map, const SLGMapEntry& house,
                         size_t from) {
  const std::string_view text = instance.request.tokens[house.token].text;
  const settings::Vocabulary& words = instance.options.habits->words;
  // Goes through the words from the given offset to the end of the text. A word for a building or
  // firm counts only while no entry covers it, since a matched one is accounted for.
  while (from < text.size()) {
    const size_t start = kernel::SkipWhile(text, from, std::not_fn(kernel::IsAlnum));
    from = kernel::SkipWhile(text, start, kernel::IsAlnum);
    const std::string_view word = text.substr(start, from - start);
    const bool is_building = words.Has(settings::WordKind::kBuilding, word) ||
                             words.Has(settings::WordKind::kFirm, word);
    const Span place = {static_cast<uint8_t>(start), static_cast<uint8_t>(from - 1)};
    if (is_building && !IsMapped(map, house.token, place)) return true;
  }
  return false;
}

// Whether the entry is the B of "B Smith", which is no Flat B. That of "B Rose House" may be one.
bool IsInitial(const SLGInstance& instance, MapView map, const SLGMapEntry& entry) {
  const std::string_view text = instance.request.tokens[entry.token].text;
  const size_t letter = entry.characters.first;
  const size_t name = kernel::SkipWhile(text, letter + 1, std::not_fn(kernel::IsAlnum));
  // The letter must stand alone with something between it and the next word, and no digit may come
  // before it, as in "12 B Smith", where it may belong to the house.
  const bool may_be_one = entry.element.object == datafiles::kPremise &&
                          entry.characters.Length() == 1 && kernel::IsAnyLetter(text[letter]) &&
                          kernel::StartsWord(text, letter) && name > letter + 1 &&
                          !kernel::HasDigit(text.substr(0, letter));
  if (!may_be_one || !kernel::IsAnyLetter(kernel::CharAt(text, name + 1))) return false;
  // The words up to the next digit are looked at together. In "B Smith" none of them is matched,
  // so the B is an initial; if Rose is matched in "B Rose House", the B may be a flat.
  const size_t end = kernel::SkipWhile(text, name, std::not_fn(kernel::IsDigit));
  const Span names = {static_cast<uint8_t>(name), static_cast<uint8_t>(end - 1)};
  return !IsMapped(map, entry.token, names) &&
         house_numbers::TypedNumbers(*instance.options.habits, text).At(letter) == nullptr;
}

// Whether the street follows the number, or is called like the unit: "Kamer 5".
bool IsOfStreet(MapView map, const SLGMapEntry& house, std::string_view text,
                const house_numbers::Number& typed) {
  // The typed number has to be read from this same text, as its views are turned into offsets by
  // their addresses.
  const auto offset = [&](const char* at) { return static_cast<size_t>(at - text.data()); };
  const size_t behind = offset(typed.whole.data() + typed.whole.size());
  const size_t next = kernel::SkipWhile(text, behind, std::not_fn(kernel::IsAlnum));
  const size_t word = offset(typed.word.data());
  return std::ranges::any_of(map, [&](const SLGMapEntry& street) {
    if (street.element.object != datafiles::kStreet || street.token != house.token) return false;
    // In "Kamer 5" the unit's word is at 0 to 4; a street entry that covers all of it shows that
    // the word is the street's name.
    const bool has_word =
        street.characters.first <= word && street.characters.last >= word + typed.word.size() - 1;
    return has_word || kernel::WordStart(text, street.characters.first) == next;
  });
}

// Of several numbers the house's is the one beside its street, whatever words the others have:
// "Block 12, 99 High Street" is not number 12 there, nor is "Hauptstraße 99, Haus 12".
bool TakesOtherNumberForHouse(const SLGInstance& instance, MapView map) {
  const SLGMapEntry* house = FindEntry(map, kHouseNumber);
  if (house == nullptr) return false;
  if (SwapsNumberAndAddition(instance, map, *house)) return true;
  return std::ranges::any_of(map, [&](const SLGMapEntry& street) {
    if (street.element.object != datafiles::kStreet) return false;
    const std::string_view text = instance.request.tokens[street.token].text;
    const auto place = PlaceBesideStreet(instance, text, street.characters);
    if (!place) return false;
    const auto character = static_cast<uint8_t>(*place);
    // If the number beside the street is already matched, it is not being passed over, whatever it
    // was matched as.
    if (IsMapped(map, street.token, {character, character})) return false;

    const house_numbers::TypedNumbers numbers(*instance.options.habits, text);
    const house_numbers::Number* beside = numbers.At(*place);
    if (beside == nullptr || beside->counts != house_numbers::Counts::kHouse) return false;
    // 12 1/2 is not the 12, though its letter may be missing in the data.
    const bool is_fraction = kernel::IsDigit(kernel::CharAt(beside->addition, 0));
    // In "Block 12, 99 High Street" the house is matched at 6, while the 99 is beside the street
    // at 10 and 11. They are different numbers of the token, so the 12 is not the house's own. The
    // pointers can be compared because both come from the same TypedNumbers. A house from another
    // token is not its own either.
    const bool is_own = house->token == street.token &&
                        ((numbers.At(house->characters.first) == beside && !is_fraction) ||
                         IsHouseOfPair(text, house->characters, beside->value));
    return !is_own;
  });
}

// Whether one word of a firm has led to its house, and another number was typed: "Anna Eksempel,
// Havnegade 7" does not live at Eksempel Rederi, number 17.
bool TakesNamesakeOfFirm(const SLGInstance& instance, const LL2Data& record, MapView map) {
  const SLGMapEntry* firm = FindEntryOfObject(map, datafiles::kOrganisation);
  // A firm that matched in full is evidence enough, and a house number that matched leaves no
  // doubt about the house.
  if (firm == nullptr || firm->score == kFullScore || FindEntry(map, kHouseNumber) != nullptr) {
    return false;
  }
  return std::ranges::any_of(map, [&](const SLGMapEntry& street) {
    if (street.element.object != datafiles::kStreet) return false;
    const house_numbers::TypedNumbers numbers(*instance.options.habits,
                                              instance.request.tokens[street.token].text);
    // Here the 7 of "Havnegade 7" is the typed house, and it speaks against the record only if the
    // record places it elsewhere. Without a typed house the firm's word is accepted.
    const house_numbers::Number* house = numbers.House();
    return house != nullptr &&
           house_numbers::IsElsewhere({numbers.ReadBy(), {house, 1}, house}, record);
  });
}

// Whether the number of the house has led to a flat of another one: "Sample House, 1 High Street"
// is not Shop 1 there, at number 16.
bool TakesHouseForFlat(const SLGInstance& instance, const LL2Data& record, MapView map) {
  if (FindEntry(map, kHouseNumber) != nullptr) return false;
  return std::ranges::any_of(map, [&](const SLGMapEntry& flat) {
    const bool is_flat = flat.element.object == datafiles::kPremise && flat.element.level > 0;
    const std::string_view text = instance.request.tokens[flat.token].text;
    if (!is_flat || !kernel::IsDigit(kernel::CharAt(text, flat.characters.first))) return false;
    const house_numbers::TypedNumbers numbers(*instance.options.habits, text);
    const house_numbers::Number* house = numbers.House();
    // All of this must hold: the flat's digit belongs to the typed house number, the street goes
    // with that number, and the record has the house elsewhere. In the example the 1 was matched
    // as Shop 1, but High Street follows it and the record is number 16.
    return house != nullptr && house == numbers.At(flat.characters.first) &&
           IsOfStreet(map, flat, text, *house) &&
           house_numbers::IsElsewhere({numbers.ReadBy(), {house, 1}, house}, record);
  });
}

// The name that was typed for a street, which may have several: US Highway 23 and State Route 7.
std::string_view MatchedName(const LL2Data& record, const SLGMapEntry& street) {
  const LL2Tag* tag = LL2FindTag(record, {datafiles::kStreet, street.element.level});
  // The view points into the record's text, so the record must outlive it. It is empty when the
  // record lacks the tag.
  return tag != nullptr ? NameOfText(tag->sTagData, street.name_number).text : std::string_view();
}

// State Highway 1 is not State Highway 2, nor "Box 1". Behind a house its word may be misspelt.
bool IsOnOtherRoad(const SLGInstance& instance, const LL2Data& record, MapView map) {
  const house_numbers::Habits& habits = *instance.options.habits;
  return std::ranges::any_of(map, [&](const SLGMapEntry& street) {
    if (street.element.object != datafiles::kStreet) return false;
    const std::string_view name = MatchedName(record, street);
    const std::string_view own = indexes::NumberOfRoad(habits, name);
    // The street in the data is no numbered road, so there is nothing to compare.
    if (own.empty()) return false;
    const std::string_view text = instance.request.tokens[street.token].text;
    const std::string_view typed = indexes::NumberOfRoad(habits, text);
    if (!typed.empty()) return typed != own;
    const std::string_view before = text.substr(0, street.characters.first);
    // No road number could be read from the text, so the word before the matched digit decides.
    // "Box" is not in the name State Highway 1, and the entry starts with the 1, so "Box 1" is
    // refused. Digits further in front, such as a house number, let a misspelt word pass.
    const std::string_view word = kernel::LastWord(kernel::Trim(before));
    const bool is_of_name = kernel::HasLetter(word) && kernel::HoldsWords(name, word);
    return kernel::IsDigit(text[before.size()]) && !kernel::HasDigit(before) && !is_of_name;
  });
}

// Platz des 17. Juni is not "Platz des 18. Juni 4". The 4 is the house's, also where no house has
// it. But a postcode that only a part of the street has says more.
bool IsInOtherStreet(const SLGInstance& instance, const LL2Data& record, MapView map) {
  const house_numbers::Habits& habits = *instance.options.habits;
  // The postcode must have matched and sit deeper in the record than the street does.
  const bool has_own_postcode = FindEntryOfObject(map, datafiles::kPostcode) != nullptr &&
                                SLGGetLevelPosition(record, datafiles::kPostcode, 0) >
                                    SLGGetLevelPosition(record, datafiles::kStreet, 0);
  return !has_own_postcode && std::ranges::any_of(map, [&](const SLGMapEntry& street) {
    if (street.element.object != datafiles::kStreet || street.score == kFullScore) return false;
    const std::string& text = instance.request.tokens[street.token].text;
    // The copy is blanked and not cut, so that the offsets of the entries still fit it. The text
    // itself stays whole for TypedNumbers.
    std::string typed = text;
    const auto leave_out = [&](size_t first, size_t length) {
      std::fill_n(typed.begin() + static_cast<ptrdiff_t>(first), length, ' ');
    };
    for (const SLGMapEntry& entry : map) {
      if (entry.token == street.token && entry.element.object == datafiles::kPremise)
        leave_out(entry.characters.first, entry.characters.Length());
    }
    // With "Platz des 18. Juni 4" and no house matched, the 4 is blanked as the number beside the
    // street. The 18 remains to be compared with the 17 of the name. Left in, the 4 would count as
    // a number of the street.
    if (FindEntry(map, kHouseNumber) == nullptr) {
      const std::optional<size_t> place = PlaceBesideStreet(instance, text, street.characters);
      const house_numbers::TypedNumbers numbers(habits, text);
      const house_numbers::Number* beside = place ? numbers.At(*place) : nullptr;
      if (beside != nullptr)
        leave_out(static_cast<size_t>(beside->whole.data() - text.data()), beside->whole.size());
    }
    return house_numbers::HasOtherNumber(habits, typed, MatchedName(record, street));
  });
}

}  // namespace

// In "Floor 3, 3 High Street" a house number matched to the first 3 moves to the second, which is
// equal and free. Tokens are tried from the first on, and one free unit ends the search. An entry
// without any stays where it is, so that the later checks can still refuse it.
void MoveOffOtherNumbers(const SLGInstance& instance, Map& map) {
  bool has_moved = PartEqualNumbers(instance, map);
  for (SLGMapEntry& entry : map) {
    const bool is_other = IsFloorNumber(instance, map, entry) ||
                          (EntryIs(entry, kHouseNumber) && TakesOtherNumberForHouse(instance, map));
    // Entries over several units are left alone, since a move gives an entry a single unit.
    if (!is_other || entry.input_span.Length() != 1) continue;
    for (size_t token = 0; token < instance.request.tokens.size(); ++token) {
      const bool may_be_it = TokenMayBe(instance.request.tokens[token], entry.element);
      if (!may_be_it || !MoveWithin(instance, map, token, entry)) continue;
      has_moved = true;
      break;
    }
  }
  // Sorting has to wait until the loop is done, as it would shift the entries under it.
  if (has_moved) SLGSortMap(map);
}

// True as soon as one entry took a number or letter that the text gives to another unit. Each
// entry is judged by the typed number that it holds, or, if it has no digit at its ends, by the
// one behind it.
bool GivesUnitToOther(const SLGInstance& instance, const LL2Data& record, MapView map) {
  using house_numbers::Counts;
  return std::ranges::any_of(map, [&](const SLGMapEntry& entry) {
    const SLGToken& token = instance.request.tokens[entry.token];
    const std::string_view text = token.text;
    if (IsInitial(instance, map, entry)) return true;
    if (entry.element.object != datafiles::kPremise || !token.units.names_unit) return false;
    // The word of a unit goes with the number behind it.
    const size_t first = entry.characters.first, last = entry.characters.last;
    // "A3" is looked up by its last character, "3A" by its first. Where neither is a digit the
    // entry is a word, and the number is sought behind the blanks that follow.
    size_t digit = kernel::IsDigit(kernel::CharAt(text, last)) ? last : first;
    const bool is_word = !kernel::IsDigit(kernel::CharAt(text, digit));
    if (is_word) digit = kernel::SkipBlanks(text, last + 1);
    if (IsFloorNumber(instance, map, entry)) return true;
    if (!kernel::IsDigit(kernel::CharAt(text, digit))) return false;
    // Most numbers are the house's, and stand alone in front.
    const bool is_plain = kernel::SkipBackWhile(text, digit, kernel::IsDigit) == 0 &&
                          kernel::IsBlankOrEnd(text, digit + 1);
    if (is_plain) return false;
    const house_numbers::TypedNumbers numbers(*instance.options.habits, text);
    const house_numbers::Number* typed = numbers.At(digit);
    // Only a number with a word for a unit or floor can contradict the entry; a bare number leaves
    // it open what it is.
    const bool is_units = typed != nullptr && !typed->word.empty() &&
                          (typed->counts == Counts::kUnit || typed->counts == Counts::kFloor);
    // But the A of "17 A 2nd Floor" belongs to the house.
    const bool is_other_word = is_word && typed != nullptr && typed->word.data() != &text[first];
    // In "17 A 2nd Floor" the A at 3 leads to the 2 at 5, but the word of that number is Floor and
    // not the A, so the A is not judged by it.
    if (!is_units || is_other_word) return false;
    if (EntryIs(entry, kHouseNumber)) {
      // A unit's number may pass for the house's if the street goes with it. A building named in
      // between takes it back: in "Unit 7 Station Hotel Station Road" the 7 is the hotel's unit.
      return !IsOfStreet(map, entry, text, *typed) ||
             NamesBuildingBehind(instance, map, entry, digit + 1);
    }
    // Who types Flat 3A, where there is only Flat 3, gets the building later.
    house_numbers::Number alone = *typed;
    // 3A is asked for as 3, so that the record of Flat 3 is kept.
    if (kernel::IsDigit(kernel::CharAt(alone.value, 0))) alone.value = LeadingDigits(alone.value);
    return !AnswerAlone(numbers.ReadBy(), alone, record).IsThere();
  });
}

bool MayNotNameFlat(SLGInstance& instance) {
  const SLGMatch& best = instance.search.best;
  const house_numbers::Habits& habits = *instance.options.habits;
  return std::ranges::any_of(best.map, [&](const SLGMapEntry& entry) {
    const std::string_view text = instance.request.tokens[entry.token].text;
    const size_t first = entry.characters.first;
    // Finds the word in front of the number. For "Flat 2" the number is at 4 wait 5, so the word
    // ends at 4 and starts at 0.
    const size_t end = kernel::SkipBackWhile(text, first, std::not_fn(kernel::IsAlnum));
    const size_t start = kernel::SkipBackWhile(text, end, kernel::IsAnyLetter);
    const bool is_flat = entry.element.object == datafiles::kPremise && entry.element.level > 0 &&
                         kernel::IsDigit(text[first]);
    const Span place = {static_cast<uint8_t>(start), static_cast<uint8_t>(end - 1)};
    // An empty word leaves the place without meaning, so this has to be tested before IsMapped is
    // asked.
    if (!is_flat || start == end || IsMapped(best.map, entry.token, place)) return false;
    // The data may call a flat 1F2 alone.
    const std::string_view word = text.substr(start, end - start);
    const std::string_view flat = datafiles::ElementName(best.data, entry.element);
    const bool has_own_word = kernel::IsAnyLetter(kernel::CharAt(flat, 0));
    // A word such as "No" fits any number. A word for a unit fits a flat whose name in the data
    // starts with a digit, but not one that has a word of its own: typed "Flat 2" may not mean
    // Shop 2.
    return !house_numbers::NamesNumber(habits, word) &&
           (has_own_word || !house_numbers::NamesUnit(habits, word));
  });
}

bool MayNotNameFloor(SLGInstance& instance) {
  const house_numbers::Habits& habits = *instance.options.habits;
  if (habits.has_sides) return false;  // the 2 of "Havnegade 7, 2." is one
  return std::ranges::any_of(instance.search.best.map, [&](const SLGMapEntry& entry) {
    const std::string_view text = instance.request.tokens[entry.token].text;
    const size_t last = entry.characters.last;
    if (entry.element.object != datafiles::kPremise || EntryIs(entry, kHouseNumber) ||
        !kernel::IsDigit(kernel::CharAt(text, last)))
      return false;
    const house_numbers::TypedNumbers numbers(habits, text);
    const house_numbers::Number* typed = numbers.At(last);
    if (typed == nullptr || HasOwnWord(*typed) || typed->counts == house_numbers::Counts::kFloor)
      return false;
    // The bare number is asked for twice, once without a word and once with the vocabulary's first
    // word for a unit. If the record has it only without the word, it may be something other than
    // a flat.
    const auto is_there = [&](std::string_view word) {
      const house_numbers::Number alone = {
          .counts = house_numbers::Counts::kUnit, .word = word, .value = typed->value};
      return AnswerAlone(habits, alone, instance.search.best.data).IsThere();
    };
    const auto& rows = habits.words.Rows();
    const auto unit = std::ranges::find(rows, settings::WordKind::kUnit, &settings::WordRow::kind);
    return unit != rows.end() && is_there("") && !is_there(unit->forms.front());
  });
}

// Collects the elements for which the record has another number than the typed one, and those
// where it has the typed one. An element speaks against the record only if it is in the first list
// and not in the second. With Flat 3 in the record, "Flat 2, Flat 3" puts the same element in
// both, and the record stays.
bool HasOtherUnit(const SLGInstance& instance, const LL2Data& record) {
  using house_numbers::Counts, house_numbers::Verdict;
  const house_numbers::Habits& habits = *instance.options.habits;
  std::vector<DDFElementCode> others, found;
  for (const SLGToken& token : instance.request.tokens) {
    if (!token.MayBe(datafiles::kPremise)) continue;
    const house_numbers::TypedNumbers numbers(habits, token.text);
    // "Basement, Suite 2"
    const house_numbers::Number floor = {
        .counts = Counts::kFloor, .whole = token.text, .word = token.text, .value = token.text};
    const bool is_floor = kernel::IsAnyLetter(kernel::CharAt(token.text, 0)) &&
                          habits.words.Has(settings::WordKind::kFloorName, token.text);
    for (const house_numbers::Number& number : is_floor ? std::span(&floor, 1) : numbers.All()) {
      if (!number.IsWithinHouse()) continue;
      const house_numbers::Answer answer = AnswerAlone(habits, number, record);
      // The item is left out, so that a unit's word and its number count as one element.
      const DDFElementCode element = {answer.item.object, answer.item.level, answer.item.tag};
      // The Basement Flat is no Flat 2 of "Basement Flat 2".
      const bool is_name_alone = number.word == number.value;
      if (answer.IsThere()) {
        if (!is_name_alone) found.push_back(element);
      } else if (answer.verdict == Verdict::kAnother && HasOwnWord(number)) {
        others.push_back(element);
      }
    }
  }
  // Of "Flat 2, Flat 3" either may be meant.
  return std::ranges::any_of(others, [&](const DDFElementCode& element) {
    return std::ranges::count(found, element) == 0;
  });
}

// Stricter than HasOtherUnit, as a unit that the record merely lacks counts too. Numbers outside
// the house are tested as neighbours instead.
bool IsAtOtherDoor(const SLGInstance& instance, const LL2Data& record) {
  using house_numbers::Counts;
  const house_numbers::Habits& habits = *instance.options.habits;
  bool has_unit = false, has_other_floor = false;
  for (const SLGToken& token : instance.request.tokens) {
    if (!token.MayBe(datafiles::kPremise)) continue;
    const house_numbers::TypedNumbers numbers(habits, token.text);
    for (const house_numbers::Number& number : numbers.All()) {
      const bool is_other = number.IsWithinHouse() ? !AnswerAlone(habits, number, record).IsThere()
                                                   : house_numbers::IsNeighbour(
                                                         {habits, {&number, 1}, &number}, record);
      // A missing floor is only noted, because a unit in a later token may still excuse it.
      if (is_other && number.counts != Counts::kFloor) return true;
      has_other_floor |= is_other;
      has_unit |= number.counts == Counts::kUnit;
    }
  }
  // The data need not know the floor of "2nd Floor, Suite 200".
  return has_other_floor && !has_unit;
}

// One reason is enough. The first check is also the one by which MoveOffOtherNumbers moves a house
// number, so a map that was put right there is no longer refused for it here.
bool IsOtherHouse(const SLGInstance& instance, const LL2Data& record, MapView map) {
  return TakesOtherNumberForHouse(instance, map) || TakesNamesakeOfFirm(instance, record, map) ||
         TakesHouseForFlat(instance, record, map) || IsOnOtherRoad(instance, record, map) ||
         IsInOtherStreet(instance, record, map);
}

}  // namespace matching
