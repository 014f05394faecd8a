// A search by the server below the entry that was stepped into, for a list of which the client
// holds too little to refine it by itself.
#include <algorithm>

#include "engine/framework/base/text_filters.h"
#include "engine/framework/input/step_prompt.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/picklist/refinement.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr uint32_t kForNeighbours = 2;  // as `under_step`

struct SearchStart {
  std::vector<uint32_t> positions = {};
  const LL2Data* address = nullptr;  // what is known there
};

// All entries of the parent list or, when that does not hold its matches, of the one above it.
SearchStart StartBelowList(const UFPicklist& list) {
  const UFPicklist* source = list.ptParent;
  const UFMatch* step = list.ptStepFrom;
  if (source->extent() != Extent::kWhole && source->ptParent != nullptr) {
    step = source->ptStepFrom;
    source = source->ptParent;
  }

  KXAllocating what("UFW: Building data pointers");
  SearchStart start;
  for (const auto& held : source->entries) {
    start.positions.insert(start.positions.end(), held->pdwDataObject.begin(),
                           held->pdwDataObject.end());
  }
  if (step == nullptr) return start;
  while (step->ptHead->dwMatches > 1 && step->ptHead->ptStepFrom != nullptr) {
    step = step->ptHead->ptStepFrom;
  }
  if (step->ptHead->dwMatches == 1) start.address = step->ptData.get();
  return start;
}

KXStatus StartBelowStep(UFInstance& instance, SearchStart* start) {
  const UFPicklist& list = *instance.current;
  for (const UFMatch* step = list.ptStepFrom; step != nullptr; step = step->ptHead->ptStepFrom) {
    if (step->Is(entry::kInformational | entry::kDummyPoBox) || step->pdwDataObject.empty())
      continue;
    *start = {step->pdwDataObject, step->ptData.get()};
    return 0;
  }

  // The step was one into an entry of typedown's own list.
  UFEngineResult result{.index = list.dwStepFromOffset};
  RETURN_IF_ERROR(UFEngineDispatch(instance, result));
  *start = {{result.positions.begin(), result.positions.end()}, result.data};
  return 0;
}

// Below the entries of a first list of which the text names most, whose names it loses: "12 any" is
// the 12 in Anytown's High Street, and not in that of another town.
SearchStart StartBelowEntries(const UFInstance& instance, const UFPicklist& list,
                              std::string& text) {
  constexpr DDFElementCode kNames[] = {{datafiles::kStreet}, {datafiles::kPlace}};
  const ListContext context = ListContextOf(instance);
  const std::string typed = text;
  SearchStart start;
  size_t least = typed.size() + 1;
  for (const auto& held : list.ptCrude->entries) {
    if (!IsAddressEntry(*held) || held->Is(entry::kBottom) || held->KeyPosition() == 0) continue;
    std::string own = WithoutKnownNames(context, kNames, *held->ptData, typed).value_or("");
    if (own.empty()) own = typed;  // which may begin another name: the "ex" of Exchange Tower
    if (own.size() > least) continue;
    if (own.size() < least) start.positions.clear();
    least = own.size();
    start.positions.insert(start.positions.end(), held->pdwDataObject.begin(),
                           held->pdwDataObject.end());
    text = std::move(own);
  }
  return start;
}

bool HasPostcode(std::string_view text) {
  return std::ranges::any_of(kernel::Split(text, ' '), [](std::string_view word) {
    return kernel::HasDigit(word) && MayBePostcode(word);
  });
}

