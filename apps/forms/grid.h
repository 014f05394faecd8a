// From cells to pixels. Programs place their controls for no particular font, so a form takes the
// narrowest cells in which none of its fixed texts is cut, and gets the style's margins all round.
#pragma once

#include <QRect>

#include "apps/forms/form.h"

namespace forms {

// All places count from the corner of the first cell.
struct Grid {
  double cell;

  int X(double column) const;
  // A list, group or picture over the cells; each half step of the style moves one of its edges.
  QRect Box(const Cells& cells, uint32_t style) const;
  // Something of one row that moves up and down as a whole. Sideways it is like a box.
  QRect Strip(const Cells& cells, uint32_t style, int height) const;
  // A line of text, which moves as a whole in both directions.
  QRect Line(const Cells& cells, uint32_t style, int height) const;
};

struct Arrangement {
  Grid grid = {0};
  QPoint origin;  // of the first cell in the window
  QSize size;     // without the status line
};
// The cells are no narrower than `least_cell`. The form outgrows `widest` only where its texts
// would be cut.
Arrangement Arrange(const Form& form, double least_cell, int widest);

}  // namespace forms
