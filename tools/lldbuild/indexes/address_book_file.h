// A customer's address book and the file NAME.abk made of it. The format stands in
// engine/indexes/book/address_book.h.
//
//   @book GBRABK key=1      the field that is searched, counted from 1
//   ...                     a record a line, its fields separated by tabs; the twelfth is shown
//
// A line with a tab is a record even when it begins with "#".
#pragma once

#include <string>
#include <vector>

#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

struct AddressBookFile {
  // Reads the block at which the input stands.
  explicit AddressBookFile(InputFile& input);

  std::string name;
  std::vector<uint8_t> content;  // without the settings block
};

}  // namespace lldbuild
