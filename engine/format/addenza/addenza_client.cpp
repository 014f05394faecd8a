#include "engine/format/addenza/addenza_client.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>

#include "engine/format/addenza/addenza_wire.h"
#include "engine/format/addenza/builtin/builtin_sets.h"
#include "engine/format/country_rules.h"
#include "engine/transport/transport.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

constexpr KXStatus kKernelNotStarted = -2901;
constexpr KXStatus kServerFailed = -2906;
constexpr KXStatus kUnknownSet = -2908;
constexpr KXStatus kNothingToComplete = -2911;

// All sets of a data map: first those that the server answers, then the built-in ones, then those
// that settings define.
struct KnownSets {
  std::vector<AddenzaSetDef> definitions;
  size_t served = 0, builtin = 0;
};

// What a client has in common with the sets that it makes.
struct Server {
  COMConnection* connection;
  std::shared_ptr<const DDFInstance> settings;

  // The reader is for the reply, if the message has one.
  KXStatus Ask(uint32_t code, const ByteWriter& request, const char* failure,
               const std::function<bool(ByteReader&)>& read = {}) const;
  KXStatus GetSets(uint32_t code, const ByteWriter& request, const char* failure,
                   const HKDataMap_t& map, KnownSets* sets) const;
};

KXStatus Server::Ask(uint32_t code, const ByteWriter& request, const char* failure,
                     const std::function<bool(ByteReader&)>& read) const {
  std::optional<bool> readable;
  KXStatus status = COMDispatch(COMTransact{.connection = connection,
                                            .code = code,
                                            .parameter = code == DC2Transaction::kLookup
                                                             ? DC2Transaction::kLookupParameter
                                                             : DC2Transaction::kParameter,
                                            .bytes = request.View(),
                                            .reply = [&](COMConnection&, const COMMessage& reply) {
                                              if (read == nullptr || readable) return 0;
                                              ByteReader in(reply.bytes);
                                              readable = read(in);
                                              return 0;
                                            }});
  if (status == 0 && read != nullptr && !readable.value_or(false)) {
    status = transport::kMalformedMessage;
  }
  if (status == 0) return 0;
  KXReportError(status, failure);
  KXReportError(kServerFailed, failure);
  const bool says_why = code == DC2Transaction::kOpen || transport::IsConnectionLost(status);
  return says_why ? status : kServerFailed;
}

KXStatus Server::GetSets(uint32_t code, const ByteWriter& request, const char* failure,
                         const HKDataMap_t& map, KnownSets* sets) const {
  std::vector<AddenzaSetDef>& definitions = sets->definitions;
  KXStatus status = Ask(code, request, failure,
                        [&](ByteReader& in) { return ReadSetList(in, map, &definitions); });
  if (status != 0) return status;
  std::erase_if(definitions, [&](const AddenzaSetDef& set) {
    return HKHFindDataSet(set.code, HKHDataSet::kAddenza, map) == nullptr;
  });
  sets->served = definitions.size();
  DC2AddBuiltinSets(map, definitions);
  sets->builtin = definitions.size() - sets->served;
  return settings != nullptr ? DC2AddSettingsSets(*settings, map, definitions) : 0;
}

// The address as the server wants to know it.
AddressKey DescribeAddress(std::span<const AddenzaLookupKey> keys) {
  const AddenzaLookupKey& first = keys.front();
  AddressKey address{.positions = {first.positions.begin(), first.positions.end()},
                     .sub_item = first.sub_item,
                     .selection = first.selection};
  for (const AddenzaLookupKey& key : keys) {
    if (key.reference != nullptr) address.references.push_back(*key.reference);
  }
  if (const LL2Object* unplaced = AddressOf(keys).FindObject(datafiles::kUnplaced)) {
    for (const LL2Level& level : unplaced->levels) {
      if (level.tags.empty()) continue;
      const std::string& text = level.tags.front().sTagData;
      if (!format::MailboxNumber(text).empty()) address.mailboxes.push_back(text);
    }
  }
  return address;
}

// Checks the code of a set that a caller wants to open or close.
KXStatus CheckCode(const std::string& code, bool found) {
  constexpr size_t kLongestCode = 9;
  if (code.size() > kLongestCode) {
    return KXReportError(kUnknownSet, "DC2: Addenza set code too large");
  }
  if (found) return 0;
  return KXReportError(kUnknownSet, "DC2: Unable to locate Addenza set '" + code + "'");
}

}  // namespace
}  // namespace addenza

using addenza::BuiltinSet;
using addenza::KnownSets;
using addenza::Server;

class DC2Handle final : public AddenzaSets {
 public:
  DC2Handle(Server server, const HKDataMap_t& map) : server_(std::move(server)), map_(map) {}
  ~DC2Handle() override;

  KXStatus Create(const std::string& language);
  std::span<const AddenzaSetDef> Definitions() const override { return known_.definitions; }
  KXStatus List() override;
  KXStatus Open(const std::string& code) override;
  KXStatus Close(const std::string& code) override;
  bool IsOpen(const std::string& code) const override;
  KXStatus Lookup(std::span<const AddenzaLookupKey> keys, bool suppression,
                  std::span<const AddenzaSetResult>* results) override;

