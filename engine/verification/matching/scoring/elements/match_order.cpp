// The order in which the cells get their characters: the best score first, then by rules that tell
// equal matches apart. For "Flat 4, 6 High Street" a run of houses matches both numbers with 100,
// and the 6 comes first because it stands right before the street.
#include <algorithm>
#include <tuple>

#include "engine/verification/matching/scoring/elements/element_work.h"

namespace matching {
namespace {

using CellOrder = std::span<SLGWordMatch*>;

bool SLGScoreIsSortReversePair(const DDFVelmoraSettings& settings, const SLGWordMatch& a,
                               const SLGWordMatch& b) {
  return std::ranges::any_of(settings.sortReverse, [&](const settings::ElementPair& pair) {
    return (SameElement(pair.first, a.element) && SameElement(pair.second, b.element)) ||
           (SameElement(pair.first, b.element) && SameElement(pair.second, a.element));
  });
}

// ScoreSortReverse makes this no strict order, which the standard's sorts would need.
void SortBestFirst(const DDFVelmoraSettings& settings, std::span<const SLGToken> tokens,
                   CellOrder order) {
  auto key = [&](const SLGWordMatch& cell) {
    return std::tuple(cell.grade, ObjectPrecedence(cell.element.object),
                      tokens[cell.token].marker_match, cell.equivalent_form);
  };
  auto comes_first = [&](const SLGWordMatch& a, const SLGWordMatch& b) {
    if (a.score != b.score) return a.score > b.score;
    if (const auto by_key = key(a) <=> key(b); by_key != 0) return by_key < 0;
    return a.token != b.token && (a.token > b.token) != SLGScoreIsSortReversePair(settings, a, b);
  };
  for (size_t sorted = 1; sorted < order.size(); ++sorted) {
    SLGWordMatch* const cell = order[sorted];
    size_t place = sorted;
    for (; place > 0 && comes_first(*cell, *order[place - 1]); --place) {
      order[place] = order[place - 1];
    }
    order[place] = cell;
  }
}

// The best match of a token passes better matches of other tokens whose objects come later.
void LiftByPrecedence(CellOrder order) {
  for (size_t i = order.size(); i-- > 1;) {
    const SLGWordMatch& cell = *order[i];
    if (ObjectPrecedence(cell.element.object) >= ObjectPrecedence(order[i - 1]->element.object)) {
      continue;
    }
    const bool is_best_of_token = std::ranges::none_of(order.first(i), [&](const auto* other) {
      return other->token == cell.token && other->score >= cell.score;
    });
    if (is_best_of_token) std::swap(order[i], order[i - 1]);
  }
}

// Of two equal matches of a street's type, the one in the token of the street's name comes first.
void KeepItemsTogether(CellOrder order) {
  for (SLGWordMatch*& cell : order) {
    if (cell->element.item == kAnyElement) continue;
    const auto twin = std::ranges::find_if(order, [&](const SLGWordMatch* other) {
      return other->element == cell->element && other->score == cell->score &&
             other->token != cell->token;
    });
    const auto sibling = std::ranges::find_if(order, [&](const SLGWordMatch* other) {
      return SameElement(other->element, cell->element) && other->element != cell->element;
    });
    if (twin != order.end() && sibling != order.end() && (*sibling)->token == cell->token) {
      std::swap(cell, *twin);
    }
  }
}

bool StandsAsRestricted(const settings::PositionRestriction& rule, const SLGWordMatch& a,
                        const SLGWordMatch& b) {
  const SLGWordMatch &left = rule.left ? a : b, &right = rule.left ? b : a;
  if (left.token != right.token) return left.token < right.token;
  return rule.sameTokenExempt || right.input_span.first >= left.input_span.last;
}

// Among equal scores, an element that stands on the wrong side of another yields to that other.
void SLGScoreOrderPairRules(const DDFVelmoraSettings& settings, CellOrder order) {
  for (const settings::PositionRestriction& rule : settings.restrictPos) {
    for (auto first = order.begin(); first != order.end();) {
      const auto end = std::find_if(first, order.end(), [&](const SLGWordMatch* cell) {
        return cell->score != (*first)->score;
      });
      if (end == order.end()) break;

      auto find = [&](const DDFElementCode& element) {
        return std::find_if(first, end, [&](auto* c) { return SameElement(c->element, element); });
      };
      const auto a = find(rule.a), b = find(rule.b);
      if (a < b && b != end && !StandsAsRestricted(rule, **a, **b)) std::rotate(a, b, b + 1);
      first = end;
    }
  }
}

// The first and the last match of a street in the input.
struct StreetExtent {
  const SLGWordMatch *first = nullptr, *last = nullptr;

