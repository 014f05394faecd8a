// What a data set's input says about its dictionary, in which whole lines are searched.
//
//   @dictionary
//   qualifier=street,st   a word that is kept apart from names, and its short forms
//   ignore=the,and        words that may be typed or left out
//   omit=L26 L27          elements that nobody types
//   apart=L23 C12         elements that are only searched alone
//   keywords=O11          elements that are also found by one of their words, as "*bakery"
//   builtin=yes           places and postcodes get a dictionary of their own, NAME.bkb
//
// What holds for all data of a country may stand in its settings instead, under the same names:
//
//   [Dictionary]
//   Qualifier=street,st
//   +road,rd
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/indexes/dictionary/index_file.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/habits.h"
#include "kernel/element_code.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/input/settings_text.h"

namespace lldbuild {

struct DictionaryRules {
  // Reads the block at which the input stands.
  void ReadBlock(InputFile& input);
  void ReadSettings(const SettingsText& settings);

  std::vector<dictionary::Qualifier> qualifiers;  // as they were written, each form by itself
  std::vector<DDFElementCode> omitted, apart, keywords;
  std::vector<std::string> box_types;                   // by tag
  DDFBrenvikRecord typed;                               // how a search rewrites what people type
  std::shared_ptr<const settings::Habits> habits = {};  // of the country
  bool builtin = false;
};

}  // namespace lldbuild
