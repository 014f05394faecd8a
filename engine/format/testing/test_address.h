// Addresses of any country for tests, without installed data:
//
//   TestAddress("S11=Main^Street; P11=12 pos=1234 anc=1B; C11=SW1A 1AA")
//
// Behind a text may stand, in this order, what its level says:
//   pos=1234   the data position
//   anc=1B     the ancillary bytes, hexadecimal
//   flags=200  wAdsFlags, hexadecimal
//   match=1    which name of the text the search matched
// Texts are written as for TestRecord; "|" is where a retained text may go on in the next line.
// The letters E and D are the findings of the engines (16) and the values of settings-defined extra
// data (12).
#pragma once

#include <charconv>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/testing/test_record.h"
#include "kernel/text/text.h"

namespace format {

// Cuts " key=value" from the end of the entry; an absent one gives nothing.
inline std::string_view TakeTestOption(std::string_view& entry, std::string_view key) {
  const size_t place = entry.rfind(" " + std::string(key) + "=");
  if (place == std::string_view::npos) return {};
  const std::string_view value = entry.substr(place + key.size() + 2);
  entry = entry.substr(0, place);
  return value;
}

inline uint32_t TestNumber(std::string_view text, int base, uint32_t fallback = 0) {
  std::from_chars(text.data(), text.data() + text.size(), fallback, base);
  return fallback;
}

inline UFElementData TestAddress(std::string_view elements) {
  UFElementData data;
  for (std::string_view entry : kernel::Split(elements, ';')) {
    const auto match = TestNumber(TakeTestOption(entry, "match"), 10, datafiles::kUnmatched);
    datafiles::LevelData level;
    level.wAdsFlags = static_cast<uint16_t>(TestNumber(TakeTestOption(entry, "flags"), 16));
    std::vector<uint8_t> ancillary;
    for (std::string_view bytes = TakeTestOption(entry, "anc"); bytes.size() >= 2;) {
      ancillary.push_back(static_cast<uint8_t>(TestNumber(bytes.substr(0, 2), 16)));
      bytes.remove_prefix(2);
    }
    level.dwPos = TestNumber(TakeTestOption(entry, "pos"), 10);

    const size_t equals = std::min(entry.find('='), entry.size());
    std::string code(entry.substr(0, equals));
    DDFElementCode element;
    if (DDFObjectFromLetter(code[0]) < 0) {
      const auto object = static_cast<uint16_t>(kObjectLetters.find(code[0]));
      code[0] = kObjectLetters[datafiles::kPremise];
      DDFParseElement(code, element);
      element.object = object;
    } else {
      DDFParseElement(code, element);
    }
    std::string text = datafiles::TestText(entry.substr(std::min(equals + 1, entry.size())));
    std::replace(text.begin(), text.end(), '|', '\x14');
    UFAddElement(data, element, text, static_cast<uint16_t>(match), level, ancillary);
  }
  return data;
}

}  // namespace format
