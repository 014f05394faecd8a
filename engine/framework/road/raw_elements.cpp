// An address element by element, as the data have it, for callers that want no layout.
#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/framework/layout_table.h"
#include "engine/framework/road/road.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using RawElement = UFRawElements::Element;

// Counts the box type's name as well as the number.
constexpr size_t kLongestBoxText = 127;

// "Thoroughfare (Name, Type)".
std::string NameWithSubItems(const DDFElementTable::Tag& tag) {
  std::string items;
  for (const DDFElementTable::SubItem& item : tag.subItems) {
    items += (items.empty() ? "" : ", ") + item.name;
  }
  return items.empty() ? tag.name : tag.name + " (" + items + ")";
}

// Tag 0 is the country's name and the others count from one: tag 1 reads countryTexts[0]. A tag
// past the end gives an empty text.
std::string CountryText(const Selection& data, uint16_t tag) {
  const settings::Variation* variation = nullptr;
  FMTGetLayoutVariation(*data.partial_layout, &variation);
  if (tag == 0) return variation->countryName;
  return tag <= variation->countryTexts.size() ? variation->countryTexts[tag - 1U] : "";
}

// The tag's number selects the box type, and a number without a type leaves the text alone. A
// prefix is joined by the item separator, which ReadableNames later shows as "_": type "Box" with
// "12" ends as "Box_12". A type that follows is joined by a blank, as in "12 Box".
std::string WithBoxType(const DDFCommonRecord& common, const LL2Tag& tag) {
  if (tag.number >= common.poBoxTypes.size()) return tag.sTagData;
  const DDFCommonRecord::POBoxType& type = common.poBoxTypes[tag.number];
  const std::string text = type.prefix ? type.name + datafiles::kNextItem + tag.sTagData
                                       : tag.sTagData + ' ' + type.name;
  return std::string(kernel::Trim(std::string_view(text).substr(0, kLongestBoxText)));
}

// Which group of names was typed; none when it was only another form of a name.
uint16_t MatchedGroup(const LL2Tag& tag) {
  // wMatchNum counts names across both kinds of separator, while the result counts groups only. In
  // "High_Street/High_St(Main_Street,The_Street)" match 0 gives group 0, match 1 follows a name
  // separator and gives kUnmatched, match 2 gives group 1 and match 3 group 2.
  if (tag.wMatchNum == datafiles::kUnmatched) return UFRawElements::kUnmatched;
  uint16_t groups = 0, separators = 0;
  char last = 0;
  for (char c : tag.sTagData) {
    if (separators == tag.wMatchNum) break;
    if (c != datafiles::kNextGroup && c != datafiles::kNextName) continue;
    ++separators;
    if (c == datafiles::kNextGroup) ++groups;
    last = c;
  }
  return last == datafiles::kNextName ? UFRawElements::kUnmatched : groups;
}

// "High_Street/High_St(Main_Street,The_Street)".
std::string ReadableNames(std::string_view text) {
  std::string readable;
  bool in_brackets = false;
  for (char c : text) {
    // The first group separator opens the bracket and later ones become commas; the closing
    // bracket is added at the end only if one was opened.
    if (c == datafiles::kNextGroup) c = std::exchange(in_brackets, true) ? ',' : '(';
    readable += c == datafiles::kNextItem ? '_' : c == datafiles::kNextName ? '/' : c;
  }
  return in_brackets ? readable + ')' : readable;
}

// The country comes from the layout, so it has a value even if the address has no such tag. For
// other elements a missing or empty tag leaves the value, suffix and match number as they were.
void FillValue(const Selection& data, const LL2Data& address, const DDFElementCode& code,
               RawElement& element) {
  if (code.object == datafiles::kCountry) {
    element.value = CountryText(data, code.tag);
    return;
  }
  const LL2Tag* tag = LL2FindTag(address, code);
  if (tag == nullptr || tag->sTagData.empty()) return;
  const std::string text =
      code.object == datafiles::kPoBox ? WithBoxType(data.Common(), *tag) : tag->sTagData;
  element.value = ReadableNames(text);
  // The length of the raw first name can be used on the readable value because ReadableNames puts
  // one character for each it reads, and adds only at the end. "High_Street/High_St" has the
  // suffix "/High_St".
  element.suffix = element.value.substr(datafiles::FirstName(text).size());
  element.match_number = MatchedGroup(*tag);
}

