// Making and closing an instance, and the requests that only read or set its fields.
#include "engine/framework/instance.h"

#include <algorithm>

#include "engine/transport/housekeeping/data_maps.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr char kModuleName[] = "KXUFWLD", kModuleVersion[] = "5.00";
constexpr char kModuleRevision[] = ":250 :1.300.1.40-";

constexpr uint32_t kUsualShowAll = 750, kLeastShowAll = 5, kMostShowAll = 1000;

// The objects by which entries are sorted where the data set's own order does not hold.
using namespace datafiles;
// Has no place for kName, unlike the three orders below.
constexpr uint16_t kSagoraOrder[] = {kOrganisation, kPremise, kStreet, kPoBox, kPlace, kPostcode};
constexpr uint16_t kFirstListOrder[] = {kPlace,        kStreet,   kPremise, kPoBox,
                                        kOrganisation, kPostcode, kName};
constexpr uint16_t kOrganisationOrder[] = {kOrganisation, kPlace,    kStreet, kPremise,
                                           kPoBox,        kPostcode, kName};
constexpr uint16_t kCombinedOrder[] = {kStreet, kOrganisation, kPremise, kPoBox,
                                       kPlace,  kPostcode,     kName};

// The engine is asked before the mode, so dwTDMode counts for typedown alone. There, organisation
// mode governs every list, but combined mode only those of the base search. Whatever matches no
// case, such as a list below the crude one in another search, gets the data set's order. That last
// result is a view into the picklist record and must not outlive it; the others are static.
std::span<const uint16_t> SortOrderOf(const UFInstance& instance) {
  const uint32_t mode = instance.options.dwTDMode;
  if (instance.dwCurrentEngineID == kSagoraEngine) return kSagoraOrder;
  if (!IsTypedown(instance)) {
    if (AtCrudeList(instance)) return kFirstListOrder;
  } else if (mode == kOrganisationMode) {
    return kOrganisationOrder;
  } else if (mode == kCombinedMode && IsPartOfBaseSearch(*instance.current, instance.tBase)) {
    return kCombinedOrder;
  }
  return instance.data->picklist->sortOrder;
}

// The result is borrowed from the selection. For engines that list like Sagora, the active
// layout's own lines win over the layout of the data. The latter is null until it has been loaded,
// so the result can be null too.
const FMTLayoutSpec* PicklistLayoutOf(const UFInstance& instance) {
  const Selection& data = *instance.data;
  if (!ListsLikeSagora(instance.dwCurrentEngineID)) return data.picklist_layout.get();
  const UFLayoutEntry& active = data.ActiveLayout();
  return (active.sagora_layout ? active.sagora_layout : data.sagora_layout).get();
}

// Needs settings, section and sLanguage to be filled in already. The prefix and the mode are set
// on a local copy, so the instance's view of the settings stays as the caller gave it.
void ReadSettings(UFInstance& instance) {
  KXIni ini = instance.settings;
  const char* section = instance.section.c_str();
  // Zero or a missing key means the usual 750; anything else is brought into 5 to 1000, so 3
  // becomes 5 and 5000 becomes 1000. A negative value turns into a huge unsigned one and ends at
  // 1000.
  const auto show_all = static_cast<uint32_t>(KXIniGetLong(ini, section, "ShowAllThreshold", 0));
  instance.show_all_threshold =
      show_all == 0 ? kUsualShowAll : std::clamp(show_all, kLeastShowAll, kMostShowAll);
  instance.bMultiElementLabels = KXIniGetBool(ini, section, "MultiElementLabels", false);

  // The language prefix holds for the lookups from here on, RestrictInitialPicklist included, but
  // not for the two above. The mode bit is added to those already set.
  KXIniSetKeyPrefix(ini, instance.sLanguage.c_str());
  KXIniSetMode(ini, ini.mode | kIniPlainKeysToo);
  // The run-time section goes first; an empty value there counts as none, and the instance's own
  // section is asked.
  auto text_of = [&](const char* key) {
    const std::string text = kernel::IniValue(ini, KXRunTimeSection(), key);
    return text.empty() ? kernel::IniValue(ini, section, key) : text;
  };
  // A letter or a digit would make addresses impossible to type.
  const char force = text_of("ForceAccept")[0];
  instance.cForceAccept = kernel::IsAlnum(force) ? '\0' : force;
  instance.sNoMatchesMessage = EntryText(text_of("NoMatchesMessage"));
  instance.restrict_initial_picklist = KXIniGetBool(ini, section, "RestrictInitialPicklist", false);
}

