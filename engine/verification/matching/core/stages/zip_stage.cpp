#include "engine/verification/matching/core/stages/zip_stage.h"

#include <algorithm>

#include "engine/transport/housekeeping/data_sets.h"
#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/stages/announce.h"
#include "engine/verification/matching/core/stages/early_warning.h"
#include "engine/verification/matching/core/stages/stepping_stage.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/scoring/descent/drilling.h"
#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/scoring/elements/element_score.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace zip_stage {

using datafiles::ElementName;
using kernel::EqualNoCase;

constexpr DDFElementCode kZip = "C11"_element, kAddOn = "C21"_element, kCity = "L31"_element,
                         kState = "L11"_element, kStateName = "L12"_element;
constexpr size_t kZipDigits = 5, kStateLetters = 2;

// --- What the tokens are.

bool IsZip(const SLGToken& token) { return token.postcode == PostcodeMark::kRecognised; }
// The "#3" of a flat is found among the places, one letter from many.
bool NamesPlace(const SLGToken& token) {
  return (token.place_status & (PlaceStatus::kPlaceHit | PlaceStatus::kPlaceChosen)) != 0 &&
         !kernel::HasDigit(token.text);
}
bool NamesPostcode(const SLGToken& token) {
  return (token.place_status & (PlaceStatus::kPostcodeHit | PlaceStatus::kPostcodeChosen)) != 0;
}
bool IsOnlyElement(const SLGToken& token, const DDFElementCode& element) {
  const auto is_only = [&](const TokenItems& own) {
    return own.items.size() == 1 && SameElement(own.items.front(), element);
  };
  return is_only(token.determined) || is_only(token.user);
}

bool HasWord(std::string_view text, std::string_view wanted) {
  if (EqualNoCase(text, wanted)) return true;
  while (const auto word = SLGCsmNextWord(text)) {
    if (EqualNoCase(*word, wanted)) return true;
  }
  return false;
}

// A road that the data may have as State Route 66: "NY Route 66" and "SR 66".
struct NumberedRoad {
  std::string_view state, number;
};
NumberedRoad RoadOf(const settings::Vocabulary& words, std::string_view text) {
  std::string_view before, word;
  while (!text.empty()) {
    const std::string_view number = TakeWord(text);
    if (kernel::IsDigit(CharAt(number, 0)) && words.Has(settings::WordKind::kNumberedRoad, word)) {
      return {before, number};
    }
    before = std::exchange(word, number);
  }
  return {};
}

std::string_view TypedState(const settings::Vocabulary& words, const Tokens& tokens) {
  std::string_view state, state_of_road;
  for (const SLGToken& token : tokens) {
    if (IsOnlyElement(token, kState)) state = token.filtered_text;
    const std::string_view own = RoadOf(words, token.text).state;
    if (own.size() == kStateLetters && !EqualNoCase(own, "US")) state_of_road = own;
  }
  return state.empty() ? state_of_road : state.substr(0, kStateLetters);
}

// --- Accepting the input as it stands.

// All that is neither a place nor a ZIP code. A box has only its number as its text.
std::string TypedStreet(const Tokens& tokens) {
  constexpr size_t kLongest = 1023;
  std::string joined;
  for (const SLGToken& token : tokens) {
    if (IsZip(token) || NamesPlace(token) || NamesPostcode(token)) continue;
    const bool is_box = kernel::StartsWithNoCase(token.filtered_text, "PO Box");
    joined.append(joined.empty() ? "" : ", ").append(is_box ? token.filtered_text : token.text);
  }
  return joined.substr(0, kLongest);
}

struct AcceptedElement {
  DDFElementCode element;
  std::string_view text;
};

SLGMatch& Accept(SLGInstance& instance, uint16_t confidence,
                 std::initializer_list<AcceptedElement> elements) {
  constexpr uint16_t kFull = 100;
  KXAllocating what("allocating best match Data");
  SearchState& search = instance.search;
  SLGMatch& best = search.best;
  SLGMatchClear(best);
  search.alternatives.clear();
  search.best_position = 0;
  search.consider_partials = search.best_is_ambiguous = search.usa.highrise_default_seen = false;

  Figures& figures = best.figures;
  figures.confidence = confidence;
  figures.street.total = figures.premise.total = figures.postcode.total = kFull;
  figures.place.total = 2 * kFull;
  for (const auto& [element, text] : elements) SLHAddElementText(best.data, false, element, text);
  return best;
}

