// One line of addresses, taken apart:
//   L21:Anytown\Newtown; S11:High^Street; P11:{2..20/2}; A11:1A,1B  +GBRGRD.EASTING=5321 !mark=1
//
// Elements are written with their codes. In their texts "\" begins another group of names, "/"
// another form of the name, "^" the next part of it; doubled they stand for themselves, as do
// ";", "=" and braces. "Broadway^ ^N" has an empty part, where the type of the street would stand.
// A line that begins with ";" takes over, from the line before, what stands above its own first
// element in the order of the levels.
//
// Runs of premises: {2..20/2} every second number, {002..020/2} with three digits, {A..F}, {1..}
// without an end; texts may stand around them. {1..9 first=1//2 last=1//2} has fractions at its
// ends, {2..8 suffix=A} a suffix. Several on one line run in parallel and become one element.
//
// D11 is an item of the set that the settings define with ObjDPSetCode, the one of LEVEL:1 and
// TAG:1. It belongs to the whole address, never to a run.
//
// A11 is the code of the address; for a run one for each member, separated by commas, and no
// address may then lie below the run. Behind the elements come values for the files of extra data,
// "+SET.FIELD=value", keys, "+SET=key", and flags: "!id=G" (or L) ends the line in a delivery id,
// "!mark=1,200" sets bits of the level flags.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/element_data.h"
#include "tools/lldbuild/element_order.h"

namespace lldbuild {

struct FieldValue {
  std::string_view set, field;  // of the text that was parsed; a key has no field
  std::string value;
};

struct AddressLine {
  // The elements at each place of the order; none: nothing there.
  std::array<LL2Data, ElementOrder::kMaxPlaces> places;
  size_t first_own = 0;            // the places before are those of the line before
  std::vector<uint8_t> ancillary;  // the address's code as the data files hold it
  char delivery_id = 0;
  uint16_t marks = 0;
  std::vector<FieldValue> values;

  bool Has(size_t place) const { return !places[place].objects.empty(); }
};

class AddressParser {
 public:
  AddressParser(const ElementOrder& order, datafiles::CodeScheme scheme)
      : order_(order), scheme_(scheme) {}

  // The line holds what the last call left there. It is spoilt by an error.
  void Parse(std::string_view text, AddressLine& line);

 private:
  struct Element {
    DDFElementCode code;
    uint8_t place;
    std::string_view text;
  };

  std::string_view CutTail(std::string_view text, AddressLine& line) const;
  void ReadElement(std::string_view written);
  void AddElements(AddressLine& line);
  uint32_t AddRange(AddressLine& line);
  void SetAncillary(uint32_t members, AddressLine& line) const;

  const ElementOrder& order_;
  datafiles::CodeScheme scheme_;
  std::vector<Element> elements_, runs_;  // of the line being parsed
  std::vector<Element> defined_;          // items of the set that the settings define
  std::string_view code_;
  bool has_line_before_ = false;
};

}  // namespace lldbuild
