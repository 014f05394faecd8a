// Checks a program's help. Only tests include this.
#pragma once

#include <QDir>
#include <QRegularExpression>
#include <string>
#include <vector>

#include "gui/framework/qt/help.h"

// The pages that the contents, a topic or a link names, and that are not in the folder.
inline std::vector<std::string> BrokenHelpLinks(const QString& folder,
                                                std::span<const gui::HelpTopic> topics) {
  const QDir pages(folder);
  QStringList named = {"index.md"};
  for (const gui::HelpTopic& topic : topics) named << topic.page;
  for (const QString& page : pages.entryList()) {
    QFile file(pages.filePath(page));
    const QString markdown =
        file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : "";
    for (const auto& link : QRegularExpression(R"(\]\((.*?)\))").globalMatch(markdown)) {
      named << link.captured(1);
    }
  }

  std::vector<std::string> missing;
  for (const QString& page : named) {
    if (!pages.exists(page)) missing.push_back(page.toStdString());
  }
  return missing;
}
