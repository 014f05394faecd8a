// The framework's results, and their texts in six languages. Those that tell the person what to do
// next ("No matches", "Continue typing") have level 1: they are answers, not errors.
#pragma once

#include "kernel/program/chains.h"
#include "kernel/types.h"

namespace framework {

inline constexpr KXStatus kFrameworkHandles = -4300;
inline constexpr KXStatus kNoServerGlue = -4302;
inline constexpr KXStatus kNoHousekeeping = -4303;
inline constexpr KXStatus kUnknownFunction = -4304;
inline constexpr KXStatus kCannotStepIn = -4306;
inline constexpr KXStatus kItemOutOfRange = -4307;
inline constexpr KXStatus kLayoutOutOfRange = -4308;
inline constexpr KXStatus kNotInitialised = -4309;
inline constexpr KXStatus kNoSearch = -4310;
inline constexpr KXStatus kEngineNotUsable = -4311;
inline constexpr KXStatus kSearchCancelled = -4312;
inline constexpr KXStatus kNoSuchLayout = -4313;
inline constexpr KXStatus kOnlyExactMatches = -4314;
inline constexpr KXStatus kNoDataAtLevel = -4315;
inline constexpr KXStatus kTypeOrShowAllForMore = -4316;
inline constexpr KXStatus kEngineCannotStepIn = -4317;
inline constexpr KXStatus kCannotStepOut = -4318;
inline constexpr KXStatus kWrongOption = -4319;
inline constexpr KXStatus kNotSupported = -4320;
inline constexpr KXStatus kOutOfSequence = -4321;
inline constexpr KXStatus kUnknownMonikerVersion = -4322;
inline constexpr KXStatus kUnknownMonikerType = -4323;
inline constexpr KXStatus kMonikerOfOtherEngine = -4324;
inline constexpr KXStatus kMonikerOfOtherCountry = -4325;
inline constexpr KXStatus kMonikerOfOtherRelease = -4326;
inline constexpr KXStatus kInvalidPromptSet = -4329;
inline constexpr KXStatus kMalformedMoniker = -4330;
inline constexpr KXStatus kTypeTooMany = -4332;
inline constexpr KXStatus kTypeOrShowAll = -4333;
inline constexpr KXStatus kNoMatches = -4334;
inline constexpr KXStatus kNotRecognised = -4335;
inline constexpr KXStatus kTypeForMore = -4336;
inline constexpr KXStatus kMonikerTooLong = -4337;
inline constexpr KXStatus kCancelledTooMany = -4338;
inline constexpr KXStatus kTypeOrShowAllForOrganisations = -4339;
inline constexpr KXStatus kTypeForOrganisations = -4340;
inline constexpr KXStatus kMonikerCheckFailed = -4341;
inline constexpr KXStatus kBlankMoniker = -4342;
inline constexpr KXStatus kSettingsConflict = -4343;
inline constexpr KXStatus kInvalidPromptValue = -4344;
inline constexpr KXStatus kPromptSetNotCreated = -4345;
inline constexpr KXStatus kPromptFieldNotSet = -4346;
inline constexpr KXStatus kUnknownPromptSpecifier = -4347;
inline constexpr KXStatus kNeighboursUnknown = -4360;
inline constexpr KXStatus kCannotFormatEntry = -4361;
inline constexpr KXStatus kNoDataMappings = -4362;
inline constexpr KXStatus kContinueTyping = -4370;

}  // namespace framework

// Null for a code of another module.
const char* USGMessageText(KXStatus code, uint16_t language);
uint16_t USGMessageLevel(KXStatus code);

// Here, so that whatever names a code also links its text and level.
inline const KXModuleTexts kFrameworkTexts(USGMessageText, USGMessageLevel);
