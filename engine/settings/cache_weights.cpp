/*
 * Reads a weight formula written in postfix order and computes it for a size and two indexes.
 * ParseCacheWeight turns the words into steps and follows the depth of the stack, and
 * EvaluateCacheWeight relies on this when it takes two operands without a check.
 */
#include "engine/settings/cache_weights.h"

#include <algorithm>
#include <charconv>
#include <cmath>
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
  // The number must fill the whole word, so "12x" is refused.
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), step.literal);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return step;
}

// The value pushed last is the left operand: "i1 size -" is size minus i1, and "2 3 ^" is 3
// squared, 9.
double ApplyCacheOperator(CacheStep::Kind kind, double top, double below) {
  switch (kind) {
    case CacheStep::kAdd:
      return top + below;
    case CacheStep::kSubtract:
      return top - below;
    case CacheStep::kMultiply:
      return top * below;
    default:
      return std::trunc(std::pow(top, below));
  }
}

}  // namespace

uint32_t EvaluateCacheWeight(const CacheWeight& weight, uint32_t size, uint32_t index1,
                             uint32_t index2) {
  // Doubles hold every whole number of this range exactly, and what exceeds it without overflow.
  constexpr double kGreatest = UINT32_MAX;
  std::vector<double> values;
  for (const CacheStep& step : weight) {
    double value = static_cast<double>(step.literal);
    if (step.kind == CacheStep::kSize) value = size;
    if (step.kind == CacheStep::kIndex1) value = index1;
    if (step.kind == CacheStep::kIndex2) value = index2;
    // Operators are told from values by their place in the enumeration, so a new kind must go on
    // the proper side of kAdd.
    if (step.kind <= CacheStep::kAdd) {
      value = ApplyCacheOperator(step.kind, values.back(), values[values.size() - 2]);
      values.resize(values.size() - 2);
    }
    values.push_back(std::clamp(value, -kGreatest, kGreatest));
  }
  // An empty formula and a negative result both give 0. Values left below the top are ignored.
  return values.empty() ? 0 : static_cast<uint32_t>(std::max(values.back(), 0.0));
}

bool ParseCacheWeight(std::string_view text, CacheWeight& weight) {
  weight.clear();
  size_t values = 0;
  for (std::string_view word : kernel::Split(text, ' ')) {
    if (word.empty()) continue;
    std::optional<CacheStep> step = ParseStep(word);
    if (!step) return false;
    if (step->kind <= CacheStep::kAdd) {
      if (values < 2) return false;
      // An operator takes two values and leaves one.
      --values;
    } else if (++values > kCacheStackSize) {
      return false;
    }
    weight.push_back(*step);
  }
  return true;
}

}  // namespace settings
