/*
 * Turns a moniker into printable text and back. Writing goes from the structure to payload bytes,
 * to Base64 digits, then puts the check character in front; reading undoes this in reverse and
 * tests the check character before it interprets anything else. Addresses mix both kinds of
 * packing: a bit-packed stretch between byte-aligned fields, so the writer and the reader of each
 * piece must keep the same order and widths. The functions share no state, and the decoders fill a
 * local result that reaches the caller only on success.
 */
#include "engine/framework/moniker/moniker.h"

#include <algorithm>
#include <utility>

#include "engine/framework/base/messages.h"
#include "kernel/bytes.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

// The index of a character here is its six-bit value, so the order is part of the stored form. The
// padding "-" is absent, which is how the decoder knows to skip it.
constexpr std::string_view kMonikerDigits =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_.";
constexpr unsigned kDigitBits = 6;
constexpr size_t kCountryLength = 3;
constexpr size_t kLongestPayload = 512;
constexpr size_t kLongestRetained = 255;

// Widths of the fields of an address, in bits.
constexpr unsigned kNearBits = 17, kFartherBits = 20, kAnyDistanceBits = 32;
constexpr unsigned kObjectBits = 4, kLevelBits = 4, kTagBits = 5;
constexpr unsigned kSmallNumberBits = 4, kAnyNumberBits = 16;

constexpr bool FitsBits(uint32_t value, unsigned bits) { return value >> bits == 0; }

char CheckCharacter(std::string_view text) {
  return kMonikerDigits[KXCrc32Update(0xFFFFFFFF, text.data(), text.size()) %
                        kMonikerDigits.size()];
}

// The last group may have fewer than six bits and is moved to the high end of its digit. One byte
// 0xFF gives 63 and then 11 shifted by four, 48, so the text is ".w--".
std::string MonikerBase64Encode(std::span<const uint8_t> bytes) {
  std::string text;
  BitReader in(bytes);
  while (in.Remaining() > 0) {
    const auto bits = static_cast<unsigned>(std::min<size_t>(kDigitBits, in.Remaining()));
    text += kMonikerDigits[in.Bits(bits) << (kDigitBits - bits)];
  }
  while (text.size() % 4 != 0) text += '-';
  return text;
}

std::vector<uint8_t> MonikerBase64Decode(std::string_view text) {
  KXAllocating what("allocating decoding buffer");
  BitWriter out;
  for (char c : text) {
    const size_t digit = kMonikerDigits.find(c);
    // Padding and other characters that are no digits are passed over without an error.
    if (digit != std::string_view::npos) out.Bits(digit, kDigitBits);
  }
  // Bits that do not fill a byte came from the encoder's shift and are dropped: ".w--" holds 12
  // bits and gives one byte.
  const size_t whole_bytes = out.Size() / 8;
  std::vector<uint8_t> bytes = out.Take();
  bytes.resize(whole_bytes);
  return bytes;
}

// --- Writing

void WriteDistances(std::vector<uint32_t> positions, BitWriter& out) {
  // Sorting keeps the unsigned differences from wrapping and makes them small. Positions 100 and
  // 200100 become 100, in 1 and 17 bits, and 200000, which needs 01 and 20 bits: 40 bits in all.
  std::ranges::sort(positions);
  uint32_t before = 0;
  for (uint32_t position : positions) {
    const uint32_t distance = position - std::exchange(before, position);
    const bool near = FitsBits(distance, kNearBits), farther = FitsBits(distance, kFartherBits);
    out.Bits(near, 1);
    if (!near) out.Bits(farther, 1);
    out.Bits(distance, near ? kNearBits : farther ? kFartherBits : kAnyDistanceBits);
  }
}

// What does not fit its bits is left out: it would come back as another element.
void WriteAliases(std::span<const UFMonikerAddress::Alias> aliases, BitWriter& out) {
  for (const UFMonikerAddress::Alias& alias : aliases) {
    if (!FitsBits(alias.object, kObjectBits) || !FitsBits(alias.level, kLevelBits) ||
        !FitsBits(alias.tag, kTagBits))
      continue;
    // Match numbers up to 15 take the short form; any other fits the long one, since the field is
    // a uint16_t.
    const bool small = FitsBits(alias.match_number, kSmallNumberBits);
    out.Bits(1, 1);
    out.Bits(alias.object, kObjectBits);
    out.Bits(alias.level, kLevelBits);
    out.Bits(alias.tag, kTagBits);
    out.Bits(small, 1);
    out.Bits(alias.match_number, small ? kSmallNumberBits : kAnyNumberBits);
  }
  // No count is stored, so this zero bit is what stops the reader's loop.
  out.Bits(0, 1);
}

