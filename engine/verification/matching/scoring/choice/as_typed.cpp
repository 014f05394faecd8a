#include "engine/verification/matching/scoring/choice/as_typed.h"

#include <algorithm>
#include <optional>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/records/range.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/gaps.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "engine/verification/matching/scoring/position/assignment.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// --- All that was typed is this address.

std::string_view TypedFor(const SLGInstance& instance, const SLGMapEntry& entry) {
  return std::string_view(instance.request.tokens[entry.token].text)
      .substr(entry.characters.first, entry.characters.Length());
}

// Whether the entry has been typed as a name, and not as a number.
bool IsTypedName(const SLGInstance& instance, const SLGMapEntry& entry) {
  const std::string_view typed = TypedFor(instance, entry);
  return !kernel::HasDigit(typed) && SLGTextHasTwoLetters(typed);
}

// "2 Rose House" needs no number of the house, which its name says too.
bool IsHouseTyped(const SLGInstance& instance, const Contender& address) {
  constexpr uint16_t kOneUntyped = 90;
  const uint16_t untyped = address.figures.premise_deficit;
  if (untyped == 0) return true;
  const uint16_t first_flat = std::max<uint16_t>(instance.options.Country().first_flat_level, 1);
  const auto names_house = [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level < first_flat;
  };
  return untyped <= kOneUntyped && std::ranges::any_of(address.match.map, names_house) &&
         FindEntry(address.match.map, kHouseNumber) == nullptr;
}

bool IsAllThatWasTyped(const SLGInstance& instance, const Contender& address) {
  const Figures& figures = address.figures;
  return figures.deficit == 0 && IsHouseTyped(instance, address) && !address.match.map.empty() &&
         std::ranges::all_of(address.match.map, [&](const SLGMapEntry& entry) {
           return IsExactMapping(instance, entry);
         });
}

// --- One name or two.

// One element of the winner is what the loser has taken for several.
bool HasOneNameForSeveral(const SLGInstance&, const Contender& winner, const Contender& loser) {
  const MapView names = winner.match.map, parts = loser.match.map;
  if (names.size() >= parts.size() ||
      winner.figures.input_coverage < loser.figures.input_coverage ||
      winner.figures.name_score < loser.figures.name_score ||
      winner.figures.mismatches > loser.figures.mismatches) {
    return false;
  }
  return std::ranges::any_of(names, [&](const SLGMapEntry& name) {
    const auto enclosed =
        std::ranges::count_if(parts, [&](const SLGMapEntry& part) { return Encloses(name, part); });
    return enclosed > 1 && names.size() + enclosed - 1 == parts.size();
  });
}

// --- The house of the name.

// The words before an entry in its token, when they are a number alone: the 7 of "7 Rose House".
std::optional<Span> NumberBefore(const SLGInstance& instance, const SLGMapEntry& name) {
  const std::string_view text = instance.request.tokens[name.token].text;
  const std::string_view before = kernel::Trim(text.substr(0, name.characters.first));
  if (!kernel::AreDigits(before)) return std::nullopt;
  const auto first = static_cast<uint8_t>(before.data() - text.data());
  return Span{first, static_cast<uint8_t>(first + before.size() - 1)};
}

// The winner is the house that is called so, and the loser only has the number before the name,
// which may be a flat's. Of the name it has at most a part: "7 Hilltop" is not 7 Hill Lane.
bool HasNameBehindNumber(const SLGInstance& instance, const Contender& winner,
                         const Contender& loser) {
  if (winner.figures.input_coverage <= loser.figures.input_coverage) return false;
  const SLGMapEntry* house = FindEntry(loser.match.map, kHouseNumber);
  const bool is_refused = winner.figures.confidence == kLowConfidence;
  if (house == nullptr || is_refused || winner.figures.place.total < loser.figures.place.total)
    return false;
  return std::ranges::any_of(winner.match.map, [&](const SLGMapEntry& name) {
    if (name.element.object != datafiles::kPremise || name.token != house->token) return false;
    const auto is_within_name = [&](const SLGMapEntry& taken) {
      return Encloses(name, taken) && taken.characters.Length() < name.characters.Length();
    };
    const auto is_beside_name = [&](const SLGMapEntry& taken) {
      return taken.token != name.token || taken.characters.last < name.characters.first;
    };
    const std::optional<Span> number = NumberBefore(instance, name);
    return number && number->first == house->characters.first && IsTypedName(instance, name) &&
           IsExactMapping(instance, name) &&
           std::ranges::all_of(loser.match.map,
                               [&](const SLGMapEntry& taken) {
                                 return is_within_name(taken) || is_beside_name(taken);
                               }) &&
           (winner.figures.street.total >= loser.figures.street.total ||
            std::ranges::all_of(loser.match.map, [&](const SLGMapEntry& taken) {
              return taken.element.object != datafiles::kStreet || is_within_name(taken);
            }));
  });
}

