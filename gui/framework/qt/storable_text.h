// Whatever is typed into the programs is kept as Windows-1252. Text with other letters is refused
// as a whole, and the person is told: kept, each of these letters would be a question mark.
#pragma once

#include <QTimer>
#include <QValidator>
#include <functional>

#include "gui/framework/base/texts.h"

class QLineEdit;
class QWidget;

namespace gui {

bool IsStorable(const QString& text);
// "Lodz" for "Łódź", but a text with a letter that has no plain one stays as it is.
void TakePlainLetters(QString& text);
void TellNotStorable(QWidget* parent, const QString& text);

class StorableText : public QValidator {
 public:
  // What was refused, or left out for want of room, is told once the field has done with its keys.
  // `tell` takes the place of an ordinary message, and `why` that of its text for other letters.
  explicit StorableText(QLineEdit& field, std::function<void(const QString& message)> tell = {},
                        TextId why = text::kNotStorable);

  State validate(QString& text, int& caret) const override;

  // Tells of the want of room in place of the message.
  std::function<void()> on_too_long;

 private:
  mutable QString refused_;
  QString message_;
  QTimer telling_;
};

// For a field without a validator of its own.
void KeepTextStorable(QLineEdit& field);

}  // namespace gui
