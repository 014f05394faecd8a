/*
 * Turns the ordered cells of the match matrix into a match, greedily and one cell at a time.
 * SLGScoreAssignWordMatches empties the tables of taken characters and weights, then a
 * CellAssigner walks the order. Assign asks whether the cell's element is still open and its
 * characters are free, holds the cell against the entries already in the map, and writes what
 * passes to the record, the figures, the states, the character table and the map. What an earlier
 * cell has left there decides what a later one may still get, so the order of the cells is part of
 * the result.
 */
#include "engine/verification/matching/scoring/position/assignment.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "engine/verification/matching/scoring/position/weights.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Compares where the entry ends with where the cell begins, and tokens come before characters. In
// one token, an entry on characters 0 to 3 stands before a cell on 5 to 8, as 3 < 5. Two that
// overlap stand neither before nor behind each other, so the order checks let them pass.
bool StandsBeforeCell(const SLGMapEntry& entry, const SLGWordMatch& cell) {
  return std::pair(entry.token, entry.characters.last) <
         std::pair(cell.token, cell.characters.first);
}
bool StandsBehindCell(const SLGMapEntry& entry, const SLGWordMatch& cell) {
  return std::pair(entry.token, entry.characters.first) >
         std::pair(cell.token, cell.characters.last);
}

constexpr uint16_t kStreetNameItem = 1;  // in Canada, where a type may stand in front

// Lives for one record and one call of AssignAll: general_ is not set back, so a second call would
// add to the points of the first.
class CellAssigner {
 public:
  CellAssigner(SLGInstance& instance, LL2Data& record, SLGMatch& match,
               SLGElementStateTable& states, PositionScoring& scoring)
      : instance_(instance),
        settings_(instance.Settings()),
        trace_(instance.trace),
        tokens_(instance.request.tokens),
        record_(record),
        map_(match.map),
        figures_(match.figures),
        states_(states),
        scoring_(scoring) {}

  // Stops at the first cell without a score, so no cell that could be used may come behind one
  // that scores below 1. The order stays as it is even when ItemsAreInOrder lowers a score on the
  // way.
  int AssignAll() {
    for (SLGWordMatch* cell : instance_.scratch.matrix.order) {
      if (cell->score < 1) break;
      if (!cell->rejected) Assign(*cell);
    }
    if (instance_.tables.shared->numberAssociation ==
        DDFVelmoraSharedSettings::kNumberBehindStreet) {
      // Has to wait for the whole map: it needs the entry of the premise, and the checks in Assign
      // go by the tokens that it changes.
      MoveStreetToNumber();
    }
    return general_;
  }

 private:
  // A cell that is used without points still takes its characters, sets its state and enters the
  // map; only its weight is 0.
  enum class Verdict { kUsed, kUsedWithoutPoints, kRejected };

  void Assign(SLGWordMatch& cell) {
    if (trace_.Detail()) {
      // Without tokenLeft the trace counts tokens from the right: of three tokens, token 0 is
      // shown in column 2.
      const size_t column = settings_.tokenLeft ? cell.token : tokens_.size() - 1 - cell.token;
      trace_.Print("%3d%%        %1d      (%-2zu,%2d)    ", cell.score,
                   static_cast<int>(cell.grade), column, cell.entry);
    }
    if (!IsWanted(cell) || !AreCharactersFree(cell)) return Note("0        No         No     No\n");

    // The checks may change the cell: NamesAgree its name number, ItemsAreInOrder its score. So
    // they come before the steps that store or weigh either of them.
    const Verdict verdict = NamesAgree(cell) && ItemsAreInOrder(cell) && !IsNamesakeOfCity(cell) &&
                                    !IsPlaceTypedAgain(cell)
                                ? ByRestrictions(cell)
                                : Verdict::kRejected;
    if (verdict == Verdict::kRejected) return Note("0        No         No     Yes\n");

    NoteInRecord(cell);
    AddPoints(cell, verdict == Verdict::kUsed ? SLGPafEntryWeight(instance_, cell) : 0);
    SetState(cell);
    AddToMap(cell);
    // Needs the entry that AddToMap has just put at the end of the map.
    Count(cell, map_.back());
  }

