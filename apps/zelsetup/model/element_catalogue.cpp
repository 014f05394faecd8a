/*
 * Builds the lists of things that can be put on a layout line, first for the elements in a data
 * mapping's element table, then for the fields of its Addenza sets. The element path gathers
 * entries into a flat list in which an element stands directly before its sub-items and variants,
 * then moves the groups named by the form of address to the front. That move relies on the
 * adjacency, so entries must not be reordered between the two steps. Numbers are given last, as
 * positions in the finished list. A filter can then thin out such a list without renumbering it.
 */
#include "apps/zelsetup/model/element_catalogue.h"

#include <algorithm>
#include <utility>

#include "apps/zelsetup/model/texts.h"
#include "engine/format/extra_data.h"
#include "engine/format/layouts/layout_grammar.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/layout_rules.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

using Element = KXAddrElem;

// By their letters; "V" and "U" are what is retained of the input.
constexpr std::string_view kListedObjects = "NPOBSLCXVUA";
constexpr std::string_view kFixedCaseObjects = "CDA";

// Add cuts codes and names to these lengths before a submitted variant is derived, so the "#"
// comes on top: a code cut to 31 characters has 32 in its variant.
constexpr size_t kLongestElementCode = 31, kLongestElementName = 63;
// What follows an element in the list wherever that is placed.
constexpr uint32_t kFollower = Element::kSubItem | Element::kRepeated | Element::kSubmitted;
// Of an Addenza item's flags: the data asks not to offer it.
constexpr uint32_t kHiddenItem = 0x8;

// Works on its own copy, so the plain element keeps its flags. Clearing kHasSubmitted matters
// because the variant has no further variant of its own.
Element SubmittedVariant(Element element) {
  element.name = gui::Text(text::kSubmittedElementName, element.name);
  element.code += '#';
  element.kind &= ~(Element::kHasSubmitted | Element::kAbbreviable);
  element.kind |= Element::kFixedCase | Element::kSubmitted;
  // That of an internal element is offered, although the element itself is not.
  if (element.kind & Element::kInternal) {
    // Takes back both the kNotOffered that KindOfTag gave the internal element and the kFixedCase
    // set just above, so this step has to come after that one.
    element.kind &= ~(Element::kNotOffered | Element::kFixedCase);
  }
  return element;
}

// Keeps a reference to the table, which must outlive the builder. Build moves the list out and can
// therefore be called on an expiring builder only.
class CatalogueBuilder {
 public:
  explicit CatalogueBuilder(const DDFElementTable& table) : table_(table) {}

  KXAddrElemPList Build() && {
    for (const char letter : kListedObjects) {
      // The position of the letter in kObjectLetters is the object's number. A listed letter must
      // occur there, as a failed search would be narrowed to 65535.
      const auto object = static_cast<uint16_t>(kObjectLetters.find(letter));
      for (uint16_t level = 0; level < DDFLevelCount(table_, object); ++level) {
        AddLevel(object, level);
      }
    }
    return std::move(elements_);
  }

 private:
  // The first repeated tag of a level is preceded by one extra entry that stands for all repeats.
  // If tags 1 and 2 of three repeat, the order is tag 0, all repeats, tag 1, tag 2. The single
  // repeats are marked advanced, which the flags for the joint entry do not yet include.
  void AddLevel(uint16_t object, uint16_t level) {
    bool repeats = false;
    for (uint16_t tag = 0; tag < DDFTagCount(table_, object, level); ++tag) {
      const DDFElementCode code{object, level, tag};
      // Retained input is let through even when the table cannot locate it.
      const bool exists = DDFLocateElement(table_, code) || object == Element::kRetainedObject;
      if (!exists) continue;

      uint32_t kind = KindOfTag(code);
      if (kind & Element::kRepeated) {
        if (!std::exchange(repeats, true)) Add({object, level}, kind | Element::kAllRepeats);
        kind |= Element::kAdvanced;
      }
      AddWithSubItems(code, kind);
    }
  }

  uint32_t KindOfTag(const DDFElementCode& code) const {
    uint32_t kind = 0;
    (void)DDFGetTagName(table_, code, nullptr, &kind);  // The caller counts within the table.
    if (kind & Element::kInternal) kind |= Element::kNotOffered;
    const bool has_fixed_case =
        kFixedCaseObjects.find(kObjectLetters[code.object]) != std::string_view::npos;
    return has_fixed_case ? kind | Element::kFixedCase : kind;
  }

