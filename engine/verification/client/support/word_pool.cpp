/*
 * Cuts texts into runs of digits and runs of other word characters, and crosses them off one by
 * one. The pool keeps repeats, so a word that was added twice can be taken twice.
 */
#include "engine/verification/client/support/word_pool.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

std::vector<std::string_view> support::PartsOf(std::string_view text) {
  std::vector<std::string_view> parts;
  // At a separator the run is empty and `end` equals `at`; the step of at least one keeps the loop
  // moving.
  for (size_t at = 0, end = 0; at < text.size(); at = std::max(end, at + 1)) {
    const bool is_number = kernel::IsDigit(text[at]);
    end = kernel::SkipWhile(text, at, [&](char c) {
      return kernel::IsDigit(c) == is_number && kernel::IsPartOfWord(c);
    });
    if (end > at) parts.push_back(text.substr(at, end - at));
  }
  return parts;
}

void support::WordPool::Add(std::string_view text) {
  const std::vector<std::string_view> parts = PartsOf(text);
  words_.insert(words_.end(), parts.begin(), parts.end());
}

bool support::WordPool::Take(std::string_view word) {
  const auto place = std::ranges::find_if(
      words_, [&](std::string_view other) { return kernel::EqualFold(other, word); });
  if (place == words_.end()) return false;
  words_.erase(place);
  return true;
}

bool support::WordPool::TakeAll(std::string_view text) {
  const std::vector<std::string_view> parts = PartsOf(text);
  std::vector<std::string_view> before = words_;
  const bool has_all =
      std::ranges::all_of(parts, [&](std::string_view part) { return Take(part); });
  // Parts taken before the failure go back: "12 12" against a single 12 takes it, fails on the
  // second and leaves the pool as it was. A text without words succeeds.
  if (!has_all) words_ = std::move(before);
  return has_all;
}
