/*
 * Keeps the sets of one data map and looks addresses up in their files. The WD2Dispatch functions
 * at the end pass requests on to a WD2Instance. Find and RegisterAll make sets known through Add,
 * which leaves them closed; a set must be opened before Lookup asks it. LookupSuppression opens
 * what it needs for the length of one call. Both lookups fill the same results_, so a new one
 * replaces the results of the one before.
 */
#include "engine/format/addenza/set_files/set_lookup.h"

#include <algorithm>
#include <vector>

#include "engine/format/addenza/addenza_set.h"
#include "engine/format/addenza/messages.h"
#include "kernel/error.h"

using namespace addenza;

class WD2Instance {
 public:
  explicit WD2Instance(const WD2CreateInstance& options)
      : map_(options.map), surroundings_{options.language, options.configuration} {}

  // Finds the set or makes it known.
  KXStatus Find(const HKHDataSet& data_set, WD2Set** set);
  KXStatus RegisterAll();
  KXStatus ChangeMap(std::shared_ptr<const HKDataMap_t> map);
  std::span<const AddenzaSetResult> Lookup(const AddressKey& address);
  KXStatus LookupSuppression(const AddressKey& address, std::span<const AddenzaSetResult>* results);

 private:
  KXStatus Add(const HKHDataSet& data_set);
  WD2Set* FindKnown(const HKHDataSet& data_set) const;

  // Stands before sets_, so that the sets are destroyed while their map is still held.
  std::shared_ptr<const HKDataMap_t> map_;
  const Surroundings surroundings_;
  std::vector<std::unique_ptr<WD2Set>> sets_;
  // The spans handed out by Lookup point in here; the next lookup or change of map empties it.
  std::vector<AddenzaSetResult> results_;
};

// Has to be defined here, where WD2Instance is complete; users of the header know only its name.
void addenza::CloseInstance::operator()(WD2Instance* instance) const {
  std::default_delete<WD2Instance>()(instance);
}

WD2Set* WD2Instance::FindKnown(const HKHDataSet& data_set) const {
  auto known = std::ranges::find_if(
      sets_, [&](const auto& set) { return set->DataSet().Is(data_set.name, data_set.kind); });
  return known != sets_.end() ? known->get() : nullptr;
}

// Makes a data set known, once for each set that it belongs to. Its files are closed again until
// somebody needs them.
KXStatus WD2Instance::Add(const HKHDataSet& data_set) {
  // What the caller gets when there was nothing to try: neither an owner nor a file.
  KXStatus skipped = kDamaged;
  const size_t before = sets_.size();
  for (unsigned owner = 0;; ++owner) {
    const bool has_owner = HKHGetParentDataSet(data_set, owner) != nullptr;
    auto set = std::make_unique<WD2Set>(data_set, owner, surroundings_);
    // With two owners, 0 and 1 are tried and 2 ends the loop. A set without owners is tried once,
    // as 0, if it has a file.
    if (!has_owner && (owner > 0 || !set->HasFile())) break;
    const KXStatus status = set->Open();
    set->Close();
    // A resource that nobody knows for one owner does not keep the set from the next; other
    // failures end the search at once.
    if (status == kUnknownResource) {
      skipped = status;
    } else if (status != 0) {
      return status;
    } else {
      sets_.push_back(std::move(set));
    }
  }
  return sets_.size() > before ? 0 : skipped;
}

KXStatus WD2Instance::Find(const HKHDataSet& data_set, WD2Set** set) {
  *set = FindKnown(data_set);
  if (*set != nullptr) return 0;
  const KXStatus status = Add(data_set);
  // Add returns 0 only when it has appended a set, so there is a last one.
  if (status == 0) *set = sets_.back().get();
  return status;
}

KXStatus WD2Instance::RegisterAll() {
  const auto add = [&](const HKHDataSet& owner) {
    for (const HKHSetList* list : {&owner.addenza, &owner.suppression}) {
      for (const HKHDataSet* set : *list) {
        // A set can stand in the lists of several owners. Add has dealt with all of them at the
        // first meeting, so a second call would enter the set twice.
        const KXStatus status = FindKnown(*set) == nullptr ? Add(*set) : 0;
        // An unknown resource only leaves out its own set; with another error the rest of the map
        // is not visited.
        if (status != 0 && status != kUnknownResource) return status;
      }
    }
    return KXStatus{0};
  };
  KXStatus status = add(*map_->base);
  for (const HKHDataSet* additional : map_->additional) {
    if (status == 0) status = add(*additional);
  }
  return status;
}

