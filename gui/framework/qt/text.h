// Texts are Windows-1252 up to the widget and cross over here, and nowhere else: Qt's own Latin-1
// is wrong for the euro sign and its neighbours.
#pragma once

#include <QString>
#include <string>
#include <string_view>

#include "gui/framework/base/texts.h"

class QLineEdit;
class QWidget;

namespace gui {

QString ToQt(std::string_view text);
// Characters that Windows-1252 lacks become "?".
std::string FromQt(const QString& text);

template <typename... Inserts>
QString QtText(TextId id, const Inserts&... inserts) {
  return ToQt(Text(id, inserts...));
}

// The name of a file may have letters that Windows-1252 lacks. It keeps the bytes of the system
// then.
QString FileNameToQt(std::string_view name);
std::string FileNameFromQt(const QString& name);
// For a field that holds such a name.
void TakeFileNames(QLineEdit& field);
// With the paths in a text as people read them, where ToQt has made a letter of each byte.
QString WithSystemPaths(QString text);
// What a message box shows of a text. It may quote a setting that somebody has saved on the server,
// and to lay out a million characters takes many seconds.
QString BoxText(QString text);
// Data for a menu, tab or button, where a single "&" would mark a key.
QString Literal(QString text);
// The other way: "&Back" as a tip or an accessible name.
QString WithoutMnemonic(const QString& text);
// Data for a tool tip, which would take "<b>" as markup.
QString PlainTip(const QString& text);
// Such a tip for a control, whose description a screen reader otherwise reads out with the markup.
void SetPlainTip(QWidget& control, const QString& text);

}  // namespace gui
