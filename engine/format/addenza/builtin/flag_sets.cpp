// Built-in sets that pass on what the engines found out about an address: that somebody there wants
// no mail or has died, which of its elements had to be corrected, and what the United States post
// says of its delivery point. The findings stand in object 16 of the address. Its level 0 holds
// coded values by tag; every suppression set that has the address adds a level with the set's code
// in tag 0 and the values of the set's items, in their order, in the tags from 1 on.
#include <algorithm>

#include "engine/format/addenza/builtin/builtin_sets.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

// The items of the suppression sets carry this flag; those that hold a date take kDateMark and
// name their date format as well.
constexpr uint32_t kMark = AddenzaFieldDef::kSuppression;
constexpr uint32_t kDateMark = AddenzaFieldDef::kSuppression | AddenzaFieldDef::kDate;

// Gives null when the address has no such level, which callers have to test before they look for a
// tag.
const LL2Level* FindCodedValues(const UFElementData& data) {
  return data.FindLevel(datafiles::kFinding, 0);
}

// --- Suppression. The server may have answered some items of such a set; these have values in the
// line already.

const LL2Level* FindSuppression(const UFElementData& data, std::string_view set) {
  // The result points into the data of the request and is valid only as long as they are. Null
  // means that no finding of this set is there, either because the object is missing or because no
  // level bears the code.
  const LL2Object* findings = data.FindObject(datafiles::kFinding);
  if (findings == nullptr) return nullptr;
  auto level = std::ranges::find_if(findings->levels, [&](const LL2Level& entry) {
    const LL2Tag* code = entry.FindTag(0);
    // Level 0 is not skipped here. It does not match because its tag 0 holds the word of marks
    // instead of a set's code.
    return code != nullptr && code->sTagData == set;
  });
  return level != findings->levels.end() ? level : nullptr;
}

// Copies the values by position: the first value of the line comes from tag 1, the second from tag
// 2. In GBRMSS these are the date of death and the deceased mark. An address without findings of
// the set is no error, and the line stays as it is.
KXStatus AddenzaSuppressionResult(AddenzaComputeRequest& request) {
  const LL2Level* level = FindSuppression(request.data, request.set.code);
  if (level == nullptr) return 0;
  uint16_t tag = 0;
  for (AddenzaFieldValue& value : request.line.values) {
    // The tag is counted up before any test, so a value without a field or without a tag still
    // uses up its number and the values after it keep theirs.
    const LL2Tag* found = level->FindTag(++tag);
    // A missing tag leaves the text alone, which keeps what the server has answered. A tag that is
    // there replaces it, even with an empty text.
    if (found != nullptr && value.field != nullptr) value.text = found->sTagData;
  }
  return 0;
}

// Makes a set whose answer is AddenzaSuppressionResult. The code does two jobs: it names the set,
// and FindSuppression compares it with tag 0 of each level. It is given once more as the last
// field, as kUSADPV and kUSASTE also do.
template <size_t count>
constexpr BuiltinSet Suppression(std::string_view code, std::string_view description,
                                 const BuiltinItem (&items)[count]) {
  return {code,
          description,
          items,
          AddenzaSuppressionResult,
          "DC2: Unable to create suppression result",
          code};
}

// In this array and the suppression arrays below, the position of an item decides which tag it
// reads. Inserting or reordering items therefore moves the values of those behind them to other
// tags.
constexpr BuiltinItem kAbsoluteMovers[] = {{"Goneaway", "Absolute Movers Goneaway", 2, kMark}};
constexpr BuiltinItem kGoneaways[] = {{"Goneaway", "GSF Goneaway", 2, kMark}};
constexpr BuiltinItem kMailPreference[] = {{"NoMail", "MPS No Unsolicited Mail", 2, kMark}};
// The date is read from tag 1 and the mark from tag 2.
constexpr BuiltinItem kMortalitySuppressions[] = {
    {"DateOfDeath", "Mortality Suppressions Date of Death", 8, kDateMark, "MM/YYYY"},
    {"Deceased", "Mortality Suppressions Deceased", 2, kMark}};
constexpr BuiltinItem kMortalities[] = {
    {"DateOfDeath", "Mortascreen Date of Death", 8, kDateMark, "MM/YYYY"},
    {"Deceased", "Mortascreen Deceased", 2, kMark}};
constexpr BuiltinItem kAbsoluteContacts[] = {
    {"AddressStatus", "Absolute Contacts Address Status", 2, kMark}};
constexpr BuiltinItem kChangeOfAddress[] = {
    {"AddressStatus", "NCOA Update Address Status", 2, kMark}};
constexpr BuiltinItem kMovedAway[] = {{"Suppress", "NCOA Suppress Indicator", 2, kMark}};
constexpr BuiltinItem kTelephonePreference[] = {
    {"NoPhone", "TPS No Unsolicited Telephone Calls", 2, kMark}};
