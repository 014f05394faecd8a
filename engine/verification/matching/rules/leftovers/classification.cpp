/*
 * Cuts the input into blocks, matched or left over, and decides which of the leftovers to keep,
 * and whether as an element or as plain text. One vector of blocks passes through all steps and is
 * changed in place, so their order matters. First some blocks are settled by their words, by their
 * numbers or by having a single class; these then rule classes out for the unsettled ones, as do
 * the matched elements, the input layout and the usual order of an address. The last steps read
 * the number of classes left: one may make an element, none or several make text. An exempt
 * postcode ends the work early, with only the lines above the town kept.
 */
#include "engine/verification/matching/rules/leftovers/classification.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/driver/input_rules.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {
namespace classification {

using enum TextClass;
using Retention = SLGTextBlock::Retention;

constexpr size_t kMostClasses = 30;
constexpr uint16_t kTownLevel = 1;
// The numbers have to stay consecutive, because SLGTextExpandClasses counts from the link words up
// to the name.
constexpr uint16_t kTypeItem = 0, kLinkItem = 1, kNameItem = 2;

void EraseBlock(TextBlocks& blocks, size_t index) {
  blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(index));
}

void WarnOfTooManyClasses(const Trace& trace) {
  trace.Tell("WARNING: Too many OLTIs in block while classifying unmapped text\n\n");
}

// --- Cutting the input.

bool IsTown(const DDFElementCode& element) {
  return element.object == datafiles::kPlace && element.level == kTownLevel;
}

// The last character of an entry is inclusive: one for all of "Paris" runs from 0 to 4, and the
// token has 5 characters.
bool CoversToken(const Tokens& tokens, const SLGMapEntry& entry) {
  return entry.characters.first == 0 &&
         entry.characters.last + size_t{1} == tokens[entry.token].text.size();
}

// Whether the town stands at the end of the first token and is no part of a name, as it is in
// "Boulangerie de Villexemple".
bool EndsAddress(const SLGInstance& instance, const SLGMapEntry& town) {
  const std::string_view text = instance.request.tokens[town.token].text;
  const std::string_view before = kernel::Trim(text.substr(0, town.characters.first));
  return town.characters.last + size_t{1} == text.size() &&
         !SLGWordListMatchSuffix(instance.Settings().StreetPrep, before);
}

// The last entry for the town, unless it is rather part of a name.
const SLGMapEntry* CredibleTown(const SLGInstance& instance, MapView map) {
  const auto start = [](const SLGMapEntry* entry) {
    return std::pair(entry->token, entry->characters.first);
  };
  // Keeps the last town but the first street or hamlet, whatever the order of the map, by
  // comparing the token first and the character within it second.
  const SLGMapEntry *town = nullptr, *street = nullptr;
  for (const SLGMapEntry& entry : map) {
    if (IsTown(entry.element) && (town == nullptr || start(&entry) > start(town))) town = &entry;
    if (IsStreetOrHamlet(entry.element) && (street == nullptr || start(&entry) < start(street)))
      street = &entry;
  }
  // A town that fills its token needs no further proof, and a missing one is returned as null. Any
  // other has to stand behind the start of the first street or hamlet. If there is none, it has to
  // be in a later token than the first or end the address.
  if (town == nullptr || CoversToken(instance.request.tokens, *town)) return town;
  const bool is_credible = street != nullptr ? start(town) > start(street)
                                             : town->token > 0 || EndsAddress(instance, *town);
  return is_credible ? town : nullptr;
}

