// The Keyword Editor: reads, sets and deletes any key of one section of the configuration's private
// copy. Whoever opens it puts the pending edits there first, and reads everything back afterwards.
#pragma once

#include <QDialog>

#include "apps/zelsetup/model/section_keys.h"

class CCfgConfiguration;
class KXLayout;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;

class KeyEd : public QDialog {
 public:
  static constexpr int kHeadingId = 1155, kKeywordId = 1035, kCurrentValueId = 178,
                       kNewValueId = 180, kSetId = 1008, kDeleteId = 1004;

  // Without a layout it edits the plain keys of the default section.
  KeyEd(CCfgConfiguration& model, const KXLayout* layout, QWidget* parent);

  // Not before a new value that was typed has been set, or the person has agreed to lose it.
  void reject() override;

 private:
  // What has been typed as new value stays, whatever keyword is chosen then.
  void ShowKeyword();
  // No lines delete the keyword.
  void Write(const zelsetup::Lines& lines);

  CCfgConfiguration& model_;
  zelsetup::SectionKeys keys_;
  QLineEdit* keyword_;
  QPlainTextEdit *current_value_, *new_value_;
  QPushButton *set_, *delete_;
};
