// Extra data that an outside engine completes (outside_lookup.h). The file is a generic one whose
// first values are what the engine must be told of an address; the address tree adds postcode and
// numbers, and the engine's answers fill the remaining values of the first line.
#pragma once

#include <memory>
#include <string>

#include "engine/datafiles/search_instance.h"
#include "engine/format/addenza/resources/generic_resource.h"
#include "engine/format/addenza/resources/outside_lookup.h"

namespace addenza {

class ExternalResource : public AddenzaLookupResource {
 public:
  [[nodiscard]] KXStatus Open(const SetContext& set, AddenzaSetDef& definition) override;
  [[nodiscard]] KXStatus Lookup(const SetContext& set, const AddenzaSetDef& definition,
                                std::span<const WD2RefEntry> entries, const AddressKey& address,
                                std::vector<AddenzaResultLine>& lines) override;

 private:
  [[nodiscard]] KXStatus OpenTree(const HKHDataSet& base, const std::string& additional);
  [[nodiscard]] KXStatus ReadAddress(const HKHDataSet& base, const AddressKey& address,
                                     LL2Data* data);

  GenericResource stored_;
  OutsideEngine engine_;
  // References number the positions of an additional set as if it were the only one, so the tree
  // has at most one.
  std::unique_ptr<LL2Search> tree_;
  std::string additional_;
};

}  // namespace addenza
