/*
 * Keeps a current position in a joined tree of base and additional sets, moves it, reads addresses
 * from it and turns chosen positions into what a pick list shows. A caller starts with Open, may
 * then add sets, and from there each move goes through one template that changes the position only
 * on success. Pick lists are made by sorting the wanted positions, dropping those below others and
 * descending from the rest to the first nodes with content. The lists given out share one buffer
 * and record reads share another, so even reading changes the object.
 */
#include "engine/datafiles/search_instance.h"

#include <algorithm>
#include <numeric>

#include "engine/datafiles/records/merge.h"

using namespace datafiles;

namespace {

constexpr const char* kDictionaryParts[] = {"WORD", "WTXT", "LIST"};
constexpr const char* kPostingParts[] = {"SKIP", "POST", "SPAN", "SOFF"};
constexpr const char* kDescriptionLevels[] = {"NODE", "RECS", "TOFF", "TEXT"};
constexpr const char* kIndexParts[] = {"TIXI", "WORD", "WTXT", "LIST"};
constexpr const char* kLinkParts[] = {"GBIT", "GRNK", "GRFT", "MERG"};

// A list that reaches this length is cut off there with status 0, so a caller can tell only by its
// size.
constexpr size_t kMaxItemPositions = 10000;

// A section that the image lacks counts as 0 bytes.
uint64_t SizeOf(const FileImage& image, std::span<const char* const> sections) {
  uint64_t size = 0;
  for (const char* name : sections) {
    const SectionEntry* section = image.FindSection(name);
    if (section != nullptr) size += section->length;
  }
  return size;
}

void ReadAhead(const FileImage& image, std::span<const char* const> sections) {
  for (const char* name : sections) image.ReadAhead(name);
}

// The values are given by place and must keep the order of the struct: index, postings, links,
// data.
LL2CacheInfo::AdditionalSet AdditionalSizes(const FileImage& image) {
  return {SizeOf(image, kIndexParts), SizeOf(image, kPostingParts), SizeOf(image, kLinkParts),
          SizeOf(image, kDescriptionLevels)};
}

}  // namespace

LL2Search::LL2Search() = default;
LL2Search::~LL2Search() = default;

KXStatus LL2Search::Open(const char* name, const char* directory, const LL2CacheChoice* choice,
                         std::unique_ptr<LL2Search>* search, LL2CacheInfo* info) {
  std::unique_ptr<LL2Search> opened(new LL2Search);
  RETURN_IF_ERROR(opened->tree_.Open(directory, name));
  const JoinedTree::Part& base = opened->tree_.Base();
  if (choice != nullptr && base.word_image != nullptr) {
    // Any value but 0 reads the dictionary, and bit 2 adds the postings: 1 gives the words alone,
    // 2 or 3 both.
    if (choice->main_index != 0) ReadAhead(*base.word_image, kDictionaryParts);
    if ((choice->main_index & 2) != 0) ReadAhead(*base.word_image, kPostingParts);
    // A request for 9 levels is cut to the 4 there are, since first() must not go beyond the
    // array.
    size_t levels = choice->all_levels ? std::size(kDescriptionLevels)
                                       : std::min<size_t>(choice->description_levels,
                                                          std::size(kDescriptionLevels));
    ReadAhead(*base.tree_image, std::span(kDescriptionLevels).first(levels));
  }
  // Must come before the move, which leaves the local pointer empty.
  if (info != nullptr) *info = opened->CacheInfo();
  *search = std::move(opened);
  return 0;
}

KXStatus LL2Search::AddSet(const char* name, const char* directory, uint32_t cached_parts,
                           LL2CacheInfo* info) {
  const JoinedTree::Part* part = nullptr;
  RETURN_IF_ERROR(tree_.AddSet(directory, name, &part));
  const FileImage& image = *part->tree_image;
  if ((cached_parts & kCacheIndex) != 0) ReadAhead(image, kIndexParts);
  if ((cached_parts & kCachePostings) != 0) ReadAhead(image, kPostingParts);
  if ((cached_parts & kCacheLinks) != 0) ReadAhead(image, kLinkParts);
  if ((cached_parts & kCacheData) != 0) ReadAhead(image, kDescriptionLevels);
  // Covers the base and the additional sets together, not just the one named here.
  if (info != nullptr) *info = CacheInfo();
  return 0;
}

LL2CacheInfo LL2Search::CacheInfo() const {
  LL2CacheInfo info;
  const JoinedTree::Part& base = tree_.Base();
  if (base.word_image != nullptr) {
    info.dictionary = SizeOf(*base.word_image, kDictionaryParts);
    info.postings = SizeOf(*base.word_image, kPostingParts);
    // The sizes add up: the first entry is NODE alone, the second NODE and RECS, so entry n - 1 is
    // the cost of asking for n levels.
    for (size_t level = 1; level <= std::size(kDescriptionLevels); ++level) {
      info.description_levels.push_back(
          SizeOf(*base.tree_image, std::span(kDescriptionLevels).first(level)));
    }
  }
  for (const JoinedTree::Part& part : tree_.AdditionalParts()) {
    info.additional_sets.push_back(AdditionalSizes(*part.tree_image));
  }
  return info;
}

KXStatus LL2Search::SetPosition(uint32_t position, uint16_t* object) {
  // Marked positions are accepted too; the mark is taken off before the lookup and is not kept.
  position &= ~kPositionMark;
  if (tree_.PartOf(position) == nullptr) return kNoSuchPosition;
  position_ = position;
  if (object != nullptr) *object = tree_.Object(position);
  return 0;
}

