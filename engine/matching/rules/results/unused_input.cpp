#include "engine/matching/rules/results/unused_input.h"

#include <algorithm>
#include <array>
#include <functional>

#include "engine/client/protocol/check_flags.h"
#include "engine/client/protocol/element_flags.h"
#include "engine/client/protocol/result_flags.h"
#include "engine/client/protocol/unused_flags.h"
#include "engine/client/support/element_texts.h"
#include "engine/client/support/numbers.h"
#include "engine/matching/core/data/element_search.h"
#include "engine/matching/core/text/text_tools.h"
#include "engine/matching/core/text/token_text.h"
#include "engine/matching/core/text/word_lists.h"
#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/rules/countries/singapore.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using protocol::UnusedItem;

void SLGWriteComponent(std::vector<UnusedItem>& items, const SLGToken& token, std::string_view text,
                       uint32_t flags) {
  items.push_back(
      {.token = token.index, .flags = static_cast<uint16_t>(flags), .text = std::string(text)});
}

void SLGResultEncodeNameTokenText(const Tokens& tokens, Map& name_map,
                                  std::vector<UnusedItem>& items) {
  constexpr uint32_t kFlags = UnusedFlags::kOpen | UnusedFlags::kName;
  SLGSortMap(name_map);
  for (size_t number = 0; number < tokens.size(); ++number) {
    const std::string_view text = tokens[number].text;
    size_t from = 0;
    const auto write_up_to = [&](size_t end) {
      const std::string_view between =
          end > from ? kernel::Trim(text.substr(from, end - from)) : std::string_view();
      if (!between.empty())
        SLGWriteComponent(items, tokens[number], between,
                          kFlags | (from == 0 && end == text.size() ? UnusedFlags::kWholeToken
                                                                    : UnusedFlags::kPartOfToken));
    };
    for (const SLGMapEntry& entry : name_map) {
      if (entry.token != number || entry.element.object != datafiles::kName) continue;
      write_up_to(entry.characters.first);
      from = entry.characters.last + size_t{1};
    }
    write_up_to(text.size());
  }
}

// Unused characters of one token, and the entry of the map that they belong with.
struct UnusedSpan {
  size_t entry = 0, token = 0;
  size_t from = 0, to = 0;
  bool before = false;   // they stand before the entry
  bool at_edge = false;  // no other entry stands between them and the end of their token
  bool whole = false;
};

class UnusedAddressInput {
 public:
  UnusedAddressInput(const SLGInstance& instance, SLGMatch& match, std::vector<UnusedItem>& items)
      : instance_(instance),
        options_(instance.options),
        tokens_(instance.request.tokens),
        match_(match),
        map_(match.map),
        items_(items) {}

  void List() {
    const auto first_street = std::ranges::find_if(map_, IsStreet);
    has_street_ = first_street != map_.end();
    ListLeadingTokens();
    const bool street_takes_start =
        IsStreet(map_.front()) && !InMode(SearchMode::kDataOnly) && !IsAustralianGroup();
    if (!street_takes_start) ListStartOfToken();
    ListPremisePart();
    if (has_street_)
      ListAroundStreet(static_cast<size_t>(first_street - map_.begin()), street_takes_start);
    ListOtherTokens();
  }

