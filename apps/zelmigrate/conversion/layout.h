// One old layout on its way into the new configuration: where it is read and written, and what its
// lines have shown so far, which its options depend on.
//
// An old layout is a section such as this; the new one has its data mapping's id before each key.
//
//   [Main]                          [Imported-Main]
//   AddressLines=2                  GBNAddressLineCount=2
//   Line1=PERS~T F S~               GBNAddressLine1=N23,N21,N11
//   Line2=NUMB THOR                 GBNAddressLine2=P11,S11
#pragma once

#include <string>
#include <vector>

#include "apps/zelmigrate/conversion/log.h"
#include "kernel/ini/ini.h"
#include "kernel/ini/section_values.h"

namespace migration {

// The data sets that a layout needs, as bits.
enum DataSet : uint16_t {
  kAddresses = 1,
  kBusiness = 2,
  kNames = 4,
  kGas = 8,
  kElectricity = 0x10,
  kOtherSet = 0x8000,
};

// The most that the old programs read of a line, an element list or a comment.
inline constexpr size_t kLongestOldValue = 511;

// The old setting NoCounty: when the county is left out of an address.
enum class NoCounty { kNever, kAlways, kIfOptional };

// The old setting ConvertNIGrids: what became of Northern Irish grid references.
enum class IrishGrids { kIrishGrid, kConverted, kOldFormat };

struct Layout {
  // From the old section alone; empty when absent.
  std::string Read(const std::string& key);
  // The same, but [KXDefault] speaks for a section that lacks the key.
  std::string ReadInherited(const char* key);
  bool Has(const std::string& key);
  bool IsOn(const char* key);
  int32_t Number(const char* key);
  // A line or a list of elements. One that is too long for the old programs is cut, with an error.
  std::string ReadElements(const std::string& key);
  // The lines behind "DataSets=Yes", in capitals: "DATASET:GRID", "FORMAT:LAND".
  std::vector<std::string> DataSetLines();
  // The keys of the old section that nobody has asked for.
  std::vector<std::string> UnreadKeys() const;

  // Behind the prefix. A failure is an error in the log.
  void Write(const std::string& key, const std::string& value);
  void WriteFlag(const std::string& key, bool value);
  void Remove(const std::string& key);
  // With all lines of the value. An empty or missing one becomes the fallback, unless that is null.
  void Copy(const std::string& old_key, const std::string& key, const char* fallback);
  // Without the prefix: a setting for every data mapping.
  void WriteSetting(const std::string& key, const std::vector<std::string>& lines);

  KXIni& input;  // without fall-back to [KXDefault], like the output
  KXIni& output;
  Log& log;
  const std::string old_section;
  std::string new_section = {};
  std::string prefix = {};

  uint16_t address_lines = 0, addenza_lines = 0;
  uint16_t data_sets = 0;
  NoCounty no_county = NoCounty::kNever;
  IrishGrids irish_grids = IrishGrids::kOldFormat;
  bool has_land_format = false;

  // A new layout gives a forename either whole or as its initial: the first one asked for holds.
  bool has_forename = false, has_forename_initial = false;
  bool has_second_initial = false;
  bool has_department = false;  // it stands behind the organisation, as it always did
  char after_initial = 0, after_surname = 0;
  std::string extras = {};  // the elements that were marked with X, each with a blank behind it

  kernel::NameSet read_keys = {};
};

}  // namespace migration
