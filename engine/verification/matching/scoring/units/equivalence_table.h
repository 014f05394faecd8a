// The table that reads texts as units. Input and data are never compared character by character:
// both are read through this table, and two units match when their equivalences are equal. Case,
// accents, blanks and most punctuation vanish on the way.
//
// The table is a trie of the data set's forms. A look-up takes the longest form that ends with a
// word, and otherwise a single letter: with the line "STREET,ST", the text "St Anne" reads STREET,
// A, N, N, E, but "Stanley" begins with S. A number is one unit whatever its length, and its
// equivalence is worked out from its value. So a built table never changes, and instances share it.
//
// A line of the setting Equivalences lists forms that mean the same, and items that qualify the
// forms behind them:
//   [n]      attributes, added up: 4096 no blank may stand within the form; 8192 it may be matched
//            letter by letter when it is misspelt; 16384 it may have further meanings (ST is STREET
//            and SAINT); 32768 it counts against an abbreviated value that leaves it out
//   !n       the EquivalenceRule that says for which elements the forms hold
//   *        a match between two different forms of the line costs a tenth
//   ~        reported by look-ups
//   #        "Flat 3" equals a plain 3; without this item it equals only the line's "Flt 3"
//   FLAT #   the form takes the number behind it; with @ for # only a number that is no range
//   # FLOOR  the form takes the number before it
//   STR+     the form may end within a word;  +STR  it may begin within one
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/verification/matching/core/types/unit_index.h"
#include "kernel/types.h"

struct SLGInstance;

struct SLGEquivLookupResult {
  matching::Equivalence equivalence = matching::kNoEquivalence;
  matching::Equivalence second = matching::kNoEquivalence;  // of the form that took a number
  std::span<const matching::Equivalence> extras;            // further meanings
  uint32_t spelling = 0;                                    // differs between the forms of a line
  uint32_t flags = 0;                                       // FormFlags
  uint16_t rule = 0;
  uint16_t length = 1;  // characters read; 1 also when there is no equivalence
  matching::UnitClass place;
};

namespace matching {

inline constexpr KXStatus kBadEquivalence = -8708;

struct FormFlags {
  static constexpr uint32_t kNoBlankWithin = 0x1000;
  static constexpr uint32_t kByLetters = 0x2000;
  static constexpr uint32_t kFurtherMeanings = 0x4000;
  static constexpr uint32_t kMustBeTyped = 0x8000;
  static constexpr uint32_t kBeginsWithinWord = 0x00100000;
  static constexpr uint32_t kEndsWithinWord = 0x00200000;
  static constexpr uint32_t kPlainNumber = 0x01000000;
  static constexpr uint32_t kLoose = 0x04000000;
  static constexpr uint32_t kNumberFollows = 0x10000000;
  static constexpr uint32_t kSingleNumberFollows = 0x20000000;
  static constexpr uint32_t kNumberBefore = 0x40000000;
  static constexpr uint32_t kTilde = 0x80000000;

  static constexpr uint32_t kTakesNumber = kNumberFollows | kSingleNumberFollows;
};

// Where a look-up begins, and how far it may read.
enum class Reading { kWordStart, kWithinWord, kOneCharacter };

class EquivalenceTable {
 public:
  // The longest unit at the start of the text.
  SLGEquivLookupResult Lookup(std::string_view text, Reading reading) const;
  // The same at an offset, where a word starts unless a letter stands before it.
  SLGEquivLookupResult LookupAt(std::string_view text, size_t offset) const;
  // The same into a result that is as new.
  void ReadAt(std::string_view text, size_t offset, SLGEquivLookupResult& result) const;
  // Whether two words are forms of one: "Pk" and "Park".
  bool AreFormsOfOne(std::string_view a, std::string_view b) const;
  // The equivalence that a look-up gives for the digits of the number.
  Equivalence OfNumber(uint32_t number) const;

  // What the table makes of a byte: mostly its base letter in upper case; 0 when it is ignored.
  uint8_t Map(char c) const { return map_[static_cast<uint8_t>(c)]; }
  bool IsLetter(char c) const { return is_letter_[static_cast<uint8_t>(c)]; }
  Equivalence OfCharacter(char c) const { return nodes_[roots_[Map(c)]].equivalence; }
  bool IsBaseCharacter(char c) const { return OfCharacter(c) == kBaseCharacter; }
  // Whether the apostrophe at that offset stands before the s of a possessive: "St Mary's".
  bool IsPossessive(std::string_view text, size_t apostrophe) const;
  // Whether it belongs to one of ScoreSkipChars.
  bool IsSkipped(Equivalence equivalence) const;

 private:
  friend class EquivalenceBuilder;

  using NodeNumber = uint32_t;  // 0: none; that node is empty
  struct Node {
    Equivalence equivalence = kNoEquivalence;  // of the form that ends here
    uint32_t flags = 0;
    uint32_t spelling = 0;
    uint32_t number_group = 0;  // shared by the forms of one line that take a number
    NodeNumber child = 0, sibling = 0;
    uint16_t rule = 0;
    uint8_t character = 0;
    std::vector<Equivalence> extras;
  };
  static constexpr NodeNumber kRoot = 1;

  static Equivalence Computed(std::string_view digits, uint32_t group);
  static void Take(const Node& node, size_t length, SLGEquivLookupResult& result);
  NodeNumber Child(NodeNumber node, uint8_t character) const;
  NodeNumber NodeOfNumber(std::string_view digits) const;
  Equivalence OfDigits(std::string_view digits) const;
  bool EndsWord(std::string_view text, size_t end, bool only_letters) const;
  // Whether the word before that offset ends there.
  bool HasWordEnd(std::string_view text, size_t offset) const;
  NodeNumber Walk(std::string_view text, size_t offset, NodeNumber from, Reading reading,
                  SLGEquivLookupResult& result) const;
  bool TakesFromLaterForm(std::string_view text, Reading reading,
                          const SLGEquivLookupResult& letter) const;
  void Read(std::string_view text, Reading reading, SLGEquivLookupResult& result) const;
  bool ReadInnerLetter(std::string_view text, size_t offset, SLGEquivLookupResult& result) const;
  void ReadNumber(std::string_view text, Reading reading, SLGEquivLookupResult& result) const;
  void ReadNumberBehind(std::string_view text, const Node& form,
                        SLGEquivLookupResult& result) const;
  bool BeginsRange(std::string_view text) const;

  std::array<uint8_t, 256> map_ = {};
  std::array<bool, 256> is_letter_ = {};
  std::array<NodeNumber, 256> roots_ = {};  // by mapped character
  std::vector<Node> nodes_ = std::vector<Node>(kRoot + 1);
  std::string extra_characters_;
  std::vector<Equivalence> skipped_;
};

// Whether two forms share a meaning, as St does with Street and with Saint.
bool MeanTheSame(const SLGEquivLookupResult& a, const SLGEquivLookupResult& b);

// The digits at the start of the text.
std::string_view LeadingDigits(std::string_view text);
// Their value; one that is too large for a premise stays at a thousand million.
uint32_t ValueOfDigits(std::string_view digits);

}  // namespace matching

// Sets `tables.equivalences` from the options and the settings records of the instance. Instances
// that agree in these get the same table, which is built once.
[[nodiscard]] KXStatus SLGEquivBuildTable(SLGInstance& instance);

// Whether the text begins with a character that may stand between the ends of a range.
inline bool SLGEquivIsBaseChar(const matching::EquivalenceTable& table, std::string_view text) {
  return !text.empty() && table.IsBaseCharacter(text.front());
}
