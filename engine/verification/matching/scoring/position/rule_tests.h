// The tests that the terms of a rule script apply to an element.
#pragma once

#include "engine/verification/matching/scoring/position/rule_evaluation.h"

namespace matching {

// In the order of their codes, each with the letter by which settings write it. "Matched" is a
// close or an exact match that also keeps the element's ItemConstraints.
enum class RuleTest : uint8_t {
  kMatched,           // M
  kExact,             // E: exact, and its letters and digits are those that were typed
  kClose,             // C: matched, but not exactly
  kFailed,            // F: in the record, and not matched
  kNoMatch,           // N: nothing was mapped to it
  kAbsent,            // O: not in the record
  kMatchedExpanded,   // P: matched, if need be with ST read as SAINT and the like
  kMatchedOrAbsent,   // X
  kExactOrAbsent,     // Y
  kAlias,             // A: matched by another than its first name
  kDropInexactAlias,  // Z: never holds; an alias that was not typed exactly is not shown
  kRangeFits,         // R: a typed range of numbers fits the premise's, by RangeMatching
  kTextBefore,        // I: something is left over before it in its token
  kTextAfter,         // U: or behind it
  kTextBesideType,  // D: besides one street type, behind it or where the type comes first before it
  kTextBeforeType,  // L: behind it and before a street type
  kTypedownStage,   // T: the stage is TD or TDS
  kNotSetAside,     // V: no token is known to be this element
  kUnmatchedNumber,   // Q: it has a number that was not typed
  kInAdditionalData,  // S: matched, and suppressed or with additional data below it
  kDeepest,           // B: the address ends with it
  kPerfectSecondary,  // [21]: the Australian unit and level are right in every way
  kPrivateAlias,      // H
  kInUnmappedText,    // K: left-over text was classified as this element
  kAlternativeForm,   // J: its object is not in the postal form
  kMatchedToo,        // [25] in a term: as M
  kHasOwnToken,  // G: some token can only be this element; of premises, a flat is left over, and of
                 // firms nothing else
  kNoLettersBefore,  // W: the word before it has no letter, and is not the "14/3" of its house
};

// Whether a test may change the confidence, the match and the record.
enum class RuleEffects { kApply, kNone };

// A code that is unknown is kMatched.
bool TermHolds(const SLGInstance& instance, const SLGScriptContext& context,
               const DDFElementCode& element, RuleTest test, RuleEffects effects);

}  // namespace matching
