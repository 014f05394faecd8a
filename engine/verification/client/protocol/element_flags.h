// The second flag word of a match, whose bits depend on the country. A name that is only an
// element, such as kTown, says that the address has this element and the input did not match it.
// The rules of a data set's RetainUnused may add bits of their own.
#pragma once

#include <cstdint>

// Holds the masks with which this word is written and tested, as two bits for several countries
// and a nested struct for each layout. A position has no meaning without its struct: 0x100 is an
// organisation in Gbr, a number in Lpg and a locality in Aus. The two general bits share
// 0x20000000, so the kind of search must tell them apart. Aug, Frx, Irl and Nzl give that position
// a meaning of their own as well, and whoever tests it there must know which one was meant.
struct ElementFlags {
  // In any country whose data set has a StreetTypeCheck.
  static constexpr uint32_t kStreetAmbiguous = 0x20000000;
  // When only the postcode is searched: it is a former one, and has been split.
  static constexpr uint32_t kRecodedToSeveral = 0x20000000;

  // Bits combine by OR: an address whose number and town were not matched has 0x1000 | 0x1000000 =
  // 0x1001000. The two names with Has are not of that kind and do not report a mismatch.
  struct Gbr {
    static constexpr uint32_t kOrganisation = 0x100;
    static constexpr uint32_t kOrganisationAbbreviated = 0x200;
    static constexpr uint32_t kDepartment = 0x400;
    static constexpr uint32_t kNumber = 0x1000;
    static constexpr uint32_t kBuilding = 0x2000;
    static constexpr uint32_t kFlat = 0x4000;
    static constexpr uint32_t kSubBuilding = 0x8000;
    static constexpr uint32_t kStreetName = 0x10000;
    static constexpr uint32_t kStreetType = 0x20000;
    static constexpr uint32_t kDependentName = 0x40000;
    static constexpr uint32_t kDependentType = 0x80000;
    static constexpr uint32_t kLocality = 0x100000;
    static constexpr uint32_t kDependentLocality = 0x200000;
    static constexpr uint32_t kHasOtherLocality = 0x400000;
    static constexpr uint32_t kTown = 0x1000000;
    static constexpr uint32_t kCounty = 0x2000000;
    static constexpr uint32_t kHasPostalCounty = 0x4000000;
    static constexpr uint32_t kPostcodeRecoded = 0x10000000;
  };

  // Apart from kPostcodeRecoded, which is 0x10000000 in both, the positions differ from those of
  // Gbr even where the names agree: kTown is 0x100000 here and 0x1000000 there.
  struct Lpg {
    static constexpr uint32_t kFlat = 0x10;
    static constexpr uint32_t kSubBuilding = 0x20;
    static constexpr uint32_t kNumber = 0x100;
    static constexpr uint32_t kBuilding = 0x200;
    static constexpr uint32_t kStreet = 0x1000;
    static constexpr uint32_t kLocality = 0x10000;
    static constexpr uint32_t kTown = 0x100000;
    static constexpr uint32_t kOtherTown = 0x200000;
    static constexpr uint32_t kCounty = 0x1000000;
    static constexpr uint32_t kPostcodeRecoded = 0x10000000;
  };

  // The general kStreetAmbiguous, 0x20000000, is left free here, so it can stand beside
  // kAmbiguous, which is a bit of its own. The barcode bits fill 0xF00000, one for each finding,
  // and are not a number to be shifted out.
  struct Aus {
    static constexpr uint32_t kGroupMatch = 0x10;
    static constexpr uint32_t kLocalityMatch = 0x20;
    static constexpr uint32_t kLocality = 0x100;
    static constexpr uint32_t kState = 0x200;
    static constexpr uint32_t kSecondarySwapped = 0x400;
    static constexpr uint32_t kBordering = 0x800;
    static constexpr uint32_t kStreetName = 0x1000;
    static constexpr uint32_t kStreetType = 0x2000;
    static constexpr uint32_t kStreetSuffix = 0x4000;
    static constexpr uint32_t kRescored = 0x8000;
    static constexpr uint32_t kNumber = 0x10000;
    static constexpr uint32_t kBuilding = 0x20000;
    static constexpr uint32_t kLevel = 0x40000;
    static constexpr uint32_t kUnit = 0x80000;
    static constexpr uint32_t kBarcodeEmpty = 0x100000;
    static constexpr uint32_t kBarcodeInvalid = 0x200000;
    static constexpr uint32_t kBarcodeLong = 0x400000;
    static constexpr uint32_t kBarcodeTooLong = 0x800000;
    static constexpr uint32_t kNoSecondary = 0x1000000;
    static constexpr uint32_t kReferenceRange = 0x2000000;
    static constexpr uint32_t kPrimaryPoint = 0x4000000;
    static constexpr uint32_t kNoResult = 0x10000000;
    static constexpr uint32_t kBoxTypeDoubtful = 0x40000000;
    static constexpr uint32_t kAmbiguous = 0x80000000;
  };

