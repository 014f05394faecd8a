// The record of an address, or of the beginning of one, as every engine module passes it: objects
// (street, premise, ...) with levels, levels with texts. Objects stand with the deepest node of the
// address tree first, and so do the levels within an object.
//
// Records are plain values: a copy is a deep copy, an assignment reuses the memory of its target,
// and a record that is cleared and filled again allocates nothing once it has grown. Memory that
// runs out leaves as std::bad_alloc, with its text, to the door of the caller's module.
#pragma once

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/reused_list.h"
#include "kernel/element_code.h"
#include "kernel/types.h"

namespace datafiles {

// Object types of an address.
inline constexpr uint16_t kPremise = 0;
inline constexpr uint16_t kRange = 1;  // a run of premises or other elements in one level
inline constexpr uint16_t kOrganisation = 2;
inline constexpr uint16_t kStreet = 3;
inline constexpr uint16_t kPostcode = 4;
inline constexpr uint16_t kPoBox = 5;
inline constexpr uint16_t kPlace = 6;
inline constexpr uint16_t kCountry = 7;
inline constexpr uint16_t kPlaceholder = 9;  // delivery id or "the building itself": has no texts
inline constexpr uint16_t kName = 11;
inline constexpr uint16_t kDefinedValues = 12;  // extra data of a set that the settings define
inline constexpr uint16_t kCodeText = 13;       // computed from ancillary bytes, never stored
inline constexpr uint16_t kFinding = 16;        // written by the engines
inline constexpr uint16_t kTelephoneKey = 17;
inline constexpr uint16_t kKey = 18;
inline constexpr uint16_t kUnplaced = 19;  // text for which the engines found no element
inline constexpr uint16_t kObjectTypes = 20;

// The text that a layout or a program has for the barcodes of its customer. The other tags there
// are the engines' own: in North America the first holds the marks of a verified match.
inline constexpr DDFElementCode kCustomerText = {kFinding, 0, 18};

// Positions number the nodes of the address tree depth first; 0 is the root and, in a record, none.
inline constexpr uint32_t kNoPosition = 0xFFFFFFFF;
inline constexpr uint32_t kPositionMark = 0x80000000;  // free for callers' own use
inline constexpr uint32_t kNoMember = 0xFFFFFFFF;
inline constexpr uint16_t kUnmatched = 0xFFFF;

// Separators in element texts. A text holds groups of names (an alternative name begins a new
// group), a group the forms of one name, and a name its sub-items.
inline constexpr char kNextGroup = 0x05;     // shown as "\"
inline constexpr char kNextName = 0x0B;      // shown as "/"
inline constexpr char kNextItem = 0x11;      // shown as "^"
inline constexpr char kMemberNumber = 0x07;  // in a range's template: place of the member's number

// The official name of an element, without the other forms and alternatives behind it.
inline std::string_view FirstName(std::string_view text) {
  return text.substr(0, std::min(text.find(kNextGroup), text.find(kNextName)));
}

// Whether an element has no official name, but others.
inline bool HasOnlyAliases(std::string_view text) {
  return text.starts_with(kNextGroup) || text.starts_with(kNextName);
}

// One sub-item of a name, from 0; empty when it has fewer.
inline std::string_view SubItem(std::string_view name, uint16_t item) {
  for (; item > 0; --item) {
    const size_t end = name.find(kNextItem);
    if (end == std::string_view::npos) return {};
    name.remove_prefix(end + 1);
  }
  return name.substr(0, name.find(kNextItem));
}

// Bits of LL2Level::wAdsFlags. The lowest two are free marks of the data.
inline constexpr uint16_t kLevelSuppressed = 0x0004;     // from suppression data
inline constexpr uint16_t kLevelAdditional = 0x0100;     // from an additional data set
inline constexpr uint16_t kLevelAlternative = 0x0200;    // not the postal form of the address
inline constexpr uint16_t kLevelHasAdditional = 0x0400;  // an additional set holds data below
inline constexpr uint16_t kLevelAdditionalEnd = 0x0800;  // an address of such a set ends here
inline constexpr uint16_t kLevelBaseEnd = 0x1000;        // an address of the base data ends here
inline constexpr uint16_t kLevelKnownPremise = 0x2000;   // confirmed by the base data
inline constexpr uint16_t kLevelDeliveryPoint = 0x4000;  // nothing of the address proper below
inline constexpr uint16_t kLevelMerged = 0x8000;         // stands for a base node or range member

}  // namespace datafiles

