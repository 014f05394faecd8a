#include "engine/verification/matching/scoring/position/mismatches.h"

#include <algorithm>
#include <optional>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/scoring/elements/score_entries.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr DDFElementCode kNamedStreet = {datafiles::kStreet, 0, 0};

// Bits of GenericMismatchLevel.
constexpr uint16_t kCountElements = 1, kCountItems = 2;

// The sub-items of a street that have matched, each as the name that it matched in has it.
using StreetItems = std::array<std::optional<std::string_view>, kScoredItems>;

// How many characters of the name were not typed; nothing when it differs from what was.
std::optional<size_t> UntypedCharacters(std::string_view name, const StreetItems& typed) {
  size_t untyped = 0;
  for (uint16_t item = 0; item < kScoredItems; ++item) {
    const std::string_view own = datafiles::SubItem(name, item);
    if (typed[item] && !kernel::EqualNoCase(own, *typed[item])) return std::nullopt;
    if (!typed[item]) untyped += own.size();
  }
  return untyped;
}

// The name with the least left out.
std::optional<ValuePart> ChooseStreetName(std::string_view text, const StreetItems& typed) {
  std::optional<ValuePart> chosen;
  size_t chosen_untyped = 0;
  for (ValuePart name; !text.empty();) {
    SLGTextNextValuePart(text, name);
    const std::optional<size_t> untyped = UntypedCharacters(name.text, typed);
    if (!untyped || (chosen && *untyped >= chosen_untyped)) continue;

    chosen = name;
    chosen_untyped = *untyped;
    if (chosen_untyped == 0) break;
  }
  return chosen;
}

// Calls visit(element, tag) for the texts that belong to the address proper.
template <typename Visit>
void ForEachAddressTag(const LL2Data& record, Visit visit) {
  for (const LL2Object& object : record.objects) {
    if (object.type == datafiles::kRange || object.type == datafiles::kCountry ||
        object.type == datafiles::kName) {
      continue;
    }
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        visit(DDFElementCode{object.type, level.number, tag.number}, tag);
      }
    }
  }
}

class MismatchCounter {
 public:
  MismatchCounter(const SLGInstance& instance, LL2Data& record, const SLGElementStateTable& states)
      : instance_(instance), trace_(instance.trace), record_(record), states_(states) {}

  Mismatches Count(bool keep_range_texts) {
    LL2Object* ranges = record_.FindObject(datafiles::kRange);
    if (ranges != nullptr && ScoresRanges(record_)) {
      for (LL2Level& level : ranges->levels) {
        for (LL2RangeItem& run : level.range.items) CountRun(level.range, run, keep_range_texts);
        LetPostcodesFollowMember(level.range);
      }
    }
    ForEachAddressTag(record_, [&](const DDFElementCode& element, const LL2Tag& tag) {
      if (IsScoredElement(element)) CountTag(element, tag);
    });
    if (instance_.options.Country().villages_are_addresses) ExcuseStreetOfVillage();

    trace_.Tell("\nPAF mismatches: %d\n", result_.count);
    return result_;
  }

 private:
  // A run has matched when its number has: the word "Flat" alone names no member.
  void CountRun(const LL2Range& range, LL2RangeItem& run, bool keep_range_texts) {
    constexpr int kTracedWidth = 26;
    DDFElementCode element = datafiles::ElementOf(run);
    if (!IsScoredElement(element)) return;
    element.item = MemberItem(instance_.Settings(), run);
    const uint8_t state = states_.Item(element);
    NoteMatched(element, state);

    if (state == ElementState::kNoMatch) {
      if (!keep_range_texts) {
        result_.dropped_ranges |= ObjectBit(element.object);
        run.psMatch.clear();
      }
      AddMismatch(element, kScoredItems);
    }
    if (trace_.Detail()) {
      SLGTraceRange(trace_, run, range.dwCount, kTracedWidth);
      trace_.Write("            ");
      TraceState(element, state);
    }
  }

  // Houses 2 to 20 with the +4 codes 1001 to 1010: the house decides, whatever code was typed.
  void LetPostcodesFollowMember(LL2Range& range) {
    const auto is_postcode = [](const LL2RangeItem& run) {
      return run.wObjType == datafiles::kPostcode;
    };
    const auto chosen = std::ranges::find_if(range.items, [&](const LL2RangeItem& run) {
      return !is_postcode(run) && !run.psMatch.empty();
    });
    if (chosen == range.items.end() || std::ranges::none_of(range.items, is_postcode)) return;
    const uint32_t member = datafiles::MemberOfText(range, *chosen, chosen->psMatch);
    if (member == datafiles::kNoMember) return;

    for (LL2RangeItem& run : range.items) {
      if (is_postcode(run)) run.psMatch = datafiles::MemberText(run, member).View();
    }
    result_.dropped_ranges &= ~ObjectBit(datafiles::kPostcode);
  }

  void CountTag(const DDFElementCode& element, const LL2Tag& tag) {
    const uint8_t state = states_.State(element);
    NoteMatched(element, state);
    result_.has_street |= element.object == datafiles::kStreet && state != 0;
    result_.postcode_exact |=
        element.object == datafiles::kPostcode && state == ElementState::kExact;

    const bool has_own_text = static_cast<uint8_t>(CharAt(tag.sTagData, 0)) >= ' ';
    if (state == ElementState::kNoMatch && has_own_text && element.object != datafiles::kPostcode) {
      AddMismatch(element, SLGCountTextWords(MatchedNameOf(tag)));
    }
    if (trace_.Detail()) {
      trace_.Print("%-40.40s", ReadableText(tag.sTagData).c_str());
      TraceState(element, state);
    }
  }

