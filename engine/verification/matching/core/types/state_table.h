// What became of each element of the record that was scored last. Rule scripts ask this table.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/verification/matching/core/types/objects.h"

namespace matching {

// A state is one of the four grades, and perhaps the two flags.
struct ElementState {
  static constexpr uint8_t kNotInRecord = 0, kNoMatch = 1, kClose = 2, kExact = 3;
  static constexpr uint8_t kAlias = 4;  // another than the element's first name matched
  static constexpr uint8_t kPrivateAlias = 8;
  static constexpr uint8_t kUnset = 255;  // only in the summary

  static constexpr uint8_t Grade(uint8_t state) { return state & kExact; }
  static constexpr bool Matched(uint8_t state) { return Grade(state) >= kClose; }
};

inline constexpr uint16_t kScoredObjects = 19;
inline constexpr size_t kScoredElements = size_t{kScoredObjects} * kScoredLevels * kScoredTags;

constexpr bool IsScoredElement(const DDFElementCode& code) {
  return code.object < kScoredObjects && code.level < kScoredLevels && code.tag < kScoredTags;
}
// Below kScoredElements, for a scored element.
constexpr uint16_t ElementNumber(const DDFElementCode& code) {
  return static_cast<uint16_t>((code.object * kScoredLevels + code.level) * kScoredTags + code.tag);
}
// The element as a whole counts as its first sub-item.
constexpr uint16_t ItemNumber(const DDFElementCode& code) {
  return code.item == kAnyElement ? 0 : code.item;
}
using kernel::SameElement;

}  // namespace matching

// Codes beyond what is scored are ignored, and are not in the record.
class SLGElementStateTable {
  struct Row {
    uint16_t element = 0;  // its number
    std::array<uint8_t, matching::kScoredItems> items = {};
    uint8_t summary = matching::ElementState::kUnset;
  };

 public:
  // The state of one sub-item; kAnyElement is the first.
  uint8_t Item(const DDFElementCode& code) const {
    return Holds(code) ? RowOf(code).items[matching::ItemNumber(code)] : 0;
  }
  void SetItem(const DDFElementCode& code, uint8_t state) {
    if (Holds(code)) Touch(code).items[matching::ItemNumber(code)] = state;
  }

  // The state of an element of ScoreWeighting as a whole, or kUnset.
  uint8_t Summary(const DDFElementCode& code) const {
    return matching::IsScoredElement(code) ? RowOf(code).summary : matching::ElementState::kUnset;
  }
  void SetSummary(const DDFElementCode& code, uint8_t state) {
    if (matching::IsScoredElement(code)) Touch(code).summary = state;
  }

  // The state of a code whose level, tag and item may each be open. Within a level a close sub-item
  // decides over an exact one, and that over one without a match; of the levels the best counts.
  uint8_t State(const DDFElementCode& code) const;

  // Costs as much as was set.
  void Clear();

  // What has been set, which takes far less room than a table.
  using Saved = std::vector<Row>;
  void SaveTo(Saved& saved) const;
  void Restore(const Saved& saved);

 private:
  static bool Holds(const DDFElementCode& code) {
    return matching::IsScoredElement(code) && matching::ItemNumber(code) < matching::kScoredItems;
  }
  const Row& RowOf(const DDFElementCode& code) const {
    return rows_[places_[matching::ElementNumber(code)]];
  }
  Row& Touch(const DDFElementCode& code);
  Row& AddRow(uint16_t element);
  uint32_t TagsOfLevel(const DDFElementCode& code) const;
  uint8_t ItemOfLevel(const DDFElementCode& code) const;
  uint8_t FoldLevel(const DDFElementCode& code) const;

  static constexpr size_t kScoredTagSets = matching::kScoredElements / matching::kScoredTags;

  // A record has few of the elements that there could be. Those get rows one after another; all
  // others share the first row, which stays as it is.
  std::vector<Row> rows_ = std::vector<Row>(1);
  std::array<uint16_t, matching::kScoredElements> places_ = {};
  // By object and level: a bit for each tag that has a row of its own. Rules ask for "any premise"
  // at every step, and of most levels and tags the record has nothing.
  std::array<uint32_t, kScoredTagSets> tags_ = {};
};

namespace matching {

// The numbers that a level or tag of a rule stands for: itself, or all when it is beyond them.
struct OpenNumbers {
  constexpr OpenNumbers(uint16_t number, uint16_t count)
      : first(number < count ? number : 0), end(number < count ? number + 1 : count) {}
  uint16_t first, end;
};

// Calls visit(element) for each element that a code stands for, until a call gives true; the result
// says whether one did. With an open level or tag the elements are taken as a whole.
template <typename Visit>
bool ForEachOpenElement(const DDFElementCode& code, Visit visit) {
  const OpenNumbers levels(code.level, kScoredLevels), tags(code.tag, kScoredTags);
  const bool is_open = code.level >= kScoredLevels || code.tag >= kScoredTags;
  for (uint16_t level = levels.first; level < levels.end; ++level) {
    for (uint16_t tag = tags.first; tag < tags.end; ++tag) {
      if (visit(DDFElementCode{code.object, level, tag, is_open ? kAnyElement : code.item})) {
        return true;
      }
    }
  }
  return false;
}

}  // namespace matching
