// The post office's library that says whether United States mail reaches an address (DPV).
// Customers license it and install it themselves; it is bound when it is wanted.
//
//   BDWStart start{.data_directory = directory, .library = "dpv_lookup.dll"};
//   RETURN_IF_ERROR(BDWDispatch(start));
//   BDWSearch search{.library = start.opened.get(), .zip = "12345", ...};
//   return BDWDispatch(search);
//
// The library serves the whole process and holds the tables of one directory at a time. A start
// with another directory takes it from those who use the first: their searches fail with -3485
// until they start again.
#pragma once

#include <memory>
#include <string>

#include "kernel/date.h"
#include "kernel/types.h"

namespace addenza {

class DeliveryPointLibrary;

inline constexpr KXStatus kLibraryMissing = -3480;
inline constexpr KXStatus kFunctionMissing = -3481;
inline constexpr KXStatus kFunctionFailed = -3482;
inline constexpr KXStatus kLookupFailed = -3483;
inline constexpr KXStatus kDeliveryPointsUpdating = -3485;

}  // namespace addenza

struct BDWStart {
  enum class Memory : uint8_t { kNone, kPartial, kFull };

  std::string data_directory = {};  // its directory "dpv" holds the tables
  // File or directory. Without an absolute path it is in the program's directory.
  std::string library = {};
  Memory memory = Memory::kNone;  // how much of the tables stays in memory

  // The last one to go closes the tables.
  std::shared_ptr<addenza::DeliveryPointLibrary> opened = {};
  KXDate data_date = {};
  std::string library_version = {};
};
[[nodiscard]] KXStatus BDWDispatch(BDWStart& request);

struct BDWSearch {
  addenza::DeliveryPointLibrary* library;
  std::string zip = {};
  std::string add_on = {};
  std::string delivery_point = {};  // with its check digit
  std::string primary_number = {};
  std::string secondary_abbreviation = {};
  std::string secondary_number = {};
  std::string private_mailbox = {};
  char record_type = 'H';  // one of FGHPRS
  bool unique_zip = false;
  bool military_zip = false;
  bool not_deliverable = false;
  bool add_on_matched = false;

  // One letter each, or empty.
  std::string cmra = {};  // mail goes to an agency that receives it for others
  std::string vacant = {};
  std::string confirmation = {};
  std::string pbsa = {};  // the street address of a post office box
  std::string footnotes = {};
};
[[nodiscard]] KXStatus BDWDispatch(BDWSearch& request);
