// Texts and byte runs by the million, each without an allocation of its own.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "engine/datafiles/tree/file_format.h"
#include "kernel/bytes.h"

namespace lldbuild {

inline constexpr uint32_t kNoNumber = 0xFFFFFFFF;

// Finds the number of an entry by what the entry holds, which its owner keeps in a list.
class NumberIndex {
 public:
  // The number for which same(number) is true, or kNoNumber.
  template <typename Same>
  uint32_t Find(size_t hash, Same same) const {
    if (slots_.empty()) return kNoNumber;
    for (size_t slot = Spread(hash);; slot = (slot + 1) & (slots_.size() - 1)) {
      if (slots_[slot] == kNoNumber || same(slots_[slot])) return slots_[slot];
    }
  }
  // Adds the next number, which must not be there. hash_of(number) gives the hash of any.
  template <typename HashOf>
  void Add(HashOf hash_of) {
    if ((count_ + 1) * 4 > slots_.size() * 3) {
      slots_.assign(slots_.empty() ? 1024 : slots_.size() * 2, kNoNumber);
      for (uint32_t number = 0; number < count_; ++number) Put(hash_of(number), number);
    }
    Put(hash_of(count_), count_);
    ++count_;
  }

 private:
  // Hashes may differ in any of their bits.
  size_t Spread(size_t hash) const {
    constexpr size_t kFactor = 0x9E3779B97F4A7C15;
    hash *= kFactor;
    hash = (hash ^ hash >> 32) * kFactor;
    return (hash ^ hash >> 32) & (slots_.size() - 1);
  }
  void Put(size_t hash, uint32_t number) {
    size_t slot = Spread(hash);
    while (slots_[slot] != kNoNumber) slot = (slot + 1) & (slots_.size() - 1);
    slots_[slot] = number;
  }

  std::vector<uint32_t> slots_;  // a power of two of them
  uint32_t count_ = 0;
};

// Short runs of bytes in a row, known by their places. Place 0 holds none.
class ByteRuns {
 public:
  ByteRuns() { bytes_.U8(0); }
  uint32_t Add(std::span<const uint8_t> run) {
    if (run.empty()) return 0;
    auto place = static_cast<uint32_t>(bytes_.Size());
    datafiles::WriteV(bytes_, static_cast<uint32_t>(run.size()));
    bytes_.Bytes(run);
    return place;
  }
  std::span<const uint8_t> operator[](uint32_t place) const {
    ByteReader reader{bytes_.View().subspan(place)};
    return reader.Bytes(datafiles::ReadV(reader));
  }

 private:
  ByteWriter bytes_;
};

// Distinct texts, numbered from 0 in the order in which they come. One costs its own bytes and
// about 10 more.
class TextTable {
 public:
  uint32_t Add(std::string_view text) {
    uint32_t number = Find(text);
    if (number != kNoNumber) return number;
    if (bytes_.size() + text.size() > UINT32_MAX) throw std::length_error("too many texts");
    bytes_.insert(bytes_.end(), text.begin(), text.end());
    ends_.push_back(static_cast<uint32_t>(bytes_.size()));
    index_.Add([this](uint32_t known) { return Hash((*this)[known]); });
    return static_cast<uint32_t>(size() - 1);
  }
  // kNoNumber when the text is not there.
  uint32_t Find(std::string_view text) const {
    return index_.Find(Hash(text), [&](uint32_t known) { return (*this)[known] == text; });
  }

  // Valid until the next text is added.
  std::string_view operator[](size_t number) const {
    uint32_t begin = number == 0 ? 0 : ends_[number - 1];
    return {bytes_.data() + begin, ends_[number] - begin};
  }
  size_t size() const { return ends_.size(); }

 private:
  static size_t Hash(std::string_view text) { return std::hash<std::string_view>()(text); }

  std::vector<char> bytes_;
  std::vector<uint32_t> ends_;
  NumberIndex index_;
};

}  // namespace lldbuild
