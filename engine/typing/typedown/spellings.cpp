/*
 * Works out other ways to write a typed name and tests whether typed words occur in a name in any
 * order. OtherSpellings first cleans the text, then feeds it and its variants to a SpellingList,
 * which puts them through the filters and the short forms. The order of those calls is the
 * ranking, and since the list stops at kMostSpellings, an early source can use up the room of a
 * later one. TypedWords prepares the words and their short or long forms once, so that AreIn can
 * be asked for many names.
 */
#include "engine/typing/typedown/spellings.h"

#include <algorithm>
#include <functional>
#include <set>

#include "engine/framework/base/text_filters.h"
#include "engine/indexes/given_names.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/typing/typedown/names.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

// Each of them is another search.
constexpr size_t kMostSpellings = 16;

// A word that ends in a sign, such as "St.", may be followed directly by a letter; one that ends
// in a letter or digit may not. At start 0 the index start - 1 wraps round, so this counts on
// CharAt to accept positions outside the text.
bool IsWholeWord(std::string_view text, size_t start, size_t end) {
  const bool goes_on =
      kernel::IsAlnum(kernel::CharAt(text, end - 1)) && kernel::IsAlnum(kernel::CharAt(text, end));
  return !goes_on && !kernel::IsAlnum(kernel::CharAt(text, start - 1));
}

// A short form at the end stays, since "St" is a street there.
std::string WithWord(std::string text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = kernel::FindNoCase(text, from, at)) != std::string::npos;) {
    const size_t end = at + from.size();
    // Shortening is allowed anywhere, lengthening only with a letter or digit behind: "st albans"
    // may become "Saint albans", while the "st" of "station st" stays.
    const bool is_meant = IsWholeWord(text, at, end) &&
                          (to.size() < from.size() || kernel::HasAlnum(text.substr(end)));
    if (is_meant) text.replace(at, from.size(), to);
    // Going on behind the replacement keeps the loop finite when `to` contains `from`. After a
    // miss one step is enough, so that an overlapping occurrence is still seen.
    at += is_meant ? to.size() : 1;
  }
  return text;
}

class SpellingList {
 public:
  SpellingList(const settings::Habits& habits, const DDFBrenvikRecord& filters,
               std::string_view typed)
      : habits_(habits), filters_(filters), typed_(typed) {}

  // Settings may have a thousand rows that say the same: each text is gone through once.
  void AddAllOf(const std::string& text) {
    if (spellings_.size() == kMostSpellings || !known_.insert(text).second) return;
    AddFiltered(text);
    Add(text);
    std::set<std::string> others = {text};
    // Each short form is applied to the text itself, not to the result of another one. `others`
    // starts with the text, so a pair that changes nothing adds nothing.
    for (const auto& [brief, full] : habits_.short_forms) {
      if (spellings_.size() == kMostSpellings) return;
      for (const std::string& other : {WithWord(text, brief, full), WithWord(text, full, brief)}) {
        if (!others.insert(other).second) continue;
        Add(other);
        AddFiltered(other);
      }
    }
  }

  void AddCompleted(const std::string& text) {
    // In "webster ro" the begun word is "ro" and start is 8; what stands before it is kept as
    // typed.
    const size_t start = kernel::SkipBackWhile(text, text.size(), kernel::IsAlnum);
    const std::string_view begun = std::string_view(text).substr(start);
    auto complete = [&](std::string_view word) {
      const bool fits = word.size() > begun.size() && kernel::StartsWithNoCase(word, begun);
      if (fits) AddAllOf(text.substr(0, start).append(word));
    };
    if (begun.empty()) return;
    for (const auto* rules : {&filters_.filters, &filters_.nonCertFilters}) {
      for (const settings::TextFilter& rule : *rules) {
        // A pattern with '#' is no plain word that could be completed.
        if (rule.pattern.find('#') == rule.pattern.npos) complete(rule.pattern);
      }
    }
    for (const auto& [brief, full] : habits_.short_forms) {
      complete(full);
      // A short form at the very end, which WithWord leaves alone, is written out here, but behind
      // the likelier spellings.
      if (kernel::EqualNoCase(brief, begun)) AddAllOf(text.substr(0, start).append(full));
    }
  }

  void Add(const std::string& text) {
    const bool is_new =
        !text.empty() && text != typed_ && std::ranges::count(spellings_, text) == 0;
    // New texts go to the end and nothing is sorted later, so a text keeps the rank of its first
    // appearance.
    if (is_new && spellings_.size() < kMostSpellings) spellings_.push_back(text);
  }

  std::vector<std::string> Take() { return std::move(spellings_); }

 private:
  void AddFiltered(const std::string& text) {
    using settings::TextFilter;
    for (const uint32_t left_out : {TextFilter::kS | TextFilter::kT, 0u, TextFilter::kE}) {
      Add(framework::SpeltLikeData(filters_, text, left_out));
    }
    // The R. of "12 bis r. Haute" begins the street, and "2a" is all of the house's number.
    const house_numbers::TypedNumbers numbers(habits_, text);
    const house_numbers::Number* house = numbers.House();
    // The number is split off only when it has an addition and the text begins with it. Then just
    // the rest goes through the filters, and the number is put back unchanged.
    if (house == nullptr || house->addition.empty() || !text.starts_with(house->whole)) return;
    const size_t end = house->whole.size();
    const std::string street = framework::SpeltLikeData(filters_, kernel::Trim(text.substr(end)));
    if (!street.empty()) Add(text.substr(0, end).append(" ").append(street));
  }

