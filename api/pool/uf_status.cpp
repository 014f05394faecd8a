#include "api/pool/uf_status.h"

#include <bit>
#include <span>

#include "api/pool/server.h"
#include "api/zelcore.h"
#include "engine/format/formatted_address.h"
#include "engine/format/formatter.h"
#include "engine/format/layouts/layout.h"
#include "engine/framework/base/engine_client.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/base/messages.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/error.h"

namespace api {
namespace {

// Codes of single engines, which the library knows only through the framework.
constexpr KXStatus kVerificationTooMany = -8712, kSingleLineRemark = -8653;
constexpr KXStatus kBatchSupplementMissing = -12105;
constexpr KXStatus kFurtherMonikerErrors[] = {-4327, -4331};

constexpr uint32_t kMoreToType = KX_STATE_CONTINUE_TYPING | KX_STATE_ABOVE_THRESHOLD;

struct Meaning {
  KXStatus code;
  uint32_t flags = 0;
  KXStatus result = 0;
};
constexpr Meaning kMeanings[] = {
    {kVerificationTooMany, KX_STATE_TOO_MANY},
    {framework::kEngineFoundTooMany, KX_STATE_TOO_MANY},
    {framework::kContinueTyping, KX_STATE_TOO_MANY},
    {framework::kCancelledTooMany, KX_STATE_TOO_MANY},
    {framework::kVerificationTimedOut, KX_STATE_TIMED_OUT},
    {framework::kSingleLineTimedOut, KX_STATE_TIMED_OUT},
    {framework::kSearchCancelled, KX_STATE_CANCELLED},
    {framework::kTypedownCancelled, KX_STATE_CANCELLED},
    {framework::kTypeForMore, kMoreToType},
    {framework::kTypeOrShowAllForMore, kMoreToType},
    {framework::kTypeForOrganisations, kMoreToType},
    {framework::kTypeOrShowAllForOrganisations, kMoreToType},
    {framework::kTypeOrShowAll, KX_STATE_ABOVE_THRESHOLD},
    {framework::kTypeTooMany, KX_STATE_ABOVE_THRESHOLD | KX_STATE_TOO_MANY_TO_SHOW},
    {framework::kNoMatches},
    {framework::kNotRecognised},
    {framework::kNeighboursUnknown},
    {framework::kEngineCancelled},
    {kSingleLineRemark},
    {format::kOverflowed},
    {format::kTruncated},
    {format::kAddenzaSetFailed},
    {framework::kNoSuchLayout, 0, KX_ERR_BAD_LAYOUT},
    {framework::kNoDataMappings, 0, KX_ERR_DATA_UNAVAILABLE},
    {housekeeping::kOtherRelease, 0, KX_ERR_DATA_UNAVAILABLE},
    {framework::kBlankMoniker, 0, KX_ERR_BAD_MONIKER},
    {framework::kMonikerCheckFailed, 0, KX_ERR_BAD_MONIKER},
    {framework::kMonikerTooLong, 0, KX_ERR_BAD_MONIKER},
    {framework::kMalformedMoniker, 0, KX_ERR_BAD_MONIKER},
    {framework::kMonikerOfOtherCountry, 0, KX_ERR_BAD_MONIKER},
    {framework::kMonikerOfOtherEngine, 0, KX_ERR_BAD_MONIKER},
    {kFurtherMonikerErrors[0], 0, KX_ERR_BAD_MONIKER},
    {kFurtherMonikerErrors[1], 0, KX_ERR_BAD_MONIKER},
    {framework::kMonikerOfOtherRelease, 0, KX_ERR_MONIKER_EXPIRED},
    {framework::kUnknownMonikerType, 0, KX_ERR_MONIKER_EXPIRED},
    {framework::kUnknownMonikerVersion, 0, KX_ERR_MONIKER_EXPIRED},
};

struct BitPair {
  uint32_t theirs, ours;
};

uint32_t Translate(uint32_t flags, std::span<const BitPair> pairs) {
  uint32_t translated = 0;
  for (const auto& [theirs, ours] : pairs) {
    if ((flags & theirs) != 0) translated |= ours;
  }
  return translated;
}

}  // namespace

KXStatus MapStatus(KXStatus code, uint32_t* state_flags) {
  if (code >= 0) return 0;
  for (const Meaning& meaning : kMeanings) {
    if (meaning.code != code) continue;
    *state_flags |= meaning.flags;
    return meaning.result;
  }
  if (IsDataFileError(code)) return KX_ERR_DATA_UNAVAILABLE;
  return KXStatusLevel(code) > 0 ? 0 : code;
}

bool LacksEngine(KXStatus status) {
  return status == KX_ERR_ENGINE_UNAVAILABLE || status == KX_ERR_NO_COUNTRY_FILE ||
         status == kBatchSupplementMissing;
}

uint32_t ResultFlags(uint32_t entry_flags) {
  namespace entry = framework::entry;
  constexpr BitPair kPlain[] = {
      {entry::kAliasMatch, KX_RESULT_ALIAS},
      {entry::kPostcodeRecode, KX_RESULT_POSTCODE_RECODED},
      {entry::kBorderingLocality, KX_RESULT_BORDERING_LOCALITY},
      {entry::kDummyPoBox, KX_RESULT_PO_BOX_TYPES},
      {entry::kPerson, KX_RESULT_NAME},
      {entry::kInformational, KX_RESULT_INFORMATION},
      {entry::kErrorMessage, KX_RESULT_INFORMATION | KX_RESULT_WARNING},
      {entry::kDummy, KX_RESULT_INCOMPLETE},
      {entry::kIncludesUserData, KX_RESULT_USER_DATA},
      {entry::kArtificialRange, KX_RESULT_ARTIFICIAL_RANGE},
  };
  const bool bottom = (entry_flags & entry::kBottom) != 0;
  const bool selectable = (entry_flags & entry::kCantSelect) == 0;
  const bool range = (entry_flags & entry::kRange) != 0;

  uint32_t flags = Translate(entry_flags, kPlain);
  if (bottom && selectable && !range) flags |= KX_RESULT_FULL_ADDRESS;
  if (!bottom && selectable) flags |= KX_RESULT_CAN_STEP | KX_RESULT_MULTIPLE;
  if (range) flags |= KX_RESULT_MULTIPLE;
  if (range && !selectable) flags |= KX_RESULT_UNRESOLVED_RANGE;
  return flags;
}

uint32_t LineFlags(uint32_t formatted_flags) {
  constexpr BitPair kPairs[] = {
      {FMTLayoutLine::kHasNames, KX_LINE_NAME},
      {FMTLayoutLine::kHasElements, KX_LINE_ADDRESS},
      {FMTLayoutLine::kHasCodeText, KX_LINE_ANCILLARY},
      {FMTLayoutLine::kHasAddenza, KX_LINE_ADDENZA},
      {FMTLayoutLine::kHasUnplaced, KX_LINE_UNPLACED},
      {KXFAddr::kTruncated, KX_LINE_TRUNCATED},
      {KXFAddr::kOverflow, KX_LINE_OVERFLOW},
      {KXFAddr::kAddenzaFailed, KX_LINE_ADDENZA_FAILED},
      {KXFAddr::kAddenzaLookupFailed, KX_LINE_ADDENZA_UNAVAILABLE},
      {KXFAddr::kAddenzaEmpty, KX_LINE_ADDENZA_EMPTY},
  };
  return Translate(formatted_flags, kPairs);
}

uint32_t HintFlags(uint32_t hints, bool first_can_be_stepped_into) {
  namespace hint = framework::hint;
  const bool step = first_can_be_stepped_into;
  const BitPair pairs[] = {
      {hint::kCanStepOut, KX_STATE_CAN_STEP_OUT},
      {hint::kTakeFirst, step ? KX_STATE_STEP_IN_SAFE : KX_STATE_ACCEPT_SAFE},
      {hint::kOneExactMatch, step ? KX_STATE_STEP_IN_LIKELY : KX_STATE_ACCEPT_LIKELY},
  };
  return Translate(hints, pairs);
}

int32_t VerifyLevel(uint32_t hints) {
  constexpr uint32_t kFiveLevels = 0x1F;
  const uint32_t levels = hints / framework::hint::kFirstVerifyLevel & kFiveLevels;
  return levels == 0 ? KX_VERIFY_NONE : KX_VERIFY_VERIFIED + std::countr_zero(levels);
}

}  // namespace api
