// The numbers and bits that the framework, its engines and its callers exchange.
#pragma once

#include <cstdint>

namespace framework {

// Engines, by the numbers that callers and monikers know them by.
inline constexpr uint32_t kNoEngine = 0;
inline constexpr uint32_t kSingleLineEngine = 1;
inline constexpr uint32_t kTypedownEngine = 2;
inline constexpr uint32_t kBatchEngine = 3;
inline constexpr uint32_t kVerificationEngine = 4;
inline constexpr uint32_t kKeyFinderEngine = 5;
inline constexpr uint32_t kSagoraEngine = 8;
inline constexpr uint32_t kClassifyingEngine = 9;
// The two that match whole addresses.
constexpr bool Verifies(uint32_t engine) {
  return engine == kBatchEngine || engine == kVerificationEngine;
}
// Whose pick lists have the layout for Sagora.
constexpr bool ListsLikeSagora(uint32_t engine) {
  return engine == kSagoraEngine || engine == kClassifyingEngine;
}

// Flags of a pick-list entry.
namespace entry {

// Typedown's: what the text matched.
inline constexpr uint32_t kMatchedStreet = 0x1;
inline constexpr uint32_t kMatchedOrganisation = 0x2;
inline constexpr uint32_t kMatchedPoBox = 0x4;
inline constexpr uint32_t kMatchedName = 0x8;
inline constexpr uint32_t kDoubtful = 0x10;  // verification's: another one may be meant
inline constexpr uint32_t kHiddenStage1 = 0x100;

inline constexpr uint32_t kBaseAddress = 0x200;  // an address without a name ends here
inline constexpr uint32_t kAlteredData = 0x400;  // its record is not just that of its position
inline constexpr uint32_t kDontFormat = 0x800;   // the engine formats it
inline constexpr uint32_t kBottom = 0x1000;      // a final address: there is no step into it
inline constexpr uint32_t kCantSearch = 0x2000;  // the text fits it in a further way
inline constexpr uint32_t kCantSelect = 0x4000;
inline constexpr uint32_t kForced = 0x8000;  // accepted as typed
inline constexpr uint32_t kRange = 0x10000;
inline constexpr uint32_t kExpandedRange = 0x20000;    // one of the entries made of a range
inline constexpr uint32_t kResolvedRange = 0x40000;    // a member of its range is chosen
inline constexpr uint32_t kArtificialRange = 0x80000;  // a building that stands for its addresses
inline constexpr uint32_t kAliasMatch = 0x100000;
inline constexpr uint32_t kPostcodeRecode = 0x200000;
inline constexpr uint32_t kNoStreet = 0x400000;  // stands for the addresses without a street
inline constexpr uint32_t kFinal = 0x800000;
inline constexpr uint32_t kPerson = 0x1000000;  // has a name, or heads those who have
inline constexpr uint32_t kBorderingLocality = 0x2000000;
inline constexpr uint32_t kAddressLeaf = 0x4000000;
inline constexpr uint32_t kIncludesUserData = 0x8000000;
inline constexpr uint32_t kDummy = 0x10000000;       // the data do not know its premise
inline constexpr uint32_t kDummyPoBox = 0x20000000;  // offers the PO Box types
inline constexpr uint32_t kInformational = 0x40000000;
inline constexpr uint32_t kErrorMessage = 0x80000000;

// Entries that are no address.
inline constexpr uint32_t kSpecial = kNoStreet | kDummyPoBox | kInformational | kErrorMessage;

}  // namespace entry

// Flags of a search.
namespace search_flag {

inline constexpr uint32_t kFromMoniker = 0x01;
inline constexpr uint32_t kFlattened = 0x02;           // no grouping by premises
inline constexpr uint32_t kTypedInLines = 0x04;        // its terms are those of a prompt set
inline constexpr uint32_t kNoTabs = 0x10;              // a blank stands before an entry's postcode
inline constexpr uint32_t kKeepUnusedInput = 0x20;     // as the premise that the data lack
inline constexpr uint32_t kPreferLastTerm = 0x40;      // among the unused input
inline constexpr uint32_t kInformationEntries = 0x80;  // statuses become entries
inline constexpr uint32_t kAcceptAsTyped = 0x100;
inline constexpr uint32_t kExtraTextIsInput = 0x200;  // never taken for the street

}  // namespace search_flag

// Flags of an instance.
namespace startup_flag {

inline constexpr uint32_t kNoMatchEntries = 0x02;    // "No matches" and the like are always entries
inline constexpr uint32_t kLongStatusTexts = 0x04;   // those of texts.h
inline constexpr uint32_t kForHousekeeping = 0x10;   // handed to its client
inline constexpr uint32_t kNoStandardLayout = 0x20;  // an unknown layout's name is an error

}  // namespace startup_flag

// What a result count says about its list.
namespace hint {

inline constexpr uint32_t kTakeFirst = 0x1;
inline constexpr uint32_t kOneExactMatch = 0x2;
inline constexpr uint32_t kCanStepOut = 0x4;
inline constexpr uint32_t kFirstVerifyLevel = 0x8;  // and the four bits above it

}  // namespace hint

}  // namespace framework