void SLGCsmAcceptZip(SLGInstance& instance, std::string_view state, std::string_view zip,
                     std::string_view city, std::string_view add_on) {
  const bool lacks_add_on = add_on.empty() || add_on == "0000";
  // Only layouts with extended retention, which want no unused input, show U31.
  const DDFElementCode receiver = instance.request.no_unused_input ? "U31"_element : "S11"_element;
  SLGMatch& best = Accept(instance, kHighConfidence,
                          {{receiver, TypedStreet(instance.request.tokens)},
                           {kCity, city},
                           {kState, state},
                           {kZip, zip},
                           {kAddOn, lacks_add_on ? "0001" : add_on}});
  best.check_flags = lacks_add_on ? CheckFlags::kPlusFour : 0;
  best.detail_flags = DetailFlags::Usa::kUniqueZip;
}

void SLGCsmAcceptEws(SLGInstance& instance, std::string_view zip) {
  const Tokens& tokens = instance.request.tokens;
  std::string_view city, state;
  for (const SLGToken& token : tokens) {
    if (IsZip(token) || !NamesPlace(token) || NamesPostcode(token)) continue;
    std::string_view& place = token.text.size() == kStateLetters ? state : city;
    if (place.empty()) place = token.text;
  }
  SLGMatch& best =
      Accept(instance, kAverageConfidence,
             {{"S11"_element, TypedStreet(tokens)}, {kCity, city}, {kState, state}, {kZip, zip}});
  best.element_flags = ElementFlags::Usa::kEarlyWarning;
}

bool SLGCsmZipIsUnique(const SLGInstance& instance, const LL2Data& record) {
  return std::ranges::binary_search(instance.tables.common->uniqueZips,
                                    std::string(ElementName(record, kZip)));
}

// --- Searching.

// Every function gives kStopSearch when the time is over.
class Search {
 public:
  explicit Search(SLGInstance& instance)
      : instance_(instance),
        search_(instance.search),
        tokens_(instance.request.tokens),
        record_(instance.data.finders->step_record),
        state_(TypedState(instance.options.habits->words, tokens_)),
        next_step_(search_.steps.size()),
        has_terms_(std::ranges::count_if(tokens_, [&](const SLGToken& token) {
                     return token.IsTermOf(instance.search.stage);
                   }) > 1) {}

  KXStatus Run() {
    const SLGToken* zip = std::ranges::find_if(tokens_, IsZip);
    if (zip != tokens_.end()) RETURN_IF_ERROR(SearchZip(zip->bare_text));
    RETURN_IF_ERROR(CheckTime());
    if (zip != tokens_.end() && (city_agrees_ || SLGIsSearchComplete(instance_))) return 0;

    RETURN_IF_ERROR(SearchCity());
    if (state_agrees_) search_.may_stop = SLGIsSearchComplete(instance_);
    return 0;
  }

 private:
  KXStatus CheckTime() { return SLGSearchTimedOut(instance_) ? kStopSearch : 0; }

  KXStatus ReadRecord(const TIXDataObject& node) {
    return instance_.data.tree->GetDataAt(node.position & ~datafiles::kPositionMark, &record_);
  }

  KXStatus LookUp(std::string_view text, std::span<const TIXStageResult>* entries) {
    Announce(instance_, {"Typedown searching with ", text});
    return SLGTypedownIndexSearch(instance_, text, entries);
  }

  // Of "5 Orchard View Ln Apt 3" the list has only the street.
  std::string_view WithoutUnit(std::string_view text) const {
    for (size_t at = 0; at < text.size(); at = SkipBlanks(text, kernel::WordEnd(text, at))) {
      const std::string_view word = text.substr(at, kernel::WordEnd(text, at) - at);
      if (at > 0 && (word.starts_with('#') || SLGTextIsPremiseItem(instance_, word)))
        return kernel::Trim(text.substr(0, at));
    }
    return text;
  }

  bool AcceptNewStreet(std::string_view zip) {
    const bool is_listed = std::ranges::any_of(tokens_, [&](const SLGToken& token) {
      const bool may_be_street = token.ChangesIn(search_.stage, TermChange::kCountryRules) ||
                                 (!NamesPlace(token) && !NamesPostcode(token) && !IsZip(token));
      const KXDate& date = instance_.data.map->base->date;
      return may_be_street && (SLGEwsLookup(date, zip, token.term_text) ||
                               SLGEwsLookup(date, zip, WithoutUnit(token.text)));
    });
    if (is_listed) SLGCsmAcceptEws(instance_, zip);
    return is_listed;
  }