 private:
  static bool IsStreet(const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kStreet;
  }
  static bool IsPremise(const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise;
  }
  bool InMode(SearchMode mode) const { return instance_.request.search_mode == mode; }
  bool IsPartial() const { return (match_.result_flags & ResultFlags::kPartial) != 0; }
  bool NumberLeadsStreet() const {
    return instance_.tables.shared->numberAssociation ==
           DDFVelmoraSharedSettings::kNumberBeforeStreet;
  }
  bool NumberFollowsStreet() const {
    return instance_.tables.shared->numberAssociation ==
           DDFVelmoraSharedSettings::kNumberBehindStreet;
  }
  bool IsAustralianGroup() const {
    return options_.Is(DataSetKind::kAus) &&
           (match_.element_flags &
            (ElementFlags::Aus::kGroupMatch | ElementFlags::Aus::kLocalityMatch)) != 0;
  }
  bool IsNewZealandAddress() const {
    return options_.Is(DataSetKind::kNzl) && InMode(SearchMode::kAddress);
  }
  bool SplitsCareOf() const { return IsNewZealandAddress() && options_.SplitCareOf; }
  bool RetainsRuralPremise() const {
    return IsNewZealandAddress() && options_.RetainRuralPremise &&
           (match_.element_flags & ElementFlags::Nzl::kRuralPremise) != 0;
  }
  bool MayJoinElements() const {
    return !options_.premise_can_be_unknown && !(options_.verification && IsPartial());
  }
  bool IsMapped(size_t token) const {
    return std::ranges::any_of(map_,
                               [&](const SLGMapEntry& entry) { return entry.token == token; });
  }
  // The B of "12 B, High Street", which the client gets in a list of its own.
  bool IsLetterOfNumber(const SLGToken& token, std::string_view text) const {
    return text.size() == 1 && std::ranges::any_of(match_.letters, [&](const auto& item) {
             return item.token == token.index && item.letter == text[0];
           });
  }
  uint32_t BeforeStreet() const { return has_street_ ? UnusedFlags::kBeforeMatch : 0; }

  void ListLeadingTokens();
  void ListBeforeRuralPremise(const SLGToken& token, std::string_view text);
  bool NamesOwnSuffix(const SLGToken& token) const;
  bool NamesOwnStreet(std::string_view text) const;
  void ListStartOfToken();
  size_t EndOfPremisePart() const;
  void ListPremisePart();
  void ListAroundStreet(size_t first_street, bool with_first_entry);
  void ListBeforeStreet(size_t first_street, bool with_first_entry);
  void ListBehindStreet(size_t last_street);
  void ListBehindEntry(size_t entry);
  void ListTokensBehindStreet(size_t last_street);
  bool NamesOwnPlace(std::string_view text) const;
  void ListOtherTokens();
  size_t StartOfWord(const SLGMapEntry& entry) const;
  size_t EndOfWord(const SLGMapEntry& entry) const;
  void SLGResultEncodeTokenText(const UnusedSpan& span);
  void LeaveOutOfWordScore(const UnusedSpan& span);
  std::string WithoutStreetTypes(std::string_view text, bool before) const;
  bool LacksPremiseBeforeStreet() const;
  void JoinElement(const UnusedSpan& span, std::string_view text);

  const SLGInstance& instance_;
  const Options& options_;
  const Tokens& tokens_;
  SLGMatch& match_;
  const Map& map_;
  std::vector<UnusedItem>& items_;
  bool has_street_ = false;
};

void UnusedAddressInput::ListLeadingTokens() {
  const SLGMapEntry& first = map_.front();
  for (size_t number = 0; number < first.token; ++number) {
    const SLGToken& token = tokens_[number];
    if (token.text.empty() || token.IsPostcode() || NamesOwnSuffix(token)) continue;
    uint32_t flags = UnusedFlags::kOpen;
    if (NumberLeadsStreet() && IsPremise(first) && SplitsCareOf()) {
      const auto care_of = SLGCareOfFind(instance_, token, 0);
      if (care_of && !care_of->followed) flags |= UnusedFlags::kCareOf;
    } else if (NumberLeadsStreet() && IsStreet(first) && number + 1 == first.token) {
      if (RetainsRuralPremise() && token.rural_premise) {
        ListBeforeRuralPremise(token, token.text);
        flags = UnusedFlags::kConsumed;
      }
      flags |= UnusedFlags::kTokenBeforeStreet;
    }
    SLGWriteComponent(items_, token, {}, flags | UnusedFlags::kWholeToken | BeforeStreet());
  }
}

