// Writes the word index of a tree: WORD, WTXT, LIST, SKIP, POST, SPAN and SOFF.
//
// Searches count on it to be complete but for the members of ranges and for words that begin with a
// digit, in premises and PO boxes: those are found by walking.
#include <algorithm>

#include "engine/datafiles/scans/charmap.h"
#include "engine/datafiles/tree/words.h"
#include "kernel/program/language.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/sections.h"

namespace lldbuild {

using namespace datafiles;

namespace {

// One bit for each object number; AddText passes over texts of other objects.
constexpr unsigned kIndexedObjects = 1u << kPremise | 1u << kOrganisation | 1u << kStreet |
                                     1u << kPostcode | 1u << kPoBox | 1u << kPlace |
                                     1u << kCountry | 1u << kName;
// WordEntry keeps the length in a single byte.
constexpr size_t kMaxWordLength = 255;

// Calls add(word) for each word of each name of an element text, in every form in which a typed
// word may reach it: "Köln" as KOLN and KOELN, "A12/B07" as itself, without zeros and by its second
// part.
template <typename Add>
void ForEachWord(std::string_view text, Add add) {
  // Normalising can lengthen a text, as when an umlaut becomes two letters. Each pass overwrites
  // the buffer, so add gets a copy of the word.
  char form[2 * kMaxTextLength];
  auto add_forms = [&](std::string_view word) {
    if (word.empty() || word.size() > kMaxWordLength) return;
    add(std::string(word));
    if (word.find('0') != std::string_view::npos) add(WithoutLeadingZeros(word));
  };
  for (bool more = true; more;) {
    std::string_view name = FirstName(text);
    for (uint16_t language : {dialling::kEnglish, dialling::kGerman}) {
      // Without accents the German pass would only bring the English forms again.
      if (language == dialling::kGerman && !kernel::HasAccents(name)) break;
      std::string_view words(form, NormaliseFolded(name, TextKind::kData, language, form));
      for (std::string_view word : kernel::Split(words, ' ')) {
        add_forms(word);
        for (size_t i = 0; i < word.size(); ++i) {
          // Every hyphen or slash starts a further form that runs to the end of the word: A-B-C
          // also gives B-C and C.
          if (word[i] == '-' || word[i] == '/') add_forms(word.substr(i + 1));
        }
      }
    }
    // The last name reaches to the end of the text. Otherwise the name and the one character
    // behind it are cut off: 9 characters with a first name of 4 leave 4 for the next round.
    more = name.size() < text.size();
    text.remove_prefix(std::min(text.size(), name.size() + 1));
  }
}

// Three single bytes leave no padding, which lets AddWord compare elements with memcmp.
struct Element {
  uint8_t object, level, tag;
};

}  // namespace

// Gathers for each word the positions where it occurs, apart by element, and then writes them
// sorted by word. AddNode must see the nodes in ascending order; Write comes once at the end, as
// it gives its contents away.
class WordWriter {
 public:
  explicit WordWriter(const StoreTree& tree) : tree_(tree), text_words_(tree.texts_.size()) {}

  void AddNode(uint32_t position) {
    for (const StoreTree::Level& level : tree_.Levels(position)) {
      for (uint32_t i = 0; i < level.tag_count; ++i) {
        const StoredTag& tag = tree_.tags_[level.first_tag + i];
        AddText({level.object, level.number, tag.number}, tag.text, position);
      }
      if (level.more == StoreTree::kNoMore) continue;
      const StoreTree::More& more = tree_.more_[level.more];
      for (uint32_t i = 0; i < more.item_count; ++i) {
        AddItem(tree_.items_[more.first_item + i], position);
      }
    }
  }

  void Write(Sections& sections) {
    std::vector<uint32_t> order;
    for (uint32_t word = 0; word < lists_of_.size(); ++word) {
      // A word can be numbered and yet have no list, when AddWord turned down all its uses.
      if (!lists_of_[word].empty()) order.push_back(word);
    }
    std::sort(order.begin(), order.end(),
              [&](uint32_t a, uint32_t b) { return texts_[a] < texts_[b]; });
    std::vector<WordEntry> entries;
    std::vector<char> texts;
    for (uint32_t number : order) {
      std::vector<List>& lists = lists_of_[number];
      std::string_view text = texts_[number];
      WordEntry entry = {};
      entry.text = static_cast<uint32_t>(texts.size());
      entry.length = static_cast<uint8_t>(text.size());
      entry.list_count = static_cast<uint16_t>(lists.size());
      // Taken before WriteList appends to lists_, so it points at the word's first list.
      entry.first_list = static_cast<uint32_t>(lists_.size());
      texts.insert(texts.end(), text.begin(), text.end());
      for (const List& list : lists) {
        entry.position_count += static_cast<uint32_t>(list.positions.size());
        WriteList(list);
      }
      entries.push_back(entry);
      // Frees the positions of this word, so that they do not pile up beside the finished
      // postings.
      lists.clear();
    }
    sections.Add("WORD", std::move(entries));
    sections.Add("WTXT", std::move(texts));
    sections.Add("LIST", std::move(lists_));
    sections.Add("SKIP", std::move(skips_));
    sections.Add("POST", postings_.Take());
    sections.Add("SPAN", spans_.Take());
    sections.Add("SOFF", std::move(span_offsets_));
  }