  bool Encloses(const SLGWordMatch& cell) const {
    return std::pair(cell.token, cell.input_span.first) >
               std::pair(first->token, first->input_span.last) &&
           std::pair(cell.token, cell.input_span.last) <
               std::pair(last->token, last->input_span.first);
  }
};

StreetExtent FindStreetExtent(const SLGInstance& instance, CellOrder order) {
  const DDFElementCode& named = instance.tables.shared->numberStreet;
  auto start = [](auto* cell) { return std::pair(cell->token, cell->input_span.first); };
  auto end = [](auto* cell) { return std::pair(cell->token, cell->input_span.last); };

  StreetExtent street;
  for (const SLGWordMatch* cell : order) {
    if (!kernel::ElementsAgree({datafiles::kStreet, named.level, named.tag}, cell->element) ||
        !ScoresClose(instance, *cell)) {
      continue;
    }
    if (street.first == nullptr || start(cell) < start(street.first)) street.first = cell;
    if (street.last == nullptr || end(cell) > end(street.last)) street.last = cell;
  }
  return street;
}

bool IsBetterPlacedNumber(const SLGWordMatch& other, const SLGWordMatch& cell,
                          const StreetExtent& street, uint16_t association) {
  if (street.Encloses(cell) || (cell.equivalent_form && !other.equivalent_form)) return false;
  const SLGWordMatch &first = *street.first, &last = *street.last;
  if (association == DDFVelmoraSharedSettings::kNumberBeforeStreet) {
    return (other.token < first.token && cell.token > last.token) ||
           (other.token == first.token && other.input_span.last + 1 == first.input_span.first);
  }
  return (other.token > last.token && cell.token < first.token) ||
         (other.token == last.token && other.input_span.first == last.input_span.last + 1);
}

void SLGScoreOrderPremiseMatches(const SLGInstance& instance, CellOrder order) {
  const uint16_t association = instance.tables.shared->numberAssociation;
  if (association == 0) return;
  const StreetExtent street = FindStreetExtent(instance, order);
  if (street.first == nullptr) return;

  for (size_t i = 0; i < order.size(); ++i) {
    if (order[i]->element.object != datafiles::kPremise) continue;
    for (SLGWordMatch*& other : order.subspan(i + 1)) {
      if (other->element == order[i]->element && other->score == order[i]->score &&
          IsBetterPlacedNumber(*other, *order[i], street, association)) {
        std::swap(order[i], other);
      }
    }
  }
}

}  // namespace
}  // namespace matching

void SLGScoreSortWordMatches(SLGInstance& instance, std::span<const SLGToken> tokens) {
  using namespace matching;
  // Most cells score nothing. They go to the end, where their order does not matter.
  std::vector<SLGWordMatch*>& order = instance.scratch.matrix.order;
  size_t count = 0;
  for (SLGWordMatch*& cell : order) {
    if (cell->score > 0) std::swap(cell, order[count++]);
  }
  const CellOrder matches = std::span(order).first(count);

  SortBestFirst(instance.Settings(), tokens, matches);
  LiftByPrecedence(matches);
  KeepItemsTogether(matches);
  SLGScoreOrderPairRules(instance.Settings(), order);
  SLGScoreOrderPremiseMatches(instance, matches);
  instance.trace.Tell("\n\n");
}
