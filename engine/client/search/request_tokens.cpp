#include "engine/client/search/request_tokens.h"

#include "engine/client/search/premises/countries.h"
#include "engine/client/search/premises/premise_retention.h"
#include "engine/client/search/token_filters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using tokeniser::TokenItems;

// Organisations are looked for in so many tokens behind the names.
constexpr size_t kTokensWithOrganisation = 2;
constexpr size_t kItemsOnTraceLine = 5;

template <typename Request, typename... Arguments>
KXStatus RunTokeniser(SLCInstance& instance, Arguments... arguments) {
  Request request{instance.tokeniser.get(), arguments...};
  return TOKDispatch(request);
}

KXStatus RulesBeforeBoxes(SLCInstance& instance) {
  if (instance.settings.IsAustralian()) SLCPrepareAustralianTokens(instance);
  if (instance.settings.Is(DataSetKind::kIrl)) SLCPrepareIrlTokens(instance.Block());
  return instance.settings.Is(DataSetKind::kDnk) ? RunTokeniser<TOKRulesDNK>(instance) : 0;
}

KXStatus RulesAfterPostcode(SLCInstance& instance) {
  const ClientSettings& settings = instance.settings;
  switch (settings.kind) {
    case DataSetKind::kFrx:
      return RunTokeniser<TOKRulesFRX>(instance);
    case DataSetKind::kCan:
      return RunTokeniser<TOKRulesCAN>(instance);
    case DataSetKind::kGbr:
    case DataSetKind::kLpg:
      return RunTokeniser<TOKRulesGBR>(instance, std::string_view(settings.separators));
    case DataSetKind::kSgp:
    case DataSetKind::kSgf:
      return RunTokeniser<TOKRulesSGP>(instance);
    case DataSetKind::kUsa:
      return RunTokeniser<TOKRulesUSA>(instance, &settings.shared->premise.plain);
    default:
      return 0;
  }
}

// A number such as 12, 12A or 12-14, but not the 42nd of a street.
bool IsHouseNumber(std::string_view word) {
  return kernel::IsDigit(kernel::CharAt(word, 0)) &&
         std::ranges::count_if(word, kernel::IsAnyLetter) < 2;
}

bool IsOneOf(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](auto own) { return kernel::EqualNoCase(word, own); });
}

// Behind "12 High Street" in "12 High Street Anytown", and behind "85 State Route 73". 0 when no
// word says that it is the type of a street, or no town follows.
size_t EndOfStreet(std::string_view text, const settings::Words& street_types) {
  size_t end_of_street = 0;
  bool has_name = false, has_type = false, follows_type = false, is_numbered = false;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view word = kernel::TakeWord(rest);
    const bool is_number = IsHouseNumber(word);
    const bool is_route = IsOneOf(word, {"Route", "Rte", "Rt", "Highway", "Hwy"}) &&
                          kernel::IsDigit(kernel::CharAt(rest, 0));
    const bool is_type = is_route || settings::HasWord(street_types, word);
    const bool goes_on =
        follows_type &&
        (is_type || is_number || IsOneOf(word, {"N", "S", "E", "W", "NE", "NW", "SE", "SW"}));

    // In "856 Route 15 Jericho" the type stands right behind the house number.
    const bool may_be_type = has_name || (is_route && is_numbered);
    follows_type = goes_on ? is_type : is_type && may_be_type && !has_type;
    if (follows_type || goes_on) end_of_street = text.size() - rest.size();
    is_numbered |= is_number;
    // The true street may still follow: "Mill School St Johns Road", and behind a further number
    // "Mill Lane Garage 12 High Street".
    const bool may_be_saint = !is_numbered && kernel::EqualNoCase(word, "St");
    has_type = (has_type || (follows_type && !may_be_saint)) && (!is_number || goes_on);
    has_name = !is_number;
  }
  const std::string_view town = text.substr(end_of_street);
  return town.empty() || IsOneOf(town, {"North", "South", "East", "West"}) ? 0 : end_of_street;
}

// Also a misspelt one, as in "12 Main Stret".
bool IsStreetType(std::string_view word, const settings::Words& street_types) {
  constexpr size_t kShortestMisspelt = 5;
  return settings::HasWord(street_types, word) ||
         std::ranges::any_of(street_types, [&](const std::string& type) {
           return std::min(type.size(), word.size()) >= kShortestMisspelt &&
                  kernel::EditDistance(kernel::Upper(word), kernel::Upper(type)) <= 1;
         });
}