KXStatus UFConnect(UFInstance& instance, const std::string& address) {
  KXIni ini = instance.settings;
  auto timeout = [&](const char* key) {
    return static_cast<uint32_t>(KXIniGetLong(ini, instance.section.c_str(), key, 0));
  };
  return instance.connection.Open(*instance.catalogue, address, timeout("ConnectionTimeout"),
                                  timeout("TransactionTimeout"));
}

// The new client stays with the local request until its configuration has been fetched as well, so
// a failure of either call leaves instance.housekeeping untouched. Needs an open connection.
KXStatus OpenHousekeeping(UFInstance& instance) {
  HKCCreateClient create{.connection = instance.connection.get()};
  KXStatus status = HKCDispatch(create);
  HKCGetServerConfig server{.client = create.client.get()};
  if (status == 0) status = HKCDispatch(server);
  if (status != 0) return KXReportError(status, "Open Housekeeping API");
  instance.housekeeping = std::move(create.client);
  instance.server_configuration = server.configuration;

  // An override without data mappings is no error: there is nothing to replace. Otherwise the call
  // below goes through the client that was stored just above.
  if (!instance.server_override || !HKSHasDataMappings(*instance.server_override)) return 0;
  status = HKCDispatch(HKCReplaceDataMaps{.client = instance.housekeeping.get(),
                                          .mappings = *instance.server_override});
  return status != 0 ? KXReportError(status, "Open Server Configuration file") : 0;
}

// The order matters: ReadSettings uses the settings, section and language stored before it, the
// connection takes its timeouts from the same section, and housekeeping runs over that connection.
// On failure the instance is left half made for the caller to destroy.
KXStatus Initialise(UFInstance& instance, const UFCreateInstance& request) {
  instance.catalogue = request.catalogue;
  instance.dwStartupFlags = request.startup_flags;
  instance.progress = request.progress;
  if (!instance.progress) instance.progress = [](uint32_t, const char*, uint32_t) { return true; };
  instance.progress_interval = request.progress_interval;
  instance.settings = request.settings.text ? request.settings : kernel::IniFromText("");
  instance.section = request.section;
  instance.layout_configuration = request.layouts;
  instance.server_override = request.server_override;
  instance.sUnmatchedTextFormat = EntryText(request.unmatched_text_format);
  // Three digits with leading zeros, so 44 becomes "044". The same text is the key prefix in
  // ReadSettings and selects the locale.
  instance.sLanguage = kernel::Format("%03d", KXCurrentLanguage());
  ReadSettings(instance);

  instance.locale.reset(KXLocaleCreate());
  if (instance.locale == nullptr) return KXReportError(kOutOfMemory);
  RETURN_IF_ERROR(KXLocaleSelect(instance.locale.get(), instance.sLanguage.c_str()));
  RETURN_IF_ERROR(UFConnect(instance, request.server));
  return OpenHousekeeping(instance);
}

}  // namespace

// The instance goes first, since its members may still need the kernel while they are destroyed.
// The stop answers the KXKernelStart made when the instance was created.
void CloseInstance::operator()(UFInstance* instance) const {
  std::default_delete<UFInstance>()(instance);
  KXKernelStop(0);
}

// The null test must stay first, as the others look into the instance. A missing engine gives
// kNoSearch, whether or not data are selected.
KXStatus Check(const UFInstance* instance, Needs needs) {
  if (instance == nullptr) return KXReportError(kNotInitialised);
  if (needs == Needs::kData && instance->data == nullptr) return KXReportError(kOutOfSequence);
  if (needs == Needs::kEngine && instance->engine == nullptr) return KXReportError(kNoSearch);
  return 0;
}

