#include "apps/zelsetup/pages/notifications.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <algorithm>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/test_email.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/help_topics.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace {

// So that the fields of all groups begin in one column.
void GiveLabelsOneWidth(const QWidget& page) {
  QList<QLabel*> labels = page.findChildren<QLabel*>();
  labels.removeIf([](const QLabel* label) { return label->buddy() == nullptr; });
  int widest = 0;
  for (const QLabel* label : labels) widest = std::max(widest, label->sizeHint().width());
  for (QLabel* label : labels) label->setMinimumWidth(widest);
}

}  // namespace

CNotifications::CNotifications(zelsetup::EditorHost& host)
    : CCfgView(host, page::kNotifications, text::kNotificationsNode, help::kNotificationsPage) {
  SpreadOutBody();
  QFormLayout& mail = AddGroup(text::kServerEmailGroup);
  mail_server_ = AddEdit(mail, text::kMailServerLabel, kMailServer, help::kMailServer);
  sender_ = AddEdit(mail, text::kSenderLabel, kSender, help::kSender);

  QFormLayout& reports = AddGroup(text::kDiscrepancyGroup);
  auto_log_ = AddBox(reports, text::kAutoLogBox, kAutoLog, help::kAutoLog);
  log_file_ = AddEdit(reports, text::kDiscrepancyLogLabel, kLogFile, help::kDiscrepancyLog);
  gui::TakeFileNames(*log_file_);
  reports.addItem(new QSpacerItem(0, gui::Lines(this, 0.5)));
  auto_email_ = AddBox(reports, text::kAutoEmailBox, kAutoEmail, help::kAutoEmail);
  recipient_ = AddEdit(reports, text::kRecipientLabel, kRecipient, help::kRecipient);
  send_test_ =
      Bound(new QPushButton(gui::QtText(text::kSendTestButton)), kSendTest, help::kSendTest);
  send_test_->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  reports.addRow(QString(), send_test_);
  Body().addStretch();
  GiveLabelsOneWidth(*this);

  connect(send_test_, &QPushButton::clicked, this,
          [this] { gui::Guarded([this] { OnSendDiscrepancyTest(); }); });
  Load();
}

QFormLayout& CNotifications::AddGroup(gui::TextId title) {
  auto* group = new QGroupBox(gui::QtText(title));
  Body().addWidget(group);
  return *new QFormLayout(group);
}

QLineEdit* CNotifications::AddEdit(QFormLayout& form, gui::TextId label, int id, gui::TextId help) {
  auto* edit = Bound(new QLineEdit, id, help);
  form.addRow(gui::QtText(label), edit);
  connect(edit, &QLineEdit::textEdited, this, &CNotifications::UpdateTestButton);
  return edit;
}

QCheckBox* CNotifications::AddBox(QFormLayout& form, gui::TextId caption, int id,
                                  gui::TextId help) {
  auto* box = Bound(new QCheckBox(gui::QtText(caption)), id, help);
  form.addRow(box);
  connect(box, &QCheckBox::clicked, this, &CNotifications::UpdateTestButton);
  return box;
}

void CNotifications::Load() {
  const zelsetup::GeneralOptions& options = Configuration().options;
  mail_server_->setText(gui::ToQt(options.mail_server));
  sender_->setText(gui::ToQt(options.server_email));
  auto_log_->setChecked(options.auto_log_discrepancy);
  log_file_->setText(gui::FileNameToQt(options.discrepancy_log));
  auto_email_->setChecked(options.auto_email_discrepancy);
  recipient_->setText(gui::ToQt(options.discrepancy_email));
  UpdateTestButton();
}

void CNotifications::Store() {
  zelsetup::GeneralOptions shown = Configuration().options;
  shown.mail_server = gui::FromQt(mail_server_->text());
  shown.server_email = gui::FromQt(sender_->text());
  shown.auto_log_discrepancy = auto_log_->isChecked();
  shown.discrepancy_log = gui::FileNameFromQt(log_file_->text());
  shown.auto_email_discrepancy = auto_email_->isChecked();
  shown.discrepancy_email = gui::FromQt(recipient_->text());
  if (shown != Configuration().options) Configuration().SetChanged();
  Configuration().options = shown;
}

// The tree looks at the options before it lets the page go, so they follow every edit.
void CNotifications::UpdateTestButton() {
  CNotifications::Store();
  const zelsetup::GeneralOptions& options = Configuration().options;
  send_test_->setEnabled(options.auto_email_discrepancy && !options.LacksMailSettings());
}

void CNotifications::OnSendDiscrepancyTest() {
  const gui::WaitCursor sending;
  Store();
  // The server must know the settings that it is to try. A failed save has said why.
  if (Configuration().Save() != 0) return;

  if (zelsetup::SendTestEmail(Configuration().options, Configuration().Connection()) == 0) {
    gui::Tell(this, gui::QtText(text::kTestEmailSent), gui::Tone::kSuccess);
  } else {
    gui::Tell(this, gui::QtText(text::kTestEmailFailed), gui::Tone::kError);
  }
}