// Of "Rose Cottage 99" only the number has joined the match.
void UnusedAddressInput::ListBeforeRuralPremise(const SLGToken& token, std::string_view text) {
  const size_t end = kernel::SkipBackWhile(text, text.size(), std::not_fn(kernel::IsDigit));
  text = kernel::Trim(text.substr(0, kernel::SkipBackWhile(text, end, kernel::IsDigit)));
  if (!kernel::HasAlnum(text)) return;
  SLGWriteComponent(items_, token, text,
                    UnusedFlags::kOpen | UnusedFlags::kPartOfToken | UnusedFlags::kBeforeMatch);
}

// "Unit B" for a house of the geocoded Australian data that has the suffix B.
bool UnusedAddressInput::NamesOwnSuffix(const SLGToken& token) const {
  constexpr DDFElementCode kSuffix = "P12"_element;
  if (!options_.Is(DataSetKind::kAug) || SLGMapHasElement(map_, kSuffix)) return false;
  std::string_view rest = token.text;
  const std::string_view type = TakeWord(rest);
  return !rest.empty() && SLGTextIsPremiseItem(instance_, type) &&
         kernel::EqualNoCase(rest, datafiles::ElementName(match_.data, kSuffix));
}

// The "Leicester Road" of "17 Leicester Road, Leicestershire", where the county was taken for it.
bool UnusedAddressInput::NamesOwnStreet(std::string_view text) const {
  if (!SLGTextHasStreetDescriptor(instance_, text)) return false;
  return std::ranges::any_of(std::array{"S11"_element, "S21"_element}, [&](const auto& element) {
    const std::string_view name =
        datafiles::SubItem(datafiles::ElementName(match_.data, element), 0);
    return !name.empty() && SLGFindTextNoCase(text, name) != std::string_view::npos;
  });
}

void UnusedAddressInput::ListStartOfToken() {
  const SLGMapEntry& first = map_.front();
  const SLGToken& token = tokens_[first.token];
  std::string_view text = std::string_view(token.text).substr(0, StartOfWord(first));
  while (!text.empty() && (kernel::IsSpace(text.back()) || text.back() == ','))
    text.remove_suffix(1);
  if (SLGCountAlnum(text) == 0) return;

  const auto units = std::ranges::count_if(token.units.units, [&](const InputUnit& unit) {
    return unit.characters.first < text.size();
  });
  // "Unit 3 Sample Retail Park" has a premise before its locality, "Old Sampleford" has not.
  const bool is_premise = !IsPremise(first) && SLHHasDigit(text);
  bool is_open = is_premise || (IsPremise(first) && (!InMode(SearchMode::kEnhanced) ||
                                                     options_.EnhancePartSpent || units == 1));
  uint32_t flags = UnusedFlags::kPartOfToken | BeforeStreet();
  const auto care_of = IsPremise(first) && NumberLeadsStreet()
                           ? SLGCareOfFind(instance_, token, first.characters.first)
                           : std::nullopt;
  if (care_of && !care_of->followed) {
    if (options_.FormatCareOf && !IsPartial() && !SplitsCareOf()) {
      KXAllocating what("SLG: Failed to store retained \"Care of\"premise prefix form");
      return SLGResultSetElementText(match_.data, first.element, text, /*before=*/true);
    }
    is_open = true;
    if (SplitsCareOf()) flags |= UnusedFlags::kCareOf;
  }
  if (is_open) flags |= UnusedFlags::kOpen;
  if (!is_open && !IsAustralianGroup()) flags |= UnusedFlags::kPartlySpent;
  SLGWriteComponent(items_, token, text, flags);
}

