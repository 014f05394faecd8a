/*
 * Takes texts apart into words, fields and columns, and judges a pick list. MeantEntry rates the
 * entries through Likeness, which cuts both texts with NextWord, while NothingMatches goes by
 * flags and counts. An entry's text may hold two columns parted by a tab, and just the main one is
 * compared with what was typed.
 */
#include "apps/zelfind/engine/univ_state.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

// Takes the word off the front of `text`, so repeated calls walk through it; an empty result means
// that no word is left.
std::string_view NextWord(std::string_view& text) {
  text.remove_prefix(kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsAlnum(c); }));
  const std::string_view word = text.substr(0, kernel::SkipWhile(text, 0, kernel::IsAlnum));
  text.remove_prefix(word.size());
  return word;
}

// `start` has to open a word of the name: "st" fits "High Street", "treet" does not.
bool HasWordLike(std::string_view name, std::string_view start) {
  for (std::string_view word; !(word = NextWord(name)).empty();) {
    if (kernel::EqualFold(word.substr(0, start.size()), start)) return true;
  }
  return false;
}

// How many of the typed words are in the name, and whether it begins with the first of them.
std::pair<int, bool> Likeness(std::string_view name, std::string_view typed) {
  std::string_view name_rest = name, typed_rest = typed;
  const std::string_view first = NextWord(typed_rest);
  const bool begins_alike = kernel::EqualFold(NextWord(name_rest).substr(0, first.size()), first);
  int found = 0;
  for (std::string_view word; !(word = NextWord(typed)).empty();) found += HasWordLike(name, word);
  return {found, begins_alike};
}

}  // namespace

bool CTokeniser::GetField(size_t index, std::string& field, char separator) {
  if (separator != 0) separator_ = separator;
  field.clear();
  // For field 1 of "GBR,United Kingdom,GBR", `start` moves past the first comma to 4. The last
  // field has no separator behind it, and substr then stops at the end of the text.
  size_t start = 0;
  for (; index > 0; --index) {
    start = text_.find(separator_, start);
    if (start == text_.npos) return false;
    ++start;
  }
  field = text_.substr(start, text_.find(separator_, start) - start);
  return true;
}

std::string CTokeniser::Field(size_t index) {
  std::string field;
  GetField(index, field);
  return field;
}

std::string_view CSearchResult::MainText() const {
  return std::string_view(text).substr(0, text.find('\t'));
}

std::string_view CSearchResult::RightText() const {
  const size_t tab = text.find('\t');
  return tab == text.npos ? std::string_view() : std::string_view(text).substr(tab + 1);
}

std::string CSearchResult::WholeText() const {
  std::string whole;
  for (const char c : text) c == '\t' ? whole.append("  ") : whole.append(1, c);
  return whole;
}

// The only entry is then the note that says so.
bool CUnivState::NothingMatches() const {
  if ((search_flags & KX_STATE_REFINING) == 0 || potential_count != 0) return false;
  if (pick_list.size() != 1) return false;
  const uint32_t flags = pick_list.front().flags;
  return (flags & KX_RESULT_WARNING) != 0 || (flags & KX_RESULT_INFORMATION) == 0;
}

int CUnivState::MeantEntry(std::string_view typed) const {
  // Pairs compare by the number of words found, then by the beginning. Among equals max_element
  // gives the first, so an empty typed text leads to row 0.
  const auto meant = std::ranges::max_element(
      pick_list, {}, [&](const CSearchResult& entry) { return Likeness(entry.MainText(), typed); });
  return meant == pick_list.end() ? 0 : static_cast<int>(meant - pick_list.begin());
}
