// Whether a person of the data can be the one whose name was typed. Only names are compared here;
// who else lives there, people.h knows.
//
//   typed                  fits                       does not fit
//   J Specimen             John, Jane                 Mary Jane
//   Mrs J Specimen         Jane; Mrs Jane             Mr John; John, who is a man by ForenameGender
//   John A Frost           John Albert; John          John Bertram
//   JA Frost               John Albert; vaguely John  John Bertram
//   Mr JA Frost            John Albert; John          Jane
//   J Peter Specimen       John Peter; vaguely John   Peter
//   Jhon Specimen          John                       Joan
//   John Peter Specimen    John                       Peter
//   Hugo van Muster        Hugo van Muster            Hugo Muster
//   John Specimen Jnr                                 John
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/verification/matching/scoring/choice/name_reading.h"

namespace matching {

// A name of the data, to be compared with what was typed.
struct KnownName {
  std::string surname;
  std::vector<std::string> given;  // forenames and middle names
  size_t forenames = 0;            // how many of these are forenames
  size_t first_words = 0;          // how many are the first forename: 2 of Anne-Marie
  std::string title, period;
  char gender = kAnyGender;

  bool HasTitle() const { return !title.empty(); }
};

struct NameFit {
  bool family = false;  // the surname is that of the person
  bool person = false;  // so is a forename or an initial, and nothing speaks against it
  // No more than an initial is that of the person, and further names were typed that the data lack.
  // Then nobody is meant for certain.
  bool is_vague = false;
  // Of two people who fit, the one with the higher rank is meant: whoever has the forename that was
  // typed in full, and then the middle names. Initials are as good for everybody.
  uint16_t rank = 0;
  GenderCheck gender = GenderCheck::kUnknown;
  // Given names that were typed and that the data lack. They may be another resident's.
  std::span<const NameWord> further = {};
};

void ReadKnownName(const SLGInstance& instance, const LL2Data& record, KnownName& known);

// With a map, it gets an entry for each element that was typed.
NameFit FitOfName(const SLGInstance& instance, const TypedName& typed, const KnownName& known,
                  Map* map = nullptr);

}  // namespace matching
