/*
 * Exchanges configuration text and data set records with a server through the housekeeping client.
 * Opening connects, reads the served text and attaches a private copy as the settings layer, so
 * edits stay local until a save writes a configuration back. Selecting a data mapping attaches a
 * second layer with the settings of its base set. The selected record lives inside the details
 * last fetched, so the selection is dropped whenever those details are replaced or released.
 */
#include "apps/zelsetup/model/hkc_remote.h"

#include <utility>

#include "apps/zelsetup/model/section_keys.h"
#include "engine/settings/settings.h"
#include "kernel/text/text.h"

namespace {

// A server goes on serving what it read last, so it is made to read its file first.
KXStatus FetchServerText(HKCClient* client, KXIni& current) {
  RETURN_IF_ERROR(HKCDispatch(HKCRefresh{client}));
  HKCGetServerConfig get{.client = client};
  RETURN_IF_ERROR(HKCDispatch(get));
  current = std::move(get.configuration);
  return 0;
}

}  // namespace

// Filters a copy of the list, so the base set's own record is unchanged.
HKHSetList zelsetup::ListedAdditionalSets(const HKHDataSet& base) {
  HKHSetList listed = base.additional;
  std::erase_if(listed, [](const HKHDataSet* set) {
    return (set->contents & HKHDataSet::kSuppressionData) != 0;
  });
  return listed;
}

// The connection is taken by value, so Reopen can pass the member that Close resets. As Close
// comes first, a failed connection leaves the remote closed.
KXStatus CHkcRemote::Open(zelsetup::SharedConnection connection) {
  Close();
  RETURN_IF_ERROR(Reconnect(std::move(connection)));
  return SetPrivateCopy(served_);
}

// The text is prepared in a local first, so a failure leaves the present copy attached and intact.
KXStatus CHkcRemote::SetPrivateCopy(const KXIni& configuration) {
  KXIni copy = configuration;
  RETURN_IF_ERROR(KXIniCopyText(copy));
  copy_ = std::move(copy);
  Attach(&copy_);
  return 0;
}

// No private copy is made or attached, and neither the details nor the selection are taken over.
void CHkcRemote::OpenBeside(const CHkcRemote& other) {
  Close();
  connection_ = other.connection_;
  client_ = other.client_;
  served_ = other.served_;
}

void CHkcRemote::Close() {
  // Must precede the release of the details, which hold the selected record.
  SelectNothing();
  CIniEnv::Close();
  served_ = copy_ = {};
  details_.reset();
  client_.reset();
  connection_.reset();
}

KXStatus CHkcRemote::Reopen() {
  // The name is copied because Open releases the record it comes from.
  const std::string selected = selected_ != nullptr ? selected_->name : "";
  RETURN_IF_ERROR(Open(connection_));
  return selected.empty() ? 0 : SelectDataMapByName(selected);
}

// FetchServerText assigns its result as its last step, and the members follow after that, so an
// error on the way changes none of them.
KXStatus CHkcRemote::Reconnect(zelsetup::SharedConnection connection) {
  HKCCreateClient create{.connection = connection.get()};
  RETURN_IF_ERROR(HKCDispatch(create));
  RETURN_IF_ERROR(FetchServerText(create.client.get(), served_));
  client_ = std::move(create.client);
  connection_ = std::move(connection);
  return 0;
}

KXStatus CHkcRemote::FetchCurrentText(KXIni& current) { return FetchServerText(Client(), current); }

KXStatus CHkcRemote::ReadServerKey(const char* section, const char* prefix, const char* key,
                                   Lines& lines) {
  KXIni current;
  RETURN_IF_ERROR(FetchCurrentText(current));
  // A null section or prefix is looked up as an empty one.
  lines =
      zelsetup::SectionKeys(current, kernel::OrEmpty(section), kernel::OrEmpty(prefix), 0).All(key);
  return 0;
}

KXStatus CHkcRemote::SaveToServer(const KXIni& configuration) {
  KXIni before;
  // If the old text cannot be fetched, saving still goes ahead, but there is nothing to put back
  // should the server refuse the new one.
  const bool was_usable = FetchCurrentText(before) == 0;
  return Replace(was_usable ? &before : nullptr, configuration);
}

KXStatus CHkcRemote::ReplaceServedText(const KXIni& configuration) {
  // A copy is needed, since Replace overwrites served_ with the new text before it is done.
  const KXIni before = served_;
  return Replace(&before, configuration);
}

