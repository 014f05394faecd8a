// Which keys of a section are a layout's, and for which data mapping each of them holds.
//
//   [Orders]
//   GBRAddressLineCount=3   of GBR
//   GBRAddressLine1=W30     of GBR, also beside a mapping GBRA
//   GBRANote=Bills          of GBRA, if there is such a mapping, and otherwise of GBR
//   Comment=All orders      of every mapping, also beside one that is called COM
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "kernel/ini/section_values.h"

namespace kernel {

// For one data mapping. All programs pass over further ones.
inline constexpr size_t kMostLayouts = 1000;

// Whether it is one that programs write for a layout. Without a mapping in front.
bool IsLayoutKey(std::string_view key);

struct KeysOfMapping {
  std::string mapping;  // empty for keys that hold for all
  SectionValues::Lines keys;
};
// The keys of a section: first those that hold for all, and then those of each mapping that has a
// layout there or is named.
std::vector<KeysOfMapping> KeysByMapping(const SectionValues::Lines& keys,
                                         const SectionValues::Lines& mappings = {});

}  // namespace kernel
