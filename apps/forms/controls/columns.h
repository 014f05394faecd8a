// Lays the fields of a line, which tabs part, out in a list's columns.
#pragma once

#include <QFontMetrics>
#include <QString>
#include <span>
#include <vector>

#include "apps/forms/forms.h"

namespace forms {

struct ColumnRuler {
  QFontMetrics font;
  std::span<const Column> columns;
  double cell, wide_cell;
  int room;  // the list's width in pixels
};

struct Field {
  int x;
  QString text;
  int start;  // of its first character in the line
};

// There is at least one field. One that is too wide for its column pushes the next ones right,
// unless it may be cut; fields beyond the last column are joined to it with blanks.
std::vector<Field> LayOutFields(const QString& line, const ColumnRuler& ruler);
// Where a character of the line stands. Beyond the end each counts `blank` pixels.
int PlaceOfCharacter(const std::vector<Field>& fields, const QFontMetrics& font, int index,
                     double blank);

}  // namespace forms
