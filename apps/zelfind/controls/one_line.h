// Text copied out of a letter, a form or a spreadsheet often has several lines, or a line break
// behind its only one. A field that kept these would search for a single long line, and type Enter
// and Tab into the program that the address goes to.
#pragma once

#include <QString>

class QLineEdit;

namespace zelfind {

// Its lines and cells with commas between them: "12 High Street, Anytown".
QString OnOneLine(const QString& text);

void TakeTextOnOneLine(QLineEdit& field);

}  // namespace zelfind
