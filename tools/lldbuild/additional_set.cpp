#include "tools/lldbuild/additional_set.h"

#include <algorithm>

#include "engine/datafiles/range.h"
#include "tools/lldbuild/input_file.h"

namespace lldbuild {

using namespace datafiles;

namespace {

// A line may give any of the names that the base data know.
bool IsNameIn(std::string_view name, std::string_view names) {
  while (name != FirstName(names)) {
    size_t next = FirstName(names).size() + 1;
    if (next > names.size()) return false;
    names.remove_prefix(next);
  }
  return true;
}

// The level that places elements in the order; for a run that of its first member.
DDFElementCode FirstLevel(const LL2Data& elements) {
  const LL2Object& object = elements.objects[0];
  const LL2Level& level = object.levels[0];
  if (level.range.empty()) return {object.type, level.number};
  return {level.range.items[0].wObjType, level.range.items[0].wLevelNum};
}

// Runs come as the elements that they stand for, without a text.
template <typename Visit>
void ForEachElement(const LL2Data& elements, Visit visit) {
  for (const LL2Object& object : elements.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        visit(DDFElementCode{object.type, level.number, tag.number}, tag.sTagData);
      }
      for (const LL2RangeItem& item : level.range.items) {
        visit(DDFElementCode{item.wObjType, item.wLevelNum, item.wTagNumber}, std::string());
      }
    }
  }
}

void MarkMerged(LL2Data& elements, uint32_t base_position, uint32_t member) {
  for (LL2Object& object : elements.objects) {
    for (LL2Level& level : object.levels) {
      level.wAdsFlags |= kLevelMerged;
      level.dwMergedDplPos = base_position;
      level.dwMergedRangeOffset = member;
    }
  }
}

}  // namespace

AdditionalAddresses::AdditionalAddresses(const AddressTree& base, const StoreTree& base_store,
                                         const ElementOrder& base_order, std::string_view own_order)
    : base_(base), own_order_(own_order), line_order_(base_order), tree_(&base_store) {
  line_order_.AddMissing(own_order);
}

const LL2Tag* AdditionalAddresses::Find(const AddressLine& line, const DDFElementCode& code) const {
  size_t place = line_order_.PlaceOf(code.object, code.level);
  return place == ElementOrder::kNone ? nullptr : LL2FindTag(line.places[place], code);
}

// Whether the line names the node with these elements, in which a member of a run is then put in
// the run's place. Elements of the line from `place` on must not be passed over.
bool AdditionalAddresses::Names(const AddressLine& line, size_t place, LL2Data& elements,
                                uint32_t* member) const {
  DDFElementCode first = FirstLevel(elements);
  if (const LL2Range* range = LL2GetRangeOfData(elements); range != nullptr) {
    LL2RangeItem chosen = range->items[0];
    const LL2Tag* premise = Find(line, {first.object, first.level, chosen.wTagNumber});
    if (premise == nullptr) return false;
    *member = MemberOfText(*range, chosen, premise->sTagData);
    if (*member == kNoMember) return false;
    chosen.psMatch = premise->sTagData;
    ExpandRange(elements, chosen);
  }
  bool named = true;
  uint64_t places = 0;
  ForEachElement(elements, [&](const DDFElementCode& code, const std::string& text) {
    const LL2Tag* given = Find(line, code);
    // What runs in parallel to the premises follows from the member.
    bool implied = *member != kNoMember && code.object != first.object;
    named = named && (given != nullptr ? IsNameIn(given->sTagData, text) : implied);
    places |= uint64_t{1} << line_order_.PlaceOf(code.object, code.level);
  });
  for (; place < line_order_.PlaceOf(first.object, first.level); ++place) {
    named = named && (!line.Has(place) || (places >> place & 1) != 0);
  }
  return named;
}

void AdditionalAddresses::Search(const AddressLine& line, uint32_t node, size_t place) {
  while (place < line_order_.Size() && !line.Has(place)) ++place;
  if (place == line_order_.Size()) return;
  uint32_t exact = base_.FindChild(node, line.places[place]);
  if (exact != kNoNumber) return Follow(line, exact, place + 1, kNoMember);

  LL2Data elements;
  for (uint32_t child : base_.Children(node)) {
    base_.GetElements(child, &elements);
    DDFElementCode first = FirstLevel(elements);
    size_t child_place = line_order_.PlaceOf(first.object, first.level);
    if (child_place == ElementOrder::kNone) continue;
    uint32_t member = kNoMember;
    if (!line.Has(child_place)) {
      Search(line, child, place);  // the line leaves this level out
    } else if (Names(line, place, elements, &member)) {
      Follow(line, child, child_place + 1, member);
    }
  }
}

