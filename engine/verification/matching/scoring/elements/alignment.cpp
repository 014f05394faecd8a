#include "engine/verification/matching/scoring/elements/alignment.h"

#include <algorithm>
#include <bit>
#include <bitset>
#include <optional>
#include <tuple>

#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr size_t kMostValueUnits = 255;
constexpr int kMostPlacements = 64;  // of one unit of the value
// A unit that is further from its predecessor belongs to another part of the input.
constexpr int kMostUnitsBetween = 2;
constexpr int kWorstPenalty = 10;    // from here on gaps earn nothing
constexpr int kCutShort = 5;         // the penalty of a word that was not typed to its end
constexpr int kMostExactAtOnce = 2;  // a unit, and the hyphen in front that need not be typed

// Bits of the value that an EquivalenceRule has for an element.
struct RuleBits {
  static constexpr uint16_t kNotTyped = 1;  // the typed form does not match
  static constexpr uint16_t kNotForBarredForm = 2;
  static constexpr uint16_t kTypedSameForm = 4;
  static constexpr uint16_t kNotInData = 8;  // the data's form does not match
  static constexpr uint16_t kDataSameForm = 0x10;
  static constexpr uint16_t kExclusiveIsLenient = 1;  // in an exclusive rule: a gap, no refusal
};

// Where one unit of the value can be laid.
struct Placement {
  Span units = {}, characters = {};
  bool agrees = true;    // it stands in its word as it does in the value
  bool whole = true;     // on a unit of its own, not on a letter within a listed form
  bool is_word = false;  // by itself, though it is none in the value
  uint8_t penalty = 0;   // wherever its predecessor stands
  bool range_end = false, equivalent_form = false, loose = false, by_letters = false;
};

// A word's beginning must be a beginning in the input, and its end an end.
bool ClassesAgree(UnitClass value, UnitClass typed) {
  return value.numeric ||
         ((!value.starts_word || typed.starts_word) && (!value.ends_word || typed.ends_word));
}

// The L of "Lane" is not the letter that is missing from "Hil Lane", nor the h of "North" the one
// that is missing from "North ill".
bool BorrowsFromNeighbour(UnitClass value, UnitClass typed) {
  const bool value_is_edge = value.starts_word != value.ends_word;
  return !value.numeric && value_is_edge && typed.starts_word == value.ends_word &&
         typed.ends_word == value.starts_word;
}

constexpr int SLGIntSqrt(int number) {
  int root = 0;
  while ((root + 1) * (root + 1) <= number) ++root;
  return root;
}

// How many letters of a listed form must be found in a word for it to count as that form, misspelt.
constexpr int LettersNeeded(int letters) {
  if (letters <= 2) return letters;
  return letters <= 4 ? letters - 1 : SLGIntSqrt(4 * letters);
}

// A short word that is near to many others, as Rue is to Rear, has all its letters even so: "Ruue".
bool NeedsAllLetters(const ValueUnit& unit) { return (unit.flags & FormFlags::kByLetters) == 0; }
bool MayBeMisspelt(const ValueUnit& unit) {
  constexpr size_t kShortWord = 3;
  return unit.length > 1 && !unit.place.numeric &&
         (!NeedsAllLetters(unit) || unit.length == kShortWord);
}

class Aligner {
 public:
  Aligner(const AlignmentTask& task, std::vector<AlignmentNode>& nodes)
      : task_(task),
        table_(*task.instance.tables.equivalences),
        index_(task.token.units),
        nodes_(nodes) {
    nodes_.clear();
    std::fill_n(last_node_at_.begin(), index_.units.size(), kNoNode);
  }

  Alignment Run() {
    for (at_ = 0; at_ < task_.value.size(); ++at_) {
      placements_ = 0;
      SLGCollectWordOccurrences(task_.value[at_]);
    }
    Alignment best;
    for (const AlignmentNode& node : nodes_) {
      if (best.empty() || Replaces(node.alignment, best)) best = node.alignment;
    }
    return best;
  }