// What has matched and what is left over, in the order of the input.
TextBlocks BlocksOfInput(const SLGInstance& instance, const LL2Data& record, MapView map) {
  KXAllocating what("SLG: allocating space for classified text blocks");
  const Tokens& tokens = instance.request.tokens;
  const SLGMapEntry* town = CredibleTown(instance, map);
  Map taken;
  for (const SLGMapEntry& entry : map) {
    // The number of the department may as well be that of a house.
    const bool is_doubtful_department = SLGTextElementIndex(entry.element) == kDepartment &&
                                        entry.name_number == 0 &&
                                        (entry.token == 0 || !CoversToken(tokens, entry));
    // Where two entries overlap in a token, the one taken first keeps the characters. After one
    // that ends at 4, an entry that starts at 3 is dropped.
    const bool is_covered = !taken.empty() && taken.back().token == entry.token &&
                            taken.back().characters.last >= entry.characters.first;
    // The town is compared by address, so other entries for a town go even if they name the same
    // element. The text of a dropped entry is not lost: the gaps are listed from what was taken,
    // so it turns up there as left over.
    if ((IsTown(entry.element) && &entry != town) || is_doubtful_department || is_covered) continue;
    taken.push_back(entry);
  }
  Gaps gaps;
  ListGaps(tokens, taken, gaps);

  TextBlocks blocks;
  const auto add = [&](const Gap& piece) -> SLGTextBlock& {
    const auto shares_line = [&](size_t other) {
      return other < tokens.size() && tokens[other].line == tokens[piece.token].line;
    };
    SLGTextBlock& block = blocks.emplace_back();
    block.text = TextOf(tokens, piece);
    block.token = piece.token;
    block.start = piece.from;
    // For token 0 the subtraction wraps round to a huge index, which the bound in shares_line
    // turns away, so the first token simply has no neighbour before it.
    block.alone_on_line = !shares_line(size_t{piece.token} - 1) && !shares_line(piece.token + 1u);
    return block;
  };
  size_t next = 0;  // the first entry that has no block yet
  const auto add_entries = [&](size_t end) {
    for (; next < end; ++next) {
      const SLGMapEntry& entry = taken[next];
      SLGTextBlock& block = add({.token = entry.token,
                                 .from = entry.characters.first,
                                 .to = static_cast<uint16_t>(entry.characters.last + 1)});
      SLGTextBlockAssignElement(block, entry.element);
      block.mapped = true;
    }
  };
  // Merges entries and gaps into the order of the input: the entries to the left of a gap get
  // their blocks first, then the gap gets its own. A gap without words, or one that repeats what
  // is said already, gets none.
  for (const Gap& gap : gaps) {
    add_entries(gap.right);
    const Gap words = WordsOf(tokens, gap, /*with_suffix=*/true);
    const bool is_said = IsSaidAlready({instance, record, taken, gap, TextOf(tokens, gap)});
    if (words.size() > 0 && !is_said) add(words);
  }
  // Adds the entries behind the last gap, or all of them if nothing was left over.
  add_entries(taken.size());
  return blocks;
}

// Reads the whole map of the match, not just the entries that became blocks. It has to run before
// SettleVillageCentre, whose caller passes on whether a hamlet token was noted.
void NoteTokensOfWays(SLGMatch& match) {
  const auto token_of = [](const SLGMapEntry* entry) {
    return entry != nullptr ? std::optional<uint16_t>(entry->token) : std::nullopt;
  };
  match.frx.street_token = token_of(FindEntryOfObject(match.map, datafiles::kStreet));
  match.frx.hamlet_token = token_of(FindEntry(match.map, kLieuDit));
}

// "Le Bourg" is the hamlet in the middle of any village, but an address has only one hamlet.
void SettleVillageCentre(const Tokens& tokens, bool has_hamlet, TextBlocks& blocks) {
  for (size_t i = 0; i < blocks.size(); ++i) {
    SLGTextBlock& block = blocks[i];
    const SLGToken& token = tokens[block.token];
    if (!token.bourg || (has_hamlet && block.mapped && block.MayBe(kLieuDit))) continue;
    // The first such block becomes the hamlet if there is none yet, and the exchange makes all
    // later ones surplus. If the match has a hamlet, even the first is erased. The index steps
    // back because the next block moves into the free place; at 0 it wraps and the loop's
    // increment brings it back to 0.
    if (std::exchange(has_hamlet, true)) {
      EraseBlock(blocks, i--);
      continue;
    }
    block.text = token.text;
    block.mapped = false;
    SLGTextBlockAssignElement(block, kLieuDit);
  }
}

// Words between two neighbouring sub-items of one element belong to it.
void DropConnectors(TextBlocks& blocks) {
  for (size_t i = 1; i + 1 < blocks.size(); ++i) {
    if (blocks[i].mapped || !blocks[i - 1].mapped || !blocks[i + 1].mapped) continue;
    const DDFElementCode &left = blocks[i - 1].classes.front(),
                         &right = blocks[i + 1].classes.front();
    // Items 0 and 1 of the same element qualify, items 0 and 2 do not, nor does an element taken
    // as a whole. The index need not step back here: the block that moves up is mapped and would
    // be skipped anyway.
    if (SameElement(left, right) && right.item != kAnyElement && right.item == left.item + 1)
      EraseBlock(blocks, i);
  }
}

