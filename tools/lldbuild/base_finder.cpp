/*
 * Searches the base tree depth first for the node that covers a line furthest along the order of
 * levels. Search picks the children that the line may mean, Names compares their elements with the
 * line, and Follow records a hit and searches on below it. The calls share path_, match_ and
 * match_place_, which Find resets for each line.
 */
#include "tools/lldbuild/base_finder.h"

#include "engine/datafiles/records/range.h"

namespace lldbuild {

using namespace datafiles;

// In Anytown\Newtown, looking for Newtown drops the eight characters of the first name and its
// separator, and then the first names are equal. Behind the last name nothing is left to drop,
// which gives false.
bool IsNameIn(std::string_view name, std::string_view names) {
  if (name == names) return true;
  while (name != FirstName(names)) {
    size_t next = FirstName(names).size() + 1;
    if (next > names.size()) return false;
    names.remove_prefix(next);
  }
  return true;
}

// The elements must have at least one object with a level, so the root's are not allowed here.
DDFElementCode FirstLevel(const LL2Data& elements) {
  const LL2Object& object = elements.objects[0];
  const LL2Level& level = object.levels[0];
  if (level.range.empty()) return {object.type, level.number};
  return {level.range.items[0].wObjType, level.range.items[0].wLevelNum};
}

const BaseMatch& BaseFinder::Find(const AddressLine& line) {
  match_ = {};
  match_place_ = 0;
  Search(line, 0, 0);
  match_.whole = match_place_ != 0;
  // An element at or behind the place of the match, also one of the additional set's own levels,
  // is more than the base data say.
  for (size_t place = match_place_; place < order_.Size(); ++place) {
    if (line.Has(place)) match_.whole = false;
  }
  return match_;
}

const LL2Tag* BaseFinder::FindText(const AddressLine& line, const DDFElementCode& code) const {
  size_t place = order_.PlaceOf(code.object, code.level);
  return place == ElementOrder::kNone ? nullptr : LL2FindTag(line.places[place], code);
}

// Whether the line names the node with these elements, in which a member of a run is then put in
// the run's place. Elements of the line from `place` on must not be passed over.
bool BaseFinder::Names(const AddressLine& line, size_t place, LL2Data& elements,
                       uint32_t* member) const {
  // The caller sets *member to kNoMember beforehand, since it is written only for a run. For a run
  // the elements are changed as well.
  DDFElementCode first = FirstLevel(elements);
  if (const LL2Range* range = LL2GetRangeOfData(elements); range != nullptr) {
    LL2RangeItem chosen = range->items[0];
    const LL2Tag* premise = FindText(line, {first.object, first.level, chosen.wTagNumber});
    if (premise == nullptr) return false;
    *member = MemberOfText(*range, chosen, premise->sTagData);
    if (*member == kNoMember) return false;
    chosen.psMatch = premise->sTagData;
    ExpandRange(elements, chosen);
  }
  bool named = true;
  uint64_t places = 0;
  ForEachElement(elements, [&](const DDFElementCode& code, const std::string& text) {
    if (code.object == kDefinedValues) return;  // says something of the address, and names nothing
    const LL2Tag* given = FindText(line, code);
    // What runs in parallel to the premises follows from the member.
    bool implied = *member != kNoMember && code.object != first.object;
    named = named && (given != nullptr ? IsNameIn(given->sTagData, text) : implied);
    places |= uint64_t{1} << order_.PlaceOf(code.object, code.level);
  });
  // With the order S1, P1 and a line that has both, a P1 node that lacks S1 is refused here;
  // otherwise the street would be ignored silently.
  for (; place < order_.PlaceOf(first.object, first.level); ++place) {
    named = named && (!line.Has(place) || (places >> place & 1) != 0);
  }
  return named;
}

void BaseFinder::Search(const AddressLine& line, uint32_t node, size_t place) {
  while (place < base_places_ && !line.Has(place)) ++place;
  if (place == base_places_) return;
  // An exact match ends the search among the siblings, so one that merely shares a name does not
  // make the line ambiguous.
  uint32_t exact = base_.FindChild(node, line.places[place]);
  if (exact != kNoNumber) return Follow(line, exact, place + 1, kNoMember);

  LL2Data elements;
  for (uint32_t child : base_.Children(node)) {
    base_.GetElements(child, &elements);
    DDFElementCode first = FirstLevel(elements);
    size_t child_place = order_.PlaceOf(first.object, first.level);
    if (child_place == ElementOrder::kNone) continue;
    uint32_t member = kNoMember;
    if (!line.Has(child_place)) {
      // The level is passed without entering path_, which holds only nodes that the line names.
      if (child_place < place) Search(line, child, place);  // the line leaves this level out
    } else if (Names(line, place, elements, &member)) {
      Follow(line, child, child_place + 1, member);
    }
  }
}

void BaseFinder::Follow(const AddressLine& line, uint32_t child, size_t place, uint32_t member) {
  path_.push_back(child);
  // A place further on replaces the match and clears several. If Kent and Hants both have P11:1, a
  // line with P11:1 alone reaches the same place twice and sets it.
  if (place > match_place_) {
    match_ = {path_, member, false, false};
    match_place_ = place;
  } else if (place == match_place_) {
    match_.several = true;
  }
  // A member of a run ends the path, and nothing below the run is searched.
  if (member == kNoMember) Search(line, child, place);
  path_.pop_back();
}

}  // namespace lldbuild
