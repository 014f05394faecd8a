// The mappings of a paste line, which is all that the wizard writes to the server's file:
//
//   [Orders]
//   GBRPasteConvert3=Yes
//   +Samplebury = {home}S
//   +Sample* = {home}{down 2}
//
// Pasting types the keys of the first line whose output fits the text. In an output "?" is any
// character and a closing "*" any rest; it cannot hold "=", which the keys may.
#pragma once

#include <optional>

#include "apps/zelpaste/logic/state.h"

// Orders outputs without regard to case, so that of two that fit a text the narrower comes first:
// "london", "lond*", "lon?on", "*".
int LSTCompareOutputs(std::string_view a, std::string_view b);

// Fills ghListMapping with those of selectedLine, or with the defaults when it has none. Keys that
// select an entry are made anew with workKeys, for the place that the entry has now. Lines that
// cannot be used, or whose entry has been removed, are logged and left out.
void LSTLoadMappings(LSTState& state);
// Does so when the wizard first comes to them. Later it does the same with those in ghListMapping,
// as the user has edited them.
void UpdateMappings(LSTState& state);
// The defaults: each entry of the contents is its own output.
void LSTResetMappings(LSTState& state);

// Both change the server's text in memory, and note that for SaveServerFile.
[[nodiscard]] KXStatus LSTWriteMappings(LSTState& state);   // of wizardLine
[[nodiscard]] KXStatus LSTDeleteMappings(LSTState& state);  // of selectedLine

// For a list with columns: the entry or the keys, an arrow, and the output.
std::string LSTMappingText(const LSTMapping& mapping);

namespace zelpaste {

// Gives the new mapping's position; none when its output is taken.
std::optional<size_t> AddMapping(std::vector<LSTMapping>& mappings, LSTMapping mapping);

bool HasMisplacedWildcard(std::string_view output);
// Whether each entry is selected by its own text, and nothing else selects one: what
// LSTResetMappings makes.
bool AreAllIdentical(const LSTState& state);

// A mapping whose line would be longer than this is not written, since a part of its keys would
// select a wrong entry.
inline constexpr size_t kLongestMappingLine = 255;
bool FitsItsLine(const LSTMapping& mapping);

// After an edit of contents that other lines have too: their mappings select the same entries as
// before.
[[nodiscard]] KXStatus MoveMappingsOfOthers(LSTState& state);

// Reads the file again and makes the edits in that, so that what other programs have saved
// meanwhile stays, and a line that they have moved keeps its mappings. Afterwards `server` is the
// new file. Layouts and lines that are no longer there are not brought back, but named.
[[nodiscard]] KXStatus SaveServerFile(LSTState& state, std::vector<std::string>* missing);

}  // namespace zelpaste
