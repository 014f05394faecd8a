// A file of translated texts, in the program's directory. It begins with "KXResource" and a line
// end; an ini text follows whose sections are groups of strings with a `Version` and the strings by
// number, in which \n, \t and \\ stand for a line end, a tab and a backslash.
#pragma once

#include <string>
#include <string_view>

struct KXIni;

namespace kernel {

// False when the file is missing or of another kind. Name and extension are those of KXFileOpen.
bool ReadResourceFile(const char* name, const char* extension, KXIni& texts);

std::string UnescapeResource(std::string_view text);

}  // namespace kernel
