// The forms of address that a data set knows, each with the order of its elements and the defaults
// of a layout.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/settings/lists.h"

namespace settings {

// Flags of an order entry; kSubmittedElement may join them.
inline constexpr uint32_t kJoinsNext = 1;
inline constexpr uint32_t kJoinsPrevious = 2;

struct OrderEntry {
  DDFElementCode element;
  uint32_t flags = 0;
};
using ElementOrder = std::vector<OrderEntry>;

// How sub-premises are written.
enum class SubPremiseFormat : uint16_t { kNone = 0, kPrepend = 1, kSeparate = 2 };

// In some elements a word of the text decides which of two elements is meant.
struct ElementWord {
  DDFElementCode first, second;
  bool flag = false;
  std::string word;
};

// Shows another element in place of one, when the layout asks for it and the conditions hold.
struct ConditionalFormat {
  enum class Test : uint32_t { kEqual = 1, kNotEmpty = 2, kEmpty = 3 };
  enum class Combine : uint32_t { kAnd = 1, kOr = 2, kReplace = 3 };
  struct Operand {
    DDFElementCode element;
    uint32_t flags = 0;
  };
  struct Node {
    Test test = Test::kNotEmpty;
    Operand first, second;
    Combine combine = Combine::kReplace;
  };

  DDFElementCode element;
  std::string word;  // upper case; empty: always
  std::vector<Node> conditions;
  DDFElementCode substitute;  // object kAnyElement: no text
  uint32_t flags = 0;
};

struct Variation {
  std::string name;     // the section, which is also a layout
  std::string comment;  // its name for people
  std::string countryName;
  std::array<std::string, 2> countryTexts;  // ISO codes of three and two letters

  bool separateElements = true;
  bool terminateLines = false;
  // As written, in braces: plain, with retention, sub-premise prepended, sub-premise separate.
  std::array<std::string, 4> separators = {"{ }", "", "", ""};
  std::string lineTerminator;
  std::vector<std::string> defaultLines;
  bool evenFill = false;  // distribute elements over lines rounding down
  uint32_t value = 0;     // copied into every layout
  bool retentionInPicklist = false;

  // An order that the settings leave out is the default one.
  struct Orders {
    ElementOrder normal, retention, prepend, separate;
    ElementOrder batch;  // the usual order of typed addresses
  } orders;
  std::vector<ElementWord> elementWords;
  ElementList secondary;  // their sub-items may also be found as the whole element
  std::vector<ElementPair> breakPairs;
  std::vector<ConditionalFormat> conditional;
};

}  // namespace settings

struct DDFLayoutRules {
  std::vector<settings::Variation> variations;
};

const settings::ElementOrder& DDFGetItemOrder(const settings::Variation& variation, bool retention,
                                              settings::SubPremiseFormat format);
// Place of an element in one of the variation's orders. A sub-item of a secondary element is also
// found as the whole element.
std::optional<size_t> DDFFindItemOrderEntry(const settings::Variation& variation,
                                            std::span<const settings::OrderEntry> order,
                                            const DDFElementCode& element);
// Whether a line ends between the two elements.
bool DDFIsBreakPair(const settings::Variation& variation, const DDFElementCode& a,
                    const DDFElementCode& b);