// The number of the token behind the last of the premise part. The token of the street is none, nor
// is the last one where the record has a street that was not recognised: "87 Mersae Road".
size_t UnusedAddressInput::EndOfPremisePart() const {
  size_t last = 0, end = 0;
  for (const SLGMapEntry& entry : map_) {
    if (IsStreet(entry)) return entry.token;
    const bool is_of_place =
        entry.element.object == datafiles::kPlace || entry.element.object == datafiles::kPostcode;
    if (is_of_place) continue;
    last = entry.token;
    end = last + 1;
  }
  return match_.data.FindObject(datafiles::kStreet) != nullptr ? last : end;
}

// The "Flat 9" of "Rose House, Flat 9, 25 High Street", and the "rear" of "Rose House rear".
void UnusedAddressInput::ListPremisePart() {
  const size_t end = EndOfPremisePart();
  size_t entry = 0;
  for (size_t number = map_.front().token; number < end; ++number) {
    const SLGToken& token = tokens_[number];
    const bool is_mapped = map_[entry].token == number;
    if (!is_mapped && kernel::HasAlnum(token.text) && !token.IsPostcode() &&
        !NamesOwnSuffix(token)) {
      SLGWriteComponent(items_, token, {},
                        UnusedFlags::kOpen | UnusedFlags::kWholeToken | BeforeStreet());
    }
    if (is_mapped && entry > 0) {
      SLGResultEncodeTokenText({.entry = entry,
                                .token = number,
                                .to = StartOfWord(map_[entry]),
                                .before = true,
                                .at_edge = true});
    }
    for (; entry < map_.size() && map_[entry].token == number; ++entry) ListBehindEntry(entry);
  }
}

// Letters that cling to an entry are a typing error in it, or the letter item of a number.
size_t UnusedAddressInput::StartOfWord(const SLGMapEntry& entry) const {
  const std::string& text = tokens_[entry.token].text;
  size_t start = entry.characters.first;
  while (start > 0 && kernel::IsAnyLetter(text[start - 1]) && kernel::IsAnyLetter(text[start]))
    --start;
  return start;
}
size_t UnusedAddressInput::EndOfWord(const SLGMapEntry& entry) const {
  return SkipWhile(tokens_[entry.token].text, entry.characters.last + size_t{1},
                   kernel::IsAnyLetter);
}

void UnusedAddressInput::ListAroundStreet(size_t first_street, bool with_first_entry) {
  const bool lists_street = InMode(SearchMode::kDataOnly)
                                ? options_.Is(DataSetKind::kUsa)
                                : !options_.Is(DataSetKind::kAus, DataSetKind::kAug);
  if (!lists_street) return;
  if (!InMode(SearchMode::kDataOnly)) ListBeforeStreet(first_street, with_first_entry);
  if (options_.Is(DataSetKind::kNzl)) return;
  const auto last_street = static_cast<size_t>(
      std::find_if(map_.rbegin(), map_.rend(), IsStreet).base() - map_.begin() - 1);
  ListBehindStreet(last_street);
  ListTokensBehindStreet(last_street);
}

void UnusedAddressInput::ListBeforeStreet(size_t first_street, bool with_first_entry) {
  const size_t token = map_[first_street].token;
  if (options_.Is(DataSetKind::kNzl) && token != map_.front().token) return;
  const std::string& text = tokens_[token].text;
  for (size_t i = first_street + 1; i-- > (with_first_entry ? 0 : 1) && map_[i].token == token;) {
    UnusedSpan span{
        .entry = i, .token = token, .to = StartOfWord(map_[i]), .before = true, .at_edge = true};
    if (i > 0 && map_[i - 1].token == token) {
      span.at_edge = false;
      span.from = SkipBlanks(text, EndOfWord(map_[i - 1]));
      while (span.to > span.from && kernel::IsSpace(text[span.to - 1])) --span.to;
      // In France such words are the type and the little words of the street.
      span.before = options_.Is(DataSetKind::kFrp, DataSetKind::kFrx) && IsPremise(map_[i - 1]) &&
                    IsStreet(map_[i]);
      if (!span.before) span.entry = i - 1;
    }
    if (span.to > span.from + 1) SLGResultEncodeTokenText(span);
  }
}

