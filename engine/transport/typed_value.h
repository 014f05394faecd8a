// Small named values of the management interface: a text, a number, a pair of numbers or nothing,
// and their form in messages.
//
//   compact    u32 id, u16 type, u16 attribute; then a text with its NUL, a number as u32, a pair
//              as two u32, nothing for an empty value
//   described  the same head; then a u32 length and that many bytes: a text of at most 127
//              characters with its NUL, a number as u32, a pair as the text "first second" with its
//              NUL, nothing for an empty value
#pragma once

#include <string>
#include <vector>

#include "kernel/bytes.h"
#include "kernel/types.h"

struct ACCValue {
  static constexpr uint16_t kText = 1;
  static constexpr uint16_t kNumber = 2;
  static constexpr uint16_t kFlag = 4;  // callers may add it to a type; no test looks at it
  static constexpr uint16_t kPair = 8;
  static constexpr uint16_t kEmpty = 16;

  enum class Form { kDescribed, kCompact };

  uint32_t id = 0;  // names the value: a row, a connection, an index
  uint16_t type = kEmpty;
  uint16_t attribute = 0;
  std::string text = {};
  uint32_t first = 0;  // the number, or the first of a pair
  uint32_t second = 0;

  static ACCValue Text(std::string text, uint32_t id, uint16_t flags = 0, uint16_t attribute = 0);
  static ACCValue Number(uint32_t number, uint32_t id, uint16_t flags = 0, uint16_t attribute = 0);
  static ACCValue Pair(uint32_t first, uint32_t second, uint32_t id, uint16_t flags = 0,
                       uint16_t attribute = 0);
  // A 64-bit count as a pair, low half first.
  static ACCValue Count(uint64_t count, uint32_t id, uint16_t flags = 0, uint16_t attribute = 0);

  uint16_t Kind() const { return type & ~kFlag; }
  bool IsText() const { return Kind() == kText; }
  bool IsNumber() const { return Kind() == kNumber; }
  bool IsPair() const { return Kind() == kPair; }
  bool IsEmpty() const { return Kind() == kEmpty; }

  void Write(ByteWriter& out, Form form) const;
  // Fails the reader when the bytes are no value.
  static ACCValue Read(ByteReader& in, Form form);

  friend bool operator==(const ACCValue&, const ACCValue&) = default;
};
