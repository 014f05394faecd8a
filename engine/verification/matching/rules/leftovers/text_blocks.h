// The input cut into blocks along what a match has taken of it. A block that nothing took has
// classes, the elements that it may still be; classification.h whittles them down.
#pragma once

#include <string>
#include <vector>

#include "engine/verification/matching/core/types/objects.h"

namespace matching {

// The elements that the classification tells apart, in the order of SLGTextClassTable.
enum class TextClass : uint8_t {
  kPostcode,
  kDepartment,
  kTown,
  kCedexTown,
  kLongTownName,
  kBoxTown,
  kDistrict,
  kHamletType,
  kHamletLink,
  kHamletName,
  kHamlet,
  kBox,
  kStreetType,
  kStreetLink,
  kStreetName,
  kStreet,
  kNumber,
  kSuffix,
  kOther,  // any element that the table lacks
};

class TextClasses {
 public:
  constexpr TextClasses() = default;
  constexpr TextClasses(TextClass only) : TextClasses(only, only) {}
  constexpr TextClasses(TextClass first, TextClass last) : bits_(Bit(last) * 2 - Bit(first)) {}

  constexpr bool Has(TextClass one) const { return (bits_ & Bit(one)) != 0; }
  constexpr TextClasses operator|(TextClasses other) const { return OfBits(bits_ | other.bits_); }
  constexpr TextClasses operator~() const { return OfBits(~bits_); }

 private:
  static constexpr uint32_t Bit(TextClass one) { return 1u << static_cast<unsigned>(one); }
  static constexpr TextClasses OfBits(uint32_t bits) {
    TextClasses classes;
    classes.bits_ = bits;
    return classes;
  }

  uint32_t bits_ = 0;
};

inline constexpr TextClasses kHamletClasses = {TextClass::kHamletType, TextClass::kHamlet};
inline constexpr TextClasses kStreetClasses = {TextClass::kStreetType, TextClass::kStreet};

inline constexpr DDFElementCode kFrenchStreet = "S11"_element, kLieuDit = "L42"_element;
inline constexpr DDFElementCode kHouseSuffix = "P12"_element;

}  // namespace matching

struct SLGTextBlock {
  std::string text;
  uint16_t token = 0;
  size_t start = 0;              // of the text in that of its token
  bool alone_on_line = false;    // its token shares its line of the input with no other
  size_t descriptor_length = 0;  // of the street or hamlet type with which it begins

  bool mapped = false;
  bool settled = false;       // its class is decided
  bool class_only = false;    // it is no element, and all that is known of it is its line
  bool single_class = false;  // it is to end with one class, or be dropped
  std::vector<DDFElementCode> classes;
  uint16_t line = 0;  // of the French address, for text that is no element; 0: unknown

  enum class Retention : uint8_t { kNone, kAsElement, kAsText };
  Retention retention = Retention::kNone;  // as an element it is its one class

  // Whether it has classes, and the test holds for all.
  template <typename Test>
  bool IsOnly(Test test) const {
    for (const DDFElementCode& code : classes) {
      if (!test(code)) return false;
    }
    return !classes.empty();
  }
  bool MayBe(const DDFElementCode& element) const;
  // It belongs to the last line: a postcode, or any place but a hamlet.
  bool IsPostcodeOrTown() const;
};

namespace matching {

using TextBlocks = std::vector<SLGTextBlock>;

bool IsStreetOrHamlet(const DDFElementCode& code);

}  // namespace matching

matching::TextClass SLGTextElementIndex(const DDFElementCode& code);

// Both settle the block: as one element, or as text for a line.
void SLGTextBlockAssignElement(SLGTextBlock& block, const DDFElementCode& element);
void SLGTextBlockAssignValue(SLGTextBlock& block, uint16_t line);
void SLGTextBlockTrim(SLGTextBlock& block);

// Makes two blocks of one, alike but for their texts. Nothing happens at either end of the text,
// and the result is false then.
bool SLGTextSplitBlock(matching::TextBlocks& blocks, size_t block, size_t offset);
// Removes the classes for which the test holds. A block that loses all of them can only be text.
template <typename Test>
void SLGTextRemoveClass(SLGTextBlock& block, Test is_ruled_out) {
  if (std::erase_if(block.classes, is_ruled_out) == 0) return;
  block.settled =
      block.classes.empty() ? block.class_only : block.single_class && block.classes.size() == 1;
  if (block.classes.empty() && !block.single_class) block.class_only = true;
}

// Whether the block is the element or, when the match has not found that elsewhere, may be it.
bool SLGTextBlockAccepts(const matching::TextBlocks& blocks, size_t block,
                         const DDFElementCode& element);
