/*
 * Works out what becomes of the input that a stored match has left over.
 * SLGTextEvaluateReliability classifies the input into blocks once, and SLGTextCollectRetained
 * turns the marked ones into match.retained, where the pieces of one element are joined. With
 * Certification the same blocks also show which elements of the record may have been typed as
 * something else. Those codes must be in instance.search before the reliability rules are
 * evaluated.
 */
#include <algorithm>
#include <tuple>

#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/rules/leftovers/classification.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// The block's text, with the words that the client's filters have replaced as they were typed.
std::string SLGTextRestoreOriginalWords(const SLGToken& token, const SLGTextBlock& block) {
  std::string text;
  size_t copied = 0;
  std::vector<protocol::ReplacedWord> words = token.words;
  // The text is copied from left to right, so the words must come in that order. Sorting a copy
  // leaves the token as it is.
  std::ranges::sort(words, {}, &protocol::ReplacedWord::position);
  for (const protocol::ReplacedWord& word : words) {
    // Passes over words before the block and words that overlap one already put back. It also
    // keeps the unsigned subtraction below from wrapping.
    if (word.position < block.start + copied) continue;
    const size_t offset = word.position - block.start;
    if (offset + word.length > block.text.size()) continue;
    // For a block "BD HAUT" at 10 and a word at 10 of length 2 that was typed as "Boul", this
    // appends "Boul" and sets `copied` to 2; the rest " HAUT" follows after the loop.
    text.append(block.text, copied, offset - copied).append(word.text);
    copied = offset + word.length;
  }
  text.append(block.text, copied);
  // The typed words can be longer than what replaced them, so the limit is applied to the result.
  kernel::CutAt(text, kLongestTokenText);
  return text;
}

// Both ends are inclusive.
struct BlockSpan {
  size_t first, last;
};

// Spans from the first to the last block that can only be this element. Blocks in between may be
// something else and still count as inside.
std::optional<BlockSpan> SLGTextFindBlockForElement(const TextBlocks& blocks,
                                                    const DDFElementCode& element) {
  std::optional<BlockSpan> span;
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (blocks[i].IsOnly([&](const auto& code) { return kernel::ElementsAgree(code, element); }))
      span = BlockSpan{span ? span->first : i, i};
  }
  return span;
}

// The pieces of a street or hamlet, which follow each other, become one text with sub-items.
void JoinSubItems(std::vector<SLGRetainedItem>& items) {
  KXAllocating what("SLG: Unable to allocate space to group retention items");
  // Relies on the order made by SLGTextCollectRetained: the pieces of one element must be
  // neighbours, or they would end up as several items. The joined item keeps the token, line and
  // flags of its first piece.
  for (auto item = items.begin(); item != items.end(); ++item) {
    if (item->as_text || item->element.item == kAnyElement) continue;
    const auto end = std::find_if(item, items.end(), [&](const SLGRetainedItem& other) {
      return !SameElement(other.element, item->element) || other.element.item == kAnyElement;
    });
    // These are views into the texts of the items, so nothing may be erased or overwritten before
    // the joined text is complete.
    std::array<std::string_view, kScoredItems> parts;
    for (auto part = item; part != end; ++part) {
      if (part->element.item < parts.size()) parts[part->element.item] = kernel::Trim(part->text);
    }

    std::string text;
    for (const std::string_view part : parts) {
      if (!text.empty()) text += datafiles::kNextItem;
      text += part;
    }
    kernel::CutAt(text, kLongestTokenText);
    // Drops the separators of empty sub-items at the end, so "rue^Haute^^" becomes "rue^Haute". If
    // nothing else is there, npos + 1 is 0 and the text becomes empty.
    text.resize(text.find_last_not_of(datafiles::kNextItem) + 1);
    item->text = std::move(text);
    item->element.item = kAnyElement;
    // Steps back to the joined item, so that the loop goes on with the one behind the run.
    item = items.erase(item + 1, end) - 1;
  }
}

