// The person's name that was typed, word by word, and whom it has been found to mean.
#pragma once

#include <string>
#include <vector>

#include "engine/verification/matching/core/types/match_map.h"

namespace matching {

struct NameWord {
  enum class Kind : uint8_t {
    kUnknown,   // of unlisted forenames and of surnames
    kForename,  // a listed one, though it may be a surname too
    kInitials,
    kParticle,  // the "van" of a surname
  };

  std::string text = {};  // in capitals, without accents and punctuation
  Kind kind = Kind::kUnknown;
  uint8_t token = 0;
  Span characters = {};
  char gender = 'A';  // of a title or a listed forename; A: any
  bool may_be_surname = false, may_be_forename = false;
  bool in_capitals = false;    // as it was typed
  bool is_joined = false;      // by a hyphen to the word before
  bool follows_comma = false;  // "Specimen, John"
  bool is_another = false;     // behind "&" or "and": a further person, or a partner in a firm
};

struct TypedName {
  std::vector<NameWord> words, titles;
  bool several_people = false;  // "John & Jane Specimen", "Mr Mrs Specimen"
  bool has_generation = false;  // "John Specimen Jnr", who has a namesake
};

// Where people live, by the positions in the address tree that all sets have in common.
struct Home {
  uint32_t building = 0, building_member = 0;
  uint32_t flat = 0, flat_member = 0;  // 0: none, or any

  friend bool operator==(const Home&, const Home&) = default;
};

struct NameState {
  TypedName typed;
  bool is_read = false;

  // The home that was asked about last, and the records of the one person there who can be meant,
  // in whatever sets they are.
  Home home;
  bool is_asked = false;
  std::vector<uint32_t> meant;

  void Reset() { is_read = is_asked = false; }
};

}  // namespace matching
