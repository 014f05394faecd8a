/*
 * Sorts element codes into the classes of the classification, and changes text blocks so that
 * their flags, classes and places in the token stay in step. A block starts with several possible
 * classes and is settled as one element or as plain text for a line. Splitting and trimming move
 * the start along with the text, so a block can still be found in its token.
 */
#include "engine/verification/matching/rules/leftovers/text_blocks.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

constexpr DDFElementCode SLGTextClassTable[] = {
    "C11"_element,  "L11"_element,  "L21"_element,  "L22"_element,  "L23"_element, "L24"_element,
    "L31"_element,  "L421"_element, "L422"_element, "L423"_element, kLieuDit,      "B00"_element,
    "S111"_element, "S112"_element, "S113"_element, kFrenchStreet,  kHouseNumber,  kHouseSuffix};
// Only the count is checked. The order must follow TextClass by hand, because a row's index
// becomes its class.
static_assert(std::size(SLGTextClassTable) == static_cast<size_t>(TextClass::kOther));

}  // namespace

bool IsStreetOrHamlet(const DDFElementCode& code) {
  return code.object == datafiles::kStreet || kernel::ElementsAgree(code, kLieuDit);
}

}  // namespace matching

bool SLGTextBlock::MayBe(const DDFElementCode& element) const {
  return DDFElementInList(classes, element);
}

// A single class that is a hamlet or a street is enough to make this false.
bool SLGTextBlock::IsPostcodeOrTown() const {
  return IsOnly([](const DDFElementCode& code) {
    return code.object == datafiles::kPostcode ||
           (code.object == datafiles::kPlace && !matching::IsStreetOrHamlet(code));
  });
}

matching::TextClass SLGTextElementIndex(const DDFElementCode& code) {
  const auto fits = [](uint16_t of_row, uint16_t own) {
    return of_row == own || of_row == kAnyElement;
  };
  // The first row that fits wins, so a row that leaves its item open must stand behind those that
  // name one. Without a fit the index is the table's size, which is kOther.
  const auto row = std::ranges::find_if(matching::SLGTextClassTable, [&](const auto& listed) {
    return listed.object == code.object && fits(listed.level, code.level) &&
           fits(listed.tag, code.tag) && fits(listed.item, code.item);
  });
  return static_cast<matching::TextClass>(row - std::begin(matching::SLGTextClassTable));
}

void SLGTextBlockAssignElement(SLGTextBlock& block, const DDFElementCode& element) {
  block.settled = block.single_class = true;
  // SLGTextRemoveClass takes this flag as the answer to whether an emptied block is settled, so it
  // must not linger from before.
  block.class_only = false;
  block.classes.assign(1, element);
}

void SLGTextBlockAssignValue(SLGTextBlock& block, uint16_t line) {
  block.settled = block.class_only = true;
  block.single_class = false;
  block.classes.clear();
  block.line = line;
}

void SLGTextBlockTrim(SLGTextBlock& block) {
  // Must come before the trimming, which removes the blanks counted here.
  block.start += kernel::SkipBlanks(block.text, 0);
  kernel::TrimInPlace(block.text);
}

bool SLGTextSplitBlock(matching::TextBlocks& blocks, size_t block, size_t offset) {
  if (offset == 0 || offset >= blocks[block].text.size()) return false;
  KXAllocating what("SLG: allocating additional space for classified text blocks");
  SLGTextBlock rest = blocks[block];
  rest.text.erase(0, offset);
  rest.start += offset;
  blocks[block].text.resize(offset);
  // Later blocks move up by one, and references into the vector may dangle. Cutting "Rear Apt 9"
  // at 5 leaves "Rear " with its blank.
  blocks.insert(blocks.begin() + static_cast<ptrdiff_t>(block) + 1, std::move(rest));
  return true;
}

bool SLGTextBlockAccepts(const matching::TextBlocks& blocks, size_t block,
                         const DDFElementCode& element) {
  if (!blocks[block].MayBe(element)) return false;
  // The block itself cannot stand in its own way here, as it is not mapped.
  return blocks[block].mapped || std::ranges::none_of(blocks, [&](const SLGTextBlock& other) {
           return other.mapped && other.MayBe(element);
         });
}