// Adds one element for each tag in the table, filled or not, so the number and order of elements
// depend on the data set and not on the address.
void AddElementsOf(const Selection& data, uint16_t object, const LL2Data* address,
                   std::vector<RawElement>& elements) {
  const DDFElementTable& table = data.Elements();
  for (uint16_t level = 0; level < DDFLevelCount(table, object); ++level) {
    for (uint16_t tag = 0; tag < DDFTagCount(table, object, level); ++tag) {
      RawElement& element = elements.emplace_back();
      // Callers count on a place for the address's code, and on its being empty.
      if (object == datafiles::kCodeText) continue;
      const DDFElementCode code = {object, level, tag};
      element.name = NameWithSubItems(table.objects[object].levels[level].tags[tag]);
      element.code = DDFElementToText(code);
      if (address != nullptr) FillValue(data, *address, code, element);
    }
  }
}

// What tells the address from its neighbours in the files of extra data.
std::string PremiseText(const UFAddress& address) {
  if (!address.range_text.empty()) return address.range_text;
  std::string text;
  datafiles::ForEachText(address.data, [&](const DDFElementCode& element, std::string_view own) {
    const bool is_meant =
        element.object == datafiles::kPremise || element.object == datafiles::kPoBox;
    // Later texts replace earlier ones, so of "12" and then "3" the result is "3".
    if (is_meant && !own.empty()) text = own;
  });
  return text;
}

KXStatus AddAddenzaItems(Selection& data, UFAddress* address, UFRawElements& request) {
  RETURN_IF_ERROR(LoadOwnLayout(data, FMTPurpose::kAddenza));
  FMTListAddenzaItems list{.instance = data.formatter.get(), .layout = data.addenza_layout.get()};
  // The list holds only a pointer to this key, so it has to live until the dispatch is done.
  // Without an address that has a reference, neither key nor address is set, and the items are
  // listed all the same.
  AddenzaLookupKey key;
  if (address != nullptr && address->reference) {
    key = {.data = &address->data,
           .selection = PremiseText(*address),
           .reference = &*address->reference};
    list.data = &address->data;
    list.key = &key;
  }
  RETURN_IF_ERROR(FMTDispatch(list));
  for (const FMTAddenzaItemEntry& item : list.items) {
    // The names cross over: the item's description is shown as the name, and its name serves as
    // the code.
    request.elements.push_back({.name = item.description, .code = item.name, .value = item.value});
  }
  request.flags = list.flags;
  return 0;
}

KXStatus ListRawElements(Selection& data, UFRawElements& request) {
  request.elements.clear();
  request.flags = 0;
  // SpellOut changes the record, so it works on a copy and the caller's address stays as it was.
  // Without an address the elements are still listed, with names and codes.
  std::optional<UFAddress> address;
  if (request.address != nullptr) {
    address = *request.address;
    RETURN_IF_ERROR(SpellOut(data, address->data, address->extra_text, false,
                             address->reference ? &*address->reference : nullptr));
  }

  const LL2Data* record = address ? &address->data : nullptr;
  // The bound is included, which puts the empty places for the address's code after all other
  // objects. Unplaced elements follow only when addenza items are wanted, and those come last.
  for (uint16_t object = 0; object <= datafiles::kCodeText; ++object) {
    AddElementsOf(data, object, record, request.elements);
  }
  if (!request.with_addenza) return 0;
  AddElementsOf(data, datafiles::kUnplaced, record, request.elements);
  return AddAddenzaItems(data, address ? &*address : nullptr, request);
}

}  // namespace
}  // namespace framework

KXStatus UFDispatch(UFRawElements& request) {
  return WithInstance(request.instance, framework::Needs::kData, [&](UFInstance& instance) {
    return framework::ListRawElements(*instance.data, request);
  });
}
