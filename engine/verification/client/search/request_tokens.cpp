#include "engine/verification/client/search/request_tokens.h"

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/tokeniser/house_numbers.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/name_lines.h"
#include "engine/verification/client/search/premises/premise_retention.h"
#include "engine/verification/client/search/premises/street_end.h"
#include "engine/verification/client/search/token_filters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using tokeniser::TokenItems;

constexpr size_t kItemsOnTraceLine = 5;

// "Hauptstr.5" is "Hauptstr 5", but P.O.Box and "1.tv" stay.
void OpenBehindAbbreviations(std::string& text) {
  for (size_t dot = 0; (dot = text.find('.', dot)) != std::string::npos; ++dot) {
    const size_t letters = dot - kernel::SkipBackWhile(text, dot, kernel::IsAnyLetter);
    if (letters > 1 && kernel::IsAlnum(kernel::CharAt(text, dot + 1))) text[dot] = ' ';
  }
}

// The street of "RMB 12 High Street" is no part of the box, whose kind the tokeniser may not know.
void SplitStreetFromBox(SLCInstance& instance) {
  TOKTokenBlock& block = instance.Block();
  for (size_t index = 0; index < block.tokens.size(); ++index) {
    const TOKToken& token = block.tokens[index];
    if (token.consumed || token.po_box || !token.MayBe(datafiles::kPoBox)) continue;
    const size_t end = NamedBoxEnd(instance.settings, token.text);
    if (end > 0) TOKSplitToken(block, {index, end});
  }
}

// Where commas part the address, its last part is taken for the town alone. So a part that holds
// the street too is split. Beside a postcode the engine can tell the two apart by itself.
void SplitStreetFromTown(SLCInstance& instance) {
  TOKTokenBlock& block = instance.Block();
  // Singapore is one city, and "3 Jalan Besar" all street.
  if (block.postcode.token || instance.settings.Traits().is_one_city) return;
  const auto is_searched = [](const TOKToken& token) { return !token.consumed; };
  auto last = std::find_if(block.tokens.rbegin(), block.tokens.rend(), is_searched);
  // A state, county or rural delivery may have been split off its end already.
  const auto is_cut_off = [&](const TOKToken& token) {
    return token.determined.IsOnly(datafiles::kPlace) ||
           token.determined.IsOnly(datafiles::kStreet);
  };
  while (last != block.tokens.rend() && is_cut_off(*last) && last + 1 != block.tokens.rend() &&
         (last + 1)->continued) {
    ++last;
  }
  if (last == block.tokens.rend() || !last->determined.IsUnrestricted() || last->user.mask != 0)
    return;
  // French data are found by the words of a street and its town together.
  const bool is_first = std::none_of(last + 1, block.tokens.rend(), is_searched);
  if (is_first && instance.settings.Traits().streets_are_found_with_towns) return;
  const bool has_street = std::any_of(last + 1, block.tokens.rend(), [&](const TOKToken& token) {
    return is_searched(token) && SLCNamesHouse(instance.settings, token.text);
  });
  if (has_street) return;

  const size_t end = SLCStreetEnd(instance.settings, last->text);
  const auto index = static_cast<size_t>(block.tokens.rend() - last) - 1;
  // "Mill Farm, Bury St Edmunds" names a saint. If it does not, the search is made again.
  const std::string_view street = kernel::Trim(std::string_view(last->text).substr(0, end));
  const bool may_be_saint = !SLCNamesHouse(instance.settings, street) &&
                            kernel::EqualNoCase(kernel::LastWord(street), "St");
  if (end > 0 && !may_be_saint) TOKSplitToken(block, {index, end});
}

// The filters would leave the n of "n° 12", which may be anything.
void WriteOutNumeroSign(std::string& text) {
  for (size_t at = 1; (at = text.find_first_of("\xB0\xBA", at)) != std::string::npos; ++at) {
    const bool is_sign = kernel::ToUpper(text[at - 1]) == 'N' && kernel::StartsWord(text, at - 1);
    if (is_sign) text.replace(at, 1, "o ");
  }
}

