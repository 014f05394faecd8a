/*
 * Serves the two requests of country spotting. Opening builds an instance from the euro settings,
 * the input layout and the country data; each spot then cuts the text into that instance's block,
 * has the country search leave its finding there, and turns the finding into a row of the country
 * table. Both refuse to run until the kernel has been started.
 */
#include "engine/tokeniser/country_spotting.h"

#include "engine/tokeniser/country_names.h"
#include "engine/tokeniser/cutting.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

struct CSPInstance {
  tokeniser::EuroSettings euro;
  tokeniser::InputLayout layout;
  std::shared_ptr<const tokeniser::CountryData> countries;
  TOKTokenBlock block;
};

// The header only declares CSPInstance, so the delete stands here, where the type is complete.
void CSPClose::operator()(CSPInstance* instance) const {
  std::default_delete<CSPInstance>()(instance);
}

namespace tokeniser {
namespace {

constexpr uint32_t kLinesThatMatter = ObjectBits(datafiles::kCountry, datafiles::kPostcode,
                                                 datafiles::kName, datafiles::kOrganisation);

KXStatus TOKSpotCountry(CSPInstance& instance, const CSPSpot& request) {
  CutIntoTokens(request.text, instance.layout, LoneLetters::kStay, instance.block);
  // Bits for other objects are dropped, so a token whose line allows none of these four ends with
  // an empty mask.
  for (TOKToken& token : instance.block.tokens) token.user.mask &= kLinesThatMatter;

  // With cut and data_set left at their defaults, the words found stay among the tokens and the
  // search is not bound to one country.
  return SpotCountry({.countries = *instance.countries,
                      .euro = instance.euro,
                      .postcodes = {},
                      .trace = {},
                      .home = HomeOf(*instance.countries, request.current),
                      .installed = request.installed,
                      .cities = request.spot_cities},
                     instance.block);
}

TOKCountryRow InstalledVariant(const TOKTokenBlock& block, const CSPSpot& request) {
  if (block.country == DataSetKind::kUnknown) return {};
  const bool is_at_hand =
      block.country == request.current ||
      std::ranges::count(request.installed, block.country, &TOKCountryRow::kind) > 0;
  if (!is_at_hand) {
    // With FRX installed and kGbr current, kFra is not at hand, so the answer becomes the FRX row.
    if (const auto variant = TOKAliasRow(block.country, request.installed)) return *variant;
  }
  TOKCountryRow row = TOKCountryRowOfGroup(block.country, 0);
  // The group's first row may carry another code: for kGbr it is GBA, for kOther NUL.
  row.code = block.country_code;
  return row;
}

KXStatus RequireKernel() {
  if (KXStartCount() > 0) return 0;
  return KXReportError(kSpottingKernelNotStarted, "CSP: Cannot perform API request");
}

}  // namespace
}  // namespace tokeniser

KXStatus CSPHandleRequest(CSPOpen& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    tokeniser::RegisterModule();
    RETURN_IF_ERROR(tokeniser::RequireKernel());
    KXRegisterLibrary("KXCSPLD", "1.00", ":4 :1.57-");

    KXAllocating what("Unable to allocate country spotting instance");
    CSPInstancePtr instance(std::make_unique<CSPInstance>().release());
    instance->euro = TOKReadEuroSettings(*request.settings, request.settings_section);
    RETURN_IF_ERROR(
        TOKReadInputLayout(*request.input_layout, request.input_layout_section, instance->layout));
    if (const KXStatus status = tokeniser::AcquireCountryData(instance->countries)) {
      return status == kOutOfMemory ? status : tokeniser::kNoCountryFile;
    }
    // Handed over last, so that a failure above leaves the request without an instance.
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus CSPHandleRequest(CSPSpot& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    RETURN_IF_ERROR(tokeniser::RequireKernel());
    if (tokeniser::TOKSpotCountry(*request.instance, request) != 0) {
      return KXReportError(tokeniser::kNoCountryFile, "TOK: Unable to country spot");
    }
    request.country = tokeniser::InstalledVariant(request.instance->block, request);
    return 0;
  });
}
