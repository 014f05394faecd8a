/*
 * Hangs the addresses of an additional set below the positions of the base data that they match.
 * For each line, Add finds the anchor, the path of base nodes that fits it. ListKnown then notes
 * the elements that this path supplies, and OwnNodes keeps what the line has beyond them, in
 * order. These become nodes below the anchor; if nothing is left, a copy of the anchor's last node
 * stands in. The anchor and the lists drawn from it hold for one line, so these steps must run in
 * this order.
 */
#include "tools/lldbuild/additional_set.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

using namespace datafiles;

namespace {

// Ties each level to a base position and a member of the run there; kNoMember stands for the node
// as a whole.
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
    : base_(base),
      own_order_(own_order),
      line_order_(base_order),
      tree_(&base_store),
      finder_(base, line_order_, base_order.Size()) {
  // Adds the set's own levels for reading lines, while the finder was given the size of the base
  // order alone.
  line_order_.AddMissing(own_order);
}

void AdditionalAddresses::ListKnown() {
  known_.clear();
  member_level_ = {};
  LL2Data elements;
  for (uint32_t node : anchor_.path) {
    base_.GetElements(node, &elements);
    // The run's own level is left out of the known elements. Otherwise OwnNodes would remove the
    // line's premise, and AddMember would never see it.
    if (node == anchor_.Last() && anchor_.member != kNoMember) {
      member_level_ = FirstLevel(elements);
    }
    ForEachElement(elements, [&](const DDFElementCode& code, const std::string&) {
      bool is_member = code.object == member_level_.object && code.level == member_level_.level;
      // Each address has defined values of its own.
      if (!is_member && code.object != kDefinedValues) known_.push_back(code);
    });
  }
}

// What lies above the premises need not be in the set's own order.
size_t AdditionalAddresses::OwnPlace(size_t line_place, const LL2Data& elements) const {
  DDFElementCode first = FirstLevel(elements);
  size_t place = own_order_.PlaceOf(first.object, first.level);
  // The shift puts the set's own levels behind those that keep their place in the line: own place
  // 0 still sorts after a street at line place 5.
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
    // Elements go by code, whatever their text, and from a copy, so the line stays as it was read.
    for (const DDFElementCode& code : known_) LL2RemoveElement(elements, code);
    if (!elements.objects.empty()) nodes.push_back({OwnPlace(place, elements), elements});
  }
  std::stable_sort(nodes.begin(), nodes.end(),
                   [](const OwnNode& a, const OwnNode& b) { return a.place < b.place; });
  return nodes;
}

// The premise that stands for a member of a run has the code that the run keeps for it.
uint32_t AdditionalAddresses::AddMember(uint32_t node, LL2Data& premise) {
  uint32_t run = anchor_.Last();
  MarkMerged(premise, base_.Position(run), anchor_.member);
  LL2Data elements;
  base_.GetElements(run, &elements);
  // Relies on the anchor's last node being a run, which holds when the anchor names a member. The
  // run's ancillary data are put into the level because MemberAncillary picks the member's code
  // from there.
  LL2Level& level = elements.FindObject(kRange)->levels[0];
  auto ancillary = base_.Ancillary(run);
  level.ancillary.assign(ancillary.begin(), ancillary.end());
  node = tree_.Child(node, premise);
  tree_.SetAncillary(node, MemberAncillary(level, anchor_.member));
  return node;
}

LL2Data AdditionalAddresses::CopyOfLast() const {
  LL2Data copy;
  base_.GetElements(anchor_.Last(), &copy);
  MarkMerged(copy, base_.Position(anchor_.Last()), kNoMember);
  return copy;
}

uint32_t AdditionalAddresses::Add(const AddressLine& line, bool* known) {
  anchor_ = finder_.Find(line);
  if (anchor_.several) {
    throw InputError("expected more elements: several addresses of the base data have these");
  }
  *known = !anchor_.path.empty();
  uint32_t node = tree_.BaseNode(base_.Position(anchor_.Last()));
  ListKnown();
  std::vector<OwnNode> own = OwnNodes(line);
  // Counts the new nodes, at least one for the copy, one more for a delivery id, and the base
  // nodes above. Two own nodes, an id and an anchor three levels down make 6. The check comes
  // before any child is added.
  size_t depth = std::max<size_t>(own.size(), 1) + (line.delivery_id != 0 ? 1 : 0);
  for (uint32_t above = anchor_.Last(); above != 0; above = base_.Parent(above)) ++depth;
  if (depth > kMaxDepth) throw InputError(kTooDeep);
  if (own.empty()) return tree_.Child(node, CopyOfLast());
  for (OwnNode& next : own) {
    bool is_member = FirstLevel(next.elements) == member_level_;
    node = is_member ? AddMember(node, next.elements) : tree_.Child(node, next.elements);
  }
  return node;
}

}  // namespace lldbuild
