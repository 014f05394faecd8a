// Lets a message list its fields once, in a template that is run with a FieldWriter to write them
// and with a FieldReader to read them. Only the messages of this folder include this.
#pragma once

#include <algorithm>
#include <limits>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/datafiles/records/transfer.h"
#include "engine/transport/transport.h"
#include "kernel/bytes.h"
#include "kernel/error.h"

namespace protocol {

inline constexpr size_t kAnyLength = std::string::npos;
inline constexpr size_t kElementSize = 6;
inline constexpr size_t kEmptyRecordSize = 11;

class FieldWriter {
 public:
  static constexpr bool kReads = false;

  explicit FieldWriter(ByteWriter& bytes) : bytes_(bytes) {}

  void Byte(char value) { bytes_.U8(static_cast<uint8_t>(value)); }
  void Flag(bool value) { bytes_.U16(value ? 1 : 0); }
  void Word(uint16_t value) { bytes_.U16(value); }
  void Long(uint32_t value) { bytes_.U32(value); }
  template <typename Enum>
  void Choice(Enum value, Enum /*last*/) {
    Word(static_cast<uint16_t>(value));
  }
  void Text(std::string_view text, size_t /*longest*/) { bytes_.Text(text); }
  void Element(const DDFElementCode& code) {
    for (uint16_t part : {code.object, code.level, code.tag}) Word(part);
  }
  void Record(const LL2Data& data) { datafiles::PackData(bytes_, &data); }
  void Require(bool /*condition*/) {}

  // The count of a list whose entries follow later. Returns how many of them to write.
  template <typename Count, typename Entries>
  size_t CountOf(const Entries& entries, size_t /*smallest_entry*/) {
    const size_t count = std::min<size_t>(entries.size(), std::numeric_limits<Count>::max());
    sizeof(Count) == 2 ? Word(static_cast<uint16_t>(count)) : Long(static_cast<uint32_t>(count));
    return count;
  }
  template <typename Count, typename Entries, typename Each>
  void List(const Entries& entries, size_t smallest_entry, Each each) {
    const size_t count = CountOf<Count>(entries, smallest_entry);
    for (size_t i = 0; i < count; ++i) each(entries[i]);
  }

 private:
  ByteWriter& bytes_;
};

class FieldReader {
 public:
  static constexpr bool kReads = true;

  explicit FieldReader(ByteReader& bytes) : bytes_(bytes) {}

  void Byte(char& value) { value = static_cast<char>(bytes_.U8()); }
  void Byte(uint8_t& value) { value = bytes_.U8(); }
  void Flag(bool& value) { value = bytes_.U16() != 0; }
  void Word(uint16_t& value) { value = bytes_.U16(); }
  void Long(uint32_t& value) { value = bytes_.U32(); }
  template <typename Enum>
  void Choice(Enum& value, Enum last) {
    value = static_cast<Enum>(bytes_.U16());
    Require(value <= last);
  }
  void Text(std::string& text, size_t longest) { text = bytes_.Text().substr(0, longest); }
  // Objects, levels and tags are used as numbers of bits.
  void Element(DDFElementCode& code) {
    constexpr uint16_t kBits = 32;
    code = {bytes_.U16(), bytes_.U16(), bytes_.U16()};
    auto below = [](uint16_t part, uint16_t limit) { return part < limit || part == kAnyElement; };
    Require(below(code.object, datafiles::kObjectTypes) && below(code.level, kBits) &&
            below(code.tag, kBits));
  }
  void Record(LL2Data& data) {
    KXErrorSuppression reported_as_malformed;
    Require(bytes_.Ok() && LLDUnpackData(bytes_, data) == 0);
  }
  void Require(bool condition) {
    if (!condition) bytes_.Fail();
  }

  // Gives the list as many entries as the count says, if the bytes that are left can hold them.
  template <typename Count, typename Entries>
  size_t CountOf(Entries& entries, size_t smallest_entry) {
    const uint32_t count = sizeof(Count) == 2 ? bytes_.U16() : bytes_.U32();
    entries.resize(bytes_.Fits(count, smallest_entry) ? count : 0);
    return entries.size();
  }
  template <typename Count, typename Entries, typename Each>
  void List(Entries& entries, size_t smallest_entry, Each each) {
    CountOf<Count>(entries, smallest_entry);
    for (auto& entry : entries) each(entry);
  }

  [[nodiscard]] KXStatus Finish(const char* detail) const {
    return bytes_.Ok() ? 0 : KXReportError(transport::kMalformedMessage, detail);
  }

 private:
  ByteReader& bytes_;
};

template <typename Fields, typename Elements>
void ElementListFields(Fields& fields, Elements& elements) {
  fields.template List<uint16_t>(elements, kElementSize, [&](auto& code) { fields.Element(code); });
}

template <typename Count, typename Fields, typename Texts>
void TextListFields(Fields& fields, Texts& texts, size_t longest) {
  fields.template List<Count>(texts, 1, [&](auto& text) { fields.Text(text, longest); });
}

}  // namespace protocol
