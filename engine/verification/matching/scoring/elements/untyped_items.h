// Finds the sub-items of a record's texts that nobody typed, without scoring the record.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kernel/element_code.h"

struct SLGInstance;

namespace matching {

class UntypedItems {
 public:
  // To be called when the tokens may have changed.
  void Forget();

  // Whether the sub-item scores too little in every token to change anything. The text is the only
  // name of its element, and has so many sub-items.
  bool Contain(SLGInstance& instance, const DDFElementCode& element, std::string_view text,
               uint16_t item, uint16_t item_count);

 private:
  // Many streets share their type, and the answer for it.
  struct Answer {
    std::string text;
    uint16_t item = 0, item_count = 0;
    bool is_untyped = false;
  };

  std::vector<Answer> answers_;  // by the hash of the text
};

}  // namespace matching
