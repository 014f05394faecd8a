// The section of a layout, with a prefix for some keys, and an address on its lines. The data set
// has extra data.
#include <cstdlib>
#include <string_view>

#include "engine/format/testing/test_formatter.h"

namespace {

// Keys from the input are loaded over these fixed rules, and a fixed address is formatted with the
// layout that results. The formatter is built once and serves every input, so Load has to come
// before Format each time. A layout that Load refuses ends the run. For one it accepts, the line
// ranges of the items must be in order and inside the layout, formatting must succeed, and no line
// of the address may exceed its width.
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
EvenFill=Yes
BreakElements=O11,P11
RetentionItemOrder=O11,U11,P11&S11,C11
)";

format::TestFormatter& Formatter() {
  static format::TestFormatter formatter(format::TestElements() + kRules);
  // Being a static, this runs once, on the first call, and after the formatter above it is
  // constructed.
  static const bool created = [] {
    AddenzaSetDef& set = formatter.addenza->sets.emplace_back();
    set.code = "GRD";
    set.fields.resize(2);
    set.fields[0].name = "East";
    set.fields[0].group = "a,b";
    set.fields[1].name = "North";
    set.fields[1].flags = AddenzaFieldDef::kNotAvailable;
    // The result keeps the addresses of the set and its first field, so the fields are resized
    // before this and must not be resized later.
    formatter.addenza->results = {{&set, 0, {{{{&set.fields[0], "5321"}}}}}};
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
  UFAddElement(data, {datafiles::kUnplaced, 0, 0}, "Third floor\x14West wing\x14Room 7");
  return data;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  format::TestFormatter& formatter = Formatter();
  const std::string_view keys(reinterpret_cast<const char*>(data), size);
  // A size of 8 gives a picklist layout, 9 an address layout.
  const FMTPurpose purpose = size % 4 == 0 ? FMTPurpose::kPicklist : FMTPurpose::kAddress;
  if (formatter.Load(keys, purpose, "P") != 0) return 0;
  const FMTLayoutSpec& layout = *formatter.layout;
  uint16_t reached = 0;
  for (size_t i = 0; i < layout.items.size(); ++i) {
    const FMTLayoutItem& item = layout.items[i];
    // Items from this index on are ordered by themselves, so the line reached starts again at 0.
    if (i == layout.frames) reached = 0;
    // An item may share the last line of the one before it but not end above it: with 2 reached,
    // an item from 1 to 1 aborts, one from 1 to 2 passes.
    if (item.last_line < std::max(item.first_line, reached) ||
        item.last_line >= layout.lines.size()) {
      std::abort();
    }
    reached = item.last_line;
  }
  if (formatter.Format(Address()) != 0) std::abort();
  for (size_t line = 0; line < layout.lines.size(); ++line) {
    if (formatter.address.lines[line].text.size() > layout.lines[line].width) std::abort();
  }
  return 0;
}
