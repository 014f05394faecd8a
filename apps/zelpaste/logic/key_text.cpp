#include "apps/zelpaste/logic/key_text.h"

#include <algorithm>
#include <cassert>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

using kernel::CharAt;
using kernel::SkipBlanks;
using kernel::SkipWhile;

constexpr std::string_view kKeyNames[] = {
    "tab",  "space", "del", "enter", "bksp", "esc",   "shift",    "alt",      "ctrl", "F1",  "F2",
    "F3",   "F4",    "F5",  "F6",    "F7",   "F8",    "F9",       "F10",      "F11",  "F12", "ins",
    "home", "end",   "up",  "down",  "left", "right", "linefeed", "formfeed", "match"};

// Pasting presses no key more often than this, and so a mistyped count cannot keep us busy.
constexpr uint32_t kMostMoves = UINT16_MAX;

bool IsKeyName(std::string_view name) {
  const auto is_it = [name](std::string_view known) { return kernel::EqualNoCase(name, known); };
  return name.size() == 1 || std::ranges::any_of(kKeyNames, is_it);
}

// The readers of a token's parts move `at` behind their part, and say whether it was well formed.

bool ReadGuard(std::string_view text, size_t& at, std::string& guard) {
  if (!kernel::IsAmong(CharAt(text, at), "!=<>")) return true;
  const size_t end = SkipWhile(text, at + 1, kernel::IsDigit);
  guard = text.substr(at, end - at);
  at = SkipBlanks(text, end);
  return at > end;
}

bool ReadKeyNames(std::string_view text, size_t& at, std::string& names) {
  while (true) {
    const size_t end = SkipWhile(text, at, kernel::IsAlnum);
    if (end == at) return false;
    names += text.substr(at, end - at);

    at = SkipBlanks(text, end);
    if (CharAt(text, at) != '+') return true;
    if (at == end || !kernel::IsSpace(CharAt(text, at + 1))) return false;
    names += " + ";
    at = SkipBlanks(text, at + 1);
  }
}

void ReadRepeatCount(std::string_view text, size_t& at, uint32_t& count) {
  if (!kernel::IsDigit(CharAt(text, at))) return;
  for (count = 0; kernel::IsDigit(CharAt(text, at)); ++at) {
    count = static_cast<uint32_t>(
        std::min<uint64_t>(uint64_t{count} * 10 + (text[at] - '0'), UINT32_MAX));
  }
}

std::string TokenText(const LSTKeyToken& token) {
  return "{" + (token.guard.empty() ? "" : token.guard + " ") + token.name +
         (token.count > 1 ? " " + std::to_string(token.count) : "") + "}";
}

// Hands out the key presses of a text, and passes over blanks and tokens that press nothing.
class Presses {
 public:
  explicit Presses(std::string_view text) : text_(text) { Advance(); }

  bool AtEnd() const { return next_.count == 0; }
  const LSTKeyToken& Next() const { return next_; }
  bool NextIsToken() const { return next_.end - start_ > 1; }

  void Take(uint32_t count) {
    next_.count -= count;
    is_begun_ = true;
    if (next_.count == 0) Advance();
  }
  std::string Rest() const {
    if (!is_begun_) return std::string(text_.substr(start_));
    return TokenText(next_) + std::string(text_.substr(next_.end));
  }

 private:
  void Advance() {
    is_begun_ = false;
    do {
      start_ = SkipBlanks(text_, next_.end);
      if (start_ == text_.size()) {
        next_.count = 0;
        return;
      }
      const LSTKeyToken character = {.guard = {}, .name = {text_[start_]}, .end = 1};
      next_ = LSTParseKeyToken(text_.substr(start_)).value_or(character);
      next_.end += start_;
    } while (next_.count == 0);
  }

  std::string_view text_;
  LSTKeyToken next_;
  size_t start_ = 0;
  bool is_begun_ = false;  // some of the next element's presses have been taken
};

bool TakeKeys(std::string_view pattern, std::string& text) {
  std::optional<std::string> rest = LSTMatchKeys(pattern, text);
  if (rest) text = std::move(*rest);
  return rest.has_value();
}

char InitialOf(std::string_view entry) { return kernel::ToUpper(CharAt(entry, 0)); }

// An entry that is blank at its start has no character to jump by, and is stepped to.
bool IsJumpedTo(std::string_view entry, const LSTTraversalKeys& traversal) {
  return traversal.indexing && !entry.empty() && !kernel::IsSpace(entry.front());
}

