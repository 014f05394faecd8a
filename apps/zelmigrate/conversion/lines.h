// Converts the lines of a layout token by token. Whatever cannot be carried over is dropped with an
// entry in the log, and the conversion goes on.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "apps/zelmigrate/conversion/layout.h"

namespace migration {

// An element list is the value of Abbreviate, Capitalise or Exclude.
enum class LineKind { kAddress, kAddenza, kElementList };

// Writes all lines of one kind. Addenza lines are numbered on from the address lines.
void MIGConvertLines(Layout& layout, LineKind kind);

// The new elements of a line or a list; an empty one keeps a place free. Those of tokens marked
// with X are also added to `extras`, unless that is null.
std::vector<std::string> MIGConvertLine(Layout& layout, LineKind kind, std::string_view text,
                                        std::string* extras = nullptr);

// Reads what the layout says of its data sets. False when it names none, so that its Addenza lines
// cannot be carried over.
bool MIGCheckDataSets(Layout& layout);

}  // namespace migration
