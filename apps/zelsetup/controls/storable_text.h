// Whatever is typed into the editor is stored as Windows-1252. Text with other letters is refused
// as a whole, and the person is told: stored, each of these letters would be a question mark.
#pragma once

class QLineEdit;
class QString;
class QWidget;

namespace zelsetup {

bool IsStorable(const QString& text);
void TellNotStorable(QWidget* parent, const QString& text);

// For a field without a validator of its own.
void KeepTextStorable(QLineEdit& field);

}  // namespace zelsetup