// The selection stays where it is when no other entry has the initial.
size_t NextWithInitial(std::span<const std::string> entries, size_t from, char initial) {
  for (size_t step = 1; step < entries.size(); ++step) {
    const size_t entry = (from + step) % entries.size();
    if (InitialOf(entries[entry]) == initial) return entry;
  }
  return from;
}

}  // namespace
}  // namespace zelpaste

std::optional<LSTKeyToken> LSTParseKeyToken(std::string_view text) {
  using namespace zelpaste;
  size_t at = SkipBlanks(text, 0);
  if (CharAt(text, at) != '{') return std::nullopt;
  at = SkipBlanks(text, at + 1);

  LSTKeyToken token;
  if (!ReadGuard(text, at, token.guard) || !ReadKeyNames(text, at, token.name)) return std::nullopt;
  ReadRepeatCount(text, at, token.count);
  if (CharAt(text, at) != '}') return std::nullopt;
  token.end = at + 1;
  return token;
}

bool LSTCheckKeyText(std::string_view text, uint32_t* flags) {
  using namespace zelpaste;
  *flags = 0;
  if (text.size() > kLongestKeyText) return false;

  while (!text.empty()) {
    const auto token = text.front() == '{' ? LSTParseKeyToken(text) : std::nullopt;
    text.remove_prefix(token ? token->end : 1);
    if (token && token->count == 0) continue;

    if (*flags != 0) *flags |= kHasSeveral;
    *flags |= token ? kHasToken : kHasCharacter;
    if (!token) continue;

    if (!token->guard.empty()) *flags |= kHasGuard;
    if (token->count > 1) *flags |= kHasRepeat;
    if (!std::ranges::all_of(kernel::Split(token->name, '+'), IsKeyName)) {
      *flags |= kHasUnknownName;
      return false;
    }
  }
  return true;
}

std::optional<std::string> LSTMatchKeys(std::string_view pattern, std::string_view text) {
  zelpaste::Presses wanted(pattern), given(text);
  if (wanted.AtEnd()) return std::nullopt;

  while (!wanted.AtEnd()) {
    const bool is_same_key =
        !given.AtEnd() && kernel::EqualNoCase(wanted.Next().name, given.Next().name);
    if (!is_same_key) return std::nullopt;
    const uint32_t count = std::min(wanted.Next().count, given.Next().count);
    wanted.Take(count);
    given.Take(count);
  }
  return given.Rest();
}

int32_t LSTSimulateKeys(std::span<const std::string> entries, const LSTTraversalKeys& traversal,
                        std::string_view keys) {
  using namespace zelpaste;
  if (entries.empty()) return kNoEntry;

  std::string rest(keys);
  size_t selected = 0;
  bool was_at_first = false;
  std::optional<char> initial;
  for (uint32_t moves = 0; !rest.empty(); ++moves) {
    if (moves > kMostMoves) return kNoEntry;
    const bool is_jump = traversal.indexing && (initial || rest.front() != '{');
    if (TakeKeys(traversal.first, rest)) {
      selected = 0;
      was_at_first = true;
    } else if (is_jump) {
      // Different characters in a row make many list boxes search for a word instead.
      if (initial.value_or(InitialOf(rest)) != InitialOf(rest)) return kNoEntry;
      initial = InitialOf(rest);
      selected = NextWithInitial(entries, selected, *initial);
      rest.erase(0, 1);
    } else if (!traversal.indexing && TakeKeys(traversal.up, rest)) {
      if (selected-- == 0) return kNoEntry;
    } else if (!TakeKeys(traversal.down, rest) || ++selected == entries.size()) {
      return kNoEntry;
    }
  }
  const bool is_reached = selected == 0 || initial || !IsJumpedTo(entries[selected], traversal);
  return was_at_first && is_reached ? static_cast<int32_t>(selected) : kNoEntry;
}

std::string LSTMakeKeys(std::span<const std::string> entries, const LSTTraversalKeys& traversal,
                        size_t entry) {
  using namespace zelpaste;
  assert(entry < entries.size());
  std::string keys = traversal.first;
  if (entry == 0) return keys;

  if (IsJumpedTo(entries[entry], traversal)) {
    const char initial = InitialOf(entries[entry]);
    for (const std::string& passed : entries.subspan(1, entry)) {
      if (InitialOf(passed) == initial) keys += initial;
    }
  } else if (const Presses down(traversal.down); !down.AtEnd() && down.NextIsToken()) {
    keys += "{" + down.Next().name + " " + std::to_string(entry * down.Next().count) + "}";
  } else {
    for (size_t step = 0; step < entry; ++step) keys += traversal.down;
  }
  return keys;
}
