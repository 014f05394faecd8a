// A layer of settings over a private copy of a server's configuration, which comes and goes through
// the housekeeping client. Nothing that is written into the layer leaves it before SaveToServer.
// A second layer holds what the base set of one selected data mapping says of itself.
//
// One thread at a time uses a remote and those that were opened beside it.
#pragma once

#include <memory>
#include <string>

#include "engine/transport/housekeeping/housekeeping_client.h"
#include "gui/framework/base/ini_env.h"

namespace zelsetup {

// Whatever was made on a connection keeps it, so that the model may connect anew at any time.
using SharedConnection = std::shared_ptr<COMConnection>;
// A record of a data set that keeps its companions alive.
using SharedDataSet = std::shared_ptr<const HKHDataSet>;

// The additional sets of a base set that people are shown: those without suppression data.
HKHSetList ListedAdditionalSets(const HKHDataSet& base);

}  // namespace zelsetup

class CHkcRemote : public CIniEnv {
 public:
  // Has the server read its file again, and takes a copy of that.
  [[nodiscard]] KXStatus Open(zelsetup::SharedConnection connection);
  // Shares the other's client and the text that it was served, for reading only.
  void OpenBeside(const CHkcRemote& other);
  void Close() override;
  // Starts afresh on the same connection; the selection stays.
  [[nodiscard]] KXStatus Reopen();
  // The same on another connection, but the private copy stays too. After a failure all is as it
  // was.
  [[nodiscard]] KXStatus Reconnect(zelsetup::SharedConnection connection);
  // Makes the private copy anew.
  [[nodiscard]] KXStatus SetPrivateCopy(const KXIni& configuration);

  COMConnection* Connection() const { return connection_.get(); }
  HKCClient* Client() const { return client_.get(); }
  const KXIni& PrivateCopy() const { return copy_; }
  // The configuration as it was when the remote last connected or saved. Nobody writes through it.
  const KXIni& ServedText() const { return served_; }

  // A copy of what the server's file says now.
  [[nodiscard]] KXStatus FetchCurrentText(KXIni& current);
  // The lines of one key there.
  [[nodiscard]] KXStatus ReadServerKey(const char* section, const char* prefix, const char* key,
                                       Lines& lines);
  // Replaces the server's file, and has the server read it. Should it refuse what it reads, it
  // gets its old file back.
  [[nodiscard]] KXStatus SaveToServer(const KXIni& configuration);
  // The same for a remote that has just been opened, and so knows what the file holds.
  [[nodiscard]] KXStatus ReplaceServedText(const KXIni& configuration);

  // The records stay valid as long as the details, which GetDataDetails then gives.
  [[nodiscard]] KXStatus GetDataMaps(const HKHDataMaps** maps);
  const std::shared_ptr<const HKCDataDetails>& GetDataDetails() const { return details_; }
  [[nodiscard]] KXStatus CollectBaseDataSets(std::vector<zelsetup::SharedDataSet>& sets);
  // "GBN,United Kingdom with names,GBR+GBRNAM" for each.
  Lines ListDataMaps();
  // The base set in a file of the server, installed or not.
  [[nodiscard]] KXStatus GetDataSetInfo(const std::string& path, zelsetup::SharedDataSet& set);

  // The record is one of GetDataMaps. The mapping layer gets the settings of its base set.
  [[nodiscard]] KXStatus SelectDataMap(const HKDataMap_t& map);
  // A name that the server does not list selects nothing, which is no failure.
  [[nodiscard]] KXStatus SelectDataMapByName(const std::string& name);
  const HKDataMap_t* GetSelectedDataMap() const { return selected_; }
  CIniEnv& MappingSettings() { return mapping_layer_; }
  // Any base set's settings, whatever is selected. Nobody writes through them.
  [[nodiscard]] KXStatus GetDataSetSettings(const HKHDataSet& set, KXIni& settings) const;

 private:
  void SelectNothing();
  // Should the server refuse the new text, it gets back what was there before.
  [[nodiscard]] KXStatus Replace(const KXIni* before, const KXIni& configuration);

  zelsetup::SharedConnection connection_;
  std::shared_ptr<HKCClient> client_;
  std::shared_ptr<const HKCDataDetails> details_;
  KXIni served_, copy_;
  const HKDataMap_t* selected_ = nullptr;
  KXIni mapping_text_;
  CIniEnv mapping_layer_;
};

// The section of the selected mapping in its base set's settings: "Base", "GBRNAM" or "Common".
std::string CfgSettingsSectionOf(const CHkcRemote& remote);