void GiveClassesOfTokens(const SLGInstance& instance, TextBlocks& blocks) {
  for (SLGTextBlock& block : blocks) {
    const TokenItems& items = instance.request.tokens[block.token].determined;
    if (block.settled || items.mask == 0) continue;
    if (items.items.size() > kMostClasses) WarnOfTooManyClasses(instance.trace);
    // Only the first 30 elements are used, so a token with 35 loses the last five after the
    // warning.
    for (size_t i = 0; i < std::min(items.items.size(), kMostClasses); ++i) {
      block.classes.push_back(WholeElement(items.items[i]));
    }
    // A block with one possible element counts as settled, and so helps to rule out classes for
    // the others later on.
    block.settled = block.single_class = block.classes.size() == 1;
  }
}

// The data has no streets for such a postcode, so the lines above the town are kept as they are.
void SLGTextRetainLeadingLines(TextBlocks& blocks) {
  constexpr ptrdiff_t kMostLines = 5;
  const auto is_line = [](const SLGTextBlock& block) {
    return !block.mapped && !block.single_class;
  };
  auto block = std::ranges::find_if(blocks, &SLGTextBlock::IsPostcodeOrTown);
  // Counts the lines above the first postcode or town, or all of them if there is neither. The
  // walk below goes upwards from there, so the line nearest to the town gets this count as its
  // number: 3 for three lines, 5 for seven.
  auto line =
      static_cast<uint16_t>(std::min(std::count_if(blocks.begin(), block, is_line), kMostLines));
  while (block != blocks.begin()) {
    if (!is_line(*--block)) continue;
    SLGTextBlockAssignValue(*block, line);
    block->retention = Retention::kAsText;
    TakePoints(line, 1);
  }
}

// The nearest block of the same token that has matched.
const SLGTextBlock* MappedBeside(const TextBlocks& blocks, size_t index, int direction) {
  const uint16_t token = blocks[index].token;
  // Going left from the first block, the index wraps to a value beyond the size, so this one bound
  // ends the search at both ends.
  for (size_t i = index + direction; i < blocks.size() && blocks[i].token == token;
       i += direction) {
    if (blocks[i].mapped) return &blocks[i];
  }
  return nullptr;
}

// Words that share their token with a match, and have settled nothing, are no element, but the
// addressee may need them: "3e étage". What stands within an element or behind the town ("Paris
// 12") is another way to write those.
void SettleLooseText(TextBlocks& blocks) {
  std::ranges::for_each(blocks, SLGTextBlockTrim);
  for (size_t i = 0; i < blocks.size(); ++i) {
    SLGTextBlock& block = blocks[i];
    const SLGTextBlock *left = MappedBeside(blocks, i, -1), *right = MappedBeside(blocks, i, 1);
    const bool is_loose = !block.settled && (left != nullptr || right != nullptr);
    const bool is_known =
        left != nullptr &&
        (left->IsPostcodeOrTown() ||
         (right != nullptr && SameElement(left->classes.front(), right->classes.front())));
    // Blocks without a letter or digit go whether they are loose or not. Text is known if a
    // postcode or town has matched to its left, or if the matches on both sides are the same
    // element.
    if (!kernel::HasAlnum(block.text) || (is_loose && is_known)) {
      EraseBlock(blocks, i--);
    } else if (is_loose) {
      // Settled without a class, the block is passed over when classes are pruned and has none to
      // be retained as an element. ChooseRetainedTexts then keeps it as text, unless it is marked
      // single_class.
      block.settled = true;
      block.classes.clear();
    }
  }
}

// --- Ruling classes out.

// What stands above a residence or a flat is no street.
void SettleAllAboveText(TextBlocks& blocks) {
  bool is_above = false;
  for (auto block = blocks.rbegin(); block != blocks.rend(); ++block) {
    // The flag is updated only after this test, so the block that is marked class_only does not
    // settle itself, only those above it.
    if (is_above && !block->settled) SLGTextBlockAssignValue(*block, 0);
    is_above = is_above || block->class_only;
  }
}

// Replaces a whole street or hamlet by its type, link words and name, so that a rule can take away
// one of them and leave the others.
void SLGTextExpandClasses(const Trace& trace, SLGTextBlock& block) {
  for (size_t i = 0; i < block.classes.size(); ++i) {
    DDFElementCode code = block.classes[i];
    if (const TextClass row = SLGTextElementIndex(code); row != kStreet && row != kHamlet) continue;
    // Two more classes are needed for each expansion: 28 still grow to 30, while 29 would make 31,
    // so the block then stays as it is from here on.
    if (block.classes.size() + kNameItem > kMostClasses) return WarnOfTooManyClasses(trace);
    block.classes[i].item = kTypeItem;
    // The code is a copy, since adding to the vector may move the class it was read from.
    for (code.item = kLinkItem; code.item <= kNameItem; ++code.item) block.classes.push_back(code);
  }
}

