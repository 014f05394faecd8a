#include "apps/zelfind/controls/one_line.h"

#include <QLineEdit>
#include <QRegularExpression>
#include <QValidator>

namespace zelfind {
namespace {

const QRegularExpression& Breaks() {
  static const QRegularExpression breaks("[\\t\\n\\v\\f\\r\\x{85}\\x{2028}\\x{2029}]+");
  return breaks;
}

class OneLine : public QValidator {
 public:
  using QValidator::QValidator;

  State validate(QString& text, int& caret) const override {
    if (!text.contains(Breaks())) return Acceptable;
    // The caret stands behind what has just come, whose last line break parts nothing.
    const QString behind = text.mid(caret).replace(Breaks(), " ");
    text = OnOneLine(text.left(caret));
    caret = static_cast<int>(text.size());
    text += behind;
    return Acceptable;
  }
};

}  // namespace

QString OnOneLine(const QString& text) {
  QString line;
  for (const QString& part : text.split(Breaks())) {
    const QString words = part.trimmed();
    if (words.isEmpty()) continue;
    if (!line.isEmpty()) line += line.endsWith(u',') ? " " : ", ";
    line += words;
  }
  return line;
}

void TakeTextOnOneLine(QLineEdit& field) { field.setValidator(new OneLine(&field)); }

}  // namespace zelfind
