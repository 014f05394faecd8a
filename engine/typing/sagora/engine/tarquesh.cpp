#include "engine/typing/sagora/engine/tarquesh.h"

#include "engine/framework/server/map_dictionaries.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/typing/sagora/engine/instance.h"
#include "kernel/error.h"
#include "kernel/program/chains.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

constexpr size_t kMostTerms = 32;

// The same in all languages.
constexpr kernel::MessageText kTexts[] = {
    {kNotStarted, "Critical Error - please contact Support (Kernel has not been started)"},
    {-8901, "Function not supported by Sagora - please contact Orvo technical support"},
    {kNoProfile, "Dataset cannot be used with Sagroa - please contact Orvo technical support"},
    {-8903, "Internal Error (Invalid Brenvik Config)- please contact Orvo technical support"},
    {kTooManyMatches, "Too many matches"},
    {kTimedOut, "Search has timed out"},
};

const KXModuleTexts kModuleTexts(kernel::EnglishText<kTexts>);

void RegisterEngine() { KXRegisterLibrary("KXTQELD", "6.80", ":1 :1.30-"); }

KXStatus CheckKernel() {
  return KXStartCount() > 0 ? 0 : KXReportError(kNotStarted, "TQE: Kernel not initialised");
}

KXStatus TQEOpenData(TQEInstance& instance, const HKDataMap_t& map) {
  const HKHDataSet& base = *map.base;
  const KXStatus status =
      LL2Search::Open(base.file.c_str(), base.directory.c_str(), nullptr, &instance.data);
  if (status != 0) return KXReportError(status, "TQE: Failed to open data files");
  for (const HKHDataSet* set : map.additional) {
    if (&HKHRootDataSet(*set) != &base) continue;
    RETURN_IF_ERROR(instance.data->AddSet(set->file.c_str(), set->directory.c_str()));
  }
  return 0;
}

KXStatus TQEOpenDictionary(TQEInstance& instance, const HKDataMap_t& map) {
  KXAllocating what("TQE: Unable to allocate Brenvik index info");
  const BKSIndexFlags flags = instance.habits->has_directions ? dictionary::kCompassWords : 0;
  framework::MapDictionaries indexes;
  RETURN_IF_ERROR(framework::DictionariesOf(map, *instance.data, flags, indexes));
  instance.shifts = indexes.shifts;
  BKSOpenRequest open{
      .indexes = indexes.files,
      .habits = instance.habits.get(),
      .progress = [&instance] { return TQEProgressCallback(*instance.search); },
      .match = [&instance](BKSMatchReport& at) { return TQEOnDictMatch(*instance.search, at); }};
  const KXStatus status = BKSDispatch(open);
  if (status != 0) return KXReportError(status, "TQE: Failed to open Brenvik index");
  instance.dictionary = std::move(open.instance);
  return 0;
}

KXStatus TQECreateInstance(TQECreateRequest& request) {
  KXAllocating what("TQE: Unable to allocate engine instance");
  const HKDataMap_t& map = *request.data_map;
  OwnedInstance instance(std::make_unique<TQEInstance>().release());
  instance->code = map.base->name;
  instance->profile = TQESelectProfile(instance->code);
  instance->habits = std::move(request.habits);
  if (instance->habits == nullptr) {
    instance->habits = {std::shared_ptr<void>(), &settings::HabitsOf(instance->code)};
  }
  if (instance->profile == nullptr) {
    return KXReportError(kNoProfile, "TQE: Dataset search info not available");
  }
  RETURN_IF_ERROR(TQEOpenData(*instance, map));
  RETURN_IF_ERROR(TQEOpenDictionary(*instance, map));
  request.instance = std::move(instance);
  return 0;
}

uint16_t FlagsOfShape(std::string_view text) {
  if (text.empty()) return 0;
  if (kernel::IsAnyLetter(text[0]) && std::ranges::all_of(text.substr(1), kernel::IsDigit)) {
    return kLetterAndDigits;
  }
  return kernel::HasDigit(text) ? kHasDigit : 0;
}

bool HasDashBeforeDigit(std::string_view text) {
  for (size_t at = 1; at + 1 < text.size(); ++at) {
    if (text[at] == '-' && kernel::IsDigit(text[at + 1])) return true;
  }
  return false;
}

void ClassifyTerm(const TQESearchProfile& profile, TQETerm& term) {
  term.flags &= kScanned | kPrefix | kComplete | kCarried;
  term.flags |= FlagsOfShape(term.text);
  const auto& codes = term.classifications;
  if (codes.empty()) return;
  auto count = [&](uint16_t object) {
    return static_cast<size_t>(std::ranges::count(codes, object, &DDFElementCode::object));
  };
  if (count(datafiles::kStreet) == codes.size()) term.flags |= kOnlyStreet;
  if (count(datafiles::kPostcode) == codes.size()) term.flags |= kOnlyPostcode;
  if (count(datafiles::kPremise) > 0) term.flags |= kMayBePremise;
  if (count(datafiles::kPremise) < codes.size()) return;

  const Role role = profile.RoleOf(codes.back(), term.flags);
  term.flags |= kOnlyPremise | role.mark;
  if ((role.mark & (kHouseNumber | kSubPremise)) != 0 || role.number_like) term.flags |= kScanned;
  if (role.mark == kHouseNumber && HasDashBeforeDigit(term.text)) term.flags |= kDashedNumber;
}

void TQEClassifyTerms(Search& search) {
  KXAllocating what("TQE: Failed to allocate search terms");
  for (const TQETermList& given : search.request.term_lists) {
    TQETermList& terms = search.lists.emplace_back(given);
    if (terms.size() > kMostTerms) terms.resize(kMostTerms);
    for (TQETerm& term : terms) {
      kernel::CutAt(term.text, dictionary::kLongestTerm);
      kernel::TrimInPlace(term.text);
      ClassifyTerm(search.profile, term);
      search.has_premise_terms |= Has(term, kHouseNumber | kBuildingName | kSubPremise);
    }
  }
}

KXStatus TQESearch(TQESearchRequest& request) {
  TQEInstance& instance = *request.instance;
  TQEFreeResults(instance);
  Search search{instance, *instance.profile, request, instance.results};
  instance.search = &search;
  TQEClassifyTerms(search);
  RETURN_IF_ERROR(TQERunPasses(search));
  request.results = instance.results;
  return 0;
}

}  // namespace

void InstanceCloser::operator()(TQEInstance* instance) const {
  std::default_delete<TQEInstance>()(instance);
}

}  // namespace tarquesh

KXStatus TQEDispatch(TQECreateRequest& request) {
  request.instance.reset();
  tarquesh::RegisterEngine();
  RETURN_IF_ERROR(tarquesh::CheckKernel());
  return kernel::AtDoor([&] { return tarquesh::TQECreateInstance(request); });
}

KXStatus TQEDispatch(TQESearchRequest& request) {
  request.results = {};
  request.total = 0;
  RETURN_IF_ERROR(tarquesh::CheckKernel());
  const KXStatus status = kernel::AtDoor([&] { return tarquesh::TQESearch(request); });
  request.instance->search = nullptr;
  return status;
}

void TQEFreeResults(TQEInstance& instance) { instance.results.clear(); }
