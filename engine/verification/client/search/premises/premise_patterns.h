// The patterns by which a data set describes premise text, and by which such text is rewritten.
//
//   A  a letter     !   blanks                \c  the character c      <...>  a capture
//   N  a digit      ?   any number of blanks  /c  c in either case     *x     x, if it is there
//   D  digits       [cd] c, d or both in turn                          ~x     holds where x is not
//
// An output is made of "#1" for a capture, "\c" for the character c, and A, N or D for the next
// letter, digit or digits of the matched text; commas divide it into parts. With the pattern
// "\#<D>\-<D>" and the output "#1,#2", the text "#05-12" gives the parts 05 and 12.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace search_client {

struct PatternMatch {
  size_t end = 0;
  std::vector<std::string_view> captures;  // parts of the text
};

// At the start of the text, without going back. With `whole_word` a blank or the end must follow.
// A match takes at least one character.
std::optional<PatternMatch> SLCMatchRetentionPattern(std::string_view text,
                                                     std::string_view pattern, bool whole_word);

// One part or, with `split`, as many as the output has.
std::vector<std::string> SLCFormatRetainedText(std::string_view text, const PatternMatch& match,
                                               std::string_view output, bool split);

}  // namespace search_client
