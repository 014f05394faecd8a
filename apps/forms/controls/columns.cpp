/*
 * Breaks a line at its tabs and works out in pixels where each part stands in a list's columns.
 * LayOutFields goes from left to right and carries along where the last text ended and where the
 * next column begins, so a long text can push its successors. Each Field also keeps its start in
 * the original line, counted before any shortening. PlaceOfCharacter relies on that start to turn
 * an index in the line back into a pixel.
 */
#include "apps/forms/controls/columns.h"

#include <QStringList>
#include <algorithm>

namespace forms {
namespace {

int WidthOf(const Column& column, const ColumnRuler& ruler) {
  // Each width is cut to whole pixels by itself: 3 cells of 7.5 pixels give 22.
  return static_cast<int>(column.cells *
                          ((column.flags & kWideCells) != 0 ? ruler.wide_cell : ruler.cell));
}

// What the columns and the cells between them leave of the list's width.
int SpareRoom(const ColumnRuler& ruler) {
  // There is one gap fewer than there are columns, hence the start at minus one gap. With cells of
  // 8 pixels, columns of 10 and 5 cells use -8 + 88 + 48 = 128, and a list of 200 has 72 to spare.
  int used = -static_cast<int>(ruler.cell);
  for (const Column& column : ruler.columns)
    used += WidthOf(column, ruler) + static_cast<int>(ruler.cell);
  return std::max(ruler.room - used, 0);
}

QString Fitted(QString text, uint16_t flags, int room, const QFontMetrics& font) {
  if (font.horizontalAdvance(text) <= room) return text;
  // The ellipsis wins over plain cutting when both flags are set. With neither, the text stays too
  // long and LayOutFields moves the next field. The room can be negative when an earlier field has
  // run past this column.
  if ((flags & kColumnEllipsis) != 0) return font.elidedText(text, Qt::ElideRight, room);
  if ((flags & kColumnCuts) == 0) return text;

  // No character is narrower than a pixel.
  text.truncate(std::max(room, 0));
  while (!text.isEmpty() && font.horizontalAdvance(text) > room) text.chop(1);
  return text;
}

}  // namespace

std::vector<Field> LayOutFields(const QString& line, const ColumnRuler& ruler) {
  QStringList parts = line.split(u'\t');
  while (parts.size() > 1 && parts.back().isEmpty()) parts.pop_back();
  const qsizetype most = std::max<qsizetype>(std::ssize(ruler.columns), 1);
  // With two columns, the parts a, b, c and d become "a" and "b c d". One blank stands for one
  // tab, so indexes into the line still fit. Without columns everything is joined into one part.
  if (parts.size() > most) parts = parts.first(most - 1) << parts.sliced(most - 1).join(u' ');
  if (ruler.columns.empty()) return {{0, parts.front(), 0}};

  std::vector<Field> fields;
  const int gap = static_cast<int>(ruler.cell);
  int spare = SpareRoom(ruler);
  // Starting at -gap makes text_end + gap zero for the first field.
  int column_start = 0, text_end = -gap, start = 0;
  for (const QString& part : parts) {
    const Column& column = ruler.columns[fields.size()];
    // The first stretching column that is reached takes all the spare room and leaves zero for
    // later ones.
    const int stretch = (column.flags & kColumnStretches) != 0 ? std::exchange(spare, 0) : 0;
    const int column_end = column_start + WidthOf(column, ruler) + stretch;
    const bool aligns_right = (column.flags & kColumnAlignsRight) != 0;

    // A field that grows to the left may use what the one before it has left free.
    int x = aligns_right ? text_end + gap : std::max(column_start, text_end + gap);
    const QString text = Fitted(part, column.flags, column_end - x, ruler.font);
    const int width = ruler.font.horizontalAdvance(text);
    // With a gap of 8, a previous text that ends at 40 and a column from 88 to 128, a text 60 wide
    // may start at 48 or later. It is put at 68, so that it ends with its column.
    if (aligns_right) x = std::max(x, column_end - width);
    fields.push_back({x, text, start});

    text_end = x + width;
    column_start = column_end + gap;
    // Counts the part as it was in the line, not the shortened text, plus one for the tab.
    start += static_cast<int>(part.size()) + 1;
  }
  return fields;
}

int PlaceOfCharacter(const std::vector<Field>& fields, const QFontMetrics& font, int index,
                     double blank) {
  // Looks from the back for the last field that starts at or before the index. Stopping at rend()
  // - 1 makes the first field the fallback, so the fields must not be empty.
  const auto field = std::find_if(fields.rbegin(), fields.rend() - 1,
                                  [index](const Field& each) { return each.start <= index; });
  const int inside = index - field->start;
  // Covers characters past the shown text, be they cut off, a tab or beyond the line. For a field
  // "abc" that starts at 4, index 9 is 5 inside and 2 beyond.
  const int beyond = std::max(inside - static_cast<int>(field->text.size()), 0);
  return field->x + font.horizontalAdvance(field->text.left(inside)) +
         static_cast<int>(beyond * blank);
}

}  // namespace forms
