// An address of the data as someone would type it. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/settings.h"
#include "kernel/text/scanning.h"

namespace catalogue {

// The elements that the data set prints, in its order; the house number stands with its street.
inline std::string LineOf(const LL2Data& address, const DDFInstance* settings) {
  using namespace datafiles;
  DDFGetRecord<DDFLayoutRules> rules{settings};
  DDFGetRecord<DDFCommonRecord> common{settings};
  EXPECT_EQ(0, DDFDispatch(rules));
  EXPECT_EQ(0, DDFDispatch(common));
  std::string line;
  DDFElementCode before;
  bool follows_number = false;
  for (const settings::OrderEntry& entry : rules.record->variations.at(0).orders.normal) {
    const DDFElementCode code = {entry.element.object, entry.element.level, entry.element.tag};
    std::string text(ElementName(address, code));
    if (text.empty() || code == before || code.object > kName) continue;
    std::ranges::replace(text, kNextItem, ' ');
    if (code.object == kPoBox) text = common.record->poBoxTypes.at(code.tag).name + " " + text;
    const bool is_number = code == DDFElementCode{kPremise, 0, 0} && kernel::HasDigit(text);
    const bool joins = (follows_number && code.object == kStreet) ||
                       (before.object == kStreet && is_number) ||
                       (before.object == kName && code.object == kName);
    const bool is_plus_four = code.object == kPostcode && code.level > 0;
    line += (line.empty() ? "" : is_plus_four ? "-" : joins ? " " : ", ") + text;
    before = code;
    follows_number = is_number;
  }
  return line;
}

}  // namespace catalogue
