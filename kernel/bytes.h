// Bounded readers and writers for every file, frame and message of the suite. Bytes are
// little-endian, bits run from the most significant one of each byte. A read past the end gives
// zeros and sets a failure that stays, so a decoder may read a whole structure and ask Ok() once at
// its end; it must also ask Fits() before it allocates for a count that it has read.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class ByteReader {
 public:
  ByteReader() = default;
  explicit ByteReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}
  ByteReader(const void* data, size_t size) : bytes_(static_cast<const uint8_t*>(data), size) {}

  bool Ok() const { return ok_; }
  void Fail() { ok_ = false; }
  size_t Position() const { return position_; }
  size_t Remaining() const { return bytes_.size() - position_; }
  // Whether `count` entries of at least `entry_size` bytes can still follow; fails the reader if
  // not.
  bool Fits(uint64_t count, size_t entry_size) {
    if (entry_size != 0 && count > Remaining() / entry_size) ok_ = false;
    return ok_;
  }
  void Seek(size_t position) {
    if (position > bytes_.size()) {
      ok_ = false;
      position = bytes_.size();
    }
    position_ = position;
  }
  void Skip(size_t count) { Bytes(count); }

  uint8_t U8() { return Number<uint8_t>(); }
  uint16_t U16() { return Number<uint16_t>(); }
  uint32_t U32() { return Number<uint32_t>(); }
  uint64_t U64() { return Number<uint64_t>(); }
  int16_t I16() { return static_cast<int16_t>(U16()); }
  int32_t I32() { return static_cast<int32_t>(U32()); }

  // The next `count` bytes; empty when fewer are left.
  std::span<const uint8_t> Bytes(size_t count) {
    if (!ok_ || count > Remaining()) {
      ok_ = false;
      return {};
    }
    auto found = bytes_.subspan(position_, count);
    position_ += count;
    return found;
  }
  // A NUL-terminated text; its NUL is passed over. Empty and failed when no NUL follows.
  std::string_view Text() {
    const uint8_t* start = bytes_.data() + position_;
    const void* end = ok_ && Remaining() > 0 ? std::memchr(start, 0, Remaining()) : nullptr;
    if (end == nullptr) {
      ok_ = false;
      return {};
    }
    size_t length = static_cast<size_t>(static_cast<const uint8_t*>(end) - start);
    position_ += length + 1;
    return {reinterpret_cast<const char*>(start), length};
  }
  // The same as a string of its own, cut at `longest` characters.
  std::string Text(size_t longest) { return std::string(Text().substr(0, longest)); }

 private:
  template <typename T>
  T Number() {
    if (!ok_ || sizeof(T) > Remaining()) {
      ok_ = false;
      return 0;
    }
    T value = 0;
    for (size_t i = 0; i < sizeof(T); ++i) {
      value |= static_cast<T>(T{bytes_[position_ + i]} << (8 * i));
    }
    position_ += sizeof(T);
    return value;
  }

  std::span<const uint8_t> bytes_;
  size_t position_ = 0;
  bool ok_ = true;
};

class ByteWriter {
 public:
  ByteWriter() { bytes_.reserve(kUsualSize); }

  void U8(uint8_t value) { bytes_.push_back(value); }
  void U16(uint16_t value) { Number(value); }
  void U32(uint32_t value) { Number(value); }
  void U64(uint64_t value) { Number(value); }
  void I16(int16_t value) { Number(static_cast<uint16_t>(value)); }
  void I32(int32_t value) { Number(static_cast<uint32_t>(value)); }
  void Bytes(std::span<const uint8_t> bytes) {
    bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
  }
  // The text up to its first NUL, and a NUL.
  void Text(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    bytes_.insert(bytes_.end(), text.begin(), text.end());
    bytes_.push_back(0);
  }
  // Overwrites four bytes written earlier, for lengths and counts known only afterwards.
  void PatchU32(size_t position, uint32_t value) {
    for (size_t i = 0; i < 4; ++i) bytes_.at(position + i) = static_cast<uint8_t>(value >> (8 * i));
  }