template <LL2Search::Step kStep>
KXStatus LL2Search::Move(uint32_t* position, uint16_t* object) {
  // The step writes to a local, so a failed move leaves both the position and the caller's
  // variables as they were.
  uint32_t target = 0;
  RETURN_IF_ERROR((tree_.*kStep)(position_, &target));
  position_ = target;
  if (position != nullptr) *position = target;
  if (object != nullptr) *object = tree_.Object(target);
  return 0;
}

KXStatus LL2Search::NextSibling(uint32_t* position, uint16_t* object) {
  return Move<&JoinedTree::NextSibling>(position, object);
}

KXStatus LL2Search::Parent(uint32_t* position, uint16_t* object) {
  return Move<&JoinedTree::Parent>(position, object);
}

KXStatus LL2Search::FirstChild(uint32_t* position, uint16_t* object) {
  return Move<&JoinedTree::FirstChild>(position, object);
}

KXStatus LL2Search::SubtreeEnd(uint32_t position, uint32_t* end) const {
  return tree_.SubtreeEnd(position, end);
}

KXStatus LL2Search::GetData(LL2Data* data, uint32_t above, bool merge_ranges) {
  KXStatus status = GetDataAt(position_, data, above);
  if (status == 0 && merge_ranges) LL2MergeRangeLevels(*data);
  return status;
}

KXStatus LL2Search::GetDataAt(uint32_t position, LL2Data* data, uint32_t above) {
  return tree_.ReadData(position, above == kNoPosition ? 0 : above, scratch_, data);
}

KXStatus LL2Search::Chain(std::span<const uint32_t>* positions) {
  TreePath path;
  RETURN_IF_ERROR(tree_.PathTo(position_, &path));
  auto upward = path.All();
  // The path runs from the node upward and ends with this call, so it is copied in reverse into
  // the member.
  list_.assign(upward.rbegin(), upward.rend());
  *positions = list_;
  return 0;
}

// Whether a pick list can show the node itself.
KXStatus LL2Search::IsItem(uint32_t position, bool* item) {
  *item = false;
  if (position == 0) return 0;
  // The position must belong to a part, as there is no test for null here; PositionsToShow has
  // checked its own beforehand.
  const JoinedTree::Part& part = *tree_.PartOf(position);
  *item = JoinedTree::Node(part, position).object == kPlaceholder;
  if (*item) return 0;
  // A store numbers its records from its own start: with a shift of 1000, position 1005 is its
  // record 5.
  KXStatus status = part.store.ReadRecord(position - part.shift, &scratch_);
  for (const StoredLevel& level : scratch_.levels) {
    *item = *item || level.items.count != 0;
    for (const StoredTag& tag : scratch_.Tags(level.tags)) *item = *item || tag.text != 0;
  }
  return status;
}

KXStatus LL2Search::AddItemPositions(uint32_t position, unsigned depth) {
  // Bounds the recursion, so that a damaged tree ends in an error instead of using up the stack.
  if (depth > kMaxDepth) return tree_.PartOf(position)->store.Damaged("NODE");
  bool item = false;
  KXStatus status = IsItem(position, &item);
  if (status != 0) return status;
  // Nothing below an item is visited, as the item stands for it.
  if (item) {
    list_.push_back(position);
    return 0;
  }
  uint32_t child = 0;
  for (status = tree_.FirstChild(position, &child); status == 0;
       status = tree_.NextSibling(child, &child)) {
    KXStatus added = AddItemPositions(child, depth + 1);
    // Handles an error and a full list alike: each caller up the recursion sees the same condition
    // and stops too.
    if (added != 0 || list_.size() >= kMaxItemPositions) return added;
  }
  // Running out of children is the normal end, also for a node that has none and so adds nothing.
  return status == kNoSuchPosition ? 0 : status;
}

KXStatus LL2Search::CollectItemPositions(uint32_t position, std::span<const uint32_t>* shown) {
  return PositionsToShow({&position, 1}, shown);
}

KXStatus LL2Search::PositionsToShow(std::span<const uint32_t> positions,
                                    std::span<const uint32_t>* shown) {
  // Being a copy, it stays good when list_ is cleared below, even if the caller passed in a list
  // received from here.
  std::vector<uint32_t> wanted(positions.begin(), positions.end());
  for (uint32_t& position : wanted) {
    position &= ~kPositionMark;
    if (tree_.PartOf(position) == nullptr) return kNoSuchPosition;
  }
  // DropCovered relies on ascending order without repeats.
  std::ranges::sort(wanted);
  wanted.erase(std::unique(wanted.begin(), wanted.end()), wanted.end());
  KXStatus status = DropCovered(&wanted);
  list_.clear();
  for (size_t i = 0; i < wanted.size() && status == 0; ++i) {
    status = AddItemPositions(wanted[i], 0);
    if (list_.size() >= kMaxItemPositions) break;
  }
  *shown = list_;
  return status;
}

// Leaves out the positions that lie below another one of an ascending list.
KXStatus LL2Search::DropCovered(std::vector<uint32_t>* positions) const {
  // A node has a higher number than those above it, so these were decided earlier and kept stays
  // sorted for the binary search. With 7 below 5 and 9 below 7, the input 5, 7, 9 leaves 5.
  std::vector<uint32_t> kept;
  for (uint32_t position : *positions) {
    TreePath path;
    RETURN_IF_ERROR(tree_.PathTo(position, &path));
    auto above = path.All().subspan(position == 0 ? 0 : 1);
    // The root is tested by itself because paths start below it; being 0, it can only be the first
    // one kept.
    bool covered =
        (!kept.empty() && kept.front() == 0) || std::ranges::any_of(above, [&](uint32_t node) {
          return std::ranges::binary_search(kept, node);
        });
    if (!covered) kept.push_back(position);
  }
  *positions = std::move(kept);
  return 0;
}