// Behind "55 Broadway" in "55 Broadway Liverpool" and "55 Broadway Albany NY". 0 unless just one
// word stands for the street, which has no type, and one for the town.
size_t EndOfOneWordStreet(std::string_view text, const settings::Words& street_types) {
  constexpr size_t kStateCode = 2;
  std::string_view behind_number;
  for (std::string_view rest = text; !rest.empty();) {
    if (IsHouseNumber(kernel::TakeWord(rest))) behind_number = rest;
  }
  std::string_view rest = behind_number;
  kernel::TakeWord(rest);
  const size_t end_of_street = text.size() - rest.size();
  const std::string_view town = kernel::TakeWord(rest), state = kernel::TakeWord(rest);
  const bool has_town = !town.empty() && !town.ends_with('.') &&
                        !IsStreetType(town, street_types) &&
                        !IsOneOf(town, {"North", "South", "East", "West"});
  const bool is_all = rest.empty() && (state.empty() || state.size() == kStateCode);
  return has_town && is_all ? end_of_street : 0;
}

// "12 VT 15" and "12 US-2" leave out the word Route. "12 FL 3" has a floor, for Florida's own roads
// are State Roads.
void WriteOutRoute(std::string& text, const DDFCommonRecord& common) {
  constexpr size_t kNumber = 3, kMostDigits = 3;  // behind "VT "
  std::string_view road = text;
  const std::string_view house = kernel::TakeWord(road);
  const size_t digits_end = kernel::SkipWhile(road, kNumber, kernel::IsDigit);
  const size_t end = kernel::SkipWhile(road, digits_end, kernel::IsAnyLetter);
  const bool has_number = digits_end > kNumber && digits_end <= kNumber + kMostDigits &&
                          end <= digits_end + 1 && kernel::IsAmong(road[kNumber - 1], " -");
  if (!has_number || !IsHouseNumber(house)) return;

  const std::string_view code = road.substr(0, kNumber - 1);
  if (kernel::EqualNoCase(code, "FL")) return;
  const auto is_code = [&](const auto& state) { return kernel::EqualNoCase(code, state.code); };
  if (!kernel::EqualNoCase(code, "US") && std::ranges::none_of(common.usStates, is_code)) return;
  text.replace(text.size() - road.size() + code.size(), 1, " Route ");
}

// Where neither a comma nor a postcode parts the street from its town, the type of the street does.
void SplitStreetFromTown(SLCInstance& instance) {
  TOKTokenBlock& block = instance.Block();
  const auto is_searched = [](const TOKToken& token) { return !token.consumed; };
  const auto only = std::ranges::find_if(block.tokens, is_searched);
  if (block.postcode.token || std::ranges::count_if(block.tokens, is_searched) != 1 ||
      !only->determined.IsUnrestricted() || only->user.mask != 0)
    return;
  const settings::Words& street_types = instance.settings.shared->streetDesc.plain;
  size_t end = EndOfStreet(only->text, street_types);
  if (end == 0) end = EndOfOneWordStreet(only->text, street_types);
  if (end > 0) TOKSplitToken(block, {static_cast<size_t>(only - block.tokens.begin()), end});
}

// The filters would take the signs of fractions for punctuation, and 12½ for the house 12.
void WriteOutFractions(std::string& text) {
  constexpr std::pair<char, std::string_view> kFractions[] = {
      {'\xBC', " 1/4"}, {'\xBD', " 1/2"}, {'\xBE', " 3/4"}};
  for (const auto& [sign, digits] : kFractions) {
    for (size_t at = 0; (at = text.find(sign, at)) != std::string::npos;) {
      text.replace(at, 1, digits.substr(kernel::StartsWord(text, at) ? 1 : 0));
    }
  }
}

// Says what a token may be by where it stands, for input whose layout does not.
class DefaultItems {
 public:
  explicit DefaultItems(const TOKTokenBlock& block)
      : tokens_(block.tokens), postcode_(block.postcode) {
    for (size_t index = 0; index < block.tokens.size(); ++index) {
      const TOKToken& token = block.tokens[index];
      if (names_ == index && token.user.IsOnly(datafiles::kName)) ++names_;
      if (token.consumed) continue;
      ++count_;
      last_ = index;
    }
    // "9999 XA 17": the postcode stands for the street.
    const size_t next = postcode_.token ? *postcode_.token + 1 : block.tokens.size();
    number_behind_postcode_ =
        next < block.tokens.size() && kernel::IsDigit(kernel::CharAt(block.tokens[next].text, 0));
  }