wire::Search SearchFrom(UFInstance& instance, SearchStart start, bool below_list) {
  KXAllocating what("Allocating search buffer");
  const Selection& data = *instance.data;
  const UFPicklist& list = *instance.current;
  const std::span<const uint16_t> sort_order = ListContextOf(instance).sort_order;
  wire::Search request{.text = list.sSearch,
                       .positions = std::move(start.positions),
                       .sort_order = {sort_order.begin(), sort_order.end()},
                       .threshold = instance.options.dwThreshold,
                       .matching_option = data.bExpandRanges,
                       .po_box_types = data.ppsPOBoxes};
  for (const FMTLayoutItem& item : FMTGetLayoutItems(*data.partial_layout)) {
    request.item_order.push_back(item.element);
  }

  if (below_list) {
    CompleteMatchedElements(instance, start.address);
    request.elements = UnmatchedElements(data.Elements(), list.ptMatchedElem);
    return request;
  }
  StepSpecification step =
      SpecifyStep(data.Elements(), data.code, data.IsHierarchical(), list, start.address);
  request.elements = std::move(step.elements);
  if (!HasPostcode(request.text)) {
    std::erase_if(request.elements,
                  [](auto& element) { return element.object == datafiles::kPostcode; });
  }
  request.secondary_elements = std::move(step.names);
  return request;
}

// Looks for the text in one kind of element after the other, until one has it.
KXStatus SearchInstead(UFInstance& instance, std::initializer_list<uint16_t> objects,
                       wire::Search& request) {
  for (const uint16_t object : objects) {
    if (instance.current->dwMatches > 0 || request.text.empty()) return 0;
    request.elements = {{object}};
    request.secondary_elements.clear();
    RETURN_IF_ERROR(SearchAtServer(instance, request));
  }
  return 0;
}

// Sends the text as it was typed and in other spellings, until something is found.
KXStatus SearchInAnySpelling(UFInstance& instance, wire::Search& request) {
  const std::string typed = request.text;
  const house_numbers::TypedNumbers numbers(*instance.data->habits, typed);
  bool is_done = false;
  auto search = [&](std::string text) -> KXStatus {
    request.text = std::move(text);
    RETURN_IF_ERROR(SearchAtServer(instance, request));
    KeepNamedPremises(ListContextOf(instance), typed, *instance.current);
    is_done = instance.current->dwMatches > 0 || typed.empty();
    return 0;
  };

  if (kernel::StartsWithNoCase(typed, "box ")) {
    const std::string box = house_numbers::WithPostOfficeBox(*instance.data->habits, typed);
    if (!box.empty()) RETURN_IF_ERROR(search(box));
  }
  if (!is_done) RETURN_IF_ERROR(search(typed));
  for (const std::string& text :
       {SpeltLikeData(*instance.data->filters, typed), house_numbers::WithOtherOrdinal(typed)}) {
    if (!is_done && !text.empty()) RETURN_IF_ERROR(search(text));
  }
  for (const std::string& text : house_numbers::OtherWritings(numbers)) {
    if (!is_done) RETURN_IF_ERROR(search(text));
  }
  request.text = typed;
  return 0;
}

// Clears a text that only says what the list has in common.
KXStatus SearchForText(UFInstance& instance, const LL2Data* above, wire::Search& request) {
  auto is_done = [&] { return instance.current->dwMatches > 0 || request.text.empty(); };
  // "1" is number 1 rather than a Flat 1, and "apt 2" no number 25.
  const house_numbers::TypedNumbers numbers(*instance.data->habits, request.text);
  const bool names_unit = std::ranges::any_of(numbers.All(), &house_numbers::Number::IsWithinHouse);
  const bool names_only_units = numbers.AreWithinHouse();
  const auto premise =
      std::ranges::find(request.elements, datafiles::kPremise, &DDFElementCode::object);
  const bool names_house = !numbers.All().empty() && !names_unit;
  if (premise != request.elements.end() && (names_house || names_only_units)) {
    wire::Search of_level = request;
    std::erase_if(of_level.elements, [&, own = *premise](const DDFElementCode& element) {
      return element.object == own.object && (element.level == own.level) == names_only_units;
    });
    RETURN_IF_ERROR(SearchInAnySpelling(instance, of_level));
    if (is_done()) return 0;
  }
  RETURN_IF_ERROR(SearchInAnySpelling(instance, request));
  if (is_done() || above == nullptr || !HasStreet(*above)) return 0;

  // Where a street lists its buildings, the flats below them can be typed too.
  if (instance.data->IsHierarchical()) {
    wire::Search of_flats = request;
    of_flats.elements = {{datafiles::kPremise}};
    RETURN_IF_ERROR(SearchInAnySpelling(instance, of_flats));
    if (is_done()) return 0;
  }
  std::optional<std::string> own = WithoutKnownNames(
      ListContextOf(instance), instance.current->ptMatchedElem, *above, request.text);
  if (own && own->empty()) {
    request.text.clear();
    return 0;
  }
  if (own) {
    wire::Search of_own = request;
    of_own.text = std::move(*own);
    RETURN_IF_ERROR(SearchForText(instance, above, of_own));
    if (of_own.text.empty()) request.text.clear();
  }
  return 0;
}

