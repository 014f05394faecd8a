// The last corrections of an Australian match: its secondary information, its bordering locality,
// and the doubt that an unused number casts on it.
#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/walks.h"
#include "engine/verification/client/search/countries/australian_elements.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/premises/secondary_items.h"
#include "engine/verification/client/search/results/unused_input.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "kernel/text/text.h"

namespace search_client {
namespace australia {
namespace {

// An ordinary address, and a building that is only there for its units.
constexpr std::string_view kReferenceRange = "R", kPrimaryPoint = "P";
constexpr uint16_t kPointKindVariant = 1;

void FinishPostalMatch(const SLCInstance& instance, SLCMatch& match) {
  using Flags = ElementFlags::Aus;
  const ClientSettings& settings = instance.settings;
  std::string kind;
  // An address without a code has no kind, which is no error.
  (void)datafiles::CodeText(match.data, datafiles::CodeScheme::kIdentifier, kPointKindVariant, 0,
                            &kind);
  if (kind != kReferenceRange && kind != kPrimaryPoint) return;

  match.element_flags |= kind == kPrimaryPoint ? Flags::kPrimaryPoint : Flags::kReferenceRange;
  if (SLCStoreSecondaryInfo(settings, instance.Block(), match)) return;
  const bool lacks_unit = kind == kPrimaryPoint && settings.Certification;
  SLCFlagWithCap(instance.request.masks.element, match.element_flags, Flags::kNoSecondary,
                 lacks_unit ? kDoubtfulConfidence : kFullConfidence, match.confidence);
}

void FinishGeocodedMatch(const SLCInstance& instance, SLCMatch& match) {
  using Flags = ElementFlags::Aug;
  if (SLCStoreSecondaryInfo(instance.settings, instance.Block(), match)) return;
  if ((match.element_flags & Flags::kNumberAlone) != 0) match.element_flags |= Flags::kNoSecondary;
  match.element_flags &= ~Flags::kSecondaryWanted;
}

// Of all the neighbours that the element lists.
std::string MatchedName(const LL2Data& data, const DDFElementCode& element) {
  std::string name;
  const LL2Tag* tag = LL2FindTag(data, element);
  if (tag != nullptr && tag->wMatchNum != datafiles::kUnmatched)
    SLHGetElementText(data, element, name);
  return name;
}

bool NamesNeighbour(const LL2Data& data, bool is_postal) {
  return !MatchedName(data, is_postal ? kBorderingLocality : kOtherLocality).empty();
}

// The neighbour that is typed as it is written, where the engine may have taken it for a misspelt
// name of the address's own locality: Exampleton for Sampleton.
std::string_view TypedNeighbour(const TOKTokenBlock& block, const LL2Data& data) {
  const auto is_typed = [&](std::string_view name) {
    return !name.empty() && std::ranges::any_of(block.tokens, [&](const TOKToken& token) {
      return kernel::EqualFold(token.text, name);
    });
  };
  const LL2Tag* neighbours = LL2FindTag(data, kBorderingLocality);
  if (neighbours == nullptr || is_typed(datafiles::ElementName(data, kLocality))) return {};
  std::string_view typed;
  datafiles::AnyName(neighbours->sTagData, [&](std::string_view name) {
    if (is_typed(name)) typed = name;
    return !typed.empty();
  });
  return typed;
}

// A neighbour is no locality of this postcode, so it is kept only with its own.
void RetainPostalBordering(const TOKTokenBlock& block, SLCMatch& match) {
  const std::string locality = MatchedName(match.data, kBorderingLocality);
  const std::string postcode = MatchedName(match.data, kBorderingPostcode);
  if (locality.empty() || postcode.empty())
    return ListTypedName(block, TypedNeighbour(block, match.data), match);
  SLHAddElementText(match.data, false, kLocality, locality);
  SLHAddElementText(match.data, false, kPostcode, postcode);
}

// Geocoded data do not know the postcode of a bordering locality.
void RetainGeocodedBordering(SLCMatch& match) {
  const std::string locality = MatchedName(match.data, kOtherLocality);
  if (locality.empty()) return;
  SLHAddElementText(match.data, false, kLocality, locality);
  if (datafiles::ElementName(match.data, kPostcode).empty()) return;

  SLHAddElementText(match.data, false, kPostcode, "");
  match.result_flags |= ResultFlags::kPostcodeRemoved;
  match.postcode.clear();
  match.code = MatchCode::kFull;
}

bool HasPremiseNumber(std::string_view text, std::string_view separators) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (!kernel::StartsWord(text, at)) continue;
    for (auto parse :
         {SLHParseLeadingNumber, SLHParseNumberSuffix, SLHParseLetterNumber, SLHParseOrdinal}) {
      const auto number = parse(text.substr(at));
      if (number && (kernel::IsBlankOrEnd(text, at + number->end) ||
                     kernel::IsAmong(text[at + number->end], separators))) {
        return true;
      }
    }
  }
  return false;
}

}  // namespace
}  // namespace australia

void FinishAustralianMatch(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (instance.search.list_mode) return;
  const bool is_postal = australia::ElementsOf(settings.kind).is_postal;
  if (!is_postal) australia::FinishGeocodedMatch(instance, match);
  if (match.code == MatchCode::kFullWithPostcode) {
    if (is_postal) australia::FinishPostalMatch(instance, match);
    if (settings.RetainBorderingLocality) {
      is_postal ? australia::RetainPostalBordering(instance.Block(), match)
                : australia::RetainGeocodedBordering(match);
    } else if (australia::NamesNeighbour(match.data, is_postal)) {
      // An address next door is found, but in another locality than was typed.
      SLCFlagWithCap(
          instance.request.masks.element, match.element_flags,
          is_postal ? ElementFlags::Aus::kBordering : ElementFlags::Aug::kBorderingSupplied,
          kDoubtfulConfidence, match.confidence);
    }
  }

  for (const protocol::UnusedItem& item : match.unused) {
    if (IsConsumed(item) || !australia::HasPremiseNumber(item.text, settings.separators)) continue;
    SLCFlagWithCap(instance.request.masks.whole_address, match.match_flags,
                   MatchFlags::kLeadingNumber, kDoubtfulConfidence, match.confidence);
  }
}

}  // namespace search_client
