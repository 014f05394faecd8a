#include "apps/zelsetup/controls/storable_text.h"

#include <QLineEdit>
#include <QTimer>
#include <QValidator>

#include "apps/zelsetup/texts.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"

namespace zelsetup {
namespace {

class StorableText : public QValidator {
 public:
  using QValidator::QValidator;

  State validate(QString& text, int&) const override {
    refused = IsStorable(text) ? QString() : text;
    return refused.isEmpty() ? Acceptable : Invalid;
  }

  mutable QString refused;
};

}  // namespace

bool IsStorable(const QString& text) {
  return gui::ToQt(gui::FromQt(text)) == text.normalized(QString::NormalizationForm_C);
}

void TellNotStorable(QWidget* parent, const QString& text) {
  gui::Tell(parent, gui::ToQt(gui::Pattern(text::kNotStorable)).replace("%s", text));
}

void KeepTextStorable(QLineEdit& field) {
  if (field.validator() != nullptr) return;
  auto* validator = new StorableText(&field);
  field.setValidator(validator);
  QObject::connect(&field, &QLineEdit::inputRejected, &field, [&field, validator] {
    if (validator->refused.isEmpty()) return;
    // The field is still at work on the key.
    QTimer::singleShot(0, &field,
                       [&field, text = validator->refused] { TellNotStorable(&field, text); });
  });
}

}  // namespace zelsetup
