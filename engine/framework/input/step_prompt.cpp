/*
 * Works out what can still be typed after a step, and the prompt that asks for it. The known
 * elements are gathered first, from the step's address or else from the matches of the list. Each
 * kind of object is then tested for whether it may follow them, and its open levels go into the
 * specification while a short piece of text goes into the prompt. Entries for ranges have a
 * separate, simpler prompt, and the elements left unmatched can be listed without any step.
 */
#include "engine/framework/input/step_prompt.h"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/datafiles/records/range.h"
#include "engine/framework/base/texts.h"
#include "kernel/text/characters.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr size_t kLongestPrompt = 100;
// The objects that can be typed, in the order in which prompts name them.
constexpr uint16_t kTypedObjects[] = {kPlace, kStreet, kPremise, kOrganisation,
                                      kPoBox, kName,   kPostcode};

bool IsOneOf(std::string_view code, std::initializer_list<std::string_view> codes) {
  return std::ranges::find(codes, code) != codes.end();
}
bool IsBritish(std::string_view code) { return IsOneOf(code, {"GBB", "GBF", "GBN", "GBR"}); }
bool HasOnlyHouseNumbers(std::string_view code) {
  return IsOneOf(code, {"BEL", "DEU", "ESP", "FIN", "FRA", "NLD", "NOR"});
}

// What the steps so far have settled.
struct KnownElements {
  // next_level is one more than the deepest known level, so 0 means that nothing is known of the
  // object.
  bool Has(uint16_t object) const { return next_level[object] > 0; }
  bool HasPremise() const { return Has(kPremise) || Has(kOrganisation) || Has(kPoBox); }
  void Add(const DDFElementCode& element) {
    // The object is an index into the array, so types outside it are left out. An element without
    // a definite level would say nothing about what is open.
    if (element.object >= kObjectTypes || element.level == kAnyElement) return;
    // The larger value wins, so the order of the elements doesn't matter: levels 1 and then 0
    // still leave 2 as the next one.
    next_level[element.object] = std::max<uint16_t>(next_level[element.object], element.level + 1);
    route = route || (element.object == kStreet && element.level == 0 && element.tag == 1);
  }

  std::array<uint16_t, kObjectTypes> next_level{};  // below the deepest one that is known
  bool route = false;  // the street is a rural route, which has boxes for houses
};

// The first source that exists is used alone: the given address, that of the entry stepped from,
// the nearest step with an address, and at last the matched elements.
KnownElements KnownOf(const UFPicklist& list, const LL2Data* start) {
  if (start == nullptr && list.ptStepFrom != nullptr) start = list.ptStepFrom->ptData.get();
  if (start == nullptr) start = NearestStepFromAddress(list);
  KnownElements known;
  if (start == nullptr) {
    for (const DDFElementCode& element : list.ptMatchedElem) known.Add(element);
    return known;
  }
  for (const LL2Object& object : start->objects) {
    for (const LL2Level& level : object.levels) {
      known.Add({object.type, level.number});
      for (const LL2Tag& tag : level.tags) {
        // A level counts as known even without text, but a tag only with it. Otherwise an empty
        // tag 1 of the street would turn it into a rural route.
        if (!tag.sTagData.empty()) known.Add({object.type, level.number, tag.number});
      }
      for (const LL2RangeItem& run : level.range.items) {
        if (!run.psMatch.empty()) known.Add(ElementOf(run));
      }
    }
  }
  return known;
}

bool MayFollow(uint16_t object, const KnownElements& known, bool no_street, std::string_view code) {
  const bool street = known.Has(kStreet) || no_street;
  // A range counts as a premise here, although HasPremise doesn't include it.
  const bool premise = known.HasPremise() || known.Has(kRange);
  switch (object) {
    case kPlace:
      // Places are asked for in Irish data only, and only while the street is open.
      return code == "IRL" && !street;
    case kStreet:
      // Once a premise is known, asking for its street would lead back up.
      return !no_street && !premise;
    case kPremise:
      // A premise needs a street to stand in, a place that has none, or a premise above it.
      return street || premise;
    case kName:
      // With GBN and GBF a name may follow a street at once; with USN it needs a premise, an
      // organisation or a box first. Other data has no names to ask for.
      return IsOneOf(code, {"GBN", "GBF"}) ? street || premise
                                           : code == "USN" && known.HasPremise();
    case kPostcode:
      return known.Has(kPoBox) || IsUnitedStates(code);
    default:
      // Organisations and boxes may follow anything.
      return true;
  }
}

std::optional<Text> PremisePiece(std::string_view code, bool first_level) {
  if (HasOnlyHouseNumbers(code))
    return first_level ? std::optional(Text::kBuildingNumber) : std::nullopt;
  if (first_level) return Text::kBuildingNumberOrName;
  if (code == "AUS") return Text::kApartment;
  if (IsBritish(code)) return Text::kFlat;
  return IsUnitedStates(code) ? Text::kApartmentOrSuite : Text::kSubBuilding;
}