  void Note(std::string_view text) const {
    if (trace_.Detail()) trace_.Write(text);
  }

  // --- Whether a cell is used.

  bool IsWanted(const SLGWordMatch& cell) const {
    // An element that already has a match is closed to further cells. One that the record lacks is
    // open too, except where villages are addresses.
    const uint8_t state = states_.Item(cell.element);
    const bool is_open =
        state == ElementState::kNoMatch || (state == ElementState::kNotInRecord &&
                                            !instance_.options.Country().villages_are_addresses);
    return is_open && (cell.always_counts || ScoresClose(instance_, cell));
  }

  // The cell's part of the table of owners, in which 0 is a free character. AreCharactersFree
  // reads it and AddToMap writes it.
  std::span<uint16_t> CharactersOf(const SLGWordMatch& cell) const {
    return std::span(instance_.scratch.taken[cell.token])
        .subspan(cell.characters.first, cell.characters.Length());
  }
  // One more than the element's number, as element 0 would otherwise look like a free character.
  static uint16_t Owner(const SLGWordMatch& cell) { return ElementNumber(cell.element) + 1; }

  // The sub-items of one element may share a typed range.
  bool AreCharactersFree(const SLGWordMatch& cell) const {
    // Sharing needs a cell in range form whose typed span is a single unit, and the characters
    // must then be free or belong to the same element.
    const bool may_share = cell.range_form && cell.input_span.Length() == 1;
    return std::ranges::all_of(CharactersOf(cell), [&](uint16_t owner) {
      return owner == 0 || (may_share && owner == Owner(cell));
    });
  }

  // ScoreStrictSubitemAlias: of "High^Street\Mill^Road" nobody may take the High and the Road. Two
  // sub-items settle on one name when either of them reads the same in the other's.
  bool NamesAgree(SLGWordMatch& cell) {
    // Looks at each entry of the element that has another name number, and asks both ways round
    // whether one could go by the other's number. Moving the entries is preferred, and must be
    // possible for all of them; otherwise the cell moves. The cell is refused when neither can. As
    // earlier cells were settled in the same way, the entries of a listed element share one
    // number, so a single other_name is enough.
    if (!DDFElementInList(settings_.ScoreStrictSubitemAlias, cell.element)) return true;
    bool entries_can_move = true, cell_can_move = true;
    uint16_t other_name = cell.name_number;
    for (const SLGMapEntry& entry : map_) {
      if (!SameElement(entry.element, cell.element) || entry.name_number == cell.name_number)
        continue;
      other_name = entry.name_number;
      entries_can_move &=
          SLGElementPartsInOrder(record_, entry.element, entry.name_number, cell.name_number);
      cell_can_move &=
          SLGElementPartsInOrder(record_, cell.element, cell.name_number, entry.name_number);
    }

    // Also true when no entry had another number; the loop then writes the number that is already
    // there.
    if (entries_can_move) {
      for (SLGMapEntry& entry : map_) {
        if (SameElement(entry.element, cell.element)) entry.name_number = cell.name_number;
      }
    } else if (cell_can_move) {
      cell.name_number = other_name;
    }
    return entries_can_move || cell_can_move;
  }

  // CheckSubItemOrder: "Street High" is not High Street. Where a direction may stand on either side
  // of the name, it only costs a fifth.
  bool ItemsAreInOrder(SLGWordMatch& cell) const {
    // Goes back from the latest entry and looks for one on the wrong side: a higher item that ends
    // before the cell, or a lower one that begins behind it. Where short words are not codes, that
    // refuses the cell. Elsewhere a score of 90 becomes 90 * 80 / 100 = 72, and the loop ends
    // there so that several misplaced entries cost no more than one.
    constexpr int kOutOfOrderShare = 80;
    if (!DDFElementInList(settings_.CheckSubItemOrder, cell.element)) return true;
    for (size_t i = map_.size(); i-- > 0;) {
      const SLGMapEntry& entry = map_[i];
      if (!SameElement(entry.element, cell.element)) continue;
      const bool is_higher = entry.element.item > cell.element.item;
      if (is_higher ? !StandsBeforeCell(entry, cell) : !StandsBehindCell(entry, cell)) continue;

      if (!instance_.options.Country().short_words_are_codes) return false;
      if (!is_higher && IsNumberTypedAgain(cell)) continue;
      cell.score = static_cast<int16_t>(cell.score * kOutOfOrderShare / kFullScore);
      break;
    }
    return true;
  }

