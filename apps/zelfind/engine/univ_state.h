// All that the engine side has to show, as one value. The engine's thread keeps the master; the
// window redraws from copies and never asks the engine itself. Engines, options, search flags and
// the flags of entries have the numbers of api/zelcore.h.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "api/zelcore.h"

// Bits of CUnivState::status_flags. The first two are the severity of the status text.
inline constexpr uint32_t kStatusInformation = 0x1, kStatusWarning = 0x2, kStatusSeverity = 0x3;
inline constexpr uint32_t kStatusNotVerified = 0x4;
inline constexpr uint32_t kStatusSteppedInUnasked = 0x8;
inline constexpr uint32_t kStatusPostcodeRecoded = 0x10, kStatusBordering = 0x20;
inline constexpr uint32_t kStatusFinalAddress = 0x40, kStatusEdited = 0x80;

// Of an entry, beside the KX_RESULT_ flags: an address that still counts as not verified.
inline constexpr uint32_t kResultNotVerified = 0x10000;

// Codes of the engine side.
inline constexpr int32_t kInvalidLayoutName = -3402, kNoDataSetsInstalled = -3410;
inline constexpr int32_t kCannotChangeEngine = -3415, kEngineNotConnected = -3416;
inline constexpr int32_t kWrongSearchState = -3417;

// Options beside those of the API.
inline constexpr int kOptionTypedownMode = 13, kOptionTypedownModes = 14;

// In the place of an index into the pick list.
inline constexpr int kCurrentLevel = -1, kNoSelection = -2;

// Reads the fields of a text such as "GBR,United Kingdom,GBR".
class CTokeniser {
 public:
  explicit CTokeniser(std::string text, char separator = ',')
      : text_(std::move(text)), separator_(separator) {}
  // False, with an empty field, when the text has fewer. A separator given here stays.
  bool GetField(size_t index, std::string& field, char separator = 0);
  std::string Field(size_t index);

 private:
  std::string text_;
  char separator_;
};

struct XEngineInfo {
  std::string name;
  int number = 0;
};

struct XPromptLine {
  std::string prompt;
  int length = 0;
  std::string example = {};
};

// A final address is a level of the history too, without a text and with the index of its entry,
// or kCurrentLevel when it was made from typed text.
struct CSearchResult {
  std::string_view MainText() const;
  std::string_view RightText() const;
  // With two blanks for each tab.
  std::string WholeText() const;
  bool operator==(const CSearchResult&) const = default;

  std::string text;  // a tab parts the main text from that of the right-hand column
  int index = 0;
  int score = 0;
  uint32_t flags = 0;
  bool is_search_level = false;  // a level that stands for the search text itself
};

struct XLineInfo {
  static constexpr uint16_t kPlain = 0, kNames = 1, kAddenza = 2;  // of `kind`, among others

  std::string caption, options = {};
  uint16_t width = 0, kind = kPlain;
  bool fixed = false;      // reserved for an element: a split looks for room elsewhere first
  bool read_only = false;  // and emptied when the words of the address are edited
};

struct XFinalAddressLine {
  std::string text;
  uint32_t flags = 0;
};

// A line with extra data, its items apart (KXFAddr::AddenzaLine).
struct XFullAddenzaLine {
  std::string text;
  uint16_t line = 0;  // of the final address
};

struct XRawElement {
  std::string tag, text;
};

struct XLayoutDescription {
  std::string name, comment;
};

struct XLayoutInfo {
  std::string name;
  std::string objection;  // to its lines in the configuration, where others stand in for them
  bool allows_editing = false, allows_partial_address = false;
  bool paste_query = false, direct_search = false, direct_accept = false;
  char padding = 0, element_separator = ' ', line_terminator = 0, value_separator = '|';
  std::vector<XLineInfo> lines;
  int initial_engine = 0;  // 0: none
};

struct CUnivState {
  int GetOption(int index) const { return options.at(static_cast<size_t>(index)); }
  // The row of the pick list that Enter takes unless the operator moves on; 0 without a list. A
  // street can be listed because it lies off the one that was typed, and may come before that.
  int MeantEntry(std::string_view typed) const;
  void ClearOptionBits(int bits) { options[kOptionTypedownModes] &= ~bits; }
  bool NothingMatches() const;
  // It can only be given up: no text refines what is not there.
  bool IsSearchWithoutResult() const {
    return NothingMatches() && search_text.empty() && !history.empty() &&
           history.back().is_search_level;
  }
  bool HasFinalAddress() const { return (status_flags & kStatusFinalAddress) != 0; }

  std::vector<std::string> data_sets;  // "code,name,country", sorted by name
  std::string active_country, active_line;
  std::vector<XEngineInfo> engines;
  int engine = 0;
  std::array<int, 15> options = {};

  uint32_t search_flags = 0;
  int verification_level = KX_VERIFY_NONE;
  std::string status_text;
  uint32_t status_flags = 0;
  std::string search_text;
  std::vector<XPromptLine> prompts;

  std::vector<CSearchResult> pick_list;
  int selected_index = -1;
  int potential_count = 0;
  std::vector<CSearchResult> history;  // the levels stepped into, oldest first

  XLayoutInfo layout;
  uint32_t result_flags = 0;
  std::vector<XFinalAddressLine> final_address;
  // What the person has written into the address belongs to its layout.
  enum class Edits { kNone, kShown, kInOtherLayout } edits = Edits::kNone;
  std::vector<XFullAddenzaLine> addenza_lines;
  std::vector<XRawElement> raw_elements;
};