// Needs selected data, which it does not check. The pointers are borrowed from the instance and
// its selection, so a context should be made anew for each operation and not kept across a change
// of data.
ListContext ListContextOf(const UFInstance& instance) {
  const Selection& data = *instance.data;
  const bool typedown = IsTypedown(instance);
  return {.formatter = data.formatter.get(),
          .settings = data.picklist.get(),
          .filters = data.filters.get(),
          .habits = data.habits.get(),
          .picklist_layout = PicklistLayoutOf(instance),
          .partial_layout = data.partial_layout.get(),
          .locale = instance.locale.get(),
          .code = data.code,
          .typedown = typedown,
          .verification = instance.dwCurrentEngineID == kVerificationEngine,
          .with_organisations = typedown && instance.options.dwTDMode == kCombinedMode,
          .search_flags = instance.search.dwSearchFlags,
          .expand_ranges = data.bExpandRanges,
          .premise_under_unexpandable_range = data.premise_under_unexpandable_range,
          .groups_names = data.has_additional_sets,
          .sort_order = SortOrderOf(instance),
          .po_box_types = data.ppsPOBoxes,
          .preferred_po_box_types = instance.steps.preferred_po_box_types,
          .unmatched_text_format = instance.sUnmatchedTextFormat,
          .base = &instance.tBase};
}

}  // namespace framework

KXStatus UFDispatch(UFCreateInstance& request) {
  using namespace framework;
  // Lets go of an earlier instance before a new one is started, and leaves the handle empty on
  // every failing path.
  request.instance.reset();
  if (request.catalogue == nullptr) return KXReportError(kNotInitialised);
  KXSetIniBaseName("");
  RETURN_IF_ERROR(KXKernelStart(kModuleName, kModuleVersion, kModuleRevision, kStartIniOptional,
                                nullptr, nullptr));

  // The kernel runs from here on, but no finished instance exists yet to stop it. Any failure
  // inside therefore has to reach the KXKernelStop below as a status.
  const KXStatus status = kernel::AtDoor([&]() -> KXStatus {
    KXRegisterLibrary(kModuleName, kModuleVersion, kModuleRevision);
    KXRegisterLibrary("UFTMPLD", "5.00", ":250 :1.1.1.2-");
    KXAllocating what("Failed to allocate instance");
    // Held with the default deleter, so a failed Initialise destroys the object and leaves the
    // kernel alone. With CloseInstance here, the kernel would be stopped twice.
    auto instance = std::make_unique<UFInstance>();
    RETURN_IF_ERROR(Initialise(*instance, request));
    request.instance.reset(instance.release());
    return 0;
  });
  if (status != 0) KXKernelStop(0);
  return status;
}

// Needs only an instance: before data are selected, the three handles that depend on them come
// back null and the request still succeeds.
KXStatus UFDispatch(UFHandles& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [&](UFInstance& instance) {
    const framework::Selection* data = instance.data.get();
    request.connection = instance.connection.get();
    request.server_configuration = instance.server_configuration;
    request.housekeeping = instance.housekeeping.get();
    request.data_settings = data != nullptr ? data->settings : nullptr;
    request.formatter = data != nullptr ? data->formatter.get() : nullptr;
    request.picklist_settings = data != nullptr ? data->picklist.get() : nullptr;
    return 0;
  });
}

// An empty text brings back the customer information of the active layout, see
// CustomerInformation.
KXStatus UFDispatch(const UFSetCustomerInfo& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [&](UFInstance& instance) {
    KXAllocating what("allocating customer number");
    instance.psCustomerInfo = request.text;
    return 0;
  });
}

// Reading leaves the mark as it is.
KXStatus UFDispatch(UFReplyStatus& request) {
  RETURN_IF_ERROR(Check(request.instance, framework::Needs::kInstance));
  request.mark = request.instance->reply_status;
  return 0;
}

// The mark only ever goes up here: 7 is stored as 1, and 0 leaves an earlier mark standing.
KXStatus UFDispatch(const UFSetReplyStatus& request) {
  RETURN_IF_ERROR(Check(request.instance, framework::Needs::kInstance));
  if (request.value != 0) request.instance->reply_status = 1;
  return 0;
}