 private:
  struct OpenSet {
    std::string code;
    const AddenzaSetDef* definition = nullptr;
    bool served = false;
    const BuiltinSet* builtin = nullptr;  // answers the set or, if it is served, completes it
    std::shared_ptr<void> kept = {};      // see AddenzaComputeRequest
  };

  // Finds the set with the code among those known.
  bool Bind(OpenSet& set) const;
  std::vector<OpenSet>::const_iterator FindOpen(const std::string& code) const;
  // Binds an open set after a LIST, which may have brought or taken the server's set of its code.
  bool BindAgain(OpenSet& set) const;
  // Sends a message about the handle or one of its sets.
  KXStatus Tell(uint32_t message, const char* failure, const std::string* code = nullptr) const;
  KXStatus OpenAtServer(const OpenSet& set) const {
    return Tell(DC2Transaction::kOpen, "DC2: Error in OPEN transaction", &set.code);
  }
  KXStatus CloseAtServer(const OpenSet& set) const {
    return Tell(DC2Transaction::kClose, "DC2: Error in CLOSE transaction", &set.code);
  }

  void AnswerHere(std::span<const AddenzaLookupKey> keys);
  KXStatus AskServer(std::span<const AddenzaLookupKey> keys, bool suppression);
  void Complete(std::span<const AddenzaLookupKey> keys);

  const Server server_;
  const HKDataMap_t& map_;
  std::optional<uint32_t> number_;  // by which the server knows this handle
  KnownSets known_;
  std::vector<OpenSet> open_;
  std::vector<AddenzaSetResult> results_;
  std::deque<AddenzaSetDef> suppression_;  // the sets that answered besides those known
};

DC2Handle::~DC2Handle() {
  if (!number_) return;
  (void)kernel::AtDoor([&] {
    return Tell(DC2Transaction::kDestroy, "DC2: Error during DESTROY transaction. Ignoring");
  });
}

KXStatus DC2Handle::Create(const std::string& language) {
  ByteWriter request;
  addenza::WriteMapRequest({.map = map_.name, .language = language}, request);
  const KXStatus status = server_.Ask(DC2Transaction::kCreate, request,
                                      "DC2: Error during CREATE transaction", [&](ByteReader& in) {
                                        const uint32_t number = in.U32();
                                        if (in.Ok()) number_ = number;
                                        return in.Ok();
                                      });
  return status == 0 ? List() : status;
}

KXStatus DC2Handle::Tell(uint32_t message, const char* failure, const std::string* code) const {
  ByteWriter request;
  request.U32(*number_);
  if (code != nullptr) request.Text(*code);
  return server_.Ask(message, request, failure);
}

KXStatus DC2Handle::List() {
  return kernel::AtDoor([&]() -> KXStatus {
    ByteWriter request;
    request.U32(*number_);
    KnownSets known;
    RETURN_IF_ERROR(server_.GetSets(DC2Transaction::kList, request,
                                    "DC2: Error during LIST transaction", map_, &known));
    known_ = std::move(known);
    results_.clear();
    for (auto set = open_.begin(); set != open_.end();) {
      set = BindAgain(*set) ? set + 1 : open_.erase(set);
    }
    return 0;
  });
}

bool DC2Handle::Bind(OpenSet& set) const {
  const std::vector<AddenzaSetDef>& all = known_.definitions;
  auto found = std::ranges::find_if(
      all, [&](const AddenzaSetDef& entry) { return kernel::EqualNoCase(entry.code, set.code); });
  if (found == all.end()) return false;
  const auto place = static_cast<size_t>(found - all.begin());
  set.definition = &*found;
  set.served = place < known_.served;
  set.builtin = nullptr;
  if (set.served) {
    set.builtin = addenza::FindCompletion(*found);
  } else if (place < known_.served + known_.builtin) {
    set.builtin = addenza::FindBuiltinSet(found->code);
  }
  return true;
}

bool DC2Handle::BindAgain(OpenSet& set) const {
  const bool was_served = set.served;
  const bool known = Bind(set);
  const bool served = known && set.served;
  if (was_served && !served) CloseAtServer(set);  // reported; the set has left the server's list
  return served && !was_served ? OpenAtServer(set) == 0 : known;
}

std::vector<DC2Handle::OpenSet>::const_iterator DC2Handle::FindOpen(const std::string& code) const {
  return std::ranges::find_if(
      open_, [&](const OpenSet& set) { return kernel::EqualNoCase(set.code, code); });
}

bool DC2Handle::IsOpen(const std::string& code) const { return FindOpen(code) != open_.end(); }

KXStatus DC2Handle::Open(const std::string& code) {
  return kernel::AtDoor([&]() -> KXStatus {
    OpenSet set{.code = code};
    RETURN_IF_ERROR(addenza::CheckCode(code, Bind(set)));
    if (IsOpen(code)) return 0;
    set.code = set.definition->code;  // the server minds the case
    if (set.served) {
      RETURN_IF_ERROR(OpenAtServer(set));
    }
    open_.push_back(std::move(set));
    return 0;
  });
}

