#include "engine/client/search/results/final_address.h"

#include "engine/client/search/premises/countries.h"
#include "engine/client/search/premises/premise_retention.h"
#include "engine/client/search/results/comparison.h"
#include "engine/client/search/results/extra_data.h"
#include "engine/client/search/results/formatting.h"
#include "engine/client/search/results/unused_input.h"
#include "engine/format/layouts/layout.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;

constexpr uint32_t kDidNotFit = MatchFlags::kTruncated | MatchFlags::kOverflowed;
constexpr uint32_t kEitherReliable =
    ElementFlags::Frx::kReliable | ElementFlags::Frx::kReliableChanged;

bool HasText(const LL2Data& data, const DDFElementCode& element) {
  return !datafiles::ElementName(data, element).empty();
}

void MakeUnreliable(SLCMatch& match) {
  if ((match.element_flags & kEitherReliable) == 0) return;
  match.element_flags = (match.element_flags & ~kEitherReliable) | ElementFlags::Frx::kUnreliable;
}

// The French post calls an address reliable only when all of it stands on the envelope.
void CheckFrenchCertification(const ClientSettings& settings, SLCMatch& match) {
  constexpr DDFElementCode kPostcode = {datafiles::kPostcode, 0, 0},
                           kStreet = {datafiles::kStreet, 0, 0};
  constexpr DDFElementCode kTown = {datafiles::kPlace, 1, 0}, kHamlet = {datafiles::kPlace, 3, 1};
  const bool has_town = HasText(match.data, kPostcode) || HasText(match.data, kTown);
  const bool has_way =
      match.needs_no_street || HasText(match.data, kHamlet) || HasText(match.data, kStreet);
  const std::optional<KXFAddr>& address = match.address.lines;
  const bool lacks_first_line = settings.DowngradeBlankLine1 && address &&
                                (address->lines.empty() || address->lines[0].text.empty());
  if (!has_town || !has_way || lacks_first_line || (match.match_flags & kDidNotFit) != 0) {
    MakeUnreliable(match);
  }
}

void DowngradeWhatDidNotFit(SLCMatch& match) {
  if ((match.match_flags & kDidNotFit) == 0) return;
  match.match_flags &= ~kDidNotFit;
  MakeUnreliable(match);
  if (match.confidence == kFullConfidence) match.confidence = kDoubtfulConfidence;
}

// The Irish flags tell of the lines, so they go for what the layout does not show.
void SLCFixPremiseFlags(const FMTLayoutSpec& layout, SLCMatch& match) {
  using Flags = ElementFlags::Irl;
  struct PlaceFlag {
    uint16_t level, tag;
    uint32_t flag;
  };
  constexpr PlaceFlag kTowns[] = {{1, 0, Flags::kTownMatched},
                                  {1, 1, Flags::kDistrictFound},
                                  {1, 2, Flags::kIrishTownMatched},
                                  {1, 3, Flags::kIrishDistrictFound}};
  constexpr PlaceFlag kSmallPlaces[] = {{3, 0, Flags::kTownland},
                                        {3, 1, Flags::kIrishTownland},
                                        {2, 0, Flags::kLocality},
                                        {2, 1, Flags::kIrishLocality}};
  auto is_shown = [&](const PlaceFlag& place) {
    const DDFElementCode element = {datafiles::kPlace, place.level, place.tag};
    return FMTLayoutShowsElement(layout, element, false) && HasText(match.data, element);
  };

  uint32_t& flags = match.element_flags;
  if ((match.match_flags & MatchFlags::kUnusedPlaced) == 0) flags &= ~Flags::kStreetTyped;
  if ((flags & Flags::kTownMatched) != 0) flags &= ~Flags::kDistrictFound;
  if ((flags & Flags::kIrishTownMatched) != 0) flags &= ~Flags::kIrishDistrictFound;
  for (const PlaceFlag& town : kTowns) {
    if (is_shown(town)) flags &= ~town.flag;
  }
  const bool has_district = (flags & (Flags::kSecondDistrictEqual | Flags::kDistrictDiffers)) != 0;
  if (has_district || std::ranges::none_of(kTowns, is_shown)) flags &= ~Flags::kTown;
  for (const PlaceFlag& place : kSmallPlaces) {
    if (!is_shown(place)) flags &= ~place.flag;
  }
}

void EditRecord(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (settings.CapitaliseUnused) {
    for (protocol::UnusedItem& item : match.unused) item.text = kernel::Upper(item.text);
  }
  if (settings.Is(DataSetKind::kSgp, DataSetKind::kSgf))
    SLCRetainPremiseForSingapore(instance, match);
  // A New Zealand unit as it was typed takes the place of the unit of the data.
  if (settings.Is(DataSetKind::kNzl) && HasText(match.data, {datafiles::kPremise, 2, 2})) {
    LL2RemoveElement(match.data, {datafiles::kPremise, 2, 1});
  }
  if (!settings.IsFrench()) SLCJoinUnusedComponents(instance.Block(), match);
  if (settings.IsAustralian() && !instance.search.list_mode) FinishAustralianMatch(instance, match);
}

KXStatus MakeAddressOfData(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  ListWordsAmidPostcode(instance.Block(), match);
  std::vector<protocol::UnusedItem> typed = match.joined;
  typed.insert(typed.end(), match.unused.begin(), match.unused.end());
  EditRecord(instance, match);
  if (!instance.search.list_mode) {
    RETURN_IF_ERROR(FormatMatch(instance, match));
    if (!settings.verification || !instance.request.no_unused_input) {
      SLCRetainUnusedInput(settings, *instance.layout, instance.Block(), match);
    }
  }
  SLCAddUnusedPremiseSuffixes(instance.request.masks, match);
  AddSetAsideTokens(instance.Block(), instance.request.tokens, match);
  ListWhatIsNotShown(instance.Block(), typed, match);

  if (settings.Is(DataSetKind::kFrx) && settings.Certification)
    CheckFrenchCertification(settings, match);
  if (settings.Is(DataSetKind::kFrc)) DowngradeWhatDidNotFit(match);
  SLCDropUsedComponents(instance.request.masks, match);
  return 0;
}

}  // namespace

KXStatus SLCFinishMatch(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (settings.search_mode != SearchMode::kNone) {
    if (!instance.search.list_mode) SLCBuildAddenzaReferences(instance, match);
    SLCSetMatchPostcodeText(settings.kind, match);
  }
  if (!KeepsInputLines(settings)) RETURN_IF_ERROR(MakeAddressOfData(instance, match));
  if (settings.Is(DataSetKind::kIrl)) SLCFixPremiseFlags(*instance.layout, match);
  return 0;
}

}  // namespace search_client
