// What the housekeeping server keeps for each of its clients, and how much all of that may take.
//
// A client works with the installation as it was when it connected or refreshed, and remembers the
// configuration that it has saved. Each such state is shared by all who have it, but there are as
// many as there were changes. When they take too much, some of their holders are sent away, and
// connect again.
#pragma once

#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/transport.h"

namespace housekeeping {

// A request that comes in parts. All that wait for their last part have little memory together.
// When another needs it, whoever sends nothing more for a while has to begin again, and so have
// those on the host that takes most: nobody can take it all.
class RequestParts {
 public:
  RequestParts() = default;
  ~RequestParts() { Clear(); }
  RequestParts(const RequestParts&) = delete;
  RequestParts& operator=(const RequestParts&) = delete;

  // With its last part it makes no more room for others until it is cleared.
  [[nodiscard]] KXStatus Add(std::string_view host, std::span<const uint8_t> part, bool is_last);
  bool HasBegun() const;
  std::span<const uint8_t> Bytes() const { return bytes_; }  // after the last part
  void Clear();

 private:
  struct Waiting;
  static Waiting& All();

  // Guarded by the lock of all.
  std::string host_;
  std::vector<uint8_t> bytes_;
  int64_t last_part_ = 0;  // steady milliseconds; 0 before the first
};

struct ClientContext {
  // Made at the first call for a client.
  static ClientContext& Of(COMConnection& client);

  // These two only while the client is served.
  void TakeEnvironment(COMConnection& client, std::shared_ptr<const HKSDataEnvironment> newest);
  void TakeSeen(COMConnection& client, const KXIni& configuration);

  std::shared_ptr<const HKSDataEnvironment> environment;
  KXIni seen_configuration;  // as the client has read or written it last
  RequestParts parts;

 private:
  using State = std::shared_ptr<const void>;
  void Hold(COMConnection& client, const State& state, const KXIni& configuration);
  bool Holds(const State& state);

  std::mutex lock_;  // guards what follows, which other threads ask for
  std::vector<std::weak_ptr<const void>> states_;
};

}  // namespace housekeeping
