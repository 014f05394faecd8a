/*
 * Refuses text that would lose letters in Windows-1252 and tells the person why. The validator
 * leaves what it refuses in refused_, the field's inputRejected makes a message of it, and a timer
 * tells that message once control is back in the event loop.
 */
#include "gui/framework/qt/storable_text.h"

#include <QLineEdit>
#include <utility>

#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"
#include "kernel/text/characters.h"

namespace gui {
namespace {

// Without blanks, punctuation and marks that nobody sees. Web pages and documents have many of
// these, and Windows-1252 has a plain one for each.
QList<uint> LettersAndSigns(const QString& text) {
  QList<uint> characters = text.normalized(QString::NormalizationForm_KC).toUcs4();
  characters.removeIf([](uint character) {
    // A "?" is punctuation and drops out here, so a letter that FromQt turned into one is missing
    // from its side of the comparison in IsStorable.
    return !QChar::isLetterOrNumber(character) && !QChar::isSymbol(character);
  });
  return characters;
}

QString NotStorable(const QString& text, TextId why) {
  return ToQt(Pattern(why)).replace("%s", text);
}

}  // namespace

bool IsStorable(const QString& text) {
  return LettersAndSigns(ToQt(FromQt(text))) == LettersAndSigns(text);
}

void TakePlainLetters(QString& text) {
  const std::string kept = FromQt(text);
  if (!IsStorable(text) && kept.find(kernel::kUnknownLetter) == kept.npos) text = ToQt(kept);
}

void TellNotStorable(QWidget* parent, const QString& text) {
  Tell(parent, NotStorable(text, text::kNotStorable));
}

StorableText::StorableText(QLineEdit& field, std::function<void(const QString&)> tell, TextId why)
    : QValidator(&field) {
  if (!tell) tell = [&field](const QString& message) { Tell(&field, message); };
  telling_.setSingleShot(true);
  connect(&telling_, &QTimer::timeout, this,
          [this, tell = std::move(tell)] { tell(std::exchange(message_, {})); });
  connect(&field, &QLineEdit::inputRejected, this, [this, &field, why] {
    // Nothing refused by the validator means that the field itself was full. Emptying refused_
    // keeps an old refusal from being blamed for the next rejection.
    const QString text = std::exchange(refused_, {});
    if (text.isEmpty() && on_too_long) return on_too_long();
    message_ =
        text.isEmpty() ? QtText(text::kLineIsFull, field.maxLength()) : NotStorable(text, why);
    // Starting again replaces a telling that still waits, so several rejections in a row give one
    // message, the last.
    telling_.start(0);
  });
}

QValidator::State StorableText::validate(QString& text, int&) const {
  // Invalid, unlike Intermediate, makes the field drop the edit and emit inputRejected.
  refused_ = IsStorable(text) ? QString() : text;
  return refused_.isEmpty() ? Acceptable : Invalid;
}

void KeepTextStorable(QLineEdit& field) {
  if (field.validator() != nullptr) return;
  field.setValidator(new StorableText(field));
}

}  // namespace gui
