// What the fields for searches and addresses take. Text copied out of a letter, a form or a
// spreadsheet often has several lines, or a line break behind its only one. A field that kept these
// would search for a single long line, and type Enter and Tab into the program that the address
// goes to.
#pragma once

#include "gui/framework/qt/storable_text.h"

namespace zelfind {

// Puts commas between the lines and cells of what comes into its field: "12 High Street, Anytown".
class OneLine : public QValidator {
 public:
  using QValidator::QValidator;

  static bool Fits(const QString& text);
  State validate(QString& text, int& caret) const override;
};

// One line of letters that an address can hold. Whoever types others is told.
class AddressText : public gui::StorableText {
 public:
  explicit AddressText(QLineEdit& field);

  State validate(QString& text, int& caret) const override;

  bool has_tabs = false;  // that part the elements of a layout, for the other program
};

}  // namespace zelfind
