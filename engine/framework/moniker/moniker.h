// Monikers: short printable texts that stand for an entry, a list, a search or a state of typedown,
// in one release of one data map. Callers store them, so their form is fixed.
//
//   text     check character, type letter, three letters of the map's name, the payload in Base64
//            with "_" and "." as the last two digits and "-" as padding. Type "D" is only the check
//            character and the three letters. The check character is the digit of the lowest six
//            bits of the CRC-32 register, not inverted, over all characters behind it.
//   payload  u8 day, u8 month, u16 year, u8 engine, u8 flags, and by type
//            I  address, search text        M  u16 count, addresses      O  address, entry's text
//            S  search text, u32 flags      T  typedown's bytes
//   address  u16 count of positions, then bits, the highest first:
//              each position less the one before: 1 and 17 bits, 01 and 20 bits, or 00 and 32 bits
//              each alias: 1, object (4), level (4), tag (5), and its number as 1 and 4 bits or as
//                0 and 16 bits; then 0
//              each retained input: 1, level (4), tag (5), length (8), its characters; then 0
//            from the next whole byte: u32 count of parents, a u32 for each, range text, entry byte
//
// Numbers in whole bytes are little-endian and texts end with NUL. What is missing at the end of a
// payload reads as zeros.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

struct UFMonikerHeader {
  enum Type : char {
    kDataOnly = 'D',
    kInformation = 'I',
    kList = 'M',
    kEntry = 'O',
    kSearch = 'S',
    kTypedown = 'T',
  };
  // Bits of `flags`.
  static constexpr uint8_t kFlattened = 0x1, kBottom = 0x2, kInformationEntries = 0x4;

  // All others stand for a list, or only for data.
  bool IsOfEntry() const { return type == kEntry || type == kInformation; }

  char type = kDataOnly;
  std::string country = {};  // three letters
  uint8_t day = 0, month = 0;
  uint16_t year = 0;   // 0: any release
  uint8_t engine = 0;  // 0: any
  uint8_t flags = 0;

  friend bool operator==(const UFMonikerHeader&, const UFMonikerHeader&) = default;
};

struct UFMonikerAddress {
  // An element of which another name than the official one was typed.
  struct Alias {
    uint16_t object, level, tag, match_number;
    friend bool operator==(const Alias&, const Alias&) = default;
  };
  // Input for which the data have no element.
  struct Retained {
    uint16_t level, tag;
    std::string text;
    friend bool operator==(const Retained&, const Retained&) = default;
  };
  static constexpr size_t kLongestRangeText = 19;

  std::vector<uint32_t> positions = {};  // come back ascending
  std::string range_text = {};  // the chosen member; a byte 5 behind it: further runs follow
  std::vector<Alias> aliases = {};
  std::vector<Retained> retained = {};
  uint8_t entry_byte = 0;
  std::vector<uint32_t> parents = {};

  friend bool operator==(const UFMonikerAddress&, const UFMonikerAddress&) = default;
};

struct UFMoniker {
  static constexpr size_t kLongestText = 511;

  UFMonikerHeader header = {};
  std::vector<UFMonikerAddress> addresses = {};  // one for "I" and "O"
  std::string text = {};
  uint32_t search_flags = 0;                 // "S"
  std::vector<uint8_t> typedown_state = {};  // "T"

  friend bool operator==(const UFMoniker&, const UFMoniker&) = default;
};

// The three letters that stand for a data map; a shorter name is filled up with "_".
std::string MonikerCountry(std::string_view map_name);

// `room` counts the closing NUL of the caller's buffer. -4337, unreported, and an empty text when
// the moniker does not fit there or its payload exceeds 512 bytes.
[[nodiscard]] KXStatus MonikerEncode(const UFMoniker& moniker, size_t room, std::string* text);

// -4342 for an empty text, -4341 for a wrong check character.
[[nodiscard]] KXStatus MonikerDecode(std::string_view text, UFMonikerHeader* header);
// Also -4323 for an unknown type and -4330 for a count that the payload cannot hold.
[[nodiscard]] KXStatus MonikerDecodeFull(std::string_view text, UFMoniker* moniker);