  void NoteMatched(const DDFElementCode& element, uint8_t state) {
    if (ElementState::Matched(state)) result_.matched_objects |= ObjectBit(element.object);
  }

  bool SLGIsExcusedMismatch(const DDFElementCode& element) const {
    return std::ranges::any_of(instance_.Settings().dontMismatch, [&](const auto& excuse) {
      if (DDFCompareElements(excuse.element, element) != 0) return false;
      return !excuse.condition || (SLGHasElement(record_, *excuse.condition, {.ranges = true}) &&
                                   states_.State(*excuse.condition) != ElementState::kNoMatch);
    });
  }

  void AddMismatch(DDFElementCode element, uint16_t items) {
    if (SLGIsExcusedMismatch(element)) return;
    const uint16_t counted = instance_.Settings().mismatchLevel;
    if ((counted & kCountItems) != 0) {
      for (element.item = 0; element.item < items; ++element.item) {
        result_.count += states_.Item(element) == ElementState::kNoMatch;
      }
    } else if ((counted & kCountElements) != 0) {
      ++result_.count;
    }
  }

  void ExcuseStreetOfVillage() {
    constexpr DDFElementCode kHouseName = {datafiles::kPremise, 0, 1};
    constexpr DDFElementCode kTownland = {datafiles::kPlace, 3, 0};
    result_.irish_premise = states_.State(kNamedStreet) == ElementState::kNoMatch &&
                            states_.State(kHouseName) == ElementState::kExact &&
                            states_.State(kTownland) != ElementState::kNoMatch;
    if (result_.irish_premise) TakePoints(result_.count, 1);
  }

  void TraceState(const DDFElementCode& element, uint8_t state) const {
    constexpr const char* kGradeNames[] = {"Not on PAF", "No match", "Close match", "Exact match"};
    trace_.Print(" (%d,%d,%d): %s %s\n", element.object, element.level, element.tag,
                 kGradeNames[ElementState::Grade(state)],
                 (state & ElementState::kAlias) != 0 ? "(alias match)" : "");
  }

  const SLGInstance& instance_;
  const Trace& trace_;
  LL2Data& record_;
  const SLGElementStateTable& states_;
  Mismatches result_;
};

// A run of letters is no house number.
bool HoldsBonusElement(const LL2Data& record, const DDFElementCode& element) {
  if (!datafiles::FirstName(SLGFindElement(record, element).value_or("")).empty()) return true;
  const LL2Range* range = LL2GetRangeOfData(record);
  return range != nullptr && std::ranges::any_of(range->items, [&](const LL2RangeItem& run) {
           return run.bIsNumeric && SameElement(datafiles::ElementOf(run), element);
         });
}

}  // namespace

bool LacksBonusElement(const SLGInstance& instance, const LL2Data& record) {
  return std::ranges::any_of(instance.Settings().missingBonus, [&](const auto& bonus) {
    return !HoldsBonusElement(record, bonus.element);
  });
}

}  // namespace matching

void SLGSplitStreetParts(SLGInstance& instance, const LL2Data& record) {
  using namespace matching;
  const std::string_view text = SLGFindElement(record, kNamedStreet).value_or("");
  if (datafiles::FirstName(text).size() == text.size()) return;  // it has no other
  const std::vector<SLGWordMatch*>& order = instance.scratch.matrix.order;

  StreetItems typed;
  for (const SLGWordMatch* cell : order) {
    const uint16_t item = ItemNumber(cell->element);
    if (SameElement(cell->element, kNamedStreet) && !typed[item] &&
        cell->score >= CloseThreshold(instance, kNamedStreet)) {
      typed[item] = datafiles::SubItem(NameOfText(text, cell->name_number).text, item);
    }
  }
  if (typed == StreetItems()) return;

  const std::optional<ValuePart> name = ChooseStreetName(text, typed);
  for (SLGWordMatch* cell : order) {
    if (!name || !SameElement(cell->element, kNamedStreet)) continue;
    cell->name_number = name->number;
    cell->private_alias = name->private_alias;
  }
}

void SLGClearMissingWordSlots(const LL2Data& record, SLGElementStateTable& states) {
  using namespace matching;
  ForEachAddressTag(record, [&](DDFElementCode element, const LL2Tag& tag) {
    const uint16_t most = SLGCountTextWords(tag.sTagData);
    if (most == 1) return;
    const std::string_view name = MatchedNameOf(tag);
    const uint16_t own = SLGCountTextWords(name);
    for (element.item = 0; element.item < most; ++element.item) {
      const bool is_empty = datafiles::SubItem(name, element.item).empty();
      if (element.item >= own || (is_empty && states.Item(element) == ElementState::kNoMatch)) {
        states.SetItem(element, ElementState::kNotInRecord);
      }
    }
  });
}

matching::Mismatches SLGCountPafMismatches(const SLGInstance& instance, LL2Data& record,
                                           const SLGElementStateTable& states,
                                           bool keep_range_texts) {
  return matching::MismatchCounter(instance, record, states).Count(keep_range_texts);
}

int SLGApplyMissingBonus(const SLGInstance& instance, matching::Figures& figures) {
  int sum = 0;
  for (const auto& [element, bonus] : instance.Settings().missingBonus) {
    matching::ClassScore* points = figures.ClassOf(element.object);
    if (points == nullptr || !matching::IsScoredElement(element)) continue;
    uint16_t& cell = points->Cell(element.level, element.tag);
    if (cell >= matching::CloseThreshold(instance, element)) continue;

    cell += bonus;
    sum += bonus;
    instance.trace.Tell("\nMissing bonus of %u applied\n", bonus);
  }
  return sum;
}
