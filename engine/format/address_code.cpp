/*
 * Finds the scheme by which a data set writes its address codes and has the datafiles code make
 * the text. A short table of data sets is asked first, then the numeric scheme in the common
 * record of the instance. The door at the end passes the text on.
 */
#include "engine/format/address_code.h"

#include "engine/format/instance.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using datafiles::CodeScheme;

struct DataSetScheme {
  std::string_view data_set;
  CodeScheme scheme;
};
constexpr DataSetScheme kSchemes[] = {
    {"GBR", CodeScheme::kSuffix},          {"WLS", CodeScheme::kSuffix},
    {"GBA", CodeScheme::kSuffixAndNumber}, {"AUS", CodeScheme::kIdentifier},
    {"AUE", CodeScheme::kIdentifier},
};

}  // namespace

AddressCodeRules FindAddressCodeRules(const FMTInstance& instance) {
  for (const DataSetScheme& entry : kSchemes) {
    // The table wins over the common record. Its entries leave parameter at 0; only the numeric
    // scheme brings its own.
    if (kernel::EqualNoCase(entry.data_set, instance.data_map->base->name)) return {entry.scheme};
  }
  const DDFCommonRecord::NumericScheme& numeric = instance.common->numericScheme;
  if (numeric.name == "Numeric") return {CodeScheme::kNumeric, numeric.parameter};
  return {};
}

std::string AddressCode(const FMTInstance& instance, const UFElementData& data, uint16_t variant) {
  std::string text;
  const AddressCodeRules rules = FindAddressCodeRules(instance);
  (void)datafiles::CodeText(data, rules.scheme, variant, rules.parameter, &text);  // may have none
  return text;
}

}  // namespace format

KXStatus FMTDispatch(FMTCodeText& request) {
  return kernel::AtDoor([&] {
    // A missing code is no error here: the status is 0 and the text is empty.
    request.text = format::AddressCode(*request.instance, *request.data, request.variant);
    return 0;
  });
}
