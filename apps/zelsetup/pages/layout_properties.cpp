#include "apps/zelsetup/pages/layout_properties.h"

#include <QFormLayout>
#include <QPushButton>

#include "apps/zelsetup/controls/hot_key.h"
#include "apps/zelsetup/dialogs/popup_options.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/pages/layout_summary.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/list_view.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"

CLytProp::CLytProp(zelsetup::EditorHost& host)
    : CCfgView(host, page::kLayoutProperties, text::kLayoutPropertiesTitle,
               help::kLayoutPropertiesPage),
      layout_(*Configuration().CurrentLayout()),
      name_(gui::PlainLabel({})),
      comment_(Bound(new QLineEdit, kCommentId, help::kLayoutComment)),
      hot_key_(Bound(new KXCHotKey, kHotKeyId, help::kLayoutHotKey)),
      summary_(Bound(new CListCtrlEx, kSummaryId, help::kLayoutSummary)) {
  gui::SetControlId(name_, kNameId);
  name_->setFont(gui::Scaled(font(), 1, true));
  name_->setWordWrap(true);
  hot_key_->accepts = [this](zelsetup::HotKey pressed, std::string& message) {
    return Configuration().CheckHotKeyUnique(pressed, &layout_, message);
  };
  auto* advanced = Bound(new QPushButton(gui::QtText(text::kLayoutAdvancedButton)), kAdvancedId,
                         help::kLayoutPopupOptions);
  connect(advanced, &QPushButton::clicked, this, [this] {
    gui::Guarded([this] { zelsetup::EditPopupOptions(this, Configuration(), &layout_); });
  });
  summary_->setHeaderLabels(
      {gui::QtText(text::kSummarySettingColumn), gui::QtText(text::kSummaryValueColumn)});

  auto* keys = new QHBoxLayout;
  hot_key_->setFixedWidth(gui::Characters(this, 28));
  keys->addWidget(hot_key_);
  keys->addWidget(advanced);
  keys->addStretch();
  auto* form = new QFormLayout;
  Body().addLayout(form);
  form->addRow(gui::QtText(text::kLayoutNameLabel), name_);
  form->addRow(gui::QtText(text::kLayoutCommentLabel), comment_);
  form->addRow(Caption(text::kLayoutHotKeyLabel, hot_key_), keys);
  Body().addSpacing(gui::Lines(this, 0.5));
  Body().addWidget(Caption(text::kLayoutSummaryLabel, summary_));
  Body().addWidget(summary_, 1);
  Reload();
}

void CLytProp::Store() {
  if (comment_->text() != gui::ToQt(layout_.comment)) {
    layout_.comment = gui::FromQt(comment_->text());
  }
  layout_.hot_key = hot_key_->GetHotKey();
}

void CLytProp::Reload() {
  name_->setText(gui::ToQt(layout_.name));
  comment_->setText(gui::ToQt(layout_.comment));
  comment_->setCursorPosition(0);
  hot_key_->SetHotKey(layout_.hot_key);

  summary_->clear();
  for (const std::string& line : zelsetup::BuildSummary(layout_)) {
    const QString value = gui::ToQt(line).section(u'\t', 1);
    auto* row = new QTreeWidgetItem(summary_, {gui::ToQt(line).section(u'\t', 0, 0), value});
    row->setToolTip(1, gui::PlainTip(value));
  }
  summary_->AutoSizeColumn(0);
}
