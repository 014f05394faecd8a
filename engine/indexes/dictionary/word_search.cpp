// The trie is walked depth first. For the letters read so far the walk knows, for each number of
// differences, how much of the pattern they can stand for: one set of bits for each number, in
// which bit i means the pattern's first i characters. With the pattern "high", the letters "hg" are
// nothing without a difference, and "h", "hi" or "hig" with one. A letter costs a few operations
// for each set, and a branch is left when all its sets are empty.
#include "engine/indexes/dictionary/word_search.h"

#include <algorithm>
#include <bitset>
#include <utility>

#include "kernel/error.h"

namespace dictionary {
namespace {

// More letters save more, and are common to fewer patterns.
constexpr size_t kLongestStart = 7;

KXStatus Damaged() { return KXReportError(kDamaged, "BKS: In DecompressNumber"); }

// A node, and how many of a pattern's letters lead to it.
struct Descent {
  size_t node = 0, letters = 0;
  bool fits = true;  // else no word has more than these letters
};

// Where nothing may differ only one letter can follow, up to the first wildcard or the end of a
// name that may lack its type. Most texts that are looked up are no word, which shows on this way.
KXStatus FollowPlainLetters(const Trie& trie, const WordPattern& pattern, Pace& pace,
                            Descent* descent) {
  if (pattern.differences > 0) return 0;
  const auto ends_plain = [&](char c) {
    return c == '*' || c == '?' || (c == kSeparator && pattern.with_reserve);
  };
  const std::string_view letters(pattern.text.begin(),
                                 std::ranges::find_if(pattern.text, ends_plain));
  if (!letters.empty() && !trie.starts.empty()) {
    RETURN_IF_ERROR(pace.Step());
    const size_t start = trie.starts[trie.alphabet.CodeOf(letters.front())];
    descent->fits = start > 0;
    if (!descent->fits) return 0;
    *descent = {start, 1};
  }
  while (descent->letters < letters.size()) {
    const std::string_view rest = letters.substr(descent->letters);
    BKSTrieNode node(trie, descent->node);
    if (!node.Ok()) return Damaged();
    RETURN_IF_ERROR(pace.Step());
    unsigned child = 0, taken = 1;
    if (node.IsChain()) {
      taken = node.Size();
      unsigned same = 0;
      while (same < std::min<size_t>(taken, rest.size()) &&
             node.Code(same) == trie.alphabet.CodeOf(rest[same])) {
        ++same;
      }
      descent->fits = same == std::min<size_t>(taken, rest.size());
      if (!descent->fits) descent->letters += same;
    } else {
      child = node.Find(rest.front());
      descent->fits = child < node.Size();
    }
    const bool goes_on = descent->fits && taken <= rest.size() && node.Children() > 0;
    if (!goes_on) return 0;
    *descent = {node.ReadChild(child), descent->letters + taken};
    if (!node.Ok()) return Damaged();
  }
  return 0;
}

// The word that is the text to the letter, at the end of its descent.
KXStatus FindWhole(const Trie& trie, std::string_view text, const Descent& descent,
                   std::vector<FoundWord>* found) {
  BKSTrieNode node(trie, descent.node);
  const size_t rest = text.size() - descent.letters;
  const bool ends_chain = node.IsChain() && node.Children() == 0 && node.Size() == rest;
  if (ends_chain || (rest == 0 && node.EndsWord())) {
    const uint32_t data = ends_chain ? node.NextData() : node.Data();
    found->push_back({data, 0, static_cast<uint16_t>(text.size())});
  }
  return node.Ok() ? 0 : Damaged();
}

template <size_t kBits>
class TrieWalk {
 public:
  TrieWalk(const Trie& trie, const WordPattern& pattern, Pace& pace, std::vector<FoundWord>& found)
      : trie_(trie),
        pace_(pace),
        found_(found),
        separator_(trie.alphabet.CodeOf(kSeparator)),
        differences_(std::min(pattern.differences, kMostDifferences)),
        name_differences_(std::min(pattern.name_differences, differences_)),
        nodes_left_(trie.bytes.size()) {
    std::string text;
    for (const char c : pattern.text) {
      if (c == '*') {
        open_.set(text.size());
      } else {
        text += c;
      }
    }
    length_ = text.size();
    whole_ = ~(~Bits() << (length_ + 1));
    Bits wildcards;
    for (size_t i = 0; i < length_; ++i) {
      (text[i] == '?' ? wildcards : places_[trie.alphabet.CodeOf(text[i])]).set(i + 1);
    }
    has_wildcards_ = wildcards.any();
    for (unsigned code = 0; has_wildcards_ && code < Alphabet::kNoCode; ++code) {
      places_[code] |= wildcards;
    }
    const size_t name_length = std::min(text.find(kSeparator), length_);
    if (pattern.with_reserve && name_length > 0) name_end_.set(name_length);
    start_length_ = std::min(name_length, kLongestStart);
  }