KXStatus DC2Handle::Close(const std::string& code) {
  return kernel::AtDoor([&]() -> KXStatus {
    const auto set = FindOpen(code);
    RETURN_IF_ERROR(addenza::CheckCode(code, set != open_.end()));
    if (set->served) {
      RETURN_IF_ERROR(CloseAtServer(*set));
    }
    open_.erase(set);
    return 0;
  });
}

KXStatus DC2Handle::Lookup(std::span<const AddenzaLookupKey> keys, bool suppression,
                           std::span<const AddenzaSetResult>* results) {
  *results = {};
  results_.clear();
  suppression_.clear();
  if (keys.empty()) return 0;
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("DC2: Unable to allocate results");
    AnswerHere(keys);
    const bool served = std::ranges::any_of(open_, &OpenSet::served);
    if (served || suppression) {
      RETURN_IF_ERROR(AskServer(keys, suppression));
      Complete(keys);
    }
    *results = results_;
    return 0;
  });
}

void DC2Handle::AnswerHere(std::span<const AddenzaLookupKey> keys) {
  for (OpenSet& set : open_) {
    if (set.served) continue;
    AddenzaSetResult& result = results_.emplace_back();
    result.set = set.definition;
    if (set.builtin != nullptr) {
      addenza::AnswerBuiltinSet(*set.builtin, keys, set.kept, result);
    } else {
      addenza::DC2SettingsSetResult(addenza::AddressOf(keys), result);
    }
  }
}

KXStatus DC2Handle::AskServer(std::span<const AddenzaLookupKey> keys, bool suppression) {
  addenza::LookupMessage message{
      .handle = *number_, .suppression = suppression, .address = addenza::DescribeAddress(keys)};
  for (const OpenSet& set : open_) {
    if (!message.open_sets.empty()) message.open_sets += ',';
    message.open_sets += set.code;
  }
  ByteWriter request;
  addenza::WriteLookup(message, request);

  bool known = true;
  auto find = [&](std::string_view code) -> const AddenzaSetDef& {
    OpenSet set{.code = std::string(code)};
    if (Bind(set)) return *set.definition;
    known = known && suppression;
    return suppression_.emplace_back(AddenzaSetDef{.code = std::move(set.code)});
  };
  const KXStatus status =
      server_.Ask(DC2Transaction::kLookup, request, "DC2: Error in LOOKUP transaction",
                  [&](ByteReader& in) { return addenza::ReadResults(in, find, &results_); });
  if (status != 0) return status;
  return known ? 0 : KXReportError(addenza::kUnknownSet, "DC2: Unable to locate returned set");
}

void DC2Handle::Complete(std::span<const AddenzaLookupKey> keys) {
  for (OpenSet& set : open_) {
    if (!set.served || set.builtin == nullptr) continue;
    auto result = std::ranges::find(results_, set.definition, &AddenzaSetResult::set);
    if (result != results_.end()) {
      addenza::AnswerBuiltinSet(*set.builtin, keys, set.kept, *result);
    } else {
      KXReportError(addenza::kNothingToComplete, "DC2: Unable to locate addenza server result");
    }
  }
}

class DC2Client final : public AddenzaClient {
 public:
  explicit DC2Client(Server server) : server_(std::move(server)) {}

  KXStatus CreateSets(const HKDataMap_t& map, const std::string& language,
                      std::unique_ptr<AddenzaSets>* sets) override {
    return kernel::AtDoor([&] {
      KXAllocating what("DC2: Unable to allocate handle");
      auto handle = std::make_unique<DC2Handle>(server_, map);
      const KXStatus status = handle->Create(language);
      if (status == 0) *sets = std::move(handle);
      return status;
    });
  }

  KXStatus DescribeSets(const HKDataMap_t& map, const std::string& language,
                        std::vector<AddenzaSetDef>* sets) override {
    return kernel::AtDoor([&] {
      ByteWriter request;
      addenza::WriteMapRequest({.map = map.name, .language = language}, request);
      KnownSets known;
      const KXStatus status = server_.GetSets(DC2Transaction::kInternalList, request,
                                              "Error during INTLST transaction", map, &known);
      if (status == 0) *sets = std::move(known.definitions);
      return status;
    });
  }

 private:
  const Server server_;
};

KXStatus DC2Dispatch(DC2CreateClient& request) {
  static std::once_flag once;
  if (KXStartCount() == 0) return addenza::kKernelNotStarted;
  return kernel::AtDoor([&] {
    std::call_once(once, [] {
      KXRegisterLibrary("KXDC2LD", "2.40", ":71 :1.131-");
      KXGenRegister();
    });
    KXAllocating what("DC2: Unable to allocate client instance");
    Server server{.connection = request.connection, .settings = request.settings};
    const KXStatus status =
        server.Ask(DC2Transaction::kInitialise, {}, "DC2: Failure during server initialisation");
    if (status == 0) request.client = std::make_shared<DC2Client>(std::move(server));
    return status;
  });
}