  // The street's 5 in "5 W 5 St" was found in the house number, but stands behind the W as well.
  bool IsNumberTypedAgain(const SLGWordMatch& cell) const {
    const std::string_view text = tokens_[cell.token].text;
    const std::string_view typed = text.substr(cell.characters.first, cell.characters.Length());
    // The search begins behind the cell's own characters, which would otherwise be found again.
    // Text without a digit does not count.
    return kernel::HasDigit(typed) &&
           text.find(typed, cell.characters.last + 1) != std::string_view::npos;
  }

  // The Ottawa of "Ottawa Street" and "Rue Ottawa" is not the city. That stands behind the street,
  // of which more than the type must have matched.
  bool IsNamesakeOfCity(const SLGWordMatch& cell) const {
    // Knows only the streets and organisations that are in the map by now; one that comes later in
    // the order cannot refuse the place.
    if (!instance_.options.Country().last_match_wins || cell.element.object != datafiles::kPlace)
      return false;
    bool has_street = false, has_name = false;
    for (const SLGMapEntry& entry : map_) {
      if (entry.token != cell.token) continue;
      const bool is_street = SameElement(entry.element, {datafiles::kStreet, 0, 0});
      if (entry.element.object == datafiles::kOrganisation ||
          (is_street && StandsBehindCell(entry, cell))) {
        return true;
      }
      has_street |= is_street;
      has_name |= is_street && entry.element.item == kStreetNameItem;
    }
    // For "Rue Ottawa" with only the Rue in the map, has_street is set and has_name is not, so the
    // place is refused. Once a street name, item 1, has matched before it in the token, the place
    // may stay.
    return has_street && !has_name;
  }

  // "Samplebury, Samplebury" names its town twice, and not its village Sample Green.
  bool IsPlaceTypedAgain(const SLGWordMatch& cell) const {
    // Exact cells are let through. For the others whole tokens are compared, so "Samplebury" and
    // "Samplebury North" are not the same place typed twice.
    if (cell.element.object != datafiles::kPlace || ScoresExact(instance_, cell)) return false;
    return std::ranges::any_of(map_, [&](const SLGMapEntry& entry) {
      return entry.element.object == datafiles::kPlace && entry.token != cell.token &&
             kernel::EqualNoCase(tokens_[entry.token].text, tokens_[cell.token].text);
    });
  }

  // ScoreRestrictPos: an element must stand on one side of another that has been used.
  Verdict ByRestrictions(const SLGWordMatch& cell) const {
    // The first broken rule decides. If it has zeroWeight the cell is used without points, even if
    // a later rule would have rejected it.
    for (const settings::PositionRestriction& rule : settings_.restrictPos) {
      if (!kernel::ElementsAgree(rule.a, cell.element)) continue;
      for (const SLGMapEntry& entry : map_) {
        if (kernel::ElementsAgree(rule.b, entry.element) && IsOnWrongSide(rule, cell, entry)) {
          return rule.zeroWeight ? Verdict::kUsedWithoutPoints : Verdict::kRejected;
        }
      }
    }
    return Verdict::kUsed;
  }

