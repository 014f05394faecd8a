// The order in which the levels of an address stand below each other in the tree, as @order gives
// it: "X1 L1 L2 S1 C1 P1 P2 O1". Each has a place, counted from 0. Levels of a name that follow
// each other share one: a person is one entry.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

namespace lldbuild {

class ElementOrder {
 public:
  static constexpr size_t kMaxPlaces = 32;
  static constexpr uint8_t kNone = 255;

  ElementOrder() = default;
  explicit ElementOrder(std::string_view codes);
  // Adds those of the levels that are not there, below all others.
  void AddMissing(std::string_view codes);

  size_t Size() const { return size_; }
  // kNone for a level that is not in the order.
  uint8_t PlaceOf(uint16_t object, uint16_t level) const {
    return level < kLevels ? places_[object][level] : kNone;
  }

 private:
  static constexpr size_t kLevels = 15;  // that a code can name
  using Places = std::array<std::array<uint8_t, kLevels>, datafiles::kObjectTypes>;
  void Add(uint16_t object, uint16_t level);

  Places places_ = [] {
    Places none;
    for (auto& levels : none) levels.fill(kNone);
    return none;
  }();
  uint8_t size_ = 0;
  uint16_t last_object_ = datafiles::kObjectTypes;
};

}  // namespace lldbuild
