// The line that each entry of a pick list shows: its address without what is known already.
#pragma once

#include "engine/framework/picklist/list_context.h"

namespace framework {

// Gives a text to every entry that has none. After an error the earlier ones keep theirs.
[[nodiscard]] KXStatus FormatTexts(const ListContext& context, UFPicklist& list);

// The text of an entry whose premise the data do not know: what was typed, and the postcode.
void SetPlainText(const ListContext& context, const UFPicklist& list, UFMatch& entry);

// In the format "#PICKLIST#" stands for the line, "#UNMATCHED#" for the input and "##" for "#".
std::string WithUnmatchedText(std::string_view format, std::string_view line,
                              std::string_view unmatched);

}  // namespace framework