  // The element is added before code.item is touched, since that field then serves as the loop
  // counter. With two sub-items the list gets the element, item 0 and item 1, all from the same
  // code.
  void AddWithSubItems(DDFElementCode code, uint32_t kind) {
    const uint16_t sub_items = DDFSubItemCount(table_, code);
    Add(code, sub_items > 0 ? kind | Element::kHasSubItems : kind);
    for (code.item = 0; code.item < sub_items; ++code.item) {
      Add(code, (kind & ~Element::kAbbreviable) | Element::kSubItem | Element::kFixedCase);
    }
  }

  // An element that the table cannot describe is left out without an error. The submitted variant
  // is pushed straight after its element, which is what lets PlaceStandardElement move them
  // together.
  void Add(const DDFElementCode& code, uint32_t kind) {
    Element element;
    if (DDFDescribeElement(table_, code, &element.code, &element.name) != 0) return;
    element.code.resize(std::min(element.code.size(), kLongestElementCode));
    element.name.resize(std::min(element.name.size(), kLongestElementName));
    element.object_type = code.object;
    element.kind = kind;
    elements_.push_back(element);
    if (kind & Element::kHasSubmitted) elements_.push_back(SubmittedVariant(element));
  }

  const DDFElementTable& table_;
  KXAddrElemPList elements_;
};

// Moves an element of the form of address, with its followers, to the end of the catalogue.
void PlaceStandardElement(const settings::OrderEntry& entry, KXAddrElemPList& unplaced,
                          KXAddrElemPList& catalogue) {
  // The text must match the codes made by Add and SubmittedVariant, including the "#" at the end.
  const std::string code =
      DDFElementToText(entry.element) + (entry.flags & kSubmittedElement ? "#" : "");
  const Element* const found = unplaced.FindByCode(code);
  if (found == nullptr) return;

  const auto first = unplaced.begin() + (found - unplaced.data());
  // The group ends at the first element with none of the follower bits. For an element, its
  // sub-item, its submitted variant and then a plain element, the first three move. The search
  // starts after the found element, so that one moves even if it is a follower itself.
  const auto last = std::find_if(first + 1, unplaced.end(), [](const Element& element) {
    return (element.kind & kFollower) == 0;
  });
  for (auto element = first; element != last; ++element) {
    // A submitted variant that merely comes along is not standard; it is when the form of address
    // names it directly.
    const bool is_standard = element == first || (element->kind & Element::kSubmitted) == 0;
    if (is_standard) element->kind |= Element::kStandard;
    catalogue.push_back(std::move(*element));
  }
  // The moved-from entries have to go, or they would reach the catalogue again with the rest. A
  // code that the order names twice is thus placed once.
  unplaced.erase(first, last);
}

void NumberElements(KXAddrElemPList& catalogue) {
  int32_t number = 0;
  for (Element& element : catalogue) element.number = number++;
}

// Whether the set has a file of its own, as against being worked out or defined by settings.
bool HasOwnData(const AddenzaSetDef& set) {
  return set.data_set != nullptr &&
         set.data_set->Is(set.code, HKHDataSet::kAddenza | HKHDataSet::kSuppression);
}

std::string WithDoubledAmpersands(std::string_view plain) {
  std::string doubled;
  for (const char character : plain) doubled.append(character == '&' ? 2 : 1, character);
  return doubled;
}

// Gets a copy of the item taken before kHasSubItems was set on the listed one. Dropping
// kFirstOfSet keeps the variants from opening a group of their own.
Element ImputationVariant(Element item, const char* ending, gui::TextId name) {
  item.code += ending;
  item.name = gui::Text(name, item.name);
  item.kind &= ~(Element::kAbbreviable | Element::kFirstOfSet);
  item.kind |= Element::kSubItem | Element::kAdvanced;
  return item;
}