constexpr BuiltinItem kFaxPreference[] = {{"NoFax", "FPS No Unsolicited Faxes", 2, kMark}};
constexpr BuiltinItem kBereavements[] = {
    {"Deceased", "The Bereavement Register Deceased", 2, kMark}};
// Three items, so tags 1 to 3 are read: the date, the confidence and the mark.
constexpr BuiltinItem kAustralianMortality[] = {
    {"DateOfDeathNotice", "Date of Death Notice", 10, kDateMark, "DD/MM/YYYY"},
    {"Confidence", "Confidence Level", 2, kMark},
    {"Deceased", "Deceased Indicator", 2, kMark}};

// --- Premises that are not built yet come from an additional data set.

constexpr BuiltinItem kNotYetBuilt[] = {{"NtYtBlt", "Not Yet Built", 3}};

// Looks at the lookup keys of the request and not at the findings of the address. One key whose
// reference belongs to the data set is enough. Otherwise the value is left untouched and there is
// no "NO".
KXStatus AnswerNotYetBuilt(AddenzaComputeRequest& request) {
  const bool found = std::ranges::any_of(request.keys, [](const AddenzaLookupKey& key) {
    // A key may come without a reference, so the pointer is tested before the name is compared.
    return key.reference != nullptr && kernel::EqualNoCase(key.reference->data_set, "GBRNYB");
  });
  if (found) request.line.values[0].text = "YES";
  return 0;
}

// --- Verified matches. Tag 0 of the coded values is a word of 32 marks in hexadecimal digits; the
// source of an item is its mark.

constexpr BuiltinItem VerifiedMatch(const char* name, const char* description, uint32_t mark) {
  return {name, description, 1, 0, "", mark};
}

// The same bit means different things by country: 0x10000000 is the premise number here but a
// building name in the two arrays below. An array therefore fits only findings of its own country.
constexpr BuiltinItem kFrenchMatch[] = {
    VerifiedMatch("NonValidatedPremise", "Non-validated premise number", 0x10000000)};
// Mostly one bit for each statement, set independently of the others, so several items of one
// address can be "1" at once.
constexpr BuiltinItem kCanadianMatch[] = {
    VerifiedMatch("LrgVolBldgNameChanged", "Large Volume Receiver / Building Name Added or Changed",
                  0x10000000),
    VerifiedMatch("BuildingNumberChanged", "Building Number Added or Changed", 0x8000000),
    VerifiedMatch("StreetCorrected", "Street Non-trivially Corrected", 0x40000000),
    VerifiedMatch("RSMatched", "Route Service Matched", 0x80000000),
    VerifiedMatch("MunicipalityChanged", "Municipality Name Added or Changed", 0x1000000),
    VerifiedMatch("MunicipalityAliasMatched", "Municipality Name Alias Matched", 0x2000000),
    VerifiedMatch("ProvinceChanged", "Province Added or Changed", 0x4000000),
    VerifiedMatch("PostalCodeCorrected", "Postal Code Added or Corrected", 0x800000),
    VerifiedMatch("SubPremRetained", "Subpremise Retained", 1),
    VerifiedMatch("SecondaryNumRetained", "Secondary Number Retained", 2),
    VerifiedMatch("IdenPreStInfoRetained", "Identifiable Pre-Street Information Retained", 4),
    VerifiedMatch("GenPreStInfoRetained", "General Pre-Street Information Retained", 8),
    VerifiedMatch("PostStInfoRetained", "Post-Street Information Retained", 16)};
// ZIP and +4 code have a mark each, 0x100000 and 0x200000, where the Canadian postal code has the
// single mark 0x800000.
constexpr BuiltinItem kAmericanMatch[] = {
    VerifiedMatch("BldgFirmNameChanged", "Building/Firm Name Added or Changed", 0x10000000),
    VerifiedMatch("PrimaryNumberChanged", "Primary Number Added or Changed", 0x8000000),
    VerifiedMatch("UrbanizationChanged", "Urbanization Added or Changed", 0x20000000),
    VerifiedMatch("StreetCorrected", "Street Non-trivially Corrected", 0x40000000),
    VerifiedMatch("RRHCMatched", "Rural Route/Highway Contract Matched", 0x80000000),
    VerifiedMatch("CityNameChanged", "City Name Added or Changed", 0x1000000),
    VerifiedMatch("CityAliasMatched", "City Name Alias Matched", 0x2000000),
    VerifiedMatch("StateChanged", "State Added or Changed", 0x4000000),
    VerifiedMatch("ZIPCorrected", "5-digit ZIP Code Added or Corrected", 0x100000),
    VerifiedMatch("Plus4Corrected", "+4 Code Added to ZIP or Corrected", 0x200000),
    VerifiedMatch("SecondaryNumRetained", "Secondary Number Retained", 2),
    VerifiedMatch("IdenPreStInfoRetained", "Identifiable Pre-Street Information Retained", 4),
    VerifiedMatch("GenPreStInfoRetained", "General Pre-Street Information Retained", 8),
    VerifiedMatch("PostStInfoRetained", "Post-Street Information Retained", 16)};

