/*
 * Decides whether the input names another firm than the record that was matched. HasOtherFirm
 * walks the organisation elements of the match and compares each firm with what was typed, both
 * where an entry matched it imperfectly and in the gaps that the match leaves. Likeness does this
 * word by word, and MayBeOneWord forgives slips and other forms. Another firm is found when each
 * side has a word that the other lacks.
 */
#include "engine/matching/core/driver/other_firm.h"

#include <algorithm>

#include "engine/client/support/numbers.h"
#include "engine/matching/core/data/record_queries.h"
#include "engine/matching/core/text/text_compare.h"
#include "engine/matching/core/types/gaps.h"
#include "engine/matching/core/types/instance.h"
#include "engine/matching/scoring/position/skipped_words.h"
#include "engine/matching/scoring/units/equivalence_table.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Whether two words may mean the same: misspelt, cut short, or another form. In a long word people
// make two mistakes, but a Brewery is no misspelt Bakery.
bool MayBeOneWord(const SLGInstance& instance, const std::string& a, const std::string& b) {
  constexpr size_t kLettersForSlip = 5;
  // The length of the first word decides: up to 9 letters allow one slip, 10 allow two. Brewery,
  // with 7, may differ by one.
  const size_t most_slips = std::max<size_t>(a.size() / kLettersForSlip, 1);
  return a.starts_with(b) || b.starts_with(a) || CountSlips(a, b) <= most_slips ||
         instance.tables.equivalences->AreFormsOfOne(a, b);
}

// What the words of a text are to another's. Numbers and short words tell no firms apart.
struct Likeness {
  // The check runs one way: it asks which words of the text are in the other, so a full comparison
  // needs a second call with the sides exchanged.
  Likeness(const SLGInstance& instance, std::string_view text, std::string_view other) {
    constexpr size_t kShortWord = 3;
    while (!text.empty()) {
      const std::string_view word = kernel::TakeWord(text);
      if (word.size() <= kShortWord || SLHHasDigit(word)) continue;
      const std::string wanted = kernel::Upper(word);
      bool is_there = false;
      for (std::string_view rest = other; !rest.empty() && !is_there;) {
        const std::string known = kernel::Upper(kernel::TakeWord(rest));
        is_there = known.size() > kShortWord && MayBeOneWord(instance, wanted, known);
      }
      (is_there ? shares_word : has_own_word) = true;
    }
  }
  // Both can be true: "Smith Bakery" held against "Smith Garage" shares Smith and has Bakery of
  // its own.
  bool shares_word = false, has_own_word = false;
};

}  // namespace

bool HasOtherFirm(const SLGInstance& instance, const SLGMatch& match) {
  if (match.data.FindObject(datafiles::kOrganisation) == nullptr) return false;
  const Tokens& tokens = instance.request.tokens;
  Gaps gaps;
  ListGaps(tokens, match.map, gaps);
  AddSkippedWords(instance, match.data, match.map, gaps);
  return SLGWalkElements(match.data, [&](const DDFElementCode& element, std::string_view names) {
    if (element.object != datafiles::kOrganisation) return false;
    std::string firm(datafiles::FirstName(names));
    std::ranges::replace(firm, datafiles::kNextItem, ' ');
    // A longer or shorter form of a name is no other firm: typed "Smith Bakery" leaves the firm
    // "Smith" no word of its own. The firm is held against the whole typed token, so that words
    // outside the gap count too.
    const auto has_other_word = [&](std::string_view words, std::string_view typed) {
      return Likeness(instance, words, firm).has_own_word &&
             Likeness(instance, firm, typed).has_own_word;
    };
    const auto is_like = [&](const SLGMapEntry& entry) {
      const std::string& typed = tokens[entry.token].text;
      const Span found = entry.characters;
      return SameElement(entry.element, element) && entry.score < kFullScore &&
             has_other_word(std::string_view(typed).substr(found.first, found.Length()), typed);
    };
    return std::ranges::any_of(match.map, is_like) ||
           std::ranges::any_of(gaps, [&](const Gap& gap) {
             const std::string& typed = tokens[gap.token].text;
             // A gap in a token where this firm matched needs no shared word; elsewhere it must
             // fill its whole token and share one.
             const bool is_beside = std::ranges::any_of(match.map, [&](const SLGMapEntry& entry) {
               return entry.token == gap.token && SameElement(entry.element, element);
             });
             // Without a word in common it may be anything else, such as "Rear Gate".
             const bool names_firm = is_beside || (gap.size() == typed.size() &&
                                                   Likeness(instance, typed, firm).shares_word);
             return names_firm && has_other_word(TextOf(tokens, gap), typed);
           });
  });
}

}  // namespace matching