  // With rule.left the cell belongs to the left of the other element, without it to the right. In
  // one token, overlapping characters break no rule.
  bool IsOnWrongSide(const settings::PositionRestriction& rule, const SLGWordMatch& cell,
                     const SLGMapEntry& other) const {
    if (other.token == cell.token) {
      return !rule.sameTokenExempt &&
             (rule.left ? StandsBeforeCell(other, cell) : StandsBehindCell(other, cell));
    }
    // Counts how many tokens the cell lies beyond the other on the wrong side. With rule.left, a
    // cell in token 3 and the other in token 1 give 2, which breaks a distance of 1 but not of 2.
    // Tokens with the same letters are exempt.
    const int tokens_beyond = rule.left ? cell.token - other.token : other.token - cell.token;
    return tokens_beyond > rule.distance &&
           !HaveSameLetters(tokens_[cell.token].text, tokens_[other.token].text);
  }

  // --- Using a cell.

  LL2RangeItem* RunOf(const DDFElementCode& element) const {
    // Gives the first run of that element in any level of the record's ranges, or null if there is
    // none.
    LL2Object* ranges = record_.FindObject(datafiles::kRange);
    if (ranges == nullptr) return nullptr;
    for (LL2Level& level : ranges->levels) {
      for (LL2RangeItem& run : level.range.items) {
        if (SameElement(datafiles::ElementOf(run), element)) return &run;
      }
    }
    return nullptr;
  }

  void NoteInRecord(const SLGWordMatch& cell) {
    if (cell.member_text.length != 0) {
      RunOf(cell.element)->psMatch = instance_.scratch.Text(cell.member_text);
    }
    // The other sub-items of a name may read the same in the first one, whose number is 0.
    LL2Tag* tag = LL2FindTag(record_, cell.element);
    // A 0 is written only over kUnmatched. If one sub-item has matched name 2 and the next reads
    // the same in name 0, the tag keeps its 2.
    if (tag != nullptr && (cell.name_number != 0 || tag->wMatchNum == datafiles::kUnmatched)) {
      tag->wMatchNum = cell.name_number;
    }

    constexpr DDFElementCode kCommune = {datafiles::kPlace, 1, 0};
    if (instance_.options.Country().places_decide && SameElement(cell.element, kCommune)) {
      figures_.commune_alias |= cell.name_number != 0;
      figures_.bourg |= tokens_[cell.token].bourg;
    }
  }

  void AddPoints(const SLGWordMatch& cell, int weight) {
    const DDFElementCode& element = cell.element;
    trace_.Tell("%-3d      ", weight);
    // When the lead object is a postcode too, a postcode earns nothing here unless
    // TypedownScoreGeneric is set. The cell is used all the same.
    const bool led_here = element.object == datafiles::kPostcode &&
                          scoring_.lead_object == datafiles::kPostcode &&
                          !settings_.TypedownScoreGeneric;
    if (led_here) return Note("Yes        No     No\n");

    Note("No         Yes    No\n");
    // An object without a class has no points of its own, so its weight goes to the sum that
    // AssignAll returns.
    if (ClassScore* points = figures_.ClassOf(element.object)) {
      points->total += static_cast<uint16_t>(weight);
      points->Cell(element.level, element.tag) += static_cast<uint16_t>(weight);
    } else {
      general_ += weight;
    }
  }

  void SetState(const SLGWordMatch& cell) {
    // A cell can get here after ItemsAreInOrder has cut its score. Its element is then left at
    // kNoMatch, so a later cell may still match it, although this one keeps its characters and its
    // place in the map. A cell that always counts closes its element as exact instead.
    if (cell.score < SLGLookupWeight(instance_.Thresholds().close, cell.element)) {
      states_.SetItem(cell.element,
                      cell.always_counts ? ElementState::kExact : ElementState::kNoMatch);
      return;
    }
    uint8_t state = ScoresExact(instance_, cell) ? ElementState::kExact : ElementState::kClose;
    if (cell.name_number != 0) {
      state |= ElementState::kAlias | (cell.private_alias ? ElementState::kPrivateAlias : 0);
      ++figures_.aliases;
    }
    states_.SetItem(cell.element, state);
  }

  void AddToMap(const SLGWordMatch& cell) {
    std::ranges::fill(CharactersOf(cell), Owner(cell));
    map_.push_back(cell);
    scoring_.unmatched_number |= cell.unmatched_number;
  }

