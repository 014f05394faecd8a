/*
 * Turns the name of a set's resource into a new object that understands its records: MakeResource
 * compares the beginning of the name with a table of prefixes and calls the maker beside the one
 * that fits.
 */
#include "engine/format/addenza/resources/resource.h"

#include "engine/format/addenza/resources/external_resource.h"
#include "engine/format/addenza/resources/generic_resource.h"
#include "engine/format/addenza/resources/grid_resource.h"

namespace addenza {
namespace {

template <typename Resource>
std::unique_ptr<AddenzaLookupResource> Make() {
  return std::make_unique<Resource>();
}

struct ResourceKind {
  std::string_view prefix;
  std::unique_ptr<AddenzaLookupResource> (*make)();
};
// No prefix begins another, so the order is free.
constexpr ResourceKind kKinds[] = {{"GEN-", Make<GenericResource>},
                                   {"3PT-", Make<ExternalResource>},
                                   {"GRD-", Make<GridResource>}};

}  // namespace

std::unique_ptr<AddenzaLookupResource> MakeResource(std::string_view name) {
  for (const ResourceKind& kind : kKinds) {
    if (name.starts_with(kind.prefix)) return kind.make();
  }
  return nullptr;
}

}  // namespace addenza