 private:
  static constexpr int32_t kNoNode = -1;

  // --- Where a unit can be laid.

  void SLGCollectWordOccurrences(const ValueUnit& unit) {
    bool was_typed = PlaceOnOccurrences(unit, unit.equivalence);
    for (Equivalence extra : unit.extras) was_typed |= PlaceOnOccurrences(unit, extra);
    if (was_typed || !MayBeMisspelt(unit)) return;
    PlaceByLetters(unit);
    PlaceOnSingular(unit);
  }

  bool PlaceOnOccurrences(const ValueUnit& unit, Equivalence equivalence) {
    const std::span<const Occurrence> occurrences = index_.Of(equivalence);
    for (const Occurrence& occurrence : occurrences) {
      if (occurrence.unit < task_.window.first || occurrence.unit >= task_.window.end) continue;
      SLGEquivMatchWord(unit, occurrence);
    }
    return !occurrences.empty();
  }

  void SLGEquivMatchWord(const ValueUnit& unit, const Occurrence& typed) {
    if (BorrowsFromNeighbour(unit.place, typed.place)) return;
    const bool is_house = SameElement(task_.entry.element, kHouseNumber);
    if (is_house ? !typed.may_be_house : typed.within_range) return;
    const bool follows_initial = unit.place.alone && FollowsInitial(typed);
    if (unit.place.alone && !follows_initial && !SingleLetterFits(typed.place)) return;

    Placement placement = {
        .units = {typed.unit, typed.unit},
        .characters = typed.characters,
        .agrees = follows_initial || ClassesAgree(unit.place, typed.place),
        .whole = typed.part == 0,
        .is_word = typed.place.starts_word && typed.place.ends_word && !unit.place.starts_word &&
                   !unit.place.numeric,
        .range_end = typed.range_end,
        .equivalent_form = unit.second != typed.second,
        .loose = (unit.flags & FormFlags::kLoose) != 0 && unit.spelling != typed.spelling};
    // A misspelt direction takes all letters of its word.
    uint8_t& last = placement.units.last;
    while (index_.units[last].characters.last < typed.characters.last &&
           last + 1 < task_.window.end)
      ++last;
    if ((unit.rule != 0 || typed.rule != 0) && !RulesAllow(unit, typed, placement)) return;
    if (task_.pass == kPlainPass || PassAllows(unit, typed, placement)) Place(placement);
  }

  // People write the two initials of H.C. Andersen as one word, "HC".
  bool FollowsInitial(const Occurrence& typed) const {
    if (at_ == 0 || typed.unit == 0) return false;
    const ValueUnit& initial = task_.value[at_ - 1];
    const InputUnit& before = index_.units[typed.unit - 1];
    return initial.place.alone && before.equivalence == initial.equivalence &&
           before.place.starts_word && typed.place.ends_word && !before.place.ends_word;
  }

  bool SingleLetterFits(UnitClass typed) const {
    const uint16_t strict = task_.entry.traits->strict_singles;
    if ((strict & DDFVelmoraSettings::kSingleInsideWord) != 0) return !typed.starts_word;
    const bool is_strict_name =
        task_.entry.element.object == datafiles::kName &&
        (task_.instance.options.NamesTolerance & NameOptions::kInitials) == 0;
    if (is_strict_name || (strict & DDFVelmoraSettings::kSingleAsWholeWord) != 0) {
      return typed.starts_word && typed.ends_word;
    }
    return typed.starts_word;
  }

  // What a rule of that kind says about the element; nothing when the rule is of the other kind.
  std::optional<uint16_t> SLGEquivRuleValue(uint16_t number, bool exclusive) const {
    if (number == 0) return std::nullopt;
    const settings::EquivalenceRule& rule = task_.instance.Settings().equivalenceRules[number - 1];
    if ((rule.kind == settings::EquivalenceRule::kExclusive) != exclusive) return std::nullopt;
    const DDFElementCode& element = task_.entry.element;
    return rule.Value(element.object, element.level, element.tag);
  }

