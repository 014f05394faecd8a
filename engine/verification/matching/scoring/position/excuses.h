// Input that is left over and need not be told of, because the address says it already or puts it
// right. Each kind is a row of one table, with its reason. Whatever no row excuses is unused input,
// and makes the match doubtful.
#pragma once

#include <string>
#include <string_view>

#include "engine/verification/matching/core/types/gaps.h"

struct LL2Data;
struct SLGInstance;

namespace matching {

struct LeftOver {
  const SLGInstance& instance;
  const LL2Data& record;
  MapView map;
  const Gap& gap;
  std::string_view text;  // of the gap

  const SLGToken& Token() const;
  bool IsWholeToken() const { return gap.from == 0 && gap.to == Token().text.size(); }
  // What has matched in front of the gap and behind it; null without one.
  const SLGMapEntry* Before() const { return gap.HasLeft() ? &map[gap.left()] : nullptr; }
  const SLGMapEntry* Behind() const { return gap.right < map.size() ? &map[gap.right] : nullptr; }
  // The same, if it stands in the same token.
  const SLGMapEntry* Left() const;
  const SLGMapEntry* Right() const;
};

struct Excuse {
  const char* reason;
  bool (*holds)(const LeftOver&);
  bool leaves_doubt = false;  // another address may be meant
  bool is_listed = false;     // the address does not have it, so the caller is told
};

// Null when the text is to be listed.
const Excuse* FindExcuse(const LeftOver& left_over);
// Whether the address says it already, so that nothing is lost and nothing doubtful.
bool IsSaidAlready(const LeftOver& left_over);
// Whether the text is the beginning of the address's postcode that people type where a town has
// several: the SW19 or SW19 5 of "London SW19 5". Never for a street, which may have further ones.
bool BeginsPostcode(const LL2Data& record, std::string_view text);
// Whether the text is the "The" of "The Grand Hotel", where the data have a Grand Hotel.
bool IsArticleOfName(const LeftOver& left_over);
// Whether the text is the "lieu-dit" of "lieu-dit La Chapelle", the "Co." of "Samplesbridge, Co.
// Dublin", the "OT" of "OT Beispielhausen", or the "Nr" of "Sample Green, Nr Samplebury".
bool IsWordBeforePlace(const LeftOver& left_over);
// Whether the text is the "Unit" of "Unit 5", where the data have Apt 5.
bool IsOtherWordOfFlat(const LeftOver& left_over);
// Whether the text is the "Flat" of "Flat 2" for a gazetteer that knows it as 2, of "Flat 1F2" in
// Scotland, or the "Unit" of "Unit #05-12" in Singapore.
bool IsWordOfBareFlat(const LeftOver& left_over);
// Whether the text is the "Neustadt" of "Markt 5, Neustadt" at Neustadt am Fluss.
bool IsPartOfPlace(const SLGInstance& instance, const LL2Data& record, std::string_view text);
// Whether the text names the region, perhaps in fewer words: "Sussex" for East Sussex, and
// "Newfoundland" for Newfoundland and Labrador, but not "Virginia" for West Virginia.
bool NamesRegion(const SLGInstance& instance, std::string_view region, std::string_view text);

// Whether the type of the street comes first, as in Rue Haute.
bool TypeLeadsName(const LeftOver& left_over, const DDFElementCode& street);
// Whether the type of the street, the Road of "Station Road", is among what has matched.
bool TypeWasTyped(const LeftOver& left_over, const DDFElementCode& street);
// Whether the text is the "Ruue" of "5 Ruue Haute", for Rue Haute, or the "Reu" of "5 Grande Reu".
bool IsTypeBesideName(const LeftOver& left_over);
// Whether the text is the "de la" of "Rue de la Gare" at Rue Gare.
bool IsLinkWithinStreet(const LeftOver& left_over);
// For a street whose type was not: the text without the words that stand for it, such as the
// "Rllad" of "Station Rllad".
std::string WithoutStreetType(const LeftOver& left_over, const DDFElementCode& street);

}  // namespace matching
