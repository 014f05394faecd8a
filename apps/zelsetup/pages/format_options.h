// The Format Options page: abbreviation, punctuation and padding of a layout, and what users may do
// with its addresses. A control changes its own setting in the layout at once and no other, so a
// visit leaves alone what the page cannot show.
#pragma once

#include <functional>
#include <vector>

#include "apps/zelsetup/pages/format_choices.h"
#include "apps/zelsetup/window/cfg_view.h"

class CFmtPrevw;
class KXCCheckListBox;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLineEdit;

class CFormatOptions : public CCfgView {
 public:
  static constexpr int kAbbreviateId = 1334, kPunctuateId = 1019, kPadId = 1021, kFlattenId = 1228,
                       kSeparateId = 1114, kSeparatorId = 1321, kAllowEditingId = 1313,
                       kAllowPartialId = 1314, kInvalidateId = 1311, kRetentionId = 1312,
                       kConditionalFormatId = 1322, kSecondaryPostcodeId = 1436,
                       kUseDelimiterId = 1413, kDelimiterId = 1414;

  explicit CFormatOptions(zelsetup::EditorHost& host);

  void Update() override;

 private:
  QLayout* CreateAbbreviations();
  QLayout* CreateSwitches();
  void AddSeparators(QFormLayout& form);
  void AddDelimiter(QFormLayout& form);
  void AddDataChoices(QFormLayout& form);
  void DelimiterTyped(QLineEdit& field);

  QCheckBox* Switch(int id, gui::TextId caption, gui::TextId explanation, bool& setting);
  // Shows the choice with the setting's value, or else the one with this index.
  QComboBox* Chooser(int id, gui::TextId explanation, std::vector<zelsetup::FormatChoice> choices,
                     std::string& setting, int otherwise = 0);
  void Changed();

  KXLayout& layout_;
  KXCCheckListBox* abbreviated_ = nullptr;
  CFmtPrevw* preview_ = nullptr;
};
