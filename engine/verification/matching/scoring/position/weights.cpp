/*
 * Turns the scores of matched cells into the points and grades of weighted elements.
 * SLGPafEntryWeight notes the share of each used cell in `scratch.weights`, in the place that its
 * element has in the settings' weighting list. SLGPafTotalClassScores reads the same places, so it
 * has to run after the cells were weighed, and with the same settings. SLGPafApplyElementPairs
 * works on the matrix instead: it marks the cells of tokens that lose an element to another token
 * as rejected.
 */
#include "engine/verification/matching/scoring/position/weights.h"

#include <algorithm>
#include <numeric>

#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/scoring/elements/element_score.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

// Gives 0 for a sub-item that the row leaves out or leaves open, which callers read as "not
// weighted".
int ItemWeight(const settings::ScoreWeight& row, size_t item) {
  return item < row.items.size() && row.items[item] != kAnyElement ? row.items[item] : 0;
}

// The weights of the sub-items that a name has. "Broadway" has no type, so its name earns all 100.
int PresentWeight(const settings::ScoreWeight& row, std::string_view name) {
  int present = 0;
  for (size_t item = 0;; ++item) {
    const size_t end = name.find(datafiles::kNextItem);
    if (end != 0) present += ItemWeight(row, item);
    if (end == std::string_view::npos) return present;
    name.remove_prefix(end + 1);
  }
}

// Takes the element out of the record's tag, the map and the item states together, so that none of
// them still shows a match.
void UnmapWeightedElement(const DDFElementCode& element, LL2Data& record, Map& map,
                          SLGElementStateTable& states) {
  if (LL2Tag* tag = LL2FindTag(record, element)) tag->wMatchNum = 0;
  // Going from the back keeps the indexes still to be visited valid after an erase.
  for (size_t i = map.size(); i-- > 0;) {
    if (!SameElement(map[i].element, element)) continue;
    states.SetItem(map[i].element, ElementState::kNoMatch);
    // The last entry stays, with its state at kNoMatch, so that the map does not become empty.
    if (map.size() > 1) map.erase(map.begin() + static_cast<ptrdiff_t>(i));
  }
}

// Only the tag and the sub-item of a rule's code may be open.
bool DuplicateRuleNames(const DDFElementCode& code, const SLGWordMatch& cell) {
  return code.object == cell.element.object && code.level == cell.element.level &&
         kernel::ElementsAgree(code, cell.element);
}

// Adds up what else the token matches closely, leaving out the disputed element itself. With a
// rule weight of 1 and a context element listed at 5, a token that matches that element and an
// unlisted one gets 6.
int SLGPafContextScore(const SLGInstance& instance, const settings::DuplicateRule& rule,
                       uint8_t token) {
  int sum = 0;
  for (const SLGWordMatch* cell : instance.scratch.matrix.order) {
    // This is right only while the order puts all cells without a score last.
    if (cell->score <= 0) break;
    if (cell->token != token || DuplicateRuleNames(rule.element, *cell) ||
        !ScoresClose(instance, *cell)) {
      continue;
    }
    const auto listed = std::ranges::find_if(rule.context, [&](const settings::ElementNumber& row) {
      return DuplicateRuleNames(row.element, *cell);
    });
    sum += listed != rule.context.end() ? listed->value : rule.weight;
  }
  return sum;
}

// Rejects one of the two and gives the other.
SLGWordMatch& SLGPafResolvePair(const SLGInstance& instance, const settings::DuplicateRule& rule,
                                SLGWordMatch& holder, SLGWordMatch& challenger) {
  // Two cells of one token do not compete: neither is rejected.
  if (holder.token == challenger.token) return holder;
  // The lower coverage class wins, and the context decides only between equal classes. On a tie
  // the holder stays, so the cell that comes earlier in the order is kept.
  const bool challenger_wins = challenger.coverage_class != holder.coverage_class
                                   ? challenger.coverage_class < holder.coverage_class
                                   : SLGPafContextScore(instance, rule, challenger.token) >
                                         SLGPafContextScore(instance, rule, holder.token);
  (challenger_wins ? holder : challenger).rejected = true;
  return challenger_wins ? challenger : holder;
}

}  // namespace
}  // namespace matching

