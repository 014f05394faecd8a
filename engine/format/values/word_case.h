// Replacing words in a text that somebody has written in capitals, in small letters or as a title.
#pragma once

#include <string>
#include <string_view>

namespace format {

// Replaces `length` characters at `place` by the text, whose words take the case of those replaced.
// For an empty text a blank behind the place goes too.
void ReplaceKeepingCase(std::string& text, size_t place, size_t length, std::string_view by);

}  // namespace format
