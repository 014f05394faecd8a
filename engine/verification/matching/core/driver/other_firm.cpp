#include "engine/verification/matching/core/driver/other_firm.h"

#include <algorithm>
#include <utility>

#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/skipped_words.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

// As the client sends it: without accents, and in some languages with two letters for one, as GRUEN
// for Grün. An apostrophe tells no firms apart.
std::string PlainWord(const SLGInstance& instance, std::string_view word) {
  constexpr uint32_t kUpperCase = 2;
  constexpr std::string_view kApostrophes = "'\x92";
  const uint16_t language = instance.tables.common->language;
  std::string plain = kernel::Fold(kUpperCase, language, word);
  std::erase_if(plain, [&](char c) { return kernel::IsAmong(c, kApostrophes); });
  return plain;
}

// The place of the first letter that the other word lacks: a letter that is missing, typed twice or
// in the wrong place makes no other word.
size_t OwnLetterOf(std::string_view word, std::string other) {
  for (size_t at = 0; at < word.size(); ++at) {
    const size_t found = other.find(word[at]);
    if (found != other.npos) {
      other.erase(found, 1);
    } else if (at == 0 || word[at] != word[at - 1]) {
      return at;
    }
  }
  return word.npos;
}

// Whether a single slip is the E of a letter that people also write as two: "Soeren" for Søren.
bool DifferInUmlaut(std::string_view a, std::string_view b) {
  if (a.size() < b.size()) std::swap(a, b);
  size_t at = 0;
  while (at < b.size() && a[at] == b[at]) ++at;
  return at > 0 && a.size() > b.size() && a[at] == 'E' && kernel::IsAmong(a[at - 1], "AOU") &&
         a.substr(at + 1) == b.substr(at);
}

bool AreFormsOfOneWord(const SLGInstance& instance, const std::string& a, const std::string& b) {
  return a.starts_with(b) || b.starts_with(a) || instance.tables.equivalences->AreFormsOfOne(a, b);
}

// Whether one word may be the other with a few slips. In a long word people make two, but a Brewery
// is no misspelt Bakery, nor does "Mental" begin like Dental.
bool MayBeMisspelt(const std::string& a, const std::string& b) {
  constexpr size_t kLettersForSlip = 5;
  const size_t most_slips = std::max<size_t>(a.size() / kLettersForSlip, 1);
  return CountSlips(a, b) <= most_slips && OwnLetterOf(a, b) != 0 && OwnLetterOf(b, a) != 0;
}

// Studio 54 is not "Studio 55", nor J Tester "R Tester".
bool IsNumberOrInitial(std::string_view word) {
  return SLHHasDigit(word) || (word.size() == 1 && kernel::IsAlnum(word[0]));
}

// What the words of a text are to another's. Short words tell no firms apart.
struct Likeness {
  Likeness(const SLGInstance& instance, std::string_view text, std::string_view other) {
    constexpr size_t kShortWord = 3;
    while (!text.empty()) {
      const std::string_view word = kernel::TakeWord(text);
      const bool is_exact = IsNumberOrInitial(word);
      if (word.size() <= kShortWord && !is_exact) continue;
      const std::string wanted = PlainWord(instance, word);
      const bool is_there = kernel::AnyWord(other, [&](std::string_view next) {
        if (is_exact || next.size() <= kShortWord)
          return is_exact && PlainWord(instance, next) == wanted;
        const std::string known = PlainWord(instance, next);
        return AreFormsOfOneWord(instance, wanted, known) || MayBeMisspelt(wanted, known);
      });
      has_own_word |= !is_there;
      shares_word |= is_there && !is_exact;
    }
  }
  bool shares_word = false, has_own_word = false;
};

// "Zebra Cafe", whatever else is there.
bool NamesFirm(const SLGInstance& instance, std::string_view text) {
  const settings::Vocabulary& words = instance.options.habits->words;
  return kernel::AnyWord(text, [&](std::string_view word) {
    return words.Has(settings::WordKind::kFirm, word) ||
           words.Has(settings::WordKind::kCompany, word);
  });
}

// The words of which an entry has taken something: all of "Banketbakkerij" for its end.
std::string_view WordsOf(const SLGInstance& instance, const SLGMapEntry& entry) {
  const std::string_view text = instance.request.tokens[entry.token].text;
  const size_t start = kernel::WordStart(text, entry.characters.first);
  return text.substr(start, kernel::WordEnd(text, entry.characters.last) - start);
}

// By the name that was found: "Red Lion", where the official one is Y Llew Coch.
std::string FirmOf(const LL2Data& record, const DDFElementCode& element) {
  const LL2Tag* tag = LL2FindTag(record, element);
  std::string firm(tag != nullptr ? MatchedNameOf(*tag) : std::string_view());
  std::ranges::replace(firm, datafiles::kNextItem, ' ');
  return firm;
}

// Whether the text begins a line that goes on with the house: "Planning Department 44 High Street".
bool EndsBeforeHouse(MapView map, const Gap& gap) {
  return gap.from == 0 && !gap.inside && gap.right < map.size() &&
         map[gap.right].token == gap.token && EntryIs(map[gap.right], kHouseNumber);
}

// Whether something directly below the building is wanted, told by its place and object.
bool HasBelow(const SLGInstance& instance, uint32_t building, auto is_wanted) {
  const auto stop_at = [&](uint32_t child, uint16_t object) {
    return is_wanted(child, object) ? kStopSearch : 0;
  };
  return ForEachChild(instance.data.tree->Tree(), building, stop_at) == kStopSearch;
}

