// What the wizard remembers in its own file, zelpaste.ini. Pasting needs none of it.
//
//   [Orders]                     a layout; the keys begin with the mapping's id and the line
//   GBR03ItemFirst={home}        how the line's list box is moved through
//   GBR03ItemUp={up}
//   GBR03ItemDown={down}
//   GBR03ItemIndex=Yes
//   GBR03ContentsIndex=1         what the list box holds
//   GBR03AddressLine=W30,L21     the line as it was then
//   [ListboxLayout1]             contents, which several lines may share
//   ListboxText=Anytown
//   +Samplebury
//   [KXDefault]
//   LayoutSections=1             the highest number of such a section
#pragma once

#include "apps/zelpaste/logic/state.h"

// Of selectedLine, into storedKeys, workKeys, contentsIndex and addressLine.
void LSTReadLineKeys(LSTState& state);
// Of wizardLine, from workKeys, contentsIndex and addressLine.
[[nodiscard]] KXStatus LSTWriteLineKeys(LSTState& state);
// What is remembered of a line of the chosen layout goes where another program has moved the line,
// and is forgotten once the line no longer pastes into a list box. Reads ghListPastelines.
[[nodiscard]] KXStatus LSTPruneLineKeys(LSTState& state);

// Contents count from 1. Empty ones are not written.
std::vector<std::string> LSTReadListboxLayout(const LSTState& state, uint32_t number);
[[nodiscard]] KXStatus LSTWriteListboxLayout(LSTState& state,
                                             const std::vector<std::string>& entries,
                                             uint32_t number);

namespace zelpaste {

// The program may run twice, so these keep what another copy has saved meanwhile. Reading keeps the
// edits that are not saved yet. New contents of two copies never share a number.
[[nodiscard]] KXStatus ReadOwnFile(LSTState& state);
[[nodiscard]] KXStatus SaveOwnFile(LSTState& state);
// Only the contents that are new.
[[nodiscard]] KXStatus ReadNewContents(LSTState& state);

inline constexpr uint32_t kMostContents = 32;

uint32_t ContentsCount(const LSTState& state);

// Fills storedContents, before the pages can edit any.
void RememberContents(LSTState& state);
// Takes back the edits since. Contents that are new stay: no mapping rests on them.
[[nodiscard]] KXStatus RestoreContents(LSTState& state);

// A paste line of any country and layout.
struct StoredLine {
  LSTCountry country;
  std::string layout;
  uint32_t number = 0;
};
// Those whose list box has contents that differ from storedContents by now.
std::vector<StoredLine> LinesWithEditedContents(const LSTState& state);

// Adds the lines of a text file, but for empty ones. The file may be in UTF-8. Those with letters
// that Windows-1252 lacks are among `changed` too, as they are now.
[[nodiscard]] KXStatus ImportEntries(KXFileHandle file, std::vector<std::string>& entries,
                                     std::vector<std::string>& changed);

}  // namespace zelpaste