  bool RulesAllow(const ValueUnit& unit, const Occurrence& typed, Placement& placement) const {
    const uint16_t of_typed = SLGEquivRuleValue(typed.rule, false).value_or(0);
    const uint16_t of_data = SLGEquivRuleValue(unit.rule, false).value_or(0);
    if ((of_typed & RuleBits::kNotTyped) != 0 || (of_data & RuleBits::kNotInData) != 0)
      return false;
    if ((of_typed & RuleBits::kNotForBarredForm) != 0 && unit.second != kNoEquivalence &&
        (of_data & RuleBits::kNotTyped) != 0) {
      return false;
    }
    if (!placement.equivalent_form) return true;

    if ((of_typed & RuleBits::kTypedSameForm) != 0 || (of_data & RuleBits::kDataSameForm) != 0) {
      return false;
    }
    const std::optional<uint16_t> exclusive = SLGEquivRuleValue(typed.rule, true);
    if (!exclusive) return true;
    placement.penalty = 1;
    return (*exclusive & RuleBits::kExclusiveIsLenient) != 0;
  }

  // The tolerant passes insist that words begin where the input's do.
  bool PassAllows(const ValueUnit& unit, const Occurrence& typed, Placement& placement) const {
    if (unit.place.starts_word && !typed.place.starts_word) return false;
    if (task_.pass == kInputAbbreviationPass) return !unit.place.ends_word || typed.place.ends_word;
    if (task_.pass == kDataAbbreviationPass) {
      placement.loose = false;
      if (unit.place.alone) TakeWholeWord(placement);
    }
    return true;
  }

  // The J of "J Smith" in the data stands for all of a typed "John".
  void TakeWholeWord(Placement& placement) const {
    uint8_t& last = placement.units.last;
    while (!index_.units[last].place.ends_word && last + 1 < task_.window.end) ++last;
    placement.characters.last = index_.units[last].characters.last;
    placement.agrees = placement.whole = true;
  }

  // A listed form that was not typed may have been misspelt: five letters of STREET are found in
  // "Stret", where four are needed. A word that is itself a listed form is no misspelling.
  void PlaceByLetters(const ValueUnit& unit) {
    const std::string_view form = task_.text.substr(unit.offset, unit.length);
    const auto letters = static_cast<int>(std::ranges::count_if(
        form, [&](char c) { return table_.OfCharacter(c) != kNoEquivalence; }));
    const int needed = NeedsAllLetters(unit) ? letters : LettersNeeded(letters);
    const size_t may_miss = letters - needed;

    // The "levaard" of "Boulevaard" would do too, and would leave the rest of the word over.
    std::bitset<kLongestTokenText + 1> taken;
    for (size_t start = 0; start <= may_miss; ++start) {
      for (const Occurrence& first : index_.Of(table_.OfCharacter(form[start]))) {
        if (first.part != 0 || first.unit < task_.window.first || first.unit >= task_.window.end ||
            taken[first.unit]) {
          continue;
        }
        // Where the form's own first letter is missing, the second e of "Molleej" begins its Vej.
        const size_t next = first.unit + size_t{1};
        if (start > 0 && next < task_.window.end && !index_.units[first.unit].place.ends_word &&
            index_.units[next].equivalence == index_.units[first.unit].equivalence) {
          continue;
        }
        Placement placement = {.units = {first.unit, first.unit}, .by_letters = true};
        const int found = 1 + FollowLetters(form.substr(start + 1), placement);
        if (found < needed && !IsCutShort(unit, first, placement, start)) continue;
        if (found < needed) placement.penalty = kCutShort;
        TakeWrongLastLetter(placement, found < letters);
        for (size_t own = first.unit; own <= placement.units.last; ++own) taken[own] = true;

        const InputUnit& last = index_.units[placement.units.last];
        placement.characters = {first.characters.first, last.characters.last};
        UnitClass typed = first.place;
        typed.ends_word = last.place.ends_word;
        placement.agrees = ClassesAgree(unit.place, typed);
        if (NeedsAllLetters(unit) && !(typed.starts_word && typed.ends_word)) continue;
        if (found < letters) placement.penalty = std::max<uint8_t>(placement.penalty, 1);
        Place(placement);
      }
    }
  }

