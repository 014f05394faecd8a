// Text copied out of a letter, a form or a spreadsheet often has several lines, or a line break
// behind its only one. A field that kept these would search for a single long line, and type Enter
// and Tab into the program that the address goes to.
#pragma once

#include <QValidator>

namespace zelfind {

// Puts commas between the lines and cells of what comes into its field: "12 High Street, Anytown".
class OneLine : public QValidator {
 public:
  using QValidator::QValidator;

  static bool Fits(const QString& text);
  State validate(QString& text, int& caret) const override;
};

}  // namespace zelfind
