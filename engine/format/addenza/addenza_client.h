// The door of extra data: where grid references, meter numbers, barcodes and marks of an address
// come from. Most sets are asked of the server at the other end of a connection; some the client
// works out itself. Callers see no difference.
//
//   DC2CreateClient create{.connection = connection_.get()};
//   RETURN_IF_ERROR(DC2Dispatch(create));
//   std::unique_ptr<AddenzaSets> sets;
//   RETURN_IF_ERROR(create.client->CreateSets(map, "044", &sets));
//   RETURN_IF_ERROR(sets->Open("GBRGRD"));
//   LL2DataRef reference;
//   LL2BuildDataRef(address, reference);
//   const AddenzaLookupKey key{.data = &address, .reference = &reference};
//   std::span<const AddenzaSetResult> results;
//   return sets->Lookup({&key, 1}, false, &results);
//
// The data map must stay while its sets are used. What fails at the server gives -2906, but a
// set that cannot be opened gives the server's reason, and a lost connection the transport's.
#pragma once

#include <memory>

#include "engine/format/extra_data.h"
#include "engine/transport/connection.h"

struct DDFInstance;

struct DC2CreateClient {
  COMConnection* connection = nullptr;  // outlives the client and the sets that it makes
  // Of the data set that is searched. Without them there are no sets that settings define.
  std::shared_ptr<const DDFInstance> settings = {};

  std::shared_ptr<AddenzaClient> client = {};
};
[[nodiscard]] KXStatus DC2Dispatch(DC2CreateClient& request);