// What a block cannot be that stands before or behind a settled one.
struct PruningRule {
  TextClasses settled, not_before, not_behind;
  bool expands = false;    // it speaks of the sub-items of streets and hamlets
  bool ends_text = false;  // what follows is a place or nothing
};
constexpr TextClasses kNumberClasses = {kNumber, kSuffix};
// The first row says that only parts of a street can stand before a settled number, and that no
// number or suffix can follow it. By the second, nothing unsettled before a settled street keeps a
// class, as the complement of an empty set holds them all.
constexpr PruningRule kPruningRules[] = {
    {kNumber, ~kStreetClasses, kNumberClasses},
    {kStreetClasses, ~TextClasses(), kHamletClasses | kStreetClasses | kNumberClasses, true},
    {kHamletClasses, ~kStreetClasses, kHamletClasses | kNumberClasses, true},
    {kBox, TextClasses(kPostcode, kBoxTown) | kHamletClasses | kBox | kNumberClasses,
     ~TextClasses(kDepartment, kDistrict)},
    {kPostcode, kNumberClasses, ~TextClasses(kDepartment, kDistrict), false, true},
    {kDistrict, kNumberClasses, ~TextClasses(kDepartment, kBoxTown), false, true},
    {TextClasses(kDepartment, kBoxTown) | kSuffix, kNumberClasses, kNumberClasses},
};

void SLGTextPruneClasses(const Trace& trace, TextClass settled, SLGTextBlock& block,
                         bool is_before) {
  for (const PruningRule& rule : kPruningRules) {
    if (!rule.settled.Has(settled)) continue;
    if (rule.expands) SLGTextExpandClasses(trace, block);
    // With single_class set, a block behind a postcode or district may still become an element but
    // is no longer kept as text; if it loses all its classes, ChooseRetainedTexts erases it.
    if (rule.ends_text && !is_before) {
      block.single_class = true;
      block.class_only = false;
    }
    SLGTextRemoveClass(block, [&](const DDFElementCode& code) {
      return (is_before ? rule.not_before : rule.not_behind).Has(SLGTextElementIndex(code));
    });
  }
}

void PruneBesideSettledBlocks(const Trace& trace, TextBlocks& blocks) {
  for (size_t anchor = 0; anchor < blocks.size(); ++anchor) {
    if (!blocks[anchor].settled || blocks[anchor].classes.empty()) continue;
    const TextClass settled = SLGTextElementIndex(blocks[anchor].classes.front());
    // A settled block works on all unsettled ones, however far away, and not just on its
    // neighbours. Those with a lower index are treated as standing before it.
    for (size_t i = 0; i < blocks.size(); ++i) {
      if (blocks[i].settled || blocks[i].classes.empty()) continue;
      SLGTextPruneClasses(trace, settled, blocks[i], i < anchor);
    }
  }
}

// An element that the match has found is not looked for again: if a street is mapped, the other
// blocks can no longer be that street. Mapped blocks themselves keep their classes.
void RuleOutMappedElements(TextBlocks& blocks) {
  for (SLGTextBlock& block : blocks) {
    if (block.mapped) continue;
    SLGTextRemoveClass(block, [&](const DDFElementCode& code) {
      return std::ranges::any_of(
          blocks, [&](const SLGTextBlock& other) { return other.mapped && other.MayBe(code); });
    });
  }
}

void RuleOutByInputLayout(const Tokens& tokens, TextBlocks& blocks) {
  for (SLGTextBlock& block : blocks) {
    const TokenItems& allowed = tokens[block.token].user;
    // An empty mask means that the layout says nothing about the token. A block with a single
    // class is not questioned either, so the layout only chooses between several.
    if (block.classes.size() < 2 || allowed.mask == 0) continue;
    SLGTextRemoveClass(block, [&](const DDFElementCode& code) {
      return !DDFElementInList(allowed.items, WholeElement(code));
    });
  }
}

