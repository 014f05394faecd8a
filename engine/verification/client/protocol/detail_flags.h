// The third flag word of a match, whose bits depend on the country: names, keys and states.
#pragma once

#include <cstdint>

// Names the bits of a 32-bit word in nested structs, so that a caller tests them by name. The
// structs use the same positions again: 0x1000000 is Gbr::kTitleMatched but also Aus::kSa, so the
// word can be read only once it is known which struct applies.
struct DetailFlags {
  struct Gbr {
    static constexpr uint32_t kElectricityKey = 0x1000;
    static constexpr uint32_t kGasKey = 0x2000;
    static constexpr uint32_t kHasOrganisation2 = 0x10000;
    static constexpr uint32_t kHasOrganisation3 = 0x20000;
    static constexpr uint32_t kHasForename = 0x100000;
    static constexpr uint32_t kNameUnmatched = 0x200000;
    static constexpr uint32_t kGenderConflict = 0x800000;
    static constexpr uint32_t kTitleMatched = 0x1000000;
    static constexpr uint32_t kGenderAgrees = 0x2000000;
    static constexpr uint32_t kSurnameSupplied = 0x10000000;
    static constexpr uint32_t kForenameSupplied = 0x20000000;
    static constexpr uint32_t kInitialSupplied = 0x40000000;
    static constexpr uint32_t kMiddleNameSupplied = 0x80000000;
  };

  struct Lpg {
    static constexpr uint32_t kKeyConfirmed = 0x1;
  };

  struct Aus {
    static constexpr uint32_t kSa = 0x1000000;
    static constexpr uint32_t kWa = 0x2000000;
    static constexpr uint32_t kTas = 0x4000000;
    static constexpr uint32_t kNt = 0x8000000;
    static constexpr uint32_t kNsw = 0x10000000;
    static constexpr uint32_t kAct = 0x20000000;
    static constexpr uint32_t kVic = 0x40000000;
    static constexpr uint32_t kQld = 0x80000000;
  };

  struct Usa {
    // Two bits, 0x40000 and 0x1000. Compare (word & kUniqueZip) with kUniqueZip itself: a test for
    // nonzero also passes when just one of them is set.
    static constexpr uint32_t kUniqueZip = 0x41000;
  };
};
