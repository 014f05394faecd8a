#include "engine/verification/matching/rules/leftovers/retention_rules.h"

#include <algorithm>
#include <tuple>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/leftovers/retained_tags.h"
#include "engine/verification/matching/rules/leftovers/templates.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace retention {

// The lowest bits of a side's flags say where its neighbour stands, in place of what it is.
constexpr uint32_t kPositionBits = 0x3F;
enum Position : uint32_t {
  kAnywhere = 1,
  kFirstOfMap = 2,
  kLastOfMap = 4,
  kNothingBefore = 8,
  kNothingBehind = 16,
  kSomething = 32,
};

// The others ask about the neighbour's text.
bool IsLettersOnly(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return kernel::IsAnyLetter(c) || c == ' '; });
}
bool IsDigitsOnly(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return kernel::IsDigit(c) || c == ' '; });
}
struct TextTest {
  uint32_t flag;
  bool (*holds)(std::string_view);
};
constexpr TextTest kTextTests[] = {
    {0x40, [](std::string_view text) { return kernel::IsAnyLetter(CharAt(text, 0)); }},
    {0x80,
     [](std::string_view text) { return kernel::IsAnyLetter(CharAt(text, text.size() - 1)); }},
    {0x100, [](std::string_view text) { return kernel::IsDigit(CharAt(text, 0)); }},
    {0x200, [](std::string_view text) { return kernel::IsDigit(CharAt(text, text.size() - 1)); }},
    {0x400, IsLettersOnly},
    {0x800, IsDigitsOnly},
};

// Parts the pieces of an American element that were retained one after the other.
constexpr char kNextPiece = 20;
constexpr size_t kLongestElement = 1023;

bool SLGMatchHasNoPremise(const LL2Data& record) {
  return record.FindObject(datafiles::kRange) == nullptr &&
         !SLGWalkElements(record, [](const DDFElementCode& element, std::string_view text) {
           return !text.empty() &&
                  (element.object == datafiles::kPremise || element.object == datafiles::kPoBox);
         });
}

// "Site 5 Comp 12" numbers a box along a Canadian rural route, and is not kept.
void RemoveRejectedWords(std::span<const std::string> words, std::string& text) {
  for (const std::string& word : words) {
    for (size_t at = 0; !word.empty() && (at = kernel::FindNoCase(text, word, at)) != text.npos;) {
      const size_t number = SkipBlanks(text, at + word.size());
      if (kernel::StartsWord(text, at) && kernel::IsDigit(CharAt(text, number))) {
        text.erase(at, SkipWhile(text, number, kernel::IsDigit) - at);
      } else {
        ++at;
      }
    }
  }
}

void Capitalise(std::string& text) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (kernel::StartsWord(text, at)) text[at] = kernel::ToUpper(text[at]);
  }
}

// Walks over the gaps that a match's map leaves in the input, one after the other. At 123 Main St,
// "123 Main St Rear Apt 9" has one with a text: "Rear Apt 9". The map may grow on the way.
struct SLGRetentionCursor : LeftoverText {
  Gap gap;
  size_t token = 0, next = 0;  // where in the input the search for the next gap begins

  // The entries of the map on either side, as it was when the text was found.
  std::optional<size_t> left, right;
  bool left_adjacent = false, right_adjacent = false;  // no other gap lies between
  bool glued = false;                                  // no blank parts it from its neighbour
};

// False when the gap has no text.
bool SLGRetentionBuildText(const SLGInstance& instance, SLGRetentionCursor& cursor) {
  const SLGToken& token = instance.request.tokens[cursor.token];
  const bool has_own_levels = instance.options.Country().last_retained_level != 0;
  // The text of a box is only its number.
  const bool is_box =
      has_own_levels && token.IsOnly(datafiles::kPoBox) && cursor.gap.size() == token.text.size();
  const std::string_view text =
      is_box ? token.filtered_text : std::string_view(token.text).substr(0, cursor.gap.to);
  const size_t end = kernel::SkipBackWhile(text, text.size(), [](char c) { return !IsAlnum(c); });
  const size_t start = SkipWhile(text, cursor.gap.from, [&](char c) {
    return !IsAlnum(c) && c != '#' && !(has_own_levels && c == '@');
  });
  if (start >= end) return false;

  cursor.glued = start > 0 ? !kernel::IsSpace(text[start - 1])
                           : text.size() < token.text.size() && !kernel::IsSpace(text.back());
  cursor.start = start;
  cursor.text = text.substr(start, end - start);
  return true;
}

// Moves to the next gap that holds a letter or a digit; false at the end. The text is without the
// punctuation at its ends. The map must be sorted.
bool SLGTextNextUnmappedText(const SLGInstance& instance, const SLGMatch& match,
                             SLGRetentionCursor& cursor) {
  const Gaps& gaps = ListGaps(instance.request.tokens, match.map, instance.scratch.gaps);
  for (const Gap& gap : gaps) {
    if (std::tuple<size_t, size_t>(gap.token, gap.to) <= std::tuple(cursor.token, cursor.next))
      continue;
    cursor.gap = gap;
    cursor.token = gap.token;
    cursor.next = gap.to;
    if (!SLGRetentionBuildText(instance, cursor)) continue;

    const std::span<const Gap> neighbours = GapsBefore(gaps, gap.right);
    cursor.left = gap.HasLeft() ? std::optional(gap.left()) : std::nullopt;
    cursor.right = gap.right < match.map.size() ? std::optional<size_t>(gap.right) : std::nullopt;
    cursor.left_adjacent = cursor.left && &gap == &neighbours.front();
    cursor.right_adjacent = cursor.right && &gap == &neighbours.back();
    return true;
  }
  return false;
}

