// Formatting an address: what comes before and after its lines are filled. Extra data is looked up,
// and some countries want the address changed a little.
#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/format/country_rules.h"
#include "engine/format/extra_data_lookup.h"
#include "engine/format/instance.h"
#include "engine/format/values/extra_value.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace format {
namespace {

bool WantsExtraData(const FMTFormatAddress& request) {
  return !request.references.empty() || !request.keys.empty();
}

KXStatus LookUp(const FMTFormatAddress& request, ExtraData* results) {
  if (request.layout->sets.empty() || !WantsExtraData(request)) return 0;
  // References win over keys: the request's own keys are used only when it has no references. The
  // keys made here point into request.references, so they are good for this call alone.
  std::vector<AddenzaLookupKey> keys;
  for (const LL2DataRef& reference : request.references) {
    keys.push_back({.data = request.data, .reference = &reference});
  }
  return LookUpExtraData(*request.instance, *request.layout, keys.empty() ? request.keys : keys,
                         results);
}

// Whether the last value for a layout's item, "GBRGRD.Easting", is there to be shown.
bool IsPresent(ExtraData results, std::string_view item) {
  const size_t point = item.find('.');
  const AddenzaSetResult* result = FindSetResult(results, item.substr(0, point));
  if (result == nullptr) return false;
  // GBRDEM.Units.IsImputed is cut into the set GBRDEM and the field Units; what follows the second
  // point does not matter here.
  item.remove_prefix(point + 1);
  bool present = false;
  for (const AddenzaResultLine& line : result->lines) {
    if (const AddenzaFieldValue* value = FindField(line, item.substr(0, item.find('.')))) {
      // Each line that has the field overwrites the answer, so the values 0123 and then nothing
      // end as not present. Suppression items do not count even when they have a value.
      present = (value->field->flags & AddenzaFieldDef::kSuppression) == 0 && !value->text.empty();
    }
  }
  return present;
}

void DescribeExtraData(const FMTLayoutSpec& layout, ExtraData results, KXFAddr& address) {
  address.addenza_flags = 0;
  for (const AddenzaSetResult& result : results) {
    address.addenza_flags |= StatusFlags(result);
    // Only the first line of each set counts here, whereas FMTListAddenzaItems merges the flags of
    // all lines.
    if (!result.lines.empty()) address.addenza_flags |= result.lines.front().flags;
  }
  address.addenza_items.resize(layout.item_names.size());
  for (size_t i = 0; i < layout.item_names.size(); ++i) {
    address.addenza_items[i].name = layout.item_names[i];
    address.addenza_items[i].present = IsPresent(results, layout.item_names[i]);
  }
}

// Whether the address is known to be that of an agency that receives mail for others.
bool IsMailAgency(ExtraData results) {
  const AddenzaSetResult* result = FindSetResult(results, "USADPV");
  return result != nullptr && std::ranges::any_of(result->lines, [](const AddenzaResultLine& line) {
           const AddenzaFieldValue* value = FindField(line, "CMRAConfInd");
           return value != nullptr && value->text.starts_with('Y');
         });
}

// Changes the caller's data in place. It has to run after the lookup, whose answer it needs, and
// before the lines are built from that data.
void ApplyCountryRules(const FMTFormatAddress& request, ExtraData results) {
  const std::string& country = request.instance->data_map->base->core_country;
  const FMTLayoutSpec& layout = *request.layout;
  // A layout without such boxes shows the text where it is.
  if (kernel::EqualNoCase(country, "USA") && IsMailAgency(results) &&
      FMTLayoutShowsElement(layout, kPrivateMailbox, false, nullptr)) {
    PlacePrivateMailbox(*request.data);
  }
  if (kernel::EqualNoCase(country, "CAN") && layout.retention &&
      layout.sub_premise_format == settings::SubPremiseFormat::kPrepend) {
    KeepUnitNumbers(*request.data);
  }
}

KXStatus Format(const FMTFormatAddress& request) {
  FMTInstance& instance = *request.instance;
  KXFAddr& address = *request.address;
  ExtraData results;
  RETURN_IF_ERROR(LookUp(request, &results));
  const FMTLayoutSpec& layout = *request.layout;
  // Read after LookUp, which can drop sets and set lost_set. Empty results alone prove nothing, as
  // they are normal when neither references nor keys were given, hence the check of WantsExtraData
  // below. A lost set stays lost, so later addresses of the layout are marked as well.
  const bool unanswered = results.empty() && !layout.sets.empty() && layout.addenza != nullptr;
  address.addenza_failed = WantsExtraData(request) && (layout.lost_set || unanswered);
  DescribeExtraData(layout, results, address);
  ApplyCountryRules(request, results);
  {
    KXAllocating what("Unable to create address");
    instance.builder.Build({.instance = &instance,
                            .layout = request.layout,
                            .data = request.data,
                            .extra_data = results},
                           address);
  }
  // Comes after Build because another lookup ends the results that Build is given.
  if (!request.references.empty()) {
    bool rural = false;
    RETURN_IF_ERROR(LookUpRuralDelivery(instance, *request.layout, *request.data,
                                        request.references.front(), &rural));
    if (rural) address.addenza_flags |= KXFAddr::kRuralDelivery;
  }
  // A warning is reported, but the address stands and the result is 0.
  if (address.warning != 0) KXReportError(address.warning);
  return 0;
}

}  // namespace
}  // namespace format

KXStatus FMTDispatch(const FMTFormatAddress& request) {
  const KXStatus status = kernel::AtDoor([&] { return format::Format(request); });
  // Covers late failures too: when the connection is lost in the rural lookup the lines are
  // already built, and the caller must not get them along with an error.
  if (status != 0) *request.address = {};
  return status;
}
