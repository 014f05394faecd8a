// What the two kinds of Australian data need of the client, and their keys.
#include "engine/verification/client/search/countries/australian_elements.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/support/numbers.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;

constexpr size_t kLongestSetting = 255;

// Builds two lists from the record. An entry of full has the kind and position in front of the
// folded first word, and complete has every word behind the number of its entry in full.
support::SecondaryInfoLists SLCReadSecondaryInfo(const settings::ClientRecord& record) {
  KXAllocating what("SLC: Creating secondary info resource storage");
  constexpr size_t kMostSecondaryMeanings = 999;
  support::SecondaryInfoLists lists;
  for (const settings::SecondaryInfo& info : record.secondaryInfo) {
    if (info.words.empty()) continue;
    lists.full.push_back(std::string{info.kind, info.position} + kernel::Fold(0, 0, info.words[0]));
    // Only the first 999 entries get words in complete. Their numbers run from 0 to 998 and so fit
    // the three characters kept for them. Later entries still stand in full.
    if (lists.full.size() > kMostSecondaryMeanings) continue;
    for (const std::string& word : info.words) {
      // The number is left-aligned and padded to three characters, so the word starts at the
      // fourth: entry 5 gives "5", two blanks and then the word.
      lists.complete.push_back(kernel::Format("%-3zu%s", lists.full.size() - 1, word.c_str()));
    }
  }
  lists.Sort();
  return lists;
}

// The key that replaces the separators goes before the one that adds to them.
void ReadSeparators(SettingsSource source, const char* replace, const char* add,
                    const std::string& excluded, ClientSettings& settings,
                    std::string& separators) {
  std::string text = source.Text(replace);
  const bool replaces = !text.empty();
  // With both keys empty the text is empty and counts as an addition, so the separators in force
  // are kept.
  if (!replaces) text = source.Text(add);
  // When adding, the separators already in force are excluded as well. When replacing they are
  // not, so the new text may name them again. If the filter returns false, the old separators
  // stay.
  if (SLHFilterSeparators(&settings.kept_punctuation, text,
                          replaces ? excluded : excluded + separators)) {
    separators = (replaces ? text : separators + text).substr(0, protocol::kLongestTokenText);
  }
}

// Must run before any ReadSeparators, because it sets the separators that those calls replace or
// extend.
void ReadCommonKeys(KeySources& keys, ClientSettings& settings, bool certified) {
  settings.secondary_info = SLCReadSecondaryInfo(*settings.record);
  settings.FormatSecondaryInfo = settings.search_mode != SearchMode::kEnhanced;
  // Certified data in kAddress keeps the value true and the key is not heard. In kEnhanced the
  // default is false, but the key can switch it on.
  if (!certified || settings.search_mode != SearchMode::kAddress) {
    settings.FormatSecondaryInfo =
        keys.general.Flag("FormatSecondaryInfo", settings.FormatSecondaryInfo);
  }
  settings.RetainBorderingLocality = keys.general.Flag("RetainBorderingLocality", false);
  settings.flat_separators = "/";
  settings.element_separators = ";_";
}

void ReadPostalKeys(KeySources& keys, ClientSettings& settings) {
  const bool certified = settings.Certification;
  ReadCommonKeys(keys, settings, certified);
  settings.DIDMatchesFull = certified && keys.layout.Flag("DIDMatchesFull", false);
  settings.AMASTest = keys.general.Flag("AMASTest", false);
  settings.RetainSecondaryType = keys.general.Flag("RetainSecondaryType", true);
  settings.IdenticalFlatUnitTypes =
      keys.general.Text("IdenticalFlatUnitTypes", ",Flat,Unit,Apartment")
          .substr(0, kLongestSetting);
  // From here on a key counts only with the data map's name in front.
  const SettingsSource of_map = keys.general.PrefixOnly(keys.data_map);
  if (!certified) {
    // The flat separators can change only without certification, and may not take characters from
    // extra_separators, which were copied from the record earlier. The element separators below
    // can change either way and have no such list.
    ReadSeparators(of_map, "ReplaceFlatUnitItems", "AddFlatUnitItems", settings.extra_separators,
                   settings, settings.flat_separators);
  }
  ReadSeparators(of_map, "ReplaceInputElementSeperators", "AddInputElementSeperators", "", settings,
                 settings.element_separators);
}

void ReadGeocodedKeys(KeySources& keys, ClientSettings& settings) {
  // Passes false whatever Certification says, so FormatSecondaryInfo is heard in every mode.
  ReadCommonKeys(keys, settings, false);
}

// The customer's text for a barcode, if it is fit for one.
std::string SLCCheckValueText(const TOKTokenBlock& block, SLCMatch& match) {
  constexpr size_t kShortBarcodeText = 5, kLongestBarcodeText = 10;
  using Flags = ElementFlags::Aus;
  // Without a barcode item no flag is set, which differs from an item whose text is empty.
  if (block.barcode_item.empty()) return {};
  const std::string& text = block.barcode;
  auto is_valid = [](char c) {
    return kernel::IsLetter(c) || kernel::IsDigit(c) || c == '#' || kernel::IsSpace(c);
  };

  // One character outside the permitted ones rejects the whole text, so "AB-1" gives only
  // kBarcodeInvalid and an empty result.
  if (!std::ranges::all_of(text, is_valid)) {
    match.element_flags |= Flags::kBarcodeInvalid;
    return {};
  }
  // An empty text passes both tests, since all_of is true for no characters, and is flagged as
  // empty just like one of blanks.
  if (std::ranges::all_of(text, kernel::IsSpace)) match.element_flags |= Flags::kBarcodeEmpty;
  // The flags add up. Eight characters give kBarcodeLong and the text is still returned, while
  // twelve give kBarcodeLong and kBarcodeTooLong and nothing is returned.
  if (text.size() > kShortBarcodeText) match.element_flags |= Flags::kBarcodeLong;
  if (text.size() <= kLongestBarcodeText) return text;
  match.element_flags |= Flags::kBarcodeTooLong;
  return {};
}

bool NamesDeliveryPoint(const SLCMatch& match) {
  constexpr uint32_t kWithIdentifier =
      ElementFlags::Aus::kGroupMatch | ElementFlags::Aus::kLocalityMatch;
  // Either of the two bits is enough.
  return (match.element_flags & kWithIdentifier) != 0;
}

bool IsStreetOrPlace(const SLCMatch& match) {
  return (match.match_flags & (MatchFlags::kStreetPartial | MatchFlags::kPlacePartial)) != 0;
}

}  // namespace

// Read calls read_keys through this table. Constant initialisation makes it ready before any
// dynamic initialiser runs, whichever file that is in.
constinit const CountrySteps kAustralia = {.kind = DataSetKind::kAus,
                                           .read_keys = ReadPostalKeys,
                                           .before_postcode = SLCPrepareAustralianTokens,
                                           .read_barcode = SLCCheckValueText,
                                           .has_extra_data = NamesDeliveryPoint,
                                           .edit_record = FinishAustralianMatch};
// Shares the token preparation and the final edit with kAustralia, but names no barcode step and
// tests for a partial street or place before extra data.
constinit const CountrySteps kGeocodedAustralia = {.kind = DataSetKind::kAug,
                                                   .read_keys = ReadGeocodedKeys,
                                                   .before_postcode = SLCPrepareAustralianTokens,
                                                   .lacks_boxes = true,
                                                   .has_extra_data = IsStreetOrPlace,
                                                   .edit_record = FinishAustralianMatch};

}  // namespace search_client
