// The door of address formatting: a record of an address becomes the lines of a layout.
//
//   FMTCreateInstance create{.addenza = client, .settings = settings, .data_map = map, ...};
//   RETURN_IF_ERROR(FMTDispatch(create));
//   FMTLoadLayout load{.instance = create.instance.get(), .configuration = &ini, .name = "Letter"};
//   RETURN_IF_ERROR(FMTDispatch(load));
//   KXFAddr lines;
//   return FMTDispatch(FMTFormatAddress{.instance = ..., .layout = load.layout.get(),
//                                       .data = &record, .address = &lines});
//
// An instance belongs to one data set of a search and serves one call at a time, with all its
// layouts. Layouts must go before their instance. What can be asked of a layout without the
// instance is in layout.h.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/format/extra_data.h"
#include "engine/format/formatted_address.h"
#include "engine/format/layouts/layout.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/layout_rules.h"
#include "kernel/ini/ini.h"
#include "kernel/types.h"

struct DDFInstance;
struct FMTInstance;  // instance.h, for this module only
class HKCClient;

namespace format {

inline constexpr KXStatus kNoDataSet = -3707;
inline constexpr KXStatus kInvalidLayout = -3801;
inline constexpr KXStatus kTooManyLines = -3802;
inline constexpr KXStatus kNoLines = -3804;
inline constexpr KXStatus kOverflowed = -3805;  // a warning, as are the next two
inline constexpr KXStatus kTruncated = -3806;
inline constexpr KXStatus kAddenzaSetFailed = -3809;
inline constexpr KXStatus kOtherCountry = -3811;  // the layout is for other data maps

}  // namespace format

struct FMTCreateInstance {
  std::shared_ptr<AddenzaClient> addenza = {};  // none: no extra data
  HKCClient* housekeeping = nullptr;            // knows the data set's own settings
  std::shared_ptr<const DDFInstance> settings = {};
  std::shared_ptr<const HKDataMap_t> data_map = {};
  std::string language = {};             // dialling code in three digits, "044"
  uint16_t data_set = 0;                 // 0: the map's base data set, n: its subsidiary set n
  std::optional<KXIni> definition = {};  // the data set's own settings, when at hand already

  std::shared_ptr<FMTInstance> instance = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTCreateInstance& request);

// --- Layouts

// A layout is a section of a configuration. Keys with the prefix in front go first; there is no
// fall-back to KXDefault.
struct FMTLoadLayout {
  FMTInstance* instance = nullptr;
  const KXIni* configuration = nullptr;
  std::string name = {};
  std::optional<std::string> prefix = {};  // none: the language
  FMTPurpose purpose = FMTPurpose::kAddress;
  bool quiet = false;  // a section without lines is not reported

  std::unique_ptr<FMTLayoutSpec> layout = {};
  // What is wrong with a layout that was refused: "Incorrect formatting syntax (S99)". Empty for a
  // section that is no layout for these data. The thread must not suppress errors.
  std::string objection = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTLoadLayout& request);

// The layout that the data set's own settings have for one of its forms of address.
struct FMTLoadVariationLayout {
  FMTInstance* instance = nullptr;
  uint16_t variation = 1;  // 0 is the first one too
  std::optional<std::string> prefix = {};
  FMTPurpose purpose = FMTPurpose::kAddress;
  bool quiet = false;

  std::unique_ptr<FMTLayoutSpec> layout = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTLoadVariationLayout& request);

// A copy that shows everything but the elements picked.
struct FMTCopyLayout {
  const FMTLayoutSpec* layout = nullptr;
  std::span<const DDFElementCode> picked = {};
  bool apply_mappings = false;  // also leaves out what a condition may put in their place

  std::unique_ptr<FMTLayoutSpec> copy = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTCopyLayout& request);

// Whether the elements of an object are shown in pick lists.
struct FMTUseInPicklist {
  FMTLayoutSpec* layout = nullptr;
  uint16_t object = 0;
  bool use = true;
};
[[nodiscard]] KXStatus FMTDispatch(const FMTUseInPicklist& request);

// Hides the elements of an object from this level on.
struct FMTHideLevels {
  FMTLayoutSpec* layout = nullptr;
  uint16_t object = 0;
  uint16_t first_level = 0;
};
[[nodiscard]] KXStatus FMTDispatch(const FMTHideLevels& request);

struct FMTShowObject {
  FMTLayoutSpec* layout = nullptr;
  uint16_t object = 0;
};
[[nodiscard]] KXStatus FMTDispatch(const FMTShowObject& request);

// --- Formatting

struct FMTFormatAddress {
  FMTInstance* instance = nullptr;
  FMTLayoutSpec* layout = nullptr;
  UFElementData* data = nullptr;  // some countries' texts are corrected on the way
  // For the layout's extra data: the places of the address, or keys made by the caller. With
  // neither there is none.
  std::span<const LL2DataRef> references = {};
  std::span<const AddenzaLookupKey> keys = {};
  KXFAddr* address = nullptr;  // filled; its memory is used again. Empty after an error.
};
[[nodiscard]] KXStatus FMTDispatch(const FMTFormatAddress& request);

