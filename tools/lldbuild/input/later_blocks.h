// Blocks for files that have no writer yet. They are read and checked, so that the inputs are right
// when the writers come.
//
//   @dictionary                             for searches in one line
//   qualifier=street,st                     what is kept apart from names, and its short forms
//   apart=L23 C12                           elements that are only searched alone
//   builtin=yes                             places and postcodes get a dictionary of their own
//
//   @book GBRABK key=1                      address-book records, their fields separated by tabs;
//   ...                                     the field that is searched, counted from 1
#pragma once

#include <string>

#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

// Each reads the block at which the input stands and returns the name of the file that it is for.
std::string ReadDictionaryBlock(InputFile& input);
std::string ReadBookBlock(InputFile& input);

}  // namespace lldbuild
