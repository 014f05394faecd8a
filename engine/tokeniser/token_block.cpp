/*
 * Changes the tokens of a block and the lists of elements that each may be. TOKSplitToken copies a
 * token, lets CutTexts divide its cleaned and raw text, and then narrows the items of both halves
 * through ChangeItems. Splitting and moving shift the places of tokens, so both also correct the
 * index that the block keeps for the postcode.
 */
#include "engine/tokeniser/token_block.h"

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

// The raw text may be longer than the cleaned one, by its quotes and blanks, or shorter, where
// "Box" was written out. So the second part is looked for at its end.
void CutTexts(TOKToken& first, TOKToken& second, size_t offset) {
  second.text = kernel::Trim(std::string_view(first.text).substr(offset));
  first.text.resize(offset);
  kernel::TrimInPlace(first.text);

  // With the text "Anytown AB1 2CD" cut at 8 and two blanks in the raw one, the search finds 9. An
  // empty second part is found at the very end, which leaves its raw text empty as well.
  size_t raw_offset = first.raw.rfind(second.text);
  if (raw_offset == std::string::npos) raw_offset = std::min(offset, first.raw.size());
  second.raw = kernel::Trim(std::string_view(first.raw).substr(raw_offset));
  // Has to be read before the raw text is shortened below.
  second.joined = raw_offset > 0 && raw_offset < first.raw.size() &&
                  !kernel::IsSpace(first.raw[raw_offset - 1]) &&
                  !kernel::IsSpace(first.raw[raw_offset]);
  first.raw.resize(raw_offset);
  kernel::TrimInPlace(first.raw);
}

}  // namespace

void ChangeItems(TokenItems& list, const ItemChange& change) {
  if (change.replace) list.Clear();
  for (const DDFElementCode& code : change.items) {
    change.replace ? list.Add(code) : list.Remove(code);
  }
}

void AddElements(TokenItems& list, const DDFElementTable& table, uint32_t objects, uint32_t levels,
                 uint32_t tags) {
  // A list that already has items keeps its mask and is added to.
  if (list.IsUnrestricted()) list.mask = 0;
  constexpr size_t kUsualItems = 24;
  list.items.reserve(std::max(list.items.size(), kUsualItems));
  for (uint16_t object = 0; object < datafiles::kObjectTypes; ++object) {
    if ((objects & ObjectBit(object)) == 0) continue;
    for (uint16_t level = 0, count = DDFLevelCount(table, object); level < count; ++level) {
      const DDFElementTable::Level& row = table.objects[object].levels[level];
      if ((levels & BitsOf(level)) == 0 || !row.defined) continue;
      for (uint16_t tag = 0, end = DDFTagCount(table, object, level); tag < end; ++tag) {
        if ((tags & BitsOf(tag)) != 0 && row.tags[tag].defined) list.Add({object, level, tag});
      }
    }
  }
}

settings::ElementList ElementsOf(const DDFElementTable& table, uint32_t objects) {
  TokenItems list;
  AddElements(list, table, objects);
  return std::move(list.items);
}

void TidyBlanks(TOKToken& token) {
  for (std::string* text : {&token.text, &token.raw}) {
    kernel::CollapseBlanks(*text);
    kernel::TrimInPlace(*text);
  }
}

}  // namespace tokeniser

void TOKSetTokenItems(TOKToken& token, tokeniser::ItemKind kind,
                      std::span<const DDFElementCode> items) {
  // Both lists are emptied before the items are read, so these must not be a view of the token's
  // own lists.
  token.determined.Clear();
  token.user.Clear();
  ChangeItems(token.Items(kind), tokeniser::ReplaceBy(items));
}

bool TOKSplitToken(TOKTokenBlock& block, const TOKSplit& split) {
  // False has two meanings for the caller: here nothing was changed, further down the first change
  // was made without a split.
  if (block.Full()) return false;
  TOKToken& first = block.tokens[split.token];
  const size_t offset = std::min(split.offset, first.text.size());
  const bool has_rest = kernel::HasAlnum(std::string_view(first.text).substr(offset));
  if (!has_rest && !split.even_if_empty) {
    ChangeItems(first.Items(split.kind), split.first);
    return false;
  }

  // The copy is made before `continued` is set and the items change, so the second half keeps the
  // first's old link to the token behind it and starts from the full list.
  TOKToken second = first;
  tokeniser::CutTexts(first, second, offset);
  second.consumed = !has_rest;
  second.po_box = false;
  first.open_quote = false;
  first.continued = true;

  tokeniser::TokenItems& items = second.Items(split.kind);
  // An unrestricted list stays so when the change names no items.
  if (!items.IsUnrestricted() || !split.second.items.empty()) ChangeItems(items, split.second);
  ChangeItems(first.Items(split.kind), split.first);

  // May move all tokens in memory, so `first` must not be used from here on.
  block.tokens.insert(block.tokens.begin() + static_cast<ptrdiff_t>(split.token) + 1,
                      std::move(second));
  // Without a postcode the comparison is false. One in the split token itself stays with the first
  // half.
  if (block.postcode.token > split.token) ++*block.postcode.token;
  return true;
}

void TOKMoveTokenToEnd(TOKTokenBlock& block, size_t token) {
  const auto moved = block.tokens.begin() + static_cast<ptrdiff_t>(token);
  std::rotate(moved, moved + 1, block.tokens.end());

  std::optional<size_t>& postcode = block.postcode.token;
  // Of five tokens with 1 moved, a postcode at 1 goes to 4, one at 3 to 2, and one at 0 stays.
  if (postcode >= token) postcode = postcode == token ? block.tokens.size() - 1 : *postcode - 1;
}