void AdditionalAddresses::Follow(const AddressLine& line, uint32_t child, size_t place,
                                 uint32_t member) {
  path_.push_back(child);
  if (place > anchor_.place) {
    anchor_ = {path_, place, member, false};
  } else if (place == anchor_.place) {
    anchor_.several = true;
  }
  if (member == kNoMember) Search(line, child, place);
  path_.pop_back();
}

void AdditionalAddresses::ListKnown() {
  known_.clear();
  member_level_ = {};
  LL2Data elements;
  for (uint32_t node : anchor_.path) {
    base_.GetElements(node, &elements);
    if (node == anchor_.path.back() && anchor_.member != kNoMember) {
      member_level_ = FirstLevel(elements);
    }
    ForEachElement(elements, [&](const DDFElementCode& code, const std::string&) {
      bool is_member = code.object == member_level_.object && code.level == member_level_.level;
      if (!is_member) known_.push_back(code);
    });
  }
}

// What lies above the premises need not be in the set's own order.
size_t AdditionalAddresses::OwnPlace(size_t line_place, const LL2Data& elements) const {
  DDFElementCode first = FirstLevel(elements);
  size_t place = own_order_.PlaceOf(first.object, first.level);
  if (place != ElementOrder::kNone) return ElementOrder::kMaxPlaces + place;
  switch (first.object) {
    case kStreet:
    case kPostcode:
    case kPoBox:
    case kPlace:
    case kCountry:
      return line_place;
    default:
      throw InputError("the base data lack this " + DDFElementToText(first).substr(0, 2) +
                       ", which is not in the order of the set's own levels");
  }
}

std::vector<AdditionalAddresses::OwnNode> AdditionalAddresses::OwnNodes(
    const AddressLine& line) const {
  std::vector<OwnNode> nodes;
  for (size_t place = 0; place < line_order_.Size(); ++place) {
    if (!line.Has(place)) continue;
    LL2Data elements = line.places[place];
    for (const DDFElementCode& code : known_) LL2RemoveElement(elements, code);
    if (!elements.objects.empty()) nodes.push_back({OwnPlace(place, elements), elements});
  }
  std::stable_sort(nodes.begin(), nodes.end(),
                   [](const OwnNode& a, const OwnNode& b) { return a.place < b.place; });
  return nodes;
}

// The premise that stands for a member of a run has the code that the run keeps for it.
uint32_t AdditionalAddresses::AddMember(uint32_t node, LL2Data& premise) {
  uint32_t run = anchor_.path.back();
  MarkMerged(premise, base_.Position(run), anchor_.member);
  LL2Data elements;
  base_.GetElements(run, &elements);
  LL2Level& level = elements.FindObject(kRange)->levels[0];
  auto ancillary = base_.Ancillary(run);
  level.ancillary.assign(ancillary.begin(), ancillary.end());
  node = tree_.Child(node, premise);
  tree_.SetAncillary(node, MemberAncillary(level, anchor_.member));
  return node;
}

LL2Data AdditionalAddresses::CopyOfLast() const {
  LL2Data copy;
  base_.GetElements(anchor_.path.back(), &copy);
  MarkMerged(copy, base_.Position(anchor_.path.back()), kNoMember);
  return copy;
}

uint32_t AdditionalAddresses::Add(const AddressLine& line, bool* known) {
  anchor_ = {};
  Search(line, 0, 0);
  if (anchor_.several) {
    throw InputError("expected more elements: several addresses of the base data have these");
  }
  *known = !anchor_.path.empty();
  uint32_t node = tree_.BaseNode(*known ? base_.Position(anchor_.path.back()) : 0);
  ListKnown();
  std::vector<OwnNode> own = OwnNodes(line);
  size_t depth = own.size();
  for (uint32_t above = *known ? anchor_.path.back() : 0; above != 0; above = base_.Parent(above)) {
    ++depth;
  }
  if (depth >= kMaxDepth) throw InputError(kTooDeep);
  if (own.empty()) return tree_.Child(node, CopyOfLast());
  for (OwnNode& next : own) {
    bool is_member = FirstLevel(next.elements) == member_level_;
    node = is_member ? AddMember(node, next.elements) : tree_.Child(node, next.elements);
  }
  return node;
}

}  // namespace lldbuild
