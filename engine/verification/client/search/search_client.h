// The door of the search client: engine 3, which verifies addresses in batch, and engine 4, which
// does so while somebody waits. It sends the tokens of an address to the matching engine and makes
// final addresses of the reply. README.md follows a search through its files.
//
// In batch there is always exactly one match, whose letter says how far the search came (match.h).
// Interactive searches give one address, a list to choose from, or nothing.
#pragma once

#include "engine/framework/base/engine_client.h"

namespace search_client {

// Types of UFMatchInformation. Numbers that are missing here belong to certified processing by a
// supplementary engine; their entries are there, but empty.
struct Information {
  static constexpr uint32_t kPostcode = 0;
  static constexpr uint32_t kMatchCode = 1;
  static constexpr uint32_t kMatchFlags = 2, kElementFlags = 3, kDetailFlags = 4;
  static constexpr uint32_t kAddressAction = 5, kPostcodeAction = 6;
  static constexpr uint32_t kConfidence = 7;
  static constexpr uint32_t kPosition = framework::kKeyPositionInformation;
  static constexpr uint32_t kVerifyLevel = framework::kVerifyLevelInformation;
  // A count, and so many texts "name,value" behind it. They come twice: for the address, then for
  // the one that it forwards to.
  static constexpr uint32_t kSuppressionCount = 24, kSuppressionItem = 25;
  static constexpr uint32_t kAddenzaCount = 26, kAddenzaItem = 27;
};

}  // namespace search_client

[[nodiscard]] KXStatus SLCDispatch(UFEngineInformation& request);
[[nodiscard]] KXStatus SLCDispatch(UFEngineCreate& request);
