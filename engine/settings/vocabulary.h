// The words of a country that say something besides being a name: High *Street*, *Flat* 2, *North*
// Main St. Each stands once, in the section [Words] of its language's settings, with its short
// forms; every engine reads it here, and lldbuild makes the word lists of the older settings from
// it. records/habits.h has the vocabulary of a data set.
//
//   [Words]
//   Type=Street,St,Str          ; the full form, the usual short one, others
//   NameEnding=Hill,Hl
//
// The vocabulary never changes once it is read, so that searches of many threads share it, and no
// look-up allocates. Words are compared without regard to capitals and accents, and without the
// full stop of "Ch.".
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kernel/text/characters.h"

namespace settings {

// A new kind goes to the end: settings that are older take its words from the sample.
enum class WordKind : uint8_t {
  kType,           // High Street
  kLeadingType,    // Rue Haute
  kTypeEnding,     // Hoofdstraat
  kNameEnding,     // Castle Hill: of streets, and of places too
  kDirection,      // North
  kTitle,          // Général: the data write it out
  kName,           // Saint: the data write it either way
  kBuilding,       // Rose House
  kUnit,           // Flat 2
  kFloor,          // Level 2
  kFloorName,      // Ground Floor
  kDoor,           // 1. th
  kHouse,          // Blk 35
  kNumber,         // No 12
  kPlot,           // Lot 3
  kAddition,       // 12 bis
  kUpTo,           // 14 to 18, and 14 & 16
  kNumeral,        // Flat One
  kOrdinalEnding,  // 5e Avenue
  kRoute,          // RR 2: the number is part of the name
  kNumberedRoad,   // State Highway 12, and so is this one
  kRegion,         // NSW, New South Wales: the form of the data comes first
  kGeneration,     // John Sample Jnr
  kLetters,        // John Sample JP
  kParticle,       // Hugo van Sample
  kAnd,            // John and Jane Sample
  kCompany,        // Sample Bakery Ltd: people may leave it out
  kFirm,           // Sample Bakery: nobody is called so
  kSurname,        // Hans Zimmer: somebody may be called so, though it names a part of a building
  kHouseName,      // Victoria Mill: houses are called so, though people are too
  kArticle,        // The Granary: no person's name begins so
  kAddressee,      // The Occupier: but this is nobody's house
  kRemark,         // closed since 2015: no address has such a word, so a note begins there
  kBeside,         // near the school: it says where an address is, and is no part of one
  kNow,            // now 17 Mill Road: such a note has another address
  kMoved,          // moved to 17 Mill Road
  kAt,             // now at Dale View, moved to 17 Mill Road
  kFormer,         // was 17 Mill Road: such a note has an old address
  kOr,             // 14 or 16 Mill Road
  kAttention,      // FAO John Sample
  kContact,        // Tel. 01234 567890
  kDate,           // Mon-Fri, 2 Mar: in the short forms of spreadsheets
  kNothing,        // n/a: it only fills a field
  kThing,          // Lock-up 9: it has a number, but nobody is addressed there
  kDoubt,          // two flats, which?: whoever wrote this was not sure of the address
  kRound,          // 12 Mill Road, RD 2: a route that the data keep apart from the street
  kRuler,          // Rue Louis XIV: who types a 14 there means the name
  kLeftOut,        // The Esplanade: whoever types the name may leave it out
  kEitherEnd,      // Upper Main Street, which is Main Street Upper too
  kNot,            // not 14: nobody lives there
  kCorrected,      // its 17: such a note has the right number
  kGone,           // demolished, not built: there is no house
  kElsewhere,      // bill to 17 Mill Road: such a note has somebody else's address
};

struct WordKindName {
  WordKind kind;
  const char* name;  // the key in [Words]
};
inline constexpr WordKindName kWordKinds[] = {
    {WordKind::kType, "Type"},
    {WordKind::kLeadingType, "LeadingType"},
    {WordKind::kTypeEnding, "TypeEnding"},
    {WordKind::kNameEnding, "NameEnding"},
    {WordKind::kDirection, "Direction"},
    {WordKind::kEitherEnd, "EitherEnd"},
    {WordKind::kTitle, "Title"},
    {WordKind::kName, "Name"},
    {WordKind::kBuilding, "Building"},
    {WordKind::kUnit, "Unit"},
    {WordKind::kFloor, "Floor"},
    {WordKind::kFloorName, "FloorName"},
    {WordKind::kDoor, "Door"},
    {WordKind::kHouse, "House"},
    {WordKind::kNumber, "Number"},
    {WordKind::kPlot, "Plot"},
    {WordKind::kAddition, "Addition"},
    {WordKind::kUpTo, "UpTo"},
    {WordKind::kGeneration, "Generation"},
    {WordKind::kLetters, "Letters"},
    {WordKind::kParticle, "Particle"},
    {WordKind::kAnd, "And"},
    {WordKind::kCompany, "Company"},
    {WordKind::kFirm, "Firm"},
    {WordKind::kSurname, "Surname"},
    {WordKind::kHouseName, "HouseName"},
    {WordKind::kArticle, "Article"},
    {WordKind::kLeftOut, "LeftOut"},
    {WordKind::kAddressee, "Addressee"},
    {WordKind::kRemark, "Remark"},
    {WordKind::kBeside, "Beside"},
    {WordKind::kNow, "Now"},
    {WordKind::kMoved, "Moved"},
    {WordKind::kAt, "At"},
    {WordKind::kFormer, "Former"},
    {WordKind::kElsewhere, "Elsewhere"},
    {WordKind::kOr, "Or"},
    {WordKind::kNot, "Not"},
    {WordKind::kCorrected, "Corrected"},
    {WordKind::kGone, "Gone"},
    {WordKind::kAttention, "Attention"},
    {WordKind::kContact, "Contact"},
    {WordKind::kDate, "Date"},
    {WordKind::kNothing, "Nothing"},
    {WordKind::kThing, "Thing"},
    {WordKind::kDoubt, "Doubt"},
    {WordKind::kRound, "Round"},
    {WordKind::kRuler, "Ruler"},
    {WordKind::kNumeral, "Numeral"},
    {WordKind::kOrdinalEnding, "OrdinalEnding"},
    {WordKind::kRoute, "Route"},
    {WordKind::kNumberedRoad, "NumberedRoad"},
    {WordKind::kRegion, "Region"},
};

// By the key; null for any other word.
const WordKindName* WordKindOf(std::string_view name);

struct WordRow {
  WordKind kind;
  std::vector<std::string> forms;  // the full one first

