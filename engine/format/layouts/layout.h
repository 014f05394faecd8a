// A layout: how many lines an address gets, which elements stand on them and how these are joined.
//
// What depends on settings alone is settled when the layout is loaded, because a pick list formats
// a thousand addresses for each key that somebody presses: items stand in the order in which they
// are placed, lists are resolved and sorted, conditions that this layout never asks for are gone.
// Formatting only reads a layout; the exceptions are the sets of its extra data.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/extra_data.h"
#include "engine/format/values/abbreviations.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/layout_rules.h"
#include "kernel/element_code.h"

namespace format {

// Objects that only layouts have; the others are in element_data.h.
inline constexpr uint16_t kAddenzaItem = 14;  // level: the set, tag: its item
inline constexpr uint16_t kLiteral = 15;

// A text of at most 7 characters; longer ones are cut. Each client of a server has a hundred items
// with six such texts, which as strings would take most of a layout's memory.
class ShortText {
 public:
  ShortText& operator=(std::string_view text) {
    length_ = static_cast<uint8_t>(text.copy(characters_.data(), characters_.size()));
    return *this;
  }
  operator std::string_view() const { return {characters_.data(), length_}; }
  size_t size() const { return length_; }
  friend bool operator==(const ShortText& a, std::string_view b) {
    return std::string_view(a) == b;
  }

 private:
  std::array<char, 7> characters_ = {};
  uint8_t length_ = 0;
};

}  // namespace format

// What a layout is loaded for.
enum class FMTPurpose : uint16_t {
  kAddress = 0,
  kExtra = 1,
  kPartial = 2,
  kPicklist = 3,  // only items with kInPicklist are shown
  kAddenza = 4,   // no lines: all extra data sets that there are
  kSagora = 5,
};

struct FMTLayoutLine {
  enum Kind : uint16_t { kPlain = 0, kNames = 1, kAddenza = 2, kCodeText = 3, kUnplaced = 4 };

  // Bits of `flags`: what the line names. KXFAddr::Line has further ones.
  static constexpr uint32_t kHasNames = 0x10;
  static constexpr uint32_t kHasElements = 0x20;
  static constexpr uint32_t kHasCodeText = 0x40;
  static constexpr uint32_t kHasAddenza = 0x80;
  static constexpr uint32_t kHasUnplaced = 0x100;
  static constexpr uint32_t kUnknownAddenza = 0x8000;
  static constexpr uint32_t kAddenzaNotAvailable = 0x10000;
  static constexpr uint32_t kMaySplit = 0x80000;  // a retained text may go on in the next line

  static constexpr uint16_t kUsualWidth = 60;

  uint16_t width = kUsualWidth;
  Kind kind = kPlain;
  uint32_t flags = 0;
  std::string description;   // its label, at most 127 characters
  std::string item_list;     // for callers that offer the extra data, at most 127 characters
  std::string text;          // as configured
  bool is_constant = false;  // it has literals and nothing else: no element flows onto it
};

struct FMTLayoutItem {
  // Bits of `flags`, besides kJoinsNext, kJoinsPrevious and kSubmittedElement.
  static constexpr uint32_t kCapitals = 0x10;
  static constexpr uint32_t kAbbreviate = 0x20;
  static constexpr uint32_t kNamed = 0x40;  // in a line, not taken from the element order
  static constexpr uint32_t kOwnSeparators = 0x80;
  static constexpr uint32_t kOwnTerminators = 0x100;
  static constexpr uint32_t kInPicklist = 0x200;
  static constexpr uint32_t kWithoutMarked = 0x400;  // "GBRDEM.Units.N": no value where marked
  static constexpr uint32_t kWhetherMarked = 0x800;  // "GBRDEM.Units.I": "Y" or "N"
  static constexpr uint32_t kHidden = 0x1000;
  static constexpr uint32_t kSmallLetters = 0x2000;
  static constexpr uint32_t kMaySplit = 0x4000;
  static constexpr uint32_t kClosesLine = 0x8000;  // a frame that stands behind all else

  DDFElementCode element;  // item kAnyElement: the whole element
  uint32_t flags = 0;
  // The lines on which it may stand, from 0; a fixed item has one.
  uint16_t first_line = 0, last_line = 0;
  uint16_t repeat = 0;  // it starts this many lines later

  // "Before" goes in front of the item, "after" in front of what follows it on the line. The
  // terminators count when the item is the last one on its line: "after" ends this line, "before"
  // then ends the filled line above it.
  format::ShortText separator_before = {}, separator_after = {};
  format::ShortText terminator_before = {}, terminator_after = {};
  format::ShortText prefix = {}, suffix = {};

