// The section of a layout, with a prefix for some keys, and an address on its lines. The data set
// has extra data.
#include <cstdlib>
#include <string_view>

#include "engine/format/test_formatter.h"

namespace {

constexpr char kRules[] = R"(ElementDefinitions=Nothing
+Building,P12,P11
+GS12Rest,C11
SpecialAbbrevs=[A]
+M,Street,St
SpecialAbbreviationRules=1
SpecialAbbreviationRule1=*;0;A
VariationCount=2
[Variation1]
DefaultItemOrder=O11,P12,P11&S11,C11
ElementSeparator={, }P11{, ^ }
[Variation2]
SecondaryItems=S11
)";

format::TestFormatter& Formatter() {
  static format::TestFormatter formatter(std::string(format::kTestElements) + kRules);
  static const bool created = [] {
    AddenzaSetDef& set = formatter.addenza->sets.emplace_back();
    set.code = "GRD";
    set.fields.resize(2);
    set.fields[0].name = "East";
    set.fields[0].group = "a,b";
    set.fields[1].name = "North";
    set.fields[1].flags = AddenzaFieldDef::kNotAvailable;
    return formatter.Create() == 0;
  }();
  if (!created) std::abort();
  return formatter;
}

UFElementData Address() {
  UFElementData data;
  UFAddElement(data, {datafiles::kOrganisation, 0, 0}, "Merrow Ltd");
  UFAddElement(data, {datafiles::kPremise, 0, 1}, "Rose Cottage\x0BThe Old House");
  UFAddElement(data, {datafiles::kPremise, 0, 0}, "12");
  UFAddElement(data, {datafiles::kStreet, 0, 0}, "High\x11Street\x05Main\x14Street", 1);
  UFAddElement(data, {datafiles::kPostcode, 0, 0}, "AB1 2CD");
  return data;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  format::TestFormatter& formatter = Formatter();
  const std::string_view keys(reinterpret_cast<const char*>(data), size);
  if (formatter.Load(keys, FMTPurpose::kAddress, "P") != 0) return 0;
  for (const FMTLayoutItem& item : formatter.layout->items) {
    if (item.first_line > item.last_line || item.last_line >= formatter.layout->lines.size()) {
      std::abort();
    }
  }
  UFElementData address = Address();
  KXFAddr lines;
  FMTDispatch(FMTFormatAddress{.instance = formatter.instance.get(),
                               .layout = formatter.layout.get(),
                               .data = &address,
                               .address = &lines});
  return 0;
}
