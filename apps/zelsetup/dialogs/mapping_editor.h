// The Data Mapping Editor: the id, name and data sets of a new data mapping, or the name and
// additional sets of one that exists. It only asks; the dataset manager writes.
#pragma once

#include <QDialog>
#include <functional>

#include "apps/zelsetup/model/installed_data.h"

class QLabel;
class QLineEdit;
class QPushButton;
namespace zelsetup {
class ColumnList;
}

class CMappings : public QDialog {
 public:
  static constexpr int kId = 1405, kName = 1406, kBaseList = 1408, kAdditionalList = 1409,
                       kAdditionalLabel = 1411, kOk = 1;
  using IdTest = std::function<bool(const std::string& id)>;

  // The records outlive the dialog.
  CMappings(HKHSetList installed, IdTest is_taken, QWidget* parent);
  CMappings(const HKDataMap_t& edited, QWidget* parent);

  // The results of the first and of the second kind.
  kernel::DataMappingLine NewMapping() const;
  zelsetup::MappingEdit Edit() const;

  void accept() override;

 private:
  void CreateControls();
  void ShowBaseSets();
  void OfferAdditionalSets();
  void CleanId();
  void CleanName();
  void UpdateOk();
  const HKHDataSet* ChosenBase() const;
  std::string Name() const;
  // In the order of their base set's list.
  std::vector<std::string> AdditionalSets(bool only_checked) const;

  const HKHSetList installed_;
  const IdTest is_taken_;
  const HKDataMap_t* const edited_ = nullptr;

  QLineEdit *id_, *name_;
  zelsetup::ColumnList *bases_, *additional_;
  QLabel* additional_label_;
  QPushButton* ok_;
};