  // The Cour of "Cour la Reine" is a listed form of its own, and yet it may be Cours with a letter
  // missing.
  void PlaceOnSingular(const ValueUnit& unit) {
    constexpr size_t kShortest = 4;
    const std::string_view form = task_.text.substr(unit.offset, unit.length);
    for (size_t at = task_.window.first; at < task_.window.end; ++at) {
      const InputUnit& typed = index_.units[at];
      const size_t length = typed.characters.Length();
      if (length < kShortest || length + 1 != form.size() || typed.place.numeric) continue;
      const std::string_view text = task_.token.text;
      if (!kernel::EqualFold(text.substr(typed.characters.first, length), form.substr(0, length)))
        continue;
      const auto place = static_cast<uint8_t>(at);
      Place({.units = {place, place},
             .characters = typed.characters,
             .agrees = ClassesAgree(unit.place, typed.place),
             .penalty = 1,
             .by_letters = true});
    }
  }

  // The g of "Norreg" begins the Gade that ends Norregade.
  bool IsCutShort(const ValueUnit& unit, const Occurrence& first, const Placement& placement,
                  size_t start) const {
    return start == 0 && placement.penalty == 0 && !NeedsAllLetters(unit) &&
           !unit.place.starts_word && unit.place.ends_word && !first.place.starts_word &&
           index_.units[placement.units.last].place.ends_word;
  }

  // Neither the second e of "Avenuee" nor the last r of "Routr" stands between the form and the
  // next word.
  void TakeWrongLastLetter(Placement& placement, bool may_be_another) const {
    const uint8_t last = placement.units.last;
    if (index_.units[last].place.ends_word || last + 1 >= task_.window.end) return;
    const InputUnit& next = index_.units[last + 1];
    const bool is_doubled = next.equivalence == index_.units[last].equivalence;
    if (!next.place.ends_word || !(is_doubled || may_be_another)) return;
    ++placement.units.last;
    ++placement.penalty;
  }

  // Extends the placement within its typed word by each of the letters that comes next or next but
  // one, and counts them.
  int FollowLetters(std::string_view letters, Placement& placement) const {
    int found = 0;
    bool may_change_word = false;
    for (char letter : letters) {
      const Equivalence wanted = table_.OfCharacter(letter);
      if (wanted == kNoEquivalence) {
        may_change_word = true;
        continue;
      }
      const int last = placement.units.last;
      for (int next = last + 1; next <= last + 2 && next < task_.window.end; ++next) {
        if (index_.units[next - 1].place.ends_word && !may_change_word) break;
        if (index_.units[next].equivalence != wanted) continue;
        placement.penalty += static_cast<uint8_t>(next - last - 1);
        placement.units.last = static_cast<uint8_t>(next);
        may_change_word = false;
        ++found;
        break;
      }
    }
    return found;
  }

  // --- The best alignment that ends with a placement.

  void Place(const Placement& placement) {
    if (++placements_ > kMostPlacements) return;
    Alignment best;
    if (!task_.whole_token || placement.units.first == 0) best = Begin(placement);

    const int nearest = placement.units.first;
    const int furthest = std::max(0, nearest - 1 - kMostUnitsBetween - SkipCharsBefore(nearest));
    for (int unit = nearest; unit >= furthest; --unit) {
      for (int32_t node = last_node_at_[unit]; node != kNoNode; node = nodes_[node].next) {
        const Alignment& before = nodes_[node].alignment;
        const bool may_be_best = before.exact + kMostExactAtOnce >= best.exact;
        if (!may_be_best || !MayFollow(before, placement)) continue;
        const Alignment longer = Extend(before, placement);
        if (best.empty() || Rank(longer) > Rank(best)) best = longer;
      }
    }
    if (best.empty()) return;
    int32_t& last_node = last_node_at_[placement.units.last];
    nodes_.push_back({best, last_node});
    last_node = static_cast<int32_t>(nodes_.size() - 1);
  }

