/*
 * Compares the type of unit that was typed, such as Flat or Shop, with the type in the record, and
 * can write the typed one into the best match. The mapped entry leads to both sides: the typed
 * type is read from its token, the stored type and number from the record's tag. The test for a
 * perfect match and the swap both rest on that pair. A separate check looks for a unit in the
 * input that was left unmapped.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/client/support/premise_words.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "kernel/error.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace matching::australia {
namespace {

constexpr DDFElementCode kFlatOrUnit = "P41"_element;
// The first of them that has matched is the secondary.
constexpr DDFElementCode kSecondaries[] = {kFlatOrUnit, "P31"_element, "P42"_element,
                                           "P21"_element};

// The order of kSecondaries decides, not that of the map: with P31 and P41 both mapped, P41 is
// returned. The pointer goes into the map, so it is good only while the map is not resized.
const SLGMapEntry* FirstSecondaryEntry(MapView map) {
  for (const DDFElementCode& element : kSecondaries) {
    if (const SLGMapEntry* entry = FindEntry(map, element)) return entry;
  }
  return nullptr;
}

bool SLGCountryAUSFindFlatUnitWord(const SLGInstance& instance, std::string_view type) {
  const std::string_view words = kernel::Trim(instance.options.IdenticalFlatUnitTypes);
  // The test is <= so that a comma at the end yields an empty word. In "Flat,Unit," of 10
  // characters, at goes 0, 5, 10, and the word at 10 is empty. Without the last comma the length
  // is 9, and 10 ends the loop.
  for (size_t at = 0; !words.empty() && at <= words.size();) {
    const std::string_view word = words.substr(at, words.find(',', at) - at);
    if (kernel::EqualNoCase(word, type)) return true;
    at += word.size() + 1;
  }
  return false;
}

// Both texts are empty when no listed type was typed.
struct TypedType {
  std::string_view spelling = {}, name = {};  // "u", and "Unit" as the list has it
  size_t start = 0;                           // in the token
};

// Where the types differ only the number is mapped, and the type stands before the entry.
TypedType SLGCountryAUSParseSecondary(const SLGInstance& instance, const SLGMapEntry& entry) {
  const support::SecondaryInfoLists& lists = instance.options.secondary_info;
  const std::string_view text = instance.request.tokens[entry.token].text;
  const size_t first = std::min<size_t>(entry.characters.first, text.size());
  const size_t gap = kernel::SkipBackWhile(text, first, [](char c) { return !IsAlnum(c); });
  // The entry may begin with the type; if not, the word before it is tried. In "u 5" with the 5
  // mapped, first is 2 and "5" names no type, so the lookup starts again at 0 and finds "u".
  for (const size_t start : {first, kernel::WordStart(text, gap)}) {
    if (const auto word = SLHLookupSecondaryInfo(lists, text.substr(start))) {
      return {text.substr(start, word->end), lists.Name(word->entry), start};
    }
  }
  return {};
}

struct StoredSecondary {
  std::string_view type, number;  // in a run the number is a template
};

// Splits the text where its leading letters end: "Unit 5" gives "Unit" and "5", while "5" gives an
// empty type. kMemberNumber ends the skipping too, so the template of a run keeps it. Both parts
// are views of the tag's text and last no longer than that.
StoredSecondary SLGCountryAUSRecordSecondary(LL2Data& record, const DDFElementCode& element) {
  const LL2Tag* tag = SLHFindOrAddTag(record, true, element, false);
  const std::string_view text = tag != nullptr ? datafiles::FirstName(tag->sTagData) : "";
  const size_t end = SkipWhile(text, 0, kernel::IsAnyLetter);
  const size_t number =
      SkipWhile(text, end, [](char c) { return !IsAlnum(c) && c != datafiles::kMemberNumber; });
  return {text.substr(0, end), text.substr(number)};
}

bool TypesAgree(const SLGInstance& instance, const TypedType& typed, std::string_view stored) {
  return SLGCountryAUSSameSecondaryType(instance, typed.spelling, stored) ||
         SLGCountryAUSSameSecondaryType(instance, typed.name, stored);
}

// A run of "Flat 2" to "Flat 5" stays a run, so that its member keeps its identifier.
bool RetypeRun(LL2Data& record, const DDFElementCode& element, std::string_view text) {
  LL2RangeItem* run = datafiles::RunOf(record, element);
  if (run == nullptr) return false;
  run->wLevelNum = kFlatOrUnit.level;
  run->wTagNumber = kFlatOrUnit.tag;
  run->ptTag.Clear();
  run->ptTag.Add().sTagData = text;
  return true;
}

void WriteFlatOrUnit(LL2Data& record, const DDFElementCode& replaced, std::string_view text) {
  if (RetypeRun(record, replaced, text)) return;
  SLHAddElementText(record, false, kFlatOrUnit, text);
  // When P41 replaces itself, a removal would take away the text just written.
  if (!SameElement(replaced, kFlatOrUnit)) LL2RemoveElement(record, replaced);
}

bool NamesSecondary(const SLGInstance& instance, const SLGToken& token, std::string_view text) {
  if (!token.MayBe(datafiles::kPremise) || token.MayBe(datafiles::kPostcode)) return false;
  KXAllocating what("SLG: Storing secondary info items");
  const Options& options = instance.options;
  support::PremiseWords words;
  SLHParsePremiseText(options.secondary_info, {options.separators, options.extra_separators, {}},
                      words, text);
  return std::ranges::any_of(SLHBuildAllSecondaryItems({&words, 1}), [](const auto& item) {
    return item.kind != support::SecondaryItem::Kind::kOther;
  });
}

}  // namespace
}  // namespace matching::australia

const SLGMapEntry* SLGCountryAUSFindSecondary(const SLGInstance& instance,
                                              const SLGScriptContext& scored) {
  struct Rules {
    matching::australia::BuiltInRule has_secondary{"", "P11M.(P41M+P42M)"};
  };
  if (!kernel::OfProcess<const Rules>().has_secondary.Holds(instance, scored)) return nullptr;
  return matching::australia::FirstSecondaryEntry(scored.map);
}

bool SLGCountryAUSSameSecondaryType(const SLGInstance& instance, std::string_view a,
                                    std::string_view b) {
  using matching::australia::SLGCountryAUSFindFlatUnitWord;
  // Equal types agree without being listed, so two shops match although the list has no Shop.
  return kernel::EqualNoCase(a, b) ||
         (SLGCountryAUSFindFlatUnitWord(instance, a) && SLGCountryAUSFindFlatUnitWord(instance, b));
}

bool SLGCountryAUSPerfectSecondary(const SLGInstance& instance, const SLGScriptContext& scored) {
  using namespace matching::australia;
  const SLGMapEntry* entry = SLGCountryAUSFindSecondary(instance, scored);
  if (entry == nullptr) return false;
  // A type that the client's list lacks is the record's own when it has matched.
  const TypedType typed = SLGCountryAUSParseSecondary(instance, *entry);
  const std::string_view stored =
      SLGCountryAUSRecordSecondary(scored.record, matching::WholeElement(entry->element)).type;
  // Item 0 is the type, which the swap writes before the separator. Without this line, a matched
  // type that the list lacks would reach TypesAgree as an empty text and fail there.
  if (typed.name.empty() && entry->element.item == 0 && !stored.empty()) return true;
  return TypesAgree(instance, typed, stored);
}

bool SLGCountryAUSInputHasSecondary(const SLGInstance& instance, matching::MapView map) {
  using namespace matching;
  constexpr size_t kShortestText = 2;
  if (map.empty()) return false;
  const SLGMapEntry& first = map.front();
  const Tokens& tokens = instance.request.tokens;
  const Gaps& gaps = ListGaps(tokens, map, instance.scratch.gaps);
  // The 3 of "3 5 High Street" is the unit, as the number beside the street is the house's.
  const auto is_number = [&](const Gap& gap) {
    const std::string_view text = kernel::Trim(TextOf(tokens, gap));
    return !text.empty() && SLHAllDigits(text);
  };
  // In that example the premise entry holds the 3, and the 5 is the gap before the street entry. A
  // gap such as "5a" is not all digits and does not count.
  const bool has_unit = map.size() > 1 && first.element.object == datafiles::kPremise &&
                        map[1].element.object == datafiles::kStreet &&
                        map[1].token == first.token &&
                        std::ranges::any_of(GapsBefore(gaps, 1), is_number);
  if (has_unit) return true;
  return std::ranges::any_of(GapsBefore(gaps, 0), [&](const Gap& gap) {
    // Text in an earlier token is always looked at. In the first entry's own token it needs two
    // characters or more, and is passed over if that entry is a street.
    const bool is_apart = gap.token < first.token || (first.element.object != datafiles::kStreet &&
                                                      gap.size() >= kShortestText);
    return is_apart && australia::NamesSecondary(instance, tokens[gap.token], TextOf(tokens, gap));
  });
}

void SLGCountryAUSSecondarySwap(SLGInstance& instance) {
  using namespace matching::australia;
  SLGMatch& best = instance.search.best;
  instance.trace.Tell("[Valid secondary match has been identified]\n");
  const SLGMapEntry* entry = FirstSecondaryEntry(best.map);
  if (entry == nullptr) return;
  const DDFElementCode element = matching::WholeElement(entry->element);
  const TypedType typed = SLGCountryAUSParseSecondary(instance, *entry);
  const StoredSecondary stored = SLGCountryAUSRecordSecondary(best.data, element);
  if (typed.name.empty() || TypesAgree(instance, typed, stored.type)) return;

  KXAllocating what("SLG: Reallocating flat/unit tag data");
  const std::string type(typed.name), old_type(stored.type.empty() ? "<blank>" : stored.type);
  instance.trace.Tell("[Performing premise swap ( '%s' with '%s' )]\n", old_type.c_str(),
                      type.c_str());
  // The stored number is a view of the tag about to be replaced, so the whole text is built before
  // the write. A typed "Shop 5" against "Unit 5" yields Shop, the separator and 5.
  WriteFlatOrUnit(best.data, element, type + datafiles::kNextItem + std::string(stored.number));
  best.element_flags &= ~ElementFlags::Aus::kUnit;
  best.element_flags |= ElementFlags::Aus::kSecondarySwapped;

  // The typed type is no longer left over.
  best.map[entry - best.map.data()].characters.first = static_cast<uint8_t>(typed.start);
  // The record now has the unit under P41, so the entries of the replaced element take that code
  // too and keep their item.
  for (SLGMapEntry& mapped : best.map) {
    if (!matching::EntryIs(mapped, element)) continue;
    mapped.element.level = kFlatOrUnit.level;
    mapped.element.tag = kFlatOrUnit.tag;
  }
  best.match_flags &= ~(MatchFlags::kUnusedText | MatchFlags::kTextBeforePremise);
  // This has to follow the changes to the map, since what is left over depends on what the entries
  // cover.
  best.figures.deficit = SLGScoreUnmatchedInput(instance, best.data, best);
}