// The first digit is the highest also in a shorter text; what is no digit counts as 0.
uint32_t ReadMarks(std::string_view text) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  uint32_t marks = 0;
  for (size_t i = 0; i < 8; ++i) {
    // Positions behind the end of the text count as 0 and still shift the word, which is what
    // keeps the first digit highest.
    const size_t digit = i < text.size() ? kDigits.find(kernel::ToUpper(text[i])) : 0;
    marks = marks << 4 | (digit != std::string_view::npos ? static_cast<uint32_t>(digit) : 0);
  }
  return marks;
}

// Turns the word of marks into one "1" or "0" for each item. With "18" in tag 0, a Canadian
// address gets "1" for both the building name and the building number, and "0" for the rest.
KXStatus AnswerVerifiedMatch(AddenzaComputeRequest& request) {
  const LL2Level* values = FindCodedValues(request.data);
  const LL2Tag* marks = values != nullptr ? values->FindTag(0) : nullptr;
  // Without marks the values stay unfilled, so that "not known" can be told from "0", which says
  // that a mark is not set.
  if (marks == nullptr || marks->sTagData.empty()) return 0;
  const uint32_t word = ReadMarks(marks->sTagData);
  for (size_t i = 0; i < request.items.size(); ++i) {
    // Items and values run in parallel, so the line needs at least as many values as the request
    // has items.
    request.line.values[i].text = (word & request.items[i].source) != 0 ? "1" : "0";
  }
  return 0;
}

// --- Delivery points in the United States. The source of an item is the tag of its coded value.

constexpr BuiltinItem CodedValue(const char* name, const char* description, uint32_t length,
                                 uint32_t tag) {
  return {name, description, length, 0, "", tag};
}

// The last item has no tag of its own. AnswerDeliveryPoint drops the last value on account of it,
// so new items have to go in before it.
constexpr BuiltinItem kDeliveryPointItems[] = {
    CodedValue("DPVFootnotes", "DPV Footnotes", 6, 9),
    CodedValue("DPVConfInd", "DPV Confirmation Ind", 6, 10),
    CodedValue("CMRAConfInd", "CMRA Confirmation Ind", 6, 11),
    CodedValue("DPVVacantInd", "DPV Vacant Ind", 6, 13),
    CodedValue("DPVNoStatInd", "DPV No-Stat Ind", 6, 14),
    CodedValue("PBSAInd", "PBSA Ind", 6, 15),
    {"EWSInd", "EWS Ind", 6}};
// These items declare a length of 3, while AnswerLink cuts their texts to 2 characters.
constexpr BuiltinItem kAddressConversion[] = {
    CodedValue("LACSLinkIndicator", "LACS Link Indicator", 3, 2),
    CodedValue("LACSLinkReturnCode", "LACS Link Return Code", 3, 3)};
constexpr BuiltinItem kSuiteLink[] = {
    CodedValue("SuiteLinkIndicator", "SuiteLink Indicator", 3, 5),
    CodedValue("SuiteLinkReturnCode", "SuiteLink Return Code", 3, 6)};
// No item has a source here, since AnswerNothing reads none. UINT32_MAX leaves the length
// practically unlimited.
constexpr BuiltinItem kMove[] = {{"NCOANewAddress", "NCOA New Address", UINT32_MAX},
                                 {"NCOAMoveStatus", "NCOA Move Status", UINT32_MAX},
                                 {"NCOAMoveType", "NCOA Move Type", UINT32_MAX},
                                 {"NCOAMoveDate", "NCOA Move Date", UINT32_MAX},
                                 {"NCOAMatchCode", "NCOA Match Code", UINT32_MAX}};

// Copies coded values by the tags in the items, cut to the longest length allowed. It visits every
// finding object of the address, and where two have the same tag the later one wins. Values whose
// tag is nowhere found keep their text.
void FillCodedValues(AddenzaComputeRequest& request, size_t longest) {
  for (const LL2Object& object : request.data.objects) {
    const LL2Level* values = object.type == datafiles::kFinding ? object.FindLevel(0) : nullptr;
    if (values == nullptr) continue;
    // Counts the values and not the items, because AnswerDeliveryPoint has made the values one
    // shorter. There must never be more values than items.
    for (size_t i = 0; i < request.line.values.size(); ++i) {
      const LL2Tag* tag = values->FindTag(static_cast<uint16_t>(request.items[i].source));
      if (tag != nullptr) request.line.values[i].text = tag->sTagData.substr(0, longest);
    }
  }
}

