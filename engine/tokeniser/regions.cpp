/*
 * Recognises shortened names of states and provinces and gives their present codes.
 * FindShortRegion normalises the text with RegionCode and compares it with each code; if the text
 * has a point, ShortensRegion also tries it on the names. That function splits both sides into
 * runs of letters and compares them word by word, as one shortened word, or as initials.
 */
#include "engine/tokeniser/regions.h"

#include <algorithm>
#include <vector>

#include "engine/settings/records/common_record.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

bool IsSame(char a, char b) { return kernel::FoldUpper(a) == kernel::FoldUpper(b); }

// The views point into the text, and no word is empty, on which the calls of front() elsewhere
// rely. "N.-B." gives N and B.
std::vector<std::string_view> LettersIn(std::string_view text) {
  std::vector<std::string_view> words;
  for (size_t at = 0; at < text.size();) {
    const size_t end = kernel::SkipWhile(text, at, kernel::IsAnyLetter);
    if (end > at) words.push_back(text.substr(at, end - at));
    at = end + 1;
  }
  return words;
}

// "Que" begins Quebec, and "Alta" has letters of Alberta up to its last.
bool ShortensWord(std::string_view letters, std::string_view word) {
  if (letters.size() > word.size()) return false;
  if (kernel::EqualFold(word.substr(0, letters.size()), letters)) return true;
  if (!IsSame(letters.front(), word.front()) || !IsSame(letters.back(), word.back())) return false;
  // Strikes off the letters in the order of the word: of "Alta", A and l go at once, t and a at
  // the end of Alberta, and nothing is left.
  for (char c : word) {
    if (!letters.empty() && IsSame(letters.front(), c)) letters.remove_prefix(1);
  }
  return letters.empty();
}

}  // namespace

std::string RegionCode(std::string_view text) {
  constexpr std::pair<std::string_view, std::string_view> kOldCodes[] = {
      {"PQ", "QC"}, {"PEI", "PE"}, {"NF", "NL"}, {"NWT", "NT"}, {"YK", "YT"}};
  std::string code = kernel::Upper(text);
  std::erase_if(code, [](char c) { return kernel::IsAmong(c, ".- "); });
  const auto* old = std::ranges::find(kOldCodes, code, [](const auto& row) { return row.first; });
  // Text that is no code comes back too, in capitals and without points, hyphens and blanks, so a
  // result alone does not prove a region.
  return old != std::end(kOldCodes) ? std::string(old->second) : code;
}

bool ShortensRegion(std::string_view text, std::string_view name) {
  constexpr size_t kShortest = 3;  // of one word
  if (text.empty() || name.empty() || !IsSame(text.front(), name.front())) return false;
  const std::vector<std::string_view> parts = LettersIn(text);
  std::vector<std::string_view> words = LettersIn(name);
  const auto is_link = [](std::string_view word) { return kernel::ToUpper(word[0]) != word[0]; };
  std::erase_if(words, is_link);  // the "and" of Newfoundland and Labrador

  if (parts.size() > 1) return std::ranges::equal(parts, words, ShortensWord);
  if (parts.empty() || words.empty()) return false;
  const std::string_view letters = parts.front();
  // The length must stay below that of the first word, or "New" would stand for New York. Two
  // letters are left to the initials below, where "NY" has one for each word.
  if (letters.size() >= kShortest && letters.size() < words.front().size() &&
      ShortensWord(letters, words.front())) {
    return true;
  }
  return letters.size() > 1 &&
         std::ranges::equal(letters, words, [&](char letter, std::string_view word) {
           return IsSame(letter, word.front());
         });
}

std::string_view FindShortRegion(const DDFCommonRecord& common, std::string_view text) {
  if (text.size() < 2) return {};
  const bool has_point = text.find('.') != text.npos;
  const std::string code = RegionCode(text);
  const auto is_meant = [&](std::string_view own, std::initializer_list<std::string_view> names) {
    const auto is_shortened = [&](std::string_view name) { return ShortensRegion(text, name); };
    // Without a point only a code counts: "Ind." gives IN by way of Indiana, "Ind" nothing.
    return own == code || (has_point && std::ranges::any_of(names, is_shortened));
  };
  // States come before provinces, and the first hit wins. The rows are taken by reference, so the
  // view returned lasts as long as `common`.
  for (const DDFCommonRecord::State& state : common.usStates) {
    if (is_meant(state.code, {state.name})) return state.code;
  }
  for (const DDFCommonRecord::Province& province : common.canProvinces) {
    if (is_meant(province.code, {province.englishName, province.frenchName})) return province.code;
  }
  return {};
}

}  // namespace tokeniser
