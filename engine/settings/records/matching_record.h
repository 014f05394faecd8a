// How a data set wants typed addresses matched: the section Velmora. Fields that hold the value of
// one setting as it stands carry the setting's name.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/cache_weights.h"
#include "engine/settings/lists.h"
#include "engine/settings/records/retention_rules.h"
#include "engine/settings/rule_script.h"

namespace settings {

// One attempt at a search. The texts are scripts that the matching engine parses.
struct SearchStage {
  // Modes; the stage is enabled when the bit of the search level is set.
  static constexpr uint16_t kV = 1, kF = 2, kE = 4, kS = 8, kX = 0x10;

  uint16_t modes = 0;
  std::string engines, terms, termFilters, editDistance, necessaryTerms, termsNotPresent;
  uint16_t minTerms = 0;
  uint16_t stoppingConfidence = 0;
  SLGRuleScript stopAt;
};

struct ScriptVariable {
  std::string name, text;
};

// Whether and how all parts of a partial match are considered.
struct ConsiderAll {
  static constexpr uint16_t kNever = 0, kAlways = 1, kWhenRuleHolds = 2;

  uint16_t mode = kNever;
  SLGRuleScript rule;
};

struct CoverageDowngrade {
  DDFElementCode element;
  uint16_t minimum = 0, factor = 0, cutOff = 0;  // per cent
};
struct ElementNumber {  // a limit, a weight, a bonus or flags, as the field says
  DDFElementCode element;
  uint16_t value = 0;
};
struct PositionRestriction {
  DDFElementCode a, b;
  bool left = false;
  bool sameTokenExempt = false;
  bool zeroWeight = false;
  uint16_t distance = 0;  // in tokens
};
struct CumulateRule {
  DDFElementCode element;
  uint16_t reduction = 0, limit = 0;  // at most 100
  bool exact = false;                 // measured by the exact threshold, not the close one
};
struct ScoreWeight {
  DDFElementCode element;
  uint16_t percentage = 0;
  std::vector<uint16_t> items;  // weights of the sub-items, at most 8
};
struct PreferredOrder {
  DDFElementCode preferred, other;
  uint16_t percentage = 0;
};
struct TagMerge {
  DDFElementCode target;
  std::vector<DDFElementCode> sources;  // at most 8
};
struct DuplicateRule {
  DDFElementCode element;
  uint16_t weight = 0;
  std::vector<ElementNumber> context;
};
struct ExcusedMismatch {
  DDFElementCode element;
  std::optional<DDFElementCode> condition;
};
struct ItemConstraint {
  static constexpr uint32_t kFirstCharacter = 1, kSwap = 2;

  DDFElementCode element;
  uint16_t distance = 0;
  uint32_t flags = 0;
  uint16_t cap = 0;  // of the confidence
};

// Scores from which an element counts as a close and as an exact match, by object. The first entry
// of an object is its default.
struct ScoreThresholds {
  struct Entry {
    uint16_t level = kAnyElement, tag = kAnyElement, item = kAnyElement;
    uint16_t threshold = 0;
  };
  using Table = std::array<std::vector<Entry>, kObjectLetters.size()>;

  ScoreThresholds();  // the defaults

  Table close, exact;
};

struct GenderWord {
  std::string word;
  char gender = 'A';  // F, M or A for any
};
struct GenderWords {
  ElementList elements;
  std::vector<GenderWord> words;  // sorted like word lists

  const GenderWord* Find(std::string_view word) const;  // or null
};

struct EquivalenceRule {
  static constexpr uint16_t kOrdinary = 1, kExclusive = 2;

  uint16_t kind = kOrdinary;
  std::vector<ElementNumber> values;

  uint16_t Value(uint16_t object, uint16_t level, uint16_t tag) const;
};

struct AbbreviatedWord {
  DDFElementCode element;
  std::string type;
  std::string first, second;  // for abbreviations the short form, then the full one
};

struct DrillRule {
  static constexpr uint16_t kNever = 0, kAlways = 1, kOnlyWithPremise = 2;

  bool on = false;
  uint16_t mode = kNever;
  uint16_t limit = 0xFFFF;
};

}  // namespace settings

struct DDFVelmoraSettings {
  // Bits of rangeMatching.
  static constexpr uint32_t kPafContainsInput = 1, kInputContainsPaf = 2,
                            kNotIfInputContainsPaf = 4, kAllToAll = 8, kEndPoints = 16,
                            kCreateAllInbetween = 32, kSubItemIntoInput = 64;
  // Bits of adjustScore.
  static constexpr uint32_t kPrimaryPoint = 1, kHigherConfidence = 2, kMinAliasCount = 4,
                            kCountryAdjust = 8, kExactSecondary = 0x10,
                            kConsiderExactMapping = 0x20;
  // Values of preferredAddress.
  static constexpr uint16_t kPreferNeither = 0, kPreferBox = 1, kPreferStreet = 2;
  // Bits of the values of strictSingles: where the input may hold a word of one character.
  static constexpr uint16_t kSingleInsideWord = 1, kSingleAsWholeWord = 2;

