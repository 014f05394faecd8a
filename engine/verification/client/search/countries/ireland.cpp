// Irish addresses end with a county, "Co. Cork", or with a district, "Dublin 6W", which is often
// typed behind the town without a comma.
#include "engine/datafiles/records/element_data.h"
#include "engine/format/layouts/layout.h"
#include "engine/verification/client/search/countries/countries.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using kernel::CharAt;

std::optional<size_t> CountyStart(std::string_view text) {
  constexpr std::string_view kCounty = "CO";
  for (size_t at = 0; (at = kernel::FindWords(text, kCounty, at)) != text.npos; ++at) {
    const size_t end = at + kCounty.size();
    const size_t name = kernel::IsSpace(CharAt(text, end + 1)) ? end + 2 : end + 1;
    if (kernel::IsAnyLetter(CharAt(text, name))) return at;
  }
  return std::nullopt;
}

std::optional<size_t> DublinDistrictStart(std::string_view text) {
  constexpr std::string_view kDublin = "DUBLIN ";
  constexpr size_t kLongestDistrict = 2;
  const size_t start = kernel::WordStart(text, text.size());
  const std::string_view district = text.substr(start);
  const bool is_district = kernel::EqualNoCase(district, "6W") ||
                           (!district.empty() && district.size() <= kLongestDistrict &&
                            std::ranges::all_of(district, kernel::IsDigit));
  if (!is_district || start < kDublin.size()) return std::nullopt;
  const size_t dublin = start - kDublin.size();
  return kernel::StartsWithNoCase(text.substr(dublin), kDublin) ? std::optional(dublin)
                                                                : std::nullopt;
}

void SLCPrepareIrlTokens(SLCInstance& instance) {
  TOKTokenBlock& block = instance.Block();
  for (size_t index = block.tokens.size(); index-- > 0;) {
    const TOKToken& token = block.tokens[index];
    const bool may_be_county = token.user.items.empty() || token.user.Holds({datafiles::kPlace, 0});
    if (token.consumed || !may_be_county) continue;

    std::optional<size_t> start = CountyStart(token.text);
    if (!start) start = DublinDistrictStart(token.text);
    if (start > 0u) TOKSplitToken(block, {index, *start});
    return;
  }
}

// The Irish flags tell of the lines, so they go for what the layout does not show.
void SLCFixPremiseFlags(const SLCInstance& instance, SLCMatch& match) {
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
    return FMTLayoutShowsElement(*instance.layout, element, false) &&
           !datafiles::ElementName(match.data, element).empty();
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

}  // namespace

constinit const CountrySteps kIreland = {
    .kind = DataSetKind::kIrl, .before_boxes = SLCPrepareIrlTokens, .judge = SLCFixPremiseFlags};

}  // namespace search_client
