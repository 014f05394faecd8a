// A desktop program's connection to engine servers, in this process or over TCP. Failures are
// thrown as COrvoException.
#pragma once

#include "engine/transport/transport.h"

class CCommsClient {
 public:
  CCommsClient() = default;
  explicit CCommsClient(const char* address) { CCommsClient::Connect(address); }
  // These two use a connection that stays its owner's.
  explicit CCommsClient(COMConnection* connection) : connection_(connection) {}
  CCommsClient(const CCommsClient& other) : connection_(other.connection_) {}
  CCommsClient& operator=(const CCommsClient&) = delete;
  virtual ~CCommsClient() = default;

  // Does nothing while a connection is held.
  virtual void Connect(const char* address = nullptr);
  virtual void Disconnect();
  COMConnection* Handle() const { return connection_; }

 private:
  transport::OwnedConnection owned_;
  COMConnection* connection_ = nullptr;
};

// No address stands for the servers of this process.
transport::OwnedConnection CommsConnect(const char* address);
// Its handlers run in the threads of their clients.
transport::OwnedEndPoint CommsCreateServer(const char* address, uint16_t connections);
inline void CommsClose(transport::OwnedConnection& connection) { connection.reset(); }
// In milliseconds, for all later connections; 0 leaves one to the transport.
void SetCommsTimeouts(uint32_t connect, uint32_t transaction);
