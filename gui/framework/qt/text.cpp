/*
 * Carries text between the program's Windows-1252 and Qt's strings, and prepares it for places
 * where Qt reads "&" or markup. File names go their own way, since their bytes may be UTF-8; where
 * such bytes went through ToQt all the same, WithSystemPaths puts them right.
 */
#include "gui/framework/qt/text.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QRegularExpressionValidator>
#include <QWidget>

#include "kernel/files/path.h"
#include "kernel/text/characters.h"

namespace gui {

QString ToQt(std::string_view text) {
  const std::string utf8 = kernel::ToUtf8(text);
  return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}

std::string FromQt(const QString& text) {
  // A letter and its accent may come apart from an input method or the clipboard.
  const QByteArray utf8 = text.normalized(QString::NormalizationForm_C).toUtf8();
  return kernel::FromUtf8({utf8.data(), static_cast<size_t>(utf8.size())});
}

QString FileNameToQt(std::string_view name) {
  // Bytes that are valid UTF-8 are read as that, and only others as Windows-1252.
  return kernel::IsUtf8(name) ? QString::fromStdString(std::string(name)) : ToQt(name);
}

std::string FileNameFromQt(const QString& name) { return kernel::DocumentPath(name.toStdString()); }

// Without a rule of its own the field would get that for other texts.
void TakeFileNames(QLineEdit& field) {
  field.setValidator(new QRegularExpressionValidator(QRegularExpression(".*"), &field));
}

QString WithSystemPaths(QString text) {
  static const QRegularExpression kForeignLetters("[^\\x00-\\x7F]+");
  const qsizetype path = text.indexOf(u'/');
  if (path < 0) return text;

  // The bytes C3 B6 of an "ö" arrive as the two letters "Ã¶". FromQt gives the bytes back, they
  // are valid UTF-8, and "ö" takes their place. Text before the first slash is not touched.
  for (auto found = kForeignLetters.match(text, path); found.hasMatch();) {
    const std::string bytes = FromQt(found.captured());
    // The way back must give the same letters: a letter that became "?" would pass as UTF-8 too,
    // and be lost.
    const bool is_of_system = kernel::IsUtf8(bytes) && ToQt(bytes) == found.captured();
    const QString letters = is_of_system ? QString::fromStdString(bytes) : found.captured();
    text.replace(found.capturedStart(), found.capturedLength(), letters);
    // The replacement may be shorter than what was found, so the search goes on behind the new
    // letters and does not decode them again.
    found = kForeignLetters.match(text, found.capturedStart() + letters.size());
  }
  return text;
}

QString BoxText(QString text) {
  constexpr int kMostLines = 100, kMostCharacters = 10'000;
  text.remove(u'\r');
  const QString shown = text.section(u'\n', 0, kMostLines - 1).left(kMostCharacters);
  return WithSystemPaths(shown.size() < text.size() ? shown + "\n..." : text);
}

QString Literal(QString text) { return text.replace(u'&', "&&"); }

QString WithoutMnemonic(const QString& text) {
  QString plain;
  for (qsizetype i = 0; i < text.size(); ++i) {
    // The character behind an "&" is taken as it is: "&Back" gives "Back", "A && B" gives "A & B",
    // and a lone "&" at the end is dropped.
    if (text[i] == u'&' && ++i == text.size()) break;
    plain += text[i];
  }
  return plain;
}

QString PlainTip(const QString& text) {
  // An empty tip must stay empty, since Qt takes that for no tip at all.
  if (text.isEmpty()) return text;
  return "<p style='white-space:pre'>" + text.toHtmlEscaped() + "</p>";
}

void SetPlainTip(QWidget& control, const QString& text) {
  control.setToolTip(PlainTip(text));
  control.setAccessibleDescription(text);
}

}  // namespace gui
