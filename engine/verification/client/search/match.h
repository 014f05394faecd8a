// A match as the engine sent it, and what the client makes of it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/datafiles/records/data_ref.h"
#include "engine/format/formatted_address.h"
#include "engine/framework/base/entry_details.h"
#include "engine/verification/client/protocol/result_message.h"

namespace search_client {

inline constexpr uint16_t kFullConfidence = 9, kDoubtfulConfidence = 5;

// How far a search came. The letter says nothing of how sure that is: R with confidence 0 is a
// refusal. Of each pair from K on, the second letter is for an address that has a postcode.
enum class MatchCode : char {
  kNotSearched = 'A',
  kBlank = 'B',
  kNoMatch = 'K',
  kAmbiguous = 'M',
  kAmbiguousWithPostcode = 'N',
  kPartial = 'O',
  kPartialWithPostcode = 'P',
  kFull = 'Q',
  kFullWithPostcode = 'R',
};

enum class AddressAction : uint16_t { kNone = 0, kEnhanced = 2, kReformatted = 3 };
enum class PostcodeAction : uint16_t { kNone = 0, kKept = 1, kAdded = 2, kCorrected = 3 };

// The address that was found, or the one that its mail is forwarded to.
struct FinalAddress {
  std::vector<LL2DataRef> references;  // by which its extra data are found
  std::optional<KXFAddr> lines;
  std::vector<std::string> suppression_items;  // "GBRMOR,2"
};

}  // namespace search_client

struct SLCMatch : protocol::Match {
  search_client::MatchCode code = search_client::MatchCode::kNoMatch;
  search_client::AddressAction address_action = search_client::AddressAction::kNone;
  search_client::PostcodeAction postcode_action = search_client::PostcodeAction::kNone;
  std::string postcode;
  std::vector<protocol::UnusedItem> joined;  // input that the engine has put into the record
  std::string retained_premise;     // an unused number, for an address whose premises are unknown
  std::vector<uint32_t> positions;  // of its levels, ascending

  search_client::FinalAddress address;
  std::optional<LL2Data> forwarding_data;
  bool forwards_abroad = false;
  search_client::FinalAddress forwarding;

  // For the framework.
  std::string text;
  std::vector<UFUnusedInput> unused_input;
  std::vector<UFMatchInformation> information;

  bool HasRecord() const { return !data.objects.empty(); }
  bool WasFound() const { return code > search_client::MatchCode::kNoMatch; }
  bool IsFull() const { return code >= search_client::MatchCode::kFull; }
  // A batch search returns its refusals too.
  bool IsAccepted() const { return WasFound() && confidence > 0; }
  bool IsAddress() const { return IsFull() && confidence > 0; }
};

namespace search_client {

// Sets the bits, and lowers the confidence to the cap unless the mask holds one of them.
inline void SLCFlagWithCap(uint32_t mask, uint32_t& word, uint32_t bits, uint16_t cap,
                           uint16_t& confidence) {
  word |= bits;
  if ((mask & bits) == 0 && confidence > cap) confidence = cap;
}

}  // namespace search_client
