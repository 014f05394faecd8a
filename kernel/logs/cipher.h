// Texts enciphered with AES-256-GCM: what was changed, or sealed with another key, does not open.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "kernel/types.h"

namespace kernel {

class Cipher {
 public:
  static constexpr size_t kNonceSize = 12, kTagSize = 16;

  // The key as 64 hexadecimal digits; null when the text is anything else.
  static std::unique_ptr<Cipher> FromDigits(std::string_view digits);
  Cipher() = default;
  ~Cipher();  // wipes the key
  Cipher(const Cipher&) = delete;
  Cipher& operator=(const Cipher&) = delete;

  // Nonce, enciphered text of the same length, tag; nothing when the random numbers fail.
  std::optional<std::string> Seal(std::string_view text) const;
  std::optional<std::string> Open(std::string_view sealed) const;

 private:
  std::array<uint8_t, 32> key_ = {};
};

}  // namespace kernel