  KXStatus SearchZip(std::string_view code) {
    const std::string_view zip = code.substr(0, kZipDigits);
    if (AcceptNewStreet(zip)) return kAcceptedAsTyped;
    std::span<const TIXStageResult> entries;
    RETURN_IF_ERROR(LookUp(zip, &entries));
    if (entries.empty() || entries.front().objects.empty()) return 0;

    const TIXStageResult& entry = entries.front();
    RETURN_IF_ERROR(ReadRecord(entry.objects.front()));
    const std::string_view city = ElementName(record_, kCity);
    const bool has_place = std::ranges::any_of(tokens_, NamesPlace);
    city_agrees_ =
        !has_place || city.empty() || std::ranges::any_of(tokens_, [&](const SLGToken& token) {
          return NamesPlace(token) && HasWord(token.bare_text, city);
        });
    if (instance_.request.UniqueZipFormatOnly && has_place && city_agrees_ &&
        EqualNoCase(ElementName(record_, kState), state_) &&
        SLGCsmZipIsUnique(instance_, record_)) {
      std::string_view add_on = code.substr(zip.size());
      if (add_on.starts_with('-')) add_on.remove_prefix(1);
      SLGCsmAcceptZip(instance_, state_, zip, city, add_on);
      return kAcceptedAsTyped;
    }

    // A ZIP code may have several nodes: one for its streets, one for its boxes, one in each city.
    for (const TIXDataObject& node : entry.objects) RETURN_IF_ERROR(ScanForBoxes(node.position));
    const IndexStep step = {
        .object = datafiles::kPostcode, .looked_up = zip, .entry_text = entry.text};
    for (const SLGToken& token : tokens_) {
      RETURN_IF_ERROR(StepWithToken(step, token, token.filtered_text));
    }
    return LookBelowSteps();
  }

  const SLGToken* CityToken() const {
    for (size_t i = tokens_.size(); i-- > 1;) {
      const SLGToken& token = tokens_[i];
      if (!IsZip(token) && NamesPlace(token) && token.bare_text.size() > kStateLetters &&
          !IsOnlyElement(token, kStateName)) {
        return &token;
      }
    }
    return nullptr;
  }

  // Of the record that was read last. Many states have a Springfield.
  bool IsTypedCity(std::string_view typed) {
    const std::string_view city = ElementName(record_, kCity), code = ElementName(record_, kState),
                           name = ElementName(record_, kStateName);
    if (!city.empty() && kernel::FindNoCase(city, typed) == std::string_view::npos) return false;
    if (code.empty() || name.empty()) return true;

    const auto names_state = [&](const SLGToken& token) {
      return (token.place_status & PlaceStatus::kPlaceChosen) != 0 &&
             (HasWord(token.bare_text, code) || HasWord(token.bare_text, name));
    };
    const bool agrees =
        state_.empty() ? std::ranges::any_of(tokens_, names_state) : EqualNoCase(state_, code);
    state_agrees_ |= agrees;
    return agrees;
  }

  KXStatus SearchCity() {
    const SLGToken* city = CityToken();
    if (city == nullptr) return 0;
    std::span<const TIXStageResult> entries;
    RETURN_IF_ERROR(LookUp(city->bare_text, &entries));

    for (const TIXStageResult& entry : entries) {
      bool is_meant = false;
      for (const TIXDataObject& node : entry.objects) {
        RETURN_IF_ERROR(ReadRecord(node));
        if (!IsTypedCity(city->bare_text)) continue;
        is_meant = true;
        RETURN_IF_ERROR(ScanForBoxes(node.position));
      }
      const IndexStep step = {.object = datafiles::kPlace,
                              .looked_up = city->bare_text,
                              .entry = static_cast<int32_t>(&entry - entries.data()),
                              .entry_text = entry.text};
      for (size_t i = 0; is_meant && i < tokens_.size(); ++i) {
        if (tokens_[i].MayBe(datafiles::kPoBox)) continue;
        RETURN_IF_ERROR(StepWithToken(step, tokens_[i], tokens_[i].bare_text));
        const std::string_view road =
            RoadOf(instance_.options.habits->words, tokens_[i].text).number;
        if (road.empty()) continue;
        RETURN_IF_ERROR(
            SLGTypedownStepWithText(instance_, step, std::string("State Route ").append(road)));
        RETURN_IF_ERROR(CheckTime());
      }
    }
    return LookBelowSteps();
  }

