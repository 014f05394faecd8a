// Danish addresses write floor and door behind the house number: "Strandvej 12 3 tv". The floor
// gets a token of its own, so that it is not taken for the house.
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/tokeniser/house_numbers.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace tokeniser {
namespace {

constexpr DDFElementCode kDanishFloor = {datafiles::kPremise, 1, 0};
constexpr DDFElementCode kDanishDoor = {datafiles::kPremise, 2, 0};

// "Havnegade 7 | st th" and "Havnegade 7 | 1 th".
std::optional<size_t> DanishSplitPoint(std::string_view text) {
  using house_numbers::Counts, house_numbers::Number;
  const house_numbers::TypedNumbers numbers(house_numbers::HabitsOf("DNK"), text);
  bool has_house = false;
  for (const Number& number : numbers.All()) {
    const bool is_inside = number.counts == Counts::kFloor || number.counts == Counts::kDoor;
    if (has_house && is_inside) return numbers.Before(number).size();
    has_house |= number.counts == Counts::kHouse;
  }
  for (size_t at = 0; at < text.size(); ++at) {
    if (const auto split = SplitBetweenNumbers(text, at)) return split;
  }
  return std::nullopt;
}

// A layout that names only this element for the line must have meant it.
void RuleOut(TOKToken& token, const DDFElementCode& element) {
  if (token.Kind() == ItemKind::kDetermined || token.user.items.size() > 1) {
    token.Items(token.Kind()).Remove(element);
  }
}

bool SplitDanishToken(TOKInstance& instance, size_t index, const DDFElementCode& split_off) {
  TOKTokenBlock& block = instance.block;
  const auto offset = DanishSplitPoint(block.tokens[index].text);
  if (!offset) return false;

  TOKSplit split = {index, *offset, block.tokens[index].Kind()};
  const settings::ElementList elements = ElementsOf(
      *instance.elements, ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox));
  if (split.kind == ItemKind::kDetermined) split.first = split.second = ReplaceBy(elements);
  if (!TOKSplitToken(block, split)) return false;
  RuleOut(block.tokens[index], split_off);
  return true;
}

void ApplyDanishRules(TOKInstance& instance) {
  std::vector<TOKToken>& tokens = instance.block.tokens;
  std::optional<size_t> first_split;
  bool met_number = false;
  // The last part is the town, and a country may stand behind it.
  const auto follows_part = [&](size_t index) {
    return std::any_of(tokens.begin() + static_cast<ptrdiff_t>(index) + 1, tokens.end(),
                       [](const TOKToken& token) { return !token.consumed; });
  };
  for (size_t index = 0; index < tokens.size() && follows_part(index); ++index) {
    if (tokens[index].consumed) continue;
    TidyBlanks(tokens[index]);
    if (!tokens[index].MayBe(datafiles::kPremise)) continue;

    const bool is_first_number = !met_number && kernel::HasDigit(tokens[index].text);
    met_number = met_number || is_first_number;
    const bool is_floor = first_split && index == *first_split + 1;
    if (SplitDanishToken(instance, index, is_floor ? kDanishDoor : kDanishFloor)) {
      if (!first_split) first_split = index;
    } else if (is_first_number && EndsWithNumber(tokens[index].text)) {
      RuleOut(tokens[index], kDanishFloor);
    }
  }
}

}  // namespace
}  // namespace tokeniser

KXStatus TOKDispatch(TOKRulesDNK& request) {
  return kernel::AtDoor([&] {
    tokeniser::ApplyDanishRules(*request.instance);
    return 0;
  });
}
