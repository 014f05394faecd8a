// What both ends of a connection have in common: its address, its counters, and what server modules
// keep with it for its client.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/types.h"

namespace transport {

class EndPoint;

inline constexpr std::string_view kLocalPrefix = "KXLOCAL:";

template <typename T>
inline char user_data_key = 0;

}  // namespace transport

class COMConnection {
 public:
  virtual ~COMConnection();
  COMConnection(const COMConnection&) = delete;
  COMConnection& operator=(const COMConnection&) = delete;

  // Bytes that one message can carry here; larger results are cut into several messages.
  virtual uint32_t maxPayload() const = 0;

  bool Connected() const { return !closed_.load(std::memory_order_acquire); }
  // How the last transaction ended, or why the connection was closed.
  [[nodiscard]] KXStatus LastError() const { return last_error_.load(std::memory_order_relaxed); }
  // With its prefix, e.g. "KXTCPIP:10.0.0.7:1777"; for the server the address of its client.
  std::string Address() const { return std::string(prefix_) + PlainAddress(); }
  std::string PlainAddress() const;  // without the prefix
  // As the other side was first known: for a client over TCP its numbers. A later name comes from
  // whoever keeps that client's name server, so a filter must go by this.
  const std::string& NumericAddress() const { return numeric_address_; }
  bool InProcess() const { return prefix_ == transport::kLocalPrefix; }
  // 1 and up for the connections that an end point accepted, 0 for a client's own.
  uint32_t Number() const { return number_; }
  // The end point whose servers answer here; none for a client's own.
  virtual transport::EndPoint* AcceptedBy() const { return nullptr; }
  // For a handler: since when its request waits, in milliseconds of the steady clock.
  virtual int64_t AskedAt() const { return 0; }

  // What a server module keeps for this client, found by its type; none before it was set. It is
  // destroyed when it is replaced and when the connection ends, newest first, without any lock.
  // Setting the same object again empties the slot.
  template <typename T>
  std::shared_ptr<T> UserData() const {
    return std::static_pointer_cast<T>(FindUserData(&transport::user_data_key<T>));
  }
  template <typename T>
  void SetUserData(std::shared_ptr<T> data) {
    StoreUserData(&transport::user_data_key<T>, std::move(data));
  }

  // For transports that learn more about the other side; without the prefix.
  void SetAddress(std::string address);

  uint64_t BytesReceived() const { return received_.load(std::memory_order_relaxed); }
  uint64_t BytesSent() const { return sent_.load(std::memory_order_relaxed); }

 protected:
  COMConnection(std::string_view prefix, std::string address, uint32_t number);
  void ClearUserData();

  mutable std::mutex lock_;        // guards address, user data and what subclasses say
  const std::string_view prefix_;  // of a row of the transports' table
  const uint32_t number_;
  std::atomic<bool> closed_ = false;
  std::atomic<KXStatus> last_error_ = 0;
  std::atomic<uint64_t> received_ = 0;
  std::atomic<uint64_t> sent_ = 0;

 private:
  struct Slot {
    const void* key;
    std::shared_ptr<void> data;
  };
  std::shared_ptr<void> FindUserData(const void* key) const;
  void StoreUserData(const void* key, std::shared_ptr<void> data);

  const std::string numeric_address_;
  std::string address_;
  std::vector<Slot> user_data_;
};
