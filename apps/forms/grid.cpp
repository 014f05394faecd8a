/*
 * Turns a form's character cells into pixels in two passes. The first places the controls on a
 * trial grid and widens the cell until the fixed texts fit; the second places them on the grid so
 * found, unites their extents and puts room around the whole. Arrange drives both and returns
 * grid, origin and size together, since places on the grid count from the first cell and need that
 * origin to land in the window.
 */
#include "apps/forms/grid.h"

#include <algorithm>
#include <cmath>

#include "apps/forms/controls/control.h"
#include "apps/forms/metrics.h"

namespace forms {
namespace {

// So much empty room at a form's edge, in cells, is taken for its margin.
constexpr double kMarginColumns = 3.5, kMarginRows = 1.5;
constexpr double kHalfCell = 0.5;
// So much more than usual fixed texts may need. With large letters that can be more than a small
// screen has.
constexpr double kMostWidening = 1.5;

// -1, 0 or 1 half steps.
int Steps(uint32_t style, uint32_t back, uint32_t forth) {
  // Where a style has both bits, the step back wins.
  if ((style & back) != 0) return -1;
  return (style & forth) != 0 ? 1 : 0;
}

// From a control's left edge to whatever stands right of it, in cells.
double FreeRoom(const Control& control, const Grid& grid) {
  // With a cell of 8, a control at x 16 and a level neighbour at x 96, the end is 96 - 4 = 92 and
  // the room 9.5 cells.
  const QRect own = control.Place(grid);
  double end = grid.X(control.form.cells.columns);
  for (const auto& other : control.form.controls) {
    if (other.get() == &control || other->FillsForm()) continue;
    const QRect theirs = other->Place(grid);
    const bool is_level = theirs.top() <= own.center().y() && own.center().y() <= theirs.bottom();
    if (!is_level) continue;

    const double gap = grid.cell * kHalfCell;
    if (theirs.left() > own.left()) {
      end = std::min(end, theirs.left() - gap);
    } else if (other->kind == Control::kGroup && theirs.right() > own.left()) {
      // A group that starts further left but reaches past the control surrounds it, so its right
      // edge is the limit.
      end = std::min(end, theirs.right() - gap);
    }
  }
  return (end - own.left()) / grid.cell;
}

// Room is measured in cells, which hardly changes with the cell's width, so one trial grid is
// enough. With a trial cell of 8, a text of 95 pixels in 10 cells wants 97 / 10 = 9.7.
double NarrowestCell(const Form& form, double least, double most) {
  const Grid trial{TheMetrics().cell};
  const double widest = std::max(most, trial.cell * kMostWidening);
  double cell = std::max(least, std::min(trial.cell, most));
  for (const auto& control : form.controls) {
    const int needed = control->NeededWidth();
    if (needed == 0) continue;
    const double room = control->takes_free_room ? FreeRoom(*control, trial)
                                                 : control->Place(trial).width() / trial.cell;
    // Rounding may cost a pixel at either end. What no screen could hold is shortened instead.
    const double wanted = (needed + 2) / std::max(room, kHalfCell);
    if (wanted <= widest) cell = std::max(cell, wanted);
  }
  return cell;
}

// The room to leave at an edge where the program left `spare`.
int EdgeRoom(int spare, double counts_as_margin) {
  // Also covers negative spare, where a control reaches beyond the size asked for.
  return spare <= counts_as_margin ? TheMetrics().margin : spare;
}

}  // namespace

// Edges are rounded, not widths, so neighbours that share a column meet without a gap: a cell of
// 7.5 gives 0, 8, 15, 23.
int Grid::X(double column) const { return static_cast<int>(std::lround(column * cell)); }

QRect Grid::Box(const Cells& cells, uint32_t style) const {
  const Metrics& metrics = TheMetrics();
  const int gap = metrics.pitch - metrics.control_height;
  const int left = X(cells.column + kHalfCell * Steps(style, kLeftOut, kLeftIn));
  // Right and bottom subtract their steps, because there "out" must add: -1 becomes half a cell
  // more.
  const int right = X(cells.column + cells.columns - kHalfCell * Steps(style, kRightOut, kRightIn));
  const int top = cells.row * metrics.pitch + metrics.HalfStep() * Steps(style, kTopUp, kTopDown);
  const int bottom = (cells.row + cells.rows) * metrics.pitch - gap -
                     metrics.HalfStep() * Steps(style, kBottomDown, kBottomUp);
  return {left, top, right - left, bottom - top};
}

QRect Grid::Strip(const Cells& cells, uint32_t style, int height) const {
  const Metrics& metrics = TheMetrics();
  const QRect box = Box(cells, style);
  const int steps = Steps(style, kTopUp | kBottomUp, kTopDown | kBottomDown);
  const int top = cells.row * metrics.pitch + steps * metrics.HalfStep() +
                  (metrics.control_height - height) / 2;
  return {box.left(), top, box.width(), height};
}

QRect Grid::Line(const Cells& cells, uint32_t style, int height) const {
  const uint32_t left = kLeftOut | kRightIn, right = kLeftIn | kRightOut;
  // The sideways bits are taken out before Strip, which would change the width with them, and come
  // back as a shift.
  return Strip(cells, style & ~(left | right), height)
      .translated(X(kHalfCell * Steps(style, left, right)), 0);
}

Arrangement Arrange(const Form& form, double least_cell, int widest) {
  const Metrics& metrics = TheMetrics();
  const double most = static_cast<double>(widest - 2 * metrics.margin) / form.cells.columns;
  const Grid grid{NarrowestCell(form, least_cell, most)};

  const int rows = form.cells.rows - (form.Has(kStatusLine) ? 1 : 0);
  const int row_height = form.Has(kNoRowGaps) ? metrics.line + metrics.line / 4 : metrics.pitch;
  const QSize asked(grid.X(form.cells.columns), rows * row_height);
  QRect content;
  for (const auto& control : form.controls) {
    if (!control->FillsForm()) content |= control->Extent(grid);
  }
  if (content.isEmpty()) return {grid, {}, asked};

  const double sideways = kMarginColumns * grid.cell, upright = kMarginRows * metrics.pitch;
  // QRect's right() and bottom() are the last pixels inside, hence the - 1.
  const QMargins room(EdgeRoom(content.left(), sideways), EdgeRoom(content.top(), upright),
                      EdgeRoom(asked.width() - content.right() - 1, sideways),
                      EdgeRoom(asked.height() - content.bottom() - 1, upright));
  const QRect whole = content + room;
  // If content starts at 16 and the margin is 12, the whole starts at 4 and the origin is -4,
  // which puts the content at 12.
  return {grid, -whole.topLeft(), whole.size()};
}

}  // namespace forms