  using State = WalkState<kBits>;
  using Nodes = std::vector<std::pair<size_t, State>>;

  KXStatus Run(const Descent& descent = {}) {
    State start;
    start.letters = static_cast<unsigned>(descent.letters);
    Bits reached = Bits(1) << descent.letters;
    for (unsigned d = 0; d <= differences_; ++d, reached |= reached << 1) {
      start.reached[d] = reached & whole_;
    }
    return Visit(descent.node, start);
  }

  // The same in two steps. Up to the end of its first letters a walk does not depend on what
  // follows them, unless the differences reach beyond it at once. "?" would lead to too many nodes.
  size_t StartLength() const {
    const bool can_part = differences_ > 0 && start_length_ > differences_ && !has_wildcards_;
    return can_part ? start_length_ : 0;
  }
  KXStatus FindStart(Nodes* nodes) {
    start_nodes_ = nodes;
    const KXStatus status = Run();
    start_nodes_ = nullptr;
    return status;
  }
  KXStatus RunFrom(const Nodes& nodes) {
    for (const auto& [offset, state] : nodes) RETURN_IF_ERROR(Visit(offset, state));
    return 0;
  }

 private:
  using Bits = std::bitset<kBits>;
  static constexpr unsigned kLongestWord = 2 * kLongestTerm;

  // Both return whether a word can still be found. The two states may be the same.
  bool Advance(const State& from, unsigned code, State& to) const {
    to.is_reserve = from.is_reserve ||
                    (code == separator_ && (from.reached[name_differences_] & name_end_).any());
    return Follow(from, places_[code], to);
  }
  bool Follow(const State& from, const Bits& fitting, State& to) const {
    to.letters = from.letters + 1;
    Bits by_one_more;
    for (unsigned d = 0; d <= differences_; ++d) {
      const Bits before = from.reached[d];
      const Bits now = (before << 1 & fitting) | (before & open_) | by_one_more;
      by_one_more = (before | (before | now) << 1) & whole_;
      to.reached[d] = now;
    }
    return to.is_reserve || to.reached[differences_].any();
  }

  void Record(const State& state, uint32_t data) {
    const auto length = static_cast<uint16_t>(state.letters);
    for (uint16_t d = 0; d <= differences_; ++d) {
      if (state.reached[d][length_]) return found_.push_back({data, d, length});
    }
    if (state.is_reserve) found_.push_back({data, BKSTermMatch::kReserve, length});
  }

  KXStatus Visit(size_t offset, const State& state) {
    RETURN_IF_ERROR(pace_.Step((1 + differences_) * kBits / kMachineWord));
    BKSTrieNode node(trie_, offset);
    // A tree has fewer nodes than bytes; more are met only where branches run together.
    if (!node.Ok() || nodes_left_-- == 0 || state.letters > kLongestWord) return Damaged();
    if (EndsStart(state)) return KeepNode(offset, state);
    if (node.EndsWord()) Record(state, node.Data());
    return node.IsChain() ? VisitChain(offset, node, state) : VisitBranch(node, state);
  }

  bool EndsStart(const State& state) const {
    return start_nodes_ != nullptr && state.reached[differences_][start_length_];
  }
  KXStatus KeepNode(size_t offset, const State& state) {
    start_nodes_->emplace_back(offset, state);
    return 0;
  }

  KXStatus VisitChain(size_t offset, BKSTrieNode& node, const State& before) {
    State state;
    for (unsigned i = 0; i < node.Size(); ++i) {
      if (!Advance(i == 0 ? before : state, node.Code(i), state)) return 0;
      // Only a whole chain can be read again.
      if (EndsStart(state)) return KeepNode(offset, before);
    }
    if (node.Children() == 0) {
      Record(state, node.NextData());
      return node.Ok() ? 0 : Damaged();
    }
    const size_t child = node.ReadChild(0);
    return node.Ok() ? Visit(child, state) : Damaged();
  }

  KXStatus VisitBranch(BKSTrieNode& node, const State& before) {
    // Most letters fit nowhere in the pattern, and these all lead to one state.
    State misfit, fit;
    misfit.is_reserve = before.is_reserve;
    const bool takes_misfits = Follow(before, {}, misfit);
    const Bits next = before.reached[differences_] << 1;
    const auto is_misfit = [&](unsigned code) {
      return code != separator_ && (next & places_[code]).none();
    };
    struct Branch {
      uint8_t number, code;
    };
    std::array<Branch, kMostChildren> followed;
    unsigned count = 0;
    node.ForEachCode([&](unsigned number, unsigned code) {
      if (takes_misfits || !is_misfit(code)) {
        followed[count++] = {static_cast<uint8_t>(number), static_cast<uint8_t>(code)};
      }
      return true;
    });
    if (count == 0) return 0;

    std::array<size_t, kMostChildren> children;
    const size_t end = node.ReadChildren(children);
    if (!node.Ok()) return Damaged();
    for (const auto& [number, code] : std::span(followed).first(count)) {
      const bool fits = !is_misfit(code);
      if (fits && !Advance(before, code, fit)) continue;
      RETURN_IF_ERROR(Visit(end + children[number], fits ? fit : misfit));
    }
    return 0;
  }