  const settings::Habits& habits_;
  const DDFBrenvikRecord& filters_;
  // The text before cleaning, so the cleaned one counts as a spelling of its own if it differs.
  const std::string_view typed_;
  // Texts that were already expanded; one that is merely in spellings_ may still be expanded.
  std::set<std::string> known_;
  std::vector<std::string> spellings_;
};

// `taken` has a bit for each word of the name that another typed word fits: the s of "main st s"
// is not the St of N Main St.
bool HasWord(std::string_view name, std::string_view word, bool may_be_begun, uint64_t& taken) {
  // A hyphen separates words of the name unless the typed word has one itself: "marie" can fit in
  // Jean-Marie, and "jean-marie" is compared with the whole.
  auto ends_word = [parts = word.find('-') == word.npos](char c) {
    return kernel::IsSpace(c) || (parts && c == '-');
  };
  uint64_t place = 1;
  for (size_t at = 0; at < name.size(); ++at) {
    if (!kernel::IsAlnum(name[at]) || kernel::IsAlnum(kernel::CharAt(name, at - 1))) continue;
    const size_t end = kernel::SkipWhile(name, at, std::not_fn(ends_word));
    if ((taken & place) == 0 && Fits(word, name.substr(at, end - at), !may_be_begun)) {
      taken |= place;
      return true;
    }
    // Counts word starts whether or not they fit, so a bit means the same word in each call for
    // this name. Behind the 64th word the bit is 0, and such words can fit but are not marked as
    // taken.
    place <<= 1;
  }
  return false;
}

// Makes "j b clement" of "j.-b. clement" and "j.b. clement". But the B of "B-9" is a flat.
void PartInitials(std::string& text) {
  // Works in place from the left, because a sign may follow a blank just written: in "j.-b." the
  // full stop turns into a blank, and that lets the hyphen go too.
  for (size_t at = 1; at < text.size(); ++at) {
    const char before = text[at - 1];
    const bool follows_initial =
        kernel::IsSpace(before) ||
        (kernel::IsAnyLetter(before) && !kernel::IsAlnum(kernel::CharAt(text, at - 2)));
    const bool is_sign = kernel::IsAmong(text[at], ".-");
    if (is_sign && follows_initial && !kernel::IsDigit(kernel::CharAt(text, at + 1)))
      text[at] = ' ';
  }
}

}  // namespace

TypedWords::TypedWords(std::string_view text,
                       std::span<const datafiles::Abbreviation> abbreviations) {
  while (kernel::HasAlnum(text)) {
    const std::string_view typed = kernel::TakeWord(text);
    std::vector<std::string_view> other_forms;
    for (const auto& [brief, full] : abbreviations) {
      if (Fits(typed, full, true)) other_forms.push_back(brief);
      if (Fits(typed, brief, true)) other_forms.push_back(full);
    }
    // The last word, and the V of "cours v hugo", but not the S of "s main". Behind an initial
    // stands another one: the B of "j b clement" is no bis.
    const bool follows_initial =
        !words_.empty() && words_.back().typed.size() == 1 && words_.back().may_be_begun;
    const bool may_be_begun =
        !kernel::HasAlnum(text) ||
        ((other_forms.empty() || follows_initial) && indexes::MayBeShortName(typed));
    words_.push_back({typed, std::move(other_forms), may_be_begun});
  }
}

// Each typed word takes the first free word that fits and keeps it, so an earlier word can use up
// the one a later word needs. Other forms must fit in full, even for a word still being typed.
// With no words at all the answer is true.
bool TypedWords::AreIn(std::string_view name) const {
  uint64_t taken = 0;
  return std::ranges::all_of(words_, [&](const Word& word) {
    return HasWord(name, word.typed, word.may_be_begun, taken) ||
           std::ranges::any_of(word.other_forms, [&](std::string_view form) {
             return HasWord(name, form, false, taken);
           });
  });
}

std::string WithNumbersApart(std::string_view text) {
  std::string spaced;
  for (const char c : text) {
    // Looks at the last character written, so "RR12" gets one blank before the 1 and none before
    // the 2, and "2a" stays whole.
    const bool begins_number =
        kernel::IsDigit(c) && !spaced.empty() && kernel::IsAnyLetter(spaced.back());
    (spaced += begins_number ? " " : "") += c;
  }
  return spaced;
}

std::vector<std::string> OtherSpellings(const settings::Habits& habits,
                                        const DDFBrenvikRecord& filters, std::string_view typed) {
  // "528, North Street" is 528 North Street.
  std::string text(typed.substr(0, kLongestKey));
  std::ranges::replace(text, ',', ' ');
  // Has to come before the blanks are collapsed, since it can leave two in a row.
  PartInitials(text);
  kernel::CollapseBlanks(text);
  text.resize(kernel::SkipBackWhile(text, text.size(), std::not_fn(kernel::IsAlnum)));
  SpellingList spellings(habits, filters, typed);
  spellings.AddAllOf(text);
  if (const std::string other = house_numbers::WithOtherNumber(habits, text); !other.empty()) {
    spellings.AddAllOf(other);
  }
  const size_t last = kernel::WordStart(text, text.size());
  // Ordinals are tried only if no letter stands before the last word: for "fif" or "12 fif", but
  // not for "main fif".
  if (!std::any_of(text.begin(), text.begin() + static_cast<ptrdiff_t>(last),
                   kernel::IsAnyLetter)) {
    for (const std::string& other : house_numbers::WithOrdinalCompleted(text)) spellings.Add(other);
  }
  // Guesses at an unfinished word come last and get only the places still free.
  spellings.AddCompleted(text);
  return spellings.Take();
}

}  // namespace typedown