 private:
  struct List {
    Element element;
    std::vector<uint32_t> positions;
  };

  uint32_t Number(std::string_view word) {
    uint32_t number = texts_.Add(word);
    // A new word gets the next number, which is the current size of lists_of_; the two grow
    // together.
    if (number == lists_of_.size()) lists_of_.emplace_back();
    return number;
  }

  void AddWord(const Element& element, uint32_t number, uint32_t position) {
    std::vector<List>& lists = lists_of_[number];
    bool premise = element.object == kPremise || element.object == kPoBox;
    // This depends on the element and cannot move to ForEachWord: the words of a text are kept
    // once for all its uses, and the same text may name a street elsewhere.
    if (premise && kernel::IsDigit(texts_[number].front())) return;
    auto list = std::find_if(lists.begin(), lists.end(), [&](const List& known) {
      return std::memcmp(&known.element, &element, sizeof element) == 0;
    });
    if (list == lists.end()) list = lists.insert(list, {element, {}});
    // Looking at the last position is enough to drop repeats, since a node is finished before the
    // next begins. A repeated word or an equal second form in one element thus counts once.
    if (list->positions.empty() || list->positions.back() != position) {
      list->positions.push_back(position);
    }
  }

  void AddText(const Element& element, uint32_t text, uint32_t position) {
    // Text 0 is the empty one.
    if (text == 0 || (kIndexedObjects >> element.object & 1) == 0) return;
    std::vector<uint32_t>& words = text_words_[text];
    if (words.empty()) {
      ForEachWord(tree_.texts_[text],
                  [&](const std::string& word) { words.push_back(Number(word)); });
    }
    for (uint32_t word : words) AddWord(element, word, position);
  }

  // The words around the members of a run.
  void AddItem(const StoredItem& item, uint32_t position) {
    for (const StoredTag& tag : std::span(tree_.tags_).subspan(item.tags.first, item.tags.count)) {
      AddText({item.object, item.level, static_cast<uint8_t>(item.tag + tag.number)}, tag.text,
              position);
    }
  }

  // Positions are written as distances from the one before. Positions 10, 12, 20 with ends 11, 30,
  // 21 give, within one skip interval, postings 0, 2, 8 and spans 1, 18, 10.
  void WriteList(const List& list) {
    ListEntry entry = {};
    entry.object = list.element.object;
    entry.level = list.element.level;
    entry.tag = list.element.tag;
    entry.position_count = static_cast<uint32_t>(list.positions.size());
    entry.offset = postings_.Size();
    entry.first_skip = static_cast<uint32_t>(skips_.size());
    uint32_t before = 0, end = 0;
    for (size_t i = 0; i < list.positions.size(); ++i) {
      uint32_t position = list.positions[i];
      if (i % kSkipInterval == 0) {
        // A skip entry holds the full position and the place in the postings counted from the
        // start of the list. The distance then restarts at 0, so reading can begin here.
        // span_offsets_ gets one entry for each skip, counted from the start of all spans.
        skips_.push_back({position, static_cast<uint32_t>(postings_.Size() - entry.offset)});
        span_offsets_.push_back(static_cast<uint32_t>(spans_.Size()));
        before = position;
      }
      // The end is the furthest of all positions so far, not just this node's: 20 lies below 12,
      // whose subtree reaches to 30, hence 10. It is not reset at a skip, so earlier subtrees that
      // reach further still count.
      end = std::max(end, tree_.Node(position).end);
      WriteV(spans_, end - position);
      WriteV(postings_, position - before);
      before = position;
    }
    lists_.push_back(entry);
  }

  const StoreTree& tree_;
  std::vector<std::vector<uint32_t>> text_words_;  // by number of the text; filled at its first use
  TextTable texts_;                                // the words
  std::vector<std::vector<List>> lists_of_;        // by number of the word
  std::vector<ListEntry> lists_;
  std::vector<SkipEntry> skips_;
  std::vector<uint32_t> span_offsets_;
  ByteWriter postings_, spans_;
};

void AddWordSections(const StoreTree& tree, Sections& sections) {
  WordWriter words(tree);
  // Ascending positions keep the distances in WriteList from going below zero.
  for (uint32_t position = tree.First(); position < tree.End(); ++position) words.AddNode(position);
  words.Write(sections);
}

}  // namespace lldbuild
