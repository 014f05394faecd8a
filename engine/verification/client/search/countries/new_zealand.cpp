// New Zealand addresses are often typed on one line: "2/14 Queen Street Sampleton 5998".
// Postcode and town are split off its end; then flats, floors and rural deliveries get
// tokens of their own. Where the block has no room for a split, the whole token gets the items.
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/tokeniser/house_numbers.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/premises/premise_patterns.h"
#include "engine/verification/client/search/premises/street_end.h"
#include "engine/verification/client/search/premises/unused_premise.h"
#include "engine/verification/client/search/token_filters.h"
#include "engine/verification/client/support/numbers.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using kernel::CharAt;

constexpr size_t kNzPostcodeDigits = 4;
constexpr size_t kShortestTextWithTown = 11, kShortestTextWithTwoWordTown = 14;
constexpr size_t kMostFloorWords = 2;
constexpr std::string_view kRuralWords[] = {"RURAL DELIVERY", "R.D.", "R D", "RD.", "RD"};
constexpr std::string_view kRuralNumber = "D*A";

constexpr ElementMasks kNzHouseNumber = {datafiles::kPremise, 1, 1};
constexpr ElementMasks kNzFloorOrUnit = {datafiles::kPremise, ObjectBits(1, 2), tokeniser::kEvery};
// Of the post's own data, and of the geocoded.
constexpr ElementMasks kNzUnit = {datafiles::kPremise, ObjectBit(2), ObjectBits(1, 2)};
constexpr ElementMasks kNzGeocodedUnit = {datafiles::kPremise, ObjectBit(2), tokeniser::kEvery};
constexpr ElementMasks kNzRuralDelivery = {datafiles::kStreet, 1, tokeniser::kEvery};

bool IsNzPostcode(std::string_view word) {
  return word.size() == kNzPostcodeDigits && SLHAllDigits(word);
}

class NewZealandTokens {
 public:
  NewZealandTokens(SLCInstance& instance, const ElementMasks& unit)
      : settings_(instance.settings),
        block_(instance.Block()),
        request_(instance.request),
        unit_(unit) {}

  void Prepare() {
    if (block_.tokens.empty()) return;
    size_t last = block_.tokens.size() - 1;
    while (last > 0 && block_.tokens[last].consumed) --last;
    last = SplitLastPostcode(last);
    SplitMajorPlace(last);

    for (size_t index = 0; index < block_.tokens.size(); ++index) {
      if (block_.tokens[index].consumed || SplitLongNumber(index) || SplitFlat(index)) continue;
      if (!SplitRuralDelivery(index)) SplitFloor(index);
    }
  }

 private:
  std::string& Text(size_t index) { return block_.tokens[index].text; }
  void Give(size_t index, const ElementMasks& masks) {
    AddElements(block_.tokens[index].determined, *settings_.element_table, ObjectBit(masks.object),
                masks.levels, masks.tags);
  }

  // Returns the token that ends before it.
  size_t SplitLastPostcode(size_t index) {
    const std::string_view text = Text(index);
    const size_t start = kernel::WordStart(text, text.size());
    if (!IsNzPostcode(text.substr(start))) return index;
    if (start == 0) return index > 0 ? index - 1 : 0;
    TOKSplitToken(block_, {index, start});
    return index;
  }

  void SplitMajorPlace(size_t index) {
    const std::string_view text = Text(index);
    if (text.size() < kShortestTextWithTown) return;
    auto is_place = [&](size_t start) {
      return std::ranges::any_of(settings_.record->nzMajorPlaces, [&](const std::string& place) {
        return kernel::EqualFold(place, text.substr(start));
      });
    };

    const size_t last_word = kernel::WordStart(text, text.size());
    const size_t two_words = kernel::WordStartBefore(text, last_word);
    const size_t start =
        text.size() >= kShortestTextWithTwoWordTown && is_place(two_words) ? two_words : last_word;
    // "North Sampleton" is a place of its own.
    if (start > 0 && is_place(start) && !IsLocator(*settings_.filters, text.substr(0, start))) {
      TOKSplitToken(block_, {index, start});
    }
  }

  // Of "5998 Sampleton, 14 Queen Street" the house is elsewhere.
  bool IsHouseElsewhere(size_t index) const {
    const TOKToken& own = block_.tokens[index];
    return std::ranges::any_of(block_.tokens, [&](const TOKToken& token) {
      return &token != &own && !token.consumed && SLCNamesHouse(settings_, token.text);
    });
  }

