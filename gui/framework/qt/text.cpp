#include "gui/framework/qt/text.h"

#include <QWidget>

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

QString BoxText(QString text) {
  constexpr int kMostLines = 100, kMostCharacters = 10'000;
  text.remove(u'\r');
  const QString shown = text.section(u'\n', 0, kMostLines - 1).left(kMostCharacters);
  return shown.size() < text.size() ? shown + "\n..." : text;
}

QString Literal(QString text) { return text.replace(u'&', "&&"); }

QString WithoutMnemonic(const QString& text) {
  QString plain;
  for (qsizetype i = 0; i < text.size(); ++i) {
    if (text[i] == u'&' && ++i == text.size()) break;
    plain += text[i];
  }
  return plain;
}

QString PlainTip(const QString& text) {
  if (text.isEmpty()) return text;
  return "<p style='white-space:pre'>" + text.toHtmlEscaped() + "</p>";
}

void SetPlainTip(QWidget& control, const QString& text) {
  control.setToolTip(PlainTip(text));
  control.setAccessibleDescription(text);
}

}  // namespace gui
