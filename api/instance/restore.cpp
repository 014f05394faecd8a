// Brings a search back from its moniker, with the data, release and engine that it was made with.
#include "api/instance/api_instance.h"
#include "engine/framework/moniker/moniker.h"

namespace {

// The moniker without the release that it was made in. Its positions may stand for other addresses
// in a later one, which is the risk of whoever sets IgnoreSPMExpiry.
std::string OfAnyRelease(std::string_view text) {
  UFMoniker moniker;
  std::string undated;
  if (MonikerDecodeFull(text, &moniker) != 0) return std::string(text);
  moniker.header.day = moniker.header.month = 0;
  moniker.header.year = 0;
  const KXStatus status = MonikerEncode(moniker, UFMoniker::kLongestText + 1, &undated);
  return status == 0 ? undated : std::string(text);
}

}  // namespace

KXStatus CApiInstance::RestoreState(std::string_view given, std::string_view refinement) {
  const std::string moniker = ignore_moniker_expiry_ ? OfAnyRelease(given) : std::string(given);
  RETURN_IF_ERROR(ReleaseConnection());
  UFMonikerHeader header;
  if (MonikerDecode(moniker, &header) != 0 || header.country.empty() ||
      (header.engine != framework::kNoEngine && !api::IsEngine(header.engine))) {
    return KXReportError(KX_ERR_BAD_MONIKER, "UPI: Unable to decode SPM");
  }
  RETURN_IF_ERROR(ConnectForMoniker(header));

  list_moniker_ = given;
  RETURN_IF_ERROR(Start(false, [&] {
    return connection_->RestoreState(moniker, refinement,
                                     options_.SearchParameters(informational_prompts_));
  }));
  if (!header.IsOfEntry() || (header.flags & UFMonikerHeader::kBottom) != 0) return 0;

  const XResult* first = nullptr;
  RETURN_IF_ERROR(GetResult(0, &first));
  if ((first->flags & KX_RESULT_CAN_STEP) == 0) return 0;
  return Start(false, [&] { return connection_->StepIn(0); });
}

// A moniker has only the first letters of its data's ID. Where several IDs begin with these, the
// active one goes first, then the one that has no more letters.
std::string CApiInstance::DataOfMoniker(std::string_view code) const {
  const auto fits = [&](std::string_view id) { return kernel::StartsWithNoCase(id, code); };
  if (!IsSpotting() && fits(active_data_)) return active_data_;
  const auto longer = std::ranges::find_if(data_sets_, fits, &CSimpleDataSet::id);
  const bool takes_longer = FindData(code) == nullptr && longer != data_sets_.end();
  return kernel::Upper(takes_longer ? longer->id : code);
}

KXStatus CApiInstance::ConnectForMoniker(const UFMonikerHeader& header) {
  const std::string data = DataOfMoniker(header.country);
  if (const KXStatus status = data == active_data_ ? 0 : SetActiveData(data)) {
    return KXReportError(status, "UPI: Unable to set data from SPM");
  }
  options_.stateless = true;
  options_.flattened = (header.flags & UFMonikerHeader::kFlattened) != 0;
  if (header.engine != framework::kNoEngine) RETURN_IF_ERROR(SetEngine(header.engine));

  std::optional<KXDate> release;
  if (header.year != 0) release = KXDate{header.day, header.month, header.year};
  const KXStatus status = Connect(engine_, release);
  // An entry names the single-line engine whichever found it, and any can restore it.
  if (status != KX_ERR_ENGINE_UNAVAILABLE || !header.IsOfEntry()) return status;
  RETURN_IF_ERROR(SetEngine(DefaultEngine()));
  return Connect(engine_, release);
}
