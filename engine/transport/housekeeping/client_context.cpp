#include "engine/transport/housekeeping/client_context.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <map>
#include <utility>

#include "engine/transport/end_point.h"
#include "engine/transport/served_connection.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/lasting.h"

namespace housekeeping {
namespace {

// In memory. Each line costs more than its text.
size_t SizeOf(const KXIni& configuration) {
  constexpr size_t kOfLine = 100;
  const std::string text = kernel::IniToText(configuration);
  return text.size() + kOfLine * static_cast<size_t>(std::ranges::count(text, '\n'));
}

// All states that clients hold, oldest first. When they take too much, those that take most go
// first, and of similar ones the oldest: people who have changed a layout are not sent away because
// somebody else writes megabytes.
struct HeldStates {
  using State = std::shared_ptr<const void>;
  struct Held {
    std::weak_ptr<const void> state;
    size_t size;
  };
  std::mutex lock;
  std::vector<Held> all;

  // Adds one, unless it is known, and gives back those that must go.
  std::vector<State> Add(const State& added, const KXIni& configuration);
};

std::vector<HeldStates::State> HeldStates::Add(const State& added, const KXIni& configuration) {
  constexpr size_t kMost = 100'000'000;
  const State current = HKSAcquireDataEnvironment();
  std::lock_guard guard(lock);
  std::erase_if(all, [](const Held& held) { return held.state.expired(); });
  if (std::ranges::any_of(all, [&](const Held& held) { return held.state.lock() == added; })) {
    return {};
  }
  size_t total = SizeOf(configuration);
  for (const Held& held : all) total += held.size;

  std::vector<State> going;
  if (total > kMost) {
    std::vector<Held> dearest = all;
    std::ranges::stable_sort(dearest, std::greater(),
                             [](const Held& held) { return std::bit_width(held.size); });
    for (const Held& held : dearest) {
      State state = held.state.lock();
      if (state == nullptr || state == current || total <= kMost) continue;
      going.push_back(std::move(state));
      total -= held.size;
    }
  }
  all.push_back({added, SizeOf(configuration)});
  return going;
}

}  // namespace

struct RequestParts::Waiting {
  std::mutex lock;
  std::vector<RequestParts*> requests;  // without those that are whole
  size_t size = 0;                      // of all together

  std::string_view LargestHost() const {
    std::map<std::string_view, size_t> sizes;
    for (const RequestParts* request : requests) sizes[request->host_] += request->bytes_.size();
    const auto size_of = [](const auto& host) { return host.second; };
    return std::ranges::max_element(sizes, {}, size_of)->first;
  }
};

RequestParts::Waiting& RequestParts::All() { return kernel::OfProcess<Waiting>(); }

KXStatus RequestParts::Add(std::string_view host, std::span<const uint8_t> part, bool is_last) {
  constexpr size_t kMostOfOne = 4'000'000, kMostOfAll = 16'000'000;
  constexpr int64_t kPatience = 3000;
  Waiting& all = All();
  std::lock_guard guard(all.lock);
  const int64_t now = kernel::SteadyMilliseconds();
  if (last_part_ == 0) all.requests.push_back(this);
  const bool made_room = last_part_ != 0 && bytes_.empty();
  last_part_ = now;
  host_ = host;
  if (made_room) return KXReportError(transport::kServerOutOfMemory);
  if (bytes_.size() + part.size() > kMostOfOne) return KXReportError(transport::kMessageTooLong);
  const bool is_full = all.size + part.size() > kMostOfAll;
  const std::string_view largest = is_full ? all.LargestHost() : host;
  for (RequestParts* const other : all.requests) {
    if (all.size + part.size() <= kMostOfAll) break;
    const bool has_most = other->host_ == largest && largest != host;
    if (!has_most && now - other->last_part_ < kPatience) continue;
    all.size -= std::exchange(other->bytes_, {}).size();
  }
  if (all.size + part.size() > kMostOfAll) return KXReportError(transport::kServerOutOfMemory);
  bytes_.insert(bytes_.end(), part.begin(), part.end());
  all.size += part.size();
  if (is_last) std::erase(all.requests, this);
  return 0;
}

bool RequestParts::HasBegun() const {
  std::lock_guard guard(All().lock);
  return last_part_ != 0;
}

void RequestParts::Clear() {
  Waiting& all = All();
  std::lock_guard guard(all.lock);
  std::erase(all.requests, this);
  last_part_ = 0;
  all.size -= std::exchange(bytes_, {}).size();
}

ClientContext& ClientContext::Of(COMConnection& client) {
  auto context = client.UserData<ClientContext>();
  if (context == nullptr) {
    context = std::make_shared<ClientContext>();
    client.SetUserData(context);
  }
  return *context;
}

void ClientContext::TakeEnvironment(COMConnection& client,
                                    std::shared_ptr<const HKSDataEnvironment> newest) {
  if (environment == newest) return;
  environment = std::move(newest);
  if (environment != nullptr) Hold(client, environment, environment->configuration);
}

void ClientContext::TakeSeen(COMConnection& client, const KXIni& configuration) {
  seen_configuration = configuration;
  const bool is_shared =
      environment != nullptr && configuration.text == environment->configuration.text;
  if (!is_shared) Hold(client, configuration.text, configuration);
}

void ClientContext::Hold(COMConnection& client, const State& state, const KXIni& configuration) {
  {
    std::lock_guard guard(lock_);
    std::erase_if(states_, [](const auto& known) { return known.expired(); });
    states_.push_back(state);
  }
  static HeldStates& held = kernel::OfProcess<HeldStates>();
  const std::vector<State> going = held.Add(state, configuration);
  if (going.empty() || client.AcceptedBy() == nullptr) return;
  for (const auto& connection : client.AcceptedBy()->Connections()) {
    const auto context = connection->UserData<ClientContext>();
    if (context != nullptr &&
        std::ranges::any_of(going, [&](const State& old) { return context->Holds(old); })) {
      connection->Close();
    }
  }
}

bool ClientContext::Holds(const State& state) {
  std::lock_guard guard(lock_);
  return std::ranges::any_of(states_, [&](const auto& known) { return known.lock() == state; });
}

}  // namespace housekeeping
