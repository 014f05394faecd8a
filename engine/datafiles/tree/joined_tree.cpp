/*
 * Joins the base data and the additional sets into one tree with one numbering. Open sets the
 * position limit and build that AddPart demands of every set; AddPart then gives the set the next
 * free range of positions. The walking methods find the part that holds a position, subtract its
 * shift, ask that part's Store or Links, and add the shift to the answer. Where a part has no more
 * children or siblings to offer, FirstGraft carries the walk into the next set. ReadData climbs
 * from a node through PathTo and collects the levels on the way.
 */
#include "engine/datafiles/tree/joined_tree.h"

#include <algorithm>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace datafiles {

KXStatus JoinedTree::Open(const char* directory, const char* name) {
  SharedImage tree, words;
  KXStatus status = OpenImage(directory, name, FileKind::kTree, &tree);
  // Only a missing tree file leads to the additional file; a damaged one ends the opening with its
  // own error. If the tree file is there but its word file is not, there is no second attempt
  // either.
  if (status == kFileNotFound) {
    status = OpenImage(directory, name, FileKind::kAdditional, &tree);
    alone_ = status == 0;
  }
  if (status == 0 && !alone_) status = OpenImage(directory, name, FileKind::kWords, &words);
  if (status == kFileNotFound) return KXReportError(status, name);
  if (status != 0) return status;

  const FileHeader& header = tree->Header();
  limit_ = header.position_limit;
  build_ = header.base_build;
  base_.tree_image = tree;
  if (alone_) {
    // The base part gets a store made by OnlyRoot, and the file itself becomes the first
    // additional part. Limit and build were taken from this same header, so AddPart finds them
    // equal.
    base_.store = Store::OnlyRoot(*tree);
    return AddPart(tree);
  }
  // Word entries refer to nodes by number, so both files must come from the same build and have
  // the same limit.
  if (words->Header().build != header.build || words->Header().position_limit != limit_) {
    return KXReportError(kOtherRelease, words->FullName().c_str());
  }
  base_.word_image = words;
  base_.store = Store(*tree);
  base_.words = WordIndex(*words);
  return base_.store.Check();
}

KXStatus JoinedTree::AddSet(const char* directory, const char* name, const Part** part) {
  SharedImage image;
  KXStatus status = OpenImage(directory, name, FileKind::kAdditional, &image);
  if (status == kFileNotFound) return KXReportError(status, name);
  if (status != 0) return status;
  std::string set = image->DataSet();
  // Sets are told apart by the name in their header, ignoring case, and not by the file name. If
  // none matches, place is the index at which AddPart appends the new part.
  size_t place = 0;
  while (place < infos_.size() && !kernel::EqualNoCase(infos_[place].name, set)) ++place;
  if (place == infos_.size()) status = AddPart(std::move(image));
  // The pointer stays valid when further sets are added, because appending to a deque does not
  // move its elements.
  if (status == 0) *part = &parts_[place];
  return status;
}

KXStatus JoinedTree::AddPart(SharedImage image) {
  const FileHeader& header = image->Header();
  if (header.base_build != build_ || header.position_limit != limit_) {
    return KXReportError(kOtherRelease, image->FullName().c_str());
  }
  // With a limit of 1000, a first set of 50 nodes gets 1000 to 1049 and shift 0. The next starts
  // at 1050 with shift 50, so its own node 1000 is shown as 1050.
  uint32_t first = infos_.empty() ? limit_ : infos_.back().last_position + 1;
  if (uint64_t{first} + header.node_count > kPositionMark || parts_.size() == UINT8_MAX) {
    return KXReportError(kNotPossible, image->FullName().c_str());
  }
  Part part;
  part.tree_image = part.word_image = image;
  part.store = Store(*image);
  part.words = WordIndex(*image);
  part.links = Links(*image, alone_);
  part.shift = first - limit_;
  part.number = static_cast<uint8_t>(parts_.size() + 1);
  part.flags = kLevelAdditional;
  if ((header.flags & kFileSuppression) != 0) part.flags |= kLevelSuppressed;
  // Both checks come before anything is appended, so a set that fails them leaves the tree as it
  // was.
  RETURN_IF_ERROR(part.store.Check());
  RETURN_IF_ERROR(part.links.Check());

  LL2SetInfo info;
  info.name = image->DataSet();
  info.key = image->Key();
  info.first_position = first;
  info.last_position = first + header.node_count - 1;
  info.suppression = (header.flags & kFileSuppression) != 0;
  // This only points into the mapping, which the images held by the part keep alive.
  info.typedown.file = image->Bytes();
  info.typedown.own_position = limit_;
  info.typedown.shown_position = first;
  if (const SectionEntry* typedown = image->FindSection("TIXI")) {
    info.typedown.offset = typedown->offset;
    info.typedown.length = typedown->length;
  }
  // infos_ and parts_ grow together: the same index means the same set in both.
  infos_.push_back(std::move(info));
  parts_.push_back(std::move(part));
  return 0;
}

KXStatus JoinedTree::FirstGraft(uint8_t behind_part, uint32_t anchor, uint32_t* child) const {
  // Parts are in ascending order of number, so behind_part 0 considers all of them, and a part's
  // own number those added after it.
  for (const Part& part : parts_) {
    if (part.number <= behind_part || !part.links.HasGraft(anchor)) continue;
    KXStatus status = part.links.FirstGraft(part.store, anchor, child);
    *child += part.shift;
    return status;
  }
  return kNoSuchPosition;
}

