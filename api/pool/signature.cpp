#include "api/pool/signature.h"

#include <functional>

#include "api/pool/server.h"
#include "api/zelcore.h"
#include "kernel/text/text.h"

using api::SignaturePart;
using api::Strength;

namespace {

int CompareNumbers(uint32_t a, uint32_t b) { return a < b ? -1 : a > b ? 1 : 0; }

template <typename T>
char StrengthLetter(const SignaturePart<T>& part) {
  return "UDSH"[static_cast<size_t>(part.strength)];
}

const char* EngineLetters(uint32_t engine) {
  constexpr const char* kLetters[] = {"??", "SL", "TD", "BT", "VR"};
  return kLetters[engine < std::size(kLetters) ? engine : 0];
}

SignaturePart<std::string> GivenOrDefault(std::string_view given, const std::string& fallback) {
  if (given.empty()) return {fallback, Strength::kDefault};
  return {std::string(given), Strength::kHard};
}

}  // namespace

int CUFSignature::Compare(const CUFSignature& other) const {
  if (const int order = file.value.compare(other.file.value)) return order;
  if (const int order = section.value.compare(other.section.value)) return order;
  if (const int order = data.value.compare(other.data.value)) return order;
  if (const int order = CompareNumbers(engine.value, other.engine.value)) return order;
  return CompareNumbers(version.value, other.version.value);
}

std::string CUFSignature::Text() const {
  constexpr size_t kNarrow = 16, kWide = 40;
  return kernel::Format("CONF:%-*s (%c) SECT:%-10s (%c) DATA:%-5s (%c) VER:%u (%c) ENG:%s (%c)",
                        static_cast<int>(file.value.size() < kNarrow ? kNarrow : kWide),
                        file.value.c_str(), StrengthLetter(file), section.value.c_str(),
                        StrengthLetter(section), data.value.c_str(), StrengthLetter(data),
                        version.value, StrengthLetter(version), EngineLetters(engine.value),
                        StrengthLetter(engine));
}

bool CUFSignature::Accepts(const CUFSignature& other) const {
  const bool data_fit = data.value.empty() || data.value == other.data.value;
  const bool version_fits =
      !version.IsHard() || !other.version.IsHard() || version.value == other.version.value;
  return engine.value == other.engine.value && data_fit && version_fits &&
         file.value == other.file.value && section.value == other.section.value;
}

uint32_t CUFSignature::Rank(const CUFSignature& other) const {
  constexpr uint32_t kEqual = 5000, kConflict = 1, kForMatch = 50, kForSoftDifference = 5;
  if (*this == other) return kEqual;
  if (file.value != other.file.value || section.value != other.section.value) return kConflict;

  uint32_t rank = 2 * kForMatch;
  bool conflict = false;
  const auto weigh = [&](const auto& ours, const auto& theirs) {
    const bool same = ours.value == theirs.value;
    conflict |= !same && ours.IsHard() && theirs.IsHard();
    rank += same ? kForMatch : kForSoftDifference;
  };
  weigh(engine, other.engine);
  weigh(data, other.data);
  weigh(version, other.version);
  return conflict ? kConflict : rank;
}

void CUFSignature::FillUnset(const CUFSignature& other) {
  const auto fill = [](auto& ours, const auto& theirs) {
    if (ours.strength == Strength::kUnset) ours = theirs;
  };
  fill(engine, other.engine);
  fill(data, other.data);
  fill(version, other.version);
}

CUFSignature CUFSignatureFactory::Build(std::string_view file, std::string_view section,
                                        std::string_view data, std::optional<KXDate> date,
                                        uint32_t engine) const {
  CUFSignature signature;
  signature.file = GivenOrDefault(file, file_);
  signature.section = GivenOrDefault(section, section_);
  signature.section.value = kernel::Upper(signature.section.value);
  if (!data.empty()) signature.data = {kernel::Upper(data), Strength::kHard};
  if (date) signature.version = {api::DateNumber(*date), Strength::kHard};
  signature.engine = {KX_ENGINE_SINGLE_LINE, Strength::kDefault};
  if (engine != 0) signature.engine = {engine, Strength::kHard};
  return signature;
}

bool CDataSignature::operator<(const CDataSignature& other) const {
  if (server != other.server) return std::less<>()(server, other.server);
  const int order = kernel::CompareNoCase(data, other.data);
  return order != 0 ? order < 0 : version < other.version;
}

std::string CDataSignature::Text() const {
  return kernel::Format("%-30.25s%-10s%u",
                        server != nullptr ? server->address.c_str() : "<No server>", data.c_str(),
                        version);
}
