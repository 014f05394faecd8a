// The keys of the pools. A connection's says what it was opened on and for; a data record's names
// one release of a data map on one server. Both are plain values.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "kernel/date.h"

class CServer;

namespace api {

// How much a requester cares about a part of a signature.
enum class Strength : uint16_t { kUnset, kDefault, kSoft, kHard };

template <typename T>
struct SignaturePart {
  bool IsHard() const { return strength == Strength::kHard; }

  T value = {};
  Strength strength = Strength::kUnset;
};

// A release as one number: 20260601.
constexpr uint32_t DateNumber(const KXDate& date) {
  return date.year * 10000u + date.month * 100u + date.day;
}

}  // namespace api

// Strengths take no part in the order or in equality.
struct CUFSignature {
  int Compare(const CUFSignature& other) const;
  bool operator==(const CUFSignature& other) const { return Compare(other) == 0; }
  bool operator<(const CUFSignature& other) const { return Compare(other) < 0; }
  std::string Text() const;

  // Whether a connection filed under `other` is one that this request asks for. Data that the
  // request does not name, and a release on which one of the two does not insist, make no
  // difference.
  bool Accepts(const CUFSignature& other) const;
  // How near `other` comes, higher for better: 5000 when it is equal, 1 when it conflicts.
  uint32_t Rank(const CUFSignature& other) const;
  // Takes what the request left open from the connection that serves it.
  void FillUnset(const CUFSignature& other);

  api::SignaturePart<std::string> file;
  api::SignaturePart<std::string> section, data;  // in upper case
  api::SignaturePart<uint32_t> engine;
  api::SignaturePart<uint32_t> version;  // see DateNumber
};

// Knows the configuration that counts where a request names none.
class CUFSignatureFactory {
 public:
  CUFSignatureFactory(std::string file, std::string section)
      : file_(std::move(file)), section_(std::move(section)) {}

  // Empty texts, and the engine 0, are not given.
  CUFSignature Build(std::string_view file = {}, std::string_view section = {},
                     std::string_view data = {}, std::optional<KXDate> date = {},
                     uint32_t engine = 0) const;

 private:
  std::string file_, section_;
};

struct CDataSignature {
  bool operator<(const CDataSignature& other) const;
  std::string Text() const;

  CServer* server = nullptr;
  std::string data;  // compared without case
  uint32_t version = 0;
};