// One rule at work on one match.
class Application {
 public:
  Application(const SLGInstance& instance, const SLGRetentionRule& rule, SLGMatch& match)
      : instance_(instance),
        settings_(instance.Settings().retention),
        rule_(rule),
        match_(match),
        last_level_(instance.options.Country().last_retained_level),
        has_premise_(!SLGMatchHasNoPremise(match.data)) {}

  KXStatus Run() {
    const bool rejects_words = SLGHasElement(match_.data, "S12"_element);
    while (SLGTextNextUnmappedText(instance_, match_, cursor_)) {
      if (rejects_words) RemoveRejectedWords(settings_.rejectWords, cursor_.text);
      const LeftOver left_over{instance_, match_.data, match_.map, cursor_.gap, cursor_.text};
      if (MayBeRetained() && SidesFit() && FindExcuse(left_over) == nullptr &&
          SLGRetentionTextTest(settings_, rule_, cursor_)) {
        RETURN_IF_ERROR(SLGTextRetainIntoElement());
      }
    }
    return 0;
  }

 private:
  bool Has(uint32_t flag) const { return (rule_.flags & flag) != 0; }

  // The last level takes no mail addresses, and the one before it no second house number.
  bool IsLevelBeforeLast(const DDFElementCode& element, int levels) const {
    return last_level_ != 0 && element.level + levels == last_level_ && element.tag == 0;
  }

  bool MayBeRetained() const {
    constexpr uint32_t kNeverRetained =
        ObjectBits(datafiles::kPostcode, datafiles::kPlace, datafiles::kCountry);
    const TokenItems& declared = instance_.request.tokens[cursor_.token].user;
    // The Lot of "Lot 5" where the 5 has found Apt 5, which is another one.
    const house_numbers::Habits& habits = *instance_.options.habits;
    const bool is_word_alone = house_numbers::NamesUnit(habits, cursor_.text) ||
                               house_numbers::NamesFloor(habits, cursor_.text);
    return kernel::HasAlnum(cursor_.text) && !is_word_alone &&
           !(cursor_.text.starts_with('@') && IsLevelBeforeLast(rule_.into, 0)) &&
           (declared.IsUnrestricted() || (declared.mask & kNeverRetained) == 0);
  }

  bool SLGRetentionPositionKind(uint32_t position, std::optional<size_t> neighbour) const {
    if (position == kFirstOfMap) return neighbour == size_t{0};
    if (position == kLastOfMap) return neighbour == match_.map.size() - 1;
    if (position == kNothingBefore || position == kNothingBehind) return !neighbour;
    return position == kAnywhere || (position == kSomething && neighbour);
  }

  bool NeighbourTextFits(uint32_t flags, const SLGMapEntry& neighbour) const {
    std::string& text = instance_.scratch.data_text;
    for (const uint32_t choice : {TextChoice::kOfficial, TextChoice::kGroupStart}) {
      SLHGetElementText(match_.data, neighbour.element, text, choice);
      for (const TextTest& test : kTextTests) {
        if ((flags & test.flag) != 0 && !test.holds(text)) return false;
      }
    }
    return true;
  }

  // Text that was retained before is looked past. Null when the next entry is not in the list.
  const SLGMapEntry* SLGRetentionNeighbourInList(const SLGRetentionRule::Side& side, size_t index,
                                                 int direction) const {
    for (; index < match_.map.size(); index += direction) {
      const SLGMapEntry& entry = match_.map[index];
      if (entry.element.object == datafiles::kUnplaced) continue;
      const bool is_listed = std::ranges::any_of(side.elements, [&](const DDFElementCode& code) {
        return kernel::ElementsAgree(code, entry.element) &&
               (code.item == kAnyElement || code.item == entry.element.item);
      });
      return is_listed ? &entry : nullptr;
    }
    return nullptr;
  }

  bool SLGRetentionSideTest(const SLGRetentionRule::Side& side, std::optional<size_t> neighbour,
                            int direction, bool is_too_far) const {
    if (const uint32_t position = side.flags & kPositionBits) {
      return SLGRetentionPositionKind(position, neighbour) &&
             (side.elements.empty() || !neighbour ||
              NeighbourTextFits(side.flags, match_.map[*neighbour]));
    }
    if (!neighbour || is_too_far) return false;
    const SLGMapEntry* entry = SLGRetentionNeighbourInList(side, *neighbour, direction);
    return entry != nullptr && NeighbourTextFits(side.flags, *entry);
  }

