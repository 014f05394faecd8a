// British tokens: ranges of house numbers lose their blanks, telephone numbers take the form of the
// key finder, and in the Scottish cities the position of a tenement flat becomes a token of its
// own.
#include "engine/indexes/keyfinder/telephone.h"
#include "engine/tokeniser/house_numbers.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

using kernel::CharAt;

struct TenementCity {
  std::string_view name, postcode_area;
};
constexpr TenementCity kTenementCities[] = {
    {"EDINBURGH", "EH"}, {"GLASGOW", "G"}, {"DUNDEE", "DD"}, {"ABERDEEN", "AB"}};

constexpr size_t kFlatPositionLength = 3;
constexpr DDFElementCode kFlatPositionElements[] = {
    {datafiles::kPremise, 0, 1}, {datafiles::kPremise, 1, 0}, {datafiles::kPremise, 1, 1}};

bool NamesTenementCity(const TOKToken& token) {
  const std::string_view text = token.text;
  return std::ranges::any_of(kTenementCities, [&](const TenementCity& city) {
    const std::string_view end = text.substr(text.size() - std::min(text.size(), city.name.size()));
    return (token.MayBe(datafiles::kPlace) && kernel::EqualNoCase(end, city.name)) ||
           (token.MayBe(datafiles::kPostcode) && text.starts_with(city.postcode_area) &&
            !kernel::IsAnyLetter(CharAt(text, city.postcode_area.size())));
  });
}

// A floor (a digit, or basement, ground, principal, top), "F", and a door (a digit, left or right):
// "2F1", "GFL". With a house number behind it, "2/1" and "G-L" are such positions too.
bool IsFlatPosition(std::string_view word, bool number_follows) {
  auto is = [&](size_t at, std::string_view set) {
    return kernel::IsAmong(kernel::ToUpper(word[at]), set);
  };
  return word.size() == kFlatPositionLength && is(0, "0123456789BGPT") &&
         is(1, number_follows ? "F/-" : "F") && is(2, "0123456789LR");
}

std::optional<size_t> FlatPositionEnd(const TOKTokenBlock& block, size_t index) {
  const std::string_view text = block.tokens[index].text;
  const std::string_view next_token =
      index + 1 < block.tokens.size() ? block.tokens[index + 1].text : std::string_view();
  for (size_t at = 0, next = 0; at < text.size(); at = next) {
    const size_t end = kernel::WordEnd(text, at);
    next = kernel::SkipBlanks(text, end);
    const char follower = next < text.size() ? text[next] : CharAt(next_token, 0);
    if (IsFlatPosition(text.substr(at, end - at), kernel::IsDigit(follower))) return end;
  }
  return std::nullopt;
}

void SplitFlatPosition(TOKTokenBlock& block) {
  for (size_t index = 0; index < block.tokens.size() && !block.Full(); ++index) {
    if (block.tokens[index].consumed || !block.tokens[index].MayBe(datafiles::kPremise)) continue;
    std::optional<size_t> end = FlatPositionEnd(block, index);
    if (!end) continue;

    // The house of "9 Castle Terrace 2F1" is no part of the flat, as the word of "Flat 2F1" is.
    const size_t start = *end - kFlatPositionLength;
    if (start > 0 && kernel::IsDigit(block.tokens[index].text[0])) {
      if (!TOKSplitToken(block, {index++, start}) || block.Full()) return;
      end = kFlatPositionLength;
    }
    TOKSplitToken(block, {index, *end, ItemKind::kDetermined, ReplaceBy(kFlatPositionElements)});
    block.tokens[index].flags |= TokenFlags::kFlatPosition;
    return;
  }
}

// Each number in the token gets one of its own.
KXStatus PrepareTelephoneNumbers(TOKInstance& instance, size_t index) {
  std::vector<TOKToken>& tokens = instance.block.tokens;
  KFCFindNumbers request{instance.telephone.get(), tokens[index].text};
  RETURN_IF_ERROR(KFCDispatch(request));
  tokens[index].consumed = request.numbers.empty();
  for (size_t i = 0; i < request.numbers.size(); ++i) {
    if (i > 0 && instance.block.Full()) break;
    if (i > 0) tokens.insert(tokens.begin() + index + i, tokens[index]);
    tokens[index + i].text = request.numbers[i];
  }
  return 0;
}

}  // namespace
}  // namespace tokeniser

KXStatus TOKDispatch(TOKRulesGBR& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    bool in_tenement_city = false;
    std::vector<TOKToken>& tokens = request.instance->block.tokens;
    for (size_t index = tokens.size(); index-- > 0;) {  // backwards, because tokens are added
      TOKToken& token = tokens[index];
      if (token.consumed) continue;
      if (token.MayBe(datafiles::kPremise)) {
        TidyBlanks(token);
        tokeniser::CloseUpSeparators(token.text, request.separators);
      } else if (token.user.Has(datafiles::kTelephoneKey)) {
        RETURN_IF_ERROR(tokeniser::PrepareTelephoneNumbers(*request.instance, index));
      }
      in_tenement_city = in_tenement_city || tokeniser::NamesTenementCity(tokens[index]);
    }
    if (in_tenement_city) tokeniser::SplitFlatPosition(request.instance->block);
    return 0;
  });
}
