#include "engine/settings/cache_weights.h"

#include <charconv>
#include <optional>

#include "kernel/text/text.h"

namespace settings {
namespace {

struct CacheWord {
  std::string_view word;
  CacheStep::Kind kind;
};
constexpr CacheWord kCacheWords[] = {
    {"size", CacheStep::kSize}, {"i1", CacheStep::kIndex1},  {"i2", CacheStep::kIndex2},
    {"+", CacheStep::kAdd},     {"-", CacheStep::kSubtract}, {"*", CacheStep::kMultiply},
    {"^", CacheStep::kPower},
};

std::optional<CacheStep> ParseStep(std::string_view text) {
  for (const CacheWord& word : kCacheWords) {
    if (kernel::EqualNoCase(text, word.word)) return CacheStep{word.kind, 0};
  }
  CacheStep step;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), step.literal);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return step;
}

}  // namespace

bool ParseCacheWeight(std::string_view text, CacheWeight& weight) {
  weight.clear();
  size_t values = 0;
  for (std::string_view word : kernel::Split(text, ' ')) {
    if (word.empty()) continue;
    std::optional<CacheStep> step = ParseStep(word);
    if (!step) return false;
    if (step->kind <= CacheStep::kAdd) {
      if (values < 2) return false;
      --values;
    } else if (++values > kCacheStackSize) {
      return false;
    }
    weight.push_back(*step);
  }
  return true;
}

}  // namespace settings