// --- All of the town.

// Whether all that was typed for the entry are words of the name, up to its last one: "Neustadt
// (Weinstraße)" is Neustadt an der Weinstraße, but "Neustadt an der" may go on otherwise.
bool HasWordsOfName(const SLGInstance& instance, const LL2Data& record, const SLGMapEntry& entry) {
  const LL2Tag* tag = LL2FindTag(record, entry.element);
  if (tag == nullptr) return false;
  const std::string_view name = NameOfText(tag->sTagData, entry.name_number).text;
  const std::string_view typed = TypedFor(instance, entry);
  const size_t last = kernel::SkipBackWhile(typed, typed.size(), kernel::IsAlnum);
  return HoldsTyped(instance, name, typed) &&
         HoldsTyped(instance, kernel::LastWord(name), typed.substr(last));
}

// The winner has all that the loser has taken and, by its exact name, more of the place. A state
// does not make up for that: "Port Example, NY" is the Port Example of California, and not Sample
// Falls.
bool HasMoreOfPlace(const SLGInstance& instance, const Contender& winner, const Contender& loser) {
  bool has_more = false;
  const bool has_all = std::ranges::all_of(loser.match.map, [&](const SLGMapEntry& taken) {
    const bool is_state = taken.element.object == datafiles::kPlace && taken.element.level == 0;
    return is_state || std::ranges::any_of(winner.match.map, [&](const SLGMapEntry& own) {
             if (own.element.object != taken.element.object || !Encloses(own, taken)) return false;
             has_more |=
                 own.element.object == datafiles::kPlace &&
                 own.characters.Length() > taken.characters.Length() &&
                 (IsExactMapping(instance, own) || HasWordsOfName(instance, winner.record, own));
             return true;
           });
  });
  return has_all && has_more;
}

// --- The town of the postcode.

// The loser is in the town that was typed, and the winner, of the typed postcode, in one whose
// longer name begins with it.
bool IsInTownOfPostcode(const SLGInstance& instance, const Contender& winner,
                        const Contender& loser) {
  const Figures &own = winner.figures, &other = loser.figures;
  if (own.postcode.total <= other.postcode.total || own.street.total < other.street.total ||
      own.premise.total < other.premise.total) {
    return false;
  }
  const LL2Object* places = winner.record.FindObject(datafiles::kPlace);
  return places != nullptr && std::ranges::any_of(loser.match.map, [&](const SLGMapEntry& town) {
           if (town.element.object != datafiles::kPlace || !IsExactMapping(instance, town))
             return false;
           const std::string_view typed = TypedFor(instance, town);
           return std::ranges::any_of(places->levels, [&](const LL2Level& level) {
             const std::string_view name =
                 level.tags.empty() ? "" : datafiles::FirstName(level.tags.front().sTagData);
             return name.size() > typed.size() && HoldsTyped(instance, name, typed);
           });
         });
}

// The typed half of a postcode, as in "London SW19", is that of the winner alone.
bool IsInTypedDistrict(const SLGInstance& instance, const Contender& winner,
                       const Contender& loser) {
  return winner.figures.input_coverage >= loser.figures.input_coverage &&
         NoWorseIn(winner.figures, loser.figures, kPremiseClass, kStreetClass, kPlaceClass) &&
         std::ranges::any_of(instance.request.tokens, [&](const SLGToken& token) {
           return BeginsPostcode(winner.record, token.text) &&
                  !BeginsPostcode(loser.record, token.text);
         });
}

// --- All of the street.

bool StandBesideEachOther(const SLGMapEntry& a, const SLGMapEntry& b) {
  constexpr int kBlank = 1;
  const auto follows = [](const Span& x, const Span& y) {
    return x.first > y.last && x.first <= y.last + 1 + kBlank;
  };
  return SameElement(a.element, b.element) && a.token == b.token &&
         (follows(a.characters, b.characters) || follows(b.characters, a.characters));
}

