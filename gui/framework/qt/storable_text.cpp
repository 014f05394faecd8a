#include "gui/framework/qt/storable_text.h"

#include <QLineEdit>
#include <QTimer>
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
    return !QChar::isLetterOrNumber(character) && !QChar::isSymbol(character);
  });
  return characters;
}

}  // namespace

bool IsStorable(const QString& text) {
  return LettersAndSigns(ToQt(FromQt(text))) == LettersAndSigns(text);
}

void TakePlainLetters(QString& text) {
  const std::string kept = FromQt(text);
  if (!IsStorable(text) && kept.find(kernel::kUnknownLetter) == kept.npos) text = ToQt(kept);
}

void TellNotStorable(QWidget* parent, const QString& text, TextId why) {
  Tell(parent, ToQt(Pattern(why)).replace("%s", text));
}

StorableText::StorableText(QLineEdit& field, std::function<void(const QString&)> tell)
    : QValidator(&field) {
  connect(&field, &QLineEdit::inputRejected, this, [this, tell = std::move(tell)] {
    const QString text = std::exchange(refused_, {});
    if (!text.isEmpty()) {
      QTimer::singleShot(0, this, [tell, text] { tell(text); });
    } else if (on_too_long) {
      on_too_long();
    }
  });
}

QValidator::State StorableText::validate(QString& text, int&) const {
  refused_ = IsStorable(text) ? QString() : text;
  return refused_.isEmpty() ? Acceptable : Invalid;
}

void KeepTextStorable(QLineEdit& field) {
  if (field.validator() != nullptr) return;
  field.setValidator(
      new StorableText(field, [&field](const QString& text) { TellNotStorable(&field, text); }));
}

}  // namespace gui
