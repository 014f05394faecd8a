// One reader of an installed data set: the base data with the additional sets opened on top of it,
// seen as one tree of addresses, and a current position in it. An instance belongs to one thread at
// a time; the files behind it are shared by all instances of the process. It never writes, and
// never asks what a set's elements mean: that is the settings' business.
//
// Positions number the nodes depth first, the root being 0: what lies below p has higher numbers
// than p. The base data use the positions below the limit; each additional set has the next free
// ones. Positions hold for one release of the data and one list of additional sets.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/data_ref.h"
#include "engine/datafiles/records/element_data.h"
#include "engine/datafiles/tree/joined_tree.h"
#include "kernel/types.h"

// What to read in advance because it will be searched often; nothing is copied.
struct LL2CacheChoice {
  uint32_t main_index = 0;          // 1 the words, 2 the words and where they occur
  uint32_t description_levels = 0;  // the first n of LL2CacheInfo::description_levels
  bool all_levels = false;
};
// Sizes in bytes of the parts that can be read in advance.
struct LL2CacheInfo {
  uint64_t dictionary = 0;
  uint64_t postings = 0;
  std::vector<uint64_t> description_levels;  // each with all before it
  struct AdditionalSet {
    uint64_t index = 0, postings = 0, links = 0, data = 0;
  };
  std::vector<AdditionalSet> additional_sets;
};

namespace datafiles {

// Parts of an additional set for LL2Search::AddSet.
inline constexpr uint32_t kCacheIndex = 1;
inline constexpr uint32_t kCachePostings = 2;
inline constexpr uint32_t kCacheLinks = 4;
inline constexpr uint32_t kCacheData = 8;

// Options of LL2Search::GetRelatedData.
inline constexpr uint32_t kRelatedKeys = 0x40000;  // telephone numbers, meter numbers
inline constexpr uint32_t kRelatedLinkedSets =
    0x80000;  // what additional sets hold for the address

// An additional set that says something about a position, by its first node there.
struct LinkedSet {
  std::string name;
  uint16_t object;
  uint16_t flags;
};

class ScanLoan;

}  // namespace datafiles

class LL2Search {
 public:
  ~LL2Search();

  // Opens the set at its root. A set that has no description file but is an additional one is
  // opened alone, with everything it holds directly below the root.
  [[nodiscard]] static KXStatus Open(const char* name, const char* directory,
                                     const LL2CacheChoice* choice,
                                     std::unique_ptr<LL2Search>* search,
                                     LL2CacheInfo* info = nullptr);
  // Adds an additional set of the same release (-2407 for another); one that is there already
  // stays.
  [[nodiscard]] KXStatus AddSet(const char* name, const char* directory, uint32_t cached_parts = 0,
                                LL2CacheInfo* info = nullptr);
  // In the order of adding, without the base set; valid until the next AddSet.
  std::span<const LL2SetInfo> AdditionalSets() const { return tree_.Sets(); }
  uint32_t PositionLimit() const { return tree_.PositionLimit(); }

  // Moves. At the end of a walk they give -2404, which is no error and is not reported, and stay
  // where they are. Above the first nodes comes the root, with object 0xFFFF.
  uint32_t Position() const { return position_; }
  [[nodiscard]] KXStatus SetPosition(uint32_t position, uint16_t* object = nullptr);
  [[nodiscard]] KXStatus NextSibling(uint32_t* position = nullptr, uint16_t* object = nullptr);
  [[nodiscard]] KXStatus Parent(uint32_t* position = nullptr, uint16_t* object = nullptr);
  [[nodiscard]] KXStatus FirstChild(uint32_t* position = nullptr, uint16_t* object = nullptr);
  // Behind the last node below the position, within its own set.
  [[nodiscard]] KXStatus SubtreeEnd(uint32_t position, uint32_t* end) const;

  // The address from the current position up to the root; only the levels beyond `above` when that
  // is neither 0 nor kNoPosition. An empty record at the root.
  [[nodiscard]] KXStatus GetData(LL2Data* data, uint32_t above = 0, bool merge_ranges = false);
  [[nodiscard]] KXStatus GetDataAt(uint32_t position, LL2Data* data, uint32_t above = 0);

  // The following lists stay valid until the next call that gives one.

  // From below the root to the current position, without an end mark.
  [[nodiscard]] KXStatus Chain(std::span<const uint32_t>* positions);
  // What a pick list shows for the positions: those below others left out, and nodes that only hold
  // the tree together replaced by what is below them. Ascending.
  [[nodiscard]] KXStatus PositionsToShow(std::span<const uint32_t> positions,
                                         std::span<const uint32_t>* shown);
  [[nodiscard]] KXStatus CollectItemPositions(uint32_t position, std::span<const uint32_t>* shown);

  [[nodiscard]] KXStatus GetLinkedSets(uint32_t position,
                                       std::vector<datafiles::LinkedSet>* sets) const;
  // *found is false, and the record empty, when there is none.
  [[nodiscard]] KXStatus GetRelatedData(const LL2Data& data, uint32_t option, LL2Data* related,
                                        bool* found);
  // Whether an address ends at the position, with nothing but names or placeholders below.
  [[nodiscard]] KXStatus IsComplete(uint32_t position, bool* complete) const;
  // Whether additional sets have something below their copies of a range's member, as residents.
  [[nodiscard]] KXStatus HasMoreAtMember(uint32_t position, uint32_t member, bool* more) const;
  // Adds the nodes by which additional sets say more about each position or range member; those get
  // kNoMember. Both lists stay parallel, ascending and without repeats.
  [[nodiscard]] KXStatus ExpandResultPositions(std::vector<uint32_t>* positions,
                                               std::vector<uint32_t>* members) const;

  const datafiles::JoinedTree& Tree() const { return tree_; }

 private:
  friend class datafiles::ScanLoan;
  using Step = KXStatus (datafiles::JoinedTree::*)(uint32_t from, uint32_t* to) const;

  LL2Search();
  LL2CacheInfo CacheInfo() const;
  template <Step kStep>
  [[nodiscard]] KXStatus Move(uint32_t* position, uint16_t* object);
  [[nodiscard]] KXStatus IsItem(uint32_t position, bool* item);
  [[nodiscard]] KXStatus AddItemPositions(uint32_t position, unsigned depth);
  [[nodiscard]] KXStatus DropCovered(std::vector<uint32_t>* positions) const;
  template <typename Visit>
  [[nodiscard]] KXStatus VisitLinked(uint32_t position, uint32_t member, bool merged_only,
                                     Visit visit) const;

  datafiles::JoinedTree tree_;
  uint32_t position_ = 0;
  std::vector<uint32_t> list_;  // the list given out last
  datafiles::StoredRecord scratch_;
};
