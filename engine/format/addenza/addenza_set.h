// One set of extra data, with its file while that is open.
#pragma once

#include <memory>

#include "engine/format/addenza/reference_entries.h"
#include "engine/format/addenza/resources/resource.h"
#include "engine/format/addenza/set_files/set_file.h"
#include "engine/format/extra_data.h"
#include "engine/indexes/shared_file.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/ini/ini.h"

namespace addenza {

// What all sets of an instance go by.
struct Surroundings {
  std::string language;
  KXIni configuration;
};

}  // namespace addenza

class WD2Set {
 public:
  // The surroundings outlive the set. A data set that belongs to several others has a WD2Set for
  // each, numbered from 0.
  WD2Set(const HKHDataSet& data_set, unsigned owner, const addenza::Surroundings& surroundings);

  const HKHDataSet& DataSet() const { return *data_set_; }
  const AddenzaSetDef& Definition() const { return definition_; }
  // Sets without a file are never open.
  bool HasFile() const { return (data_set_->contents & HKHDataSet::kPseudo) == 0; }
  bool IsOpen() const { return mapped_ != nullptr; }

  [[nodiscard]] KXStatus Open();
  void Close();
  // Goes on with the file of another data set, which is opened.
  [[nodiscard]] KXStatus ChangeDataSet(const HKHDataSet& data_set);

  void Lookup(const addenza::AddressKey& address, AddenzaSetResult& result);

 private:
  [[nodiscard]] KXStatus Prepare();
  void DescribePseudoSet();
  addenza::SetContext Context() const;

  const HKHDataSet* data_set_;
  const unsigned owner_;
  const addenza::Surroundings& surroundings_;
  AddenzaSetDef definition_;

  indexes::SharedFile mapped_;
  addenza::SetFile file_;
  // Made for this file, which may be closed meanwhile. Making one can be expensive.
  std::unique_ptr<AddenzaLookupResource> resource_;
  kernel::MappedFile::Identity resource_file_;
  WD2RefEntries entries_;  // kept for their memory
};