  std::vector<settings::SearchStage> stages;
  std::vector<settings::ScriptVariable> scriptVars;

  // Rules; an empty one always holds.
  SLGRuleScript Essential, Preferred, FlagClose, TestFail, POBoxMatch;
  SLGRuleScript StreetFail, StreetExact, StreetTypeCheck;
  SLGRuleScript RangeScan, CannotBeCorrected, CustomRule1, CustomRule2;
  SLGRuleScript AveConfTryPartial, LowConfTryPartial;
  SLGRuleScript PartStopAtPremise, PartStopAtStreet, PartStopAtPlace;  // empty: level skipped
  settings::ConsiderAll ConsiderAllPremisePart, ConsiderAllStreetPart, ConsiderAllPlacePart;
  SLGRuleScript ReliableAddress, ReliableAddressTownChecked, ReliableAddressSpecial;
  SLGRuleScript NameMatch;

  // Elements that are scored in a way of their own.
  settings::ElementList DontScore, DontScoreStreet, DontScorePremisePart, DontScoreStreetPart,
      DontScorePlacePart;
  settings::ElementList PremMismatchDontHitScore, ScoreDontMask, ScoreContinue, CheckSubItemOrder;
  settings::ElementList ScorePAFAbbreviations, ScoreInputAbbreviations;
  settings::ElementList ScoreSkipWords, ScoreSkipCareOf, ScoreNumMatchAlways, ScoreOrgSpecial,
      GenderMatch, SmallStringExact, CheckUnmatchedNumerics, ScoreCountMappedChars,
      ScoreCountUnmappedChars;
  settings::ElementList ScoreStrictSubitemAlias, SubItemDistanceCount;
  settings::ElementList ScanTextualElements, ScanNoPartialElements, DontScorePoorLeaf;
  settings::ElementList NonNumericPremNum;

  bool tokenLeft = false, nameTokenLeft = true;
  bool nameOddOrder = true;
  uint32_t rangeMatching = 0;
  uint32_t adjustScore = 0;
  uint16_t preferredAddress = kPreferNeither;
  std::vector<uint16_t> objectOrder;
  uint32_t combinedMask = 0;  // a bit for each object
  std::string skipChars;
  uint16_t WeightConflictsMinLen = 65535;
  uint16_t SmallStringThreshold = 0;

  std::vector<settings::CoverageDowngrade> coverageDowngrade;
  std::vector<settings::ElementNumber> longStrings;  // words
  std::vector<settings::ElementNumber> publicAliasesEx, privateAliases,
      privateAliasesEx;  // weights
  std::vector<settings::ElementNumber> strictSingles;
  std::vector<settings::PositionRestriction> restrictPos;
  std::vector<settings::ElementPair> conflictOverrides;  // the first element wins
  std::vector<settings::ElementPair> sortReverse;
  std::vector<settings::CumulateRule> cumulate;
  std::vector<settings::ScoreWeight> weighting;
  std::vector<settings::PreferredOrder> preferredOrder;
  std::vector<settings::ElementNumber> missingBonus;
  std::vector<settings::TagMerge> tagMerges;
  std::vector<settings::DuplicateRule> duplicateRules;
  std::vector<settings::ExcusedMismatch> dontMismatch;
  uint16_t mismatchLevel = 1;
  std::vector<settings::ItemConstraint> itemConstraints;
  std::vector<settings::ScoreThresholds> thresholdSets;  // at least one

  settings::GenderWords titles, forenames;
  std::vector<std::string> equivalences;
  std::vector<settings::EquivalenceRule> equivalenceRules;
  settings::WordList LieuDitDesc, IndustrialArea, NonPAFDesc, PremiseSuffix;
  settings::Words StreetPrep, CleanStreetResource;
  std::vector<std::string> scanStopwords;
  std::vector<std::string> directionals;
  std::vector<settings::AbbreviatedWord> abbreviations, translations;
  settings::RetentionSettings retention;

  bool placeScanLeft = false;
  bool PrioritisePostcode = false, TypedownScoreGeneric = false, HighResPostcode = false;
  bool maskBatch = false;
  bool AllowNullMatches = false, ScorePartPlacesWithPartStreets = false,
       StoreBestPartialMatchBlock = false, DontAddPlaceTokenToStack = false;
  settings::DrillRule drill;
  uint16_t townChecked = 0;  // score from which a town counts as checked
  bool postcodeAsPlace = false;
  uint16_t postcodeCutoff = 5;
  uint32_t brenvikTimeLimit = 0;  // milliseconds; 0 none
  bool listInputWords = true;
  settings::CacheWeights cacheWeights;
};
