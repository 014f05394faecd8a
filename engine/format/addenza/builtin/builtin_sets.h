// Sets of extra data that no file holds: barcodes, marks for the quality of a match, findings of
// the engines. The client works them out from the address that it has, without asking the server.
// Each is an AddenzaBuiltinSet, a constant beside the function that answers it:
//
//   constexpr BuiltinItem kItems[] = {{"CustBar", "Customer Barcode", 12, 0x2000000, "(raw)"}};
//
//   KXStatus Answer(AddenzaComputeRequest& request) {
//     request.line.values[0].text = ...;
//     return 0;
//   }
//
//   constinit const BuiltinSet kGBRBAR = {"GBRBAR", "Customer Barcode", kItems, Answer};
//
// The table in builtin_sets.cpp says with which data each set is offered, and in which order.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/format/extra_data.h"

struct DDFInstance;

namespace addenza {

inline constexpr KXStatus kBuiltinSetFailed = -2910;

struct BuiltinItem {
  const char* name;
  const char* description;
  uint32_t length;  // of the longest value
  uint32_t flags = 0;
  const char* format = "";
  uint32_t source = 0;  // what it is found by; only the set's own function reads it
};

}  // namespace addenza

// One address to answer for.
struct AddenzaComputeRequest {
  const AddenzaSetDef& set;
  std::span<const addenza::BuiltinItem> items;
  const UFElementData& data;
  std::span<const AddenzaLookupKey> keys;  // all of the lookup; the address is that of the first
  // Has an empty value for each item, in their order. A status other than 0 drops it.
  AddenzaResultLine& line;
  // What the set wants to find again at the next address. It goes when the set is closed.
  std::shared_ptr<void>& kept;
};

namespace addenza {

struct BuiltinSet {
  std::string_view code;
  std::string_view description;
  std::span<const BuiltinItem> items;
  KXStatus (*answer)(AddenzaComputeRequest& request);
  const char* allocating = "Unable to allocate result item";  // the detail, should memory run out
  std::string_view data_key = {};
};

// Barcodes.
extern const BuiltinSet kAUSBAR, kGBRBAR, kNLDBAR, kSGFBAR, kUSABAR, kUSAIMB;
// How well an address matches the data.
extern const BuiltinSet kGBRQAL, kUSAQAL;
// What the engines found about an address.
extern const BuiltinSet kGBRABS, kGBRGSF, kGBRMPS, kGBRMSS, kGBRMOR, kGBRABC, kGBRNCA, kGBRUSS,
    kGBRTPS, kGBRFPS, kGBRTBR, kAUSMOR;
extern const BuiltinSet kGBRNYB, kUSAVMA, kCANVMA, kFRXVMA;
extern const BuiltinSet kUSADPV, kUSALAC, kUSASTE, kUSANCA;

// --- For the client

// That of the first key; an empty one where a caller knows only positions.
const UFElementData& AddressOf(std::span<const AddenzaLookupKey> keys);

AddenzaSetDef DescribeBuiltinSet(const BuiltinSet& set);
const BuiltinSet* FindBuiltinSet(std::string_view code);
// What the server answers of some sets has gaps, which the built-in set of the same code fills.
// Null for all other sets.
const BuiltinSet* FindCompletion(const AddenzaSetDef& served);

// Adds the built-in sets that go with the data of the map, unless there is one of the same code.
void DC2AddBuiltinSets(const HKDataMap_t& map, std::vector<AddenzaSetDef>& sets);
// Adds the sets that the settings of the data sets define: they show values that additional data
// give to an address.
[[nodiscard]] KXStatus DC2AddSettingsSets(const DDFInstance& settings, const HKDataMap_t& map,
                                          std::vector<AddenzaSetDef>& sets);

// These two functions fill in a result that names its set. Values that the server gave to a
// built-in set stay.
void AnswerBuiltinSet(const BuiltinSet& set, std::span<const AddenzaLookupKey> keys,
                      std::shared_ptr<void>& kept, AddenzaSetResult& result);
void DC2SettingsSetResult(const UFElementData& data, AddenzaSetResult& result);

}  // namespace addenza