// The winner has all that the loser has taken, and a word beside the street as well.
bool HasMoreOfStreet(const SLGInstance&, const Contender& winner, const Contender& loser) {
  if (winner.figures.street_coverage <= loser.figures.street_coverage ||
      winner.figures.mismatches > loser.figures.mismatches)
    return false;
  const MapView own = winner.match.map, other = loser.match.map;
  const bool has_all = std::ranges::all_of(other, [&](const SLGMapEntry& taken) {
    return std::ranges::any_of(own, [&](const SLGMapEntry& entry) {
      return entry.element.object == taken.element.object && Encloses(entry, taken);
    });
  });
  return has_all && std::ranges::any_of(own, [&](const SLGMapEntry& entry) {
           const auto is_beside = [&](const SLGMapEntry& next) {
             return StandBesideEachOther(entry, next);
           };
           return entry.element.object == datafiles::kStreet &&
                  std::ranges::any_of(own, is_beside) &&
                  std::ranges::none_of(
                      other, [&](const SLGMapEntry& taken) { return Encloses(taken, entry); });
         });
}

// --- All of the flat.

// How many words of the flat's name were typed, in any order: the points know the "Basement Flat
// Front" only as a Basement Flat, and so may prefer the Rear Basement Flat.
int WordsOfFlat(const SLGInstance& instance, const Contender& address) {
  const MapView map = address.match.map;
  const auto flat = std::ranges::find_if(map, [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level > 0 &&
           IsTypedName(instance, entry);
  });
  const LL2Tag* tag = flat != map.end() ? LL2FindTag(address.record, flat->element) : nullptr;
  if (tag == nullptr) return 0;
  const std::string_view name = NameOfText(tag->sTagData, flat->name_number).text;
  int words = 0;
  kernel::AnyWord(instance.request.tokens[flat->token].text, [&](std::string_view word) {
    const size_t at = kernel::FindNoCase(name, word);
    words += at != name.npos && kernel::StartsWord(name, at);
    return false;
  });
  return words;
}

bool HasMoreOfFlat(const SLGInstance& instance, const Contender& winner, const Contender& loser) {
  if (!NoWorseIn(winner.figures, loser.figures, kStreetClass, kPlaceClass)) return false;
  const int other = WordsOfFlat(instance, loser);
  // Shop 2 has only the number of "Suite 2", which may be on a floor of that house.
  const bool has_number = std::ranges::any_of(loser.match.map, [](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level > 0;
  });
  const bool is_of_other_type = other == 0 && has_number &&
                                SLGGetLevelPosition(winner.record, datafiles::kPremise, 0) ==
                                    SLGGetLevelPosition(loser.record, datafiles::kPremise, 0);
  return (other > 0 || is_of_other_type) &&
         winner.figures.mismatches <= loser.figures.mismatches + is_of_other_type &&
         WordsOfFlat(instance, winner) > other;
}

// --- Blanks.

size_t CountWords(std::string_view text) {
  size_t words = 0;
  for (bool was_within = false; const char c : text) {
    const bool is_within = IsAlnum(c) || c == '\'' || c == '.';
    words += is_within && !was_within;
    was_within = is_within;
  }
  return words;
}

// Whether the data has a blank more or less in the name than was typed.
bool IsOtherwiseSpaced(const SLGInstance& instance, const LL2Data& record,
                       const SLGMapEntry& entry) {
  const LL2Tag* tag = LL2FindTag(record, entry.element);
  if (tag == nullptr || entry.equivalent_form) return false;
  std::string_view name = NameOfText(tag->sTagData, entry.name_number).text;
  if (entry.element.item != kAnyElement) name = datafiles::SubItem(name, entry.element.item);
  return !name.empty() && CountWords(name) != CountWords(TypedFor(instance, entry));
}

int OtherwiseSpaced(const SLGInstance& instance, const Contender& address) {
  return static_cast<int>(std::ranges::count_if(address.match.map, [&](const SLGMapEntry& entry) {
    return IsOtherwiseSpaced(instance, address.record, entry);
  }));
}

// --- The right house.

