#include "engine/format/addenza/addenza_set.h"

#include "kernel/error.h"
#include "kernel/shared_registry.h"

using namespace addenza;

WD2Set::WD2Set(const HKHDataSet& data_set, unsigned owner, const Surroundings& surroundings)
    : data_set_(&data_set), owner_(owner), surroundings_(surroundings) {
  if (!HasFile()) DescribePseudoSet();
}

// A set without a file is known by the set that it belongs to.
void WD2Set::DescribePseudoSet() {
  constexpr size_t kLongestKey = 8;
  definition_ = {.code = data_set_->name.substr(data_set_->name.find('-') + 1),
                 .data_set = data_set_};
  if (const HKHDataSet* parent = HKHGetParentDataSet(*data_set_, owner_)) {
    definition_.data_key = parent->name.substr(0, kLongestKey);
    definition_.description = parent->description;
  }
}

SetContext WD2Set::Context() const {
  return {file_, *data_set_, surroundings_.language, surroundings_.configuration};
}

KXStatus WD2Set::Open() {
  if (!HasFile()) return 0;
  if (IsOpen()) return KXReportError(kAlreadyOpen, data_set_->name.c_str());
  KXStatus status =
      indexes::OpenSharedFile(kSlotExtraData, data_set_->directory.c_str(), data_set_->file.c_str(),
                              HKHFileKindName(data_set_->kind), &mapped_);
  if (status == kFileNotFound) KXReportError(status, data_set_->file.c_str());
  if (status == 0) status = file_.Read(mapped_->Bytes(), mapped_->FullName());
  if (status == 0) status = Prepare();
  if (status != 0) Close();
  return status;
}

KXStatus WD2Set::Prepare() {
  if (resource_ != nullptr && resource_file_ == mapped_->Id()) return 0;
  resource_ = MakeResource(file_.resource);
  if (resource_ == nullptr) return KXReportError(kUnknownResource, file_.resource.c_str());
  definition_ = {.code = file_.name, .data_key = file_.key, .data_set = data_set_};
  const KXStatus status = resource_->Open(Context(), definition_);
  if (status != 0) resource_.reset();
  resource_file_ = mapped_->Id();
  return status;
}

void WD2Set::Close() {
  file_ = {};
  mapped_.reset();
}

KXStatus WD2Set::ChangeDataSet(const HKHDataSet& data_set) {
  Close();
  resource_.reset();
  data_set_ = definition_.data_set = &data_set;
  if (!HasFile()) DescribePseudoSet();
  return Open();
}

void WD2Set::Lookup(const AddressKey& address, AddenzaSetResult& result) {
  WD2CollectRefs(file_, *data_set_, address, entries_);
  result.set = &definition_;
  result.status = resource_->Lookup(Context(), definition_, {entries_.begin(), entries_.end()},
                                    address, result.lines);
  if (result.status != 0) result.lines.clear();
}
