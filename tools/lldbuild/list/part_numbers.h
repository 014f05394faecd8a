/*
 * Turns each number found in a text into its offsets there, and cuts the trimmed pieces around the
 * numbers by these offsets, as views into the caller's text.
 */
#pragma once

#include <span>
#include <string_view>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/text.h"

namespace lldbuild {

// The numbers of a part, each with the text on both sides of it up to the next ones.
class PartNumbers {
 public:
  PartNumbers(const house_numbers::Habits& habits, std::string_view text)
      : numbers_(habits, text), text_(text) {}

  std::span<const house_numbers::Number> All() const { return numbers_.All(); }
  bool Has(house_numbers::Counts counts) const { return numbers_.Find(counts) != nullptr; }
  size_t StartOf(const house_numbers::Number& number) const {
    return numbers_.Before(number).size();
  }
  size_t EndOf(const house_numbers::Number& number) const {
    return StartOf(number) + number.whole.size();
  }
  // Here `from` must not lie past the number's start, or the unsigned length wraps and the piece
  // runs on over the number.
  std::string_view Before(const house_numbers::Number& number, size_t from = 0) const {
    return kernel::Trim(text_.substr(from, StartOf(number) - from));
  }
  // Takes an element of All() itself, no copy, since its address finds the next one. With 12 and 4
  // in "12 High St 4", the piece behind 12 is offsets 2 to 11, "High St".
  std::string_view Behind(const house_numbers::Number& number) const {
    const bool is_last = &number == &All().back();
    const size_t next = is_last ? text_.size() : StartOf(*(&number + 1));
    return kernel::Trim(text_.substr(EndOf(number), next - EndOf(number)));
  }
  std::string_view Rest(size_t from) const { return kernel::Trim(text_.substr(from)); }

 private:
  const house_numbers::TypedNumbers numbers_;
  // Not owned, so the text must outlive this object.
  const std::string_view text_;
};

}  // namespace lldbuild