  // A house number of four digits must not be taken for the postcode.
  bool SplitLongNumber(size_t index) {
    const auto count =
        static_cast<size_t>(std::ranges::count(block_.tokens, false, &TOKToken::consumed));
    const bool is_early = index + 2 < count || index == 0 || (index == 1 && count > 2);
    const std::string_view text = Text(index);
    if (!is_early || block_.tokens[index].po_box ||
        !IsNzPostcode(text.substr(0, kNzPostcodeDigits)) || IsHouseElsewhere(index))
      return false;

    const bool is_alone = text.size() == kNzPostcodeDigits;
    const bool splits = kernel::IsSpace(CharAt(text, kNzPostcodeDigits)) &&
                        kernel::IsAnyLetter(CharAt(text, kNzPostcodeDigits + 1));
    if (splits) TOKSplitToken(block_, {index, kNzPostcodeDigits});
    if (splits || is_alone) Give(index, kNzHouseNumber);
    return splits;
  }

  // The end of "Level 3" or "L3" at this place.
  std::optional<size_t> FloorFormEnd(std::string_view text, size_t at) const {
    size_t number = at + 1;
    if (const auto length = SLCFindResourcePrefix(settings_.shared->floorWords, text.substr(at))) {
      number = kernel::SkipBlanks(text, at + *length);
    } else if (!kernel::IsAmong(kernel::ToUpper(CharAt(text, at)), "UL")) {
      return std::nullopt;
    }
    if (!kernel::IsDigit(CharAt(text, number))) return std::nullopt;
    return SLHSkipAlnum(text, number);
  }

  bool SplitFlat(size_t index) {
    std::string& text = Text(index);
    // "2-4/14" is the units 2 to 4 of house 14.
    const size_t stroke = text.find('/');
    const size_t at = stroke != std::string::npos ? stroke : text.find('-');
    if (has_flat_ || at == std::string::npos) return false;
    if (block_.tokens[index].po_box) {
      if (std::erase(text, '-') > 0) request_.hyphen_removed = true;
      return true;
    }

    const char separator = text[at];
    const std::string_view flat = kernel::Trim(std::string_view(text).substr(0, at));
    const bool is_number = tokeniser::NumberEndingAt(flat, flat.size()) == 0u;
    const bool is_letter = flat.size() == 1 && kernel::IsAnyLetter(flat[0]);
    const size_t behind = kernel::SkipBlanks(text, at + 1);
    if (is_number && separator == '-' && kernel::IsAnyLetter(CharAt(text, at + 1)) &&
        kernel::IsBlankOrEnd(text, at + 2)) {
      text.erase(at, 1);
      return has_flat_ = true;
    }
    const bool is_bare = is_number || is_letter;
    const bool is_flat = is_bare || FloorFormEnd(flat, 0) == flat.size();
    if (!is_flat || !kernel::IsDigit(CharAt(text, behind))) return false;

    const std::string typed(flat);
    if (!TOKSplitToken(block_, {index, behind})) return false;
    Text(index) = (is_letter ? "FLAT " : "") + typed;
    if (is_letter) block_.tokens[index].flags |= TokenFlags::kFlatPrefixAdded;
    (separator == '-' ? request_.hyphen_seen : request_.slash_seen) = true;
    // "L2/20" has a floor, but "2/20" a unit.
    Give(index, is_bare ? unit_ : kNzFloorOrUnit);
    return has_flat_ = true;
  }

  bool SplitRuralDeliveryAt(size_t index, size_t start, size_t end) {
    const std::string text = Text(index);
    const size_t behind = kernel::SkipBlanks(text, end);
    if (behind == text.size()) {
      const std::string_view before = kernel::Trim(std::string_view(text).substr(0, start));
      const auto number = SLCMatchRetentionPattern(before, kRuralNumber, true);
      if (!number || number->end < before.size()) return false;
      Text(index) = "RD " + std::string(before);
    } else {
      const auto number =
          SLCMatchRetentionPattern(std::string_view(text).substr(behind), kRuralNumber, true);
      if (!number || !kernel::IsAlnum(text[0])) return false;
      // What is split off at the words is looked at next, as a token that begins with them.
      if (start > 0 && TOKSplitToken(block_, {index, start})) return true;
      if (start == 0) {
        TOKSplitToken(block_, {index, behind + number->end});
        Text(index) = "RD " + text.substr(behind, number->end);  // as the data have it
      }
    }
    Give(index, kNzRuralDelivery);
    return true;
  }

