// The data set's filters write the standard forms of known words into a token, and may say what the
// token is. With the filter "S0,E,Street,St" the token "12 High St" is sent as
//
//   text and filtered text   12 High Street
//   bare text                12 High          without what filters wrote, as typedown has streets
//
// A filter's letters say where it applies:
//   S  first word, or behind the house number      P  between two single words: "Avenue Rd West"
//   T  at the start of any word                    D  at the end of a word: "Hauptstr"
//   E  last word, or before a locator or number    M  between two blanks, together with S
// In its texts "#" stands for digits and "$" for letters.
#pragma once

#include <optional>

#include "engine/tokeniser/token_block.h"
#include "engine/verification/client/search/client_settings.h"

namespace search_client {

// The bare text of a PO box that has no number.
inline constexpr std::string_view kBoxWithoutNumberText = "-#";

// The end of a box of any kind that the text begins with, "RMB 12" or "Locked Bag 7"; 0 without
// one.
size_t NamedBoxEnd(const ClientSettings& settings, std::string_view text);

// Some elements of one object, with a bit for each level and tag.
struct ElementMasks {
  uint16_t object = 0;
  uint32_t levels = 0, tags = 0;

  bool Takes(const DDFElementCode& code) const {
    return code.object == object && (tokeniser::BitsOf(code.level) & levels) != 0 &&
           (tokeniser::BitsOf(code.tag) & tags) != 0;
  }
  bool TakesOneOf(const tokeniser::TokenItems& list) const {
    return std::ranges::any_of(list.items, [&](const auto& code) { return Takes(code); });
  }
};

struct FilteredToken {
  std::optional<ElementMasks> element;  // of the first filter that applied, or of a PO box name
  uint16_t box_types = 0;               // the bit of that name
  bool box_wording = false;             // a filter has reworded a PO box
  bool fuzzy_street = false;            // a misspelt street type was mended
};

// Writes the texts and words of `sent`. A PO box name narrows the token's user items.
FilteredToken SLCDetermineTokenObject(const ClientSettings& settings, TOKToken& token,
                                      protocol::Token& sent);

// Whether the text is a word such as "North" that may follow a street's type.
bool IsLocator(const DDFBrenvikRecord& record, std::string_view text);

}  // namespace search_client