void UnusedAddressInput::ListBehindStreet(size_t last_street) {
  const size_t token = map_[last_street].token;
  for (size_t i = last_street; i < map_.size() && map_[i].token == token; ++i) ListBehindEntry(i);
}

// Up to the next entry of the token, or to its end.
void UnusedAddressInput::ListBehindEntry(size_t entry) {
  const size_t token = map_[entry].token;
  const std::string& text = tokens_[token].text;
  const bool at_edge = entry + 1 == map_.size() || map_[entry + 1].token != token;
  const size_t to = at_edge ? text.size() : map_[entry + 1].characters.first;
  const size_t end = map_[entry].characters.last + size_t{1}, word_end = EndOfWord(map_[entry]);
  const size_t from = word_end > end ? SkipBlanks(text, word_end) : end;
  if (to > from + 1)
    SLGResultEncodeTokenText(
        {.entry = entry, .token = token, .from = from, .to = to, .at_edge = at_edge});
}

// A flat may be typed between street and town: "12 High Street, Flat 2, Anytown". Nothing joins the
// street that could be a locality.
void UnusedAddressInput::ListTokensBehindStreet(size_t last_street) {
  const auto town = std::find_if(map_.begin() + static_cast<ptrdiff_t>(last_street), map_.end(),
                                 [](const SLGMapEntry& entry) {
                                   return entry.element.object == datafiles::kPlace ||
                                          entry.element.object == datafiles::kPostcode;
                                 });
  if (town == map_.end()) return;
  for (size_t number = map_[last_street].token + size_t{1}; number < town->token; ++number) {
    const std::string& text = tokens_[number].text;
    if (IsMapped(number)) {
      for (size_t entry = last_street; entry < map_.size(); ++entry) {
        if (map_[entry].token == number) ListBehindEntry(entry);
      }
      continue;
    }
    if (text.empty() || tokens_[number].IsPostcode()) continue;
    if (options_.Is(DataSetKind::kUsa)) {
      if (!SLGTextHasPremiseToken(instance_, text)) continue;
      std::string_view rest = text;
      const std::string_view word = TakeWord(rest);
      const bool is_box = kernel::EqualNoCase(word, "BOX") || kernel::EqualNoCase(word, "BX");
      if (!is_box &&
          !SLGHasElement(match_.data, "P21"_element, {.ranges = true, .non_empty = true}))
        match_.check_flags |= CheckFlags::kUnitLeftOver;
    } else if (std::ranges::none_of(text, kernel::IsDigit) &&
               !(kernel::IsAnyLetter(text[0]) && CharAt(text, 1) == ' ')) {
      continue;
    }
    SLGResultEncodeTokenText(
        {.entry = last_street, .token = number, .to = text.size(), .at_edge = true, .whole = true});
  }
}

// The second "Liverpool" of "44 Dovecot Place, Liverpool, Liverpool" says nothing new.
bool UnusedAddressInput::NamesOwnPlace(std::string_view text) const {
  const LL2Object* places = match_.data.FindObject(datafiles::kPlace);
  if (places == nullptr) return false;
  return std::ranges::any_of(places->levels, [&](const LL2Level& level) {
    return std::ranges::any_of(level.tags, [&](const LL2Tag& tag) {
      return SLGFindTextNoCase(tag.sTagData, text) != std::string_view::npos;
    });
  });
}

