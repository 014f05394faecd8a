// The fonts of the forms and the size of a cell. All sizes are in pixels unless they say otherwise.
#pragma once

#include <QFont>
#include <string_view>

namespace forms {

struct Metrics {
  QFont font, fixed_font;
  // A form starts with cells of this width and widens them for its texts.
  double cell = 0;
  double wide_cell = 0;  // for capitals
  double fixed_cell = 0;
  int line = 0;            // the height of a text
  int control_height = 0;  // of the style's fields and buttons
  // From row to row. Half a step is a third of it, which sets three lines of text in two rows.
  int pitch = 0;
  int margin = 0;
  int screen_rows = 0, screen_columns = 0;  // in cells

  int HalfStep() const { return pitch / 3; }
  int MostRows() const { return screen_rows - 2; }
  int MostColumns() const { return screen_columns - 2; }
};
// Starts Qt if need be.
const Metrics& TheMetrics();
// At the start, and when the desktop's font changes.
void MeasureCells();

// "Face Bold Italic; points width extra_row_pixels extra_cell_pixels", where all but the face may
// be left out.
struct FontDefinition {
  QFont font;
  int extra_row = 0, extra_cell = 0;
};
FontDefinition ReadFontDefinition(std::string_view text, const QFont& usual);

}  // namespace forms
