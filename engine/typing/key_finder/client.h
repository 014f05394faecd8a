// The door of the key-finder client, which asks the key-finder server of a connection for the
// addresses that have a telephone number or another key. Numbers are prepared first, with the
// requests of telephone.h. An instance belongs to one thread at a time.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/keyfinder/telephone.h"
#include "engine/transport/transport.h"

struct KFCInstance {
  COMConnection* connection = nullptr;
  uint32_t flags = 0;
  std::vector<LL2Data> matches = {};
};

// Opens the server's side for the data map that the connection has now. Letting the instance go
// destroys it with its matches.
struct KFCCreate {
  COMConnection* connection;  // must outlive the instance
  uint32_t flags = 0;
  KXIni configuration = {};  // for ExpandKeyfinderResults in the run-time section, or none

  std::unique_ptr<KFCInstance> instance = {};
};
[[nodiscard]] KXStatus KFCDispatch(KFCCreate& request);

// Adds what the server finds to the matches collected so far.
struct KFCSearch {
  KFCInstance* instance;
  std::string_view text;
  uint16_t flags = 0;
};
[[nodiscard]] KXStatus KFCDispatch(KFCSearch& request);

struct KFCFreeMatches {
  KFCInstance* instance;
};
[[nodiscard]] KXStatus KFCDispatch(KFCFreeMatches& request);

struct KFCGetMatches {
  KFCInstance* instance;

  std::vector<const LL2Data*> matches = {};  // the instance's, until it searches or frees them
};
[[nodiscard]] KXStatus KFCDispatch(KFCGetMatches& request);

// How many key-finder sets the connection's data map has; 0 without a connection.
struct KFCAvailability {
  COMConnection* connection;

  uint32_t count = 0;
};
[[nodiscard]] KXStatus KFCDispatch(KFCAvailability& request);