  // The text of a literal, or the picture for the values of an extra data item.
  std::string literal = {};

  bool IsFixed() const { return first_line == last_line; }
  bool MayStandOn(uint16_t line) const { return first_line <= line && line <= last_line; }
};

// What a layout needs to show elements: all that its copies have.
struct FMTShownLayout {
  std::vector<FMTLayoutLine> lines;
  // First the frames, by line: literals at the beginning or end of a line, whatever flows across
  // it. Then the others in the order in which they are placed, so by last_line.
  std::vector<FMTLayoutItem> items;
  size_t frames = 0;

  FMTPurpose purpose = FMTPurpose::kAddress;
  uint16_t variation_index = 0;
  // The data set's rules as this layout changes them. `conditional` only has the entries that hold
  // for this layout.
  std::shared_ptr<settings::Variation> variation;  // shared by copies, as it stays once loaded

  std::string element_separator;  // empty: a blank; at most 7 characters
  std::string line_terminator;    // at most 7 characters
  std::string LocalCountryName;
  std::string Comment;
  std::string ConditionalFormat;  // upper case
  bool FlattenDiacritics = false;
  bool TabSeparatePostcode = false;

  // The layout's own abbreviations or those of the data set.
  std::shared_ptr<const format::Abbreviations> abbreviations;
  std::shared_ptr<const format::Substitutions> substitutions;  // null: none

  // Codes of extra data sets. One that cannot be opened leaves the list for good.
  std::vector<std::string> sets;
};

struct FMTLayoutSpec : FMTShownLayout {
  bool AbbreviateAddr = false;  // streets take a shorter form to fit
  bool UniqueZipFormatOnly = false;
  bool retention = false;
  settings::SubPremiseFormat sub_premise_format = settings::SubPremiseFormat::kNone;
  bool special_abbreviations = false;
  bool special_abbreviations32 = false;
  char MultiValueDPSeparator = 0;  // between several values of one extra data item
  char VerifyInputRetain = 0;      // 'E' or 'A'

  std::vector<std::string> item_names;   // of extra data: "GBRGRD.Easting", as written
  std::unique_ptr<AddenzaSets> addenza;  // made when first needed
  bool lacks_rural_set = false;          // the server did not have it, and is not asked again
  bool lost_set = false;                 // one could not be opened, and is no longer among `sets`
};

namespace format {

// What formatting needs of a layout to show elements, without its extra data items and the options
// of final addresses. The elements picked are not shown in pick lists, and with apply_mappings
// neither is what a condition may put in their place.
std::unique_ptr<FMTLayoutSpec> CopyLayout(const FMTLayoutSpec& layout,
                                          std::span<const DDFElementCode> picked,
                                          bool apply_mappings);

}  // namespace format

// --- What callers ask about a layout. Lines count from 0.

uint16_t FMTGetLayoutVariation(const FMTLayoutSpec& layout,
                               const settings::Variation** variation = nullptr);
uint16_t FMTGetLineCount(const FMTLayoutSpec& layout);
const std::string& FMTGetLayoutComment(const FMTLayoutSpec& layout);
const std::string& FMTGetLayoutLineTerminator(const FMTLayoutSpec& layout);
const std::string& FMTGetLayoutElementSeparator(const FMTLayoutSpec& layout);
uint16_t FMTGetLineWidth(const FMTLayoutSpec& layout, uint16_t line);
uint16_t FMTGetLineKind(const FMTLayoutSpec& layout, uint16_t line);
const std::string& FMTGetLineDescription(const FMTLayoutSpec& layout, uint16_t line);
const std::string& FMTGetLineItemList(const FMTLayoutSpec& layout, uint16_t line);
bool FMTLineHasFixedItem(const FMTLayoutSpec& layout, uint16_t line);
std::span<const FMTLayoutItem> FMTGetLayoutItems(const FMTLayoutSpec& layout);

// Whether an item shows the element; with use_mappings also one that a condition may put in its
// place. A tag kAnyElement on either side agrees with every tag.
bool FMTLayoutShowsElement(const FMTLayoutSpec& layout, const DDFElementCode& element,
                           bool use_mappings, uint16_t* item_index = nullptr);
// The element that a condition may put in place of this one.
bool FMTFindConditionalMapping(const FMTLayoutSpec& layout, const DDFElementCode& element,
                               DDFElementCode* target);
// The tag that a condition puts in place of this item's when the address has only this level;
// kAnyElement for none. Without an item, that of the first one for the level.
uint16_t FMTResolveItemTag(const FMTLayoutSpec& layout, const UFElementLevel& level,
                           uint16_t object, const FMTLayoutItem* item = nullptr);