// Whether the record's firm has neighbours in its building, be it only a flat.
bool IsOneOfSeveral(const SLGInstance& instance, const LL2Data& record) {
  const uint32_t firm = SLGGetLevelPosition(record, datafiles::kOrganisation, 0);
  uint32_t building = 0;
  return firm != 0 && instance.data.tree->Tree().Parent(firm, &building) == 0 &&
         HasBelow(instance, building, [&](uint32_t place, uint16_t object) {
           return place != firm &&
                  (object == datafiles::kOrganisation || object == datafiles::kPremise);
         });
}

}  // namespace

bool MayNameOtherFirm(SLGInstance& instance) {
  const SLGMatch& match = instance.search.best;
  constexpr size_t kLongWord = 9;  // hardly any other is near to it
  return std::ranges::any_of(match.map, [&](const SLGMapEntry& entry) {
    if (entry.element.object != datafiles::kOrganisation) return false;
    const std::string firm = FirmOf(match.data, entry.element);
    const auto has_word = [&](auto is_wanted) {
      for (std::string_view words = firm; !words.empty();) {
        if (is_wanted(PlainWord(instance, kernel::TakeWord(words)))) return true;
      }
      return false;
    };
    for (std::string_view rest = WordsOf(instance, entry); !rest.empty();) {
      const std::string typed = PlainWord(instance, kernel::TakeWord(rest));
      if (typed.size() >= kLongWord || SLHHasDigit(typed)) continue;
      const bool is_known = has_word(
          [&](const std::string& known) { return AreFormsOfOneWord(instance, typed, known); });
      const bool is_near = !is_known && has_word([&](const std::string& known) {
        return CountSlips(typed, known) == 1 && OwnLetterOf(typed, known) != typed.npos &&
               !DifferInUmlaut(typed, known);
      });
      if (is_near) return true;
    }
    return false;
  });
}

bool LeavesFirmsOut(const SLGInstance& instance, const LL2Data& record) {
  if (record.FindObject(datafiles::kPremise) == nullptr ||
      record.FindObject(datafiles::kOrganisation) != nullptr)
    return false;
  // The house without any of them may be a node beside theirs, the first of its building.
  const uint32_t last = SLGGetLastPosition(record);
  uint32_t building = 0;
  FirstChild first = FirstChild::kNone;
  const bool is_beside = instance.data.tree->Tree().Parent(last, &building) == 0 &&
                         SLGDataProbeFirstChild(*instance.data.tree, building, &first) == 0 &&
                         first == FirstChild::kPlaceholder;
  return HasBelow(instance, is_beside ? building : last,
                  [](uint32_t, uint16_t object) { return object == datafiles::kOrganisation; });
}

bool HasOtherFirm(const SLGInstance& instance, const SLGMatch& match) {
  if (match.data.FindObject(datafiles::kOrganisation) == nullptr) return false;
  const Tokens& tokens = instance.request.tokens;
  Gaps gaps;
  ListGaps(tokens, match.map, gaps);
  AddSkippedWords(instance, match.data, match.map, gaps);
  // The Anytown of "42 High Street Anytown" may have led to the Anytown Dental Practice there.
  const bool is_all_taken = std::ranges::none_of(
      gaps, [&](const Gap& gap) { return kernel::HasAlnum(TextOf(tokens, gap)); });
  if (is_all_taken && FindEntryOfObject(match.map, datafiles::kOrganisation) == nullptr) {
    return IsOneOfSeveral(instance, match.data);
  }
  // "Housing, Town Council" names a department and the firm that it is of.
  const auto is_like_some_firm = [&](std::string_view typed) {
    return SLGWalkElements(match.data, [&](const DDFElementCode& element, std::string_view) {
      return element.object == datafiles::kOrganisation &&
             Likeness(instance, typed, FirmOf(match.data, element)).shares_word;
    });
  };
  return SLGWalkElements(match.data, [&](const DDFElementCode& element, std::string_view) {
    if (element.object != datafiles::kOrganisation) return false;
    const std::string firm = FirmOf(match.data, element);
    const auto has_other_word = [&](std::string_view words, std::string_view typed) {
      return Likeness(instance, words, firm).has_own_word &&
             Likeness(instance, firm, typed).has_own_word;
    };
    const auto is_like = [&](const SLGMapEntry& entry) {
      return SameElement(entry.element, element) &&
             has_other_word(WordsOf(instance, entry), tokens[entry.token].text);
    };
    // "Accounts Department, Sample Bakery" names this firm, whatever else it says.
    const bool is_typed = std::ranges::any_of(match.map, [&](const SLGMapEntry& entry) {
      return SameElement(entry.element, element) &&
             !Likeness(instance, firm, tokens[entry.token].text).has_own_word;
    });
    return std::ranges::any_of(match.map, is_like) ||
           std::ranges::any_of(gaps, [&](const Gap& gap) {
             const std::string_view text = TextOf(tokens, gap);
             const bool is_beside = std::ranges::any_of(match.map, [&](const SLGMapEntry& entry) {
               return entry.token == gap.token && SameElement(entry.element, element);
             });
             // Without a word in common it may be anything else, such as "Rear Gate".
             const bool stands_alone =
                 gap.size() == tokens[gap.token].text.size() || EndsBeforeHouse(match.map, gap);
             const bool names_firm =
                 is_beside ||
                 (stands_alone &&
                  (Likeness(instance, text, firm).shares_word ||
                   (NamesFirm(instance, text) && !is_typed && !is_like_some_firm(text))));
             return names_firm && has_other_word(text, tokens[gap.token].text);
           });
  });
}

}  // namespace matching
