// Message 2803: the tokens of one search, and how it is to be run.
//
//   u32 address tokens, u32 name tokens, u32 key tokens
//   u32 time limit, u32 most matches, flag flatten, u16 search mode
//   the tokens of all three classes, the last of the input first:
//     text, u16 flags, u16 index, u16 line, u16 postcode mark, flag marker, flag flat prefix,
//     u32 determined mask, u16 count of elements, u32 user mask, u16 count of elements,
//     u16 count of { u16 position, u16 length, text }, filtered text, bare text
//   six u32 masks, u16 box types, flag no unused input, for FRX flag DowngradeBlankLine1
//   flag box wording, flag UniqueZipFormatOnly, for NZL three flags
//   u16 count of { text data set, u16 precedence }
#pragma once

#include <string>
#include <vector>

#include "engine/tokeniser/token_flags.h"
#include "engine/tokeniser/token_items.h"
#include "engine/verification/client/protocol/message_codes.h"
#include "kernel/bytes.h"
#include "kernel/types.h"

namespace protocol {

// Where the client's filters have written a standard form into the text.
struct ReplacedWord {
  uint16_t position = 0, length = 0;
  std::string text;
};

enum class TokenClass { kAddress, kName, kKey };
TokenClass ClassOfToken(uint32_t user_mask);

struct Token {
  std::string text;           // "12 High Street"
  std::string filtered_text;  // the same without punctuation and accents
  std::string bare_text;      // and without the words that the client's filters know: "12 High"
  std::vector<ReplacedWord> words;

  uint16_t index = 0, line = 0;  // in the client's tokens, and in its input
  uint16_t flags = 0;            // TokenFlags
  PostcodeMark postcode = PostcodeMark::kNone;
  bool marker_match = false;
  bool flat_prefix_added = false;

  tokeniser::TokenItems determined;  // by the client's rules
  tokeniser::TokenItems user;        // by the caller's input layout

  TokenClass Class() const { return ClassOfToken(user.mask); }
  bool MayHold(const DDFElementCode& element) const {
    auto allow = [&](const tokeniser::TokenItems& own) {
      return own.Has(element.object) && (own.items.empty() || own.Holds(element));
    };
    return allow(determined) || allow(user);
  }
};

// The flags that cost a match nothing.
struct FlagMasks {
  uint32_t whole_address = 0;  // MatchFlags
  uint32_t element = 0;        // ElementFlags
  uint32_t detail = 0;         // DetailFlags; the engine never asks for it
  uint32_t premise_partial = 0, street_partial = 0, place_partial = 0;  // MatchFlags
};

struct Precedence {
  std::string data_set;
  uint16_t precedence = 0;
};

// All of a search but its tokens.
struct SearchOptions {
  uint32_t time_limit = 0;  // milliseconds; 0: none
  uint32_t most_matches = 0;
  bool flatten = false;
  SearchMode search_mode = SearchMode::kAddress;
  FlagMasks masks;
  uint16_t box_types = 0;  // a bit for the tag of each kind of PO box that was typed
  bool no_unused_input = false;
  bool DowngradeBlankLine1 = false;  // France
  bool box_wording = false;          // a PO box was not typed by its proper name
  bool UniqueZipFormatOnly = false;
  // New Zealand: what stood between flat and house number, and whether a hyphen was taken out.
  bool hyphen_seen = false, slash_seen = false, hyphen_removed = false;
  std::vector<Precedence> precedence;
};

struct SearchMessage : SearchOptions {
  std::vector<Token> tokens;  // of all classes, in the order of the input; at most kMostTokens

  void Write(ByteWriter& bytes, const Agreement& agreement) const;
  // Reuses the memory of the tokens.
  [[nodiscard]] KXStatus Read(ByteReader& bytes, const Agreement& agreement);
};

}  // namespace protocol
