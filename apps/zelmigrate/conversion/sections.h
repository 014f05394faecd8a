// Converts every layout of an old file into the server's configuration, in memory.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "apps/zelmigrate/conversion/layout.h"

namespace migration {

inline constexpr KXStatus kNoSections = -1;

struct NewLayout {
  std::string name, data_map;
};

// `input_type` has DataSet bits; with 0 the file decides. After a failure the output may be half
// changed and must not be saved.
[[nodiscard]] KXStatus MIGConvertSections(std::string_view old_file, uint16_t input_type,
                                          KXIni output, Log& log, std::vector<NewLayout>& made);

}  // namespace migration
