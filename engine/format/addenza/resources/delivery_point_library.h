// The post office's library that says whether United States mail reaches an address (DPV).
// Customers license it and install it themselves; it is bound when it is wanted.
//
//   BDWStart start{.data_directory = directory, .library = "dpv_lookup.dll"};
//   RETURN_IF_ERROR(BDWDispatch(start));
//   return BDWDispatch(BDWSearch{start.opened.get(), &record});
//
// The library serves the whole process and holds the tables of one directory at a time. A start
// with another directory takes it from those who use the first: their searches fail with -3485
// until they start again.
#pragma once

#include <array>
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

// A question and its answer, as the set of extra data has them.
struct OutsideRecord {
  // The texts, in the order of the set's fields.
  enum Slot : size_t {
    // From the set's file.
    kRecordType,
    kUniqueZip,
    kMilitaryZip,
    kNotDeliverable,
    kReturnCode,
    // From the address.
    kZip,
    kAddOn,
    kPrimaryNumber,
    kSecondaryAbbreviation,
    kSecondaryNumber,
    kDeliveryPoint,  // with its check digit
    // From the engine, one letter each, or nothing; the footnotes have up to six.
    kCmra,  // mail goes to an agency that receives it for others
    kVacant,
    kConfirmation,
    kFootnotes,
    kPbsa = 17,  // the street address of a post office box
    kSlots = 19,
  };

  // Bits of `flags`, which become those of the result line.
  static constexpr uint32_t kLookedUp = 0x4;
  static constexpr uint32_t kConfirmed = 0x10;
  static constexpr uint32_t kIsVacant = 0x20;
  static constexpr uint32_t kConfirmedWithoutUnit = 0x100;  // its number is wrong or missing
  static constexpr uint32_t kIsMailAgency = 0x400;

  std::array<std::string, kSlots> slots = {};
  std::string private_mailbox = {};
  uint32_t flags = 0;
};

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
  addenza::OutsideRecord* record;  // answered in its place
};
[[nodiscard]] KXStatus BDWDispatch(const BDWSearch& request);
