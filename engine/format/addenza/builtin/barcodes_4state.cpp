// Postal barcodes whose bars have four shapes: those of Australia, the United Kingdom, Singapore
// and the Netherlands. Values are texts for the barcode font that the set's description names.
#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/records/range.h"
#include "engine/format/addenza/builtin/builtin_sets.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace addenza {
namespace {

using datafiles::ElementName;

constexpr uint32_t kBars = AddenzaFieldDef::kBarcode;
constexpr char kNoMemory[] = "Allocating barcode item";

KXStatus Failed(const char* why) { return KXReportError(kBuiltinSetFailed, why); }

// --- Australia: the customer barcode.
//
//   start  format  delivery point identifier  customer's information  parity  stop
//   2      4       16                         1, 16 or 31             12      2      bars
//
// A bar is written as the number of its shape: 0 full, 1 ascender, 2 descender, 3 tracker.

constexpr std::string_view kStartAndStop = "13";
constexpr char kFiller = '3';
constexpr size_t kIdentifierDigits = 8;

struct AustralianFormat {
  std::string_view code;
  size_t information_bars;
  size_t information_characters;
  const char* failure;
};
constexpr AustralianFormat kFormat37 = {"11", 1, 0, "Failed to create barcode 37"};
constexpr AustralianFormat kFormat52 = {
    "59", 16, 5, "Failed to create barcode 52 (invalid customer information)"};
constexpr AustralianFormat kFormat67 = {
    "62", 31, 10, "Failed to create barcode 67 (invalid customer information)"};

void AppendDigits(std::string& bars, std::string_view digits) {
  for (char digit : digits) {
    bars += static_cast<char>('0' + (digit - '0') / 3);
    bars += static_cast<char>('0' + (digit - '0') % 3);
  }
}

// Three bars hold a number below 64.
void AppendTriple(std::string& bars, size_t number) {
  for (int shift : {4, 2, 0}) bars += static_cast<char>('0' + ((number >> shift) & 3));
}

// In the order of their numbers.
constexpr std::string_view kInformationCharacters =
    "ABC DEF#GHIabcdeJKLfMNOgPQRhijklSTUmVWXnYZ0opqrs123t456u789vwxyz";

// In the field of 64 elements, whose polynomial is x^6 + x + 1.
unsigned Multiply(unsigned a, unsigned b) {
  unsigned product = 0;
  for (; b != 0; b >>= 1) {
    if ((b & 1) != 0) product ^= a;
    a <<= 1;
    if (a >= 64) a ^= 0x43;
  }
  return product;
}

// Reed-Solomon symbols for the bars between start and parity, three bars a symbol.
void AppendParity(std::string& bars) {
  constexpr std::array<unsigned, 4> kGenerator = {48, 17, 29, 30};  // and 1
  std::array<unsigned, 4> parity{};
  for (size_t i = 0; i + 2 < bars.size(); i += 3) {
    const auto shape = [&](size_t at) { return static_cast<unsigned>(bars[at] - '0'); };
    const unsigned factor = (shape(i) * 16 + shape(i + 1) * 4 + shape(i + 2)) ^ parity[3];
    for (size_t n = parity.size(); n-- > 0;) {
      parity[n] = Multiply(factor, kGenerator[n]) ^ (n > 0 ? parity[n - 1] : 0);
    }
  }
  for (size_t n = parity.size(); n-- > 0;) AppendTriple(bars, parity[n]);
}

KXStatus AustralianBars(const AustralianFormat& format, std::string_view identifier,
                        std::string_view information, std::string* value) {
  if (information.size() > format.information_characters) information = {};
  std::string bars;
  AppendDigits(bars, format.code);
  AppendDigits(bars, identifier);
  const size_t end = bars.size() + format.information_bars;
  for (char character : information) {
    const size_t number = kInformationCharacters.find(character);
    if (number == std::string_view::npos) return Failed(format.failure);
    AppendTriple(bars, number);
  }
  bars.resize(end, kFiller);
  AppendParity(bars);
  value->append(kStartAndStop).append(bars).append(kStartAndStop);
  return 0;
}

KXStatus AnswerAustralian(AddenzaComputeRequest& request) {
  // Streets and localities have identifiers too, for addresses without one of their own.
  std::string identifier;
  if (datafiles::CodeText(datafiles::WithChosenMembers(request.data),
                          datafiles::CodeScheme::kIdentifier, 0, 0, &identifier) != 0) {
    return Failed("Failed to create barcode (no DPID found)");
  }
  // The post office gives no smaller numbers.
  if (identifier.size() != kIdentifierDigits || identifier[0] == '0') {
    return Failed(kFormat37.failure);
  }
  // A text of the address itself comes from the verification engine.
  std::string_view information = ElementName(request.data, {datafiles::kFinding, 0, 0});
  if (information.empty()) information = ElementName(request.data, datafiles::kCustomerText);
  auto& values = request.line.values;
  KXStatus status = AustralianBars(kFormat37, identifier, {}, &values[0].text);
  if (status == 0) status = AustralianBars(kFormat67, identifier, information, &values[2].text);
  if (status == 0) status = AustralianBars(kFormat52, identifier, information, &values[1].text);
  return status;
}

constexpr BuiltinItem kAustralianItems[] = {
    {"", "", 37, kBars}, {"Ext52", "Ext52", 52, kBars}, {"Ext67", "Ext67", 67, kBars}};

// --- United Kingdom and Singapore: a text with a check character.

// A character's row and column are its numbers; the check character stands where the sums of both
// lead.
constexpr std::string_view kCheckTable = "ZUVWXY501234B6789AHCDEFGNIJKLMTOPQRS";
constexpr size_t kCheckColumns = 6;

// False when the text has a character without bars.
bool AppendCheckCharacter(std::string& text) {
  size_t row = 0, column = 0;
  for (char character : text) {
    const size_t place = kCheckTable.find(kernel::ToUpper(character));
    if (place == std::string_view::npos) return false;
    row += place / kCheckColumns;
    column += place % kCheckColumns;
  }
  text += kCheckTable[row % kCheckColumns * kCheckColumns + column % kCheckColumns];
  return true;
}

// Longer codes, which local data in the same data map may have, are no suffixes. 0 for none.
uint8_t FindSuffix(const UFElementData& address) {
  for (const LL2Object& object : address.objects) {
    for (const LL2Level& level : object.levels) {
      if (level.ancillary.size() == 1) return level.ancillary[0];
    }
  }
  return 0;
}

KXStatus AnswerBritish(AddenzaComputeRequest& request) {
  const UFElementData address = datafiles::WithChosenMembers(request.data);
  const std::string_view postcode = ElementName(address, {datafiles::kPostcode}).substr(0, 9);
  const uint8_t suffix_number = FindSuffix(address);
  if (postcode.empty() || suffix_number == 0) return 0;
  const std::string suffix = datafiles::SuffixText(suffix_number);
  std::string& value = request.line.values[0].text;
  value = kernel::Only(postcode, kernel::IsAlnum) + suffix;
  if (suffix.empty() || !AppendCheckCharacter(value))
    return Failed("Invalid char in Postcde / Dps");
  return 0;
}

constexpr BuiltinItem kBritishItems[] = {{"CustBar", "Customer Barcode", 12, kBars, "(raw)"}};

KXStatus AnswerSingaporean(AddenzaComputeRequest& request) {
  std::string postcode(ElementName(request.data, {datafiles::kPostcode}));
  const bool complete = postcode.size() == 6 && std::ranges::all_of(postcode, kernel::IsDigit);
  if (complete && AppendCheckCharacter(postcode)) request.line.values[0].text = postcode;
  return 0;
}

constexpr BuiltinItem kSingaporeanItems[] = {{"CustBar", "Address Barcode", 30, kBars, "(raw)"}};

// --- Netherlands: postcode, house number and, behind an X, what follows the number.

// A member of a run keeps an addition that was typed though the data lack it: "12a".
std::string PremiseText(const UFElementData& data, const UFElementData& address) {
  if (const LL2Range* range = LL2GetRangeOfData(data)) {
    for (const LL2RangeItem& item : range->items) {
      if (item.wObjType != datafiles::kPremise || item.wLevelNum != 0) continue;
      if (item.psMatch.empty()) continue;
      if (item.ptTag.empty()) return item.psMatch;
      return datafiles::FillTemplate(datafiles::FirstName(item.ptTag.front().sTagData),
                                     item.psMatch);
    }
  }
  return std::string(ElementName(address, {datafiles::kPremise, 0}));
}

// Takes the characters of a kind from the start of the text.
std::string TakeWhile(std::string_view& text, bool (*fits)(char), size_t most) {
  const size_t length = std::min(kernel::SkipWhile(text, 0, fits), most);
  std::string taken(text.substr(0, length));
  text.remove_prefix(length);
  return taken;
}

// "13 hs" gives "13Xhs". Empty without a house number, which may consist of letters.
std::string HouseCode(std::string_view premise) {
  std::string house = TakeWhile(premise, kernel::IsDigit, 5);
  if (house.empty()) house = TakeWhile(premise, kernel::IsAnyLetter, 5);
  if (house.empty()) return {};
  while (!premise.empty() && !kernel::IsAlnum(premise[0])) premise.remove_prefix(1);
  const std::string addition = TakeWhile(premise, kernel::IsAlnum, 6);
  return addition.empty() ? house : house + "X" + addition;
}

KXStatus AnswerDutch(AddenzaComputeRequest& request) {
  const UFElementData address = datafiles::WithChosenMembers(request.data);
  const std::string_view postcode = ElementName(address, {datafiles::kPostcode}).substr(0, 7);
  std::string house = HouseCode(PremiseText(request.data, address));
  if (house.empty()) house = ElementName(address, {datafiles::kPoBox}).substr(0, 5);
  if (house.empty() || std::ranges::none_of(postcode, kernel::IsAnyLetter)) return 0;
  std::string& value = request.line.values[0].text;
  value = kernel::Only(postcode, kernel::IsAlnum);
  if (value.size() != 6) return Failed("Invalid postcode");
  value += house;
  return 0;
}

constexpr BuiltinItem kDutchItems[] = {{"TPGKIXBar", "TPG KIX Barcode", 18, kBars}};

}  // namespace

// Behind \1 a description says how its values are shown.
constinit const BuiltinSet kAUSBAR = {"AUSBAR", "Customer barcode\1font=Orvo 4State Barcode;bold",
                                      kAustralianItems, AnswerAustralian,
                                      "allocating barcode item"};
constinit const BuiltinSet kGBRBAR = {"GBRBAR", "Customer Barcode\1font=CustomerCode Plain",
                                      kBritishItems, AnswerBritish, kNoMemory};
constinit const BuiltinSet kSGFBAR = {"SGFBAR", "Address Barcode\1font=CustomerCode Plain",
                                      kSingaporeanItems, AnswerSingaporean, kNoMemory};
constinit const BuiltinSet kNLDBAR = {"NLDBAR", "TPG KIX Barcode\1font=CustomerCode Plain",
                                      kDutchItems, AnswerDutch, kNoMemory};

}  // namespace addenza
