// The United States and Canada write town, state or province and postcode on one line. The state is
// cut out of it; unit numbers are tidied (USA), and rural routes leave the first token (Canada).
#include <array>
#include <utility>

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
// Neither this list nor the next holds Place(0, 0), since the region has just been cut off the
// line. kBehindSplitWord does hold it, because nothing has been taken from that text yet.
constexpr DDFElementCode kBehindState[] = {Place(0, 1), Place(1, 0), Place(2, 0), Place(2, 1)};
constexpr DDFElementCode kBehindProvince[] = {Place(0, 1), Place(0, 2), Place(1, 0), Place(2, 0),
                                              Place(2, 1), Place(3, 0), Place(4, 0)};
constexpr DDFElementCode kBehindSplitWord[] = {Place(0, 0), Place(0, 1), Place(0, 2), Place(1, 0),
                                               Place(2, 0), Place(2, 1), Place(3, 0), Place(4, 0)};
constexpr size_t kRegionCodeLength = 2;

// `start` and `end` are offsets into the searched text. `code` is only a view, for a province into
// the common record, so a match must not outlive that record.
struct RegionMatch {
  size_t start = 0, end = 0;
  DDFElementCode element;
  std::string_view code = {};  // what the data have for it, unless it is the text
};

// The region that ends last in the text, with all its words: "West Virginia" is not "Virginia".
std::optional<RegionMatch> FindRegion(const DDFCommonRecord& common, std::string_view text) {
  std::optional<RegionMatch> found;
  for (size_t start = text.size(); start-- > 0;) {
    if (!kernel::StartsWord(text, start)) continue;
    // From the same start a longer name wins. From an earlier start only a name with the same end
    // does: "Virginia" is found first in "West Virginia", and then the whole, as both end at 13.
    // In "Virginia Beach Ohio" the match stays "Ohio".
    const auto is_longer = [&](size_t end) {
      return !found || (found->start == start ? end > found->end : end == found->end);
    };
    // Names with full stops are not compared with the tables but given to FindShortRegion. Both
    // the single word and the whole stretch up to the end are tried, so that "N. Y." can be read
    // as one name despite its blank.
    for (const size_t end : {kernel::WordEnd(text, start), found ? found->end : text.size()}) {
      const std::string_view name = text.substr(start, end - start);
      if (name.find('.') == name.npos || !is_longer(end)) continue;
      const std::string_view code = FindShortRegion(common, name);
      if (!code.empty()) found = {start, end, kRegionCode[0], code};
    }

    const auto look_for = [&](std::string_view name, DDFElementCode element,
                              std::string_view code) {
      const size_t end = start + name.size();
      // "Isle La Motte" does not lie in Louisiana, nor De Soto in Delaware.
      const bool is_article =
          (name == "LA" || name == "DE") && kernel::SkipBlanks(text, end) < text.size();
      // A name missing from the data is empty, which makes `end` equal to `start`, and so it never
      // fits. The blank or end behind the name keeps a code from matching the first letters of a
      // longer word.
      const bool fits = end > start && kernel::IsBlankOrEnd(text, end) && !is_article &&
                        is_longer(end) && kernel::EqualFold(text.substr(start, name.size()), name);
      if (fits) found = {start, end, element, code};
    };
    for (const DDFCommonRecord::State& state : common.usStates) {
      look_for(std::string_view(state.code).substr(0, kRegionCodeLength), kRegionCode[0], {});
      look_for(state.name, kEnglishRegionName, {});
    }
    std::string_view last_code;
    for (const DDFCommonRecord::Province& province : common.canProvinces) {
      // A row has other names if the row before it has the same code, so the rows of one province
      // must stand together. Such a match carries the code along, and SplitRegion writes it over
      // the typed name.
      const std::string_view code = std::string_view(province.code).substr(0, kRegionCodeLength);
      // Of its rows the later ones have other names than the data: "Province of Quebec".
      const bool has_other_names = std::exchange(last_code, code) == code;
      look_for(code, kRegionCode[0], {});
      look_for(province.englishName, has_other_names ? kRegionCode[0] : kEnglishRegionName,
               has_other_names ? code : "");
      look_for(province.frenchName, has_other_names ? kRegionCode[0] : kFrenchRegionName,
               has_other_names ? code : "");
    }
  }
  return found;
}

