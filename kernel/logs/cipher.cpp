#include "kernel/logs/cipher.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <climits>

#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

struct FreeContext {
  void operator()(EVP_CIPHER_CTX* context) const { EVP_CIPHER_CTX_free(context); }
};
using Context = std::unique_ptr<EVP_CIPHER_CTX, FreeContext>;

uint8_t* Bytes(char* text) { return reinterpret_cast<uint8_t*>(text); }
const uint8_t* Bytes(const char* text) { return reinterpret_cast<const uint8_t*>(text); }

}  // namespace

Cipher::~Cipher() { OPENSSL_cleanse(key_.data(), key_.size()); }

std::unique_ptr<Cipher> Cipher::FromDigits(std::string_view digits) {
  auto cipher = std::make_unique<Cipher>();
  digits = Trim(digits);
  if (digits.size() != 2 * cipher->key_.size()) return nullptr;
  for (size_t i = 0; i < digits.size(); ++i) {
    size_t value = std::string_view("0123456789abcdef").find(ToLower(digits[i]));
    if (value == std::string_view::npos) return nullptr;
    uint8_t& byte = cipher->key_[i / 2];
    byte = static_cast<uint8_t>(byte << 4 | value);
  }
  return cipher;
}

std::optional<std::string> Cipher::Seal(std::string_view text) const {
  if (text.size() > INT_MAX) return std::nullopt;
  std::string sealed(kNonceSize + text.size() + kTagSize, '\0');
  uint8_t* nonce = Bytes(sealed.data());
  uint8_t* secret = nonce + kNonceSize;
  Context context(EVP_CIPHER_CTX_new());
  int length = 0;
  bool done =
      context && RAND_bytes(nonce, kNonceSize) == 1 &&
      EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, key_.data(), nonce) == 1 &&
      EVP_EncryptUpdate(context.get(), secret, &length, Bytes(text.data()),
                        static_cast<int>(text.size())) == 1 &&
      EVP_EncryptFinal_ex(context.get(), secret + length, &length) == 1 &&
      EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, kTagSize, secret + text.size()) == 1;
  return done ? std::optional(std::move(sealed)) : std::nullopt;
}

std::optional<std::string> Cipher::Open(std::string_view sealed) const {
  if (sealed.size() < kNonceSize + kTagSize || sealed.size() > INT_MAX) return std::nullopt;
  std::string text(sealed.size() - kNonceSize - kTagSize, '\0');
  std::string tag(sealed.substr(sealed.size() - kTagSize));
  const uint8_t* nonce = Bytes(sealed.data());
  Context context(EVP_CIPHER_CTX_new());
  int length = 0;
  bool done =
      context &&
      EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, key_.data(), nonce) == 1 &&
      EVP_DecryptUpdate(context.get(), Bytes(text.data()), &length, nonce + kNonceSize,
                        static_cast<int>(text.size())) == 1 &&
      EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, kTagSize, tag.data()) == 1 &&
      EVP_DecryptFinal_ex(context.get(), Bytes(text.data()) + length, &length) == 1;
  return done ? std::optional(std::move(text)) : std::nullopt;
}

}  // namespace kernel
