/*
 * Decides whether a retention rule wants a left-over text, and cuts the text down to the part that
 * matched. SLGRetentionTextTest tries the rule's references in order until one fits. A reference
 * leads to a list of words or to a template, and an entry of a list may send what follows its word
 * on to templates or to further lists, one step deep. The matching works on offsets, and the text
 * itself is changed only once a match is found.
 */
#include "engine/verification/matching/rules/leftovers/templates.h"

#include <algorithm>
#include <vector>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"

namespace matching {
namespace {

// Characters that stand for themselves are compared with their case, and a capital A or N cannot
// stand for itself.
bool FitsTemplateCharacter(char wanted, char c) {
  if (wanted == 'A') return kernel::IsAnyLetter(c);
  if (wanted == 'N') return kernel::IsDigit(c);
  return wanted == ' ' ? kernel::IsSpace(c) : wanted == '?' || c == wanted;
}

// Asked at the end of the text about what is left of the pattern. With "N* " and "12" the search
// arrives here with "* ", so both digits count.
bool TemplateMayEnd(std::string_view rest) {
  return rest == " " || rest == " *" || (rest.size() <= 3 && rest.ends_with("* "));
}

// Compares a text with the references of one rule.
class ReferenceMatcher {
 public:
  ReferenceMatcher(const settings::RetentionSettings& settings, uint32_t rule_flags,
                   std::string_view text)
      : settings_(settings), rule_flags_(rule_flags), text_(text) {}

  // The end is exclusive. The spelling points into the settings, so it outlasts a change of the
  // text.
  struct Found {
    size_t start = 0, end = 0;
    std::string_view spelling = {};  // of its first word, where the list's is wanted
  };

  std::optional<Found> Match(const SLGRetentionReference& reference) const {
    std::optional<Found> found;
    // A list goes before a template when the reference names both.
    if (reference.resource != 0) {
      found = SLGTextMatchResource(ListOf(reference));
    } else if (const auto end = SLGTextCutAtTemplateEnd(reference, 0)) {
      found = {0, *end};
    }
    // Blanks and punctuation may still be left over behind the match.
    const bool must_use_all =
        (rule_flags_ & (RetentionFlags::kWholeText | RetentionFlags::kRightAdjacent)) != 0;
    if (found && must_use_all && kernel::HasAlnum(text_.substr(found->end))) return std::nullopt;
    return found;
  }

 private:
  using Entry = SLGRetentionResourceEntry;

  // References number lists and templates from 1. The empty list for 0 lets the search for a next
  // word pass over a reference that has only a template.
  std::span<const Entry> ListOf(const SLGRetentionReference& reference) const {
    if (reference.resource == 0) return {};
    return settings_.resources[reference.resource - 1];
  }

  std::optional<size_t> SLGTextCutAtTemplateEnd(const SLGRetentionReference& reference,
                                                size_t from) const {
    if (reference.pattern == 0) return std::nullopt;
    // No blank is skipped first: behind the Apt of "Apt 9" the template meets " 9". The pattern "
    // N* " fits both characters, and the end is 3 + 2 = 5.
    const auto length =
        SLGTextMatchTemplate(text_.substr(from), settings_.templates[reference.pattern - 1]);
    return length ? std::optional(from + *length) : std::nullopt;
  }

  bool StandsAt(const Entry& entry, size_t at) const {
    const bool digit_may_follow = (entry.flags & ResourceFlags::kDigitMayFollow) != 0;
    return !entry.word.empty() &&
           SLGWordListMatchPrefix({&entry.word, 1}, text_.substr(at),
                                  digit_may_follow ? WordEnd::kBlankOrDigit : WordEnd::kBlank);
  }

  size_t NextWord(size_t at) const { return SkipBlanks(text_, kernel::WordEnd(text_, at)); }

  // The first word from there on that is in one of the lists that the entry refers to.
  std::optional<Found> SLGTextFindResourceWord(const Entry& entry, size_t from) const {
    // The place in the text counts before the order of the lists, so the earliest listed word
    // wins.
    for (size_t at = SkipBlanks(text_, from); at < text_.size(); at = NextWord(at)) {
      for (const SLGRetentionReference& reference : entry.references) {
        for (const Entry& listed : ListOf(reference)) {
          if (!StandsAt(listed, at)) continue;
          const size_t end = at + listed.word.size(), number = SkipBlanks(text_, end);
          // In "Rear Apt 9" Apt ends at 8, and with its number at 10.
          const bool takes_number = (listed.flags & ResourceFlags::kTakesNumber) != 0 &&
                                    kernel::IsDigit(CharAt(text_, number));
          return Found{at, takes_number ? SkipWhile(text_, number, kernel::IsDigit) : end};
        }
      }
    }
    return std::nullopt;
  }

