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
    const bool is_storable =
        gui::ToQt(gui::FromQt(text)) == text.normalized(QString::NormalizationForm_C);
    refused = is_storable ? QString() : text;
    return is_storable ? Acceptable : Invalid;
  }

  mutable QString refused;
};

}  // namespace

void KeepTextStorable(QLineEdit& field) {
  if (field.validator() != nullptr) return;
  auto* validator = new StorableText(&field);
  field.setValidator(validator);
  QObject::connect(&field, &QLineEdit::inputRejected, &field, [&field, validator] {
    if (validator->refused.isEmpty()) return;
    // The field is still at work on the key.
    QTimer::singleShot(0, &field, [&field, text = validator->refused] {
      gui::Tell(&field, gui::ToQt(gui::Pattern(text::kNotStorable)).replace("%s", text));
    });
  });
}

}  // namespace zelsetup