// The loser is refused: it has another number than the typed one, though more of the flat, or
// nothing of the house that was typed by its name.
bool IsRightBesideRefused(const SLGInstance&, const Contender& winner, const Contender& loser) {
  const Figures &own = winner.figures, &other = loser.figures;
  const MapView map = winner.match.map;
  const bool has_house = FindEntry(map, kHouseNumber) != nullptr ||
                         (own.input_coverage > other.input_coverage &&
                          (FindEntryOfObject(map, datafiles::kPremise) != nullptr ||
                           FindEntryOfObject(map, datafiles::kOrganisation) != nullptr));
  return own.confidence != kLowConfidence && other.confidence == kLowConfidence && has_house &&
         NoWorseIn(own, other, kStreetClass, kPlaceClass);
}

// 13 is a number of the house 13-15, and only lies within 1-15.
bool HasNumberItself(const SLGInstance& instance, const Contender& winner, const Contender& loser) {
  const auto is_within = [&](const Contender& one) {
    const SLGMapEntry* number = FindEntry(one.match.map, kHouseNumber);
    return number != nullptr &&
           datafiles::LiesWithinHouse(TypedFor(instance, *number),
                                      datafiles::ElementName(one.record, kHouseNumber));
  };
  return winner.figures.score == loser.figures.score && is_within(loser) && !is_within(winner);
}

// The winner says more, and nothing but what was typed.
bool IsAllTyped(const SLGInstance& instance, const Contender& winner, const Contender& loser) {
  const Figures &own = winner.figures, &other = loser.figures;
  return own.input_coverage >= other.input_coverage && own.confidence > other.confidence &&
         IsAllThatWasTyped(instance, winner);
}

// Whether the first wins over the second. The first row that holds for either of them decides.
constexpr bool (*kWins[])(const SLGInstance&, const Contender&, const Contender&) = {
    IsRightBesideRefused, IsAllTyped,        HasNameBehindNumber, HasOneNameForSeveral,
    IsInTownOfPostcode,   IsInTypedDistrict, HasMoreOfPlace,      HasMoreOfStreet,
    HasMoreOfFlat,        HasNumberItself,
};

}  // namespace

int ChooseAsTyped(const SLGInstance& instance, const Contender& candidate, const Contender& best) {
  const Figures &own = candidate.figures, &stored = best.figures;
  if (stored.score == 0) return 0;
  for (const auto wins : kWins) {
    if (wins(instance, candidate, best)) return 1;
    if (wins(instance, best, candidate)) return -1;
  }
  const bool are_alike = own.score == stored.score && own.deficit == stored.deficit;
  return are_alike ? OtherwiseSpaced(instance, best) - OtherwiseSpaced(instance, candidate) : 0;
}

namespace {

// Who lives in 38-40 does not call it 40 where the next house is that, nor 14 where he is in 14
// bis.
bool IsCalledOtherwise(const SLGInstance& instance, const LL2Data& record, MapView map) {
  const std::string number =
      SLGKeepAlnum(datafiles::FirstName(datafiles::ElementName(record, kHouseNumber)));
  const std::optional<MappedText> typed =
      SLGMapGetInputText(instance.request.tokens, map, kHouseNumber);
  if (!number.empty() && typed && !kernel::EqualNoCase(SLGKeepAlnum(typed->text), number))
    return true;
  const auto is_untyped_addition = [&](const DDFElementCode& element, std::string_view text) {
    return element.object == datafiles::kPremise && !SLGMapHasElement(map, element) &&
           house_numbers::IsAddition(*instance.options.habits, datafiles::FirstName(text));
  };
  const auto is_otherwise_spaced = [&](const SLGMapEntry& entry) {
    return IsOtherwiseSpaced(instance, record, entry);
  };
  return std::ranges::any_of(map, is_otherwise_spaced) ||
         SLGWalkElements(record, is_untyped_addition);
}

// Whether the map takes all of the input, but for the half of a postcode that the record has.
bool TakesAllInput(const SLGInstance& instance, const LL2Data& record, MapView map) {
  size_t typed = 0, taken = 0;
  for (const SLGToken& token : instance.request.tokens) {
    if (!BeginsPostcode(record, token.text)) typed += token.units.units.size();
  }
  for (const SLGMapEntry& entry : map) taken += entry.input_span.Length();
  return taken >= typed && std::ranges::all_of(map, [&](const SLGMapEntry& entry) {
           return IsExactMapping(instance, entry);
         });
}

// Who lives in a village of the town types its name.
void NoteFittingTown(SearchState& search, const LL2Data& record, MapView map) {
  const LL2Object* places = record.FindObject(datafiles::kPlace);
  if (places == nullptr || FindEntry(map, kHouseNumber) == nullptr) return;
  const LL2Level& town = places->levels.front();
  const auto is_of_town = [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPlace && entry.element.level == town.number;
  };
  if (std::ranges::none_of(map, is_of_town)) return;
  search.fits_elsewhere |= search.fitting_town != 0 && search.fitting_town != town.dwPos;
  search.fitting_town = town.dwPos;
}

}  // namespace

