// Address books: small lists of a customer's own, found by a prefix and a key. "CU SMITH" is one
// entry of the book with the prefix CU, "CU S*" those that begin so, "CU" all of them.
//
// A book is a file NAME.abk:
//
//   header  "ADDRESSBOOK\r\n", 3 bytes, u32 entries, u16 key length, 2 bytes, u32 index offset
//   index   for each entry its key, filled up with NULs, and u32 offset of its record; ascending
//           without regard to case and accents
//   record  u32 length and a text of fields between tabs, of which the twelfth is shown. The second
//           is a name, the fourth number and street, the seventh the town, the ninth the postcode
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/shared_file.h"
#include "kernel/element_code.h"

namespace book {

inline constexpr KXStatus kNotInitialised = -11000;
inline constexpr KXStatus kBadSetting = -11002;
inline constexpr KXStatus kNoBook = -11003;
inline constexpr KXStatus kKeysTooLong = -11004;
inline constexpr KXStatus kBadSearch = -11005;
inline constexpr KXStatus kNothingFound = -11006;
inline constexpr KXStatus kFieldCut = -11008;
inline constexpr KXStatus kRecordTooLong = -11009;
inline constexpr KXStatus kNoSuchBook = -11013;

inline constexpr std::string_view kSignature = "ADDRESSBOOK\r\n";
inline constexpr uint32_t kHeaderSize = 28;
inline constexpr size_t kLongestKey = 100;
inline constexpr size_t kLongestRecord = 999;
inline constexpr int32_t kNone = -1;

// The books whose file names begin with the name of this data set lie in its directory.
struct Shelf {
  std::string data_set, directory;
};

struct Entry {
  std::string key;
  uint32_t record;
};

// An entry that was found.
struct Result {
  std::string text;  // its key, "^" and the text to show
  // The parts of which that text consists; none when the record's fields do not add up to it.
  std::vector<std::pair<DDFElementCode, std::string>> parts = {};
};

// The bytes of a book, which must outlive this.
class Contents {
 public:
  [[nodiscard]] KXStatus Open(std::span<const uint8_t> bytes, const std::string& name);
  // "SMITH", "SM*", or nothing or "*" for all. Finding nothing is no error here.
  [[nodiscard]] KXStatus Find(std::string_view text, std::vector<Entry>* entries) const;
  [[nodiscard]] KXStatus Record(const Entry& entry, std::string_view* record) const;

 private:
  [[nodiscard]] KXStatus Read(uint32_t number, Entry* entry) const;

  std::span<const uint8_t> bytes_;
  uint32_t count_ = 0, index_ = 0;
  uint16_t key_length_ = 0;
};

}  // namespace book

struct ABKBook {
  std::string prefix;
  bool is_missing = false;  // or damaged: only a search in this book fails
  indexes::SharedFile file;
  book::Contents contents;
  std::vector<book::Entry> results;  // of the last search
};
using ABKBooks = std::vector<ABKBook>;  // by prefix; letting them go closes the files

// Registers the texts of the error codes.
void ABKInitialise();

// Makes a book of each line "PREFIX:FILE". After one that cannot be read there is none.
[[nodiscard]] KXStatus ABKCreateBooks(std::span<const book::Shelf> shelves,
                                      std::span<const std::string> lines, ABKBooks* books);

// The book whose prefix is the first word of the text, or kNone. A word that could be a prefix but
// is none gives -11005, unreported.
[[nodiscard]] KXStatus ABKFindBook(const ABKBooks& books, std::string_view text, int32_t* number);

// The text begins with the prefix. -11006, unreported, when nothing is found; -11003 when the book
// is missing.
[[nodiscard]] KXStatus ABKSearchBook(ABKBooks& books, int32_t number, std::string_view text);

[[nodiscard]] KXStatus ABKGetResults(const ABKBooks& books, int32_t number,
                                     std::vector<book::Result>* results);
