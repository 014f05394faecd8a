// The engines and servers that a program has. Engines stand on the framework, so it knows none of
// them by name: it is handed this list. The real one is catalogue::Everything().
#pragma once

#include <functional>
#include <vector>

#include "engine/framework/base/engine_client.h"

namespace transport {
class EndPoint;
}

struct UFCatalogue {
  struct Engine {
    uint32_t number = 0;
    std::function<KXStatus(UFEngineInformation&)> information;
    std::function<KXStatus(UFEngineCreate&)> create;
  };
  using Server = std::function<KXStatus(transport::EndPoint&)>;

  std::vector<Engine> engines = {};  // by ascending number
  std::vector<Server> servers = {};  // in the order of their registration
};

// Stops at the first failure.
[[nodiscard]] inline KXStatus UFRegisterServers(const UFCatalogue& catalogue,
                                                transport::EndPoint& end_point) {
  for (const UFCatalogue::Server& server : catalogue.servers) RETURN_IF_ERROR(server(end_point));
  return 0;
}
