// Key texts, and what they do to a list box. A key text is characters, which stand for themselves,
// and tokens in braces:
//
//   {home}   {down 3}   {shift + tab}   {<10 tab 2}
//
// A token holds an optional guard (one of ! = < >, digits and a blank), key names joined by " + ",
// and an optional repeat count. A "{" that begins no token is a character like any other.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "kernel/types.h"

// How the selection of a list box is moved. The defaults are what nearly all list boxes do.
struct LSTTraversalKeys {
  std::string first = "{home}";
  std::string up = "{up}";
  std::string down = "{down}";
  bool indexing = true;  // a character jumps to the next entry that begins with it

  friend bool operator==(const LSTTraversalKeys&, const LSTTraversalKeys&) = default;
};

// One element of a key text: a token, or a character as its own name.
struct LSTKeyToken {
  std::string guard;
  std::string name;
  uint32_t count = 1;
  size_t end = 0;  // behind the element in its text
};

namespace zelpaste {

inline constexpr size_t kLongestKeyText = 256;

// What LSTCheckKeyText has met.
inline constexpr uint32_t kHasCharacter = 1;
inline constexpr uint32_t kHasToken = 2;
inline constexpr uint32_t kHasGuard = 4;
inline constexpr uint32_t kHasRepeat = 8;
inline constexpr uint32_t kHasSeveral = 16;
inline constexpr uint32_t kHasUnknownName = 32;

inline constexpr int32_t kNoEntry = -1;

}  // namespace zelpaste

// The token that begins the text, after blanks.
std::optional<LSTKeyToken> LSTParseKeyToken(std::string_view text);

// False for a text that is too long or names a key that is not known.
bool LSTCheckKeyText(std::string_view text, uint32_t* flags);

// What is left of the text when it begins with the keys of the pattern: "{down}" leaves "{down 2}x"
// of "{down 3}x". Blanks, guards and letter case do not count; a pattern without keys never
// matches.
std::optional<std::string> LSTMatchKeys(std::string_view pattern, std::string_view text);

// The entry that the keys select, or kNoEntry. Only keys that go to the first entry on their way
// select one for certain.
int32_t LSTSimulateKeys(std::span<const std::string> entries, const LSTTraversalKeys& traversal,
                        std::string_view keys);

// The keys that select an entry, however many it takes: a cut text would select another one.
std::string LSTMakeKeys(std::span<const std::string> entries, const LSTTraversalKeys& traversal,
                        size_t entry);
