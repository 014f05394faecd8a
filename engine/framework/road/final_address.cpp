// From an entry, or an example, to an address and on to the lines of a layout. Entries and
// addresses are never changed on the way, so asking twice gives the same.
#include "engine/framework/picklist/premise_ranges.h"
#include "engine/framework/road/road.h"

namespace framework {
namespace {

constexpr size_t kLongestPartialLine = 199;

void AddReference(UFAddress& address) {
  LL2BuildDataRef(address.data, address.reference.emplace());
}

KXStatus AddressFromEngine(UFInstance& instance, int32_t index, bool final,
                           std::optional<UFAddress>* address) {
  UFEngineFinalAddress asked{.index = index};
  RETURN_IF_ERROR(UFEngineDispatch(instance, asked));
  // Having no address is no error: the status is 0 and the optional stays empty, which UFDispatch
  // passes on as a null address.
  if (asked.data == nullptr) return 0;
  address->emplace().data = *asked.data;
  if (final) AddReference(**address);
  return 0;
}

// The code of an Australian building is not that of an address that nobody has chosen in it yet.
void ForgetCodes(LL2Data& address) {
  for (LL2Object& object : address.objects) {
    for (LL2Level& level : object.levels) level.ancillary.clear();
  }
}

KXStatus AddressFromEntry(UFInstance& instance, const UFMatch& match, bool final,
                          UFAddress& address) {
  KXAllocating what("Retrieving final address");
  // What was accepted as typed has the positions of the entry above it.
  const bool is_in_data = match.Is(entry::kBottom) && !match.Is(entry::kForced | entry::kSpecial);
  // Only a final address is worth fetching by position. A preview, or an entry that is not in the
  // data as such, makes do with the copy kept in the entry.
  if (final && is_in_data) {
    auto fetch = [&](uint32_t position, LL2Data* found) {
      return FetchAddressAt(instance, position, found);
    };
    RETURN_IF_ERROR(AddressOfEntry(match, fetch, &address.data));
  } else {
    address.data = *match.ptData;
  }
  // This changes the copied data, so the reference must be built after it; built earlier, it would
  // describe an address without what the steps above contribute.
  address.range_text = CarryDownStepChain(match, address.data);
  // Marks the address as one that FormatAddress hands to the engine instead of the formatter.
  if (match.Is(entry::kDontFormat)) address.engine_entry = match.engine_index;
  if (final) {
    AddReference(address);
    address.extra_text = TypedTextOf(match, instance.search.Has(search_flag::kFlattened));
  }
  return 0;
}

// In the first list of a search, what was typed for an address without a street is that street.
bool IsTypedStreet(const UFInstance& instance, const LL2Data& address) {
  // The three conditions must hold together; otherwise the typed text is handled by SpellOut.
  return IsPartOfBaseSearch(*instance.current, instance.tBase) &&
         !instance.search.Has(search_flag::kExtraTextIsInput) && !HasStreet(address);
}

KXStatus FormatRecord(UFInstance& instance, const UFFormatAddress& request, FMTLayoutSpec& layout,
                      KXFAddr* formatted) {
  using Selector = UFFormatAddress::Selector;
  const Selection& data = *instance.data;
  // Elements are added and ranges spelled out below, so this works on copies, and formatting the
  // same address again starts from the same data.
  LL2Data record = request.address->data;
  std::optional<LL2DataRef> reference = request.address->reference;
  std::string_view typed = request.address->extra_text;
  // Text kept with the address goes before the text of the request, which only fills in when there
  // is none.
  if (typed.empty()) typed = request.extra_text;

  const std::string& customer = CustomerInformation(instance);
  // The partial layout goes without the customer's information.
  if (request.selector != Selector::kPartialLayout && !customer.empty()) {
    UFAddElement(record, datafiles::kCustomerText, customer);
  }
  if (!typed.empty() && IsTypedStreet(instance, record)) {
    RETURN_IF_ERROR(FMTDispatch(FMTAddElement{.instance = data.formatter.get(),
                                              .data = &record,
                                              .element = {datafiles::kStreet, 0, 0},
                                              .text = std::string(datafiles::FirstName(typed))}));
    // The text now stands in the record as its street; left here, SpellOut would push it in a
    // second time.
    typed = {};
  }
  RETURN_IF_ERROR(SpellOut(data, record, typed, request.selector == Selector::kWithoutNumbers,
                           reference ? &*reference : nullptr));

  FMTFormatAddress format{
      .instance = data.formatter.get(), .layout = &layout, .data = &record, .address = formatted};
  if (reference) format.references = {&*reference, 1};
  const KXStatus status = FMTDispatch(format);
  // A status that is no failure becomes 0; overflow and truncation reach the caller through the
  // warning in the formatted address.
  return IsFailure(status) ? status : 0;
}

KXStatus FormatByEngine(UFInstance& instance, uint32_t index, KXFAddr* formatted) {
  UFEngineFormatEntry format{.index = index};
  const KXStatus status = UFEngineDispatch(instance, format);
  if (IsFailure(status)) return status;
  // An engine may succeed and still give no address, which has to become an error before the
  // pointer is followed.
  if (format.address == nullptr) return KXReportError(kCannotFormatEntry);
  *formatted = *format.address;
  return 0;
}

KXStatus GetExample(UFInstance& instance, UFExample& request) {
  request.address = nullptr;
  // The index is held at 65535 because a plain cast would wrap: 65536 would quietly fetch example
  // 0.
  FMTGetExample get{.instance = instance.data->formatter.get(),
                    .index = static_cast<uint16_t>(std::min<uint32_t>(request.index, UINT16_MAX))};
  RETURN_IF_ERROR(FMTDispatch(get));
  // The instance owns the example, so the pointer given out below shows new contents after the
  // next call.
  instance.example = {.data = get.example->data};
  request.comment = get.example->description;
  request.address = &instance.example;
  return 0;
}

}  // namespace

// Typed text goes in first and the ranges are expanded after it, on the address that already holds
// that text. The address is changed in place, so a caller who needs the original passes a copy.
KXStatus SpellOut(const Selection& data, LL2Data& address, std::string_view typed_text,
                  bool without_numbers, LL2DataRef* reference) {
  const FMTInstance* formatter = data.formatter.get();
  if (!typed_text.empty()) {
    FMTPushInvalidText push{
        .instance = formatter, .data = &address, .text = std::string(typed_text)};
    RETURN_IF_ERROR(FMTDispatch(push));
  }
  return FMTDispatch(FMTExpandRanges{.instance = formatter,
                                     .data = &address,
                                     .without_numbers = without_numbers,
                                     .reference = reference});
}

KXStatus AddressAt(UFInstance& instance, int32_t index, bool final,
                   std::optional<UFAddress>* address) {
  address->reset();
  const UFPicklist& list = *instance.current;
  // A negative index with no step above the list means the place where typedown itself stands,
  // which the engine knows and no entry describes.
  const bool is_typedowns_place =
      IsTypedown(instance) && index < 0 && NearestStepFrom(list) == nullptr;
  if (is_typedowns_place || !instance.search.bHandling) {
    const KXStatus status = AddressFromEngine(instance, index, final, address);
    // kFrameworkHandles is the engine's way of passing the question back; any other status,
    // success included, is the answer.
    if (status != kFrameworkHandles) return status;
  }

  const UFMatch* match = nullptr;
  RETURN_IF_ERROR(EntryAt(instance, index, &match));
  if (match == nullptr || match->ptData == nullptr) return 0;
  // Built apart from the result, so that a failure leaves the caller's optional empty.
  UFAddress found;
  RETURN_IF_ERROR(AddressFromEntry(instance, *match, final, found));
  // A building counts as a whole only while nothing has been typed in its list and no entry of it
  // is asked for.
  const bool is_whole_building = index < 0 && instance.data->code == "AUS" &&
                                 IsPrimaryPoint(found.data) && list.sSearch.empty();
  if (is_whole_building) ForgetCodes(found.data);
  *address = std::move(found);
  return 0;
}

KXStatus FormatAddress(UFInstance& instance, UFFormatAddress& request) {
  const Selection& data = *instance.data;
  const bool is_partial = request.selector == UFFormatAddress::Selector::kPartialLayout;
  FMTLayoutSpec& layout = is_partial ? *data.partial_layout : *data.ActiveLayout().layout;
  request.flags = 0;
  request.lines.clear();
  request.addenza_lines.clear();
  if (request.address == nullptr) {
    // Without an address the caller still gets as many empty lines as the layout has.
    request.lines.resize(FMTGetLineCount(layout));
    return 0;
  }

  KXFAddr formatted;
  const std::optional<uint32_t> engine_entry = request.address->engine_entry;
  // An address marked with an engine entry is formatted by the engine, which is given neither the
  // layout nor the typed text; others go through the formatter.
  RETURN_IF_ERROR(engine_entry ? FormatByEngine(instance, *engine_entry, &formatted)
                               : FormatRecord(instance, request, layout, &formatted));
  request.flags = formatted.addenza_flags;
  if (formatted.warning == format::kOverflowed) request.flags |= UFFormatAddress::kOverflow;
  if (formatted.warning == format::kTruncated) request.flags |= UFFormatAddress::kTruncated;
  request.lines = std::move(formatted.lines);
  request.addenza_lines = std::move(formatted.addenza_lines);
  if (is_partial && request.one_line_only) {
    // Resizing also supplies an empty line when the formatter gave none, so the access below has
    // something to read.
    request.lines.resize(1);
    request.lines[0].text = request.lines[0].text.substr(0, kLongestPartialLine);
  }
  return 0;
}

}  // namespace framework

