/*
 * Builds the tool bar from actions that belong to the window and adds a box of data sets when
 * asked to. UpdateFromState brings the box and the group of engine actions into line with the
 * state, and the box reports a person's choice through on_data_set. The engine actions are taken
 * out of the bar and put back as one group, in front of a separator that stays as their anchor.
 */
#include "apps/zelfind/controls/tool_bar.h"

#include <QHBoxLayout>
#include <QLabel>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/texts.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "kernel/program/language.h"

void KXCComboBox::Fill(const std::vector<std::string>& data_sets) {
  // An unchanged list leaves the box alone, since refilling it would clear the selection for a
  // moment.
  if (data_sets == data_sets_) return;
  data_sets_ = data_sets;
  // Read before clear() loses it. The first item added to an empty box becomes current, so the old
  // key has to be selected again afterwards.
  const std::string selected = SelectedKey();
  clear();
  for (const std::string& line : data_sets) {
    CTokeniser fields(line);
    // The fields of a line are the code, the name and the flag. The code becomes the item's data,
    // by which SelectKey finds it.
    addItem(gui::FlagIcon(fields.Field(2)), gui::ToQt(fields.Field(1)), gui::ToQt(fields.Field(0)));
  }
  SelectKey(selected);
}

void KXCComboBox::SelectKey(const std::string& code) {
  // This match ignores case. A code that is not in the list gives -1, which leaves the box without
  // a selection.
  setCurrentIndex(findData(gui::ToQt(code), Qt::UserRole, Qt::MatchFixedString));
}

std::string KXCComboBox::SelectedKey() const { return gui::FromQt(currentData().toString()); }

QSize KXCComboBox::minimumSizeHint() const {
  constexpr int kShortestName = 16;
  return {gui::Characters(this, kShortestName), QComboBox::minimumSizeHint().height()};
}

KXCToolBar::KXCToolBar(const gui::Commands& commands, bool select_database, bool select_layout,
                       QWidget* parent)
    : QToolBar(parent) {
  setMovable(false);
  // Takes the bar out of the context menu in which it could be switched off.
  toggleViewAction()->setVisible(false);
  const int side = gui::Lines(this, 1.15);
  setIconSize({side, side});

  addActions({commands.Action(command::kNewSearch), commands.Action(command::kBack)});
  engines_ = {addSeparator(), commands.Action(command::kTypedown),
              commands.Action(command::kSingleLine), commands.Action(command::kKeySearch),
              commands.Action(command::kVerification)};
  addActions(engines_);
  behind_engines_ = addSeparator();
  // Hidden where no layout command follows it, but still in the bar, because the engines are
  // inserted before it.
  behind_engines_->setVisible(select_layout);
  if (select_layout) addAction(commands.Action(command::kSelectLayout));
  if (select_database) AddDataSetBox();
}

void KXCToolBar::AddDataSetBox() {
  constexpr uint16_t kFrench = 33;
  constexpr int kNamesInView = 20;
  const QString name = gui::QtText(text::kDatasetLabel);
  auto* label = new QLabel(name + (KXCurrentLanguage() == kFrench ? " :" : ":"));

  // The keyboard has the menu of data sets, so the focus can stay in the search field.
  data_sets_ = new KXCComboBox;
  data_sets_->setFocusPolicy(Qt::NoFocus);
  data_sets_->setAccessibleName(name);
  data_sets_->setIconSize({gui::Lines(this, 1), gui::Lines(this, 1)});
  data_sets_->setMaxVisibleItems(kNamesInView);
  data_sets_->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  // Sent for a person's choice only, so the SelectKey in UpdateFromState does not report back.
  connect(data_sets_, &QComboBox::activated, [this] {
    if (on_data_set) gui::Guarded([this] { on_data_set(data_sets_->SelectedKey()); });
  });

  auto* choice = new QWidget;
  choice->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
  auto* row = new QHBoxLayout(choice);
  row->setContentsMargins(0, 0, gui::Characters(this, 0.7), 0);
  row->addStretch();
  row->addWidget(label);
  row->addWidget(data_sets_);
  addWidget(choice);
}

void KXCToolBar::UpdateFromState(const CUnivState& state) {
  if (data_sets_ != nullptr) {
    data_sets_->Fill(state.data_sets);
    data_sets_->SelectKey(state.active_country);
  }

  // Hiding the commands themselves would take them out of the menus too.
  const bool shows_engines = actions().contains(engines_.front());
  if (state.engines.empty()) {
    for (QAction* engine : engines_) removeAction(engine);
  } else if (!shows_engines) {
    insertActions(behind_engines_, engines_);
  }
}
