// The tokens of one input, and the edits that rules make to them. A token is at first the text
// between two commas; rules then split off what they recognise.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/element_table.h"
#include "engine/tokeniser/data_set_kind.h"
#include "engine/tokeniser/token_items.h"

namespace tokeniser {

inline constexpr size_t kLongestText = 96;

// What stands between two commas of the input, as it was typed.
struct InputPiece {
  std::string raw;
  uint16_t line = 0;        // of the input; commas inside double quotes begin no new one
  uint16_t piece = 0;       // how many commas stand before it
  bool open_quote = false;  // its line goes on behind the next comma
  bool joined = false;      // no blank stood before it, as in "(AB1 2CD)"
};

// Which of a token's two lists of items is meant.
enum class ItemKind { kUser, kDetermined };

// What becomes of a list of items. Without any, nothing.
struct ItemChange {
  bool replace = false;  // otherwise the items are removed
  std::span<const DDFElementCode> items = {};
};
inline ItemChange ReplaceBy(std::span<const DDFElementCode> items) { return {true, items}; }
inline ItemChange Without(std::span<const DDFElementCode> items) { return {false, items}; }

}  // namespace tokeniser

struct TOKToken : tokeniser::InputPiece {
  std::string text;      // cleaned; what all rules read and change
  std::string standard;  // of a PO box: its proper description

  tokeniser::TokenItems determined;  // by rules
  tokeniser::TokenItems user;        // by the caller's input layout
  uint32_t flags = 0;                // TokenFlags

  bool consumed = false;  // it is not searched: a country, or taken over by another token
  bool po_box = false;
  bool continued = false;  // the next token was split off it
  bool region = false;     // a state or province, which rules have cut out of its line
  bool retained = false;   // a retention pattern has cut it out and named its element

  uint32_t Objects() const { return determined.mask | user.mask; }
  bool MayBe(uint16_t object) const { return (Objects() & ObjectBit(object)) != 0; }
  // The list that rules narrow: the layout's where it has spoken.
  tokeniser::ItemKind Kind() const {
    return user.mask != 0 ? tokeniser::ItemKind::kUser : tokeniser::ItemKind::kDetermined;
  }
  tokeniser::TokenItems& Items(tokeniser::ItemKind kind) {
    return kind == tokeniser::ItemKind::kUser ? user : determined;
  }
};

struct TOKPostcodeInfo {
  std::optional<size_t> token;
  std::string located;  // as typed
  bool partial = false, reformatted = false;
  bool split = false;  // it shared its token with other text
  uint32_t flags = 0;  // PostcodeFlags
};

struct TOKTokenBlock {
  std::vector<TOKToken> tokens;
  std::vector<tokeniser::InputPiece> fillers;  // without letters or digits, or a barcode
  size_t line_count = 0;

  std::string joined;  // the input without its barcode line
  std::string barcode, barcode_item;
  bool layout_mismatch = false;      // the input has another number of lines than its layout
  bool all_lines_in_layout = false;  // no line is unrestricted

  DataSetKind country = DataSetKind::kUnknown;  // that the input names
  std::string country_code;
  std::string country_within;  // its name, where that has stayed as the end of a longer text
  std::string country_alone;   // its name, where that was a whole part and has left the search
  std::string euro_prefix;     // taken off the postcode: the D of D-10115
  TOKPostcodeInfo postcode;
  uint16_t box_types = 0;  // a bit for the tag of each kind of PO box that was found

  bool Full() const { return tokens.size() >= kMostTokens; }
};

// The items become those of that kind, and the token loses those of the other.
void TOKSetTokenItems(TOKToken& token, tokeniser::ItemKind kind,
                      std::span<const DDFElementCode> items);

struct TOKSplit {
  size_t token = 0;
  size_t offset = 0;  // in its text
  tokeniser::ItemKind kind = tokeniser::ItemKind::kDetermined;
  tokeniser::ItemChange first = {}, second = {};
  bool even_if_empty = false;  // a rest without letters or digits becomes a consumed token
};
// Whether a token was made behind the one given; references to tokens end here. With nothing
// behind the offset only the first change is made, and in a full block none.
bool TOKSplitToken(TOKTokenBlock& block, const TOKSplit& split);

void TOKMoveTokenToEnd(TOKTokenBlock& block, size_t token);

namespace tokeniser {

void ChangeItems(TokenItems& list, const ItemChange& change);

// Adds the elements of the table whose object, level and tag have their bits in the masks.
inline constexpr uint32_t kEvery = 0xFFFFFFFF;
void AddElements(TokenItems& list, const DDFElementTable& table, uint32_t objects,
                 uint32_t levels = kEvery, uint32_t tags = kEvery);
settings::ElementList ElementsOf(const DDFElementTable& table, uint32_t objects);
// The bit of a level or tag; all of them for kAnyElement.
constexpr uint32_t BitsOf(uint16_t part) { return part == kAnyElement ? kEvery : ObjectBit(part); }

// Single blanks between the words of both texts, and none around them.
void TidyBlanks(TOKToken& token);

}  // namespace tokeniser
