// Scans for several texts at once, each with elements of its own: the premise texts of a whole
// address below the street that was found for it.
#include <algorithm>

#include "engine/datafiles/messages.h"
#include "engine/datafiles/scans/node_fit.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/datafiles/scans/scan_hit.h"
#include "engine/datafiles/scans/scan_memory.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/tree/tree_walk.h"
#include "kernel/error.h"

namespace datafiles {
namespace {

constexpr uint32_t kTextsProgressInterval = 64;
constexpr size_t kMostTexts = 32;  // a bit for each
// Stands in for an element list that is present but empty, so that such a text is tried against
// postcodes alone.
constexpr DDFElementCode kPostcodesOnly[] = {{kPostcode, kAnyElement, kAnyElement}};

// Each stretch is handled in two steps: a walk gathers the nodes where some text fits, then the
// lowest of these are reported together with the delivery points below them. During the walk fit_
// calls back into TextsThatFit and FitsLevel. Its lambdas hold `this`, so an object has to stay
// where it was built.
class ScanTexts {
 public:
  ScanTexts(const LL2MultiScanRequest& request, ScanMemory& memory)
      : tree_(request.search->Tree()),
        request_(request),
        count_calls_([this](uint32_t, uint32_t end) {
          // The first argument is dropped: the caller gets a count of calls that runs on through
          // the whole scan. Without a callback the answer is 0, which lets the scan go on.
          return request_.progress ? request_.progress(++calls_, end) : 0;
        }),
        progress_(count_calls_, kTextsProgressInterval),
        memory_(memory),
        fit_(
            memory, [this](auto& code, auto text) { return TextsThatFit(code, text); },
            [this](auto object, auto& level) { return FitsLevel(object, level); }) {
    // Texts past the 32nd are left out, because TextsThatFit answers with one bit of a uint32_t
    // for each.
    for (const LL2ScanText& text :
         request.texts.first(std::min(request.texts.size(), kMostTexts))) {
      MatchOptions options;
      if (text.elements.has_value()) {
        // A missing list leaves the default of the options in place, which is not the same as an
        // empty list.
        options.elements = text.elements->empty() ? std::span(kPostcodesOnly) : *text.elements;
      }
      options.po_box_types = request.po_box_types;
      options.abbreviations = request.abbreviations;
      options.whole_words = true;
      // A slot is made only where the memory has none yet; an existing one is filled anew. Each
      // text sits behind its own pointer because its words point into its own buffer, so it must
      // not move when the vector grows.
      if (memory.texts.size() == text_count_) {
        memory.texts.push_back(std::make_unique<std::optional<SearchText>>());
      }
      texts_[text_count_] = &memory.texts[text_count_]->emplace(text.text, options);
      ++text_count_;
    }
    memory.stop_words.assign(request.stop_words.begin(), request.stop_words.end());
    // Judged compares these with the typed words as plain strings, so they need normalising too.
    for (std::string& word : memory.stop_words) LL2NormaliseText(word, TextKind::kSearch);
  }

  KXStatus Run() {
    return VisitStretchesBelow(
        tree_, request_.start,
        [this](const Stretch& stretch, const Anchors&) { return ScanStretch(stretch); });
  }

 private:
  // An element's item as it counts here, or without kind bits when it does not.
  LL2MatchItem Judged(const SearchText& text, LL2MatchItem item) const;
  uint32_t TextsThatFit(const DDFElementCode& code, std::string_view element) const;
  bool FitsLevel(uint16_t object, const LL2Level& level) const;
  KXStatus ScanStretch(const Stretch& stretch);
  KXStatus ReportBelow(const JoinedTree::Part& part, uint32_t own);
  KXStatus Report(const JoinedTree::Part& part, uint32_t own, bool leaf);
  LL2MatchItem BestItem(const LL2Data& data, uint16_t object, const LL2Level& level,
                        std::string_view* typed) const;

