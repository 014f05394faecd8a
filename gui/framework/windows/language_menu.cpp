#include "gui/framework/windows/language_menu.h"

#include <QActionGroup>
#include <QMenu>
#include <QMenuBar>
#include <algorithm>

#include "gui/framework/base/app_common.h"
#include "gui/framework/base/language.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"

namespace gui {
namespace {

struct LanguageItem {
  uint16_t number;
  const char* name;  // in that language, whatever the display's is
};
constexpr LanguageItem kLanguageItems[] = {{44, "&English (International)"},
                                           {1, "English (&United States)"},
                                           {31, "&Nederlands"},
                                           {49, "&Deutsch"},
                                           {34, "E&spañol"},
                                           {33, "&Français"},
                                           {39, "&Italiano"}};

bool Choose(CBabelFish& languages, uint16_t number) {
  return languages.OnLanguageCommand(number, [](const std::string& notice) {
    return Ask(nullptr, {.text = ToQt(notice), .answers = {Answer::kOk, Answer::kCancel}}) ==
           Answer::kOk;
  });
}

QMenu* CreateLanguageMenu(QWidget* parent, const std::function<void()>& refused) {
  CBabelFish* languages = CAppCommon::Instance().LanguageManager();
  if (languages == nullptr) return nullptr;
  const std::vector<XLanguage> installed = languages->BuildLanguageList();
  if (installed.size() < 2) return nullptr;

  auto* menu = new QMenu(QtText(text::kLanguageMenu), parent);
  auto* group = new QActionGroup(menu);
  for (const LanguageItem& item : kLanguageItems) {
    if (std::ranges::find(installed, item.number, &XLanguage::number) == installed.end()) continue;
    QAction* action = menu->addAction(item.name);
    action->setActionGroup(group);
    action->setCheckable(true);
    action->setChecked(item.number == languages->Current());
    // The mark stays with the language on display.
    QObject::connect(action, &QAction::triggered, [=, number = item.number] {
      if (!Choose(*languages, number) && refused) refused();
      for (QAction* other : group->actions())
        other->setChecked(other->data() == languages->Current());
    });
    action->setData(item.number);
  }
  return menu;
}

}  // namespace

void AppendLanguageMenu(QMenu* menu, const std::function<void()>& refused) {
  if (QMenu* languages = CreateLanguageMenu(menu, refused)) {
    menu->addSeparator();
    menu->addMenu(languages);
  }
}

}  // namespace gui
