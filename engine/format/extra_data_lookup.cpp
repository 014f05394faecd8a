/*
 * Opens extra data sets and asks them for values through the layout's AddenzaSets. The lookups
 * first call PrepareSets and stop quietly when that leaves no such object; then TryOpen opens and
 * Ask looks up, and both turn a failure other than a lost connection into a report and the result
 * 0. Results are views that last until the next lookup, so a caller has to finish with one answer
 * before it asks again on the same layout.
 */
#include "engine/format/extra_data_lookup.h"

#include <string_view>

#include "engine/format/instance.h"
#include "engine/format/layouts/layout_sets.h"
#include "engine/format/values/extra_value.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using transport::IsConnectionLost;

// A set that cannot be opened is reported and *opened false; the result is a lost connection or 0.
KXStatus TryOpen(FMTLayoutSpec& layout, const std::string& code, bool* opened) {
  const KXStatus status = OpenSet(layout, code);
  *opened = status == 0;
  if (*opened || IsConnectionLost(status)) return status;
  KXReportError(kAddenzaSetFailed, "FMT: Error while opening Addenza set. Removing");
  return 0;
}

KXStatus Ask(FMTLayoutSpec& layout, std::span<const AddenzaLookupKey> keys, bool suppression,
             ExtraData* results) {
  // An empty result with status 0 is all that a caller sees of an ordinary failure; Format takes
  // it as unanswered and sets addenza_failed.
  const KXStatus status = layout.addenza->Lookup(keys, suppression, results);
  if (status == 0) return 0;
  *results = {};
  if (IsConnectionLost(status)) return status;
  KXReportError(kAddenzaSetFailed, "FMT: Error while retrieving Addenza");
  return 0;
}

}  // namespace

KXStatus LookUpExtraData(const FMTInstance& instance, FMTLayoutSpec& layout,
                         std::span<const AddenzaLookupKey> keys, ExtraData* results) {
  *results = {};
  RETURN_IF_ERROR(PrepareSets(instance, layout));
  if (layout.addenza == nullptr) return 0;
  // Erasing moves the next set to place i, so i advances only past a set that opened. A failed set
  // is gone for later addresses of this layout too, and lost_set remembers that there was one.
  for (size_t i = 0; i < layout.sets.size();) {
    bool opened = false;
    const KXStatus status = TryOpen(layout, layout.sets[i], &opened);
    layout.lost_set = layout.lost_set || !opened;
    if (!opened) layout.sets.erase(layout.sets.begin() + static_cast<ptrdiff_t>(i));
    if (status != 0) return status;
    if (opened) ++i;
  }
  return layout.sets.empty() ? 0 : Ask(layout, keys, false, results);
}

uint32_t StatusFlags(const AddenzaSetResult& result) {
  // Other failures give no bit, so callers can merge the result for each set without looking at
  // its status first.
  constexpr KXStatus kValidationNotReady = -3485;
  return result.status == kValidationNotReady ? KXFAddr::kValidationUpdating : 0;
}

KXStatus LookUpRuralDelivery(const FMTInstance& instance, FMTLayoutSpec& layout,
                             const UFElementData& data, const LL2DataRef& reference, bool* rural) {
  constexpr char kRuralSet[] = "CANRDI";
  constexpr std::string_view kRuralKinds = "013";  // second character of the set's first item
  *rural = false;
  // The cheap refusals come before any set is prepared and leave *rural false: another country, a
  // layout already known to lack the set, or a unit in P21 or P22.
  if (!kernel::StartsWithNoCase(instance.data_map->base->name, "CAN") || layout.lacks_rural_set ||
      LL2FindTag(data, {datafiles::kPremise, 1, 0}) != nullptr ||
      LL2FindTag(data, {datafiles::kPremise, 1, 1}) != nullptr) {
    return 0;
  }
  RETURN_IF_ERROR(PrepareSets(instance, layout));
  if (layout.addenza == nullptr) return 0;
  const AddenzaLookupKey key{.data = &data, .reference = &reference};
  ExtraData results;
  // The set need not be open, as suppression sets are asked too. If the lookup itself fails, the
  // results are empty, the set counts as lacking, and this layout does not ask again.
  if (KXStatus status = Ask(layout, {&key, 1}, true, &results); status != 0) return status;
  const AddenzaSetResult* result = FindSetResult(results, kRuralSet);  // open sets answer too
  // Data maps of clients do not name suppression sets: only asking shows whether this one is there.
  layout.lacks_rural_set = result == nullptr;
  if (result == nullptr || result->status != 0 || result->lines.empty()) return 0;
  // The text x3 has 3 as its second character and is rural; 32 has 2 there and is not, and an
  // empty text has no second character.
  const std::vector<AddenzaFieldValue>& values = result->lines[0].values;
  *rural = !values.empty() && values[0].text.size() > 1 &&
           kRuralKinds.find(values[0].text[1]) != std::string_view::npos;
  return 0;
}

}  // namespace format

KXStatus FMTDispatch(FMTRetrieveAddenza& request) {
  return kernel::AtDoor([&] {
    const FMTInstance& instance = *request.instance;
    FMTLayoutSpec& layout = *request.layout;
    request.results = {};
    RETURN_IF_ERROR(format::PrepareSets(instance, layout));
    if (layout.addenza == nullptr) return 0;
    // These are the sets of the base data, not those of the layout, so one that fails is reported
    // but layout.sets stays as it is.
    for (const HKHDataSet* set : instance.data_map->base->addenza) {
      bool opened = false;
      RETURN_IF_ERROR(format::TryOpen(layout, set->name, &opened));
    }
    return format::Ask(layout, request.keys, false, &request.results);
  });
}

KXStatus FMTDispatch(FMTListAddenzaItems& request) {
  constexpr size_t kLongestText = 99;
  request.items.clear();
  request.flags = 0;
  auto add = [&](const std::string& description, const std::string& value,
                 const std::string& name) {
    request.items.push_back({description.substr(0, kLongestText), value.substr(0, kLongestText),
                             name.substr(0, kLongestText)});
  };
  if (request.layout->sets.empty()) return 0;
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("Unable to retrieve Addenza");
    const FMTInstance& instance = *request.instance;
    FMTLayoutSpec& layout = *request.layout;
    // Without a key only the definitions are listed: no set is opened and the values stay empty.
    if (request.key == nullptr) {
      for (const auto& set : instance.elements->objects[format::kAddenzaItem].levels) {
        for (const auto& item : set.tags) add(item.name, {}, item.fullName);
      }
      return 0;
    }
    if (request.key->reference != nullptr) {
      // The rural lookup runs first and keeps just a bool, since the lookup after it ends its
      // results. A key with a reference needs request.data as well.
      bool rural = false;
      RETURN_IF_ERROR(format::LookUpRuralDelivery(instance, layout, *request.data,
                                                  *request.key->reference, &rural));
      if (rural) request.flags |= KXFAddr::kRuralDelivery;
    }
    format::ExtraData results;
    RETURN_IF_ERROR(format::LookUpExtraData(instance, layout, {request.key, 1}, &results));
    for (const AddenzaSetResult& result : results) {
      request.flags |= format::StatusFlags(result);
      for (const AddenzaResultLine& line : result.lines) {
        request.flags |= line.flags;
        for (const AddenzaFieldValue& value : line.values) {
          if (value.field == nullptr || result.set == nullptr) continue;
          add(value.field->description, value.text, result.set->code + "." + value.field->name);
        }
      }
    }
    return 0;
  });
}
