// French tokens: a range of house numbers gets a hyphen, and the number of the departement beside
// the town, as in "Villexemple 96", becomes a token of its own.
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

using kernel::CharAt;

constexpr DDFElementCode kDepartement[] = {{datafiles::kPlace, 0, 0}};
constexpr size_t kDepartementDigits = 2, kShortestTownWithDepartement = 4;

// Walks from the end of the text to the left, so the last range wins and at most one is changed. A
// range is digits, one character that is neither letter, digit nor blank, and digits again,
// standing apart from other words. In "12/14 rue" `end` is 5, `second` 3 and `first` 0, which
// gives "12-14 rue". A range that already has its hyphen counts as found too and ends the search.
bool HyphenateLastRange(std::string& text, const Trace& trace) {
  for (size_t end = text.size(); end > 0; --end) {
    if (!kernel::IsBlankOrEnd(text, end)) continue;
    const size_t second = kernel::SkipBackWhile(text, end, kernel::IsDigit);
    if (second == end || second == 0) continue;
    const size_t separator = second - 1;
    if (kernel::IsAlnum(text[separator]) || kernel::IsSpace(text[separator])) continue;
    const size_t first = kernel::SkipBackWhile(text, separator, kernel::IsDigit);
    if (first == separator || !kernel::StartsWord(text, first)) continue;
    // "12/8", "12/132" and "2/17" are a flat and its house, or the other way round.
    constexpr int kWidestWithSlash = 20;
    const std::string_view low = std::string_view(text).substr(first, separator - first);
    const std::string_view high = std::string_view(text).substr(second, end - second);
    // With a slash the width must be positive, even and at most 20: "12/14" has 2 and passes,
    // while "12/8" has -4, "12/132" has 120 and "2/17" has 15. With another separator a positive
    // width is enough.
    const int width = kernel::ToLong(high) - kernel::ToLong(low);
    const bool is_on_one_side = width % 2 == 0 && width <= kWidestWithSlash;
    if (width <= 0 || (text[separator] == '/' && !is_on_one_side)) continue;

    trace.Write("Identified premise range '%s'\n\n", text.substr(first, end - first).c_str());
    text[separator] = '-';
    return true;
  }
  return false;
}

void HyphenatePremiseRange(TOKTokenBlock& block, const Trace& trace) {
  auto is_premise = [](const TOKToken& token) {
    return token.Objects() == ObjectBit(datafiles::kPremise);
  };
  // Once one token can be nothing but a premise, other tokens are not asked, so a range in the
  // street or town stays as typed.
  const bool has_premise_token = std::ranges::any_of(block.tokens, is_premise);
  for (size_t index = block.tokens.size(); index-- > 0;) {
    TOKToken& token = block.tokens[index];
    const bool is_asked = !token.consumed && (!has_premise_token || is_premise(token));
    if (is_asked && HyphenateLastRange(token.text, trace)) return;
  }
}

// The only number of an address is its house number.
bool LacksDepartement(const TOKTokenBlock& block) {
  size_t numbers = 0;
  for (const TOKToken& token : block.tokens) {
    // A list with this element alone means that the departement is already settled, and no second
    // one is looked for.
    for (const TokenItems* list : {&token.determined, &token.user}) {
      if (list->items.size() == 1 && list->Holds(kDepartement[0])) return false;
    }
    if (token.Objects() == ObjectBit(datafiles::kPostcode)) continue;
    // A run of digits is counted at its last digit, so "1945" is one number and "12-14" two.
    for (size_t at = 0; at < token.text.size(); ++at) {
      if (kernel::IsDigit(token.text[at]) && !kernel::IsDigit(CharAt(token.text, at + 1)))
        ++numbers;
    }
  }
  return numbers > 1;
}

bool MayBeDepartement(const TOKToken& token) {
  return !token.consumed &&
         (token.determined.IsUnrestricted() || token.determined.Holds(kDepartement[0]) ||
          token.user.Holds(kDepartement[0]));
}

// The check for an empty word is needed because all_of holds for no characters at all. "5" and
// "96" pass; "971" and "2A" do not.
bool IsDepartementNumber(std::string_view word) {
  return !word.empty() && word.size() <= kDepartementDigits &&
         std::ranges::all_of(word, kernel::IsDigit);
}