struct LL2Tag {
  uint16_t number = 0;
  uint16_t wMatchNum = datafiles::kUnmatched;  // the name that the search text matched, from 0
  std::string sTagData;

  void Clear() {
    number = 0;
    wMatchNum = datafiles::kUnmatched;
    sTagData.clear();
  }
};

// One run within a range: what its members are called, and which element they stand for.
struct LL2RangeItem {
  int32_t dwStep = 1;
  uint8_t byIxType = 0;
  bool bIsNumeric = true;
  uint32_t dwNum = 0;   // number of the first member, or its letter
  uint32_t bySize = 0;  // digits, filled up with zeros
  uint16_t wObjType = 0;
  uint16_t wLevelNum = 0;
  uint16_t wTagNumber = 0;              // added to the numbers of the tags below
  datafiles::ReusedList<LL2Tag> ptTag;  // texts around the number, with kMemberNumber in its place
  uint16_t wStartNumerator = 0, wStartDenominator = 0;  // of the first member
  uint16_t wEndNumerator = 0, wEndDenominator = 0;      // of the last one
  std::string psMatch;                                  // the chosen member; empty: none
  std::string psStartSuffix, psEndSuffix;

  void Clear();
};

// Parallel runs with the same number of members: houses 2 to 20 with the postcodes 1001 to 1010.
struct LL2Range {
  // Bits of dwType: what the first and the last member have besides their number.
  static constexpr uint32_t kHasFractions = 1, kHasSuffixes = 2;

  uint32_t dwType = 0;
  bool bIsChildI = false;
  uint32_t dwCount = 0;  // members; 0 is open
  datafiles::ReusedList<LL2RangeItem> items;

  bool empty() const { return items.empty(); }
  void Clear();
};

namespace datafiles {

// What a level says besides its texts.
struct LevelData {
  uint32_t dwPos = 0;
  uint16_t wAdsFlags = 0;
  uint32_t dwMergedDplPos = 0;               // base position that the level stands for
  uint32_t dwMergedRangeOffset = kNoMember;  // and the member of the range there
  uint32_t dwFurther = 0;                    // carried along, never read
};

}  // namespace datafiles

struct LL2Level : datafiles::LevelData {
  uint16_t number = 0;
  std::vector<uint8_t> ancillary;  // codes of the address; in a range one equal slice per member
  datafiles::ReusedList<LL2Tag> tags;
  LL2Range range;  // only in levels of object 1, empty elsewhere

  const LL2Tag* FindTag(uint16_t tag) const;
  LL2Tag* FindTag(uint16_t tag) { return const_cast<LL2Tag*>(std::as_const(*this).FindTag(tag)); }
  void Clear();
};

struct LL2Object {
  uint16_t type = 0;
  datafiles::ReusedList<LL2Level> levels;

  const LL2Level* FindLevel(uint16_t level) const;
  LL2Level* FindLevel(uint16_t level) {
    return const_cast<LL2Level*>(std::as_const(*this).FindLevel(level));
  }
  void Clear();
};

struct LL2Data {
  datafiles::ReusedList<LL2Object> objects;  // at most one of each type
  std::string data_set;                      // code of the additional data set; empty for base data
  uint32_t position_base = 0;                // first position of that set
  uint32_t position_limit = 0;               // first position behind the base data

  const LL2Object* FindObject(uint16_t type) const;
  LL2Object* FindObject(uint16_t type) {
    return const_cast<LL2Object*>(std::as_const(*this).FindObject(type));
  }
  const LL2Level* FindLevel(uint16_t type, uint16_t level) const;
  LL2Level* FindLevel(uint16_t type, uint16_t level) {
    return const_cast<LL2Level*>(std::as_const(*this).FindLevel(type, level));
  }
  void Clear();
};

