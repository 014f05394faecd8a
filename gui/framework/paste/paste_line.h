// The language of the Paste... settings. A paste line is text with keys in braces:
//
//   Dear {Shift+Tab}{Down 2}{<10 Tab 3}{Space -20}{wait 500}
//
// In the braces stand an optional test of the column (=, !, < or > and a number), a name, and an
// optional count; a negative count means "up to that column". A "'" before a name is dropped, so
// that {'= 3} is no test. Modifiers may also be joined with blanks, as in {shift + tab}.
#pragma once

#include <cstdint>
#include <string_view>

#include "kernel/types.h"

namespace gui {

// Where a paste goes. The class itself is the output of a paste that goes nowhere.
class PasteOutput {
 public:
  virtual ~PasteOutput() = default;
  virtual void Text(std::string_view) {}
  virtual void NewLine() {}
  // An unknown name is passed over.
  virtual void Key(std::string_view /*name*/, uint16_t /*count*/) {}
  // Delivers what was collected.
  [[nodiscard]] virtual KXStatus Finish() { return 0; }
};

// The column counts only the address's own text, so the line does not move it.
void PasteLine(PasteOutput& output, std::string_view line, uint16_t column);

}  // namespace gui
