#include "engine/settings/vocabulary.h"

#include <functional>

#include "kernel/program/language.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace settings {

// Anybody who reaches a server may save a row with thousands; each data set is opened with all.
constexpr size_t kMostForms = 100;

const WordKindName* WordKindOf(std::string_view name) {
  const auto* kind = std::ranges::find_if(
      kWordKinds, [&](const WordKindName& known) { return kernel::EqualNoCase(known.name, name); });
  return kind != std::end(kWordKinds) ? kind : nullptr;
}

bool Vocabulary::Before::IsBefore(const Word& a, const Word& b) {
  if (a.kind != b.kind) return a.kind < b.kind;
  return std::ranges::lexicographical_compare(a.text, b.text, {}, kernel::FoldUpper,
                                              kernel::FoldUpper);
}

void Vocabulary::Add(WordKind kind, std::string_view text) {
  std::vector<std::string_view> forms = kernel::Split(text, ',');
  std::erase(forms, std::string_view());  // "Sct.," has one form; an empty one would be everywhere
  if (forms.empty()) return;
  const WordRow* known = Find(kind, forms.front());
  const bool goes_on = known != nullptr && kernel::EqualFold(known->forms.front(), forms.front());
  const size_t place = goes_on ? static_cast<size_t>(known - rows_.data()) : rows_.size();
  if (!goes_on) rows_.push_back({kind, {}});

  WordRow& row = rows_[place];
  std::vector<std::string> others = std::exchange(row.forms, {forms.begin(), forms.end()});
  for (std::string& other : others) {
    const bool has_room = row.forms.size() < kMostForms;
    if (has_room && std::ranges::count(forms, other) == 0) row.forms.push_back(std::move(other));
  }
  const auto add = [&](std::string_view word) {
    row_of_.emplace(std::pair(kind, std::string(word)), place);
    marks_[static_cast<size_t>(kind)][PlaceOf(word.front())] |= MarkOf(word);
  };
  for (const std::string_view form : forms) {
    const std::string_view word = WithoutStop(form);
    if (word.empty()) continue;
    add(word);
    // Who lacks the letters types "Baeckerei", as the clients send it.
    if (kernel::HasAccents(word)) add(kernel::Fold(0, dialling::kGerman, word));
  }
}

const WordRow* Vocabulary::Look(WordKind kind, std::string_view word) const {
  const auto found = row_of_.find(Word{kind, word});
  return found != row_of_.end() ? &rows_[found->second] : nullptr;
}

const std::string& Vocabulary::InData(const WordRow& row) const {
  return short_in_data_[static_cast<size_t>(row.kind)] ? row.Short() : row.forms.front();
}

bool Vocabulary::HasEnding(WordKind kind, std::string_view word) const {
  for (size_t start = 1; start < word.size(); ++start) {
    if (Has(kind, word.substr(start))) return true;
  }
  return false;
}

const WordRow* Vocabulary::BegunBy(WordKind kind, std::string_view begun) const {
  begun = WithoutStop(begun);
  if (begun.empty() || MarksOf(kind, begun.front()) == 0) return nullptr;
  const auto found = row_of_.lower_bound(Word{kind, begun});
  const bool goes_on =
      found != row_of_.end() && found->first.first == kind &&
      found->first.second.size() >= begun.size() &&
      kernel::EqualFold(std::string_view(found->first.second).substr(0, begun.size()), begun);
  return goes_on ? &rows_[found->second] : nullptr;
}

std::string_view WithoutArticle(const Vocabulary& words, std::string_view name) {
  std::string_view rest = name;
  return words.Has(WordKind::kLeftOut, kernel::TakeWord(rest)) && !rest.empty() ? rest : name;
}

std::string_view WithoutCounty(std::string_view name) {
  for (const std::string_view word : {"County ", "Co.", "Co "}) {
    if (kernel::StartsWithNoCase(name, word)) return kernel::Trim(name.substr(word.size()));
  }
  return name;
}

bool NamesCounty(const Vocabulary& words, std::string_view text) {
  constexpr std::string_view kEnding = "shire";
  return words.Has(WordKind::kRegion, text) || WithoutCounty(text).size() < text.size() ||
         (text.size() > kEnding.size() &&
          kernel::EqualNoCase(text.substr(text.size() - kEnding.size()), kEnding));
}

bool NamesCompanyForm(const Vocabulary& words, std::string_view text) {
  // People put full stops and strokes between the letters, and blanks behind some.
  const auto is_form = [&](std::string_view form) {
    std::string letters(form);
    std::erase_if(letters, std::not_fn(kernel::IsAlnum));
    return words.Has(WordKind::kCompany, form) || words.Has(WordKind::kCompany, letters);
  };
  const auto is_other_word = [&](std::string_view word) {
    return kernel::HasAlnum(word) && !words.Has(WordKind::kAnd, word) && !is_form(word);
  };
  return kernel::HasAlnum(text) && (is_form(text) || !kernel::AnyWord(text, is_other_word));
}

}  // namespace settings