  const std::string& Short() const { return forms[forms.size() > 1 ? 1 : 0]; }
};

class Vocabulary {
 public:
  // A row as the settings have it, "Street,St,Str". One that begins with a known full form puts its
  // others in front: behind "Terrace,Terr" the row "Terrace,Ter" makes Ter the usual short form.
  void Add(WordKind kind, std::string_view row);

  bool Has(WordKind kind, std::string_view word) const { return Find(kind, word) != nullptr; }
  // The row that has the word among its forms, or null.
  const WordRow* Find(WordKind kind, std::string_view word) const {
    word = WithoutStop(word);
    const bool may_be_known = !word.empty() && (MarksOf(kind, word.front()) & MarkOf(word)) != 0;
    return may_be_known ? Look(kind, word) : nullptr;
  }
  // Whether a longer word ends in one of that kind: Hoofdstraat.
  bool HasEnding(WordKind kind, std::string_view word) const;
  // A row of which a form begins with what is still being typed, or null.
  const WordRow* BegunBy(WordKind kind, std::string_view begun) const;

  // The form that the data have: the usual short one for kinds that they shorten.
  const std::string& InData(const WordRow& row) const;
  void SetShortInData(WordKind kind) { short_in_data_[static_cast<size_t>(kind)] = true; }

  const std::vector<WordRow>& Rows() const { return rows_; }

 private:
  struct Word {
    WordKind kind;
    std::string_view text;
  };
  struct Before {
    using is_transparent = void;
    static Word View(const Word& word) { return word; }
    static Word View(const std::pair<WordKind, std::string>& form) {
      return {form.first, form.second};
    }
    static bool IsBefore(const Word& a, const Word& b);
    bool operator()(const auto& a, const auto& b) const { return IsBefore(View(a), View(b)); }
  };
  static constexpr size_t kInitials = 32;

  static std::string_view WithoutStop(std::string_view word) {
    if (word.size() > 1 && word.ends_with('.')) word.remove_suffix(1);
    return word;
  }
  static size_t PlaceOf(char initial) {
    return static_cast<uint8_t>(kernel::FoldUpper(initial)) % kInitials;
  }
  static uint32_t MarkOf(std::string_view word) {
    return 1u << (word.size() + static_cast<uint8_t>(kernel::FoldUpper(word.back()))) % 32;
  }
  uint32_t MarksOf(WordKind kind, char initial) const {
    return marks_[static_cast<size_t>(kind)][PlaceOf(initial)];
  }
  const WordRow* Look(WordKind kind, std::string_view word) const;

  std::vector<WordRow> rows_;
  std::array<bool, std::size(kWordKinds)> short_in_data_ = {};
  std::map<std::pair<WordKind, std::string>, size_t, Before> row_of_;  // by the forms
  // For each kind and initial a bit for each length and last letter. Most words that people type
  // are names, which this tells at once.
  std::array<std::array<uint32_t, kInitials>, std::size(kWordKinds)> marks_ = {};
};

// "Esplanade" for "The Esplanade", and any other name as it is.
std::string_view WithoutArticle(const Vocabulary& words, std::string_view name);

// --- Counties stand in many addresses whose data have none.

// "Cork" for "Co. Cork", "Co.Cork" and "County Cork".
std::string_view WithoutCounty(std::string_view name);

// Whether a text is called like a county: "Norfolk" and "Hants" are listed, "Co. Durham" and
// "Aberdeenshire" say so themselves.
bool NamesCounty(const Vocabulary& words, std::string_view text);

// Whether a text says only how a firm is set up: "Ltd", "S.A.", "S.à r.l." and "GmbH & Co. KG".
bool NamesCompanyForm(const Vocabulary& words, std::string_view text);

}  // namespace settings
