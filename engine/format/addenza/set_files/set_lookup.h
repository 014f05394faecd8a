// The door of the extra data files: what the Addenza and suppression sets of a data map hold for an
// address. One thread at a time uses an instance.
//
//   WD2CreateInstance create{.map = map, .configuration = environment->configuration};
//   RETURN_IF_ERROR(WD2Dispatch(create));
//   WD2OpenSet open{.instance = create.instance.get(), .data_set = data_set};
//   RETURN_IF_ERROR(WD2Dispatch(open));
//   WD2Lookup lookup{.instance = create.instance.get(), .address = &address};
//   RETURN_IF_ERROR(WD2Dispatch(lookup));
//   for (const AddenzaSetResult& result : lookup.results) ...
#pragma once

#include <memory>
#include <span>
#include <string>

#include "engine/format/addenza/address_key.h"
#include "engine/format/extra_data.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/ini/ini.h"

class WD2Instance;
class WD2Set;

namespace addenza {

struct CloseInstance {
  void operator()(WD2Instance* instance) const;
};
using OwnedInstance = std::unique_ptr<WD2Instance, CloseInstance>;

}  // namespace addenza

struct WD2CreateInstance {
  std::shared_ptr<const HKDataMap_t> map = {};
  KXIni configuration = {};   // of the server, for libraries that complete a set
  std::string language = {};  // three digits, which choose among the texts of a set

  addenza::OwnedInstance instance = {};
};
[[nodiscard]] KXStatus WD2Dispatch(WD2CreateInstance& request);

// Finds a set of the map and opens its file; -2305 when that is open. Sets without a file, which
// an engine works out, have only a definition.
struct WD2OpenSet {
  WD2Instance* instance = nullptr;
  const HKHDataSet* data_set = nullptr;

  WD2Set* set = nullptr;                      // belongs to the instance
  const AddenzaSetDef* definition = nullptr;  // likewise; replaced when a new file has come
};
[[nodiscard]] KXStatus WD2Dispatch(WD2OpenSet& request);

struct WD2CloseSet {
  WD2Set* set = nullptr;
};
[[nodiscard]] KXStatus WD2Dispatch(const WD2CloseSet& request);

// The definition of a set whose file can be used. Leaves it open or closed, as it was.
struct WD2DescribeSet {
  WD2Instance* instance = nullptr;
  const HKHDataSet* data_set = nullptr;

  const AddenzaSetDef* definition = nullptr;  // belongs to the instance
};
[[nodiscard]] KXStatus WD2Dispatch(WD2DescribeSet& request);

// Makes all sets of the map known, and none open.
struct WD2RegisterSets {
  WD2Instance* instance = nullptr;
};
[[nodiscard]] KXStatus WD2Dispatch(const WD2RegisterSets& request);

// Goes on with the sets of the same names in another map, and opens them. Sets that it lacks end.
struct WD2ChangeMap {
  WD2Instance* instance = nullptr;
  std::shared_ptr<const HKDataMap_t> map = {};
};
[[nodiscard]] KXStatus WD2Dispatch(WD2ChangeMap& request);

// A result for each open set, in the order in which they became known. They stay until the next
// request to the instance.
struct WD2Lookup {
  WD2Instance* instance = nullptr;
  const addenza::AddressKey* address = nullptr;

  std::span<const AddenzaSetResult> results = {};
};
[[nodiscard]] KXStatus WD2Dispatch(WD2Lookup& request);

// A lookup that also asks all suppression sets that are known, which are open only meanwhile; -2303
// when there is none.
struct WD2SuppressionLookup {
  WD2Instance* instance = nullptr;
  const addenza::AddressKey* address = nullptr;

  std::span<const AddenzaSetResult> results = {};
};
[[nodiscard]] KXStatus WD2Dispatch(WD2SuppressionLookup& request);
