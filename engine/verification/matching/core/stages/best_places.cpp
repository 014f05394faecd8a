#include "engine/verification/matching/core/stages/best_places.h"

#include <algorithm>
#include <array>

#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/error.h"

namespace matching {
namespace {
namespace best_places {

enum Element : uint8_t { kCommune, kDepartment, kDistrict, kPostcode, kElements };
constexpr DDFElementCode kLevels[kElements] = {{datafiles::kPlace, 1},
                                               {datafiles::kPlace, 0},
                                               {datafiles::kPlace, 2},
                                               {datafiles::kPostcode, 0}};

struct PlaceCandidate {
  PositionRange range;
  std::array<std::optional<uint8_t>, kElements> tokens = {};  // that has named each element

  bool Uses(uint8_t token) const { return std::ranges::count(tokens, token) > 0; }
};

// What one order of the elements has come to.
struct PriorityList {
  int number = 0;
  std::vector<PlaceCandidate> places = {};
  std::array<bool, kElements> matched = {};

  bool HasOnlyDepartment() const {
    return matched[kDepartment] && std::ranges::count(matched, true) == 1;
  }
};

// A number is a department only where the client says that it can be nothing else.
bool MayNameDepartment(const SLGToken& token) {
  const auto is_department = [](const TokenItems& own) {
    return own.items.size() == 1 && SameElement(own.items.front(), {datafiles::kPlace, 0, 0});
  };
  return !SLHHasDigit(token.text) || is_department(token.user) || is_department(token.determined);
}

bool StartsWithin(const PositionRange& inner, const PositionRange& outer) {
  return inner.start == outer.start || (outer.start < inner.start && inner.start < outer.end);
}

// Of a place so far and a place of the element, one within the other, the inner one goes on.
std::vector<PlaceCandidate> Narrowed(const Tokens& tokens,
                                     const std::vector<PlaceCandidate>& so_far, Element element) {
  std::vector<PlaceCandidate> narrowed;
  for (uint8_t token = 0; token < tokens.size(); ++token) {
    const PlaceGroup* group =
        SLGFindDataGroup(tokens[token], kLevels[element].object, kLevels[element].level);
    if (group == nullptr || (element == kDepartment && !MayNameDepartment(tokens[token]))) continue;

    const auto add = [&](const PlaceCandidate& place) {
      narrowed.emplace_back(place).tokens[element] = token;
    };
    for (const PositionRange& range : group->ranges) {
      if (so_far.empty()) add({range});
      for (const PlaceCandidate& place : so_far) {
        if (place.Uses(token)) continue;
        if (StartsWithin(place.range, range)) {
          add(place);
        } else if (StartsWithin(range, place.range)) {
          add({range, place.tokens});
        }
      }
    }
  }
  return narrowed;
}

// With `needs_first` the list ends when its first element finds nothing.
PriorityList TryList(const SLGInstance& instance, int number,
                     std::initializer_list<Element> elements, bool needs_first = false) {
  const Trace& trace = instance.trace;
  trace.Tell("\nTrying priority list %d...\n", number);
  PriorityList list{number};
  for (const Element element : elements) {
    std::vector<PlaceCandidate> narrowed = Narrowed(instance.request.tokens, list.places, element);
    list.matched[element] = !narrowed.empty();
    trace.Tell("Element {%d:%d} %smatched\n", kLevels[element].object, kLevels[element].level,
               narrowed.empty() ? "not " : "");
    if (!narrowed.empty()) list.places = std::move(narrowed);
    if (list.places.empty() && needs_first) break;
  }
  return list;
}

std::vector<PriorityList> ListsToUse(const SLGInstance& instance) {
  const PriorityList by_commune = TryList(instance, 1, {kCommune, kDepartment, kDistrict});
  const bool has_commune = by_commune.matched[kCommune];
  // The street may well lie in another district of the commune.
  if (has_commune && by_commune.matched[kDistrict])
    return {TryList(instance, 4, {kCommune, kDepartment})};

  const PriorityList by_postcode =
      TryList(instance, 2, {kPostcode, kDepartment, kDistrict}, !has_commune);
  const bool has_postcode = by_postcode.matched[kPostcode];
  const bool only_one_found = by_commune.places.empty() || by_postcode.places.empty();
  const bool each_counts = by_commune.matched[kDepartment] != by_postcode.matched[kDepartment] ||
                           by_commune.matched[kDistrict] != by_postcode.matched[kDistrict] ||
                           (has_commune && has_postcode);
  std::vector<PriorityList> used;
  for (const auto& [list, has_first] :
       {std::pair(&by_commune, has_commune), std::pair(&by_postcode, has_postcode)}) {
    const bool counts = only_one_found || (each_counts ? !list->HasOnlyDepartment() : has_first);
    if (counts && !list->places.empty()) used.push_back(*list);
  }

  // A district that lies in neither may be right, and both of them wrong.
  if (has_commune && has_postcode && !by_postcode.matched[kDistrict]) {
    PriorityList by_district = TryList(instance, 3, {kDepartment, kDistrict});
    if (by_district.matched[kDistrict]) used.push_back(std::move(by_district));
  }
  return used;
}

void TraceLists(const SLGInstance& instance, const std::vector<PriorityList>& lists) {
  const Trace& trace = instance.trace;
  for (const PriorityList& list : lists)
    trace.Print("Using place positions based on priority list %d\n", list.number);
  trace.Print("\n\nNumber of best place positions: %zu\n", instance.search.agreed_places.size());
  for (const PriorityList& list : lists) {
    for (const PlaceCandidate& place : list.places) {
      trace.Print("\nBest place position: %u\n", place.range.start);
      for (size_t element = 0; element < kElements; ++element) {
        if (!place.tokens[element]) continue;
        trace.Print("Matched input token %d (%s) to element {%d:%d}\n", *place.tokens[element],
                    instance.request.tokens[*place.tokens[element]].text.c_str(),
                    kLevels[element].object, kLevels[element].level);
      }
    }
  }
  trace.Write("\n");
}

}  // namespace best_places
}  // namespace
}  // namespace matching

void SLGScoreFindBestPlacePositions(SLGInstance& instance) {
  using namespace matching;
  using namespace matching::best_places;
  KXAllocating what("SLG: Unable to allocate memory for 'best place' array");
  instance.trace.Tell("\nFinding best place positions...\n");
  const std::vector<PriorityList> lists = ListsToUse(instance);

  std::vector<AgreedPlace>& agreed = instance.search.agreed_places;
  agreed.clear();
  for (const PriorityList& list : lists) {
    for (const PlaceCandidate& place : list.places) {
      agreed.push_back({place.range});
      for (const std::optional<uint8_t>& token : place.tokens) {
        if (token) agreed.back().tokens |= 1u << *token;
      }
    }
  }
  if (instance.trace.Detail()) TraceLists(instance, lists);
}
