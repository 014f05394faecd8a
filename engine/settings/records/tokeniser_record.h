// How typed text is cut into tokens, and how postcodes and PO boxes are told in it: the section
// Tokeniser.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/settings/lists.h"

namespace settings {

struct PostcodeFormat {
  std::string pattern;
  std::string output;  // empty: as typed
  bool full = true;
  uint16_t maxSubs = 0;
  uint16_t maxMistakes = 0;
  uint16_t minLength = 0;
  ElementList elements = {{4, 0, 0}};  // C11
  bool certified = true;               // valid for certified use
  bool uncertified = true;
  bool merge = false;
};

struct POBoxFormat {
  std::string description;
  std::string numberPattern;
  ElementList elements = {{5, 0, 0}};  // B11
  bool allWords = true;
  bool optionalNumber = false;
  uint16_t maxMistakes = 0;
  std::string standard;  // the description as data has it
};

struct Substitute {
  char accepted = 0;
  char meant = 0;
};

struct PostcodeReject {
  std::string text;
  bool before = false, after = false;
};

// Part of a postcode that may be searched alone; positions count from 1.
struct PartialPostcode {
  DDFElementCode element;
  uint16_t first = 0, last = 0;
};

struct TokeniserRecord {
  std::vector<PostcodeFormat> postcodeFormats;
  std::vector<POBoxFormat> poBoxFormats;  // one for each description
  std::vector<Substitute> alphaSubs;      // characters typed for a letter
  std::vector<Substitute> numericSubs;    // and for a digit
  std::string spacing;                    // characters that count as blanks in postcodes
  std::vector<PostcodeReject> rejects;
  bool postcodeScanning = false;
  bool postcodeFindMultiples = false;
  bool postcodeScanAllTokensExact = false;
  std::vector<PartialPostcode> partialParts;
  std::vector<std::string> areaCodes;
  std::vector<std::string> splitTokens;
  bool dontAddSingleAlphaToPrevToken = false;
  std::vector<std::string> singleLine;                 // fields that may stand in one line only
  std::vector<std::vector<std::string>> restrictions;  // the first field forbids the others later
  std::vector<std::string> nonDepartementWords;
};

}  // namespace settings