  // The position counts only tokens that are not consumed.
  uint32_t ObjectsAt(size_t index, size_t position) const {
    if (IsOnlyPlace(index, position)) return ObjectBit(datafiles::kPlace);
    const uint32_t objects =
        ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox, datafiles::kPlace);
    return position < names_ + kTokensWithOrganisation
               ? objects | ObjectBit(datafiles::kOrganisation)
               : objects;
  }

 private:
  // An address ends with its place, which may share its line with the postcode.
  bool IsOnlyPlace(size_t index, size_t position) const {
    if (count_ < 2 || position + 2 < count_) return false;
    if (number_behind_postcode_ && index == *postcode_.token + 1) return false;
    const bool postcode_follows =
        postcode_.split && postcode_.token == last_ && count_ > 2 && !HoldsRoute(index);
    const bool begins_line =
        postcode_.token == index && (postcode_.flags & PostcodeFlags::kSplitOff) != 0;
    return position + 1 == count_ || postcode_follows || begins_line;
  }

  // The "RR 2 Anytown ON" of an address that was typed without commas.
  bool HoldsRoute(size_t index) const {
    return tokens_[index].line == tokens_.front().line &&
           std::ranges::any_of(tokens_[index].text, kernel::IsDigit);
  }

  const std::vector<TOKToken>& tokens_;
  const TOKPostcodeInfo& postcode_;
  size_t count_ = 0, last_ = 0;
  size_t names_ = 0;  // tokens at the start that hold only names
  bool number_behind_postcode_ = false;
};

// The postcode has been looked for, so a token that is not it, is none.
void RuleOutPostcode(TOKToken& token, const settings::ElementList& postcodes) {
  if (token.determined.IsOnly(datafiles::kPostcode) || token.user.IsOnly(datafiles::kPostcode))
    return;
  ChangeItems(token.determined.Has(datafiles::kPostcode) ? token.determined : token.user,
              tokeniser::Without(postcodes));
}

void RuleOutRetainedElements(TOKToken& token, const RetainedPremise& retained) {
  TokenItems& list = token.determined.items.empty() ? token.user : token.determined;
  for (const RetainedPremise::Part& part : retained.parts) {
    if (!token.retained) list.Remove(part.element);
  }
}

void WriteBoxTexts(SLCInstance& instance, const TOKToken& token, protocol::Token& sent) {
  const ClientSettings& settings = instance.settings;
  const size_t type = TokenFlags::BoxType(token.flags);
  const std::string& name =
      type < settings.box_names.size() ? settings.box_names[type] : token.standard;
  const bool has_number = (token.flags & TokenFlags::kBoxWithoutNumber) == 0;
  sent.filtered_text = has_number && !token.text.empty() ? name + " " + token.text : name;
  sent.bare_text = has_number ? token.text : std::string(kBoxWithoutNumberText);
  if (settings.Is(DataSetKind::kNzl) && !kernel::StartsWithNoCase(token.raw, name)) {
    instance.request.box_wording = true;
  }
}

void WriteFilteredTexts(SLCInstance& instance, TOKToken& token, protocol::Token& sent) {
  const FilteredToken filtered = SLCDetermineTokenObject(instance.settings, token, sent);
  instance.search.fuzzy_street = instance.search.fuzzy_street || filtered.fuzzy_street;
  instance.request.box_wording = instance.request.box_wording || filtered.box_wording;
  instance.request.box_types |= filtered.box_types;

  // A street type does not rule out the firm or the village that has it in its name.
  const std::optional<ElementMasks>& found = filtered.element;
  const bool says_little =
      !found || found->object == datafiles::kPremise || found->object == datafiles::kStreet;
  constexpr uint32_t kOrdinaryObjects = ObjectBits(datafiles::kPremise, datafiles::kOrganisation,
                                                   datafiles::kStreet, datafiles::kPlace);
  token.determined.RemoveIf([&](const DDFElementCode& code) {
    return says_little ? (ObjectBit(code.object) & kOrdinaryObjects) == 0 : !found->Takes(code);
  });
}

void TraceItems(const tokeniser::Trace& trace, const char* source, const TokenItems& list) {
  trace.Write("    %s objects bit pattern %x; %zu address items:-\n", source, list.mask,
              list.items.size());
  for (size_t first = 0; first < list.items.size(); first += kItemsOnTraceLine) {
    std::string line;
    for (size_t i = first; i < std::min(first + kItemsOnTraceLine, list.items.size()); ++i) {
      const DDFElementCode& code = list.items[i];
      line +=
          kernel::Format("%s{%x:%x:%x}", i > first ? ", " : "", code.object, code.level, code.tag);
    }
    trace.Write("        %s\n", line.c_str());
  }
}