int SLGPafEntryWeight(SLGInstance& instance, const SLGWordMatch& cell) {
  using namespace matching;
  const std::vector<settings::ScoreWeight>& rows = instance.Settings().weighting;
  // Without weighting the plain score counts, even for a cell that always counts.
  if (rows.empty()) return cell.score;

  // A cell that always counts is lifted to the full score if it falls short of exact.
  const bool is_raised =
      cell.always_counts && cell.score < SLGLookupWeight(instance.Thresholds().exact, cell.element);
  const int score = is_raised ? kFullScore : cell.score;
  const auto row = std::ranges::find_if(
      rows, [&](const auto& listed) { return SameElement(listed.element, cell.element); });
  if (row == rows.end()) return score;

  const int own = ItemWeight(*row, ItemNumber(cell.element));
  std::string_view name = NameOfText(ScoredText(instance, cell), cell.name_number).text;
  // And "5 Avenue" is all that many write of The Avenue, but "5 Third Avenue" is another one.
  const std::string_view first = datafiles::SubItem(name, 0);
  const bool lacks_article =
      ItemNumber(cell.element) > 0 &&
      instance.options.habits->words.Has(settings::WordKind::kLeftOut, first) &&
      !kernel::HasLetter(BehindNumbers(std::string_view(instance.request.tokens[cell.token].text)
                                           .substr(0, cell.characters.first)));
  // The separator stays in front, so PresentWeight sees an empty first sub-item and skips its
  // weight. With 70,30 only 30 is present, and a full match of the type earns 100.
  if (lacks_article) name.remove_prefix(first.size());
  const int present = PresentWeight(*row, name);
  // A sub-item without a weight keeps its score, and the division below never meets 0.
  if (own == 0 || present == 0) return score;

  // Only the main sub-item is rounded, so that the shares cannot add up to more than 100.
  const int share = (score * own + (own > present / 2 ? present / 2 : 0)) / present;
  // With weights 70,30 and a score of 85 for both, the name gets (5950 + 50) / 100 = 60 and the
  // type 2550 / 100 = 25, together 85. A share once noted is not replaced by a later cell of the
  // same sub-item.
  WeightRow& noted = instance.scratch.weights[row - rows.begin()];
  if (int& item = noted.shares[ItemNumber(cell.element)]; item == 0) {
    item = share;
    noted.alias |= cell.name_number != 0;
  }
  // The noted share is not scaled by the percentage, so the element is still graded out of 100: at
  // 50 percent a share of 70 earns 35 points.
  return row->percentage * share / kFullScore;
}

void SLGPafTotalClassScores(const SLGInstance& instance, LL2Data& record, SLGMatch& match,
                            SLGElementStateTable& states) {
  using namespace matching;
  const std::vector<settings::ScoreWeight>& rows = instance.Settings().weighting;
  for (size_t i = 0; i < rows.size(); ++i) {
    const WeightRow& noted = instance.scratch.weights[i];
    const DDFElementCode& element = rows[i].element;
    const int total = std::accumulate(noted.shares.begin(), noted.shares.end(), 0);
    // Nothing was noted for this element, so its state and its map entries stay as they are.
    if (total <= 0) continue;

    if (total >= CloseThreshold(instance, element)) {
      const uint8_t grade =
          total >= ExactThreshold(instance, element) ? ElementState::kExact : ElementState::kClose;
      states.SetSummary(element, grade | (noted.alias ? ElementState::kAlias : 0));
      continue;
    }
    // With 70,30 a street of which only the type matched has a total of 30. Under a close
    // threshold of 60, say, it ends here.
    states.SetSummary(element, ElementState::kNoMatch);
    UnmapWeightedElement(element, record, match.map, states);
  }
}

void SLGPafApplyElementPairs(SLGInstance& instance) {
  using namespace matching;
  for (const settings::DuplicateRule& rule : instance.Settings().duplicateRules) {
    SLGWordMatch* holder = nullptr;
    for (SLGWordMatch* cell : instance.scratch.matrix.order) {
      // Cells below the close threshold neither hold the element nor challenge for it, and are not
      // rejected here.
      if (cell->score == 0 || !DuplicateRuleNames(rule.element, *cell) ||
          cell->score < SLGLookupWeight(instance.Thresholds().close, cell->element)) {
        continue;
      }
      // The winner of each pair meets the next cell, so one pass is enough for each rule.
      holder = holder == nullptr ? cell : &SLGPafResolvePair(instance, rule, *holder, *cell);
    }
  }
}
