/*
 * Fills a DDFVelmoraSettings from the section Velmora and, for cache weights, from the sections of
 * the additional data sets. Tables pair the name of a setting with a reader function, often a
 * template tied to one field, and ReadRecord runs these tables over the section one after another.
 * A reader gets the setting as a Value, parses it and writes straight into the record. It returns
 * nothing: bad text is reported through Value::Refuse or, for the ConsiderAll settings, logged and
 * replaced. Settings that fill several fields or need a check of their own have hand-written
 * readers above the table that names them.
 */
#include "engine/settings/records/matching_record.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

// The settings that fill one field each. Those made of rows are read in matching_rows.cpp, the
// search stages in search_stages.cpp.
namespace settings {
namespace {

using Record = DDFVelmoraSettings;

constexpr size_t kLongestEquivalence = 2047;
constexpr size_t kMostOrderedObjects = 32;

// This rule has a compiler of its own and so does not go through ReadRule. The compiler writes
// into the field directly; a status other than 0 is handed to Refuse without a message text.
void ReadStreetTypeCheck(const Value& value, Record& record) {
  KXStatus status = CompileStreetTypeCheck(value.First(), record.StreetTypeCheck);
  if (status != 0) value.Refuse(nullptr, status);
}

// "2 S11E": a number, and with 2 a rule.
template <ConsiderAll Record::*member>
void ReadConsiderAll(const Value& value, Record& record) {
  std::string_view text = kernel::Trim(value.First());
  // When the text is digits to its end the search finds nothing and returns npos, which min turns
  // into the length. "2 S11E" gives 1, a lone "2" also gives 1, and both cuts below stay within
  // the text.
  const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
  uint32_t mode = 0;
  // A bad mode does not refuse the setting. "3 S11E" is logged, the mode becomes kNever and the
  // rule text is not looked at.
  if (!IsNumber(text.substr(0, digits), &mode) || mode > ConsiderAll::kWhenRuleHolds) {
    KXLogMessage(("DDF: " + value.Name() + " rule error").c_str());
    mode = ConsiderAll::kNever;
  }
  (record.*member).mode = static_cast<uint16_t>(mode);
  // Only mode 2 has a rule. With 0 or 1 whatever follows the number is ignored and the rule stays
  // as it was.
  if (mode != ConsiderAll::kWhenRuleHolds) return;
  text = kernel::Trim(text.substr(digits));
  // Trimming comes first, so that a comma after a blank is found too: "2 ,S11E" and "2 S11E" both
  // leave "S11E". One comma at most is dropped.
  if (text.starts_with(',')) text.remove_prefix(1);
  (record.*member).rule = value.Part(text).Rule();
}

// Each reader is compiled for the field in its template argument, so a new rule needs a field in
// the record and a line here. An empty rule is not neutral everywhere: by the record's definition
// it holds, but for the three PartStop fields it means that the level is skipped.
constexpr Key<Record> kRuleKeys[] = {
    {"Essential", ReadRule<&Record::Essential>},
    {"Preferred", ReadRule<&Record::Preferred>},
    {"FlagClose", ReadRule<&Record::FlagClose>, "Close"},
    {"TestFail", ReadRule<&Record::TestFail>},
    {"POBoxMatch", ReadRule<&Record::POBoxMatch>, "POBoxCheck"},
    {"StreetFail", ReadRule<&Record::StreetFail>},
    {"StreetExact", ReadRule<&Record::StreetExact>},
    {"StreetTypeCheck", ReadStreetTypeCheck},
    {"RangeScan", ReadRule<&Record::RangeScan>},
    {"CannotBeCorrected", ReadRule<&Record::CannotBeCorrected>},
    {"CustomRule1", ReadRule<&Record::CustomRule1>},
    {"CustomRule2", ReadRule<&Record::CustomRule2>},
    {"AveConfTryPartial", ReadRule<&Record::AveConfTryPartial>},
    {"LowConfTryPartial", ReadRule<&Record::LowConfTryPartial>},
    {"PartStopAtPremise", ReadRule<&Record::PartStopAtPremise>},
    {"PartStopAtStreet", ReadRule<&Record::PartStopAtStreet>},
    {"PartStopAtPlace", ReadRule<&Record::PartStopAtPlace>},
    {"ConsiderAllPremisePart", ReadConsiderAll<&Record::ConsiderAllPremisePart>},
    {"ConsiderAllStreetPart", ReadConsiderAll<&Record::ConsiderAllStreetPart>},
    {"ConsiderAllPlacePart", ReadConsiderAll<&Record::ConsiderAllPlacePart>},
    {"ReliableAddress", ReadRule<&Record::ReliableAddress>},
    {"ReliableAddressTownChecked", ReadRule<&Record::ReliableAddressTownChecked>},
    {"ReliableAddressSpecial", ReadRule<&Record::ReliableAddressSpecial>},
    {"NameMatch", ReadRule<&Record::NameMatch>},
};

// The fields behind these settings are all of type ElementList, which is why one reader serves the
// whole table.
constexpr Key<Record> kElementKeys[] = {
    {"DontScore", ReadCodes<&Record::DontScore>},
    {"DontScoreStreet", ReadCodes<&Record::DontScoreStreet>},
    {"DontScorePremisePart", ReadCodes<&Record::DontScorePremisePart>},
    {"DontScoreStreetPart", ReadCodes<&Record::DontScoreStreetPart>},
    {"DontScorePlacePart", ReadCodes<&Record::DontScorePlacePart>},
    {"PremMismatchDontHitScore", ReadCodes<&Record::PremMismatchDontHitScore>},
    {"ScoreDontMask", ReadCodes<&Record::ScoreDontMask>},
    {"ScoreContinue", ReadCodes<&Record::ScoreContinue>},
    {"CheckSubItemOrder", ReadCodes<&Record::CheckSubItemOrder>},
    {"ScorePAFAbbreviations", ReadCodes<&Record::ScorePAFAbbreviations>},
    {"ScoreInputAbbreviations", ReadCodes<&Record::ScoreInputAbbreviations>},
    {"ScoreSkipWords", ReadCodes<&Record::ScoreSkipWords>},
    {"ScoreSkipCareOf", ReadCodes<&Record::ScoreSkipCareOf>},
    {"ScoreNumMatchAlways", ReadCodes<&Record::ScoreNumMatchAlways>},
    {"ScoreOrgSpecial", ReadCodes<&Record::ScoreOrgSpecial>},
    {"GenderMatch", ReadCodes<&Record::GenderMatch>},
    {"SmallStringExact", ReadCodes<&Record::SmallStringExact>},
    {"CheckUnmatchedNumerics", ReadCodes<&Record::CheckUnmatchedNumerics>},
    {"ScoreCountMappedChars", ReadCodes<&Record::ScoreCountMappedChars>},
    {"ScoreCountUnmappedChars", ReadCodes<&Record::ScoreCountUnmappedChars>},
    {"ScoreStrictSubitemAlias", ReadCodes<&Record::ScoreStrictSubitemAlias>},
    {"SubItemDistanceCount", ReadCodes<&Record::SubItemDistanceCount>},
    {"ScanTextualElements", ReadCodes<&Record::ScanTextualElements>},
    {"ScanNoPartialElements", ReadCodes<&Record::ScanNoPartialElements>},
    {"DontScorePoorLeaf", ReadCodes<&Record::DontScorePoorLeaf>},
    {"NonNumericPremNum", ReadCodes<&Record::NonNumericPremNum>},
};

// The values are single bits, so that several names can be combined in one number:
// PafContainsInput with EndPoints is 1 + 16 = 17.
constexpr Choice kRangeMatching[] = {{"PafContainsInput", Record::kPafContainsInput},
                                     {"InputContainsPaf", Record::kInputContainsPaf},
                                     {"NotIfInputContainsPaf", Record::kNotIfInputContainsPaf},
                                     {"AllToAll", Record::kAllToAll},
                                     {"EndPoints", Record::kEndPoints},
                                     {"CreateAllInbetween", Record::kCreateAllInbetween},
                                     {"SubItemIntoInput", Record::kSubItemIntoInput}};
// These bits are numbered apart from those of rangeMatching: PrimaryPoint and PafContainsInput are
// both 1. A table must therefore stay with its own field.
constexpr Choice kAdjustScore[] = {{"PrimaryPoint", Record::kPrimaryPoint},
                                   {"HigherConfidence", Record::kHigherConfidence},
                                   {"MinAliasCount", Record::kMinAliasCount},
                                   {"CountryAdjust", Record::kCountryAdjust},
                                   {"ExactSecondary", Record::kExactSecondary},
                                   {"ConsiderExactMapping", Record::kConsiderExactMapping}};
// Unlike the two tables above, these are alternatives and not bits, so they are read with
// ReadChoice. "Default" writes out the value that the field has from the start.
constexpr Choice kPreferredAddress[] = {{"POBox", Record::kPreferBox},
                                        {"Street", Record::kPreferStreet},
                                        {"Default", Record::kPreferNeither}};

// A list of 32 objects is accepted, one of 33 refused. The list is stored before its length is
// checked, so a refusal does not empty the field.
void ReadObjectOrder(const Value& value, Record& record) {
  record.objectOrder = value.Objects();
  if (record.objectOrder.size() > kMostOrderedObjects) value.Refuse();
}

// Object n sets bit n, so objects 0 and 3 give 1 + 8 = 9. Naming an object twice changes nothing,
// and the order is lost. Bits are only added, which relies on the mask being 0 at the start; it
// has room for objects 0 to 31.
void ReadCombined(const Value& value, Record& record) {
  for (uint16_t object : value.Objects()) record.combinedMask |= 1U << object;
}

// A yes or no in disguise: "batch" in upper or lower case gives true, any other text gives false
// and is not refused.
void ReadObjectsToMask(const Value& value, Record& record) {
  record.maskBatch = kernel::EqualNoCase(kernel::Trim(value.First()), "Batch");
}

// "Yes,2,200"
void ReadDrill(const Value& value, Record& record) {
  // Each call takes the next field, so these statements must keep the order of the text. The
  // example above gives on = true, mode 2, which is kOnlyWithPremise, and limit 200.
  Fields fields(value, value.First());
  record.drill.on = kernel::IsTrue(fields.Next());
  record.drill.mode = fields.Word();
  record.drill.limit = fields.Word();
  // A limit of 0 is replaced by the one a fresh DrillRule has, 0xFFFF: "Yes,2,0" ends with 65535
  // and does not forbid all drilling.
  if (record.drill.limit == 0) record.drill.limit = DrillRule().limit;
}

// The reader must fit the type of the field. LieuDitDesc, IndustrialArea, NonPAFDesc and
// PremiseSuffix are WordList and take ReadToleranceWords; StreetPrep and CleanStreetResource are
// Words and take ReadWords; the plain string vectors scanStopwords and directionals take ReadList.
constexpr Key<Record> kValueKeys[] = {
    {"TokenScore", ReadChoice<&Record::tokenLeft, kLeftRight>},
    {"NameTokenScore", ReadChoice<&Record::nameTokenLeft, kLeftRight>},
    {"NameOddOrder", ReadFlag<&Record::nameOddOrder>},
    {"RangeMatching", ReadBits<&Record::rangeMatching, kRangeMatching>},
    {"AdjustScore", ReadBits<&Record::adjustScore, kAdjustScore>},
    {"PreferredAddress", ReadChoice<&Record::preferredAddress, kPreferredAddress>},
    {"ScoreObjectOrder", ReadObjectOrder},
    {"ScoreCombined", ReadCombined},
    {"ScoreSkipChars", ReadText<&Record::skipChars, 31>},
    {"WeightConflictsMinLen", ReadNumber<&Record::WeightConflictsMinLen>},
    {"SmallStringThreshold", ReadNumber<&Record::SmallStringThreshold>},
    {"GenericMismatchLevel", ReadNumber<&Record::mismatchLevel>},
    {"Equivalences", ReadLines<&Record::equivalences, kLongestEquivalence>},
    {"LieuDitDesc", ReadToleranceWords<&Record::LieuDitDesc>},
    {"IndustrialArea", ReadToleranceWords<&Record::IndustrialArea>},
    {"NonPAFDesc", ReadToleranceWords<&Record::NonPAFDesc>},
    {"PremiseSuffix", ReadToleranceWords<&Record::PremiseSuffix>},
    {"StreetPrep", ReadWords<&Record::StreetPrep>},
    {"CleanStreetResource", ReadWords<&Record::CleanStreetResource>},
    {"ScanStopwords", ReadList<&Record::scanStopwords>},
    {"Directionals", ReadList<&Record::directionals>},
    {"PlaceScan", ReadChoice<&Record::placeScanLeft, kLeftRight>},
    {"PrioritisePostcode", ReadFlag<&Record::PrioritisePostcode>},
    {"TypedownScoreGeneric", ReadFlag<&Record::TypedownScoreGeneric>},
    {"HighResPostcode", ReadFlag<&Record::HighResPostcode>},
    {"ObjectsToMask", ReadObjectsToMask},
    {"AllowNullMatches", ReadFlag<&Record::AllowNullMatches>},
    {"ScorePartPlacesWithPartStreets", ReadFlag<&Record::ScorePartPlacesWithPartStreets>},
    {"StoreBestPartialMatchBlock", ReadFlag<&Record::StoreBestPartialMatchBlock>},
    {"DontAddPlaceTokenToStack", ReadFlag<&Record::DontAddPlaceTokenToStack>},
    {"DrillAllChildren", ReadDrill},
    {"TownCheckedThreshold", ReadNumber<&Record::townChecked>},
    {"BrenvikPostcodeAsPlace", ReadFlag<&Record::postcodeAsPlace>},
    {"PostcodeCutoffLength", ReadNumber<&Record::postcodeCutoff>},
    {"BrenvikTimeLimit", ReadNumber<&Record::brenvikTimeLimit>},
    {"ListInputWords", ReadFlag<&Record::listInputWords>},
};

// RecordOf derives the structure from the member pointer, so the same template fills both
// CacheWeights and its AdditionalSet. Text that ParseCacheWeight does not accept refuses the
// setting.
template <auto member>
void ReadWeight(const Value& value, RecordOf<member>& weights) {
  if (!ParseCacheWeight(value.First(), weights.*member)) value.Refuse();
}

constexpr Key<CacheWeights> kCacheKeys[] = {
    {"CacheValueTPXDictionary", ReadWeight<&CacheWeights::tpxDictionary>},
    {"CacheValueTPXBitmaps", ReadWeight<&CacheWeights::tpxBitmaps>},
    {"CacheValueDTSLevels", ReadWeight<&CacheWeights::dtsLevels>},
    {"CacheValueBrenvikDict", ReadWeight<&CacheWeights::brenvikDictionary>},
    {"CacheValueKFXIndex", ReadWeight<&CacheWeights::kfxIndex>},
};
// Kept apart from the table above because it is read twice for each additional set, from two
// different sections.
constexpr Key<CacheWeights::AdditionalSet> kSetCacheKeys[] = {
    {"CacheValueADSIndex", ReadWeight<&CacheWeights::AdditionalSet::index>},
    {"CacheValueADSBitmaps", ReadWeight<&CacheWeights::AdditionalSet::bitmaps>},
    {"CacheValueADSDeltaDelta", ReadWeight<&CacheWeights::AdditionalSet::deltaDelta>},
    {"CacheValueADSData", ReadWeight<&CacheWeights::AdditionalSet::data>},
};

// An additional data set may say itself what its parts are worth.
void ReadCacheWeights(const Request& request, SectionReader& section, CacheWeights& weights) {
  ReadKeys(section, kCacheKeys, weights);
  // The list of additional sets is not in the section of the weights but in the one named after
  // the data set itself.
  SectionReader base(request, request.instance.set, Common::kNever);
  std::optional<Value> sets = base.Find("ADSFiles");
  // Without the list there are no additional sets, and the weights read above are the whole
  // result.
  if (!sets) return;
  for (const std::string& name : sets->List()) {
    // The entries follow the order of ADSFiles, and a name listed twice gets two entries. The
    // reference stays valid for the whole turn, since the vector grows only here.
    CacheWeights::AdditionalSet& set = weights.additionalSets.emplace_back();
    set.name = name;
    ReadKeys(section, kSetCacheKeys, set);
    SectionReader own(request, name, Common::kNever);
    // The order of the two reads matters: the shared section comes first, then the set's own
    // section, so that a weight given there replaces the shared one.
    ReadKeys(own, kSetCacheKeys, set);
  }
}

}  // namespace

// A data set without the section is no error: the record keeps its initial values. The record
// should be a fresh one, because readers such as ReadCombined and ReadCacheWeights add to what is
// there and do not clear it first.
void ReadRecord(const Request& request, DDFVelmoraSettings& record) {
  SectionReader section(request, "Velmora");
  if (!section.Exists()) return;
  ReadSearchStages(section, record);
  ReadKeys(section, kRuleKeys, record);
  ReadKeys(section, kElementKeys, record);
  ReadKeys(section, kValueKeys, record);
  ReadMatchingRows(section, record);
  ReadRetentionSettings(section, record.retention);
  ReadCacheWeights(request, section, record.cacheWeights);
}

}  // namespace settings
