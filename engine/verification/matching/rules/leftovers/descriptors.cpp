#include "engine/verification/matching/rules/leftovers/classification.h"

#include <functional>

#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"

namespace matching {
namespace {

// A character of a block. The end of one block is the start of the next.
struct SLGTextCursor {
  size_t block = 0, offset = 0;

  friend bool operator==(const SLGTextCursor&, const SLGTextCursor&) = default;
};

SLGTextCursor BehindBlanks(const TextBlocks& blocks, SLGTextCursor at) {
  at.offset = SkipBlanks(blocks[at.block].text, at.offset);
  return at.offset < blocks[at.block].text.size() ? at : SLGTextCursor{at.block + 1, 0};
}

// The length of the listed word with which the text begins; a misspelt one only without a right
// one.
template <typename List>
std::optional<size_t> LeadingWordOf(const List& list, std::string_view text) {
  std::optional<ListedWord> word = SLGWordListMatchPrefix(list.plain, text);
  if (!word) word = SLGWordListFuzzyFind(list.tolerant, text);
  return word && word->length > 0 ? std::optional(word->length) : std::nullopt;
}

// --- House numbers.

struct AdjacentNumber {
  SLGTextCursor start, behind;
  std::optional<SLGTextCursor> suffix_end = {};  // the suffix begins at `behind`
};

class NumberFinder {
 public:
  NumberFinder(const SLGInstance& instance, const TextBlocks& blocks)
      : instance_(instance), blocks_(blocks) {}

  // The number, with or without a suffix, that ends just there.
  std::optional<AdjacentNumber> Before(SLGTextCursor end) const {
    for (SLGTextCursor at = end;; at = {at.block - 1, blocks_[at.block - 1].text.size()}) {
      const std::string_view text = blocks_[at.block].text;
      const size_t last = kernel::SkipBackWhile(text, at.offset, std::not_fn(kernel::IsDigit));
      if (last == 0 && at.block == 0) return std::nullopt;
      if (last == 0) continue;

      const size_t first = kernel::SkipBackWhile(text, last, kernel::IsDigit);
      const auto number = SLGTextFindAdjacentNumber({at.block, first}, end);
      return number && number->suffix_end.value_or(number->behind) == end ? number : std::nullopt;
    }
  }

  std::optional<AdjacentNumber> AtStartOf(size_t block) const {
    if (block >= blocks_.size()) return std::nullopt;
    return SLGTextFindAdjacentNumber({block, kernel::SkipBlanks(blocks_[block].text, 0)},
                                     std::nullopt);
  }

 private:
  // What stands at `street` is no suffix, whatever it reads.
  std::optional<AdjacentNumber> SLGTextFindAdjacentNumber(
      SLGTextCursor start, std::optional<SLGTextCursor> street) const {
    const std::string_view text = blocks_[start.block].text;
    const size_t end = SkipWhile(text, start.offset, kernel::IsDigit);
    if (end == start.offset || !kernel::StartsWord(text, start.offset) ||
        !SLGTextBlockAccepts(blocks_, start.block, kHouseNumber)) {
      return std::nullopt;
    }
    AdjacentNumber number{start, BehindBlanks(blocks_, {start.block, end})};
    if (number.behind != street) number.suffix_end = EndOfSuffix(number.behind);
    const bool has_other_letters = !kernel::IsBlankOrEnd(text, end) && !number.suffix_end;
    return has_other_letters ? std::nullopt : std::optional(number);
  }

  std::optional<SLGTextCursor> EndOfSuffix(SLGTextCursor at) const {
    if (at.block >= blocks_.size() || !SLGTextBlockAccepts(blocks_, at.block, kHouseSuffix)) {
      return std::nullopt;
    }
    const size_t start = SkipBlanks(blocks_[at.block].text, at.offset);
    const std::string_view text = blocks_[at.block].text;
    // The client's filters may have put their separator behind it: "12 bis; rue Haute".
    const size_t end = kernel::WordEnd(text, start);
    const std::string_view word = SLGScoreTrimTrailing(text.substr(start, end - start), "");
    const bool is_letter = word.size() == 1 && kernel::IsAnyLetter(word[0]);
    if (!is_letter && !LeadingWordOf(instance_.Settings().PremiseSuffix, word)) return std::nullopt;
    return BehindBlanks(blocks_, {at.block, end});
  }

  const SLGInstance& instance_;
  const TextBlocks& blocks_;
};

void SettleNumberAndSuffix(TextBlocks& blocks, const AdjacentNumber& number) {
  // From the right, so that the points before stay where they are.
  for (const SLGTextCursor& end : {number.suffix_end.value_or(number.behind), number.behind}) {
    if (end.offset > 0) SLGTextSplitBlock(blocks, end.block, end.offset);
  }
  size_t block = number.start.block;
  if (SLGTextSplitBlock(blocks, block, number.start.offset)) ++block;

  if (!blocks[block].mapped) SLGTextBlockAssignElement(blocks[block], kHouseNumber);
  if (number.suffix_end && !blocks[block + 1].mapped) {
    SLGTextBlockAssignElement(blocks[block + 1], kHouseSuffix);
  }
}

// --- Descriptors.

struct Descriptor {
  enum Kind : uint8_t { kCidex, kStreet, kHamlet, kIndustrialArea, kPremise, kNotPostal };

  Kind kind;
  size_t length;