// `behind` lists what the rest of the line may be.
bool SplitRegion(TOKTokenBlock& block, const DDFCommonRecord& common,
                 std::span<const DDFElementCode> behind, size_t index, bool despite_digits) {
  const TOKToken& token = block.tokens[index];
  if (token.consumed || !token.MayBe(datafiles::kPlace)) return false;
  if (!despite_digits && kernel::HasDigit(token.text)) return false;
  const auto match = FindRegion(common, token.text);
  if (!match) return false;

  // New York is the state or its city. Only a code cannot be a town.
  const std::array elements = {match->element, Place(2, 0), Place(2, 1)};
  const bool is_code = match->element == kRegionCode[0];
  // Kept from before the splits, because they can move the tokens and leave `token` referring to
  // nothing.
  const ItemKind kind = token.Kind();
  // In "Albany New York" the match runs from 7 to 15. The first split leaves "Albany" at `index`
  // and moves `index` on to "New York", so the second offset counts from there and is 8. True is
  // returned even if this split fails, since a region was found and SpotRegion must not try
  // another token.
  if (match->start > 0 && !TOKSplitToken(block, {index++, match->start})) return true;
  TOKSplitToken(block, {index, match->end - match->start, kind,
                        ReplaceBy({elements.data(), is_code ? 1 : elements.size()}),
                        kind == ItemKind::kUser ? Without(kRegionCode) : ReplaceBy(behind)});
  block.tokens[index].region = true;
  // This comes after the splits, whose offsets were measured on the text as typed.
  if (!match->code.empty()) block.tokens[index].text = match->code;
  return true;
}

void SpotRegion(TOKTokenBlock& block, const DDFCommonRecord& common,
                std::span<const DDFElementCode> behind) {
  const std::vector<TOKToken>& tokens = block.tokens;
  // Zero stands both for no postcode and for one in the first token, as neither has a token before
  // it.
  const size_t postcode = block.postcode.token.value_or(0);
  const bool shares_line = postcode > 0 && tokens[postcode - 1].line == tokens[postcode].line;
  // If just one token precedes the postcode, it is asked only if both share a line and the
  // postcode was reformatted.
  const bool looks_before = postcode > 1 || (shares_line && block.postcode.reformatted);
  if (looks_before && SplitRegion(block, common, behind, postcode - 1, false)) return;

  size_t last = tokens.size();
  while (last > 0 && tokens[last - 1].consumed) --last;
  // The first token is not tried here, even if it is the only one left. Without a known postcode
  // digits are allowed, because the postcode may still be in the same token, as in "Albany NY
  // 12207".
  if (last > 1) SplitRegion(block, common, behind, last - 1, !block.postcode.token);
}

// "Apt# 5" becomes "Apt 5", and "12:14" becomes "12-14".
void TidyUnitNumbers(std::string& text, size_t number, const settings::Words& premise_words,
                     const Trace& trace) {
  // In "Apt# 5" the hash is at 3 and one blank is erased, which gives "Apt#5"; the last step puts
  // a blank in place of the hash. `hash` stays valid in between, as the erased blanks lie behind
  // it and the colon is replaced by a single character.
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
  // A route without a number does not end the search: in "RR Smith RR 4" the first "RR" is passed
  // over and 9 is returned.
  for (size_t at = 0; (at = kernel::FindWords(text, word, at)) != text.npos; ++at) {
    const size_t next = kernel::SkipBlanks(text, at + word.size());
    if (!is_route || kernel::IsDigit(CharAt(text, next))) return at;
  }
  return std::nullopt;
}

void SplitFirstToken(TOKTokenBlock& block, std::span<const std::string> words) {
  if (block.tokens.empty()) return;
  // The order of the list decides, not the place in the text: the first word that is found ends
  // the search. "12 Main St RR 4" is split at 11. If the word already begins the token, nothing is
  // split, but later words are not tried either.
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

KXStatus TOKDispatch(TOKRulesUSA& request) {
  return kernel::AtDoor([&] {
    TOKInstance& instance = *request.instance;
    size_t number = 0;
    // Tidying changes only the texts, so the loop may hold references. SpotRegion can add tokens
    // and must wait until the loop is over.
    for (TOKToken& token : instance.block.tokens) {
      tokeniser::TidyUnitNumbers(token.text, ++number, *request.premise_words, instance.trace);
    }

    tokeniser::SpotRegion(instance.block, *instance.common, tokeniser::kBehindState);
    return 0;
  });
}

KXStatus TOKDispatch(TOKRulesCAN& request) {
  return kernel::AtDoor([&] {
    TOKInstance& instance = *request.instance;
    // However the region is split off, the front of the address stays token 0, which is the one
    // that SplitFirstToken reads.
    tokeniser::SpotRegion(instance.block, *instance.common, tokeniser::kBehindProvince);
    tokeniser::SplitFirstToken(instance.block, instance.record->splitTokens);
    return 0;
  });
}
