// How the model finds its server, takes the lock and loads, and how it lets go again.
#include <algorithm>
#include <utility>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/servers.h"
#include "apps/zelsetup/model/texts.h"
#include "engine/format/addenza/addenza_server.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "gui/framework/base/app_common.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/comms/comms_client.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

using namespace zelsetup;

namespace {

constexpr uint16_t kLocalConnections = 10;

// Puts a failure into the error log with its context and hands back what Report returns, so a
// caller can return it directly.
KXStatus Restate(KXStatus status, gui::TextId context) {
  return CErrorLog::Instance().Report(status, gui::Text(context));
}

// What the engine has found wrong with the installed data first, such as a file without any.
std::string CauseOfMissingData(HKCClient* client) {
  // Empty when the engine has no fault to report, so the caller can append the result to its
  // warning in any case.
  HKCGetFaults request{client};
  HKCDispatch(request);
  if (request.faults.empty()) return {};
  const auto& [code, detail] = request.faults.front();
  return "\n\n" + gui::Text(text::kCauseOfFailure, KXErrorText(code) + (" (" + detail + ")"));
}

void ShowServerInDetails(const std::string& server) {
  const std::string heading = gui::Text(text::kServerDetail);
  CAppCommon::Instance().SetDetail(heading, heading, server.c_str());
}

}  // namespace

// The order matters: the settings name the servers, the chosen server gives the text, and the lock
// is settled before that text is joined with the others, since overriding a lock reads the text
// anew. Options and data maps come last because they are loaded from the joined result.
KXStatus CCfgConfiguration::Open(const std::string& program_file) {
  // With servers elsewhere the editor does without its own.
  const KXStatus local_status = StartLocalServers();
  try {
    ReadProgramSettings(program_file);
    SharedConnection connection;
    // Leaves the connection null when the editor is to use its own servers; ConnectServer then
    // makes one.
    RETURN_IF_ERROR(ChooseServer(connection));
    KXStatus status = ConnectServer(connection);
    // Why they did not start, such as a damaged file, says more than that nobody answers.
    if (status != 0 && local_status != 0 && !IsClientServer()) status = local_status;
    // An editor that started without the text would replace the file by its first save.
    if (status == 0) status = remote_.Open(std::move(connection));
    if (status != 0) return Restate(status, text::kCannotInitialiseClientServer);

    RETURN_IF_ERROR(AcquireLock());
    RETURN_IF_ERROR(BeginWithServedText());
    // Removes a preview section that came with the served text, before the settings are linked to
    // it.
    remote_.DeleteSection(kPreviewSection);
    program_settings_.LinkAbove(remote_);
    // Read a second time, now that the served configuration is linked to the program's own
    // settings.
    CAppCommon::Instance().ReadOverrides(program_settings_);
  } catch (const COrvoException& failure) {
    return failure.Code();
  }

  if (const KXStatus status = LoadGeneralOptions(); status != 0) {
    return Restate(status, text::kCannotGetOptions);
  }
  saved_options_ = options;
  RETURN_IF_ERROR(RefreshDataMaps());
  // An editor without any data set has nothing to show, so this counts as a failure although
  // server and text are in order.
  if (data_sets_.empty()) {
    Restate(kNoCountries, text::kNoConfiguredCountries);
    Warn(gui::Text(text::kNoConfiguredCountries) + CauseOfMissingData(remote_.Client()));
    return kNoCountries;
  }
  // Drops what was reported on the way to a successful start, such as local servers that failed
  // but were not needed.
  CErrorLog::Instance().Clear();
  return 0;
}

KXStatus CCfgConfiguration::StartLocalServers() {
  try {
    // Held in a local variable until both services are registered. If either fails, the end point
    // is given up and local_servers_ stays as it was.
    transport::OwnedEndPoint servers = CommsCreateServer(kLocalAddress, kLocalConnections);
    ThrowIfError(HKGInit(*servers), text::kCannotStartHousekeeping);
    ThrowIfError(DS2RegisterServer(*servers), text::kCannotStartAddenza);
    local_servers_ = std::move(servers);
    return 0;
  } catch (const COrvoException& failure) {
    return Restate(failure.Code(), text::kCannotStartLocalServers);
  }
}

