/*
 * Puts a search request into bytes and takes it out again, with templates that list the fields
 * once for both directions. The number of tokens of each class comes first, then the head of the
 * options, the tokens and the rest of the options. The class itself is not sent with a token: it
 * follows from the user mask, which lets Read compare the counts with what arrived. Both ends need
 * an agreement of the same kind, since some flags travel for one country only.
 */
#include "engine/verification/client/protocol/search_message.h"

#include <array>

#include "engine/verification/client/protocol/fields.h"

namespace protocol {
namespace {

constexpr size_t kLongestPrecedenceName = 15;
// An empty name of one byte and a word of 2.
constexpr size_t kSmallestPrecedence = 3;
// Two words and an empty text: 2 * 2 + 1 = 5.
constexpr size_t kSmallestReplacedWord = 5;

// By TokenClass.
using ClassCounts = std::array<uint32_t, 3>;

// The class serves as the index, so the order of TokenClass is also that of the counts in the
// message.
ClassCounts CountClasses(const std::vector<Token>& tokens) {
  ClassCounts counts = {};
  for (const Token& token : tokens) ++counts[static_cast<size_t>(token.Class())];
  return counts;
}

void SearchHeadFields(auto& fields, auto& options) {
  fields.Long(options.time_limit);
  fields.Long(options.most_matches);
  fields.Flag(options.flatten);
  fields.Choice(options.search_mode, SearchMode::kDataOnly);
}

void TokenFields(auto& fields, auto& token) {
  fields.Text(token.text, kLongestTokenText);
  fields.Word(token.flags);
  fields.Word(token.index);
  fields.Word(token.line);
  fields.Require(token.index < kMostTokens);
  fields.Choice(token.postcode, PostcodeMark::kBad);
  fields.Flag(token.marker_match);
  fields.Flag(token.flat_prefix_added);
  for (auto* items : {&token.determined, &token.user}) {
    fields.Long(items->mask);
    ElementListFields(fields, items->items);
  }
  fields.template List<uint16_t>(token.words, kSmallestReplacedWord, [&](auto& word) {
    fields.Word(word.position);
    fields.Word(word.length);
    fields.Text(word.text, kLongestTokenText);
  });
  fields.Text(token.filtered_text, kLongestTokenText);
  fields.Text(token.bare_text, kLongestTokenText);
}

void SearchTailFields(auto& fields, auto& options, DataSetKind kind) {
  auto& masks = options.masks;
  for (auto* mask : {&masks.whole_address, &masks.element, &masks.detail, &masks.premise_partial,
                     &masks.street_partial, &masks.place_partial}) {
    fields.Long(*mask);
  }
  fields.Word(options.box_types);
  fields.Flag(options.no_unused_input);
  if (kind == DataSetKind::kFrx) fields.Flag(options.DowngradeBlankLine1);
  fields.Flag(options.box_wording);
  fields.Flag(options.UniqueZipFormatOnly);
  if (kind == DataSetKind::kNzl) {
    fields.Flag(options.hyphen_seen);
    fields.Flag(options.slash_seen);
    fields.Flag(options.hyphen_removed);
  }
  fields.template List<uint16_t>(options.precedence, kSmallestPrecedence, [&](auto& entry) {
    fields.Text(entry.data_set, kLongestPrecedenceName);
    fields.Word(entry.precedence);
  });
}

}  // namespace

// The mask is compared as a whole. A token that may be a name or something else as well counts as
// an address, and so does one with both key bits.
TokenClass ClassOfToken(uint32_t user_mask) {
  if (user_mask == ObjectBit(datafiles::kName)) return TokenClass::kName;
  const bool is_key =
      user_mask == ObjectBit(datafiles::kTelephoneKey) || user_mask == ObjectBit(datafiles::kKey);
  return is_key ? TokenClass::kKey : TokenClass::kAddress;
}

void SearchMessage::Write(ByteWriter& bytes, const Agreement& agreement) const {
  FieldWriter fields(bytes);
  for (uint32_t count : CountClasses(tokens)) fields.Long(count);
  SearchHeadFields(fields, *this);
  // From the last token to the first; testing before the decrement lets an empty list end at once,
  // although size_t has no negative values.
  for (size_t i = tokens.size(); i-- > 0;) TokenFields(fields, tokens[i]);
  SearchTailFields(fields, *this, agreement.kind);
}

KXStatus SearchMessage::Read(ByteReader& bytes, const Agreement& agreement) {
  // Resets the options but not the tokens, whose strings and lists are kept for reuse and
  // overwritten field by field.
  static_cast<SearchOptions&>(*this) = {};
  FieldReader fields(bytes);
  ClassCounts counts = {};
  // In 64 bits, as the sum of three counts may not fit in 32: 0xFFFFFFFF + 2 would become 1 and
  // pass the limit.
  uint64_t total = 0;
  for (uint32_t& count : counts) {
    fields.Long(count);
    total += count;
  }
  fields.Require(total <= kMostTokens);
  SearchHeadFields(fields, *this);

  // After a fault in the head no tokens are made, so a wrong count does not decide how much memory
  // is taken.
  tokens.resize(bytes.Ok() ? total : 0);
  for (size_t i = tokens.size(); i-- > 0;) {
    TokenFields(fields, tokens[i]);
    for (auto* items : {&tokens[i].determined.items, &tokens[i].user.items}) {
      // Surplus elements are read and then dropped without an error; the mask stays as it was
      // sent.
      if (items->size() > tokeniser::kMostItems) items->resize(tokeniser::kMostItems);
    }
  }
  // Possible only now, since the classes come from the user masks of the tokens.
  fields.Require(CountClasses(tokens) == counts);

  SearchTailFields(fields, *this, agreement.kind);
  return fields.Finish("SLG: Bad search request block");
}

}  // namespace protocol