  bool SplitRuralDelivery(size_t index) {
    const std::string text = Text(index);
    for (size_t at = 0; at < text.size(); ++at) {
      for (std::string_view word : kRuralWords) {
        const bool is_here = kernel::StartsWord(text, at) &&
                             kernel::StartsWithNoCase(std::string_view(text).substr(at), word);
        if (is_here && SplitRuralDeliveryAt(index, at, at + word.size())) return true;
      }
    }
    return false;
  }

  // Where the "Ground Floor" of "Ground Floor 16B Queen Street" ends, of which the number is the
  // house's; 0 without one.
  size_t NumberedFloorEnd(std::string_view text) const {
    const house_numbers::TypedNumbers numbers(*settings_.habits, text);
    if (numbers.All().empty()) return 0;
    const house_numbers::Number& first = numbers.All().front();
    const bool is_numbered = first.counts == house_numbers::Counts::kFloor &&
                             first.whole.data() == text.data() &&
                             first.word.data() > first.value.data();
    return is_numbered ? first.whole.size() : 0;
  }

  void SplitFloor(size_t index) {
    const std::string_view text = Text(index);
    if (block_.tokens[index].po_box || kernel::IsAmong(CharAt(text, 0), "-/")) return;
    size_t forms = 0, end = NumberedFloorEnd(text);
    if (end > 0) forms = kMostFloorWords;
    for (size_t at = 0; at < text.size() && forms < kMostFloorWords; ++at) {
      const auto form_end = kernel::StartsWord(text, at) ? FloorFormEnd(text, at) : std::nullopt;
      if (!form_end) continue;
      // "5 Queen Street Level 9", "Harbour House Level 2": what is split off is looked at next.
      const std::string_view before = text.substr(0, at);
      if (forms == 0 && at > 0 && (!SLHHasDigit(before) || SLCNamesHouse(settings_, before))) {
        TOKSplitToken(block_, {index, at});
        return;
      }
      end = *form_end;
      ++forms;
    }
    if (forms == 0) return;
    TOKSplitToken(block_, {index, end});
    Give(index, kNzFloorOrUnit);
  }

  const ClientSettings& settings_;
  TOKTokenBlock& block_;
  protocol::SearchOptions& request_;
  const ElementMasks& unit_;
  bool has_flat_ = false;  // an address has only one
};

template <const ElementMasks& unit>
void SLCPrepareNzTokens(SLCInstance& instance) {
  NewZealandTokens(instance, unit).Prepare();
}

void ReadNewZealandKeys(KeySources& keys, ClientSettings& settings) {
  settings.Certification = keys.Certification(settings, keys.general, false);
  settings.RetainInputSuburb = keys.general.Flag("RetainInputSuburb", false);
  settings.RetainUnitFormat = keys.general.Flag("RetainUnitFormat", false);
  settings.RetainRuralPremise = keys.general.Flag("RetainRuralPremise", true);
  settings.SplitCareOf = keys.general.Flag("SplitCareOf", true);
  settings.ConvertUnitFormat = keys.general.Flag("ConvertUnitFormat", false);
}

// A unit as it was typed takes the place of the unit of the data.
void KeepTypedUnit(const SLCInstance&, SLCMatch& match) {
  constexpr DDFElementCode kUnit = {datafiles::kPremise, 2, 1},
                           kTyped = {datafiles::kPremise, 2, 2};
  if (!datafiles::ElementName(match.data, kTyped).empty()) LL2RemoveElement(match.data, kUnit);
}

}  // namespace

constinit const CountrySteps kNewZealand = {.kind = DataSetKind::kNzl,
                                            .read_keys = ReadNewZealandKeys,
                                            .before_postcode = SLCPrepareNzTokens<kNzUnit>,
                                            .edit_record = KeepTypedUnit};
constinit const CountrySteps kGeocodedNewZealand = {
    .kind = DataSetKind::kNzg, .before_postcode = SLCPrepareNzTokens<kNzGeocodedUnit>};

}  // namespace search_client