  void Count(const SLGWordMatch& cell, const SLGMapEntry& entry) {
    const Options& options = instance_.options;
    // Added before the test below, so that premises which do not count towards coverage still
    // bring their end points.
    figures_.end_points += cell.end_points;
    if (!CountsTowardsCoverage(options, cell.element.object)) return;

    const auto typed_units = static_cast<uint16_t>(cell.input_span.Length());
    figures_.data_coverage += static_cast<uint16_t>(cell.data_span.Length());
    figures_.input_coverage += typed_units;
    if (cell.element.object == datafiles::kStreet) figures_.street_coverage += typed_units;

    if (!IsExactMapping(instance_, entry)) return;
    if (!cell.equivalent_form) {
      ++figures_.exact_mappings;
    } else if (options.Country().first_flat_level != 0) {
      NotePremiseText(cell);
    }
  }

  // "Apt 2" has matched "Flat 2". Whether it was all of its token decides between close addresses.
  void NotePremiseText(const SLGWordMatch& cell) {
    // The member that was matched goes before the record's own text. With several such cells the
    // element is that of the last one, while premise_text_equal stays set once any of them was
    // equal.
    std::string_view known = instance_.scratch.Text(cell.member_text);
    if (known.empty()) known = SLGFindElement(record_, cell.element).value_or("");
    figures_.premise_text_element = cell.element;
    figures_.premise_text_equal |= kernel::EqualNoCase(
        SLGScoreFromFirstDigit(tokens_[cell.token].text, ""), SLGScoreFromFirstDigit(known, ""));
  }

  bool CoversToken(const SLGMapEntry& entry) const {
    return entry.characters.Length() == static_cast<int>(tokens_[entry.token].text.size());
  }

  // In "Dijkweg 5, Dijkweg" the second one has matched, as it is all of its token, but the first
  // has the number.
  void MoveStreetToNumber() {
    const SLGMapEntry* house = FindEntryOfObject(map_, datafiles::kPremise);
    if (house == nullptr) return;
    const std::string_view text = tokens_[house->token].text;
    for (SLGMapEntry& entry : map_) {
      const std::string_view street = tokens_[entry.token].text;
      // In "Dijkweg 5, Dijkweg" the street has 7 characters and the house number begins at 8, so
      // text[7] exists; it is a space, which shows that the name ends there and is not the start
      // of a longer word.
      const bool is_typed_again =
          entry.element.object == datafiles::kStreet && entry.token != house->token &&
          CoversToken(entry) && street.size() < house->characters.first &&
          kernel::StartsWithNoCase(text, street) && !kernel::IsAlnum(text[street.size()]);
      // The characters can stay as they are: the entry covers its whole token, and the house's
      // token begins with the same text.
      if (is_typed_again) entry.token = house->token;
    }
  }

  SLGInstance& instance_;
  const DDFVelmoraSettings& settings_;
  const Trace& trace_;
  const Tokens& tokens_;
  LL2Data& record_;
  Map& map_;
  Figures& figures_;
  SLGElementStateTable& states_;
  PositionScoring& scoring_;
  int general_ = 0;
};

}  // namespace

// Goes by the score in the entry, which was copied after any cut for items out of order.
bool IsExactMapping(const SLGInstance& instance, const SLGMapEntry& entry) {
  return entry.coverage_class == kCoverageClean &&
         entry.score >= SLGLookupWeight(instance.Thresholds().exact, entry.element);
}

}  // namespace matching

int SLGScoreAssignWordMatches(SLGInstance& instance, LL2Data& record, SLGMatch& match,
                              SLGElementStateTable& states, matching::PositionScoring& scoring) {
  // Owners left from another record would make free characters look taken, so this must come
  // before AssignAll. The cells in scratch.matrix.order must be ready by then.
  instance.scratch.taken.assign(instance.request.tokens.size(), {});
  instance.scratch.weights.assign(instance.Settings().weighting.size(), {});
  return matching::CellAssigner(instance, record, match, states, scoring).AssignAll();
}
