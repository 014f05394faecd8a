// A typed text, split into words once and then compared with the texts of many addresses. Scans ask
// it node by node, so nothing here allocates.
//
// What a person types seldom looks like the data: the last word may be unfinished, "12" means the
// house 12A too, "St" a Street, and "Köln", "Koln" and "Koeln" are one town.
#pragma once

#include <array>

#include "engine/datafiles/scans/charmap.h"
#include "engine/datafiles/scans/match.h"

namespace datafiles {

// Items under construction in an array of the caller.
struct MatchItems {
  explicit MatchItems(std::span<LL2MatchItem> array) : room(array) {}
  void Add(const LL2MatchItem& item) {
    if (count < room.size()) {
      room[count++] = item;
    } else {
      full = true;
    }
  }
  std::span<LL2MatchItem> All() const { return room.first(count); }

  std::span<LL2MatchItem> room;
  size_t count = 0;
  bool full = false;  // an item found no room
};

// The digits with which a word begins, or what stands before its first digit: "B" of "B12".
std::string_view WordHead(std::string_view word);

class SearchText {
 public:
  static constexpr size_t kMaxWords = 32;

  // The lists of the options must outlive it, the text need not.
  explicit SearchText(std::string_view text, const MatchOptions& options = {},
                      TextKind kind = TextKind::kSearch);
  SearchText(const SearchText&) = delete;  // its words point into it
  SearchText& operator=(const SearchText&) = delete;

  // False for a text that is too long to match anything.
  bool Usable() const { return usable_; }
  const MatchOptions& Options() const { return options_; }
  bool Admits(const DDFElementCode& code) const {
    return options_.elements.empty() || DDFElementInList(options_.elements, code);
  }
  size_t WordCount() const { return word_count_; }
  std::string_view Word(size_t index) const { return words_[index].text; }
  bool HasNumber(size_t index) const { return words_[index].number; }
  // One bit for each word.
  uint32_t AllWords() const { return static_cast<uint32_t>((uint64_t{1} << word_count_) - 1); }

  // A quick look, which spares most texts of a scan the closer one.
  bool MayFit(std::string_view text) const;
  // Adds an item for each stretch of the text that fits one of the level's elements. A range fits
  // only by the member that is chosen, or for which another level of the record stands.
  void MatchLevel(const LL2Data& data, uint16_t object, const LL2Level& level,
                  MatchItems& items) const;
  // The same for one element's text, whose position the caller adds.
  void MatchElement(const DDFElementCode& code, std::string_view text, MatchItems& items) const;

  // The words that items lie on, one bit for each.
  uint32_t WordsOf(const LL2MatchItem& item) const;
  uint32_t WordsOf(std::span<const LL2MatchItem> items) const;
  // Lets each word belong to the best of the items and marks the others as repeated. Returns the
  // words that are covered, one bit for each.
  uint32_t Choose(std::span<LL2MatchItem> items) const;

 private:
  struct SearchWord {
    std::string_view text;
    uint16_t from, to;  // in the text as it was passed
    bool number;        // holds a digit
    bool wildcards;
    bool unfinished;  // more letters may follow
    uint8_t alternative_count;
    std::string_view alternatives[4];  // words that it stands for, or that stand for it
  };
  // Consecutive words that fit consecutive words of a name.
  struct Run {
    size_t first, count;  // of the typed words
    uint32_t flags;
    uint16_t name;  // its number in the element's text

    bool IsBetterThan(const Run& other) const;
  };
  class Name;

  void PrepareWord(SearchWord& word);
  uint32_t FitWord(const SearchWord& word, std::string_view data, bool numbers) const;
  Run RunFrom(const Name& name, size_t place, size_t first, bool postcode) const;
  // For each typed word the best run that begins with it, over all names of the text.
  void FindRuns(uint16_t object, std::string_view text, std::span<Run> best) const;
  size_t BoxTypeBefore(size_t word, uint16_t tag) const;
  bool AddTemplateWords(const LL2RangeItem& item, std::string_view glued, Run& run) const;
  bool HasFractionBehind(const LL2Range& range, const LL2RangeItem& item, uint32_t member,
                         size_t word) const;
  void MatchNumbersWithin(std::string_view house, MatchItems& items) const;
  void MatchRange(const LL2Range& range, uint32_t only_member, MatchItems& items) const;
  LL2MatchItem MakeItem(const DDFElementCode& code, Run run) const;

  MatchOptions options_;
  bool without_zeros_;  // the typed numbers have lost their leading zeros
  char text_[1024];
  SearchWord words_[kMaxWords];
  size_t word_count_ = 0;
  bool usable_ = false;
  // For each first letter of a word that may fit, a bit for each second one.
  std::array<uint64_t, 64> beginnings_{};
};

}  // namespace datafiles