  bool NamesWay() const { return kind == kStreet || kind == kHamlet; }
  DDFElementCode Element() const { return kind == kStreet ? kFrenchStreet : kLieuDit; }
  uint16_t Line() const {
    constexpr uint16_t kCidexLine = 2, kBuildingLine = 3;
    return kind == kCidex ? kCidexLine : kind == kNotPostal ? 0 : kBuildingLine;
  }
};

std::optional<Descriptor> SLGTextClassifyWord(const SLGInstance& instance, std::string_view text) {
  const std::string cidex[] = {"CIDEX"};
  if (const auto word = SLGWordListMatchPrefix(cidex, text)) {
    return Descriptor{Descriptor::kCidex, word->length};
  }
  const DDFVelmoraSettings& own = instance.Settings();
  const DDFVelmoraSharedSettings& shared = *instance.tables.shared;
  std::optional<Descriptor> found;
  const auto try_list = [&](Descriptor::Kind kind, const auto& list) {
    if (found) return;
    if (const auto length = LeadingWordOf(list, text)) found = Descriptor{kind, *length};
  };
  // Streets are called Résidence and Hameau too, but those are mostly something else.
  try_list(Descriptor::kHamlet, own.LieuDitDesc);
  try_list(Descriptor::kIndustrialArea, own.IndustrialArea);
  try_list(Descriptor::kPremise, shared.premise);
  try_list(Descriptor::kNotPostal, own.NonPAFDesc);
  try_list(Descriptor::kStreet, shared.streetDesc);
  return found;
}

size_t NextWord(std::string_view text, size_t at) {
  return SkipBlanks(text, kernel::WordEnd(text, at));
}

// Where the phrase ends that the descriptor begins. Street types occur in names ("rue du Vieux
// Chemin"), so they end only the short phrase of a flat or a CIDEX.
size_t SLGTextScanDescriptorPhrase(const SLGInstance& instance, std::string_view text, size_t start,
                                   const Descriptor& descriptor) {
  const bool is_short =
      descriptor.kind == Descriptor::kPremise || descriptor.kind == Descriptor::kCidex;
  size_t end = SkipBlanks(text, start + descriptor.length);
  for (; end < text.size(); end = NextWord(text, end)) {
    const std::optional<Descriptor> next = SLGTextClassifyWord(instance, text.substr(end));
    if (next && (is_short || !next->NamesWay())) break;
    // "Appartement 3 99 rue Haute" has the number of the house behind that of the flat.
    const bool is_house = descriptor.kind == Descriptor::kPremise && kernel::IsDigit(text[end]) &&
                          SLHHasDigit(text.substr(start, end - start));
    if (is_house) break;
  }
  return end;
}

bool BeginsLaterToken(const TextBlocks& blocks, SLGTextCursor at) {
  return at.offset == 0 && at.block > 0 && blocks[at.block - 1].token != blocks[at.block].token;
}

// Gives the block behind the phrase.
size_t SettlePhrase(TextBlocks& blocks, SLGTextCursor start, size_t end,
                    const Descriptor& descriptor) {
  SLGTextSplitBlock(blocks, start.block, end);
  const size_t index = start.block + SLGTextSplitBlock(blocks, start.block, start.offset);
  SLGTextBlock& phrase = blocks[index];
  if (!descriptor.NamesWay()) {
    SLGTextBlockAssignValue(phrase, descriptor.Line());
  } else if (SLGTextBlockAccepts(blocks, index, descriptor.Element())) {
    SLGTextBlockAssignElement(phrase, descriptor.Element());
    phrase.descriptor_length = descriptor.length;
  } else {
    // The match has its street, so this is a mistake that it has corrected.
    blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(index));
    return index;
  }
  return index + 1;
}

}  // namespace

void SettleDescriptorPhrases(const SLGInstance& instance, TextBlocks& blocks) {
  bool follows_flat = false;
  for (SLGTextCursor at; at.block < blocks.size() && !blocks[at.block].IsPostcodeOrTown();) {
    if (blocks[at.block].mapped) {
      at = {at.block + 1, 0};
      continue;
    }
    const std::string_view text = blocks[at.block].text;
    std::optional<Descriptor> descriptor = SLGTextClassifyWord(instance, text.substr(at.offset));
    // Within a name, "Les Amis du Chemin Vert", a street type begins no street.
    if (descriptor && descriptor->NamesWay() && !follows_flat && !BeginsLaterToken(blocks, at) &&
        !NumberFinder(instance, blocks).Before(at)) {
      descriptor.reset();
    }

    follows_flat = descriptor && descriptor->kind == Descriptor::kPremise;
    if (descriptor) {
      const size_t end = SLGTextScanDescriptorPhrase(instance, text, at.offset, *descriptor);
      at = {SettlePhrase(blocks, at, end, *descriptor), 0};
    } else {
      at = BehindBlanks(blocks, {at.block, kernel::WordEnd(text, at.offset)});
    }
  }
}

void SettleHouseNumber(const SLGInstance& instance, TextBlocks& blocks) {
  const NumberFinder finder(instance, blocks);
  for (size_t block = 0; block < blocks.size(); ++block) {
    if (!blocks[block].IsOnly(IsStreetOrHamlet)) continue;
    std::optional<AdjacentNumber> number = finder.Before({block, 0});
    if (!number) number = finder.AtStartOf(block + 1);
    if (number) return SettleNumberAndSuffix(blocks, *number);
  }
}

}  // namespace matching