  int SkipCharsBefore(int unit) const {
    return unit > 0 && table_.IsSkipped(index_.units[unit - 1].equivalence) ? 1 : 0;
  }

  // "Park Street" holds all of Parkstreet. But the d that ends Howard is not that of "Howadr Road",
  // nor the n of Main the one of "Mani St N".
  bool IsTakenFromNextWord(const Alignment& before, const Placement& placement) const {
    return (!placement.whole || placement.is_word) &&
           before.input_span.last != placement.units.first &&
           index_.Between(before.characters.last, placement.characters.first) > 0;
  }

  bool MayFollow(const Alignment& before, const Placement& placement) const {
    if (before.data_span.last >= at_ || IsTakenFromNextWord(before, placement)) return false;
    if (before.characters.last < placement.characters.first) return true;
    // The ends of a typed range and the separator between them share one unit.
    return index_.units[placement.units.first].is_range &&
           (task_.value[at_].equivalence == kBaseCharacter ||
            task_.value[before.data_span.last].equivalence == kBaseCharacter);
  }

  Alignment Begin(const Placement& placement) const {
    Alignment alignment;
    alignment.data_span.first = static_cast<uint8_t>(at_);
    alignment.input_span.first = placement.units.first;
    alignment.characters.first = placement.characters.first;
    SLGAlignAddWord(alignment, placement, 0, false);
    return alignment;
  }

  Alignment Extend(Alignment alignment, const Placement& placement) const {
    size_t skipped = at_ - alignment.data_span.last - 1;
    // The hyphens of "Stoke-on-Sample" need not be typed when they are among ScoreSkipChars.
    if (skipped > 0 && table_.IsSkipped(task_.value[at_ - 1].equivalence)) {
      ++alignment.exact;
      --skipped;
    }
    const int between = index_.Between(alignment.characters.last, placement.characters.first);
    SLGAlignAddWord(alignment, placement, between, skipped > 0);
    return alignment;
  }

  void SLGAlignAddWord(Alignment& alignment, const Placement& placement, int between,
                       bool after_skipped) const {
    if (between == 0 && placement.agrees && placement.whole && placement.penalty == 0) {
      ++alignment.exact;
    } else {
      const int penalty = between + placement.penalty + (after_skipped && !placement.agrees);
      ++alignment.gaps;
      alignment.penalty =
          static_cast<uint8_t>(std::min(alignment.penalty + penalty, kWorstPenalty));
    }
    alignment.data_span.last = static_cast<uint8_t>(at_);
    alignment.input_span.last = placement.units.last;
    alignment.characters.last = placement.characters.last;
    alignment.end_points += placement.range_end;
    alignment.range_form |= task_.value[at_].place.numeric;
    alignment.equivalent_form |= placement.equivalent_form;
    alignment.loose |= placement.loose;
    alignment.by_letters |= placement.by_letters;
  }

  // Higher is better.
  static std::tuple<int, int, bool, bool, bool, int> Rank(const Alignment& alignment) {
    return {alignment.exact,
            GapPoints(alignment),
            alignment.range_form,
            !alignment.equivalent_form,
            alignment.by_letters,  // the "geade" of "Norrgeade" rather than its first e alone
            -alignment.characters.Length()};
  }

  bool Replaces(const Alignment& later, const Alignment& best) const {
    const Options& options = task_.instance.options;
    if (options.Country().last_match_wins && later.exact == best.exact &&
        GapPoints(later) == GapPoints(best)) {
      if (TakesLastMatch(task_.entry)) return true;
      if (task_.entry.element.object == datafiles::kPlace) {
        return later.characters.Length() > best.characters.Length();
      }
    }
    return Rank(later) > Rank(best);
  }

  const AlignmentTask& task_;
  const EquivalenceTable& table_;
  const UnitIndex& index_;
  std::vector<AlignmentNode>& nodes_;
  std::array<int32_t, kLongestTokenText> last_node_at_;  // by unit of the token
  size_t at_ = 0;                                        // the unit of the value that is being laid
  int placements_ = 0;                                   // of that unit
};