void WriteRetained(std::span<const UFMonikerAddress::Retained> inputs, BitWriter& out) {
  for (const UFMonikerAddress::Retained& input : inputs) {
    if (!FitsBits(input.level, kLevelBits) || !FitsBits(input.tag, kTagBits)) continue;
    // The length is written in eight bits, so a longer text is cut to 255.
    const std::string_view text = std::string_view(input.text).substr(0, kLongestRetained);
    out.Bits(1, 1);
    out.Bits(input.level, kLevelBits);
    out.Bits(input.tag, kTagBits);
    out.Bits(text.size(), 8);
    // Without the cast a character above 0x7F could be sign-extended and carry bits beyond its
    // eight.
    for (char c : text) out.Bits(static_cast<uint8_t>(c), 8);
  }
  out.Bits(0, 1);
}

void MonikerWriteAddress(const UFMonikerAddress& address, ByteWriter& out) {
  BitWriter bits;
  WriteDistances(address.positions, bits);
  WriteAliases(address.aliases, bits);
  WriteRetained(address.retained, bits);
  // The count stands before the bits because the reader needs it to know where the positions end.
  // The narrowing loses nothing in a finished moniker: 65536 positions of at least 18 bits are far
  // beyond the payload limit that MonikerEncode applies.
  out.U16(static_cast<uint16_t>(address.positions.size()));
  out.Bytes(bits.View());
  out.U32(static_cast<uint32_t>(address.parents.size()));
  for (uint32_t parent : address.parents) out.U32(parent);
  out.Text(address.range_text.substr(0, UFMonikerAddress::kLongestRangeText));
  out.U8(address.entry_byte);
}

// False for a type that has no payload.
bool WritePayload(const UFMoniker& moniker, ByteWriter& out) {
  const UFMonikerHeader& header = moniker.header;
  const std::string text = moniker.text.substr(0, UFMoniker::kLongestText);
  out.U8(header.day);
  out.U8(header.month);
  out.U16(header.year);
  out.U8(header.engine);
  out.U8(header.flags);
  switch (header.type) {
    case UFMonikerHeader::kInformation:
    case UFMonikerHeader::kEntry:
      // Without an address an empty one is written, so that the text behind it is still found at
      // its place.
      MonikerWriteAddress(moniker.addresses.empty() ? UFMonikerAddress() : moniker.addresses[0],
                          out);
      out.Text(text);
      return true;
    case UFMonikerHeader::kList:
      out.U16(static_cast<uint16_t>(moniker.addresses.size()));
      for (const UFMonikerAddress& address : moniker.addresses) {
        // Once the limit is passed MonikerEncode refuses the payload anyway, so further addresses
        // are not worth writing.
        if (out.Size() <= kLongestPayload) MonikerWriteAddress(address, out);
      }
      return true;
    case UFMonikerHeader::kSearch:
      out.Text(text);
      out.U32(moniker.search_flags);
      return true;
    case UFMonikerHeader::kTypedown:
      out.Bytes(moniker.typedown_state);
      return true;
    default:
      // This includes kDataOnly, which can be read but not encoded here.
      return false;
  }
}

// --- Reading

// The reader gives zeros behind the end; false says that a count promised more than there is.
bool ReadBitFields(uint16_t positions, BitReader& in, UFMonikerAddress& address) {
  auto field = [&](unsigned bits) { return static_cast<uint16_t>(in.Bits(bits)); };
  for (uint32_t position = 0; address.positions.size() < positions;) {
    // The second flag bit is read only when the first is 0, just as it was written.
    const unsigned bits = field(1) != 0   ? kNearBits
                          : field(1) != 0 ? kFartherBits
                                          : kAnyDistanceBits;
    address.positions.push_back(position += static_cast<uint32_t>(in.Bits(bits)));
    // Tested after each position, so that a false count stops at the end of the data and not after
    // up to 65535 entries.
    if (!in.Ok()) return false;
  }
  while (field(1) != 0) {
    // Braces evaluate their members from left to right, which keeps these reads in the order of
    // the bits. Parentheses of a function call would not promise that.
    address.aliases.push_back({field(kObjectBits), field(kLevelBits), field(kTagBits),
                               field(field(1) != 0 ? kSmallNumberBits : kAnyNumberBits)});
  }
  while (field(1) != 0) {
    UFMonikerAddress::Retained input{field(kLevelBits), field(kTagBits), std::string(field(8), 0)};
    for (char& c : input.text) c = static_cast<char>(field(8));
    if (!in.Ok()) return false;
    address.retained.push_back(std::move(input));
  }
  return true;
}

bool MonikerReadAddress(ByteReader& in, UFMonikerAddress& address) {
  KXAllocating what("allocating data pointers");
  const uint16_t positions = in.U16();
  // The bits are read through a copy of the reader, since their length is known only afterwards;
  // `in` is then moved by the bits used, rounded up. 41 bits take 6 bytes.
  BitReader bits(ByteReader(in).Bytes(in.Remaining()));
  if (!ReadBitFields(positions, bits, address)) return false;
  in.Skip((bits.Position() + 7) / 8);

  const uint32_t parents = in.U32();
  // The count is checked against the bytes left before the loop runs, so that a damaged one cannot
  // make the vector grow without limit.
  if (parents != 0 && !in.Fits(parents, sizeof(uint32_t))) return false;
  while (address.parents.size() < parents) address.parents.push_back(in.U32());
  address.range_text = in.Text(UFMonikerAddress::kLongestRangeText);
  address.entry_byte = in.U8();
  return true;
}

