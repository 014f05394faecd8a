// Decides under which words the nodes of an address tree are found:
//
//   High Street        high|street and highstreet; "|" is the separator before qualifiers
//   Lindenstr.         lindenstr and lindenstrasse, as which the settings have a search look for it
//   Rue Victor Hugo    victorhugo|rue and hugo|victor
//   Widget Ltd         widgetltd and widgetlimited
//   AB1 2CD            ab12cd and ab1
//   Flat 3, Apt 1..8   flat, apt: a search sets numbers aside and looks for them in the data
//   Unit A..F          unita to unitf, each with its member
//   box 77             pobox, or whatever its type is called
//   12, 12A, 2..20     nothing
//
// A name is never found by one of its words: Gare de Villexemple would answer to Villexemple. Only
// the keywords, a dictionary of their own, are such words.
#pragma once

#include <array>
#include <map>
#include <string_view>
#include <vector>

#include "engine/indexes/dictionary/terms.h"
#include "tools/lldbuild/indexes/dictionary_rules.h"
#include "tools/lldbuild/indexes/trie_writer.h"
#include "tools/lldbuild/text_table.h"
#include "tools/lldbuild/write_store.h"

namespace lldbuild {

// Makes words of names, in the way in which a search makes them of its terms.
class WordMaker {
 public:
  explicit WordMaker(const DictionaryRules& rules);
  WordMaker(const WordMaker&) = delete;
  WordMaker& operator=(const WordMaker&) = delete;

  // A dictionary without words.
  const dictionary::Dictionary& Form() const { return form_; }
  const WrittenTrie& QualifierTrie() const { return qualifier_trie_; }
  bool IsNumber(std::string_view text) const;
  // "mainstreet" for Main St, so that "Main Steret" has something to be near to.
  std::vector<std::string> SpeltOut(std::string_view name) const;
  // "Lindenstraße" for Lindenstr.; other names as they are.
  std::string WithFullEnds(std::string_view name) const;
  // "Widget Ltd" and "Widget Limited" for either. As a qualifier, Ltd would be missed behind
  // "widget" like a street's type, and the Co of "Carlton Co" would not begin Court.
  std::vector<std::string> FormsOfFirm(std::string_view name) const;
  // "hugo|victor" for Rue Victor Hugo, as people leave out given names: "rue hugo" finds it like a
  // street of another type, where nothing is called just so. Empty for any other street, and where
  // the type stands behind: Queen Victoria Street is no Victoria Street.
  std::string SurnameOf(std::string_view street) const;
  // Adds the words that are not there yet.
  void AddWords(std::string_view name, bool with_qualifiers, std::vector<std::string>& words) const;

 private:
  const DDFBrenvikRecord typed_;
  dictionary::Dictionary form_;
  WrittenTrie qualifier_trie_;
  std::shared_ptr<const settings::Habits> habits_;
  std::map<std::string, std::string> longest_forms_;  // by replacement
};

struct WordOccurrence {
  uint32_t word, position;
  uint32_t member : 24;  // plus 1, or 0
  uint32_t group : 8;    // object and level, as in a group's descriptor
};

// What one dictionary is to hold.
struct WordList {
  BKSDictFlags flags = dictionary::kNumbersStay;
  std::vector<DDFElementCode> elements;
  TextTable words;
  std::vector<WordOccurrence> occurrences;  // by position
};

// The main dictionary, then those of the elements kept apart and of the keywords, if they have any.
std::vector<WordList> GatherWords(const StoreTree& tree, const DictionaryRules& rules,
                                  const WordMaker& maker, bool only_places);

}  // namespace lldbuild