// The token of the number that belongs to the town's token, split off it if need be.
std::optional<size_t> DepartementBeside(TOKInstance& instance, size_t town) {
  TOKTokenBlock& block = instance.block;
  auto is_number = [&](size_t index) {
    return index < block.tokens.size() && MayBeDepartement(block.tokens[index]) &&
           IsDepartementNumber(block.tokens[index].text);
  };
  auto split = [&](size_t offset, size_t number) -> std::optional<size_t> {
    if (TOKSplitToken(block, {town, offset})) return number;
    instance.trace.Write("WARNING: Departement number spotting: token splitting failed\n\n");
    return std::nullopt;
  };

  const std::string text = block.tokens[town].text;
  // Four characters are one letter, a blank and two digits. A shorter token ends the search even
  // if a number stands beside it.
  if (!MayBeDepartement(block.tokens[town]) || text.size() < kShortestTownWithDepartement)
    return {};
  // The places are tried in a fixed order: the next token, the last word of the town's own token,
  // its first word, and the token before. A number in the town's token that belongs to a unit ends
  // the search and does not lead on to the next place.
  if (is_number(town + 1)) return town + 1;

  auto takes_number = [&](size_t start, size_t end) {
    const std::string before = text.substr(start, end - start);
    const auto is_before = [&](const std::string& word) { return kernel::EqualFold(word, before); };
    return house_numbers::NamesUnit(house_numbers::HabitsOf("FRX"), before) ||
           std::ranges::any_of(instance.record->nonDepartementWords, is_before);
  };
  const size_t last_word = kernel::WordStart(text, text.size());
  // "Villexemple 96" is split at 12, which leaves the town at `town` and puts the number behind
  // it. In the case below the number comes first, so it keeps the index `town` and the town moves
  // up.
  if (IsDepartementNumber(text.substr(last_word))) {
    const size_t end = kernel::SkipBackWhile(text, last_word, kernel::IsSpace);
    return takes_number(kernel::WordStart(text, end), end) ? std::nullopt
                                                           : split(last_word, town + 1);
  }
  const size_t first_word = kernel::WordEnd(text, 0);
  if (IsDepartementNumber(text.substr(0, first_word))) {
    // Where no town was typed this is the street, and its number the house: "17 rue du 8 Mai".
    const size_t start = kernel::SkipBlanks(text, first_word);
    return takes_number(start, kernel::WordEnd(text, start)) ? std::nullopt
                                                             : split(first_word, town);
  }
  // For the first token `town - 1` wraps round to the largest size_t, which the bounds check in
  // is_number refuses.
  return is_number(town - 1) ? std::optional(town - 1) : std::nullopt;
}

void SplitDepartement(TOKInstance& instance) {
  std::vector<TOKToken>& tokens = instance.block.tokens;
  const auto town = std::find_if(tokens.rbegin(), tokens.rend(), [](const TOKToken& token) {
    return !token.consumed && kernel::HasLetter(token.text);
  });
  if (town == tokens.rend() || !LacksDepartement(instance.block)) return;
  // The distance to rend() less one turns the reverse iterator into an index. An index is passed
  // because a split changes the vector, after which the iterator may no longer be used.
  const auto number = DepartementBeside(instance, static_cast<size_t>(tokens.rend() - town) - 1);
  if (!number) return;

  TOKToken& token = tokens[*number];
  TOKSetTokenItems(token, token.Kind(), kDepartement);
  // A single digit gets a leading zero: "1" becomes "01".
  if (token.text.size() < kDepartementDigits) token.text.insert(0, 1, '0');
  instance.trace.Write("Identified departement number '%s'\n\n", token.text.c_str());
}

}  // namespace
}  // namespace tokeniser

KXStatus TOKDispatch(TOKRulesFRX& request) {
  return kernel::AtDoor([&] {
    tokeniser::HyphenatePremiseRange(request.instance->block, request.instance->trace);
    tokeniser::SplitDepartement(*request.instance);
    return 0;
  });
}