KXStatus WD2Instance::ChangeMap(std::shared_ptr<const HKDataMap_t> map) {
  results_.clear();
  KXStatus first_error = 0;
  std::erase_if(sets_, [&](const auto& set) {
    const HKHDataSet& old = set->DataSet();
    const HKHDataSet* data_set = HKHFindDataSet(old.name, old.kind, *map);
    if (data_set == nullptr) return true;
    // A set that fails here stays in the list and does not hold up those behind it. Only the first
    // error is reported.
    const KXStatus status = kernel::AtDoor([&] { return set->ChangeDataSet(*data_set); });
    if (first_error == 0) first_error = status;
    return false;
  });
  // Comes last because the loop above still reads names and kinds from the old data sets.
  map_ = std::move(map);
  return first_error;
}

std::span<const AddenzaSetResult> WD2Instance::Lookup(const AddressKey& address) {
  results_.clear();
  for (const auto& set : sets_) {
    // A closed set leaves no empty result, so there are as many results as open sets. The span is
    // made after the loop, since growing may move the results.
    if (set->IsOpen()) set->Lookup(address, results_.emplace_back());
  }
  return results_;
}

KXStatus WD2Instance::LookupSuppression(const AddressKey& address,
                                        std::span<const AddenzaSetResult>* results) {
  // Closes on each way out what this call has opened. Sets that were open before are not entered
  // and stay open.
  struct Opened {
    ~Opened() {
      for (WD2Set* set : sets) set->Close();
    }
    std::vector<WD2Set*> sets;
  } opened;
  bool is_known = false;
  KXStatus first_error = 0;
  for (const auto& set : sets_) {
    if (set->DataSet().kind != HKHDataSet::kSuppression) continue;
    is_known = true;
    if (set->IsOpen()) continue;
    // Entered before Open, so that a set whose opening fails is closed too.
    opened.sets.push_back(set.get());
    const KXStatus status = set->Open();
    if (first_error == 0) first_error = status;
  }
  if (!is_known) return KXReportError(kDamaged, "No Addenza server lookup perfronmed");
  // One set that cannot be opened prevents the whole lookup, and the caller's results stay as they
  // were. Otherwise other sets that are open answer as well.
  if (first_error == 0) *results = Lookup(address);
  return first_error;
}

KXStatus WD2Dispatch(WD2CreateInstance& request) {
  return kernel::AtDoor([&] {
    RegisterSetFiles();
    // make_unique gives a pointer with the default deleter, which does not convert to
    // OwnedInstance, so the instance is handed over bare.
    request.instance.reset(std::make_unique<WD2Instance>(request).release());
    return 0;
  });
}

KXStatus WD2Dispatch(WD2OpenSet& request) {
  return kernel::AtDoor([&] {
    KXStatus status = request.instance->Find(*request.data_set, &request.set);
    // request.set is filled by now, even if opening fails because the set is open already; the
    // caller can still close it.
    if (status == 0) status = request.set->Open();
    if (status == 0) request.definition = &request.set->Definition();
    return status;
  });
}

KXStatus WD2Dispatch(const WD2CloseSet& request) {
  request.set->Close();
  return 0;
}

KXStatus WD2Dispatch(WD2DescribeSet& request) {
  return kernel::AtDoor([&] {
    WD2Set* set = nullptr;
    KXStatus status = request.instance->Find(*request.data_set, &set);
    // A closed set is opened to read its file afresh, so a new release shows in the definition. An
    // open one is left alone.
    if (status == 0 && !set->IsOpen()) {
      status = set->Open();
      set->Close();
    }
    if (status == 0) request.definition = &set->Definition();
    return status;
  });
}

KXStatus WD2Dispatch(const WD2RegisterSets& request) {
  return kernel::AtDoor([&] { return request.instance->RegisterAll(); });
}

KXStatus WD2Dispatch(WD2ChangeMap& request) {
  return kernel::AtDoor([&] { return request.instance->ChangeMap(std::move(request.map)); });
}

KXStatus WD2Dispatch(WD2Lookup& request) {
  return kernel::AtDoor([&] {
    request.results = request.instance->Lookup(*request.address);
    return 0;
  });
}

KXStatus WD2Dispatch(WD2SuppressionLookup& request) {
  return kernel::AtDoor(
      [&] { return request.instance->LookupSuppression(*request.address, &request.results); });
}