KXStatus AnswerDeliveryPoint(AddenzaComputeRequest& request) {
  // Has to happen before the values are filled. Otherwise the loop would look up a tag for an item
  // that names none. The line then has six values for seven items, and at least one value must be
  // there to remove.
  request.line.values.pop_back();  // no engine finds out about the last item
  FillCodedValues(request, 6);
  return 0;
}

// Serves both USALAC and USASTE, which differ only in the tags of their items: 2 and 3 for the
// one, 5 and 6 for the other.
KXStatus AnswerLink(AddenzaComputeRequest& request) {
  FillCodedValues(request, 2);
  return 0;
}

// Reports success and leaves the line alone, so the set can be asked for and its items stay
// without an answer from here.
KXStatus AnswerNothing(AddenzaComputeRequest&) { return 0; }

}  // namespace

// With constinit the compiler rejects a set whose initializer is not constant, so no set depends
// on the order in which files are initialized at run time. The code must match what the findings
// carry in tag 0, letter for letter.
constinit const BuiltinSet kGBRABS = Suppression("GBRABS", "Absolute Movers", kAbsoluteMovers);
constinit const BuiltinSet kGBRGSF = Suppression("GBRGSF", "Goneaways", kGoneaways);
constinit const BuiltinSet kGBRMPS =
    Suppression("GBRMPS", "Mailing Preference Service", kMailPreference);
constinit const BuiltinSet kGBRMSS =
    Suppression("GBRMSS", "Mortality Suppressions", kMortalitySuppressions);
constinit const BuiltinSet kGBRMOR = Suppression("GBRMOR", "Mortalities", kMortalities);
constinit const BuiltinSet kGBRABC = Suppression("GBRABC", "Absolute Contacts", kAbsoluteContacts);
// GBRNCA and GBRUSS both concern moves but are separate sets with levels of their own; neither
// reads the findings of the other.
constinit const BuiltinSet kGBRNCA = Suppression("GBRNCA", "NCOA Update", kChangeOfAddress);
constinit const BuiltinSet kGBRUSS = Suppression("GBRUSS", "NCOA Suppress", kMovedAway);
constinit const BuiltinSet kGBRTPS =
    Suppression("GBRTPS", "Telephone Preference Service", kTelephonePreference);
constinit const BuiltinSet kGBRFPS =
    Suppression("GBRFPS", "Fax Preference Service", kFaxPreference);
constinit const BuiltinSet kGBRTBR =
    Suppression("GBRTBR", "REaD Bereavement Register", kBereavements);
// Australian findings are stored like the British ones, so the same function answers them.
constinit const BuiltinSet kAUSMOR =
    Suppression("AUSMOR", "Pacific Micromarketing Mortality", kAustralianMortality);

// AnswerNotYetBuilt has this code written out as the name of the data set, so the two have to
// change together.
constinit const BuiltinSet kGBRNYB = {"GBRNYB", "NYB Source Indicator", kNotYetBuilt,
                                      AnswerNotYetBuilt, "Create NYB result"};

// The three sets for verified matches share one function. Only their arrays of items, and with
// them the marks, differ.
constinit const BuiltinSet kFRXVMA = {"FRXVMA", "Verified Match Information", kFrenchMatch,
                                      AnswerVerifiedMatch, "DC2: Unable to create FRXVMA result"};
constinit const BuiltinSet kCANVMA = {"CANVMA", "Verified Match Information", kCanadianMatch,
                                      AnswerVerifiedMatch, "DC2: Unable to create CANVMA result"};
constinit const BuiltinSet kUSAVMA = {"USAVMA", "Verified Match Information", kAmericanMatch,
                                      AnswerVerifiedMatch,
                                      "DC2: Unable to allocate USAVMA result structure"};

// Its function relies on the item without a tag being last in kDeliveryPointItems.
constinit const BuiltinSet kUSADPV = {"USADPV",
                                      "DPV Information",
                                      kDeliveryPointItems,
                                      AnswerDeliveryPoint,
                                      "DC2: Unable to allocate USADPV value",
                                      "USADPV"};
constinit const BuiltinSet kUSALAC = {"USALAC", "LACS Link Information", kAddressConversion,
                                      AnswerLink, "DC2: Unable to allocate USALAC result"};
constinit const BuiltinSet kUSASTE = {"USASTE",
                                      "SuiteLink Information",
                                      kSuiteLink,
                                      AnswerLink,
                                      "DC2: Unable to allocate USASTE result",
                                      "USASTE"};
// Gives 0 for every address, with no value filled in by its function.
constinit const BuiltinSet kUSANCA = {"USANCA", "NCOA Link", kMove, AnswerNothing,
                                      "DC2: Unable to allocate result field"};

}  // namespace addenza
