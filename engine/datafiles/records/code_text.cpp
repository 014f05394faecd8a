#include "engine/datafiles/records/code_text.h"

#include <charconv>

#include "engine/datafiles/messages.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace datafiles {

namespace {

using Bytes = std::span<const uint8_t>;

constexpr std::string_view kPointKinds = "RPGL";
constexpr size_t kIdentifierSize = 5;  // kind letter, then the number
constexpr size_t kMaxNumberSize = 8;
constexpr unsigned kLetters = 26;

uint64_t ReadNumber(Bytes bytes) {  // most significant byte first
  uint64_t number = 0;
  for (uint8_t byte : bytes) number = number << 8 | byte;
  return number;
}

void AppendNumber(std::vector<uint8_t>& out, uint64_t number, size_t size) {
  for (size_t i = size; i-- > 0;) out.push_back(static_cast<uint8_t>(number >> (8 * i)));
}

size_t SizeOfNumber(uint64_t number) {
  size_t size = 1;
  while (size < kMaxNumberSize && number >> (8 * size) != 0) ++size;
  return size;
}

std::string IdentifierText(Bytes code, uint16_t variant, bool kind_known) {
  if (code.size() < kIdentifierSize) return {};
  std::string text;
  if (variant != 0 && kind_known) text += static_cast<char>(code[0]);
  if (variant != 1) text += kernel::Format("%08llu", ReadNumber(code.subspan(1, 4)) + 0ULL);
  return text;
}

// The code of a member of a range, with whether a member was chosen at all.
std::string CodeOfLevel(const LL2Level& level, CodeScheme scheme, uint16_t variant,
                        uint32_t parameter) {
  Bytes code = level.ancillary;
  bool chosen = true;
  if (level.range.dwCount > 0) {
    uint32_t member = ChosenMember(level.range);
    chosen = member != kNoMember;
    code = MemberAncillary(level, chosen ? member : 0);
  }
  if (code.empty()) return {};
  // Callers that only ask whether an address is a delivery point do not know its country's scheme.
  if (variant == kWholeCode && code.size() == kIdentifierSize &&
      kPointKinds.find(static_cast<char>(code[0])) != std::string_view::npos) {
    scheme = CodeScheme::kIdentifier;
  }
  switch (scheme) {
    case CodeScheme::kIdentifier:
      return IdentifierText(code, variant, chosen);
    case CodeScheme::kSuffix:
      return SuffixText(code[0]);
    case CodeScheme::kNumeric: {
      size_t size = parameter != 0 ? parameter : kMaxNumberSize;
      return std::to_string(ReadNumber(code.first(std::min({size, code.size(), kMaxNumberSize}))));
    }
    case CodeScheme::kSuffixAndNumber:
      if (variant != 1) return SuffixText(code[0]);
      code = code.subspan(1, std::min(code.size() - 1, kMaxNumberSize));
      return code.empty() ? std::string() : std::to_string(ReadNumber(code));
    case CodeScheme::kNone:
      break;
  }
  return {};
}

bool ParseNumber(std::string_view text, uint64_t* number) {
  const char* end = text.data() + text.size();
  auto result = std::from_chars(text.data(), end, *number);
  return result.ec == std::errc() && result.ptr == end;
}

bool AppendIdentifier(std::vector<uint8_t>& out, std::string_view code) {
  char kind = kPointKinds[0];
  if (!code.empty() && !kernel::IsDigit(code[0])) {
    kind = kernel::ToUpper(code[0]);
    code.remove_prefix(1);
  }
  uint64_t number = 0;
  if (kPointKinds.find(kind) == std::string_view::npos || !ParseNumber(code, &number) ||
      number > UINT32_MAX) {
    return false;
  }
  out.push_back(static_cast<uint8_t>(kind));
  AppendNumber(out, number, kIdentifierSize - 1);
  return true;
}

bool AppendSuffix(std::vector<uint8_t>& out, std::string_view code) {
  if (code.size() != 2 || code[0] < '1' || code[0] > '9') return false;
  char letter = kernel::ToUpper(code[1]);
  if (letter < 'A' || letter > 'Z') return false;
  out.push_back(static_cast<uint8_t>((code[0] - '1') * kLetters + (letter - 'A') + 1));
  return true;
}

// Without a size, the members of a range get as many bytes as the greatest number needs.
bool AppendNumbers(std::vector<uint8_t>& out, std::span<const std::string_view> codes,
                   size_t size) {
  std::vector<uint64_t> numbers(codes.size());
  size_t needed = 1;
  for (size_t i = 0; i < codes.size(); ++i) {
    if (!ParseNumber(codes[i], &numbers[i])) return false;
    needed = std::max(needed, SizeOfNumber(numbers[i]));
  }
  if (size == 0) size = needed;
  if (size < needed || size > kMaxNumberSize) return false;
  for (uint64_t number : numbers) AppendNumber(out, number, size);
  return true;
}

}  // namespace

std::string SuffixText(uint8_t suffix) {
  if (suffix == 0 || suffix > 9 * kLetters) return {};
  unsigned place = suffix - 1U;
  return {static_cast<char>('1' + place / kLetters), static_cast<char>('A' + place % kLetters)};
}

KXStatus CodeText(const LL2Data& data, CodeScheme scheme, uint16_t variant, uint32_t parameter,
                  std::string* text) {
  text->clear();
  if (scheme == CodeScheme::kNone) return 0;
  const LL2Level* level = DeepestLevel(
      data, [](uint16_t, const LL2Level& candidate) { return !candidate.ancillary.empty(); });
  if (level != nullptr) *text = CodeOfLevel(*level, scheme, variant, parameter);
  return text->empty() ? kNoCodeText : 0;
}

KXStatus AncillaryFromCode(LL2Level& level, std::string_view code, CodeScheme scheme,
                           uint32_t parameter) {
  RegisterModule();
  if (!level.ancillary.empty()) return KXReportError(kHasAncillary);
  KXAllocating what("LL2: Unable to allocate ancillary data");
  std::vector<std::string_view> codes = kernel::Split(code, kNextMember);
  std::vector<uint8_t> bytes;
  auto append_all = [&](auto append) {
    return std::ranges::all_of(codes, [&](std::string_view one) { return append(bytes, one); });
  };
  bool fits = false;
  switch (scheme) {
    case CodeScheme::kIdentifier:
      fits = append_all(AppendIdentifier);
      break;
    case CodeScheme::kSuffix:
      fits = append_all(AppendSuffix);
      break;
    case CodeScheme::kNumeric:
      fits = AppendNumbers(bytes, codes, parameter);
      break;
    default:
      return kSchemeNotServed;  // the caller may well do without
  }
  if (!fits || codes.empty()) return kNoCodeText;
  level.ancillary = std::move(bytes);
  return 0;
}

}  // namespace datafiles