// A town's list also has localities, and farms without a street. They are found by their names, but
// only when no street has it. All that lies there can be typed as a whole: "12 high", "rose house
// high street". A street's list shows the postcodes too.
KXStatus SearchForWhatIsNotAsked(UFInstance& instance, const LL2Data* above,
                                 wire::Search& request) {
  if (request.text.empty() || instance.current->dwMatches > 0) return 0;
  if (above != nullptr && HasPremiseLevel(*above)) return 0;
  if (above != nullptr && HasStreet(*above)) {
    if (!HasPostcode(request.text)) return 0;
    RETURN_IF_ERROR(SearchInstead(instance, {datafiles::kPostcode}, request));
    const Entries& postcodes = instance.current->entries;
    if (!postcodes.empty() && instance.current->extent() == Extent::kWhole) {
      request.text.clear();
      request.positions.clear();
      for (const auto& held : postcodes) request.positions.push_back(held->KeyPosition());
    }
  }
  const UFPicklist* cruder = instance.current->ptCrude;
  const bool has_streets = above == nullptr && cruder != nullptr &&
                           ListHoldsObjects(*cruder, MaskOf({datafiles::kStreet}));
  if (!kernel::HasDigit(request.text) && !has_streets) {
    if (above == nullptr) RETURN_IF_ERROR(SearchInstead(instance, {datafiles::kStreet}, request));
    RETURN_IF_ERROR(SearchInstead(instance, {datafiles::kPlace, datafiles::kPremise}, request));
  }
  if (instance.current->dwMatches > 0 || request.text.empty()) return 0;
  request.elements = {{datafiles::kPlace},
                      {datafiles::kStreet},
                      {datafiles::kPremise},
                      {datafiles::kOrganisation},
                      {datafiles::kPoBox}};
  if (HasPostcode(request.text)) request.elements.push_back({datafiles::kPostcode});
  request.secondary_elements.clear();
  return SearchInAnySpelling(instance, request);
}

// In the list of Anytown "27 high street, anytown" is 27 High Street. Only when there is none such,
// it may be the Anytown Library there, and only then the town may still be being typed. In that of
// the High Street "1 high" is number 1, and not High Street News in Shop 1.
KXStatus SearchBelowAddress(UFInstance& instance, const LL2Data* above, wire::Search& request) {
  const wire::Search asked = request;
  const bool is_street = above != nullptr && HasStreet(*above);
  const bool has_known_names =
      above != nullptr && !HasPremiseLevel(*above) && (!is_street || kernel::HasDigit(asked.text));
  auto search_without_names = [&](bool names_are_whole) -> KXStatus {
    if (!has_known_names || instance.current->dwMatches > 0) return 0;
    std::optional<std::string> own =
        WithoutKnownNames(ListContextOf(instance), instance.current->ptMatchedElem, *above,
                          asked.text, names_are_whole);
    const bool is_behind = own && asked.text.starts_with(*own);
    if (!own || own->empty() || (names_are_whole && !is_behind)) return 0;
    if (is_street && !kernel::HasDigit(*own)) return 0;
    if (!asked.text.ends_with(*own)) *own += ' ';  // which is finished: the 1 is no 12
    wire::Search of_own = asked;
    of_own.text = std::move(*own);
    RETURN_IF_ERROR(SearchBelowAddress(instance, above, of_own));
    if (of_own.text.empty()) request = std::move(of_own);
    return 0;
  };
  // "26 e" is no 26 in Essai-Ville where there is a 26 E.
  wire::Search of_house = asked;
  of_house.text = house_numbers::WithAdditionJoined({*instance.data->habits, asked.text});
  if (is_street && !of_house.text.empty()) {
    RETURN_IF_ERROR(SearchForText(instance, above, of_house));
  }
  RETURN_IF_ERROR(search_without_names(!is_street));
  if (instance.current->dwMatches > 0) return 0;
  RETURN_IF_ERROR(SearchForText(instance, above, request));
  RETURN_IF_ERROR(SearchForWhatIsNotAsked(instance, above, request));
  return is_street ? 0 : search_without_names(false);
}

