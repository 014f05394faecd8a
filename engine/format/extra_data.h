// Extra data items ("GBRGRD.Easting") as formatting sees them. They come in sets; which sets there
// are, and their values for an address, is known to an AddenzaClient, which formatting is given and
// never makes itself.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/data_ref.h"
#include "engine/datafiles/records/element_data.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/types.h"

// One item of a set.
struct AddenzaFieldDef {
  // Bits of `flags`, whose highest byte formatting passes on, and of AddenzaFieldValue::flags.
  static constexpr uint32_t kMarked = 0x1;  // what that means depends on the set
  static constexpr uint32_t kNotAvailable = 0x10000;
  static constexpr uint32_t kDate = 0x1000000;         // eight digits: year, month, day
  static constexpr uint32_t kBarcode = 0x2000000;      // each character stands for bars
  static constexpr uint32_t kSuppression = 0x4000000;  // says something against using the address

  std::string name = {};  // "Easting"
  std::string description = {};
  uint32_t length = 0;  // of the longest value
  uint32_t flags = 0;
  std::string format = {};  // picture of its values, or empty
  bool settings_only = false;
  uint16_t level = 0, tag = 0;  // of sets that settings define: where it comes from, from 1
  std::string group = {};       // of items that are shown together, or empty
};

struct AddenzaSetDef {
  std::string code = {};  // "GBRGRD"
  std::string description = {};
  std::vector<AddenzaFieldDef> fields = {};
  std::string data_key = {};
  const HKHDataSet* data_set = nullptr;
};

struct AddenzaFieldValue {
  const AddenzaFieldDef* field = nullptr;  // null for a value that the set does not define
  std::string text = {};
  uint32_t flags = 0;
};
struct AddenzaResultLine {
  std::vector<AddenzaFieldValue> values = {};
  uint32_t flags = 0;
};
struct AddenzaSetResult {
  const AddenzaSetDef* set = nullptr;
  KXStatus status = 0;  // of this set alone
  std::vector<AddenzaResultLine> lines = {};
};

// One address whose extra data is wanted. All but the reference counts in a lookup's first key
// only.
struct AddenzaLookupKey {
  std::span<const uint32_t> positions = {};  // look there instead of where the references say
  const UFElementData* data = nullptr;
  int32_t sub_item = -1;  // member of a run of premises, from 0; references that name one go first
  std::string selection = {};
  const LL2DataRef* reference = nullptr;
};

// The sets of one data map, some of them open.
class AddenzaSets {
 public:
  virtual ~AddenzaSets() = default;

  // Valid until the next List.
  virtual std::span<const AddenzaSetDef> Definitions() const = 0;
  // Asks again which sets there are. Open sets stay open while they are among them.
  [[nodiscard]] virtual KXStatus List() = 0;
  // Codes are compared without case. Opening an open set changes nothing.
  [[nodiscard]] virtual KXStatus Open(const std::string& code) = 0;
  [[nodiscard]] virtual KXStatus Close(const std::string& code) = 0;
  virtual bool IsOpen(const std::string& code) const = 0;
  // Values from all open sets, and with `suppression` from those that speak against an address,
  // which have no definition but their code. All stay valid until the next lookup or List.
  [[nodiscard]] virtual KXStatus Lookup(std::span<const AddenzaLookupKey> keys, bool suppression,
                                        std::span<const AddenzaSetResult>* results) = 0;
};

class AddenzaClient {
 public:
  virtual ~AddenzaClient() = default;

  // All sets of the map, none of them open yet.
  [[nodiscard]] virtual KXStatus CreateSets(const HKDataMap_t& map, const std::string& language,
                                            std::unique_ptr<AddenzaSets>* sets) = 0;
  // Only their definitions.
  [[nodiscard]] virtual KXStatus DescribeSets(const HKDataMap_t& map, const std::string& language,
                                              std::vector<AddenzaSetDef>* sets) = 0;
};