void AddAddenzaSet(const AddenzaSetDef& set, KXAddrElemPList& catalogue) {
  const bool has_data = HasOwnData(set);
  const std::string& prefix = has_data ? set.data_set->name : set.code;
  for (const AddenzaFieldDef& field : set.fields) {
    Element item;
    item.object_type = Element::kAddenzaObject;
    item.description =
        has_data ? WithDoubledAmpersands(set.data_set->description) : set.description;
    // Without a display hint the search gives npos, and substr then keeps the whole description.
    item.description = item.description.substr(0, item.description.find(format::kDisplayHint));
    item.code = prefix + "." + field.name;
    // A field "X" of set "ABC" without a description gets code "ABC.X" and name "X". A field
    // without a name gets code "ABC." and name "ABC".
    item.name = field.name.empty() ? prefix : field.description;
    if (item.name.empty()) item.name = field.name;
    item.kind = field.flags;
    // Compares addresses, which works because the loop variable is a reference into set.fields.
    if (&field == &set.fields.front()) item.kind |= Element::kFirstOfSet;
    if ((field.flags & kHiddenItem) != 0 || item.code.starts_with("AUSBAR.Ext")) {
      item.kind |= Element::kNotOffered;
    }

    catalogue.push_back(item);
    if ((item.kind & Element::kImputable) == 0) continue;
    catalogue.back().kind |= Element::kHasSubItems;
    catalogue.push_back(ImputationVariant(item, ".NotImputed", text::kNotImputedItem));
    catalogue.push_back(ImputationVariant(item, ".IsImputed", text::kIsImputedItem));
  }
}

}  // namespace

// Elements that the form of address does not name follow in the builder's order, without
// kStandard.
KXAddrElemPList ElementCatalogue(const DDFElementTable& table, const settings::Variation& form) {
  KXAddrElemPList unplaced = CatalogueBuilder(table).Build();
  KXAddrElemPList catalogue;
  for (const settings::OrderEntry& entry : form.orders.normal) {
    PlaceStandardElement(entry, unplaced, catalogue);
  }
  catalogue.insert(catalogue.end(), unplaced.begin(), unplaced.end());
  NumberElements(catalogue);
  return catalogue;
}

// The length test comes before substr, which would throw for a code shorter than three letters.
// "GBRKXL" counts as such a set, while a bare "KXL" does not.
KXAddrElemPList AddenzaCatalogue(std::span<const AddenzaSetDef> sets, const HKDataMap_t& map) {
  constexpr size_t kCountryLetters = 3;
  KXAddrElemPList catalogue;
  for (const AddenzaSetDef& set : sets) {
    // The set "KXL" of a country says in which additional sets an address was found.
    const bool is_about_additional_sets =
        !HasOwnData(set) && set.code.size() > kCountryLetters &&
        kernel::EqualNoCase(std::string_view(set.code).substr(kCountryLetters), "KXL");
    if (!is_about_additional_sets || !map.additional.empty()) AddAddenzaSet(set, catalogue);
  }
  NumberElements(catalogue);
  return catalogue;
}

}  // namespace zelsetup

// An element must have all required bits and none of the refused ones. Those that stay keep their
// order and the numbers they had in the full catalogue.
void CfgFilterElements(KXAddrElemPList& elements, const zelsetup::ElementFilter& filter) {
  const uint32_t refused = filter.refused | (filter.advanced ? 0 : KXAddrElem::kAdvanced);
  auto stays = [&](const KXAddrElem& element) {
    const bool any_type = filter.object_type == KXAddrElem::kNoObject;
    const bool none_dropped = filter.dropped_type == KXAddrElem::kNoObject;
    return (element.kind & filter.required) == filter.required && (element.kind & refused) == 0 &&
           (any_type || element.object_type == filter.object_type) &&
           (none_dropped || element.object_type != filter.dropped_type);
  };

  KXAddrElemPList kept;
  uint32_t opens_set = 0;
  for (KXAddrElem& element : elements) {
    // The flag is collected before the test, so it survives a refused element. If A opens a set of
    // A, B and C and is refused, B takes the flag and C gets nothing, as the exchange has cleared
    // it.
    opens_set |= element.kind & KXAddrElem::kFirstOfSet;
    if (!stays(element)) continue;
    element.kind |= std::exchange(opens_set, 0);
    kept.push_back(std::move(element));
  }
  elements = std::move(kept);
}