// "2nd Floor" and "Second Floor Right" are no places, wherever they were typed.
bool IsPartOfBuilding(const ClientSettings& settings, std::string_view text) {
  const house_numbers::Habits& habits = *settings.habits;
  const house_numbers::TypedNumbers numbers(habits, text);
  const auto is_other = [&](std::string_view word) {
    return numbers.At(static_cast<size_t>(word.data() - text.data())) == nullptr &&
           !habits.words.Has(settings::WordKind::kFloorName, word) &&
           !house_numbers::NamesUnit(habits, word);
  };
  return !numbers.All().empty() &&
         std::ranges::all_of(numbers.All(), &house_numbers::Number::IsWithinHouse) &&
         !kernel::AnyWord(text, is_other);
}

// The "2nd Floor" beside "30 Church Road" is in no Floor Lane.
void RuleOutStreetOfPart(SLCInstance& instance, TOKToken& token) {
  const bool has_street_elsewhere =
      std::ranges::any_of(instance.Tokens(), [&](const TOKToken& other) {
        return &other != &token && !other.consumed && SLCNamesHouse(instance.settings, other.text);
      });
  if (!has_street_elsewhere || !IsPartOfBuilding(instance.settings, token.text)) return;
  token.determined.RemoveIf(
      [](const DDFElementCode& code) { return code.object == datafiles::kStreet; });
}

// But a line of names stays one.
void ForgetFields(SLCInstance& instance) {
  for (TOKToken& token : instance.Tokens()) {
    if (token.user.mask == 0 || token.user.IsOnly(datafiles::kName)) continue;
    token.user.Clear();
    token.determined.mask = kUnrestricted;
  }
}

// People also write the flat into a list's field for the town or the telephone number, and the town
// or its state into that for the postcode.
void WidenLastFields(SLCInstance& instance) {
  constexpr uint32_t kLast =
      ObjectBits(datafiles::kPlace, datafiles::kPostcode, datafiles::kTelephoneKey);
  TOKTokenBlock& block = instance.Block();
  for (TOKToken& token : block.tokens) {
    const bool is_last = token.user.mask != 0 && (token.user.mask & ~kLast) == 0;
    const bool is_postcode = block.postcode.token && &token == &block.tokens[*block.postcode.token];
    if (token.consumed || !is_last || is_postcode) continue;
    const bool is_flat = IsPartOfBuilding(instance.settings, token.text);
    if (!is_flat && !token.user.IsOnly(datafiles::kPostcode)) continue;
    token.user.Clear();
    AddElements(token.user, *instance.settings.element_table,
                ObjectBit(is_flat ? datafiles::kPremise : datafiles::kPlace));
  }
}

// Says what a token may be by where it stands, for input whose layout does not.
class DefaultItems {
 public:
  DefaultItems(const ClientSettings& settings, const TOKTokenBlock& block)
      : settings_(settings), tokens_(block.tokens), postcode_(block.postcode) {
    for (size_t index = 0; index < block.tokens.size(); ++index) {
      const TOKToken& token = block.tokens[index];
      if (names_ == index && token.user.IsOnly(datafiles::kName)) ++names_;
      if (token.consumed) continue;
      if (firms_ == count_ && !NamesHouseOrStreet(token.text)) ++firms_;
      ++count_;
      last_ = index;
    }
    // "9999 XA 17": the postcode stands for the street.
    const size_t next = postcode_.token ? *postcode_.token + 1 : block.tokens.size();
    number_behind_postcode_ =
        next < block.tokens.size() && kernel::IsDigit(kernel::CharAt(block.tokens[next].text, 0));
    place_may_lead_ = PlaceMayLead();
  }