  const JoinedTree& tree_;
  const LL2MultiScanRequest& request_;
  uint32_t calls_ = 0;
  // Has to be declared before progress_, which is built from it: members are initialised in the
  // order of declaration.
  LL2Progress count_calls_;
  ProgressCount progress_;
  ScanMemory& memory_;
  NodeFit fit_;
  std::array<const SearchText*, kMostTexts> texts_ = {};
  size_t text_count_ = 0;
};

LL2MatchItem ScanTexts::Judged(const SearchText& text, LL2MatchItem item) const {
  DDFElementCode code{item.object, item.level, item.tag};
  auto is_in = [&](std::span<const DDFElementCode> list) { return DDFElementInList(list, code); };
  bool counts = true;
  // Less than a whole fit is refused for the elements in no_partial_elements and, where it rests
  // on a number alone, for those in textual_elements too.
  if ((item.flags & kMatchWhole) == 0) {
    counts = !is_in(request_.no_partial_elements) &&
             ((item.flags & kMatchNumberOnly) == 0 || !is_in(request_.textual_elements));
  }
  if ((item.flags & kMatchInexact) != 0) counts = counts && is_in(request_.abbreviation_elements);
  // Stays true when the item covers no complete word, so an item of that sort is dropped as well.
  bool only_stop_words = true;
  uint32_t words = text.WordsOf(item);
  for (size_t word = 0; word < text.WordCount(); ++word) {
    if ((words >> word & 1) == 0) continue;
    bool stop = std::ranges::count(memory_.stop_words, text.Word(word)) != 0;
    only_stop_words = only_stop_words && stop;
  }
  if (!counts || only_stop_words) {
    // Only the kind bits go; start, length and the other flags stay. The callers here test the
    // kind bits to see whether an item counts.
    item.flags &= ~kMatchKinds;
  } else if ((item.flags & kMatchBeginning) != 0 && (item.flags & kMatchWhole) == 0) {
    item.flags ^= kMatchBeginning | kMatchWords;  // all typed words are complete ones
  }
  return item;
}

// Bit i of the result stands for texts_[i]: when the first and the third text fit, the result is 1
// | 4 = 5.
uint32_t ScanTexts::TextsThatFit(const DDFElementCode& code, std::string_view element) const {
  uint32_t texts = 0;
  for (size_t i = 0; i < text_count_; ++i) {
    MatchItems items(memory_.found);
    texts_[i]->MatchElement(code, element, items);
    for (const LL2MatchItem& item : items.All()) {
      if ((Judged(*texts_[i], item).flags & kMatchKinds) != 0) texts |= uint32_t{1} << i;
    }
  }
  return texts;
}

bool ScanTexts::FitsLevel(uint16_t object, const LL2Level& level) const {
  std::string_view typed;
  return (BestItem(memory_.node, object, level, &typed).flags & kMatchKinds) != 0;
}

// The item of the text that fits the level best; without kind bits when none does.
LL2MatchItem ScanTexts::BestItem(const LL2Data& data, uint16_t object, const LL2Level& level,
                                 std::string_view* typed) const {
  LL2MatchItem best = PathItem(object, level);
  auto is_better = [&](const LL2MatchItem& item) {
    if ((item.flags & kMatchKinds) == 0) return false;
    bool whole = (item.flags & kMatchWhole) != 0, best_whole = (best.flags & kMatchWhole) != 0;
    // A whole fit of 4 characters beats a partial one of 11. Between two of the same sort the
    // longer wins, and on a tie the earlier text keeps its place.
    return (best.flags & kMatchKinds) == 0 ||
           (whole != best_whole ? whole : item.length > best.length);
  };
  for (size_t i = 0; i < text_count_; ++i) {
    MatchItems items(memory_.found);
    texts_[i]->MatchLevel(data, object, level, items);
    for (const LL2MatchItem& item : items.All()) {
      LL2MatchItem judged = Judged(*texts_[i], item);
      if (!is_better(judged)) continue;
      best = judged;
      *typed = request_.texts[i].text.substr(item.start, item.length);
    }
  }
  return best;
}

// Reports the matched nodes of one set's stretch that have no matched node below them.
KXStatus ScanTexts::ScanStretch(const Stretch& stretch) {
  const JoinedTree::Part& part = *stretch.part;
  std::vector<uint32_t>& matched = memory_.matched;
  // Matches are gathered before anything is reported, since whether a node is the lowest one shows
  // only once the next match is known.
  matched.clear();
  KXStatus status = WalkStretch(
      stretch, progress_, [](auto&, uint32_t, PathState*) { return 0; },
      [&](uint32_t own, PathState*) {
        uint32_t texts = 0;
        KXStatus found = fit_.Find(part, own, &texts);
        if (texts != 0) matched.push_back(own);
        return found;
      });
  // With matches at 10 (end 20), 15 (end 18) and 19, node 10 is passed over because 15 lies below
  // it, while 15 and 19 are reported. A failed walk leaves status set, and then nothing is
  // reported.
  for (size_t i = 0; i < matched.size() && status == 0; ++i) {
    // Nodes stand before all that is below them.
    bool deeper = i + 1 < matched.size() && matched[i + 1] < part.store.Node(matched[i]).end;
    if (!deeper) status = ReportBelow(part, matched[i]);
  }
  return status;
}

KXStatus ScanTexts::ReportBelow(const JoinedTree::Part& part, uint32_t own) {
  const NodeEntry& node = part.store.Node(own);
  bool leaf = (node.flags & kLevelDeliveryPoint) != 0;
  KXStatus status = Report(part, own, leaf);
  // `end` is the first node that is no longer below this one. A delivery point is reported once,
  // by the call above, and the loop is skipped for it.
  for (uint32_t below = own + 1; !leaf && below < node.end && status == 0; ++below) {
    status = progress_.Add(below, node.end);
    if (status == 0 && (part.store.Node(below).flags & kLevelDeliveryPoint) != 0) {
      status = Report(part, below, true);
    }
  }
  return status;
}

KXStatus ScanTexts::Report(const JoinedTree::Part& part, uint32_t own, bool leaf) {
  // `own` counts within the part, whereas the tree and the levels' dwPos count across all joined
  // parts.
  uint32_t position = own + part.shift;
  RETURN_IF_ERROR(tree_.ReadData(position, request_.start, memory_.record, &memory_.data));
  std::string_view text;
  memory_.items.clear();
  ForEachPathLevel(memory_.data, request_.start, [&](uint16_t object, const LL2Level& level) {
    std::string_view typed;
    memory_.items.push_back(BestItem(memory_.data, object, level, &typed));
    // The first of the node's own levels with a fit supplies the text that is handed on.
    if (level.dwPos == position && text.empty()) text = typed;
  });
  // Of the node's own levels those that fit go first: callers judge the node by the first one.
  // std::stable_partition would allocate for every hit.
  auto fitting_end = memory_.items.begin();
  // Own levels A, B, C of which B and C fit become B, C, A. The loop ends at the first item of
  // another position, so it relies on the node's own levels standing in front.
  for (auto item = fitting_end; item != memory_.items.end() && item->position == position; ++item) {
    if ((item->flags & kMatchKinds) != 0) std::rotate(fitting_end++, item, item + 1);
  }
  std::string_view member = ChooseFoundMembers(memory_.data, memory_.items);
  bool in_range = !memory_.items.empty() && memory_.items[0].member != kNoMember;
  // Items and data lie in memory that the next report overwrites, so a receiver must copy what it
  // wants to keep. An answer other than 0 ends the scan.
  return request_.callback({memory_.items, in_range ? member : text, leaf, &memory_.data});
}

}  // namespace
}  // namespace datafiles

KXStatus LL2Dispatch(LL2MultiScanRequest& request) {
  // Has to come first: the loan and the scan both dereference the search.
  if (request.search == nullptr) return datafiles::ReportNotStarted();
  return kernel::AtDoor([&] {
    datafiles::ScanLoan loan(*request.search);
    return datafiles::ScanTexts(request, loan.Memory()).Run();
  });
}