void NoteFittingHouse(SLGInstance& instance, const LL2Data& record, const SLGMatch& match) {
  const MapView map = match.map;
  // The 7 of "7 High Street" is no flat in another house.
  const uint16_t first_flat = std::max<uint16_t>(instance.options.Country().first_flat_level, 1);
  const auto names_house = [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kOrganisation ||
           (entry.element.object == datafiles::kPremise &&
            (entry.element.level < first_flat || kernel::HasLetter(TypedFor(instance, entry))));
  };
  const bool fits = match.figures.street.total == kFullScore &&
                    std::ranges::any_of(map, names_house) && TakesAllInput(instance, record, map);
  if (!fits) return;
  NoteFittingTown(instance.search, record, map);
  if (IsCalledOtherwise(instance, record, map)) return;

  const FittingHouse house = {PositionOfHouse(record), PositionOfRoad(record), map.size()};
  auto& [first, second] = instance.search.fitting_houses;
  if (first.position == 0) {
    first = house;
  } else if (house.position != first.position &&
             (second.position == 0 || second.road == first.road)) {
    second = house;
  }
}

void NoteFittingUnit(SLGInstance& instance, const LL2Data& record, const SLGMatch& match) {
  const uint16_t first_flat = std::max<uint16_t>(instance.options.Country().first_flat_level, 1);
  const auto unit = std::ranges::find_if(match.map, [&](const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise && entry.element.level >= first_flat &&
           !kernel::HasLetter(TypedFor(instance, entry));
  });
  const bool fits = unit != match.map.end() && match.figures.street.total == kFullScore &&
                    TakesAllInput(instance, record, match.map);
  if (!fits) return;
  FittingUnit& known = instance.search.fitting_unit;
  FittingUnit own = {
      .position = SLGGetLevelPosition(record, datafiles::kPremise, unit->element.level),
      .house = SLGGetLevelPosition(record, datafiles::kPremise, 0),
      .level = unit->element.level};
  const bool is_beside = known.house == own.house && known.level == own.level;
  own.has_namesake = is_beside && (known.has_namesake || known.position != own.position);
  known = own;
}

bool IsNamedInFull(const SLGInstance& instance, const LL2Data& record, MapView map) {
  constexpr size_t kShortest = 5;  // with a slip
  const auto is_name = [&](const SLGMapEntry& entry) {
    const uint16_t object = entry.element.object;
    return (object == datafiles::kPremise || object == datafiles::kOrganisation) &&
           IsTypedName(instance, entry);
  };
  const auto is_right = [&](const SLGMapEntry& entry) {
    if (IsExactMapping(instance, entry)) return true;
    const LL2Tag* tag = is_name(entry) ? LL2FindTag(record, entry.element) : nullptr;
    const std::string typed = kernel::Upper(TypedFor(instance, entry));
    return tag != nullptr && typed.size() >= kShortest &&
           CountSlips(kernel::Upper(NameOfText(tag->sTagData, entry.name_number).text), typed) <= 1;
  };
  if (std::ranges::none_of(map, is_name) || FindEntryOfObject(map, datafiles::kPlace) == nullptr ||
      !std::ranges::all_of(map, is_right))
    return false;
  const Gaps& gaps = ListGaps(instance.request.tokens, map, instance.scratch.gaps);
  return std::ranges::none_of(gaps, [&](const Gap& gap) {
    const std::string_view text = TextOf(instance.request.tokens, gap);
    return kernel::HasAlnum(text) && !IsArticleOfName({instance, record, map, gap, text});
  });
}

}  // namespace matching