  // The position counts only tokens that are not consumed.
  uint32_t ObjectsAt(size_t index, size_t position) const {
    if (IsOnlyPlace(index, position)) return ObjectBit(datafiles::kPlace);
    const size_t before = position < firms_ ? position : names_;
    return ObjectBit(datafiles::kPlace) | ObjectsBeforeTown(position - std::min(position, before));
  }

 private:
  bool NamesHouseOrStreet(std::string_view text) const {
    return kernel::AnyWord(text, [&](std::string_view word) {
      return kernel::HasDigit(word) || settings::HasWord(settings_.shared->streetDesc.plain, word);
    });
  }

  // An address ends with its place, which may share its line with the postcode, and with the house
  // too if nobody could tell where the street ends.
  bool IsOnlyPlace(size_t index, size_t position) const {
    if (IsRegionBehindHouse(index)) return true;
    if (count_ < 2 || position + 2 < count_) return false;
    if (number_behind_postcode_ && index == *postcode_.token + 1) return false;
    if (place_may_lead_) return false;
    const bool postcode_follows =
        postcode_.split && postcode_.token == last_ && count_ > 2 && !HoldsRoute(index);
    const bool begins_line =
        postcode_.token == index && (postcode_.flags & PostcodeFlags::kSplitOff) != 0;
    return (position + 1 == count_ || postcode_follows || begins_line) && !HoldsStreet(index) &&
           !IsPartOfBuilding(settings_, tokens_[index].text);
  }

  // "6 Manchester Road, Anytown, Greater Manchester" names its street once.
  bool IsRegionBehindHouse(size_t index) const {
    return settings_.habits->words.Has(settings::WordKind::kRegion, tokens_[index].text) &&
           std::any_of(tokens_.begin(), tokens_.begin() + static_cast<std::ptrdiff_t>(index),
                       [&](const TOKToken& token) { return NamesHouse(token); });
  }
  bool NamesHouse(const TOKToken& token) const {
    return !token.consumed && SLCNamesHouse(settings_, token.text);
  }

  // "1099 Prøveby, Havnegade 7, st th" ends with a flat, and "AB2 5LW, Rose Cottage, Green Lane"
  // with the street.
  bool PlaceMayLead() const {
    if (!postcode_.token || tokens_[*postcode_.token].piece > 1) return false;
    const auto is_searched = [](const TOKToken& token) { return !token.consumed; };
    const auto leads = [&](const TOKToken& token) {
      return is_searched(token) && token.piece <= tokens_[*postcode_.token].piece;
    };
    const auto names_house = [&](const TOKToken& token) {
      return leads(token) && SLCNamesHouse(settings_, token.text);
    };
    const auto behind =
        std::ranges::count_if(tokens_, is_searched) - std::ranges::count_if(tokens_, leads);
    return behind > 1 && std::ranges::none_of(tokens_, names_house);
  }

  // The first token with a house number has its street too. Beside a postcode nobody has parted the
  // "Green Lane Samplebury" of "Rose Cottage, Green Lane Samplebury AB2 5LW".
  bool HoldsStreet(size_t index) const {
    const auto names_house = [&](const TOKToken& token) { return NamesHouse(token); };
    const auto token = tokens_.begin() + static_cast<std::ptrdiff_t>(index);
    const bool has_both = postcode_.token && SLCStreetEnd(settings_, token->text) > 0;
    return (names_house(*token) || has_both) && std::none_of(tokens_.begin(), token, names_house);
  }

  // The "RR 2 Anytown ON" of an address that was typed without commas.
  bool HoldsRoute(size_t index) const {
    return tokens_[index].line == tokens_.front().line && kernel::HasDigit(tokens_[index].text);
  }

  const ClientSettings& settings_;
  const std::vector<TOKToken>& tokens_;
  const TOKPostcodeInfo& postcode_;
  size_t count_ = 0, last_ = 0;
  size_t names_ = 0;  // tokens at the start that hold only names
  size_t firms_ = 0;  // and that may: "Smith, Jones & Co, Sample Bakery, 40 High Street"
  bool number_behind_postcode_ = false, place_may_lead_ = false;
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
  if (!kernel::StartsWithNoCase(token.raw, name)) instance.request.box_wording = true;
}