  const Trie& trie_;
  Pace& pace_;
  std::vector<FoundWord>& found_;
  const unsigned separator_;  // its code
  const unsigned differences_, name_differences_;
  size_t nodes_left_;
  size_t length_ = 0, start_length_ = 0;
  Nodes* start_nodes_ = nullptr;                    // keeps the nodes at which the walk is to end
  std::array<Bits, Alphabet::kNoCode + 1> places_;  // where a character fits the pattern, by code
  Bits whole_, open_, name_end_;
  bool has_wildcards_ = false;
};

}  // namespace

KXStatus FindWords(const Trie& trie, const WordPattern& pattern, Pace& pace,
                   std::vector<FoundWord>* found) {
  if (trie.bytes.empty() || pattern.text.size() > kLongestTerm) return 0;
  Descent descent;
  RETURN_IF_ERROR(FollowPlainLetters(trie, pattern, pace, &descent));
  if (!descent.fits) return 0;
  const bool is_plain = pattern.differences == 0 && !pattern.with_reserve &&
                        pattern.text.find_first_of("*?") == std::string_view::npos;
  if (is_plain) return FindWhole(trie, pattern.text, descent, found);
  return pattern.text.size() < kMachineWord
             ? TrieWalk<kMachineWord>(trie, pattern, pace, *found).Run(descent)
             : TrieWalk<kLongestTerm + 1>(trie, pattern, pace, *found).Run(descent);
}

KXStatus CountKnownLetters(const Trie& trie, std::string_view text, Pace& pace, size_t* letters) {
  Descent descent;
  if (!trie.bytes.empty()) RETURN_IF_ERROR(FollowPlainLetters(trie, {text}, pace, &descent));
  *letters = descent.fits ? text.size() : descent.letters;
  return 0;
}

KXStatus RecentWords::Walk(const Trie& trie, const WordPattern& pattern, Pace& pace) {
  const bool has_start = pattern.differences > 0 && pattern.text.size() < kMachineWord;
  if (!has_start || trie.bytes.empty()) return FindWords(trie, pattern, pace, &found_);

  TrieWalk<kMachineWord> walk(trie, pattern, pace, found_);
  const std::string_view letters = pattern.text.substr(0, walk.StartLength());
  const bool is_known = start_.trie == trie.bytes.data() && start_.letters == letters &&
                        start_.differences == pattern.differences;
  if (letters.empty()) return walk.Run();
  if (is_known) {
    RETURN_IF_ERROR(pace.Step(start_.steps));
  } else {
    start_ = {};
    const size_t before = pace.Steps();
    RETURN_IF_ERROR(walk.FindStart(&start_.nodes));
    start_.trie = trie.bytes.data();
    start_.letters = letters;
    start_.differences = pattern.differences;
    start_.steps = pace.Steps() - before;
  }
  return walk.RunFrom(start_.nodes);
}

KXStatus RecentWords::Find(const Trie& trie, const WordPattern& pattern, Pace& pace,
                           std::span<const FoundWord>* words) {
  slots_.resize(kSlots);
  // The same word may be looked up among the names and among their types.
  const size_t hash = std::hash<std::string_view>()(pattern.text) + pattern.differences +
                      std::hash<const uint8_t*>()(trie.bytes.data());
  Slot& slot = slots_[hash % kSlots];
  if (slot.trie == trie.bytes.data() && slot.text == pattern.text &&
      slot.differences == pattern.differences && slot.with_reserve == pattern.with_reserve &&
      slot.name_differences == pattern.name_differences) {
    *words = slot.words;
    const bool is_paid = slot.work != 0 && slot.work == pace.WorkNumber();
    slot.work = pace.WorkNumber();
    return is_paid ? 0 : pace.Step(slot.steps);
  }
  found_.clear();
  const size_t before = pace.Steps();
  RETURN_IF_ERROR(Walk(trie, pattern, pace));
  *words = found_;
  const size_t steps = pace.Steps() - before;
  if (steps > kQuicklyFound && found_.size() <= kMostWords) {
    slot = {trie.bytes.data(),
            std::string(pattern.text),
            pattern.differences,
            pattern.with_reserve,
            pattern.name_differences,
            found_,
            steps,
            pace.WorkNumber()};
  }
  return 0;
}

void RecentWords::LetGo() {
  if (start_.nodes.size() > kMostWords) start_ = {};
  if (found_.capacity() > kMostKept) found_ = std::vector<FoundWord>();  // {} would keep its room
}

}  // namespace dictionary