KXStatus FinishFoundEntries(UFInstance& instance, const LL2Data* above, bool below_list) {
  UFPicklist& list = *instance.current;
  const ListContext context = ListContextOf(instance);
  if (!below_list) {
    const bool groups = !instance.search.Has(search_flag::kFlattened) &&
                        ListHoldsObjects(list, MaskOf({datafiles::kPremise, datafiles::kName}));
    if (groups) GroupPicklist(context, list);
    CompleteMatchedElements(instance, above);
  }
  RETURN_IF_ERROR(FormatTexts(context, list));
  SortPicklist(context, list, {.merge = true});
  if (list.extent() == Extent::kWhole) list.dwMatches = HeldAddresses(list);

  // Premises keep the order of their scores; streets and places take that of the alphabet.
  const bool has_premises = ListHoldsObjects(list, kPremiseLevel);
  if (has_premises) SortPicklist(context, list);
  ClearScoresBelowFirstList(instance);
  if (has_premises) return 0;
  RETURN_IF_ERROR(MergeNeighbours(instance));
  SortPicklist(context, list);
  return 0;
}

}  // namespace

KXStatus ufin_SendSearchToServer(UFInstance& instance, uint32_t under_step) {
  UFPicklist& list = *instance.current;
  const bool below_list = under_step != 0;
  SearchStart start;
  std::string text = list.sSearch;
  const bool below_entries = !below_list && !IsTypedown(instance) && list.ptStepFrom == nullptr;
  if (below_entries) {
    start = StartBelowEntries(instance, list, text);
  } else if (below_list && list.ptParent != nullptr) {
    start = StartBelowList(list);
  } else {
    RETURN_IF_ERROR(StartBelowStep(instance, &start));
    // Without a text the list is that of the step, which counts in another way than a search does:
    // what was offered as few enough might be too much for one.
    if (kernel::Trim(list.sSearch).empty()) {
      return FetchList(instance, {.positions = start.positions, .address = start.address});
    }
  }
  const LL2Data* above = start.address;
  wire::Search request = SearchFrom(instance, std::move(start), below_list);
  request.text = std::move(text);
  if (below_list) {
    RETURN_IF_ERROR(SearchForText(instance, above, request));
  } else if (below_entries) {
    RETURN_IF_ERROR(SearchForWhatIsNotAsked(instance, above, request));
  } else {
    RETURN_IF_ERROR(SearchBelowAddress(instance, above, request));
  }
  if (!below_list && request.text.empty()) {
    return FetchList(instance, {.positions = request.positions, .address = above});
  }

  if (list.extent() == Extent::kCounted) {
    if (under_step == kForNeighbours) instance.search.neighbours_unknown = true;
    return 0;
  }
  TraceDump(instance, "ufin_SendSearchToServer");
  return FinishFoundEntries(instance, above, below_list);
}

}  // namespace framework