  // Where the match of an entry ends, whose word ends there.
  std::optional<size_t> EndOfEntry(const Entry& entry, size_t word_end) const {
    const auto has = [&](uint32_t flag) { return (entry.flags & flag) != 0; };
    if (has(ResourceFlags::kNeedsMore) && !kernel::HasAlnum(text_.substr(word_end))) {
      return std::nullopt;
    }
    if (has(ResourceFlags::kTakesRest)) return text_.size();

    bool has_templates = false, has_lists = false;
    for (const SLGRetentionReference& reference : entry.references) {
      // Templates of all references are tried before any list is searched, whatever their order.
      if (const auto end = SLGTextCutAtTemplateEnd(reference, word_end)) return end;
      (reference.pattern != 0 ? has_templates : has_lists) = true;
    }
    // Templates that all failed rule the entry out only if it needs more. Otherwise its lists
    // decide, or its word stands alone.
    if (has_templates && has(ResourceFlags::kNeedsMore)) return std::nullopt;
    if (!has_lists) return word_end;

    if (const auto next = SLGTextFindResourceWord(entry, word_end)) {
      // If Rear refers to a list with Apt, "Rear Apt 9" ends behind Apt with the flag, and at 5,
      // just before it, without.
      return has(ResourceFlags::kTakesNextWord) ? next->end : next->start;
    }
    return has(ResourceFlags::kNeedsNextWord) ? std::nullopt : std::optional(text_.size());
  }

  std::optional<Found> SLGTextMatchResource(std::span<const Entry> list) const {
    constexpr uint32_t kAboutStart =
        RetentionFlags::kMayCutStart | RetentionFlags::kWholeText | RetentionFlags::kLeftAdjacent;
    // The other two bits forbid dropping words in front, so then only offset 0 is tried. When
    // cutting is allowed, Apt is found at 5 in "Rear Apt 9".
    const bool may_cut_start = (rule_flags_ & kAboutStart) == RetentionFlags::kMayCutStart;
    for (size_t at = 0; at < text_.size() && (at == 0 || may_cut_start); at = NextWord(at)) {
      for (const Entry& entry : list) {
        const auto end =
            StandsAt(entry, at) ? EndOfEntry(entry, at + entry.word.size()) : std::nullopt;
        // An entry whose word stands here but whose other needs are not met leaves the place to
        // the next entry.
        if (!end) continue;
        const bool is_respelt = (entry.flags & ResourceFlags::kAsListed) != 0;
        return Found{at, *end, is_respelt ? std::string_view(entry.word) : std::string_view()};
      }
    }
    return std::nullopt;
  }

  const settings::RetentionSettings& settings_;
  uint32_t rule_flags_;
  std::string_view text_;
};

}  // namespace
}  // namespace matching

// A search in depth over pairs of a place in the pattern and one in the text. A pair that is
// reached a second time has failed before.
std::optional<size_t> SLGTextMatchTemplate(std::string_view text, std::string_view pattern) {
  using namespace matching;
  // Without this, "N* " would fit an empty text, since TemplateMayEnd accepts the whole of it.
  if (text.empty() && !pattern.empty()) return std::nullopt;
  std::vector<bool> seen((pattern.size() + 1) * (text.size() + 1));
  std::vector<std::pair<size_t, size_t>> open = {{0, 0}};
  while (!open.empty()) {
    const auto [in_pattern, in_text] = open.back();
    open.pop_back();
    const size_t pair = in_pattern * (text.size() + 1) + in_text;
    if (seen[pair]) continue;
    seen[pair] = true;

    const std::string_view rest = pattern.substr(in_pattern);
    // A white space that the closing blank has fitted is counted: "N* " gives 3 for "12 FLAT".
    if (rest.empty() || (in_text == text.size() && TemplateMayEnd(rest))) return in_text;
    if (in_text == text.size()) continue;

    // At the very start of a pattern a star has nothing to repeat and stands for itself.
    if (rest.front() == '*' && in_pattern > 0) {
      if (FitsTemplateCharacter(pattern[in_pattern - 1], text[in_text])) {
        open.emplace_back(in_pattern, in_text + 1);
      }
      // Pushed last and so tried first, which keeps the repeats as few as possible.
      open.emplace_back(in_pattern + 1, in_text);
    } else if (FitsTemplateCharacter(rest.front(), text[in_text])) {
      open.emplace_back(in_pattern + 1, in_text + 1);
    } else if (CharAt(rest, 1) == '*') {
      // The character stands no times at all, which is tried only where it does not fit: "N*A"
      // takes the B of "B FLAT".
      open.emplace_back(in_pattern + 2, in_text);
    }
  }
  return std::nullopt;
}

bool SLGRetentionTextTest(const settings::RetentionSettings& settings, const SLGRetentionRule& rule,
                          matching::LeftoverText& leftover) {
  const bool is_negated = (rule.flags & matching::RetentionFlags::kNegate) != 0;
  const matching::ReferenceMatcher matcher(settings, rule.flags, leftover.text);
  for (const SLGRetentionReference& reference : rule.references) {
    const auto found = matcher.Match(reference);
    if (!found) continue;
    if (is_negated) return false;

    // The matcher still views the old text, so no other reference may be tried after this.
    leftover.text = leftover.text.substr(found->start, found->end - found->start);
    // The spelling is as long as the word it replaces, so offsets stay valid. An empty one
    // replaces nothing.
    leftover.text.replace(0, found->spelling.size(), found->spelling);
    leftover.start += found->start;
    return true;
  }
  // Without a match, a plain rule passes only if it has no references, and a negated one only if
  // it has some. The text is then left uncut.
  return rule.references.empty() != is_negated;
}