  // Not an extension of Aus: kNoSecondary is 0x2000000 here but 0x1000000 there, and 0x1000000
  // here is kNumberAlone. Using the wrong struct compiles and gives another answer.
  struct Aug {
    static constexpr uint32_t kBoxRefused = 0x100000;
    // With its companion bit the word holds 0x1000000 | 0x4000000 = 0x5000000, so a comparison of
    // the whole word with this mask alone fails.
    static constexpr uint32_t kNumberAlone = 0x1000000;  // set together with kSecondaryWanted
    static constexpr uint32_t kNoSecondary = 0x2000000;
    static constexpr uint32_t kSecondaryWanted = 0x4000000;
    static constexpr uint32_t kHasStreet = 0x10000000;
    static constexpr uint32_t kHasLocality = 0x20000000;
    static constexpr uint32_t kBorderingSupplied = 0x40000000;
  };

  // The low bits tell which parts were retained and the top four grade the result, so both can be
  // read from one word: 0x10000011 is kReliable with number and street retained.
  struct Frx {
    static constexpr uint32_t kNumberRetained = 0x1;
    static constexpr uint32_t kSuffixRetained = 0x2;
    static constexpr uint32_t kStreetRetained = 0x10;  // or the hamlet
    static constexpr uint32_t kDistrictRetained = 0x20;
    static constexpr uint32_t kBoxRetained = 0x40;
    static constexpr uint32_t kReliable = 0x10000000;
    static constexpr uint32_t kReliableChanged = 0x20000000;
    static constexpr uint32_t kUnreliable = 0x40000000;
    static constexpr uint32_t kDowngraded = 0x80000000;
  };

  // A name with Matched and the bare name are separate bits with opposite meanings. That
  // kTownMatched is clear does not by itself say that a town failed to match; kTown, 0x20000, says
  // that.
  struct Irl {
    static constexpr uint32_t kTownMatched = 0x100;
    static constexpr uint32_t kIrishTownMatched = 0x200;
    static constexpr uint32_t kDistrictFound = 0x400;
    static constexpr uint32_t kIrishDistrictFound = 0x800;
    static constexpr uint32_t kHasIrishDependentStreet = 0x1000;
    static constexpr uint32_t kHasIrishStreet = 0x2000;
    static constexpr uint32_t kHasIrishTownland = 0x4000;
    static constexpr uint32_t kHasIrishLocality = 0x8000;
    static constexpr uint32_t kTown = 0x20000;
    static constexpr uint32_t kLocalityMatched = 0x100000;
    static constexpr uint32_t kSecondDistrictEqual = 0x200000;
    static constexpr uint32_t kDistrictDiffers = 0x400000;
    static constexpr uint32_t kCountyMatched = 0x800000;
    static constexpr uint32_t kStreetTyped = 0x1000000;
    static constexpr uint32_t kStreet = 0x2000000;
    static constexpr uint32_t kTownland = 0x10000000;
    static constexpr uint32_t kIrishTownland = 0x20000000;
    static constexpr uint32_t kLocality = 0x40000000;
    static constexpr uint32_t kIrishLocality = 0x80000000;
  };

  // The street has the digit 0xF00000 and the town 0xF000000, laid out alike: the lowest bit is
  // the unmatched element and the other three are the numbered Supplied bits. An unmatched street
  // with kStreet1Supplied is 0x300000.
  struct Nld {
    static constexpr uint32_t kNumber = 0x10000;
    static constexpr uint32_t kStreet = 0x100000;
    static constexpr uint32_t kStreet1Supplied = 0x200000;
    static constexpr uint32_t kStreet2Supplied = 0x400000;
    static constexpr uint32_t kStreet3Supplied = 0x800000;
    static constexpr uint32_t kTown = 0x1000000;
    static constexpr uint32_t kTown1Supplied = 0x2000000;
    static constexpr uint32_t kTown2Supplied = 0x4000000;
    static constexpr uint32_t kTown3Supplied = 0x8000000;
  };

  struct Nzl {
    static constexpr uint32_t kTown = 0x1000;
    static constexpr uint32_t kHasSuburb = 0x2000;
    static constexpr uint32_t kHasTown = 0x4000;
    static constexpr uint32_t kPostRestante = 0x10000;
    static constexpr uint32_t kPrivateBag = 0x20000;
    static constexpr uint32_t kLobby = 0x40000;
    static constexpr uint32_t kSuburb = 0x80000;
    static constexpr uint32_t kRuralDelivery = 0x200000;
    static constexpr uint32_t kOtherSuburbTyped = 0x400000;
    static constexpr uint32_t kRuralPremise = 0x800000;
    static constexpr uint32_t kUnit = 0x1000000;
    static constexpr uint32_t kStreetType = 0x2000000;
    static constexpr uint32_t kStreetName = 0x4000000;
    static constexpr uint32_t kStreetSuffix = 0x8000000;
    // The three validity masks are single bits, not steps of one number: kValidity30 is not
    // kValidity10 | kValidity20, so each has to be tested by itself.
    static constexpr uint32_t kValidity10 = 0x10000000;
    static constexpr uint32_t kValidity20 = 0x20000000;
    static constexpr uint32_t kValidity30 = 0x40000000;
  };

  struct Deu {
    static constexpr uint32_t kHasOtherTown = 0x1;
  };

  struct Sgp {
    static constexpr uint32_t kPremiseRetained = 0x1;
    static constexpr uint32_t kSimpleRetention = 0x2;
  };

  struct Usa {
    static constexpr uint32_t kEarlyWarning = 0x800;
  };
};