KXStatus JoinedTree::FirstChild(uint32_t position, uint32_t* child) const {
  const Part* part = PartOf(position);
  if (part == nullptr) return kNoSuchPosition;
  KXStatus status = part->store.FirstChild(position - part->shift, child);
  if (status == 0) *child += part->shift;
  // Only base nodes can have children in other parts, so for a node of an additional set the end
  // is final.
  if (status == kNoSuchPosition && part == &base_) return FirstGraft(0, position, child);
  return status;
}

KXStatus JoinedTree::NextSibling(uint32_t position, uint32_t* sibling) const {
  const Part* part = PartOf(position);
  if (part == nullptr || position == 0) return kNoSuchPosition;
  uint32_t own = position - part->shift;
  // A node of an additional set whose parent lies below the limit hangs directly below a base
  // node. Its siblings are found through the links, not through the store.
  bool grafted = part != &base_ && part->store.Node(own).parent < limit_;
  KXStatus status = grafted ? part->links.NextGraft(part->store, own, sibling)
                            : part->store.NextSibling(own, sibling);
  if (status == 0) *sibling += part->shift;
  if (status != kNoSuchPosition) return status;
  // The base node's own siblings are used up. If node 10 has the children 11 and 15, and two sets
  // add 1003 and 1060 below it, the walk goes 11, 15, 1003, 1060 and then ends.
  if (part == &base_) return FirstGraft(0, part->store.Node(own).parent, sibling);
  if (!grafted) return status;
  return FirstGraft(part->number, part->links.Anchor(part->store, own), sibling);
}

KXStatus JoinedTree::Parent(uint32_t position, uint32_t* parent) const {
  const Part* part = PartOf(position);
  if (part == nullptr || position == 0) return kNoSuchPosition;
  uint32_t own = position - part->shift, above = part->store.Node(own).parent;
  if (part != &base_ && above < limit_) {
    *parent = part->links.Anchor(part->store, own);
    return 0;
  }
  // A parent always has a smaller number than its child. Insisting on it here keeps a climb from
  // running in circles on bad data.
  if (above >= own || !part->store.Has(above)) return part->store.Damaged("NODE");
  *parent = above + part->shift;
  return 0;
}

KXStatus JoinedTree::SubtreeEnd(uint32_t position, uint32_t* end) const {
  const Part* part = PartOf(position);
  if (part == nullptr) return kNoSuchPosition;
  if (!part->store.EndIsSound(position - part->shift)) return part->store.Damaged("NODE");
  *end = Node(*part, position).end + part->shift;
  return 0;
}

KXStatus JoinedTree::PathTo(uint32_t position, TreePath* path) const {
  path->depth = 0;
  if (PartOf(position) == nullptr) return kNoSuchPosition;
  // The root is not stored in the path, so position 0 gives an empty path and success.
  while (position != 0) {
    if (path->depth == kMaxDepth) return PartOf(position)->store.Damaged("NODE");
    path->positions[path->depth++] = position;
    RETURN_IF_ERROR(Parent(position, &position));
  }
  return 0;
}

bool JoinedTree::HasAdditional(uint32_t begin, uint32_t end) const {
  return std::ranges::any_of(parts_,
                             [&](const Part& part) { return part.links.HasGrafts(begin, end); });
}

KXStatus JoinedTree::ReadData(uint32_t position, uint32_t above, StoredRecord& scratch,
                              LL2Data* data) const {
  data->Clear();
  data->position_limit = limit_;
  TreePath path;
  RETURN_IF_ERROR(PathTo(position, &path));
  data->objects.Reserve(path.All().size());
  for (uint32_t node : path.All()) {
    if (base_.store.Has(node)) base_.store.PrefetchRecord(node);
  }
  bool additional_below = false;  // what lies below a node lies below all above it
  for (uint32_t node : path.All()) {
    // Numbers fall on the way up, also from a set into the base data. For the path 1020, 17, 5 and
    // above = 5 the levels of 1020 and 17 are read.
    if (above != 0 && node <= above) break;
    const Part& part = *PartOf(node);
    uint16_t flags = part.flags;
    if (&part == &base_ && !parts_.empty()) {
      // Once something has been found, the search is not repeated for the nodes further up, whose
      // subtrees contain this one.
      additional_below = additional_below || HasAdditional(node, Node(part, node).end);
      if (additional_below) flags |= kLevelHasAdditional;
    }
    RETURN_IF_ERROR(part.store.AddLevels(node - part.shift, node, flags, scratch, data));
  }
  if (!data->objects.empty() && position >= limit_) NameSet(position, data);
  return 0;
}

void JoinedTree::NameSet(uint32_t position, LL2Data* data) const {
  for (const LL2SetInfo& set : infos_) {
    // The ranges of the sets do not overlap, so at most one set matches.
    if (position < set.first_position || position > set.last_position) continue;
    data->data_set = set.name;
    data->position_base = set.first_position;
    if (set.key.empty()) return;
    // In a level of its own, which keeps the country's code and survives merging with other
    // records.
    LL2Object* country = data->FindObject(kCountry);
    if (country == nullptr) country = &data->objects.Add();
    country->type = kCountry;
    LL2Tag& key = country->levels.Add().tags.Add();
    key.number = 1;
    key.sTagData = set.key;
    return;
  }
}

}  // namespace datafiles