void SLGTextCollectRetained(const Tokens& tokens, const TextBlocks& blocks,
                            std::vector<SLGRetainedItem>& items) {
  KXAllocating what("SLG: allocating memory for text blocks to retain");
  // A hamlet serves as the point of reference only when there is no street. With neither, no item
  // is flagged as before or after the match.
  std::optional<BlockSpan> way = SLGTextFindBlockForElement(blocks, kFrenchStreet);
  if (!way) way = SLGTextFindBlockForElement(blocks, kLieuDit);

  items.clear();
  for (size_t i = 0; i < blocks.size(); ++i) {
    const SLGTextBlock& block = blocks[i];
    if (block.retention == SLGTextBlock::Retention::kNone) continue;
    SLGRetainedItem& item = items.emplace_back();
    item.text = SLGTextRestoreOriginalWords(tokens[block.token], block);
    item.as_text = block.retention == SLGTextBlock::Retention::kAsText;
    if (!item.as_text) item.element = block.classes.front();
    item.token = block.token;
    item.line = block.line;
    item.flags = block.alone_on_line ? UnusedFlags::kWholeToken : UnusedFlags::kPartOfToken;
    if (way && i < way->first) item.flags |= UnusedFlags::kBeforeMatch;
    if (way && i > way->last) item.flags |= UnusedFlags::kAfterMatch;
  }

  // Plain texts come first, because false sorts before true, and the stable sort leaves them in
  // the order of the input. The others are grouped by element for JoinSubItems.
  std::ranges::stable_sort(items, {}, [](const SLGRetainedItem& item) {
    const DDFElementCode& code = item.element;
    return std::tuple(!item.as_text, code.object, code.level, code.tag, code.item);
  });
  JoinSubItems(items);
}

// The sub-items of the record that nothing matched, although some left-over text may be them.
void SLGTextCollectIncorrectCodes(const SLGMatch& match, const TextBlocks& blocks,
                                  settings::ElementList& codes) {
  KXAllocating what("SLG: allocating memory for incorrect OLTs");
  const auto some_block_may_be = [&](const DDFElementCode& code, bool mapped) {
    return std::ranges::any_of(blocks, [&](const SLGTextBlock& block) {
      return block.mapped == mapped && block.MayBe(code);
    });
  };
  codes.clear();
  SLGWalkElements(match.data, [&](DDFElementCode code, std::string_view text) {
    // The map tells which of the element's names was matched; without an entry the first name is
    // examined.
    const SLGMapEntry* entry = FindEntry(match.map, code);
    const std::string_view name = NameOfText(text, entry != nullptr ? entry->name_number : 0).text;
    for (code.item = 0; code.item < kScoredItems; ++code.item) {
      const bool is_held = !kernel::Trim(datafiles::SubItem(name, code.item)).empty();
      // A code is listed when the record holds the sub-item, no mapped block may be it and some
      // unmapped block may.
      if (is_held && !some_block_may_be(code, true) && some_block_may_be(code, false))
        codes.push_back(code);
    }
    return false;
  });
}

}  // namespace
}  // namespace matching

void SLGTextEvaluateReliability(SLGInstance& instance, SLGMatch& match,
                                const SLGElementStateTable& states) {
  using namespace matching;
  const TextBlocks blocks = SLGTextClassifyUnmapped(instance, match);
  SLGTextCollectRetained(instance.request.tokens, blocks, match.retained);
  // Without Certification the retained items are still set, but the results in match.frx are not
  // touched.
  if (!instance.options.Certification) return;

  SLGTextCollectIncorrectCodes(match, blocks, instance.search.unmapped_elements);
  const auto holds = [&](std::string_view name, const SLGRuleScript& rule) {
    // A rule that is not configured counts as not fulfilled and is not evaluated.
    return !rule.empty() && RuleHolds(instance, name, rule, {states, match.data, match.map});
  };
  const DDFVelmoraSettings& rules = instance.Settings();
  match.frx.reliable = holds("ReliableAddress", rules.ReliableAddress);
  match.frx.reliable_town_checked =
      holds("ReliableAddressTownChecked", rules.ReliableAddressTownChecked);
  match.frx.reliable_special = holds("ReliableAddressSpecial", rules.ReliableAddressSpecial);
}