KXStatus ReadPayload(std::vector<uint8_t> payload, UFMoniker& moniker) {
  // Two bytes of position count, one for the two zero bits that end aliases and retained input,
  // four of parent count and the NUL of an empty range text.
  constexpr size_t kSmallestAddress = 8;  // the last one may lack its entry byte
  const char type = moniker.header.type;
  // Taken before the closing zero is appended, so that typedown gets its bytes back unchanged.
  if (type == UFMonikerHeader::kTypedown) {
    moniker.typedown_state = std::move(payload);
    return 0;
  }
  payload.push_back(0);  // ends a text that was cut
  ByteReader in(payload);
  if (type == UFMonikerHeader::kList) {
    const uint16_t count = in.U16();
    // Must come before the resize, which would otherwise allocate whatever number the text claims.
    if (count != 0 && !in.Fits(count, kSmallestAddress)) return KXReportError(kMalformedMoniker);
    moniker.addresses.resize(count);
  } else if (type == UFMonikerHeader::kEntry || type == UFMonikerHeader::kInformation) {
    moniker.addresses.resize(1);
  } else if (type != UFMonikerHeader::kSearch) {
    return type == UFMonikerHeader::kDataOnly ? 0 : KXReportError(kUnknownMonikerType);
  }
  for (UFMonikerAddress& address : moniker.addresses) {
    if (!MonikerReadAddress(in, address)) return KXReportError(kMalformedMoniker);
  }
  if (type != UFMonikerHeader::kList) moniker.text = in.Text(UFMoniker::kLongestText);
  if (type == UFMonikerHeader::kSearch) moniker.search_flags = in.U32();
  return 0;
}

// Leaves what follows the header in the payload.
KXStatus ReadMonikerHeader(std::string_view text, UFMonikerHeader& header,
                           std::vector<uint8_t>& payload) {
  constexpr size_t kHeaderSize = 6;
  if (text.empty()) return KXReportError(kBlankMoniker, "Blank moniker");
  if (text[0] != CheckCharacter(text.substr(1)))
    return KXReportError(kMonikerCheckFailed, "CRC check failed");
  text.remove_prefix(1);
  // Exactly three characters are a country without a type letter, and the header keeps its default
  // kDataOnly. The header passed in must therefore be a fresh one.
  if (text.size() != kCountryLength) {
    header.type = text.empty() ? 0 : text[0];
    text.remove_prefix(text.empty() ? 0 : 1);
  }
  header.country = text.substr(0, kCountryLength);
  payload = MonikerBase64Decode(text.substr(header.country.size()));
  // A short payload is filled with zeros, so a missing year or engine reads as any. It also
  // guarantees that the six bytes erased below exist.
  payload.resize(std::max(payload.size(), kHeaderSize));

  ByteReader in(payload);
  header.day = in.U8();
  header.month = in.U8();
  header.year = in.U16();
  header.engine = in.U8();
  header.flags = in.U8();
  payload.erase(payload.begin(), payload.begin() + kHeaderSize);
  return 0;
}

}  // namespace
}  // namespace framework

KXStatus MonikerEncode(const UFMoniker& moniker, size_t room, std::string* text) {
  using namespace framework;
  text->clear();
  ByteWriter payload;
  if (!WritePayload(moniker, payload))
    return KXReportError(kNotPossible, "Cannot encode this message type");
  if (payload.Size() > kLongestPayload) return kMonikerTooLong;

  const std::string body = moniker.header.type + MonikerCountry(moniker.header.country) +
                           MonikerBase64Encode(payload.View());
  // Counts the check character and the closing NUL: a body of 12 characters needs a room of at
  // least 14.
  if (1 + body.size() >= room) return kMonikerTooLong;
  *text = CheckCharacter(body) + body;
  return 0;
}

// A longer name is cut to its first three characters, and an empty one gives "___".
std::string MonikerCountry(std::string_view map_name) {
  std::string country(map_name);
  country.resize(framework::kCountryLength, '_');
  return country;
}

// Does not judge the type letter, so an unknown type passes here and fails only in
// MonikerDecodeFull.
KXStatus MonikerDecode(std::string_view text, UFMonikerHeader* header) {
  return kernel::AtDoor([&] {
    UFMonikerHeader read;
    std::vector<uint8_t> payload;
    RETURN_IF_ERROR(framework::ReadMonikerHeader(text, read, payload));
    *header = std::move(read);
    return 0;
  });
}

KXStatus MonikerDecodeFull(std::string_view text, UFMoniker* moniker) {
  return kernel::AtDoor([&] {
    UFMoniker read;
    std::vector<uint8_t> payload;
    RETURN_IF_ERROR(framework::ReadMonikerHeader(text, read.header, payload));
    RETURN_IF_ERROR(framework::ReadPayload(std::move(payload), read));
    *moniker = std::move(read);
    return 0;
  });
}