// Between two blocks of known elements stands only what the order of an address has between them.
void RuleOutByOrder(const settings::ElementOrder& order, TextBlocks& blocks) {
  // Gives the index in the order, or the size of the order for an element that is not listed. Such
  // an element neither serves as a limit nor is ever ruled out.
  const auto place_of = [&](const DDFElementCode& code) {
    const auto agrees = [&](const settings::OrderEntry& entry) {
      return kernel::ElementsAgree(entry.element, WholeElement(code));
    };
    return static_cast<size_t>(std::ranges::find_if(order, agrees) - order.begin());
  };
  size_t first_between = 0, earliest = 0;
  // The loop runs one step past the last block, so that the end of the input closes the last
  // stretch. No upper limit holds there, as the latest place stays the size of the order.
  for (size_t anchor = 0; anchor <= blocks.size(); ++anchor) {
    size_t latest = order.size();
    if (anchor < blocks.size()) {
      if (blocks[anchor].classes.size() != 1) continue;
      latest = place_of(blocks[anchor].classes.front());
      if (latest == order.size()) continue;
    }
    for (size_t i = first_between; i < anchor; ++i) {
      SLGTextRemoveClass(blocks[i], [&](const DDFElementCode& code) {
        const size_t place = place_of(code);
        // Between blocks with places 2 and 5, classes with place 1 or 6 go and those from 2 to 5
        // stay. If the two limits are themselves out of order, such as 5 and then 2, all listed
        // classes between them go.
        return place < order.size() && (place < earliest || place > latest);
      });
    }
    first_between = anchor + 1;
    earliest = latest;
  }
}

// Takes back the expansion made for pruning: what is left of a street's type, link words and name
// becomes one whole street again. The choice of what to retain depends on it, since it looks for
// blocks with exactly one class.
void JoinClassesOfOneElement(TextBlocks& blocks) {
  for (SLGTextBlock& block : blocks) {
    if (block.classes.size() < 2) continue;
    const DDFElementCode first = block.classes.front();
    if (block.IsOnly([&](const DDFElementCode& code) { return SameElement(code, first); }))
      block.classes.assign(1, WholeElement(first));
  }
}

// --- What is retained.

// A street or hamlet as a whole stands for its sub-items, and each of those for the whole.
TextClasses WithImplied(TextClass row) {
  if (row == kStreet) return kStreetClasses;
  if (row == kHamlet) return kHamletClasses;
  if (kStreetClasses.Has(row)) return TextClasses(row) | kStreet;
  return kHamletClasses.Has(row) ? TextClasses(row) | kHamlet : row;
}

TextClasses ClassesOfRecord(const LL2Data& record) {
  TextClasses present;
  SLGWalkElements(record, [&](const DDFElementCode& element, std::string_view text) {
    // An element without a tag of its own comes from a run and counts as present. One with a tag
    // counts only if its first name is not empty.
    const bool is_run = LL2FindTag(record, element) == nullptr;
    if (is_run || !datafiles::FirstName(text).empty())
      present = present | WithImplied(SLGTextElementIndex(element));
    return false;
  });
  return present;
}

void ChooseRetainedElements(TextClasses present, TextBlocks& blocks) {
  // Since kOther is taken from the start, a block that is only that does not become an element; it
  // is kept as text unless it is marked single_class.
  TextClasses taken = kOther;
  // Walks from the end, so of two blocks for one element the last has it and the earlier can only
  // become text. Matched blocks, and those whose element the record has, are not retained, but
  // they still use the element up.
  for (auto block = blocks.rbegin(); block != blocks.rend(); ++block) {
    if (block->classes.size() != 1) continue;
    const TextClass row = SLGTextElementIndex(block->classes.front());
    if (taken.Has(row)) {
      if (!block->single_class) block->retention = Retention::kAsText;
      continue;
    }
    if (!block->mapped && !present.Has(row)) block->retention = Retention::kAsElement;
    taken = taken | WithImplied(row);
  }
}

void ChooseRetainedTexts(TextBlocks& blocks) {
  std::erase_if(blocks, [](const SLGTextBlock& block) {
    return block.single_class && block.classes.empty();
  });
  for (SLGTextBlock& block : blocks) {
    if (block.classes.size() != 1 && !block.single_class) block.retention = Retention::kAsText;
  }
}

