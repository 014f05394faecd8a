// Asks an answer for the words that were typed. Only tests and fuzz targets include this.
#pragma once

#include <string>

#include "engine/verification/client/search/testing/test_client.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace search_client {

// The text with a word put before its word of that number; behind the last when there are fewer.
inline std::string WithWordAt(std::string_view text, size_t place, std::string_view word) {
  size_t at = 0;
  for (; place > 0 && at < text.size(); --place) at = std::min(text.find(' ', at), text.size()) + 1;
  return at < text.size()
             ? std::string(text.substr(0, at)).append(word).append(" ").append(text.substr(at))
             : std::string(text).append(" ").append(word);
}

// Whether the answer to the last search is one address that has lost the word: it stands neither in
// its lines nor in the unused input. What was refused is no answer.
inline bool HasLostWord(const TestClient& client, std::string_view word) {
  const bool is_one = client.Ask<UFEngineResultCount>().held == 1 &&
                      client.Ask(UFEngineFormatEntry{0, false}).address != nullptr;
  const std::string lines = is_one ? client.Lines() : "";
  if (!kernel::HasAlnum(lines) || client.Number(Information::kConfidence) == 0) return false;
  const std::string answer = " " + lines + "|" + client.Unused() + "|";
  const auto ends_word = [&](size_t at) { return !kernel::IsAlnum(answer[at]); };
  for (size_t at = 0; (at = kernel::FindNoCase(answer, word, at)) != std::string::npos; ++at) {
    if (ends_word(at - 1) && ends_word(at + word.size())) return false;
  }
  return true;
}

}  // namespace search_client
