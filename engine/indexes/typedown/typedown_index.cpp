/*
 * Opens the index of a base set together with those of its additional sets, and passes searches,
 * steps and lists on to the code that carries them out. Opening builds a TIXInstance, which owns
 * the areas and the results and matches of the last calls; the requests only receive pointers to
 * these. Work that reads index bytes runs inside NamingFiles, which adds file names to a read
 * error. After a failure the caller finds an empty list and not a partial one.
 */
#include "engine/indexes/typedown/typedown_index.h"

#include <algorithm>

#include "engine/indexes/typedown/instance.h"
#include "kernel/error.h"
#include "kernel/program/system_info.h"

namespace typedown {
namespace {

// Additional sets without an index are passed over and do not affect the features. A kind is
// reported as lacking only if no index present has entries for it.
TIXFeatureBits FeaturesOf(const TIXInstance& instance) {
  auto in_all = [&](auto holds) {
    return std::ranges::all_of(instance.indexes, [&](const TIXIndex& index) {
      return !index.is_present || holds(index.area);
    });
  };
  auto lacks = [&](size_t kind) {
    return in_all([kind](const Area& area) { return area.TableSize(kind) == 0; });
  };
  TIXFeatureBits features = 0;
  if (lacks(kStreets)) features |= kWithoutStreets;
  if (lacks(kOrganisations)) features |= kWithoutOrganisations;
  if (lacks(kBoxes)) {
    // No index lists boxes here. If at least one of them still has some, they must be looked for
    // in the data.
    const bool has_none = in_all([](const Area& area) { return area.HasNoBoxes(); });
    features |= has_none ? kWithoutBoxes : kBoxesAreScanned;
  }
  return features;
}

}  // namespace

// The header only declares TIXInstance, so it has to be deleted here, where the type is complete.
void IndexCloser::operator()(TIXInstance* instance) const {
  std::default_delete<TIXInstance>()(instance);
}

KXStatus ReportDamage(const char* what) { return KXReportError(kReadFailed, what); }

KXStatus OpenAreas(TIXInstance& instance, std::span<const uint8_t> main_area) {
  KXAllocating what("TIX : allocating additional indexes");
  const std::span<const LL2SetInfo> sets = instance.search->AdditionalSets();
  // Each additional set gets its place even without an index, so that number n in a link means the
  // n-th set. The vector must not grow afterwards, because main refers into it.
  instance.indexes.assign(1 + sets.size(), {});
  TIXIndex& main = instance.indexes.front();
  main.is_present = true;
  if (!main.area.Open(main_area)) return ReportDamage("TIX : reading the header");

  for (size_t i = 0; i < sets.size(); ++i) {
    const LL2AdsSubIndex& stored = sets[i].typedown;
    if (stored.length == 0) continue;
    TIXIndex& index = instance.indexes[1 + i];
    index.is_present = true;
    index.first_own_position = stored.own_position;
    // The distance from a set's own positions to those shown to callers: own 100 and shown 5100
    // give 5000.
    index.shift = stored.shown_position - stored.own_position;
    // The additional area is opened with the base area at hand, which therefore has to be opened
    // first.
    if (!index.area.Open(stored.file.subspan(stored.offset, stored.length), &main.area)) {
      return ReportDamage("TIX : failed to read stage link extension index");
    }
  }
  return 0;
}

KXStatus TestConstraint(TIXInstance& instance, const TIXConstraint& constraint, uint32_t position,
                        bool* passes) {
  *passes = true;
  if (constraint.text.empty()) return 0;
  // This overwrites the instance's data record, so nothing may rely on its content across a test.
  RETURN_IF_ERROR(instance.search->GetDataAt(position, &instance.data));
  *passes = LL2TestElementCondition(instance.data, constraint.text, constraint.data_set);
  return 0;
}

namespace {

// Does the work, and names the files in one of which something could not be read.
template <typename Work>
KXStatus NamingFiles(const TIXInstance& instance, Work work) {
  return kernel::AtDoor([&] {
    const KXStatus status = work();
    // Other errors are passed on as they are, since file names would not explain them.
    if (status != kReadFailed) return status;
    std::string files = instance.image->FullName();
    // Which file was at fault is not known here, so all are named, as in "GBR.tpx or GBRNYB.ads".
    for (const LL2SetInfo& set : instance.search->AdditionalSets()) {
      files += " or " + set.name + ".ads";
    }
    return KXReportError(status, files);
  });
}

}  // namespace
}  // namespace typedown

KXStatus TIXDispatch(TIXOpenRequest& request) {
  return kernel::AtDoor([&]() -> KXStatus {
    KXRegisterLibrary("KXTIXLD", "5.40", ":124 :1.177-");

    KXAllocating what("Cannot allocate initialisation instance");
    // An index already in the request is closed first. If opening fails, the request is left
    // without one.
    request.instance.reset();
    typedown::OwnedIndex instance(std::make_unique<TIXInstance>().release());
    instance->search = request.search;
    const KXStatus status = datafiles::OpenImage(request.directory, request.name,
                                                 datafiles::FileKind::kWords, &instance->image);
    if (status != 0) return status == kFileNotFound ? KXReportError(status, request.name) : status;
    // NamingFiles asks the image for its name, and OpenAreas asks the search for its sets, so both
    // must be in place by now.
    RETURN_IF_ERROR(typedown::NamingFiles(*instance, [&] {
      return typedown::OpenAreas(*instance, instance->image->Entries<uint8_t>("TIXI"));
    }));
    request.features = typedown::FeaturesOf(*instance);
    request.instance = std::move(instance);
    return 0;
  });
}

KXStatus TIXDispatch(TIXSearchRequest& request) {
  const KXStatus status =
      typedown::NamingFiles(*request.instance, [&] { return typedown::SearchFirstStage(request); });
  // Set on failure too, so that the caller can go through the list without a null check.
  request.results = &request.instance->results;
  if (status != 0) {
    request.total = 0;
    request.results->clear();
  }
  return status;
}

KXStatus TIXDispatch(TIXStepRequest& request) {
  const KXStatus status =
      typedown::NamingFiles(*request.instance, [&] { return typedown::TIXStep(request); });
  request.matches = &request.instance->matches;
  if (status != 0) {
    request.total = 0;
    request.matches->clear();
  }
  return status;
}

KXStatus TIXDispatch(TIXListRequest& request) {
  const KXStatus status =
      typedown::NamingFiles(*request.instance, [&] { return typedown::TIXList(request); });
  request.results = &request.instance->results;
  if (status != 0) request.results->clear();
  return status;
}
