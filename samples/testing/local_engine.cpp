/*
 * Runs the engine's servers and a client of them within one process, prepares one data map for
 * formatting, and finds an address in its data. StartEngine has to come first, because OpenCountry
 * uses its connection, its housekeeping client and the details of the installation. FindAddress
 * needs the finished country but reads the data files directly, and goes to the formatter only to
 * expand the runs. Each function returns the first status that is not 0.
 */
#include "samples/testing/local_engine.h"

#include "engine/catalogue/everything.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/format/addenza/addenza_client.h"
#include "engine/settings/settings.h"

namespace samples {

KXStatus StartEngine(Engine& engine) {
  COMOpenEndPoint open{.address = "KXLOCAL:", .in_callers_thread = true};
  RETURN_IF_ERROR(COMDispatch(open));
  engine.servers = std::move(open.end_point);
  RETURN_IF_ERROR(UFRegisterServers(catalogue::Everything(), *engine.servers));

  COMConnect connect{.address = "KXLOCAL:"};
  RETURN_IF_ERROR(COMDispatch(connect));
  engine.connection = std::move(connect.connection);

  HKCCreateClient create{.connection = engine.connection.get()};
  RETURN_IF_ERROR(HKCDispatch(create));
  engine.housekeeping = std::move(create.client);

  HKCGetDataDetails installed{.client = engine.housekeeping.get()};
  const KXStatus status = HKCDispatch(installed);
  // The details are handed over before the status is returned, so the caller gets whatever came
  // with it.
  engine.installed = installed.details;
  return status;
}

KXStatus OpenCountry(const Engine& engine, const HKDataMap_t& map, Country& country) {
  // Points to the one map but shares ownership of all the details, which therefore live as long as
  // the country.
  country.map = {engine.installed, &map};

  HKCGetDataSetSettings described{.client = engine.housekeeping.get(), .name = map.base->name};
  RETURN_IF_ERROR(HKCDispatch(described));
  DDFCreateInstance settings{.data = described.settings, .language = kLanguage};
  RETURN_IF_ERROR(DDFDispatch(settings));

  // The client and the formatter below work from the same settings instance.
  DC2CreateClient addenza{.connection = engine.connection.get(), .settings = settings.instance};
  RETURN_IF_ERROR(DC2Dispatch(addenza));
  country.addenza = addenza.client;

  FMTCreateInstance formatter{.addenza = country.addenza,
                              .housekeeping = engine.housekeeping.get(),
                              .settings = settings.instance,
                              .data_map = country.map,
                              .language = kLanguage};
  const KXStatus status = FMTDispatch(formatter);
  country.formatter = formatter.instance;
  return status;
}

KXStatus FindAddress(const Country& country, const std::string& words,
                     std::optional<Address>& found) {
  const HKHDataSet& base = *country.map->base;
  std::unique_ptr<LL2Search> search;
  KXStatus status = LL2Search::Open(base.file.c_str(), base.directory.c_str(), nullptr, &search);
  // After the first failure the loop adds nothing more, and the status of that failure is
  // returned.
  for (const HKHDataSet* set : country.map->additional) {
    if (status == 0) status = search->AddSet(set->file.c_str(), set->directory.c_str());
  }
  if (status != 0) return status;

  // A callback result other than 0 ends the scan and comes back from LL2Dispatch, which tells a
  // hit from a scan that ran out.
  constexpr KXStatus kEnough = 1;
  LL2ScanRequest scan{
      .search = search.get(), .kind = datafiles::ScanKind::kAddresses, .text = words};
  scan.callback = [&](const LL2ScanHit& hit) {
    found.emplace().data = *hit.data;
    return kEnough;
  };
  // A scan without a hit gives 0, so the caller sees success with found still empty.
  if (status = LL2Dispatch(scan); status != kEnough) return status;

  // Houses are stored in runs, such as 2 to 20, of which the words have chosen one.
  LL2BuildDataRef(found->data, found->reference);
  // Needs the reference built just before, which says which house of the run is meant.
  return FMTDispatch(FMTExpandRanges{
      .instance = country.formatter.get(), .data = &found->data, .reference = &found->reference});
}

}  // namespace samples
