// The input layout: which elements each line of the caller's input may hold.
//
//   InputLineCount=3
//   InputLine1=P00,S00,#House and street
//   InputLine2=L21
//   InputLine3=C11
//
// A field is an element code of three characters, a remark behind "#", or the name of an extended
// barcode item. A line without elements, and every line beyond the count, may hold anything.
#pragma once

#include <string>
#include <vector>

#include "engine/settings/records/element_table.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/tokeniser/token_items.h"
#include "kernel/ini/ini.h"

namespace tokeniser {

struct InputLine {
  std::string text;
  // The mask has every object that the line names, even one that the data set lacks. The items
  // and the barcode are filled in by CheckInputLayout.
  TokenItems elements;
  std::string barcode_item;
};

struct InputLayout {
  std::vector<InputLine> lines;

  bool HasElements() const {
    return std::ranges::any_of(lines, [](const InputLine& line) { return line.elements.mask; });
  }
};

// Holds the layout against what the data set has and allows; -12006 when it breaks a rule.
[[nodiscard]] KXStatus CheckInputLayout(InputLayout& layout, const DDFElementTable& table,
                                        const settings::TokeniserRecord& record);

}  // namespace tokeniser

// Only the section itself counts, not [KXDefault].
[[nodiscard]] KXStatus TOKReadInputLayout(KXIni configuration, const char* section,
                                          tokeniser::InputLayout& layout);
