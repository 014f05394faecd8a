// What the items of an address line are, in words. Only a line of exactly one element gives texts
// that a list box could hold.
#pragma once

#include <optional>

#include "apps/zelpaste/logic/state.h"

namespace zelpaste {

enum class ItemKind {
  kElement = 0,
  kOther = 1,
  kWithoutLevel = 2,
  kWithoutTag = 4,
  kUndefined = 16,  // an element that the data set lacks
  kNeutral = 32,    // the line's width or title
  kRestOfAddress = 64,
  kAddenza = 128,
};

struct ItemAnalysis {
  ItemKind kind;
  std::string description = {};
};

bool IsNeutralItem(std::string_view item);
// Trimmed, without empty ones.
std::vector<std::string_view> ItemsOf(std::string_view address_line);

// As the chosen layout has it now.
std::string CurrentAddressLine(const LSTState& state, uint32_t line);

// Gives the line its text, and says whether it is suitable. The data set's settings must be loaded.
void DescribePasteLine(const LSTState& state, LSTPasteLine& line);

}  // namespace zelpaste

zelpaste::ItemAnalysis LSTAnalyseItem(const LSTState& state, std::string_view item);

// The warning that is due when selectedLine has changed since it was set up. Afterwards addressLine
// is the current one.
std::optional<std::string> LSTCheckAddressLine(LSTState& state);