  bool SidesFit() const {
    const bool is_within_object =
        cursor_.left_adjacent && cursor_.right_adjacent &&
        match_.map[*cursor_.left].element.object == match_.map[*cursor_.right].element.object;
    return SLGRetentionSideTest(rule_.left, cursor_.left, -1,
                                Has(RetentionFlags::kLeftAdjacent) && !cursor_.left_adjacent) &&
           SLGRetentionSideTest(rule_.right, cursor_.right, 1,
                                Has(RetentionFlags::kRightAdjacent) && !cursor_.right_adjacent) &&
           !(Has(RetentionFlags::kBetweenObjects) && is_within_object) &&
           !(Has(RetentionFlags::kNotGlued) && cursor_.glued);
  }

  // Its object is kAnyElement when there is none.
  DDFElementCode SLGRetentionTarget() const {
    if (rule_.mode == 0) return rule_.into;
    const auto neighbour =
        rule_.mode == SLGRetentionRule::kIntoRight ? cursor_.right : cursor_.left;
    return neighbour ? match_.map[*neighbour].element : rule_.second;
  }

  std::string Joined(const std::string& current, const std::string& text) const {
    const std::string blank = Has(RetentionFlags::kNoBlank) ? "" : " ";
    std::string joined = Has(RetentionFlags::kReplace) ? text : current;
    if (Has(RetentionFlags::kAppend)) {
      joined = current + (last_level_ != 0 ? std::string(1, kNextPiece) : blank) + text;
    } else if (Has(RetentionFlags::kPrepend)) {
      joined = text + blank + current;
    }
    return joined.size() <= kLongestElement ? std::string(kernel::Trim(joined)) : current;
  }

  KXStatus SLGTextRetainIntoElement() {
    if (rule_.mode > SLGRetentionRule::kIntoLeft) {
      return KXReportError(kNotPossible, "SLG: Invalid flag for element retention scanning.");
    }
    const DDFElementCode target = SLGRetentionTarget();
    const DDFElementCode written = rule_.second.object != kAnyElement ? rule_.second : target;
    std::string text(kernel::Trim(cursor_.text));
    if (target.object == kAnyElement || text.empty()) return 0;
    const std::string_view without_sign = std::string_view(text).substr(text.starts_with('#'));
    if (has_premise_ && IsLevelBeforeLast(target, 1) && SLHAllDigits(without_sign)) return 0;

    std::string official, matched;
    SLHGetElementText(match_.data, target, official,
                      TextChoice::kOfficial | TextChoice::kKeepItems);
    SLHGetElementText(match_.data, target, matched, TextChoice::kKeepItems);
    if (Has(RetentionFlags::kKeep) && !official.empty()) return 0;

    if (Has(RetentionFlags::kCapitalise)) Capitalise(text);
    matched = official.empty() ? text : Joined(matched, text);
    official = official.empty() ? text : Joined(official, text);
    SLGTextMoveElementToTag(match_.data, official, written, matched);
    return SLGMapAddRetainedEntry(written);
  }

  KXStatus SLGMapAddRetainedEntry(const DDFElementCode& element) {
    if (match_.map.size() >= MapLimit(instance_)) {
      return KXReportError(kNotPossible,
                           "SLG: Unable to add new item to map - more mappings than allowed");
    }
    // A box is longer as it is kept than as its token has it.
    const size_t length = instance_.request.tokens[cursor_.token].text.size();
    cursor_.start = std::min(cursor_.start, length - 1);
    const size_t end = std::min(cursor_.start + cursor_.text.size(), length);
    match_.map.push_back(RetainedEntry(cursor_.token, cursor_.start, end, element));
    cursor_.next = end;
    SLGSortMap(match_.map);
    return 0;
  }

  const SLGInstance& instance_;
  const settings::RetentionSettings& settings_;
  const SLGRetentionRule& rule_;
  SLGMatch& match_;
  const uint16_t last_level_;  // of retained text
  const bool has_premise_;
  SLGRetentionCursor cursor_;
};

KXStatus ApplyAllRules(const SLGInstance& instance, SLGMatch& match) {
  // An address that was accepted as it was typed has no map, and holds all of its input already.
  if (!match.HasRecord() || match.map.empty()) return 0;
  SLGSortMap(match.map);
  for (const SLGRetentionRule& rule : instance.Settings().retention.rules) {
    RETURN_IF_ERROR(SLGTextApplyRetentionRule(instance, rule, match));
  }
  RulesOfCountry(instance.options.kind).NoteRetainedText(match);
  return 0;
}

}  // namespace retention
}  // namespace
}  // namespace matching

KXStatus SLGTextApplyRetentionRules(SLGInstance& instance) {
  RETURN_IF_ERROR(matching::retention::ApplyAllRules(instance, instance.search.best));
  for (SLGMatch& match : instance.search.alternatives) {
    RETURN_IF_ERROR(matching::retention::ApplyAllRules(instance, match));
  }
  return 0;
}

KXStatus SLGTextApplyRetentionRule(const SLGInstance& instance, const SLGRetentionRule& rule,
                                   SLGMatch& match) {
  return matching::retention::Application(instance, rule, match).Run();
}
