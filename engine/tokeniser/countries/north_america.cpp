// The United States and Canada write town, state or province and postcode on one line. The state is
// cut out of it; unit numbers are tidied (USA), and rural routes leave the first token (Canada).
#include <array>

#include "engine/tokeniser/regions.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

using kernel::CharAt;

constexpr DDFElementCode Place(uint16_t level, uint16_t tag) {
  return {datafiles::kPlace, level, tag};
}

constexpr DDFElementCode kRegionCode[] = {Place(0, 0)};
constexpr DDFElementCode kEnglishRegionName = Place(0, 1), kFrenchRegionName = Place(0, 2);
constexpr DDFElementCode kBehindState[] = {Place(0, 1), Place(1, 0), Place(2, 0), Place(2, 1)};
constexpr DDFElementCode kBehindProvince[] = {Place(0, 1), Place(0, 2), Place(1, 0), Place(2, 0),
                                              Place(2, 1), Place(3, 0), Place(4, 0)};
constexpr DDFElementCode kBehindSplitWord[] = {Place(0, 0), Place(0, 1), Place(0, 2), Place(1, 0),
                                               Place(2, 0), Place(2, 1), Place(3, 0), Place(4, 0)};
constexpr size_t kRegionCodeLength = 2;

// One way to write a state or province.
struct RegionName {
  std::string_view text;
  DDFElementCode element;
};

struct Regions {
  const DDFCommonRecord& common;
  std::vector<RegionName> names;
  std::span<const DDFElementCode> behind;  // what the rest of their line may be

  void AddCode(std::string_view code) {
    names.push_back({code.substr(0, kRegionCodeLength), kRegionCode[0]});
  }
};

struct RegionMatch {
  size_t start = 0, end = 0;
  DDFElementCode element;
  bool is_short = false;  // "Qué.", which may stand for any of its names
};

// Of "Nouveau-Brunswick" they are NB, and of "Terre-Neuve-et-Labrador" TNL.
bool AreInitials(std::string_view letters, std::string_view name) {
  for (size_t at = 0; at < name.size(); ++at) {
    const bool is_initial = kernel::IsAnyLetter(name[at]) &&
                            !kernel::IsAlnum(CharAt(name, at - 1)) &&
                            kernel::ToUpper(name[at]) == name[at];
    if (!is_initial) continue;
    if (letters.empty() || kernel::FoldUpper(letters[0]) != kernel::FoldUpper(name[at]))
      return false;
    letters.remove_prefix(1);
  }
  return letters.empty();
}

// The region that ends last in the text, with all its words: "West Virginia" is not "Virginia".
std::optional<RegionMatch> FindRegion(const Regions& regions, std::string_view text) {
  std::optional<RegionMatch> found;
  for (size_t start = text.size(); start-- > 0;) {
    if (!kernel::StartsWord(text, start)) continue;
    const std::string_view word = text.substr(start, kernel::WordEnd(text, start) - start);
    const size_t word_end = start + word.size();
    if (!found && word.ends_with('.') && IsShortRegion(regions.common, word)) {
      found = {start, word_end, kRegionCode[0], true};
    }
    for (const RegionName& name : regions.names) {
      const size_t end = start + name.text.size();
      const bool fits = end > start && kernel::IsBlankOrEnd(text, end) &&
                        kernel::EqualFold(text.substr(start, name.text.size()), name.text);
      if (!fits || (found && found->end != end)) continue;
      found = {start, end, name.element};
      break;
    }
  }
  return found;
}

bool SplitRegion(TOKTokenBlock& block, const Regions& regions, size_t index, bool despite_digits) {
  const TOKToken& token = block.tokens[index];
  if (token.consumed || !token.MayBe(datafiles::kPlace)) return false;
  if (!despite_digits && std::ranges::any_of(token.text, kernel::IsDigit)) return false;
  const auto match = FindRegion(regions, token.text);
  if (!match) return false;

  // New York is the state or its city. Only a code cannot be a town.
  const std::array elements = match->is_short
                                  ? std::array{Place(0, 0), Place(0, 1), Place(0, 2)}
                                  : std::array{match->element, Place(2, 0), Place(2, 1)};
  const bool is_code = match->element == kRegionCode[0] && !match->is_short;
  const ItemKind kind = token.Kind();
  if (match->start > 0 && !TOKSplitToken(block, {index++, match->start})) return true;
  TOKSplitToken(block,
                {index, match->end - match->start, kind,
                 ReplaceBy({elements.data(), is_code ? 1 : elements.size()}),
                 kind == ItemKind::kUser ? Without(kRegionCode) : ReplaceBy(regions.behind)});
  block.tokens[index].region = true;
  return true;
}

void SpotRegion(TOKTokenBlock& block, const Regions& regions) {
  const std::vector<TOKToken>& tokens = block.tokens;
  const size_t postcode = block.postcode.token.value_or(0);
  const bool shares_line = postcode > 0 && tokens[postcode - 1].line == tokens[postcode].line;
  const bool looks_before = postcode > 1 || (shares_line && block.postcode.reformatted);
  if (looks_before && SplitRegion(block, regions, postcode - 1, false)) return;

  size_t last = tokens.size();
  while (last > 0 && tokens[last - 1].consumed) --last;
  if (last > 1) SplitRegion(block, regions, last - 1, !block.postcode.token);
}