  size_t Size() const { return bytes_.size(); }
  void Clear() { bytes_.clear(); }
  std::span<const uint8_t> View() const { return bytes_; }
  std::vector<uint8_t> Take() { return std::move(bytes_); }

 private:
  template <typename T>
  void Number(T value) {
    const size_t start = bytes_.size();
    bytes_.resize(start + sizeof(T));
    for (size_t i = 0; i < sizeof(T); ++i)
      bytes_[start + i] = static_cast<uint8_t>(value >> (8 * i));
  }

  static constexpr size_t kUsualSize = 256;  // of a message

  std::vector<uint8_t> bytes_;
};

class BitReader {
 public:
  BitReader() = default;
  explicit BitReader(std::span<const uint8_t> bytes) : BitReader(bytes, bytes.size() * 8) {}
  // Only the first `bits` of the bytes, which must be there.
  BitReader(std::span<const uint8_t> bytes, size_t bits) : bytes_(bytes), end_(bits) {}

  bool Ok() const { return ok_; }
  size_t Position() const { return position_; }  // in bits
  size_t Remaining() const { return end_ - position_; }
  void Seek(size_t bit) {
    if (bit > end_) {
      ok_ = false;
      bit = end_;
    }
    position_ = bit;
  }
  // The next 32 bits, without passing over them; zeros stand for those behind the end.
  uint32_t Peek() const {
    uint64_t value = 0;
    for (size_t byte = position_ / 8, end = byte + 5; byte < end; ++byte) {
      value = value << 8 | (byte < bytes_.size() ? bytes_[byte] : 0);
    }
    return static_cast<uint32_t>(value >> (8 - position_ % 8));
  }

  // The next `count` bits (0 to 64) as a number, first bit highest.
  uint64_t Bits(unsigned count) {
    if (!ok_ || count > 64 || count > Remaining()) {
      ok_ = false;
      return 0;
    }
    uint64_t value = 0;
    while (count > 0) {
      unsigned offset = position_ % 8;
      unsigned take = count < 8 - offset ? count : 8 - offset;
      unsigned part = (bytes_[position_ / 8] >> (8 - offset - take)) & ((1U << take) - 1);
      value = (value << take) | part;
      position_ += take;
      count -= take;
    }
    return value;
  }

 private:
  std::span<const uint8_t> bytes_;
  size_t end_ = 0;
  size_t position_ = 0;
  bool ok_ = true;
};

class BitWriter {
 public:
  // Appends the lowest `count` bits (0 to 64) of the value, highest first.
  void Bits(uint64_t value, unsigned count) {
    while (count > 0) {
      if (used_ == 0) bytes_.push_back(0);
      unsigned take = count < 8 - used_ ? count : 8 - used_;
      auto part = static_cast<uint8_t>((value >> (count - take)) & ((1U << take) - 1));
      bytes_.back() = static_cast<uint8_t>(bytes_.back() | (part << (8 - used_ - take)));
      used_ = (used_ + take) % 8;
      count -= take;
    }
  }
  // Appends the reader's next `count` bits.
  void Copy(BitReader& from, size_t count) {
    while (count > 0 && from.Ok()) {
      const auto part = static_cast<unsigned>(count < 64 ? count : 64);
      const uint64_t value = from.Bits(part);
      if (from.Ok()) Bits(value, part);
      count -= part;
    }
  }
  void Clear() {
    bytes_.clear();
    used_ = 0;
  }

  size_t Size() const { return used_ == 0 ? bytes_.size() * 8 : bytes_.size() * 8 - 8 + used_; }
  std::span<const uint8_t> View() const { return bytes_; }
  std::vector<uint8_t> Take() {
    used_ = 0;
    return std::move(bytes_);
  }

 private:
  std::vector<uint8_t> bytes_;
  unsigned used_ = 0;  // bits taken of the last byte; 0 when it is full
};
