#include "apps/zelfind/controls/one_line.h"

#include <QLineEdit>
#include <QRegularExpression>

#include "apps/zelfind/texts.h"

namespace zelfind {
namespace {

const QRegularExpression& Breaks() {
  static const QRegularExpression breaks("[\\t\\n\\v\\f\\r\\x{85}\\x{2028}\\x{2029}]+");
  return breaks;
}

QString WithCommas(const QString& text) {
  QString line;
  for (const QString& part : text.split(Breaks())) {
    const QString words = part.trimmed();
    if (words.isEmpty()) continue;
    if (!line.isEmpty()) line += line.endsWith(u',') ? " " : ", ";
    line += words;
  }
  return line;
}

}  // namespace

bool OneLine::Fits(const QString& text) { return !text.contains(Breaks()); }

QValidator::State OneLine::validate(QString& text, int& caret) const {
  if (Fits(text)) return Acceptable;
  // The caret stands behind what has just come, whose last line break parts nothing.
  const QString behind = text.mid(caret).replace(Breaks(), " ");
  text = WithCommas(text.left(caret));
  caret = static_cast<int>(text.size());
  text += behind;
  return Acceptable;
}

AddressText::AddressText(QLineEdit& field) : StorableText(field, {}, text::kNotPastable) {}

QValidator::State AddressText::validate(QString& text, int& caret) const {
  if (!has_tabs) OneLine().validate(text, caret);
  gui::TakePlainLetters(text);
  return StorableText::validate(text, caret);
}

}  // namespace zelfind
