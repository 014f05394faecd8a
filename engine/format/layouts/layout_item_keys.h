// The keys of a layout that change items which its lines have already brought: ElementSeparator,
// CapitaliseItem and so on. Each function reads the value of one of them; what breaks its rules
// gives -3801, reported with the name of the key.
//
// Most values name elements by their codes, whose open parts agree with everything, or extra data
// items as the lines do.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/format/formatter.h"
#include "engine/format/layouts/layout.h"

namespace format {

// "S12,L31": items that no line names, and that are exactly these, go.
[[nodiscard]] KXStatus ExcludeItems(const FMTInstance& instance, std::string_view text,
                                    FMTLayoutSpec& layout);

// "S11 L21", or names of element groups that the data set has: sets the flag on these items.
[[nodiscard]] KXStatus FlagItems(const FMTInstance& instance, std::string_view text, uint32_t flag,
                                 const char* key, FMTLayoutSpec& layout);

// "N11{(^)}C11{@@^}": texts in front of and behind items, and how many lines later they start.
[[nodiscard]] KXStatus ReadElementExtras(const FMTInstance& instance, std::string_view text,
                                         FMTLayoutSpec& layout);

// "{, }P11{, ^ }": the text between any two elements or behind each line; then, for single items,
// two texts of their own, see FMTLayoutItem. The character between these is "^", "*" or "¬".
bool IsBraceForm(std::string_view text);
[[nodiscard]] KXStatus ReadElementSeparator(const FMTInstance& instance, std::string_view text,
                                            FMTLayoutSpec& layout);
[[nodiscard]] KXStatus ReadLineTerminator(const FMTInstance& instance, std::string_view text,
                                          FMTLayoutSpec& layout);

// One code a line: items whose retained text may go on in the next line, where that line takes
// whatever this one leaves.
void SplitRetainedItems(const std::vector<std::string>& codes, FMTLayoutSpec& layout);

}  // namespace format
