// Words that account for others, each of them once: where an address shows one 12, it is either the
// house's or the flat's that were typed as "Flat 12, 12 High Street".
#pragma once

#include <string_view>
#include <vector>

namespace support {

// The words of a text, and 88 and A for "88A". Views into it.
std::vector<std::string_view> PartsOf(std::string_view text);

class WordPool {
 public:
  // The text must outlive the pool.
  void Add(std::string_view text);
  // Whether the word was there, but for case and accents.
  bool Take(std::string_view word);
  // Takes the words of a text if all of them are there.
  bool TakeAll(std::string_view text);

 private:
  std::vector<std::string_view> words_;
};

}  // namespace support