// What a prompt calls the first level of an object, or those below it.
std::optional<Text> PieceOf(std::string_view code, uint16_t object, bool first_level) {
  auto only_first = [&](Text text) { return first_level ? std::optional(text) : std::nullopt; };
  switch (object) {
    case kPlace:
      return Text::kLocality;
    case kStreet:
      return only_first(Text::kStreet);
    case kPremise:
      return PremisePiece(code, first_level);
    case kOrganisation:
      return first_level ? Text::kOrganisation : Text::kDepartment;
    case kPoBox:
      return only_first(Text::kBox);
    case kName:
      return only_first(Text::kPerson);
    default:
      // Of the typed objects only the postcode gets here.
      if (!IsUnitedStates(code)) return std::nullopt;
      return first_level ? Text::kZipCode : Text::kPlusFour;
  }
}

std::string PromptOfPieces(std::span<const Text> pieces) {
  if (pieces.empty()) return TextOf(Text::kEnterSelection);
  std::string prompt = TextOf(Text::kPromptStart);
  for (size_t i = 0; i < pieces.size(); ++i) {
    // "Or" stands before the last piece and commas before the others: three pieces give one comma
    // and one "or".
    if (i > 0) prompt += TextOf(i + 1 < pieces.size() ? Text::kComma : Text::kOr);
    prompt += TextOf(pieces[i]);
  }
  prompt += TextOf(Text::kPromptEnd);
  prompt[0] = kernel::ToUpper(prompt[0]);
  return prompt.substr(0, kLongestPrompt);
}

}  // namespace

// With a British street known, the premise and the organisation are open at level 0, so the prompt
// is "Enter building number/name or organisation". The box is left out of it because the street is
// known, and the postcode may not follow without a box.
StepSpecification SpecifyStep(const DDFElementTable& table, std::string_view code,
                              bool hierarchical, const UFPicklist& list, const LL2Data* start) {
  const KnownElements known = KnownOf(list, start);
  // A place without streets lets premises follow at once and keeps boxes in the prompt.
  const bool no_street = list.ptStepFrom != nullptr && list.ptStepFrom->Is(entry::kNoStreet);
  // Only in France do boxes stand in streets.
  const bool names_boxes = !known.Has(kStreet) || no_street || code == "FRA";

  StepSpecification step;
  std::vector<Text> pieces;
  for (uint16_t object : kTypedObjects) {
    const uint16_t first = known.next_level[object];
    uint16_t end = DDFLevelCount(table, object);
    if (!MayFollow(object, known, no_street, code)) {
      for (uint16_t level = 0; object == kName && level < end; ++level)
        step.names.push_back({kName, level});
      continue;
    }
    // Each level of the object is known, or the data has none.
    if (first >= end) continue;
    // In a hierarchy only the next level of the objects in the mask is open. With level 0 known
    // and three levels in the table, level 1 alone is offered; otherwise 1 and 2 would be.
    if (hierarchical && (kPremiseLevel >> object & 1) != 0) end = first + 1;
    for (uint16_t level = first; level < end; ++level) step.elements.push_back({object, level});

    // Silent objects are in the elements already, so they can be typed although the prompt doesn't
    // name them.
    const bool silent =
        (object == kPoBox && !names_boxes) || (object == kPostcode && !known.Has(kPoBox));
    // One piece stands for all open levels of an object and is chosen by the first of them.
    const std::optional<Text> piece = PieceOf(code, object, first == 0);
    if (piece && !silent) pieces.push_back(*piece);
  }
  // A rural route changes the prompt only; the elements remain those collected above.
  const bool asks_for_box = known.route && IsOneOf(code, {"USA", "USN"});
  step.prompt = asks_for_box ? TextOf(Text::kEnterBox) : PromptOfPieces(pieces);
  return step;
}

// Goes through each tag of each level in the order of the typed objects, so the result keeps that
// order whatever the order of the matches.
std::vector<DDFElementCode> UnmatchedElements(const DDFElementTable& table,
                                              std::span<const DDFElementCode> matched) {
  std::vector<DDFElementCode> elements;
  for (uint16_t object : kTypedObjects) {
    for (uint16_t level = 0; level < DDFLevelCount(table, object); ++level) {
      for (uint16_t tag = 0; tag < DDFTagCount(table, object, level); ++tag) {
        if (!DDFElementInList(matched, {object, level, tag}))
          elements.push_back({object, level, tag});
      }
    }
  }
  return elements;
}

std::string RangeStepPrompt(std::string_view code, const UFMatch& range_entry) {
  const LL2RangeItem* run = range_entry.ptData != nullptr ? FirstRun(*range_entry.ptData) : nullptr;
  // An empty result tells PromptOfStep to describe the step in general.
  if (run == nullptr || (run->wObjType != kPoBox && run->wObjType != kPremise)) return {};
  const Text inner = IsBritish(code) ? Text::kEnterFlat : Text::kEnterApartment;
  // Level 0 is the building and anything below it a flat or an apartment. Runs of boxes ignore the
  // level.
  const Text premise = run->wLevelNum == 0 ? Text::kEnterBuildingNumber : inner;
  std::string prompt = TextOf(run->wObjType == kPoBox ? Text::kEnterPoBox : premise);
  if (range_entry.Is(entry::kPerson)) prompt += TextOf(Text::kOrPerson);
  return prompt;
}

}  // namespace framework
