#include "engine/datafiles/word_lookup.h"

#include <algorithm>

#include "kernel/characters.h"

namespace datafiles {
namespace {

bool LaterFirst(const Postings& a, const Postings& b) { return a.Position() > b.Position(); }

// Whether one of the names of boxes has the word; it then says nothing of where a box is.
bool IsBoxWord(std::string_view word, std::span<const std::string> types) {
  constexpr std::string_view kBoxWords[] = {"P", "O", "PO", "BOX", "POBOX"};
  if (std::find(std::begin(kBoxWords), std::end(kBoxWords), word) != std::end(kBoxWords))
    return true;
  return std::any_of(types.begin(), types.end(), [&](std::string type) {
    LL2NormaliseText(type, TextKind::kData);
    return (" " + type + " ").find(" " + std::string(word) + " ") != std::string::npos;
  });
}

}  // namespace

WordHits::WordHits(const JoinedTree::Part& part, const WordLists& word) {
  postings_.reserve(word.lists.size());
  for (const ListEntry* list : word.lists) postings_.emplace_back(part.words, *list);
}

KXStatus WordHits::SkipTo(uint32_t position, uint32_t* found) {
  *found = kNoPosition;
  if (!started_) {
    for (Postings& list : postings_) {
      KXStatus status = list.SkipTo(position);
      if (status != 0) return status;
    }
    std::make_heap(postings_.begin(), postings_.end(), LaterFirst);
    started_ = true;
  }
  while (!postings_.empty() && postings_.front().Position() < position) {
    std::pop_heap(postings_.begin(), postings_.end(), LaterFirst);
    KXStatus status = postings_.back().SkipTo(position);
    if (status != 0) return status;
    std::push_heap(postings_.begin(), postings_.end(), LaterFirst);
  }
  if (!postings_.empty()) *found = postings_.front().Position();
  return 0;
}

WordLookup::WordLookup(const SearchText& text, const MatchOptions& options)
    : text_(text), options_(options) {
  for (size_t word = 0; word < text.WordCount(); ++word) {
    if (CanLookUp(text.Word(word))) words_ |= uint32_t{1} << word;
  }
}

bool WordLookup::CanLookUp(std::string_view word) const {
  // A typing error can be in any letter, a wildcard can be anything; only a last "*" is harmless.
  std::string_view letters = word.substr(0, word.find('*'));
  return options_.word_tolerance == 0 && letters.size() > 1 && !kernel::IsDigit(letters[0]) &&
         letters.find('?') == std::string_view::npos && !IsBoxWord(letters, options_.po_box_types);
}

void WordLookup::AddLists(const JoinedTree::Part& part, std::string_view form, bool beginnings,
                          WordLists* found) const {
  for (const WordEntry& word : part.words.Find(form, beginnings)) {
    for (const ListEntry& list : part.words.Lists(word)) {
      DDFElementCode code{list.object, list.level, list.tag};
      if (!options_.elements.empty() && !DDFElementInList(options_.elements, code)) continue;
      found->lists.push_back(&list);
      found->positions += list.position_count;
    }
  }
}

const WordLists& WordLookup::Find(const JoinedTree::Part& part, size_t word) {
  for (const auto& known : known_) {
    if (known->part == &part && known->word == word) return known->lists;
  }
  known_.push_back(std::make_unique<Known>(Known{&part, word, {}}));
  WordLists& lists = known_.back()->lists;
  std::string_view typed = text_.Word(word), letters = typed.substr(0, typed.find('*'));
  // A number also fits what goes on behind it: "A12" the words A12B and A12-14.
  bool unfinished = word + 1 == text_.WordCount() && !options_.whole_words;
  bool beginnings = unfinished || letters.size() < typed.size() || text_.HasNumber(word);
  AddLists(part, WithoutLeadingZeros(letters), beginnings, &lists);
  for (const Abbreviation& pair : options_.abbreviations) {
    if (pair.brief == typed) AddLists(part, pair.full, false, &lists);
    if (pair.full == typed) AddLists(part, pair.brief, false, &lists);
  }
  return lists;
}

}  // namespace datafiles
