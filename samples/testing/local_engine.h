// The shortest way through the engine for tests and benchmarks: the installation that the
// environment variable KXWSERVE names, one of its data maps, an address in its data.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/format/formatter.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/transport/transport.h"

namespace samples {

inline constexpr char kLanguage[] = "044";

// The engine's servers inside this process, and what a client learns from them.
struct Engine {
  transport::OwnedEndPoint servers;
  transport::OwnedConnection connection;
  housekeeping::OwnedClient housekeeping;
  std::shared_ptr<const HKCDataDetails> installed;
};
[[nodiscard]] KXStatus StartEngine(Engine& engine);

// One data map, ready to format its addresses. It must go before the engine.
struct Country {
  std::shared_ptr<const HKDataMap_t> map;
  std::shared_ptr<AddenzaClient> addenza;
  std::shared_ptr<FMTInstance> formatter;
};
[[nodiscard]] KXStatus OpenCountry(const Engine& engine, const HKDataMap_t& map, Country& country);

struct Address {
  UFElementData data;
  LL2DataRef reference;  // by which its extra data are found
};
// The first address that has the words; `found` stays empty when there is none.
[[nodiscard]] KXStatus FindAddress(const Country& country, const std::string& words,
                                   std::optional<Address>& found);

}  // namespace samples
