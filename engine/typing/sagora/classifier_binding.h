// The way to the library Classifier, which is loaded from the program's directory by the first
// instance after the kernel's start and never unloaded.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/typing/sagora/classifier_api.h"
#include "kernel/types.h"

struct DDFInstance;

namespace sagora {

inline constexpr KXStatus kNoClassifier = -8951;

// One alternative of the library, in memory of our own. Every text ends with a NUL.
struct Classification {
  uint16_t principal_type = 0;
  std::vector<classifier::Element> elements = {};
};

}  // namespace sagora

// Only the first call tries, and only that one fails. Each data set hands the library its words,
// and the first of the USA its word lists too.
[[nodiscard]] KXStatus ITMBindClassifier(std::string_view data_set, const DDFInstance* settings);

// -8951 without the library, else the library's own result.
[[nodiscard]] KXStatus ITMClassifyInput(std::string_view input, const std::string& data_set,
                                        std::vector<sagora::Classification>* alternatives);