using UFElementData = LL2Data;
using UFElementObject = LL2Object;
using UFElementLevel = LL2Level;
using UFElementTag = LL2Tag;
using UFRangeObject = LL2Range;
using UFRangeItem = LL2RangeItem;
using LL2RangeDescription = LL2Range;

// --- Adding. References into a record end when something is added to it; but what is added may
// come from the record itself.

namespace datafiles {

struct ElementSlot {
  LL2Object* object;
  LL2Level* level;
  LL2Tag* new_tag;  // null when the tag was there already, and for placeholders, which have none
};

}  // namespace datafiles

datafiles::ElementSlot UFFindOrAddElementSlot(LL2Data& data, const DDFElementCode& code);

// Adds one element. One that is there already keeps its text and match number, but its level takes
// the new level data.
LL2Level& UFAddElement(LL2Data& data, const DDFElementCode& code, std::string_view text,
                       uint16_t wMatchNum = datafiles::kUnmatched, datafiles::LevelData level = {},
                       std::span<const uint8_t> ancillary = {});
// A position of 0 and ancillary bytes for a level that has some change nothing.
void UFSetLevelData(LL2Level& level, const datafiles::LevelData& data,
                    std::span<const uint8_t> ancillary = {});
// Sets the text of an element, which is added when missing, and its level's position when not 0.
LL2Level& LL2AddAddressElement(LL2Data& data, uint32_t position, const DDFElementCode& code,
                               std::string_view text);

// Always appends, even beside a level of the same number.
LL2Level& UFAppendLevelCopy(LL2Data& data, const LL2Level& source, uint16_t object,
                            bool copy_ancillary = true);

// --- Finding. Parts of a code that are kAnyElement agree with everything; ranges are searched only
// where it says so.

const LL2Tag* LL2FindTag(const LL2Data& data, const DDFElementCode& code);
inline LL2Tag* LL2FindTag(LL2Data& data, const DDFElementCode& code) {
  return const_cast<LL2Tag*>(LL2FindTag(std::as_const(data), code));
}
namespace datafiles {
// The official name of the element that LL2FindTag finds, or empty.
inline std::string_view ElementName(const LL2Data& data, const DDFElementCode& code) {
  const LL2Tag* tag = LL2FindTag(data, code);
  return tag != nullptr ? FirstName(tag->sTagData) : std::string_view();
}
}  // namespace datafiles
// Whether the element is there with a text, or is what a range stands for.
bool LL2HasTag(const LL2Data& data, const DDFElementCode& code);
// Whether a range stands for premises of that level and tag.
bool LL2HasRangeFor(const LL2Data& data, uint16_t level, uint16_t tag);
const LL2Range* LL2GetRangeOfData(const LL2Data& data);
inline LL2Range* LL2GetRangeOfData(LL2Data& data) {
  return const_cast<LL2Range*>(LL2GetRangeOfData(std::as_const(data)));
}
// Whether the record fulfils "SET,element,value,value...". Another set's code is no; "*" is any
// text; a missing element is yes without values or with one that begins with "$".
bool LL2TestElementCondition(const LL2Data& data, std::string_view condition,
                             std::string_view data_set);

// A level of one or more records, which keep owning it and must not change meanwhile.
struct UFLevelEntry {
  uint16_t object;
  const LL2Level* level;
};
// Adds the record's levels to entries in ascending order of position; the first level at a position
// stays. Without include_all, levels whose texts are all empty or begin with an alternative name
// are left out.
void UFCollectLevelsByPosition(std::vector<UFLevelEntry>& entries, const LL2Data& data,
                               bool include_all);
// Place of the position among such entries, or where it would be inserted.
size_t UFFindLevelPosition(std::span<const UFLevelEntry> entries, uint32_t position, bool* found);

namespace datafiles {

// Puts the deepest objects first, and the deepest levels within each, as callers rely on; levels
// without a position come last. What is in order stays as it is.
void SortByDepth(LL2Data& data);

}  // namespace datafiles

// --- Removing. Levels and objects that become empty go too.

// The first tag that agrees with the code, or the range level that stands for it.
void LL2RemoveElement(LL2Data& data, const DDFElementCode& code);
void LLDRemoveLevelAtPos(LL2Data& data, uint32_t position);
