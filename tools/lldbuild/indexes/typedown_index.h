// Decides what the typedown index of a data set holds. Its keys are the names of places and
// postcodes that have addresses. Below each one the streets, organisations and PO boxes can be
// chosen that lie there, or above: a postcode leads to its street. Houses without a street
// are reached through an entry without a name. typedown_area.h writes the bytes.
//
// The index of an additional set has the keys of its own places and postcodes, and those of the
// base set below which it adds something to choose.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "tools/lldbuild/indexes/typedown_area.h"
#include "tools/lldbuild/indexes/typedown_rules.h"
#include "tools/lldbuild/text_table.h"
#include "tools/lldbuild/write_store.h"

namespace lldbuild {

class TypedownIndex {
 public:
  // For an additional set `main` is the index of its base set, which must outlive this.
  TypedownIndex(const StoreTree& tree, const TypedownRules& rules,
                const TypedownIndex* main = nullptr);

  // The content of section TIXI.
  std::string_view Content() const {
    return {reinterpret_cast<const char*>(content_.data()), content_.size()};
  }

 private:
  static constexpr size_t kKinds = TypedownArea::kKinds;

  // One name of the element at a position. The empty name stands at the first house of a place or
  // postcode that has houses without a street, or at one that is an address itself.
  struct Name {
    uint32_t text, position;
  };
  // The names of streets, organisations or PO boxes.
  struct Kind {
    std::vector<Name> names;       // by position
    std::vector<uint32_t> places;  // of each in the table, which is sorted by text
  };
  struct Key {
    uint32_t first = 0, count = 0;  // where it stands, among key_names_
    uint32_t link = 0;
  };
  struct Box {
    uint32_t position;
    uint64_t before;  // number of boxes before it
  };

  void MarkAddresses();
  void Gather();
  void AddName(std::string_view name, uint32_t position, std::vector<Name>& names);
  void GatherNode(uint32_t position);
  void GatherStreetless(uint32_t position, std::unordered_set<uint32_t>& known);
  uint32_t StreetlessNode(uint32_t position) const;
  void GatherBaseNodesAbove();
  void NameMainKeys();
  void NameMainKey(std::string_view name);
  void RankTexts();
  TypedownArea::Table SortTable(Kind& kind) const;
  void SortKeys();
  void WriteKeys(TypedownArea& area);

  template <typename Visit>
  void ForEachKeyName(uint32_t position, Visit visit) const;
  template <typename Visit>
  void ForEachChoice(uint32_t position, Visit visit) const;
  const StoreTree& TreeOf(uint32_t position) const;
  bool IsTarget(uint32_t position) const;
  uint32_t AnchorOf(uint32_t position) const;
  uint32_t ParentOf(uint32_t position) const;
  const Key* FindKey(std::string_view text) const;
  template <typename Entry>
  std::span<const Entry> Below(const std::vector<Entry>& entries, const TypedownIndex& owner,
                               uint32_t position) const;
  TypedownArea::Record RecordOf(const TypedownIndex& owner, const Key& key) const;

  const StoreTree& tree_;
  const TypedownRules& rules_;
  const TypedownIndex* main_;
  bool lists_boxes_ = true;
  TextTable texts_;
  std::vector<uint32_t> order_, ranks_;  // of the texts as keys
  std::vector<bool> has_addresses_;      // by node of the tree
  std::array<Kind, kKinds> kinds_;
  std::vector<Box> boxes_;
  std::vector<Name> key_names_;
  std::vector<Key> keys_;              // by number of the text; many are none
  std::vector<const Key*> main_keys_;  // that are here too, likewise
  std::vector<uint8_t> content_;
};

}  // namespace lldbuild
