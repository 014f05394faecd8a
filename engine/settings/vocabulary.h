// The words of a country that say something besides being a name: High *Street*, *Flat* 2, *North*
// Main St. Each stands once, in the section [Words] of its language's settings, with its short
// forms; every engine reads it here, and lldbuild makes the word lists of the older settings from
// it. What a country's numbers look like ("3-10" is unit 3 of house 10 in Canada) stands beside it.
//
//   [Words]
//   Type=Street,St,Str          ; the full form, the usual short one, others
//   NameEnding=Hill,Hl
//
// The vocabulary never changes once it is read, so that searches of many threads share it, and no
// look-up allocates. Words are compared without regard to capitals and accents, and without the
// full stop of "Ch.".
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace settings {

enum class WordKind : uint8_t {
  kType,         // High Street
  kLeadingType,  // Rue Haute
  kTypeEnding,   // Hoofdstraat
  kNameEnding,   // Castle Hill: of streets, and of places too
  kDirection,    // North
  kTitle,        // Général: the data write it out
  kName,         // Saint: the data write it either way
  kBuilding,     // Rose House
  kUnit,         // Flat 2
  kFloor,        // Level 2
  kFloorName,    // Ground Floor
  kDoor,         // 1. th
  kHouse,        // Blk 35
  kNumber,       // No 12
  kPlot,         // Lot 3
};

struct WordRow {
  WordKind kind;
  std::vector<std::string> forms;  // the full one first
};

class Vocabulary {
 public:
  // A row as the settings have it, "Street,St,Str". One that begins with a known word adds forms.
  void Add(WordKind kind, std::string_view row);

  bool Has(WordKind kind, std::string_view word) const { return Find(kind, word) != nullptr; }
  // The row that has the word among its forms, or null.
  const WordRow* Find(WordKind kind, std::string_view word) const;
  // The first row of which a form goes on with what is still being typed, or null.
  const WordRow* BegunBy(WordKind kind, std::string_view begun) const;

  const std::vector<WordRow>& Rows() const { return rows_; }

 private:
  std::vector<WordRow> rows_;
};

}  // namespace settings
