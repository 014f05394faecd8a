// The final address while the operator edits it. The editor moves text between the lines of the
// layout without losing words, and says when a split or a join would have to cut some. It never
// asks the engine: CUnivCore hands it what that has formatted.
#pragma once

#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"

class CUnivAddrEditor {
 public:
  void LoadLayout(XLayoutInfo layout);
  // Begins with an address that the engine has formatted in the layout.
  void Format(std::vector<XFinalAddressLine> lines, uint32_t result_flags);
  // Begins with empty lines, which may be edited whatever the layout says.
  void PrepareUnmatched();
  // Makes the text part of what edits are compared with. False when there is no such line.
  bool InitLine(int index, const std::string& text);
  void Clear();

  void ChangeLine(int index, const std::string& text);
  // These two give true, and change nothing, when text would have to be cut and may not be.
  bool Split(int index, int position, bool allow_truncate);
  // Joins the next line to this one. The caret is where its text then begins.
  bool Join(int index, int& caret, bool allow_truncate);
  // Undoes all edits.
  void ResetLines();

  bool LinesChanged() const { return lines_changed_; }
  // Not so when only line breaks, punctuation or case have changed.
  bool WordsChanged() const { return words_changed_; }
  void ClearResultFlags(uint32_t flags) { result_flags_ &= ~flags; }
  // Lines that describe the address as it was found are empty once its words have changed.
  void ExportLines(std::vector<XFinalAddressLine>& lines, uint32_t& result_flags) const;
  // With the lines' descriptions where edits have moved them.
  const XLayoutInfo& Layout() const { return layout_; }

 private:
  template <typename Change>
  bool Rearrange(bool allow_truncate, Change change);
  void CheckChanges();

  XLayoutInfo engine_layout_, layout_;
  std::vector<XFinalAddressLine> formatted_, lines_;
  uint32_t delivered_flags_ = 0, result_flags_ = 0;
  bool lines_changed_ = false, words_changed_ = false;
};
