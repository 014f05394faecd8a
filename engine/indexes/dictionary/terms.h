// Turns a typed term into the texts that are looked up. A dictionary holds each name as one word
// without blanks, its qualifiers behind a separator (shown here as "|"). What a word of a term is
// cannot be known, so each reading is tried:
//
//   12 High St    high|street*  and  highst,  each with "12" set aside
//                 12high|street*  and  12highst
//
// The compiler of data sets makes its words here too, so a name typed as it stands is always found.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/dictionary/index_file.h"

// One reading of a term.
struct BKSDictTerm {
  std::string text;
  std::string_view non_indexed_word;  // a part of the term; empty: none
  uint8_t differences = 0;            // that are left for the text
  uint8_t qualifier_errors = 0;
  bool with_reserve = false;
  bool type_leads = false;

  friend bool operator==(const BKSDictTerm&, const BKSDictTerm&) = default;
};

namespace dictionary {

class RecentWords;

struct TermRules {
  const settings::Habits* habits = nullptr;
  BKSIndexFlags index_flags = 0;
  unsigned differences = 0;
  bool with_qualifiers = true;
  bool sets_numbers_aside = true;
  bool type_may_lead = false;  // the "*" of "r. vol*" also stands for more letters of the name
  bool initials_stand_for_names = false;  // "v hugo" is also looked up as "v*hugo"
  bool every_qualifier = false;           // leaves out the readings in which one stays in its place
  size_t most_readings = kMostTerms;
  RecentWords* misspelt_qualifiers = nullptr;  // remembers them; without it there are none
};

// Adds the readings that are not there yet.
[[nodiscard]] KXStatus BKSPrepareTermWords(const Dictionary& dictionary, std::string_view text,
                                           const TermRules& rules,
                                           std::vector<BKSDictTerm>* readings);

// The first dictionary that takes the term, or none.
const Dictionary* ChooseDictionary(const BKSIndexFile& file, const BKSSearchTerm& term);

// The readings of a search's term for that dictionary. Its filter has a say in the rules, but for
// the numbers of the matching engine's searches.
[[nodiscard]] KXStatus BKSBuildTerms(const Dictionary& dictionary, const BKSSearchTerm& term,
                                     TermRules rules, bool matching_engine_search,
                                     std::vector<BKSDictTerm>* readings);

}  // namespace dictionary
