// What a data set's input says about its typedown index.
//
//   @typedown
//   omit=L23 C12        places and postcodes that are not typed, such as those of the neighbours
//   leading=The N S     words that people leave out at the front of a street or an organisation
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kernel/element_code.h"
#include "kernel/program/language.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

struct TypedownRules {
  std::vector<DDFElementCode> omitted;
  std::vector<std::string> leading_words;
  uint16_t language = dialling::kEnglish;  // DataLanguage of the settings

  // Reads the block at which the input stands.
  void ReadBlock(InputFile& input);
  // "Église" of "Rue de l'Église". A word ends at a blank or an apostrophe; the last one stays.
  std::string_view WithoutLeadingWords(std::string_view name) const;
  // "Koeln" for "Köln" in German: typed texts reach the index with their accents written out as the
  // language does it. Empty where that makes no difference to a search.
  std::string WrittenOut(std::string_view name) const;
};

}  // namespace lldbuild
