// A data set as its input describes it: read, checked and brought into the order of the files, but
// not written yet.
//
//   @set GBR date=15/03/2026 scheme=1     name, release date, what address codes look like: 0 a
//                                         kind and 8 digits, 1 a suffix, 2 a number, 3 "1A^27"
//   @order                                levels from the top of the tree to its leaves
//   X1 L1 L2 S1 C1 P1 P2 O1
//   @settings file=common.ini gbr.ini     settings block; keys of later files replace those of
//                                         earlier ones, and lines of the block itself all of them,
//                                         but Key+=row adds a row to what stood there, Rule|=S11N
//                                         a condition that suffices, Rule&=S11M one that must hold;
//                                         [A,B] begins keys that belong to both sections; a name
//                                         with blanks stands in double quotes
//   @data                                 addresses, a line each (address_line.h)
//   @ads GBRNAM key=GBN                   additional addresses, below their own @order
//   @order
//   P1 P2 N1 N2
//   ...
//
// Extra data by address have blocks of their own (extra_data.h), and so have the typedown index
// (typedown_rules.h), the dictionary (dictionary_rules.h), keys (key_file.h) and address books
// (address_book_file.h).
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "tools/lldbuild/addenza/extra_data.h"
#include "tools/lldbuild/element_order.h"
#include "tools/lldbuild/indexes/address_book_file.h"
#include "tools/lldbuild/indexes/dictionary_rules.h"
#include "tools/lldbuild/indexes/key_file.h"
#include "tools/lldbuild/indexes/typedown_rules.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/write_store.h"

namespace lldbuild {

struct AdditionalSet {
  explicit AdditionalSet(const StoreTree& base) : store(base) {}

  std::string name, key;
  bool suppression = false;
  ElementOrder line_order;  // in which its lines are to be parsed
  StoreTree store;
  std::vector<uint32_t> positions;  // of each line's address
};

struct DataSet {
  std::string name;
  std::string date;          // as the input has it
  uint32_t date_number = 0;  // year x 10000 + month x 100 + day
  datafiles::CodeScheme scheme = datafiles::CodeScheme::kNone;
  std::string settings;
  ElementOrder order;
  StoreTree store;
  std::vector<uint32_t> positions;  // of each line's address
  std::vector<std::unique_ptr<AdditionalSet>> additional;
  std::vector<ExtraDataFile> extra_data;
  TypedownRules typedown;
  DictionaryRules dictionary;
  std::vector<AddressBookFile> books;
  std::map<std::string, KeyFile> key_files;  // by name
  uint64_t checksum = 0;                     // of the input
  std::vector<std::string> remarks;          // for whoever wrote the input
};

// Files that the input names are looked for in the folder. Throws InputError.
void ReadDataSet(InputFile& input, const std::filesystem::path& folder, DataSet& set);

}  // namespace lldbuild
