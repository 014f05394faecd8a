// The French post judges what stands on the envelope, so a match is doubted for what it lacks
// there.
#include "engine/datafiles/records/element_data.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/support/element_texts.h"

namespace search_client {
namespace {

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
void CheckReliability(const SLCInstance& instance, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  if (KeepsInputLines(settings) || !settings.Certification) return;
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

void DowngradeWhatDidNotFit(const SLCInstance& instance, SLCMatch& match) {
  if (KeepsInputLines(instance.settings) || (match.match_flags & kDidNotFit) == 0) return;
  match.match_flags &= ~kDidNotFit;
  MakeUnreliable(match);
  if (match.confidence == kFullConfidence) match.confidence = kDoubtfulConfidence;
}

void ReadFrenchKeys(KeySources& keys, ClientSettings& settings) {
  settings.DowngradeBlankLine1 = keys.layout.Flag("DowngradeBlankLine1", true);
}

constexpr DDFElementCode kCommuneOfPostcode = {datafiles::kPostcode, 0, 1};
constexpr DDFElementCode kCommune = {datafiles::kPlace, 1, 6};

}  // namespace

constinit const CountrySteps kFrance = {.kind = DataSetKind::kFrx,
                                        .code_of_town = kCommune,
                                        .read_keys = ReadFrenchKeys,
                                        .last = RunTokeniser<TOKRulesFRX>,
                                        .judge = CheckReliability};
constinit const CountrySteps kCertifiedFrance = {.kind = DataSetKind::kFrc,
                                                 .code_of_town = kCommune,
                                                 .read_keys = ReadFrenchKeys,
                                                 .judge = DowngradeWhatDidNotFit};
constinit const CountrySteps kFrenchTowns = {.kind = DataSetKind::kFra,
                                             .code_of_town = kCommuneOfPostcode};
constinit const CountrySteps kFrenchPostcodes = {.kind = DataSetKind::kFrp,
                                                 .code_of_town = kCommuneOfPostcode};

}  // namespace search_client