void CCfgConfiguration::ReadProgramSettings(const std::string& program_file) {
  program_settings_.Open(program_file, kLayerReadOnly);
  program_settings_.SetMode(IniMode::kLoad);
  SectionKeys keys(*program_settings_.GetIni(), kDefaultSection);
  // A time-out that the settings do not mention is passed on as 0.
  SetCommsTimeouts(static_cast<uint32_t>(keys.Number("ConnectionTimeout", 0)),
                   static_cast<uint32_t>(keys.Number("TransactionTimeout", 0)));
  servers_ = keys.List("ServerAddress");
  CAppCommon::Instance().ReadOverrides(program_settings_);
}

// Begins with the local address as the only server and replaces it when servers are listed and one
// answers. Each return with 0 leaves server_address_ among the addresses of files_, which
// ServedFile relies on.
KXStatus CCfgConfiguration::ChooseServer(SharedConnection& connection) {
  server_address_ = kLocalAddress;
  reached_servers_ = {server_address_};
  files_ = {{.address = server_address_}};
  if (servers_.empty()) return 0;

  ShowServerInDetails(gui::Text(text::kStandaloneMode));
  // A ServerAddress that is present but blank means the local servers as well. It differs from a
  // missing one only in that the details show stand-alone mode.
  std::erase(servers_, "");
  if (servers_.empty()) return 0;

  CErrorLog& log = CErrorLog::Instance();
  CfgServerQuery query = QueryServers(servers_);
  // A server that was not asked might have the newest text, so the answers of the others are not
  // used.
  if (query.threads_not_started > 0) {
    return log.Report(kThreadNotStarted,
                      gui::Text(text::kThreadsNotStarted, query.threads_not_started));
  }
  if (query.best_connection == nullptr) {
    const std::string help = gui::Text(text::kCheckServer, kernel::Join(servers_, ", "));
    log.ShowErrorDialog(gui::Text(text::kNoServerReached) + "\r\n\r\n" + help, true, 0,
                        &query.errors);
    return kGivenUp;
  }

  connection = std::move(query.best_connection);
  server_address_ = query.best_address;
  files_ = std::move(query.files);
  reached_servers_.clear();
  for (size_t i = 0; i < files_.size(); ++i) {
    // Texts and files have the same order, and a null text marks a server that did not answer. The
    // lock is later written only to the addresses collected here.
    if (query.texts[i].text) reached_servers_.push_back(files_[i].address);
  }
  RETURN_IF_ERROR(JoinConfigurations(query.texts));
  // The editor goes on with those that answered and only tells the user about the rest.
  if (reached_servers_.size() < servers_.size()) {
    log.ShowErrorDialog(gui::Text(text::kOtherServersFailed, server_address_), true, 0,
                        &query.errors);
  }
  if (!kernel::EqualNoCase(server_address_, kLocalAddress)) ShowServerInDetails(server_address_);
  return 0;
}

// What only one of the servers has is shown, and goes to all of them with the first save.
KXStatus CCfgConfiguration::JoinConfigurations(const std::vector<KXIni>& texts) {
  bool found = false;
  // The position of the served file is also that of its text.
  const size_t served = &ServedFile() - files_.data();
  // The served text is the base, so where servers contradict each other the newest one's value is
  // shown, and the others add only what it lacks.
  others_ = kernel::IniCopy(texts[served]);
  RETURN_IF_ERROR(TakeInChanges(files_[served], texts[served], others_, found));
  for (size_t i = 0; i < files_.size(); ++i) {
    if (i == served || !texts[i].text) continue;
    RETURN_IF_ERROR(TakeInChanges(files_[i], texts[i], others_, found));
  }
  for (SharedFile& file : files_) {
    // A server that did not answer is compared later with what the others say now. If Orders is in
    // this text and is then deleted, it is deleted there too, while a layout that only that server
    // has is taken for new.
    if (!file.seen) file.reached = kernel::IniCopy(others_);
  }
  return 0;
}

SharedFile& CCfgConfiguration::ServedFile() {
  // The result of the search is not checked, so server_address_ must be in files_, in exactly the
  // same spelling.
  return *std::ranges::find(files_, server_address_, &SharedFile::address);
}

