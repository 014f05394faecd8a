/*
 * Turns the text of an address into the ID of the data set to search it in. Open must come first:
 * it loads the admitted codes into bases_ and creates the spotter. Choose offers the spotter the
 * countries of the admitted sets, and FindData maps the country spotted to one of those sets. When
 * that gives nothing, the default country may stand in, depending on revert_.
 */
#include "api/instance/country_spotting.h"

#include <utility>

#include "engine/tokeniser/messages.h"

namespace api {
namespace {

// A code whose addresses the data of another code have too.
constexpr std::pair<std::string_view, std::string_view> kCountryAliases[] = {{"SGP", "SGF"}};

bool HasDataSets(const TOKCountryRow& country) {
  return !IsOneOf(country.kind, DataSetKind::kUnknown, DataSetKind::kOther);
}

// The alias works one way: the code SGP also matches a set based on SGF, but SGF does not match
// one based on SGP.
bool HoldsCountry(const CSimpleDataSet& set, std::string_view code) {
  const auto is = [&](std::string_view other) { return kernel::EqualNoCase(set.base_id, other); };
  return is(code) || std::ranges::any_of(kCountryAliases, [&](const auto& alias) {
           return kernel::EqualNoCase(alias.first, code) && is(alias.second);
         });
}

std::vector<std::string> ReadCountryBases(CConfig& own) {
  constexpr size_t kLongestBase = 9;
  const std::string text = own.Text("CountryBase", "NUL");
  std::vector<std::string> bases;
  for (const char* rest = text.c_str(); rest != nullptr;) {
    char base[kLongestBase + 1];
    rest = KXStrToken(base, rest, sizeof base, ' ');
    if (*base != '\0') bases.push_back(kernel::Upper(base));
  }
  // IsBase does a binary search, so it relies on this order and on the upper case above.
  std::ranges::sort(bases);
  return bases;
}

}  // namespace

KXStatus RefuseWithoutCountryFile() {
  return KXReportError(KX_ERR_NO_COUNTRY_FILE, "Country file could not be used");
}

KXStatus CountrySpotting::Open(CConfig& settings, CConfig& own) {
  bases_ = ReadCountryBases(own);
  revert_ = settings.Switch("CountryRevert", false);
  delimiter_ = own.Text("SearchTermDelimiter", "|").c_str()[0];

  KXIni settings_view = settings.ini, layout_view = own.ini;
  CSPOpen open{&settings_view, &layout_view, settings.section.c_str(), own.section.c_str()};
  const KXStatus status = CSPHandleRequest(open);
  spotter_ = std::move(open.instance);
  if (status == 0) return 0;
  KXReportError(status, "Unable to country spot");
  return status == tokeniser::kNoCountryFile ? 0 : status;
}

bool CountrySpotting::IsBase(std::string_view code) const {
  return std::ranges::binary_search(bases_, kernel::Upper(code));
}

// Goes by the sorted order, not the one written in the setting: "GBR AUS" gives AUS. Codes unknown
// to the lookup are passed over.
TOKCountryRow CountrySpotting::DefaultCountry() const {
  for (const std::string& base : bases_) {
    const TOKCountryRow row = TOKLookupCountry(base);
    if (row.kind != DataSetKind::kUnknown) return row;
  }
  return TOKLookupCountry("NUL");
}

KXStatus CountrySpotting::Choose(std::string_view text, std::span<const CSimpleDataSet> sets,
                                 std::string* id) const {
  id->clear();
  // Of a country's variants only an admitted one may be spotted: NZL must not hide NZG.
  std::vector<TOKCountryRow> admitted;
  for (const CSimpleDataSet& set : sets) {
    // Either ID admits a set: USA lets in USN, whose base it is.
    if (IsBase(set.id) || IsBase(set.base_id)) admitted.push_back(TOKLookupCountry(set.base_id));
  }
  std::string lines(text);
  std::ranges::replace_if(
      lines, [&](char c) { return c == delimiter_ || c == '\r' || c == '\n'; }, ',');
  const TOKCountryRow fallback = DefaultCountry();
  CSPSpot spot{spotter_.get(), lines, fallback.kind, /*spot_cities=*/true, admitted};
  const KXStatus status = CSPHandleRequest(spot);
  if (status != 0 && status != tokeniser::kNoCountryFile) return status;

  if (TOKCountryGroupSize(spot.country.kind) > 0) RETURN_IF_ERROR(FindData(spot.country, sets, id));
  // With revert_ on, a spotted country that has no admitted data keeps the ID empty, while a text
  // without a country still gets the default.
  const bool falls_back = id->empty() && (!HasDataSets(spot.country) || !revert_);
  if (falls_back && HasDataSets(fallback)) *id = fallback.code;
  return 0;
}

// Data that CountryBase names themselves go before those whose country it names.
KXStatus CountrySpotting::FindData(const TOKCountryRow& country,
                                   std::span<const CSimpleDataSet> sets, std::string* id) const {
  bool named = false;
  for (const CSimpleDataSet& set : sets) {
    if (!HoldsCountry(set, country.code)) continue;
    // A set named itself replaces one found by its base, whichever comes first. For "GBR" and the
    // sets GBN, GBR, the ID is first GBN, then GBR. A second set named itself is refused.
    if (IsBase(set.id)) {
      if (std::exchange(named, true)) {
        return KXReportError(KX_ERR_SPOTTING,
                             "Incompatible countries in CountryBase: " + set.id + " and " + *id);
      }
      *id = set.id;
    } else if (id->empty() && IsBase(set.base_id)) {
      *id = set.id;
    }
  }
  return 0;
}

}  // namespace api