void SLCEncodeToken(SLCInstance& instance, size_t index, protocol::Token& sent) {
  TOKToken& token = instance.Tokens()[index];
  sent.text = token.text;
  sent.words.clear();
  if ((token.flags & TokenFlags::kBox) != 0) {
    WriteBoxTexts(instance, token, sent);
  } else if (token.MayBe(datafiles::kPostcode)) {
    sent.filtered_text = sent.bare_text = token.text;
  } else {
    WriteFilteredTexts(instance, token, sent);
  }
  if (instance.settings.IsCertifiedUsa()) sent.text = sent.filtered_text;

  const TOKPostcodeInfo& postcode = instance.Block().postcode;
  sent.index = static_cast<uint16_t>(index);
  sent.line = token.line;
  sent.flags = static_cast<uint16_t>(token.flags);
  sent.postcode = postcode.token != index ? PostcodeMark::kNone
                  : postcode.partial      ? PostcodeMark::kBad
                                          : PostcodeMark::kRecognised;
  sent.marker_match = postcode.token == index && (postcode.flags & PostcodeFlags::kMarker) != 0;
  sent.flat_prefix_added = (token.flags & TokenFlags::kFlatPrefixAdded) != 0;
  sent.determined = token.determined;
  sent.user = token.user;

  const tokeniser::Trace& trace = instance.TokenTrace();
  if (!trace.on) return;
  trace.Write("Sending <%s> as...\n", sent.text.c_str());
  TraceItems(trace, "Batch determined", sent.determined);
  TraceItems(trace, "User specified", sent.user);
}

}  // namespace

std::string SLCApplySubstitutions(std::span<const Conversion> conversions, std::string_view text) {
  std::string converted;
  while (!text.empty()) {
    for (const Conversion& conversion : conversions) {
      if (!kernel::EqualFold(text.substr(0, conversion.from.size()), conversion.from)) continue;
      converted += conversion.to;
      text.remove_prefix(conversion.from.size());
    }
    if (text.empty()) break;
    if (text[0] != '"') converted += text[0];
    text.remove_prefix(1);
  }
  WriteOutFractions(converted);
  kernel::CutAt(converted, tokeniser::kLongestText);
  return converted;
}

KXStatus SLCPrepareTokens(SLCInstance& instance) {
  if (instance.settings.RetainPremises) RETURN_IF_ERROR(SLCRetainPremises(instance));
  RETURN_IF_ERROR(RulesBeforeBoxes(instance));
  RETURN_IF_ERROR(RunTokeniser<TOKFindPOBoxes>(instance));
  instance.request.box_types = instance.Block().box_types;
  if (instance.settings.Is(DataSetKind::kNzl)) SLCPrepareNzTokens(instance);
  RETURN_IF_ERROR(RunTokeniser<TOKLocatePostcode>(instance));
  if (instance.settings.Is(DataSetKind::kUsa)) {
    for (TOKToken& token : instance.Tokens()) WriteOutRoute(token.text, *instance.settings.common);
  }
  if (instance.settings.Is(DataSetKind::kGbr, DataSetKind::kLpg, DataSetKind::kUsa,
                           DataSetKind::kCan)) {
    SplitStreetFromTown(instance);
  }
  return RulesAfterPostcode(instance);
}

bool SLCEncodeTokens(SLCInstance& instance) {
  const ClientSettings& settings = instance.settings;
  TOKTokenBlock& block = instance.Block();
  const DefaultItems defaults(block);
  std::vector<protocol::Token>& sent = instance.request.tokens;
  size_t count = 0;

  for (size_t index = 0, position = 0; index < block.tokens.size(); ++index) {
    TOKToken& token = block.tokens[index];
    token.text = SLCApplySubstitutions(settings.ForceConversion, token.text);
    if (token.consumed) continue;

    const bool is_postcode = block.postcode.token == index;
    if (token.determined.IsUnrestricted()) {
      AddElements(token.determined, *settings.element_table, defaults.ObjectsAt(index, position));
    } else if (!is_postcode) {
      RuleOutPostcode(token, settings.elements.postcode);
    }
    ++position;
    RuleOutRetainedElements(token, instance.search.retained);

    const bool is_wanted = settings.search_mode != protocol::SearchMode::kFromPostcode ||
                           (is_postcode && token.MayBe(datafiles::kPostcode));
    if (!is_wanted || (token.text.empty() && (token.flags & TokenFlags::kBox) == 0)) continue;
    // The tokens of the last request lend their memory.
    if (count == sent.size()) sent.emplace_back();
    SLCEncodeToken(instance, index, sent[count++]);
  }
  sent.resize(count);
  return count > 0 && (!settings.IsAustralian() || IsSearchableInAustralia(instance));
}

}  // namespace search_client
