// The door of the data-set settings: what a data set says about itself, as typed records.
//
//   DDFCreateInstance create{.data = ini};
//   if (KXStatus status = DDFDispatch(create); status < 0) return status;
//   DDFGetRecord<DDFCommonRecord> common{.instance = create.instance.get()};
//   if (KXStatus status = DDFDispatch(common); status < 0) return status;
//   if (common.record->expandRanges) ...
//
// The records stand in headers of their own, one for each family. A record is parsed and checked
// whole at its first request and then shared by the whole process; a setting that breaks its rules
// gives -4785 with the name of its key. Records own all their texts and outlive the instance that
// gave them. Nothing needs closing: instances and records go with their last pointer.
#pragma once

#include <memory>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "kernel/ini/ini.h"

inline constexpr KXStatus kInvalidSetting = -4785;
inline constexpr KXStatus kInvalidRule = -4786;
inline constexpr KXStatus kAmbiguousRule = -4789;

// The texts that one caller reads, and how. It never changes, so threads may share it.
struct DDFInstance;

struct DDFCreateInstance {
  KXIni data = {};       // what the data set says of itself
  KXIni overrides = {};  // a configuration whose sections for data sets go first, or none
  // The caller's own sections there are [overrideText.Velmora] and so on, before
  // [Override.Velmora].
  std::string overrideText = {};
  std::string language = {};  // three digits, tried in front of every key; or empty
  // Gets the names of all keys that are looked for, whether they are there or not. For one thread,
  // and while the instance lives.
  std::set<std::string>* asked = nullptr;

  std::shared_ptr<const DDFInstance> instance = {};
};
[[nodiscard]] KXStatus DDFDispatch(DDFCreateInstance& request);

// Where a setting stands, as the text names it, or where it was expected.
struct DDFSettingPlace {
  std::string section, key;
};

// The record of a type, e.g. DDFGetRecord<DDFCommonRecord>. Equal requests share one record.
template <typename Record, typename Pointer = std::shared_ptr<const Record>>
struct DDFGetRecord {
  const DDFInstance* instance = nullptr;
  std::string name = {};         // the section of an Addenza or suppression set
  std::string dataMap = "Base";  // for the element table: see settings::DataMapSection
  bool uncertified = false;      // the keys for uncertified use go first

  Pointer record = {};
  DDFSettingPlace refused = {};  // the setting that is to blame when there is no record
};
template <typename Record>
[[nodiscard]] KXStatus DDFDispatch(DDFGetRecord<Record>& request);

// A record parsed for this caller alone, who may change it.
template <typename Record>
using DDFGetPrivateRecord = DDFGetRecord<Record, std::unique_ptr<Record>>;
template <typename Record>
[[nodiscard]] KXStatus DDFDispatch(DDFGetPrivateRecord<Record>& request);

// The lines of one key as they stand; none when the key is absent.
struct DDFRawValues {
  const DDFInstance* instance = nullptr;
  std::string section = {};
  std::string key = {};

  std::vector<std::string> values = {};
};
[[nodiscard]] KXStatus DDFDispatch(DDFRawValues& request);

namespace settings {

// The section that describes a data map, by the identifiers of its additional data sets.
std::string DataMapSection(std::span<const std::string> additional_sets);

// For callers who keep the record and nothing else: Fetch({.instance = data_set}, common_). After
// an error they still have the one of before.
template <typename Record>
[[nodiscard]] KXStatus Fetch(DDFGetRecord<Record> request, std::shared_ptr<const Record>& record) {
  RETURN_IF_ERROR(DDFDispatch(request));
  record = std::move(request.record);
  return 0;
}

}  // namespace settings
