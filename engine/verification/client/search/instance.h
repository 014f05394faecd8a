// What a search client holds. Only the files of this module include this.
#pragma once

#include <algorithm>
#include <memory>

#include "engine/tokeniser/tokeniser.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/search/client_settings.h"
#include "engine/verification/client/search/match.h"

namespace search_client {

// Bits of KXTraceFlags.
inline constexpr uint32_t kTraceSearches = 1, kTraceTokens = 2;

// What a retention pattern has cut out of the input.
struct RetainedPremise {
  struct Part {
    DDFElementCode element;
    std::string text;
  };

  const settings::PremiseRetention* pattern = nullptr;
  std::vector<Part> parts;  // each has become a token
  std::string text;         // was kept out of the search
};

// All that the end of a search forgets.
struct SearchState {
  bool has_tokens = false;
  uint32_t started = 0;  // tick at which the engine began
  RetainedPremise retained;
  bool fuzzy_street = false;  // a misspelt street type was mended

  // What the matches are made from, and made again for another layout: the engine's block, or
  // without one the single match that stands in for it.
  std::vector<uint8_t> block;
  bool has_block = false;
  std::optional<SLCMatch> placeholder;
  std::vector<uint32_t> looked_up;

  protocol::ResultMessage result;               // without its matches
  std::vector<SLCMatch> matches;                // the best first
  std::vector<protocol::UnusedItem> unmatched;  // the input that they lack, wherever it has gone
  bool list_mode = false;                       // they are a pick list, not a final address
  std::string doubt;  // why another address may be meant; known only while the engine traces

  bool HasFound() const { return std::ranges::any_of(matches, &SLCMatch::IsAccepted); }
  bool HasAddress() const { return std::ranges::any_of(matches, &SLCMatch::IsAddress); }
  bool IsOneAddress() const { return matches.size() == 1 && matches.front().IsAddress(); }
};

}  // namespace search_client

struct SLCInstance {
  SLCInstance() = default;
  SLCInstance(const SLCInstance&) = delete;
  SLCInstance& operator=(const SLCInstance&) = delete;
  ~SLCInstance();

  COMConnection* connection = nullptr;
  FMTInstance* formatter = nullptr;
  FMTLayoutSpec* layout = nullptr;
  search_client::ClientSettings settings;
  protocol::Agreement agreement;
  bool needs_supplement = false;  // the matching engine cannot search this data map
  uint32_t log = 0;
  std::unique_ptr<TOKInstance> tokeniser;

  protocol::SearchMessage request;  // of the last search
  ByteWriter bytes;                 // of the last message
  search_client::SearchState search;
  // Texts that the request takes for firms or buildings, or tries as such, wherever they stand.
  std::vector<std::string> firms;
  bool heeds_fields = true;  // or only those for names
  uint32_t begun = 0;        // tick at which the last request came
  uint32_t reports = 0;      // of the engine's progress, for all searches that a request has led to

  TOKTokenBlock& Block() const { return tokeniser->block; }
  std::vector<TOKToken>& Tokens() const { return tokeniser->block.tokens; }
  std::string_view TextOf(const protocol::UnusedItem& item) const {
    return item.text.empty() ? std::string_view(Tokens()[item.token].text) : item.text;
  }
  const tokeniser::Trace& TokenTrace() const { return tokeniser->trace; }
};
