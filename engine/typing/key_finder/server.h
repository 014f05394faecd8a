// The key finder on the server's side: opened for the data map of a connection, either by the
// matching engine, which then uses engine/indexes/keyfinder/key_finder.h, or by the messages of
// keyfinder_wire.h.
#pragma once

#include <span>
#include <vector>

#include "engine/indexes/keyfinder/key_finder.h"
#include "engine/transport/transport.h"

// The instance keeps the connection's mapping data until it is let go.
struct KFSCreate {
  COMConnection* connection;  // that is being served
  uint32_t flags = 0;
  std::span<const uint16_t> tag_values = {};
  std::span<const keyfinder::CacheRequest> cache_requests = {};

  keyfinder::OwnedInstance instance = {};
  std::vector<keyfinder::CacheResult> cache_results = {};
};
[[nodiscard]] KXStatus KFSDispatch(KFSCreate& request);

// Serves the messages 3401 to 3500.
[[nodiscard]] KXStatus KFSRegister(transport::EndPoint& end_point);
