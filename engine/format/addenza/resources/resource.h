// The three ways in which files of extra data are understood: "GEN-" lists of values, "GRD-" grid
// references, "3PT-" data that another library completes. The beginning of the name in a file says
// which one it needs. A resource is told the bits that a file holds for an address; finding them is
// not its business.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/addenza/address_key.h"
#include "engine/format/addenza/set_files/set_file.h"
#include "engine/format/extra_data.h"
#include "kernel/bytes.h"
#include "kernel/ini/ini.h"

// The records of an address in one set, one behind the other. There are several entries when an
// address was found in several ways; an entry without bits has found nothing.
struct WD2RefEntry {
  std::vector<uint32_t> positions = {};
  int32_t sub_item = -1;
  BitWriter records = {};

  void Clear() {
    positions.clear();
    sub_item = -1;
    records.Clear();
  }
};

namespace addenza {

// The set that a resource serves. All of it stays while the resource runs; between two calls the
// file may have been closed and opened again.
struct SetContext {
  const SetFile& file;
  const HKHDataSet& data_set;
  const std::string& language;  // three digits or empty
  const KXIni& configuration;   // of the server; copy it to read it
};

}  // namespace addenza

class AddenzaLookupResource {
 public:
  virtual ~AddenzaLookupResource() = default;

  // Called once, before all else. Reads what the file says of its records and fills in the
  // definition's description and fields.
  [[nodiscard]] virtual KXStatus Open(const addenza::SetContext& set,
                                      AddenzaSetDef& definition) = 0;
  // Adds the lines of an address, whose values name the definition's fields; -2302 for none.
  [[nodiscard]] virtual KXStatus Lookup(const addenza::SetContext& set,
                                        const AddenzaSetDef& definition,
                                        std::span<const WD2RefEntry> entries,
                                        const addenza::AddressKey& address,
                                        std::vector<AddenzaResultLine>& lines) = 0;
};

namespace addenza {

// By the beginning of the name, e.g. "GEN-GBREMN"; null for an unknown one.
std::unique_ptr<AddenzaLookupResource> MakeResource(std::string_view name);

}  // namespace addenza