// "Apt# 5" becomes "Apt 5", and "12:14" becomes "12-14".
void TidyUnitNumbers(std::string& text, size_t number, const settings::Words& premise_words,
                     const Trace& trace) {
  const size_t hash = text.find('#');
  if (hash != std::string::npos)
    text.erase(hash + 1, kernel::SkipBlanks(text, hash + 1) - hash - 1);

  const size_t colon = text.find(':');
  if (colon != std::string::npos && kernel::IsDigit(CharAt(text, colon - 1)) &&
      kernel::IsDigit(CharAt(text, colon + 1))) {
    text[colon] = '-';
    trace.Write(
        "\nNumbers split with ':' in  token  %d  \nChanged to  '-' symbol, new token is: %s\n\n",
        static_cast<int>(number), text.c_str());
  }

  if (hash == std::string::npos || hash + 1 == text.size()) return;
  const size_t start = kernel::WordStart(text, hash);
  if (settings::HasWord(premise_words, text.substr(start, hash - start))) text[hash] = ' ';
}

// The place of a whole word in the text. "RR" counts only with its number.
std::optional<size_t> FindSplitWord(std::string_view text, std::string_view word, bool is_route) {
  for (size_t at = 0; (at = kernel::FindNoCase(text, word, at)) != std::string_view::npos; ++at) {
    const size_t end = at + word.size();
    if (kernel::IsAlnum(CharAt(text, at - 1)) || kernel::IsAlnum(CharAt(text, end))) continue;
    if (!is_route || kernel::IsDigit(CharAt(text, kernel::SkipBlanks(text, end)))) return at;
  }
  return std::nullopt;
}

void SplitFirstToken(TOKTokenBlock& block, std::span<const std::string> words) {
  if (block.tokens.empty()) return;
  for (const std::string& word : words) {
    const bool is_route = kernel::EqualNoCase(word, "RR");
    const auto at = FindSplitWord(block.tokens[0].text, word, is_route);
    if (word.empty() || !at) continue;

    TOKSplit split = {0, *at, block.tokens[0].Kind(), Without(kRegionCode)};
    if (split.kind == ItemKind::kUser || !is_route) split.second = ReplaceBy(kBehindSplitWord);
    if (*at > 0) TOKSplitToken(block, split);
    return;
  }
}

}  // namespace
}  // namespace tokeniser

bool tokeniser::IsShortRegion(const DDFCommonRecord& common, std::string_view word) {
  constexpr size_t kLongest = 8, kShortestBeginning = 3;
  const bool has_point = word.find('.') != word.npos;
  if (word.size() < kRegionCodeLength || word.size() > kLongest) return false;
  std::string letters(word);
  std::erase_if(letters, [](char c) { return !kernel::IsAnyLetter(c); });
  const auto is_code = [&](std::string_view code) { return kernel::EqualNoCase(letters, code); };
  const auto shortens = [&](std::string_view name) {
    return AreInitials(letters, name) ||
           (letters.size() >= kShortestBeginning && name.size() > letters.size() &&
            kernel::EqualFold(name.substr(0, letters.size()), letters));
  };
  return std::ranges::any_of(common.usStates,
                             [&](const DDFCommonRecord::State& state) {
                               return is_code(state.code) || (has_point && shortens(state.name));
                             }) ||
         std::ranges::any_of(common.canProvinces, [&](const DDFCommonRecord::Province& province) {
           return is_code(province.code) ||
                  (has_point && (shortens(province.englishName) || shortens(province.frenchName)));
         });
}

KXStatus TOKDispatch(TOKRulesUSA& request) {
  return kernel::AtDoor([&] {
    TOKInstance& instance = *request.instance;
    size_t number = 0;
    for (TOKToken& token : instance.block.tokens) {
      tokeniser::TidyUnitNumbers(token.text, ++number, *request.premise_words, instance.trace);
    }

    tokeniser::Regions states = {*instance.common, {}, tokeniser::kBehindState};
    for (const DDFCommonRecord::State& state : instance.common->usStates) {
      states.AddCode(state.code);
      states.names.push_back({state.name, tokeniser::kEnglishRegionName});
    }
    tokeniser::SpotRegion(instance.block, states);
    return 0;
  });
}

KXStatus TOKDispatch(TOKRulesCAN& request) {
  return kernel::AtDoor([&] {
    TOKInstance& instance = *request.instance;
    tokeniser::Regions provinces = {*instance.common, {}, tokeniser::kBehindProvince};
    for (const DDFCommonRecord::Province& province : instance.common->canProvinces) {
      provinces.AddCode(province.code);
      provinces.names.push_back({province.englishName, tokeniser::kEnglishRegionName});
      provinces.names.push_back({province.frenchName, tokeniser::kFrenchRegionName});
    }
    tokeniser::SpotRegion(instance.block, provinces);
    tokeniser::SplitFirstToken(instance.block, instance.record->splitTokens);
    return 0;
  });
}
