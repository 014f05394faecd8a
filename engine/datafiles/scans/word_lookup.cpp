#include "engine/datafiles/scans/word_lookup.h"

#include "kernel/text/characters.h"

namespace datafiles {
namespace {

// Whether one of the names of boxes has the word; it then says nothing of where a box is.
bool IsBoxWord(std::string_view word, std::span<const std::string> types) {
  constexpr std::string_view kBoxWords[] = {"PO", "BOX", "POBOX"};
  if (std::ranges::find(kBoxWords, word) != std::end(kBoxWords)) return true;
  return std::ranges::any_of(types, [&](std::string type) {
    LL2NormaliseText(type, TextKind::kData);
    return (" " + type + " ").find(" " + std::string(word) + " ") != std::string::npos;
  });
}

std::string_view BeforeStar(std::string_view word) { return word.substr(0, word.find('*')); }

}  // namespace

bool CanLookUp(const SearchText& text, size_t word) {
  // A typing error can be in any letter, a wildcard can be anything; only a last "*" is harmless.
  std::string_view letters = BeforeStar(text.Word(word));
  return text.Options().word_tolerance == 0 && letters.size() > 1 && !kernel::IsDigit(letters[0]) &&
         letters.find('?') == std::string_view::npos &&
         !IsBoxWord(letters, text.Options().po_box_types);
}

KXStatus WordHits::AddLists(const WordIndex& index, const SearchText& text, std::string_view form,
                            bool beginnings) {
  std::span<const WordEntry> words;
  KXStatus status = index.Find(form, beginnings, &words);
  lists_.reserve(lists_.size() + words.size());
  for (size_t i = 0; i < words.size() && status == 0; ++i) {
    std::span<const ListEntry> lists;
    status = index.Lists(words[i], &lists);
    for (const ListEntry& list : lists) {
      if (!text.Admits({list.object, list.level, list.tag})) continue;
      lists_.emplace_back(index, list);
      position_count_ += list.position_count;
    }
  }
  return status;
}

KXStatus WordHits::LookUp(const WordIndex& index, const SearchText& text, size_t word) {
  KXStatus status = 0;
  auto add = [&](std::string_view form, bool beginnings) {
    if (status == 0) status = AddLists(index, text, form, beginnings);
  };
  std::string_view typed = text.Word(word), letters = BeforeStar(typed);
  bool unfinished = word + 1 == text.WordCount() && !text.Options().whole_words;
  // A number also fits what goes on behind it: "A12" the words A12B and A12-14.
  add(letters, unfinished || letters != typed || text.HasNumber(word));
  if (text.HasNumber(word)) {
    if (std::string plain = WithoutLeadingZeros(letters); plain != letters) add(plain, true);
    add(WordHead(letters), false);  // "B3" may be a member of the run B1 to B9
  }
  for (const Abbreviation& pair : text.Options().abbreviations) {
    if (pair.brief == typed) add(pair.full, false);
    if (pair.full == typed) add(pair.brief, false);
  }
  return status;
}

KXStatus WordHits::Begin(uint32_t position) {
  for (Postings& list : lists_) {
    RETURN_IF_ERROR(list.SkipTo(position));
    heap_.push_back({list.Position(), list.End(), static_cast<uint32_t>(heap_.size())});
  }
  std::ranges::sort(heap_, {}, &Place::position);
  return 0;
}

KXStatus WordHits::Advance(uint32_t position) {
  while (heap_.front().end <= position) {
    Place moved = heap_.front();
    Postings& list = lists_[moved.list];
    RETURN_IF_ERROR(list.Reach(position));
    moved = {list.Position(), list.End(), moved.list};
    // It mostly stays at the top, or near it: quicker than to take it out and put it back.
    size_t place = 0;
    for (size_t child = 1; child < heap_.size(); place = child, child = 2 * child + 1) {
      if (child + 1 < heap_.size() && heap_[child + 1].position < heap_[child].position) ++child;
      if (moved.position <= heap_[child].position) break;
      heap_[place] = heap_[child];
    }
    heap_[place] = moved;
  }
  return 0;
}

}  // namespace datafiles
