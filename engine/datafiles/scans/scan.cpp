#include "engine/datafiles/scans/scan.h"

#include <algorithm>

#include "engine/datafiles/messages.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/narrow.h"
#include "engine/datafiles/scans/node_fit.h"
#include "engine/datafiles/scans/scan_hit.h"
#include "engine/datafiles/scans/scan_memory.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/datafiles/tree/tree_walk.h"
#include "kernel/error.h"

namespace datafiles {
namespace {

constexpr uint32_t kProgressInterval = 256;
constexpr PathState kListed = 1;  // without a text: a listed element was met
// Each word fits something above, but not all of them at once: only a further fit can help.
constexpr PathState kRefused = kLeaveOut << 1;

std::vector<DDFElementCode> Joined(std::span<const DDFElementCode> elements,
                                   std::span<const DDFElementCode> secondary) {
  std::vector<DDFElementCode> all(elements.begin(), elements.end());
  if (!elements.empty()) all.insert(all.end(), secondary.begin(), secondary.end());
  return all;
}

// One run of an LL2ScanRequest.
//
// A node's state is the set of words that fit something on its path below the start. It may hold
// words too many (in a range only one member can count), so a node whose state is complete is
// compared as a whole before it is reported.
class Scan {
 public:
  Scan(const LL2ScanRequest& request, ScanMemory& memory)
      : tree_(request.search->Tree()),
        request_(request),
        progress_(request.progress, kProgressInterval),
        memory_(memory),
        elements_(Joined(request.elements, request.secondary_elements)),
        text_(request.text,
              {elements_, request.po_box_types, request.abbreviations, request.whole_words,
               request.word_tolerance, request.exact_members},
              request.kind == ScanKind::kTermMatches ? TextKind::kTerms : TextKind::kSearch),
        kind_(request.kind),
        fit_(
            memory, [this](auto& code, auto text) { return WordsOfText(code, text); },
            [this](auto object, auto& level) { return WordsOfLevel(object, level); }),
        hit_(memory, text_, request.start, Above()) {}

  KXStatus Run();

 private:
  bool HasText() const { return text_.WordCount() > 0; }
  bool IsMatchKind() const {
    return request_.kind == ScanKind::kMatches || request_.kind == ScanKind::kTermMatches;
  }
  TypedAbove Above() const {
    return IsMatchKind()          ? TypedAbove::kEverything
           : request_.with_street ? TypedAbove::kItsStreet
                                  : TypedAbove::kNothing;
  }

  uint32_t WordsOfText(const DDFElementCode& code, std::string_view text) const;
  uint32_t WordsOfLevel(uint16_t object, const LL2Level& level) const;
  bool IsListed(uint16_t object, const LL2Level& level, LL2MatchItem* item) const;
  KXStatus FindListed(const JoinedTree::Part& part, uint32_t own, PathState* fits);
  KXStatus FindFits(const JoinedTree::Part& part, uint32_t own, PathState* fits);

  KXStatus Walk(const Stretch& stretch, uint32_t found);
  KXStatus StateAbove(const JoinedTree::Part& part, uint32_t own, PathState* state);
  KXStatus Judge(const JoinedTree::Part& part, uint32_t own, bool report, PathState* state);

  bool HasChild(const JoinedTree::Part& part, uint32_t own) const;
  bool IsAddress(const JoinedTree::Part& part, uint32_t own) const;
  KXStatus IsPassedThrough(const JoinedTree::Part& part, uint32_t own, bool* passed);
  KXStatus Compare(uint32_t position, bool* matched);
  KXStatus Report(const JoinedTree::Part& part, uint32_t own);