KXStatus UFDispatch(UFFinalAddress& request) {
  // Cleared first, so a failed call or a missing address leaves no pointer from an earlier
  // request.
  request.address = nullptr;
  return WithInstance(request.instance, framework::Needs::kEngine, [&](UFInstance& instance) {
    std::optional<UFAddress> address;
    RETURN_IF_ERROR(framework::AddressAt(instance, request.entry, request.final, &address));
    if (!address) return 0;
    // The address lives in the instance: the pointer given out is good until the next final
    // address is asked for and takes its place.
    instance.final_address = std::move(*address);
    request.address = &instance.final_address;
    return 0;
  });
}

KXStatus UFDispatch(UFFormatAddress& request) {
  return WithInstance(request, framework::Needs::kData, framework::FormatAddress);
}

KXStatus UFDispatch(UFExampleCount& request) {
  return WithInstance(request.instance, framework::Needs::kData, [&](UFInstance& instance) {
    FMTExampleCount examples{.instance = instance.data->formatter.get()};
    const KXStatus status = FMTDispatch(examples);
    // The count is copied whatever the status, so it means something only if the call succeeded.
    request.count = examples.count;
    return status;
  });
}

KXStatus UFDispatch(UFExample& request) {
  return WithInstance(request, framework::Needs::kData, framework::GetExample);
}