KXStatus CHkcRemote::Replace(const KXIni* before, const KXIni& configuration) {
  // The write does not refresh, so that the fetch below makes the server read the file and its
  // status tells whether it accepts it. If the write itself fails, nothing is put back.
  RETURN_IF_ERROR(HKCDispatch(
      HKCWriteServerConfig{.client = Client(), .configuration = configuration, .refresh = false}));
  const KXStatus status = FetchCurrentText(served_);
  // No program starts on a file that the server refuses, not even the editor that could mend it.
  if (status != 0 && before != nullptr) {
    (void)HKCDispatch(
        HKCWriteServerConfig{.client = Client(), .configuration = *before, .refresh = true});
  }
  // The caller gets the error of the refused text, even when the old one was restored
  // successfully.
  return status;
}

KXStatus CHkcRemote::GetDataMaps(const HKHDataMaps** maps) {
  HKCGetDataDetails get{.client = Client()};
  RETURN_IF_ERROR(HKCDispatch(get));
  // The selected record would go with the details that hold it.
  if (get.details != details_) SelectNothing();
  // When the client hands out the same details again, the selection is still valid and stays.
  details_ = std::move(get.details);
  *maps = &details_->maps;
  return 0;
}

KXStatus CHkcRemote::CollectBaseDataSets(std::vector<zelsetup::SharedDataSet>& sets) {
  const HKHDataMaps* maps = nullptr;
  RETURN_IF_ERROR(GetDataMaps(&maps));
  for (const HKHDataSet& set : details_->sets) {
    // Each pointer shares ownership of the whole details while pointing at one set, so the set
    // outlives a later change of details_. The sets are appended to what the caller has.
    if (set.kind == HKHDataSet::kBase) sets.emplace_back(details_, &set);
  }
  return 0;
}

CIniEnv::Lines CHkcRemote::ListDataMaps() {
  Lines lines;
  const HKHDataMaps* maps = nullptr;
  if (GetDataMaps(&maps) != 0) return lines;
  for (const HKDataMap_t& map : *maps) {
    // Mappings without a named base set are left out; a failed fetch gives an empty list.
    if (map.base == nullptr || map.base->name.empty()) continue;
    std::string& line = lines.emplace_back(map.name + "," + map.description + "," + map.base->name);
    for (const HKHDataSet* set : map.additional) line += "+" + set->name;
  }
  return lines;
}

KXStatus CHkcRemote::GetDataSetInfo(const std::string& path, zelsetup::SharedDataSet& set) {
  HKCInfoFromPath info{.client = Client(), .path = path};
  RETURN_IF_ERROR(HKCDispatch(info));
  set = info.set;
  return 0;
}

KXStatus CHkcRemote::GetDataSetSettings(const HKHDataSet& set, KXIni& settings) const {
  HKCGetDataSetSettings get{.client = Client(), .name = set.name};
  RETURN_IF_ERROR(HKCDispatch(get));
  settings = std::move(get.settings);
  return 0;
}

void CHkcRemote::SelectNothing() {
  selected_ = nullptr;
  mapping_layer_.Detach();
}

// The record is marked as selected last, so a failure leaves nothing selected. It must belong to
// details_, as just its address is kept.
KXStatus CHkcRemote::SelectDataMap(const HKDataMap_t& map) {
  SelectNothing();
  if (map.base == nullptr) return housekeeping::kUnknownDataSet;
  RETURN_IF_ERROR(GetDataSetSettings(*map.base, mapping_text_));
  mapping_layer_.Attach(&mapping_text_);
  selected_ = &map;
  return 0;
}

// If the mappings cannot be fetched, the earlier selection stays. Since an unknown name also
// returns 0, callers need GetSelectedDataMap to tell whether it was found.
KXStatus CHkcRemote::SelectDataMapByName(const std::string& name) {
  const HKHDataMaps* maps = nullptr;
  RETURN_IF_ERROR(GetDataMaps(&maps));
  for (const HKDataMap_t& map : *maps) {
    if (kernel::EqualNoCase(map.name, name)) return SelectDataMap(map);
  }
  SelectNothing();
  return 0;
}

// Uses the additional sets unfiltered, unlike ListedAdditionalSets. With nothing selected the
// section is the one for an empty list.
std::string CfgSettingsSectionOf(const CHkcRemote& remote) {
  std::vector<std::string> additional;
  if (const HKDataMap_t* map = remote.GetSelectedDataMap()) {
    for (const HKHDataSet* set : map->additional) additional.push_back(set->name);
  }
  return settings::DataMapSection(additional);
}
