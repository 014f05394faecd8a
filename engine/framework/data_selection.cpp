// Selecting a data map. The new selection is built aside and announced to the server, and only then
// takes the place of the old one: a failure leaves the instance as it was.
#include "engine/datafiles/scans/charmap.h"
#include "engine/format/addenza/addenza_client.h"
#include "engine/framework/base/search_wire.h"
#include "engine/framework/instance.h"
#include "engine/framework/layout_table.h"
#include "engine/settings/settings.h"

namespace framework {
namespace {

constexpr size_t kCodeLetters = 3;
constexpr size_t kLongestPoBoxWord = 31;

KXStatus Describe(const UFInstance& instance, std::string_view name, UFCountry* country) {
  HKCGetDataDetails installed{.client = instance.housekeeping.get()};
  RETURN_IF_ERROR(HKCDispatch(installed));
  const HKDataMap_t* map = HKHFindDataMap(name, installed.details->maps);
  if (map == nullptr || map->base == nullptr) return kNoDataMappings;

  const HKHDataSet& base = *map->base;
  *country = {.code = map->name,
              .name = base.name,
              .description = base.description.empty() ? base.name : base.description,
              .copyright = base.copyright,
              .directory = base.directory,
              .date_text = base.date_text,
              .date = base.date,
              .data_map = {installed.details, map}};
  return 0;
}

KXStatus OpenSettings(const UFInstance& instance, Selection& data) {
  HKCGetDataSetSettings described{.client = instance.housekeeping.get(), .name = data.country.name};
  RETURN_IF_ERROR(HKCDispatch(described));
  DDFCreateInstance create{.data = described.settings,
                           .overrides = instance.settings,
                           .overrideText = instance.section,
                           .language = instance.sLanguage};
  RETURN_IF_ERROR(DDFDispatch(create));
  data.settings = std::move(create.instance);
  return 0;
}

KXStatus OpenFormatter(const UFInstance& instance, Selection& data) {
  DC2CreateClient addenza{.connection = instance.connection.get(), .settings = data.settings};
  RETURN_IF_ERROR(DC2Dispatch(addenza));
  FMTCreateInstance create{.addenza = addenza.client,
                           .housekeeping = instance.housekeeping.get(),
                           .settings = data.settings,
                           .data_map = data.country.data_map,
                           .language = instance.sLanguage};
  RETURN_IF_ERROR(FMTDispatch(create));
  data.formatter = std::move(create.instance);
  return 0;
}

KXStatus ReadDataSettings(Selection& data) {
  std::vector<std::string> additional;
  for (const HKHDataSet* set : data.country.data_map->additional) additional.push_back(set->name);
  const DDFInstance* data_set = data.settings.get();
  RETURN_IF_ERROR(settings::Fetch(
      {.instance = data_set, .dataMap = settings::DataMapSection(additional)}, data.picklist));
  RETURN_IF_ERROR(settings::Fetch({data_set}, data.filters));
  RETURN_IF_ERROR(settings::Fetch({data_set}, data.habits));
  data.has_additional_sets = !additional.empty();

  const DDFCommonRecord& common = data.Common();
  data.bExpandRanges = common.expandRanges;
  data.bDataIncomplete = common.dataIncomplete;
  KXAllocating what("allocating PO box array");
  for (const DDFCommonRecord::POBoxType& type : common.poBoxTypes) {
    std::string& word = data.ppsPOBoxes.emplace_back(type.name.substr(0, kLongestPoBoxWord));
    LL2NormaliseText(word, datafiles::TextKind::kSearch);
  }
  return 0;
}

void ReadCountrySettings(const UFInstance& instance, Selection& data) {
  KXIni ini = instance.settings;
  const char* section = instance.section.c_str();
  KXIniSetKeyPrefix(ini, data.country.code.c_str());
  KXIniSetMode(ini, ini.mode | kIniPlainKeysToo);
  data.premise_under_unexpandable_range =
      !data.bExpandRanges && KXIniGetBool(ini, section, "PremiseUnderUnexpandableRange", false);
}

KXStatus AnnounceToServer(const UFInstance& instance, const Selection& data) {
  KXAllocating what("kxufapi.c::SelectCountry");
  ByteWriter body;
  wire::Write(wire::SelectMapping{data.country.code, instance.show_all_threshold,
                                  data.premise_under_unexpandable_range},
              body);
  return COMDispatch(COMTransact{.connection = instance.connection.get(),
                                 .code = wire::kSelectMapping,
                                 .parameter = wire::kVersion,
                                 .bytes = body.View()});
}

KXStatus SelectCountry(UFInstance& instance, UFSelectCountry& request) {
  auto data = std::make_unique<Selection>();
  KXStatus status = Describe(instance, request.map, &data->country);
  if (status == 0 && !request.describe_only) status = OpenSettings(instance, *data);
  if (status != 0) {
    return KXReportError(status, "Unable to set country to " + std::string(request.map));
  }
  request.country = data->country;
  if (request.describe_only) return 0;

  data->code = data->country.code.substr(0, kCodeLetters);
  RETURN_IF_ERROR(OpenFormatter(instance, *data));
  RETURN_IF_ERROR(LoadLayouts(instance, *data));
  RETURN_IF_ERROR(ReadDataSettings(*data));
  ReadCountrySettings(instance, *data);
  RETURN_IF_ERROR(AnnounceToServer(instance, *data));

  ReleaseEngine(instance);
  instance.final_address = instance.example = {};
  instance.data = std::move(data);
  return 0;
}

}  // namespace
}  // namespace framework

KXStatus UFDispatch(UFListDataSets& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [&](UFInstance& instance) {
    HKCGetDataDetails installed{.client = instance.housekeeping.get()};
    const KXStatus status = HKCDispatch(installed);
    request.details = std::move(installed.details);
    return status;
  });
}

KXStatus UFDispatch(UFSelectCountry& request) {
  return WithInstance(request, framework::Needs::kInstance, framework::SelectCountry);
}

KXStatus UFDispatch(UFCurrentCountry& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [&](UFInstance& instance) {
    request.country = instance.data != nullptr ? instance.data->country : UFCountry{};
    return 0;
  });
}