  KXStatus SLGScoreScanPositions(const LL2ScanHit& hit) {
    const uint32_t position = SLGGetLastPosition(*hit.data);
    bool is_new = false;
    RETURN_IF_ERROR(SLGScoreAddDrillPosition(instance_, datafiles::kPoBox, position, &is_new));
    if (!is_new) return 0;
    LL2Data& box = instance_.data.finders->candidate;
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &box));
    ++search_.results_scored;
    return SLGScoreCandidate(instance_, box,
                             {.position = position, .lead_object = datafiles::kPostcode});
  }

  KXStatus ScanForBoxes(uint32_t position) {
    for (const SLGToken& token : tokens_) {
      const TokenItems& own = token.determined.items.empty() ? token.user : token.determined;
      for (const DDFElementCode& item : own.items) {
        if (item.object != datafiles::kPoBox) continue;
        LL2ScanRequest scan{.search = instance_.data.tree.get(),
                            .kind = datafiles::ScanKind::kAddresses,
                            .start = position & ~datafiles::kPositionMark,
                            .text = token.text,
                            .elements = {&item, 1},
                            .whole_words = true};
        scan.callback = [&](const LL2ScanHit& hit) { return SLGScoreScanPositions(hit); };
        RETURN_IF_ERROR(LL2Dispatch(scan));
        RETURN_IF_ERROR(CheckTime());
      }
    }
    return 0;
  }

  KXStatus StepWithToken(const IndexStep& step, const SLGToken& token, std::string_view text) {
    constexpr size_t kShortestText = 3, kShortestWord = 4;
    if (IsZip(token) || (has_terms_ && !token.IsTermOf(search_.stage))) return 0;
    const bool is_place = token.place_status == PlaceStatus::kPlaceChosen;
    const auto try_text = [&](std::string_view letters) {
      RETURN_IF_ERROR(SLGTypedownStepWithText(instance_, step, letters));
      return CheckTime();
    };

    bool wants_rest = !is_place;
    std::string pair;
    for (std::string_view previous; !text.empty();) {
      // The whole text is tried once, from its first word that is no number.
      if (wants_rest && !kernel::IsDigit(text.front()) && text.size() >= kShortestText) {
        RETURN_IF_ERROR(try_text(text));
        wants_rest = false;
      }
      const std::string_view word = SLGCsmNextWord(text).value_or("");
      if (!previous.empty() && !word.empty()) {
        RETURN_IF_ERROR(try_text(pair.assign(previous).append(" ").append(word)));
      }
      const bool is_name =
          word.size() >= kShortestWord && !(is_place && step.object == datafiles::kPlace);
      if (is_name || kernel::IsDigit(CharAt(word, 0))) RETURN_IF_ERROR(try_text(word));
      previous = word;
    }
    return 0;
  }

  KXStatus LookBelowSteps() {
    for (; next_step_ < search_.steps.size(); ++next_step_) {
      RETURN_IF_ERROR(SLGScoreStreetCandidate(instance_, next_step_));
      RETURN_IF_ERROR(CheckTime());
    }
    return 0;
  }

  SLGInstance& instance_;
  SearchState& search_;
  const Tokens& tokens_;
  LL2Data& record_;
  const std::string_view state_;  // the code that was typed, if any
  size_t next_step_;              // the first below which nothing has been looked for
  const bool has_terms_;          // the stage has chosen several tokens, and only they are tried

  bool city_agrees_ = false;   // the ZIP code is that of the typed city, or none was typed
  bool state_agrees_ = false;  // the typed city lies in the typed state
};

}  // namespace zip_stage
}  // namespace
}  // namespace matching

KXStatus SLGCsmSearch(SLGInstance& instance) {
  if (!instance.options.Country().has_zip_codes) return 0;
  SLGClearRetainedScores(instance);
  const KXStatus status = matching::zip_stage::Search(instance).Run();
  return status == matching::kStopSearch ? 0 : status;
}

std::optional<std::string_view> SLGCsmNextWord(std::string_view& text) {
  using namespace matching;
  const auto is_of_number = [](char c) { return kernel::IsDigit(c) || kernel::IsSpace(c); };
  text.remove_prefix(kernel::SkipBlanks(text, 0));
  if (text.empty()) return std::nullopt;

  const size_t letters = kernel::IsDigit(text.front()) ? 0 : kernel::WordEnd(text, 0);
  size_t end = SkipWhile(text, letters, is_of_number);
  // "Calle 2" is one word, but the 2 of "High 2nd Floor" belongs to the next.
  const bool is_cut_off = letters > 0 && end < text.size() && kernel::IsDigit(text[end - 1]);
  if (is_cut_off) end = letters;
  std::string_view word = kernel::Trim(text.substr(0, end));
  text.remove_prefix(end);
  if (kernel::ToUpper(word.back()) == 'S') word.remove_suffix(1);
  return word;
}