KXStatus CCfgConfiguration::BeginWithServedText() {
  const KXIni& served = remote_.ServedText();
  // Without listed servers JoinConfigurations has not run, and the served text is all there is.
  if (!others_.text) others_ = kernel::IniCopy(served);
  bool found = false;
  // The served text may have changed since the query: the lock has been written, and others may
  // have saved.
  RETURN_IF_ERROR(TakeInChanges(ServedFile(), served, others_, found));
  RETURN_IF_ERROR(KeepOwnKeys(ServedFile(), served, others_));
  RETURN_IF_ERROR(remote_.SetPrivateCopy(others_));
  // From here on the shared configuration, what the others say and the private copy agree, so the
  // editor starts with no renames and no changes outstanding.
  common_ = kernel::IniCopy(others_);
  renames_.clear();
  lacks_changes_of_others_ = false;
  return 0;
}

// A connection that is handed over is kept.
KXStatus CCfgConfiguration::ConnectServer(SharedConnection& connection) const {
  const KXStatus status = connection != nullptr ? 0 : ConnectTo(server_address_, connection);
  return status == 0 ? 0 : Restate(status, text::kCannotStartConnection);
}

// The server may have been restarted since the editor last spoke to it.
KXStatus CCfgConfiguration::KeepConnected() {
  // An existing connection is no proof that the server is still there, so it is asked. If it does
  // not answer, the same address is connected to again; no other server is chosen.
  if (Connection() != nullptr && COMDispatch(COMCheckIdle{Connection()}) == 0) return 0;
  SharedConnection connection;
  RETURN_IF_ERROR(ConnectServer(connection));
  return remote_.Reconnect(std::move(connection));
}

KXStatus CCfgConfiguration::AcquireLock() {
  if (!IsLocked(remote_.PrivateCopy())) {
    // A file that cannot be written can still be looked at.
    const KXStatus status = WriteLock(true);
    if (status != 0) Warn(DescribeUnwrittenFile(status, text::kOnlyForViewing));
    return 0;
  }
  if (!MayOverrideLock()) return kGivenUp;

  // The other editor may have saved, or ended, while the question was up.
  RETURN_IF_ERROR(remote_.Reopen());
  // The lock has gone in the meantime, so it is taken in the ordinary way and this time written.
  if (!IsLocked(remote_.PrivateCopy())) return AcquireLock();
  // The file already says TRUE, so nothing is written. Marking the lock as held makes ReleaseLock
  // clear it at the end.
  lock_held_ = true;
  return 0;
}

bool CCfgConfiguration::MayOverrideLock() const {
  // Without a hook to ask the user, the answer is no.
  return hooks.confirm && hooks.confirm(gui::Text(text::kOverrideLock));
}

// The result is that of the server that the editor works with.
KXStatus CCfgConfiguration::WriteLock(bool locked) {
  KXStatus result = 0;
  bool written = false;
  for (const std::string& address : reached_servers_) {
    const KXStatus status = WriteLockOn(address, locked);
    if (address == server_address_) result = status;
    if (status == 0) written = true;
  }
  // One server with the lock is enough for it to count as held, even if the editor's own server
  // failed, so that it is released there later. If none could be written, lock_held_ stays as it
  // was.
  if (!written) return result;
  lock_held_ = locked;
  return result;
}

void CCfgConfiguration::TakeLockAgain() {
  KXIni current;
  // Without a readable text there is no telling who has the lock, so it is left alone.
  if (lock_held_ || FetchCurrentText(current) != 0) return;
  if (!IsLocked(current) || MayOverrideLock()) (void)WriteLock(true);
}

KXStatus CCfgConfiguration::ReleaseLock() { return lock_held_ ? WriteLock(false) : 0; }

KXStatus CCfgConfiguration::Shutdown() {
  // Lives until the end of the method, so a server that hangs cannot hold up the release of the
  // lock and the closing for the full time-out.
  const transport::Watch watch = WatchServer();
  ReleaseLock();
  // Also when the release failed, so that a second call does not try it again.
  lock_held_ = false;
  // The current mapping and layout are let go before the lists are emptied, so that neither
  // pointer outlives its object.
  current_mapping_ = nullptr;
  current_layout_ = nullptr;
  mappings_.clear();
  data_sets_.clear();
  // Closed before the local end point, which in stand-alone mode is the other side of this
  // connection.
  remote_.Close();

  // Moved out of the member, so a second call finds null and returns 0.
  const transport::OwnedEndPoint servers = std::move(local_servers_);
  const KXStatus status = servers != nullptr ? COMDispatch(COMCloseEndPoint{servers.get()}) : 0;
  return status == 0 ? 0 : Restate(status, text::kCannotShutDownComms);
}