// "2e étage" is one text, although only its second word says what it is.
void JoinRetainedTexts(const Tokens& tokens, TextBlocks& blocks) {
  for (size_t i = 1; i < blocks.size(); ++i) {
    const SLGTextBlock& before = blocks[i - 1];
    SLGTextBlock& block = blocks[i];
    if (before.retention != Retention::kAsText || block.retention != Retention::kAsText ||
        before.token != block.token || before.line != 0)
      continue;
    // The end has to be worked out before the start is overwritten. Blocks at 0 with 2 characters
    // and at 3 with 5 give an end of 8, and cutting the text from the token again brings back the
    // blank between them.
    const size_t end = block.start + block.text.size();
    block.start = before.start;
    block.text = tokens[block.token].text.substr(block.start, end - block.start);
    // Erases the earlier block, so the joined one takes its place and is compared with the next in
    // turn. Three or more pieces of a token thus become one text.
    EraseBlock(blocks, --i);
  }
}

// "Rue de la Paix" becomes the type Rue, the link words "de la" and the name Paix.
void SLGTextSplitStreetItems(TextBlocks& blocks, size_t index) {
  // The text is copied because splitting changes the blocks. In "Rue de la Paix" the name starts
  // at 10 and the link words at 4, so the pieces split off have 4 and 6 characters.
  const std::string text = blocks[index].text;
  const size_t name = kernel::WordStart(text, text.size());
  const size_t descriptor = blocks[index].descriptor_length;
  // The minimum keeps the link words from starting behind the name, so the length of the second
  // piece cannot wrap. For a single word both lengths are 0.
  const size_t link =
      std::min(SkipBlanks(text, descriptor > 0 ? descriptor : kernel::WordEnd(text, 0)), name);

  const auto split_off = [&](size_t length, uint16_t item) {
    if (SLGTextSplitBlock(blocks, index, length)) blocks[index++].classes.front().item = item;
  };
  split_off(link, kTypeItem);
  split_off(name - link, kLinkItem);
  blocks[index].classes.front().item = kNameItem;
}

void ChooseRetainedBlocks(const Tokens& tokens, const LL2Data& record, TextBlocks& blocks) {
  const TextClasses present = ClassesOfRecord(record);
  // If the record has neither a town nor a cedex town, no block is retained at all.
  if (!present.Has(kTown) && !present.Has(kCedexTown)) return;
  // Postcode and box town are counted as present even if the record lacks them, so neither is ever
  // retained as an element.
  ChooseRetainedElements(present | TextClasses(kPostcode, kBoxTown), blocks);
  ChooseRetainedTexts(blocks);
  JoinRetainedTexts(tokens, blocks);

  // Splitting comes last, when it is known what is retained, and covers only the first whole
  // street or hamlet. Before that, the parts would be separate blocks to the steps that choose and
  // join.
  const auto way = std::ranges::find_if(blocks, [](const SLGTextBlock& block) {
    return block.retention == Retention::kAsElement && IsStreetOrHamlet(block.classes.front()) &&
           block.classes.front().item == kAnyElement;
  });
  if (way != blocks.end())
    SLGTextSplitStreetItems(blocks, static_cast<size_t>(way - blocks.begin()));
}

}  // namespace classification
}  // namespace
}  // namespace matching

matching::TextBlocks SLGTextClassifyUnmapped(const SLGInstance& instance, SLGMatch& match) {
  using namespace matching;
  using namespace matching::classification;
  const Tokens& tokens = instance.request.tokens;
  TextBlocks blocks = BlocksOfInput(instance, match.data, match.map);
  NoteTokensOfWays(match);
  SettleVillageCentre(tokens, match.frx.hamlet_token.has_value(), blocks);
  DropConnectors(blocks);
  // This has to come before the test for an exempt postcode, as SLGTextRetainLeadingLines leaves
  // out blocks with a single class.
  GiveClassesOfTokens(instance, blocks);

  match.frx.exempt_postcode =
      SLGIsExemptPostcode(datafiles::ElementName(match.data, "C11"_element));
  if (match.frx.exempt_postcode) {
    SLGTextRetainLeadingLines(blocks);
    return blocks;
  }

  SettleDescriptorPhrases(instance, blocks);
  SettleHouseNumber(instance, blocks);
  // Loose text is judged only after descriptors and house number, because what is still unsettled
  // beside a match is then taken to be no element.
  SettleLooseText(blocks);

  SettleAllAboveText(blocks);
  PruneBesideSettledBlocks(instance.trace, blocks);
  RuleOutMappedElements(blocks);
  RuleOutByInputLayout(tokens, blocks);
  RuleOutByOrder(instance.options.batch_order, blocks);
  JoinClassesOfOneElement(blocks);

  ChooseRetainedBlocks(tokens, match.data, blocks);
  return blocks;
}