// The "Rear of shop" of "12 High Street, Rear of shop, Anytown", and what was typed behind the
// town. It may as well be a locality or a county that the data lack, so no element and no line
// takes it.
void UnusedAddressInput::ListOtherTokens() {
  for (size_t number = map_.front().token + size_t{1}; number < tokens_.size(); ++number) {
    const SLGToken& token = tokens_[number];
    const auto place = std::ranges::find_if(
        items_, [&](const UnusedItem& item) { return item.token >= token.index; });
    const bool is_listed = place != items_.end() && place->token == token.index;
    if (is_listed || IsMapped(number) || !kernel::HasAlnum(token.text) || token.IsPostcode() ||
        NamesOwnSuffix(token) || NamesOwnPlace(token.text) || NamesOwnStreet(token.text))
      continue;
    constexpr uint32_t kFlags =
        UnusedFlags::kOpen | UnusedFlags::kWholeToken | UnusedFlags::kAfterMatch;
    items_.insert(place, {.token = token.index, .flags = kFlags, .text = {}});
  }
}

// An operator is shown this text, so it need not count against the match too.
void UnusedAddressInput::LeaveOutOfWordScore(const UnusedSpan& span) {
  const SLGToken& token = tokens_[span.token];
  const SLGMapEntry& first = map_.front();
  const bool lies_behind_first =
      span.token > first.token || (span.token == first.token && span.to > first.characters.first);
  const bool was_counted = (!IsPartial() && !InMode(SearchMode::kEnhanced)) ||
                           (!NumberLeadsStreet() && lies_behind_first);
  if (!was_counted ||
      SLGCountAlnum(std::string_view(token.text).substr(span.from, span.to - span.from)) == 0)
    return;

  const auto units =
      static_cast<uint32_t>(std::ranges::count_if(token.units.units, [&](const InputUnit& unit) {
        return unit.characters.first >= span.from && unit.characters.first < span.to;
      }));
  if (units >= match_.word_count) return;
  match_.word_count -= units;
  match_.word_score = static_cast<uint16_t>(match_.word_score_sum / match_.word_count);
}

// The "Road" of "High Road" at High Street is a mistake that the match has corrected.
std::string UnusedAddressInput::WithoutStreetTypes(std::string_view text, bool before) const {
  const DDFVelmoraSharedSettings& shared = *instance_.tables.shared;
  const bool type_ends_text = before && NumberLeadsStreet() &&
                              shared.streetAssociation == DDFVelmoraSharedSettings::kTypeBehindName;
  std::string kept;
  while (!kernel::Trim(text).empty()) {
    const std::string_view word = TakeWord(text);
    std::string plain(
        word.substr(SkipWhile(word, 0, [](char c) { return !kernel::IsAnyLetter(c); })));
    std::ranges::transform(plain, plain.begin(), kernel::FoldUpper);
    const settings::DescriptorList& types = shared.streetDesc;
    // The end of "1st Floor" is no Street.
    const bool is_type =
        !plain.empty() && !SLHHasDigit(word) &&
        (SLGWordListContains(types.plain, plain) || SLGWordListContains(types.exact, plain) ||
         SLGWordListFuzzyContains(types.tolerant, plain));
    if (is_type && type_ends_text) break;
    if (!is_type) kept.append(kept.empty() ? "" : " ").append(word);
  }
  return kept;
}