void WriteFilteredTexts(SLCInstance& instance, TOKToken& token, protocol::Token& sent) {
  const FilteredToken filtered = SLCDetermineTokenObject(instance.settings, token, sent);
  instance.search.fuzzy_street = instance.search.fuzzy_street || filtered.fuzzy_street;
  instance.request.box_wording = instance.request.box_wording || filtered.box_wording;
  instance.request.box_types |= filtered.box_types;
  RuleOutStreetOfPart(instance, token);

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

bool HoldsBox(const SLCInstance& instance) {
  return instance.request.box_types != 0 &&
         std::ranges::any_of(instance.Tokens(), [](const TOKToken& token) {
           return !token.consumed && token.Objects() == ObjectBit(datafiles::kPoBox);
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
  if (instance.settings.AreCertifiedElsewhere()) sent.text = sent.filtered_text;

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

std::string SLCApplySubstitutions(const ClientSettings& settings, std::string_view text) {
  std::string converted;
  while (!text.empty()) {
    for (const Conversion& conversion : settings.ForceConversion) {
      if (!kernel::EqualFold(text.substr(0, conversion.from.size()), conversion.from)) continue;
      converted += conversion.to;
      text.remove_prefix(conversion.from.size());
    }
    if (text.empty()) break;
    if (text[0] != '"') converted += text[0];
    text.remove_prefix(1);
  }
  house_numbers::PartNumbers(*settings.habits, converted);
  WriteOutNumeroSign(converted);
  kernel::CutAt(converted, tokeniser::kLongestText);
  return converted;
}

KXStatus SLCPrepareTokens(SLCInstance& instance) {
  TakeAddressFromNames(instance);
  if (!instance.heeds_fields) ForgetFields(instance);
  // "Hauptstr. 5 / 3" is "Hauptstr. 5/3", but a name stays as it is: "Ph.D."
  for (TOKToken& token : instance.Tokens()) {
    if (token.user.IsOnly(datafiles::kName)) continue;
    tokeniser::CloseUpSeparators(token.text, "/");
    OpenBehindAbbreviations(token.text);
    token.text = house_numbers::WithNumbersApart(*instance.settings.habits, token.text);
    const house_numbers::TypedNumbers numbers(*instance.settings.habits, token.text);
    if (std::string range = house_numbers::WithRangeJoined(numbers); !range.empty()) {
      token.text = std::move(range);
    }
  }
  if (instance.settings.RetainPremises) RETURN_IF_ERROR(SLCRetainPremises(instance));
  const CountrySteps& country = StepsOf(instance.settings.kind);
  country.before_boxes(instance);
  RETURN_IF_ERROR(RunTokeniser<TOKFindPOBoxes>(instance));
  instance.request.box_types = instance.Block().box_types;
  SplitStreetFromBox(instance);
  country.before_postcode(instance);
  RETURN_IF_ERROR(RunTokeniser<TOKLocatePostcode>(instance));
  WidenLastFields(instance);
  country.behind_postcode(instance);
  SplitStreetFromTown(instance);
  return country.last(instance);
}

bool SLCEncodeTokens(SLCInstance& instance) {
  const ClientSettings& settings = instance.settings;
  TOKTokenBlock& block = instance.Block();
  const DefaultItems defaults(settings, block);
  std::vector<protocol::Token>& sent = instance.request.tokens;
  size_t count = 0;

  for (size_t index = 0, position = 0; index < block.tokens.size(); ++index) {
    TOKToken& token = block.tokens[index];
    token.text = SLCApplySubstitutions(settings, token.text);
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
  return count > 0 && !(StepsOf(settings.kind).lacks_boxes && HoldsBox(instance));
}

}  // namespace search_client
