/*
 * Rewrites a street name so that it can be compared with a typed text that shortens or omits its
 * given names. The texts are walked as string views that lose a word at the front with each step.
 * ShortFormOf gets its own copy of the typed view, so each given name is looked up among all typed
 * words, whatever their order.
 */
#include "engine/verification/matching/core/text/given_names.h"

#include "engine/indexes/given_names.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Takes the next run of letters off the text; empty when there is none.
std::string_view TakeLetters(std::string_view& text) {
  const size_t start = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsAnyLetter(c); });
  const size_t end = kernel::SkipWhile(text, start, kernel::IsAnyLetter);
  const std::string_view letters = text.substr(start, end - start);
  text.remove_prefix(end);
  return letters;
}

bool BeginsWith(std::string_view name, std::string_view letters) {
  return kernel::EqualFold(name.substr(0, letters.size()), letters);
}

// The short word of the typed text that stands for this name, as V and Ch do, or, as the JJ of
// Jean-Jacques, for the next name too; empty when there is none.
std::string_view ShortFormOf(std::string_view name, std::string_view next, std::string_view typed) {
  for (std::string_view word; !(word = TakeLetters(typed)).empty();) {
    if (!indexes::MayBeShortName(word) || word.size() >= name.size()) continue;
    const bool are_two = word.size() == 2 && !next.empty() && BeginsWith(next, word.substr(1));
    if (BeginsWith(name, word) || (are_two && BeginsWith(name, word.substr(0, 1)))) return word;
  }
  return {};
}

}  // namespace

bool HasShortWord(std::string_view typed) {
  for (std::string_view word; !(word = TakeLetters(typed)).empty();) {
    if (indexes::MayBeShortName(word) && kernel::HasAlnum(typed)) return true;
  }
  return false;
}

bool ShortenGivenNames(std::string_view name, std::string_view typed, std::string& shortened) {
  // The result is cleared first, so neither the name nor the typed text may point into it.
  shortened.clear();
  // The first character of the name that is not written yet; what stands between two shortened
  // names is copied unchanged.
  const char* copied = name.data();
  for (std::string_view rest = name; kernel::HasAlnum(rest);) {
    const std::string_view given = TakeLetters(rest);
    std::string_view behind = rest;
    const std::string_view next = TakeLetters(behind);
    if (next.empty()) break;

    // The next name is offered only if another word follows it, so that a JJ cannot swallow the
    // last word: in "Jean Jacques" alone it stands for nothing.
    const std::string_view word =
        ShortFormOf(given, kernel::HasAlnum(behind) ? next : std::string_view(), typed);
    if (word.empty()) continue;
    shortened.append(copied, given.data()).append(word);
    // Jean does not begin with JJ, so the word stood for two names and the second is passed over
    // too.
    if (!BeginsWith(given, word)) rest = behind;
    copied = rest.data();
  }
  if (shortened.empty()) return false;
  shortened.append(copied, name.data() + name.size());
  return true;
}

bool LeaveOutGivenNames(std::string_view name, bool has_type, std::string_view typed,
                        std::string& shortened) {
  constexpr size_t kShortestSurname = 4;
  // Without a blank rfind gives npos, and npos + 1 is 0, so the whole name is taken.
  const std::string_view surname = name.substr(name.rfind(' ') + 1);
  if (surname.size() < kShortestSurname || !kernel::HoldsWords(typed, surname)) return false;
  shortened.clear();
  for (std::string_view rest = name; !rest.empty();) {
    const bool is_type = has_type && rest.size() == name.size();
    const std::string_view word = kernel::TakeWord(rest);
    if (is_type || kernel::HoldsWords(typed, word))
      shortened.append(shortened.empty() ? "" : " ").append(word);
  }
  return shortened.size() < name.size();
}

}  // namespace matching