  const JoinedTree& tree_;
  const LL2ScanRequest& request_;
  ProgressCount progress_;
  ScanMemory& memory_;
  std::vector<DDFElementCode> elements_;
  SearchText text_;
  ScanKind kind_;
  NodeFit fit_;
  HitBuilder hit_;
  PathState complete_ = 0;
  PathState start_state_ = 0;
  uint32_t above_position_ = kNoPosition;  // the node above a stretch that was asked for last
  PathState above_state_ = 0;
};

KXStatus Scan::Run() {
  if (tree_.PartOf(request_.start) == nullptr) return kNoSuchPosition;
  if (!text_.Usable()) return 0;
  if (HasText()) {
    complete_ = text_.AllWords();
  } else if (IsMatchKind()) {
    kind_ = ScanKind::kAddresses;
  } else if (kind_ != ScanKind::kAddresses) {
    complete_ = kListed;
  }
  KXStatus status = 0;
  if (Above() != TypedAbove::kNothing && HasText()) {
    TreePath path;
    status = tree_.PathTo(request_.start, &path);
    for (size_t i = 0; i < path.depth && status == 0; ++i) {
      if (!MayBeTyped(Above(), tree_.Object(path.positions[i]))) continue;
      const JoinedTree::Part& above = *tree_.PartOf(path.positions[i]);
      PathState fits = 0;
      status = FindFits(above, path.positions[i] - above.shift, &fits);
      start_state_ |= fits;
    }
    if (status != 0) return status;
  }

  WantedWords wanted{text_, HasText() ? static_cast<uint32_t>(complete_ & ~start_state_) : 0};
  return VisitStretchesBelow(
      tree_, request_.start, [&](const Stretch& stretch, const Anchors& anchors) {
        return Narrow(tree_, stretch, anchors, wanted, progress_,
                      [this](auto& part, auto found) { return Walk(part, found); });
      });
}

// --- What fits a node.

uint32_t Scan::WordsOfText(const DDFElementCode& code, std::string_view text) const {
  MatchItems items(memory_.found);
  text_.MatchElement(code, text, items);
  return text_.WordsOf(items.All());
}

uint32_t Scan::WordsOfLevel(uint16_t object, const LL2Level& level) const {
  MatchItems items(memory_.found);
  text_.MatchLevel(memory_.node, object, level, items);
  return text_.WordsOf(items.All());
}

// Whether a list without text shows the level, and by which of its elements.
bool Scan::IsListed(uint16_t object, const LL2Level& level, LL2MatchItem* item) const {
  if (request_.elements.empty()) return true;
  auto listed = [&](uint16_t of, uint16_t number, uint16_t tag) {
    if (!DDFElementInList(request_.elements, {of, number, tag})) return false;
    item->object = of;
    item->level = number;
    item->tag = tag == kAnyElement ? 0 : tag;
    return true;
  };
  if (level.tags.empty() && level.range.empty()) return listed(object, level.number, kAnyElement);
  for (const LL2Tag& tag : level.tags) {
    if (listed(object, level.number, tag.number)) return true;
  }
  for (const LL2RangeItem& run : level.range.items) {
    DDFElementCode code = ElementOf(run);
    if (listed(code.object, code.level, code.tag)) return true;
  }
  return false;
}

KXStatus Scan::FindListed(const JoinedTree::Part& part, uint32_t own, PathState* fits) {
  if (request_.elements.empty()) {
    *fits = kListed;
    return 0;
  }
  // Nearly all levels have texts, which say enough.
  bool texts = false, ranges = false;
  KXStatus status = part.store.VisitTexts(
      own, &ranges, [&](uint8_t object, uint8_t level, uint8_t tag, uint32_t) -> KXStatus {
        texts = true;
        if (DDFElementInList(request_.elements, {object, level, tag})) *fits = kListed;
        return 0;
      });
  if (status != 0 || *fits != 0 || (texts && !ranges)) return status;
  memory_.node.Clear();
  status = part.store.AddLevels(own, own, 0, memory_.record, &memory_.node);
  LL2MatchItem item;
  for (const LL2Object& object : memory_.node.objects) {
    for (const LL2Level& level : object.levels) {
      if (IsListed(object.type, level, &item)) *fits = kListed;
    }
  }
  return status;
}

// What the node itself adds to the state.
KXStatus Scan::FindFits(const JoinedTree::Part& part, uint32_t own, PathState* fits) {
  *fits = 0;
  if (!HasText()) return complete_ == 0 ? 0 : FindListed(part, own, fits);
  uint32_t words = 0;
  KXStatus status = fit_.Find(part, own, &words);
  *fits = words;
  return status;
}

// --- Where to look.

KXStatus Scan::Walk(const Stretch& stretch, uint32_t found) {
  const JoinedTree::Part& part = *stretch.part;
  // Where the index has found all words, the nodes above have nothing to add.
  bool known = found != 0 && (found | start_state_) == complete_ && &part == &tree_.Base();
  return WalkStretch(
      stretch, progress_,
      [&](const JoinedTree::Part& in, uint32_t own, PathState* state) {
        *state = complete_;
        return known ? 0 : StateAbove(in, own, state);
      },
      [&](uint32_t own, PathState* state) { return Judge(part, own, true, state); });
}

// The state at the node above the first ones of a stretch.
KXStatus Scan::StateAbove(const JoinedTree::Part& part, uint32_t own, PathState* state) {
  uint32_t above = 0;
  KXStatus status = tree_.Parent(own + part.shift, &above);
  if (status != 0) return status;
  if (above != above_position_) {
    TreePath path;
    status = tree_.PathTo(above, &path);
    if (status != 0) return status;
    auto all = path.All();
    size_t depth = request_.start == 0
                       ? all.size()
                       : static_cast<size_t>(std::ranges::find(all, request_.start) - all.begin());
    if (depth == all.size() && request_.start != 0) return part.store.Damaged("NODE");
    above_state_ = start_state_;
    while (depth > 0 && above_state_ != kLeaveOut && status == 0) {
      const JoinedTree::Part& in = *tree_.PartOf(all[--depth]);
      status = Judge(in, all[depth] - in.shift, false, &above_state_);
    }
    if (status != 0) return status;
    above_position_ = above;
  }
  *state = above_state_;
  return 0;
}

// --- What to report.

// Turns the state of the node's parent into its own, and reports the node when it is a hit.
KXStatus Scan::Judge(const JoinedTree::Part& part, uint32_t own, bool report, PathState* state) {
  PathState fits = 0;
  KXStatus status = *state != complete_ || IsMatchKind() ? FindFits(part, own, &fits) : 0;
  *state |= fits;
  if (status != 0 || (*state & complete_) != complete_) return status;
  if (kind_ != ScanKind::kEntries) {
    if (!report || !(IsMatchKind() && HasText() ? fits != 0 : IsAddress(part, own))) return 0;
  } else {
    if (fits == 0 && (*state & kRefused) != 0) return 0;
    *state &= ~kRefused;
    bool passed = false;
    status = IsPassedThrough(part, own, &passed);
    if (status != 0 || passed) return status;
  }
  bool matched = false;
  status = Compare(own + part.shift, &matched);
  if (kind_ == ScanKind::kEntries) *state = matched ? kLeaveOut : *state | kRefused;
  return status == 0 && matched && report ? Report(part, own) : status;
}

bool Scan::HasChild(const JoinedTree::Part& part, uint32_t own) const {
  if (part.store.Node(own).end > own + 1) return true;
  if (&part != &tree_.Base()) return false;
  return std::ranges::any_of(tree_.AdditionalParts(), [&](const JoinedTree::Part& additional) {
    return additional.links.HasGraft(own);
  });
}

// A building that holds further addresses is one only through its placeholder.
bool Scan::IsAddress(const JoinedTree::Part& part, uint32_t own) const {
  const NodeEntry& node = part.store.Node(own);
  if (node.end > own + 1 && part.store.Node(own + 1).object == kPlaceholder) return false;
  return (node.flags & (kLevelBaseEnd | kLevelAdditionalEnd)) != 0 || !HasChild(part, own);
}

// Nodes in whose place an entry list shows what is next below them: copies of base nodes, and in a
// plain step postcodes, since a step into a street leads to its houses.
KXStatus Scan::IsPassedThrough(const JoinedTree::Part& part, uint32_t own, bool* passed) {
  const NodeEntry& node = part.store.Node(own);
  if ((node.flags & kLevelMerged) != 0 && HasChild(part, own)) {
    *passed = true;
    return 0;
  }
  if (HasText() || !request_.elements.empty() || node.object != kPostcode || !HasChild(part, own)) {
    return 0;
  }
  // An address that ends in its postcode must not vanish behind its residents.
  if (IsAddress(part, own)) return 0;
  KXStatus status = part.store.ReadRecord(own, &memory_.record);
  *passed = std::ranges::all_of(memory_.record.levels,
                                [](const StoredLevel& level) { return level.object == kPostcode; });
  return status;
}

// Reads the record of a node and makes its items.
KXStatus Scan::Compare(uint32_t position, bool* matched) {
  RETURN_IF_ERROR(tree_.ReadData(position, 0, memory_.record, &memory_.data));
  if (HasText()) {
    *matched = hit_.Match();
    return 0;
  }
  *matched = true;
  memory_.items.clear();
  ForEachPathLevel(memory_.data, request_.start, [&](uint16_t object, const LL2Level& level) {
    LL2MatchItem item = PathItem(object, level);
    if (kind_ != ScanKind::kAddresses && IsListed(object, level, &item)) {
      item.flags |= kMatchBeginning;  // an empty text begins every name
    }
    memory_.items.push_back(item);
  });
  return 0;
}

KXStatus Scan::Report(const JoinedTree::Part& part, uint32_t own) {
  LL2ScanHit hit;
  hit.items = memory_.items;
  hit.text = ChooseFoundMembers(memory_.data, memory_.items);
  hit.leaf = !HasChild(part, own);
  hit.data = &memory_.data;
  return request_.callback(hit);
}

}  // namespace
}  // namespace datafiles

KXStatus LL2Dispatch(LL2ScanRequest& request) {
  if (request.search == nullptr) return datafiles::ReportNotStarted();
  return kernel::AtDoor([&] {
    datafiles::ScanLoan loan(*request.search);
    return datafiles::Scan(request, loan.Memory()).Run();
  });
}