// The word of the value that begins at a unit: as far as its characters follow each other.
std::span<const ValueUnit> ValueWordAt(std::span<const ValueUnit> value, size_t first) {
  size_t end = first + 1;
  while (end < value.size() && value[end].offset == value[end - 1].offset + value[end - 1].length) {
    ++end;
  }
  return value.subspan(first, end - first);
}

}  // namespace

bool TakesLastMatch(const SLGScoreEntry& entry) {
  constexpr uint16_t kFirstItemBehindName = 3;
  const DDFElementCode& element = entry.element;
  return (SameElement(element, {datafiles::kPostcode, 0, 0}) && entry.item == 1) ||
         (SameElement(element, {datafiles::kStreet, 0, 0}) && entry.item >= kFirstItemBehindName) ||
         (element.object == datafiles::kPremise && element.level == 0);
}

int GapPoints(const Alignment& alignment) {
  return alignment.gaps * (kWorstPenalty - alignment.penalty) * (kFullScore / kWorstPenalty);
}

int PlaceableUnits(const EquivalenceTable& table, std::span<const ValueUnit> value,
                   const UnitIndex& token) {
  // The longest common subsequence of the value and the token's characters, a bit for each of
  // these: a bit that is clear in `rows` stands for one more unit placed up to that character.
  constexpr size_t kCharacters = 64;
  uint64_t rows = ~uint64_t{0};
  int anywhere = 0, free = 0;
  for (const ValueUnit& unit : value) {
    // These may be placed though they were not typed as they stand.
    if (!unit.extras.empty() || MayBeMisspelt(unit) || table.IsSkipped(unit.equivalence)) {
      ++free;
      continue;
    }
    uint64_t typed = 0;
    for (const Occurrence& occurrence : token.Of(unit.equivalence)) {
      typed |= uint64_t{1} << (occurrence.characters.first % kCharacters);
    }
    anywhere += typed != 0;
    const uint64_t met = rows & typed;
    rows = (rows + met) | (rows - met);
  }

  // The units of a range share their characters.
  const bool has_order =
      !token.units.empty() && token.units.back().characters.last < kCharacters &&
      std::ranges::none_of(token.units, [](const InputUnit& unit) { return unit.is_range; });
  return free + (has_order ? std::popcount(~rows) : anywhere);
}

Alignment SLGAlignFrom(const AlignmentTask& task, std::vector<AlignmentNode>& nodes) {
  return Aligner(task, nodes).Run();
}

void SLGSplitValueWords(const EquivalenceTable& table, std::string_view text,
                        std::vector<ValueUnit>& units) {
  units.clear();
  for (size_t offset = 0; offset < text.size() && units.size() < kMostValueUnits;) {
    // The unit is read where it is to stay: copying it would take as long as reading it.
    ValueUnit& unit = units.emplace_back();
    table.ReadAt(text, offset, unit);
    unit.offset = static_cast<uint16_t>(offset);
    unit.number = static_cast<uint8_t>(units.size() - 1);
    offset += unit.length;
    if (unit.equivalence == kNoEquivalence) units.pop_back();
  }
}

bool SLGScoreWordSet(const AlignmentTask& task) {
  const UnitIndex& index = task.token.units;
  size_t value_words = 0, shared = 0;
  for (size_t first = 0; first < task.value.size(); ++value_words) {
    const std::span<const ValueUnit> word = ValueWordAt(task.value, first);
    first += word.size();
    shared += std::ranges::any_of(index.words, [&](Span typed) {
      return typed.first >= task.window.first && typed.last < task.window.end &&
             std::ranges::equal(word, std::span(index.units).subspan(typed.first, typed.Length()),
                                {}, &ValueUnit::equivalence, &InputUnit::equivalence);
    });
  }
  return shared > 0 && 2 * shared >= std::min(value_words, index.words.size());
}

}  // namespace matching