void UnusedAddressInput::SLGResultEncodeTokenText(const UnusedSpan& span) {
  const SLGMapEntry& entry = map_[span.entry];
  const SLGToken& token = tokens_[span.token];
  const bool is_place = entry.element.object == datafiles::kPlace;
  const bool joins = InMode(SearchMode::kEnhanced) && MayJoinElements() && !is_place;
  if (options_.verification) LeaveOutOfWordScore(span);

  const std::string_view typed =
      std::string_view(token.text).substr(span.from, span.to - span.from);
  std::string words = IsStreet(entry) ? WithoutStreetTypes(typed, span.before) : std::string(typed);
  if (IsStreet(entry) && options_.Is(DataSetKind::kSgp) && options_.retains_floor_and_unit)
    SLGCountrySGPInsertFloorUnit(instance_, match_, words);
  std::string_view text = kernel::Trim(words);
  const bool continues_number =
      joins && IsPremise(entry) && !span.before && SLGStartsWithDashDigit(text);
  if (!continues_number && !(options_.Is(DataSetKind::kUsa) && text.starts_with('#')))
    text = SLGSkipToAlnum(text);
  if (!kernel::HasAlnum(text) || IsLetterOfNumber(token, text) ||
      (!IsStreet(entry) && NamesOwnStreet(text)))
    return;

  const bool ends_with_rural_premise =
      token.rural_premise && span.before && RetainsRuralPremise() && MayJoinElements();
  if (ends_with_rural_premise) ListBeforeRuralPremise(token, text);
  const bool is_consumed = is_place || joins || ends_with_rural_premise;
  const bool is_beside_street =
      IsStreet(entry) &&
      (NumberFollowsStreet() || (NumberLeadsStreet() && span.entry + 1 < map_.size()));
  SLGWriteComponent(items_, token, text,
                    (is_consumed ? UnusedFlags::kConsumed : UnusedFlags::kOpen) |
                        (span.before ? UnusedFlags::kBeforeMatch : UnusedFlags::kAfterMatch) |
                        (span.whole ? UnusedFlags::kWholeToken : UnusedFlags::kPartOfToken) |
                        (is_beside_street ? UnusedFlags::kBesideStreet : 0));
  if (joins) JoinElement(span, text);
}

bool UnusedAddressInput::LacksPremiseBeforeStreet() const {
  for (const settings::OrderEntry& entry : options_.default_order) {
    if (entry.element.object == datafiles::kStreet) break;
    if (entry.element.object == datafiles::kPremise &&
        !SLGHasElement(match_.data, entry.element, {.ranges = true, .non_empty = true}))
      return true;
  }
  return false;
}

void UnusedAddressInput::JoinElement(const UnusedSpan& span, std::string_view text) {
  const SLGMapEntry& entry = map_[span.entry];
  const SLGMapEntry* next = span.entry + 1 < map_.size() ? &map_[span.entry + 1] : nullptr;
  const bool leads_next_premise = NumberFollowsStreet() && IsStreet(entry) && !span.whole &&
                                  !span.before && kernel::IsDigit(text[0]) && next != nullptr &&
                                  IsPremise(*next) && next->token == entry.token;
  if (leads_next_premise)
    return SLGResultSetElementText(match_.data, next->element, text, /*before=*/true);
  if (options_.Is(DataSetKind::kUsa) && NumberLeadsStreet() && span.at_edge &&
      !LacksPremiseBeforeStreet())
    return;
  SLGResultSetElementText(match_.data, entry.element, text, span.before);
}

}  // namespace
}  // namespace matching

void SLGResultEncodeMatch(const SLGInstance& instance, SLGMatch& match,
                          std::vector<protocol::UnusedItem>& items) {
  if (!match.HasRecord() || match.map.empty()) return;
  matching::SLGResultEncodeNameTokenText(instance.request.name_tokens, match.name_map, items);
  SLGSortMap(match.map);
  matching::UnusedAddressInput(instance, match, items).List();
}

void SLGResultSetElementText(LL2Data& record, const DDFElementCode& element, std::string_view text,
                             bool before) {
  KXAllocating what("SLG: Failed to extend tag text");
  const DDFElementCode whole{element.object, element.level, element.tag};
  const bool is_run =
      LL2FindTag(record, whole) == nullptr && SLGHasElement(record, whole, {.ranges = true});
  LL2Tag& tag = SLHAddTag(record, is_run, whole);
  std::string name(datafiles::FirstName(tag.sTagData));
  if (is_run && name.find(datafiles::kMemberNumber) == std::string::npos)
    name += datafiles::kMemberNumber;

  const std::string blank = name.empty() || SLGStartsWithDashDigit(text) ? "" : " ";
  tag.sTagData = before ? std::string(text) + blank + name : name + blank + std::string(text);
  tag.wMatchNum = datafiles::kUnmatched;  // the element has only this name now
}
