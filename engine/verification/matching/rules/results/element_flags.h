// Notes in the flag words of a match which of its elements the input supplied, missed or
// contradicted. The client makes its match-quality codes of them. Each country has bits of its own.
#pragma once

#include <initializer_list>
#include <span>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

enum class FlagTest : uint8_t {
  kHeld,            // the record has a text for it
  kSupplied,        // input is mapped to it
  kMatched,         // and is that text, within the tolerance
  kUnmatched,       // held, and not matched
  kNoneMatched,     // some of the elements are held, and none is matched
  kTyped,           // held, and some token is that text
  kNotTyped,        // held, and no token is
  kOtherLetters,    // unmatched, and not only by its blanks
  kUnmatchedAlone,  // unmatched, and no other words stand beside the input for it
  kAbbreviated,     // it matched as an abbreviation
};

// The bits are set when the test holds for one of the elements, and cleared when one of them leaves
// the match.
struct FlagRule {
  uint32_t bits;
  FlagTest test;
  std::initializer_list<DDFElementCode> elements;
  uint16_t tolerance = 0;
};

// A record with the input that was mapped to it.
class Inspection {
 public:
  Inspection(const SLGInstance& instance, const LL2Data& record, MapView map, TokensView tokens)
      : instance_(instance), record_(record), map_(map), tokens_(tokens) {}
  // The whole address of a match, with the record that is about to become its own.
  Inspection(const SLGInstance& instance, const LL2Data& record, const SLGMatch& match)
      : Inspection(instance, record, match.map, instance.request.tokens) {}

  uint32_t Flags(std::span<const FlagRule> rules) const;
  bool Holds(FlagTest test, const DDFElementCode& element, uint16_t tolerance = 0) const;

 private:
  bool HasWordsBeside(const DDFElementCode& element) const;

  const SLGInstance& instance_;
  const LL2Data& record_;
  MapView map_;
  TokensView tokens_;
};

// The bits that say something of the element. One that leaves as a whole takes the bits of all its
// sub-items along.
uint32_t BitsAbout(std::span<const FlagRule> rules, const DDFElementCode& element);

// By the match's maps, for the record that is about to become its own.
void SetCountryFlags(const SLGInstance& instance, const LL2Data& record, SLGMatch& match);

}  // namespace matching

// Takes back what the flags say of an element, or of one sub-item, that has left the match.
void SLGResultClearElementFlags(const SLGInstance& instance, SLGMatch& match,
                                const DDFElementCode& element);