// The lines, values and items of an address without its extra data lines, flags and warning; null
// for null.
struct FMTCopyAddress {
  const KXFAddr* address = nullptr;

  std::unique_ptr<KXFAddr> copy = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTCopyAddress& request);

// The extra data items of a layout's sets with their values for an address or, without a key, all
// items that there are without values.
struct FMTAddenzaItemEntry {
  std::string description;  // texts have at most 99 characters
  std::string value;
  std::string name;  // "GBRGRD.Easting"
};
struct FMTListAddenzaItems {
  FMTInstance* instance = nullptr;
  FMTLayoutSpec* layout = nullptr;
  UFElementData* data = nullptr;
  const AddenzaLookupKey* key = nullptr;

  std::vector<FMTAddenzaItemEntry> items = {};
  uint32_t flags = 0;
};
[[nodiscard]] KXStatus FMTDispatch(FMTListAddenzaItems& request);

// The values of all extra data sets that belong to the base data set.
struct FMTRetrieveAddenza {
  FMTInstance* instance = nullptr;
  FMTLayoutSpec* layout = nullptr;
  std::span<const AddenzaLookupKey> keys = {};

  std::span<const AddenzaSetResult> results = {};  // valid until the layout's next lookup
};
[[nodiscard]] KXStatus FMTDispatch(FMTRetrieveAddenza& request);

// --- Single texts

// The code of an address that the postal authority prints or scans; empty where there is none.
struct FMTCodeText {
  const FMTInstance* instance = nullptr;
  const UFElementData* data = nullptr;
  uint16_t variant = kAnyElement;

  std::string text = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTCodeText& request);

// A run of premises in a pick list: "2 ... 10". As in elements, datafiles::kNextItem stands between
// sub-items.
struct FMTRangeText {
  const FMTInstance* instance = nullptr;
  const UFRangeItem* item = nullptr;
  const UFElementLevel* level = nullptr;  // holds the range

  std::string text = {};
};
[[nodiscard]] KXStatus FMTDispatch(FMTRangeText& request);

// Replaces a text that the data set abbreviates, in the case in which it is written.
struct FMTAbbreviate {
  const FMTInstance* instance = nullptr;
  DDFElementCode element = {};

  std::string text = {};  // in and out
  bool abbreviated = false;
};
[[nodiscard]] KXStatus FMTDispatch(FMTAbbreviate& request);

// --- Examples

struct FMTExample {
  std::string description;
  UFElementData data;
};

struct FMTExampleCount {
  const FMTInstance* instance = nullptr;

  uint16_t count = 0;
};
[[nodiscard]] KXStatus FMTDispatch(FMTExampleCount& request);

// -1040 and none for an index that is not below the count.
struct FMTGetExample {
  const FMTInstance* instance = nullptr;
  uint16_t index = 0;

  const FMTExample* example = nullptr;  // valid while the instance lives
};
[[nodiscard]] KXStatus FMTDispatch(FMTGetExample& request);

// --- Edits of an address before it is formatted

// Puts a text that matched nothing into the element that the data set keeps for such texts, if that
// one is free.
struct FMTPushInvalidText {
  const FMTInstance* instance = nullptr;
  UFElementData* data = nullptr;
  std::string text = {};  // behind a byte 5 may stand its qualifier

  std::string placed = {};  // the text as the element has it; empty: it found no place
};
[[nodiscard]] KXStatus FMTDispatch(FMTPushInvalidText& request);

// Turns the ranges of an address into ordinary elements, for the premise that was chosen in them.
struct FMTExpandRanges {
  const FMTInstance* instance = nullptr;
  UFElementData* data = nullptr;
  bool without_numbers = false;     // while no premise is chosen, say nothing in place of one
  LL2DataRef* reference = nullptr;  // learns which premise was chosen
};
[[nodiscard]] KXStatus FMTDispatch(const FMTExpandRanges& request);

// Adds an element in an object of its own, also beside others of that kind.
struct FMTAddElement {
  const FMTInstance* instance = nullptr;
  UFElementData* data = nullptr;
  DDFElementCode element = {};
  std::string text = {};
};
[[nodiscard]] KXStatus FMTDispatch(const FMTAddElement& request);

// --- What callers ask about the data set.

const DDFCommonRecord& FMTGetCommonSettings(const FMTInstance& instance);
const DDFLayoutRules& FMTGetLayoutRules(const FMTInstance& instance);
// With the extra data items in the row of object 14.
const DDFElementTable& FMTGetElementTable(const FMTInstance& instance);

// Whether an address has a street but none of the elements that tell its premise.
bool FMTIsPremiseUnknown(const DDFCommonRecord& common, const UFElementData& data);
