// Whatever is typed into the programs is kept as Windows-1252. Text with other letters is refused
// as a whole, and the person is told: kept, each of these letters would be a question mark.
#pragma once

#include <QValidator>
#include <functional>

#include "gui/framework/base/texts.h"

class QLineEdit;
class QWidget;

namespace gui {

bool IsStorable(const QString& text);
// "Lodz" for "Łódź", but a text with a letter that has no plain one stays as it is.
void TakePlainLetters(QString& text);
void TellNotStorable(QWidget* parent, const QString& text, TextId why = text::kNotStorable);

class StorableText : public QValidator {
 public:
  // `tell` gets a text that was refused, once the field has done with its key.
  StorableText(QLineEdit& field, std::function<void(const QString& text)> tell);

  State validate(QString& text, int& caret) const override;

  // The field has no room for all of what was typed or pasted.
  std::function<void()> on_too_long;

 private:
  mutable QString refused_;
};

// For a field without a validator of its own.
void KeepTextStorable(QLineEdit& field);

}  // namespace gui
