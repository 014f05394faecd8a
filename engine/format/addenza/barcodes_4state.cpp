// Postal barcodes whose bars have four shapes: those of Australia, the United Kingdom, Singapore
// and the Netherlands. Values are texts for the barcode font that the set's description names.
#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "engine/datafiles/code_text.h"
#include "engine/datafiles/range.h"
#include "engine/format/addenza/builtin_sets.h"
#include "kernel/characters.h"
#include "kernel/error.h"

namespace addenza {
namespace {

using datafiles::CodeScheme;
using datafiles::ElementName;

constexpr uint32_t kBars = AddenzaFieldDef::kBarcode;

// All sets here fail with this one status; only the text tells the causes apart.
KXStatus Failed(const char* why) { return KXReportError(kBuiltinSetFailed, why); }

// An empty result is the callers' only sign that the address has no code of this scheme, since the
// outcome of CodeText is not passed on.
std::string AddressCode(const UFElementData& data, CodeScheme scheme) {
  std::string code;
  datafiles::CodeText(datafiles::WithChosenMembers(data), scheme, 0, 0, &code);
  return code;
}

bool IsLetterOrDigit(char c) { return kernel::IsAnyLetter(c) || kernel::IsDigit(c); }

std::string LettersAndDigits(std::string_view text) {
  std::string kept;
  std::copy_if(text.begin(), text.end(), std::back_inserter(kept), IsLetterOrDigit);
  return kept;
}

// --- Australia: the customer barcode.
//
//   start  format  delivery point identifier  customer's information  parity  stop
//   2      4       16                         1, 16 or 31             12      2      bars
//
// A bar is written as the number of its shape: 0 full, 1 ascender, 2 descender, 3 tracker.

constexpr std::string_view kStartAndStop = "13";
// Tracker bars fill what the customer's information leaves of its field.
constexpr char kFiller = '3';
constexpr size_t kIdentifierDigits = 8;

// Code, identifier and information together take 21, 36 or 51 bars. These are multiples of three,
// which AppendParity needs to take in every bar. Each information character takes three bars, so a
// full field still has one filler: 5 characters fill 15 of 16 bars, 10 fill 30 of 31.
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

// Each decimal digit becomes two bars, its quotient and its remainder by 3: 7 gives "21" and 9
// gives "30".
void AppendDigits(std::string& bars, std::string_view digits) {
  for (char digit : digits) {
    bars += static_cast<char>('0' + (digit - '0') / 3);
    bars += static_cast<char>('0' + (digit - '0') % 3);
  }
}

// Three bars hold a number below 64.
void AppendTriple(std::string& bars, size_t number) {
  // The highest two bits come first: 27 is 16 + 2 * 4 + 3 and gives "123".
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
    // Brings the product back below 64: 32 doubled is 64, which becomes 3.
    if (a >= 64) a ^= 0x43;
  }
  return product;
}

// Reed-Solomon symbols for the bars between start and parity, three bars a symbol.
void AppendParity(std::string& bars) {
  // Coefficients from the constant term upwards; the leading 1 is implied by the shift below.
  constexpr std::array<unsigned, 4> kGenerator = {48, 17, 29, 30};  // and 1
  std::array<unsigned, 4> parity{};
  for (size_t i = 0; i + 2 < bars.size(); i += 3) {
    const auto shape = [&](size_t at) { return static_cast<unsigned>(bars[at] - '0'); };
    const unsigned factor = (shape(i) * 16 + shape(i + 1) * 4 + shape(i + 2)) ^ parity[3];
    // Runs downwards because each symbol needs the previous value of the one below it, which an
    // upward loop would have overwritten.
    for (size_t n = parity.size(); n-- > 0;) {
      parity[n] = Multiply(factor, kGenerator[n]) ^ (n > 0 ? parity[n - 1] : 0);
    }
  }
  // The highest symbol goes first, giving 4 * 3 = 12 bars.
  for (size_t n = parity.size(); n-- > 0;) AppendTriple(bars, parity[n]);
}

// Builds the bars apart and adds them to the value only at the end, so a failure leaves the value
// as it was.
KXStatus AustralianBars(const AustralianFormat& format, std::string_view identifier,
                        std::string_view information, std::string* value) {
  // Information that is too long is dropped whole, not cut, and the barcode is made with fillers
  // instead. Seven characters thus appear in barcode 67 but not in 52.
  if (information.size() > format.information_characters) information = {};
  std::string bars;
  AppendDigits(bars, format.code);
  AppendDigits(bars, identifier);
  // Taken before the information is added, so that the resize below pads the field to its fixed
  // length however few characters there are.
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

// Needs an identifier of eight characters without a leading zero, and fills three values, which
// must stand in the order of kAustralianItems. The first failure ends the work but leaves the
// values already made. As 67 goes before 52 and takes longer information, a character without a
// number is reported with the message of 67.
KXStatus AnswerAustralian(AddenzaComputeRequest& request) {
  KXAllocating what("Allocating barcode value");
  const std::string identifier = AddressCode(request.data, CodeScheme::kIdentifier);
  if (identifier.empty()) return Failed("Failed to create barcode (no DPID found)");
  // The post office gives no smaller numbers.
  if (identifier.size() != kIdentifierDigits || identifier[0] == '0') {
    return Failed(kFormat37.failure);
  }
  // Without this tag the information is empty and both longer barcodes get fillers only.
  const LL2Tag* tag = LL2FindTag(request.data, {datafiles::kFinding, 0, 0});
  const std::string_view information = tag != nullptr ? tag->sTagData : std::string_view();
  auto& values = request.line.values;
  KXStatus status = AustralianBars(kFormat37, identifier, {}, &values[0].text);
  if (status == 0) status = AustralianBars(kFormat67, identifier, information, &values[2].text);
  if (status == 0) status = AustralianBars(kFormat52, identifier, information, &values[1].text);
  return status;
}

// The order is that of the indexes in AnswerAustralian: 37, 52, 67.
constexpr BuiltinItem kAustralianItems[] = {
    {"", "", 37, kBars}, {"Ext52", "Ext52", 52, kBars}, {"Ext67", "Ext67", 67, kBars}};

// --- United Kingdom and Singapore: a text with a check character.

// A character's row and column are its numbers; the check character stands where the sums of both
// lead.
constexpr std::string_view kCheckTable = "ZUVWXY501234B6789AHCDEFGNIJKLMTOPQRS";
// The table has 36 characters, so this is the number of rows as well and serves as modulus for
// both sums.
constexpr size_t kCheckColumns = 6;

// False when the text has a character without bars.
bool AppendCheckCharacter(std::string& text) {
  // For "A1" the places are 17 and 8, or row 2, column 5 and row 1, column 2. The sums 3 and 7
  // lead to row 3, column 1, and the text becomes "A1C". Lower case is looked up as upper case but
  // stays as written, and a text that is refused is left unchanged.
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

// A missing postcode or suffix is no error: the value stays empty and the status is 0.
KXStatus AnswerBritish(AddenzaComputeRequest& request) {
  KXAllocating what("Allocating barcode value");
  const std::string_view postcode = ElementName(request.data, {datafiles::kPostcode});
  const std::string suffix = AddressCode(request.data, CodeScheme::kSuffix);
  if (postcode.empty() || suffix.empty()) return 0;
  std::string& value = request.line.values[0].text;
  // The limit of nine counts spaces too, as it applies before they are removed. "SW1A 1AA" with
  // the suffix "1A" gives "SW1A1AA1A", to which the check adds "L".
  value = LettersAndDigits(postcode.substr(0, 9)) + suffix;
  return AppendCheckCharacter(value) ? 0 : Failed("Invalid char in Postcde / Dps");
}

constexpr BuiltinItem kBritishItems[] = {{"CustBar", "Customer Barcode", 12, kBars, "(raw)"}};

KXStatus AnswerSingaporean(AddenzaComputeRequest& request) {
  KXAllocating what("Allocating barcode value");
  std::string postcode(ElementName(request.data, {datafiles::kPostcode}));
  // Anything but six digits leaves the value empty without an error. The table has all ten digits,
  // so the check cannot fail after this: "123456" becomes "1234562".
  const bool complete =
      postcode.size() == 6 && std::all_of(postcode.begin(), postcode.end(), kernel::IsDigit);
  if (complete && AppendCheckCharacter(postcode)) request.line.values[0].text = postcode;
  return 0;
}

constexpr BuiltinItem kSingaporeanItems[] = {{"CustBar", "Address Barcode", 30, kBars, "(raw)"}};

// --- Netherlands: postcode, house number and, behind an X, what follows the number.

struct DutchAddress {
  std::string postcode, house, addition;
};

// The first character decides whether the house is a run of digits or of letters, at most five
// long. Separators are then skipped, and the next run of letters and digits, cut to six, is the
// addition: "12-a" gives "12" and "a". A text that starts with neither kind gives no house, so the
// search goes on.
void TakeHouse(std::string_view text, DutchAddress& address) {
  const auto is_part =
      !text.empty() && kernel::IsDigit(text[0]) ? kernel::IsDigit : kernel::IsAnyLetter;
  const auto end =
      std::find_if_not(text.begin(), text.begin() + std::min<size_t>(text.size(), 5), is_part);
  address.house.assign(text.begin(), end);
  const auto addition = std::find_if(end, text.end(), IsLetterOrDigit);
  address.addition.assign(addition, std::find_if_not(addition, text.end(), IsLetterOrDigit));
  address.addition.resize(std::min<size_t>(address.addition.size(), 6));
}

// The first postcode and the first house found win. A box number can stand in for the house, cut
// to five characters and without splitting off an addition.
void TakeElement(uint16_t object, std::string_view text, DutchAddress& address) {
  text = datafiles::FirstName(text);
  if (object == datafiles::kPostcode && address.postcode.empty()) address.postcode = text;
  if (!address.house.empty()) return;
  if (object == datafiles::kPremise) TakeHouse(text, address);
  if (object == datafiles::kPoBox) address.house = text.substr(0, 5);
}

// With an addition that was typed though the data lack it: "12a".
std::string ChosenText(const LL2RangeItem& item) {
  if (item.ptTag.empty()) return item.psMatch;
  const std::string& text = item.ptTag.front().sTagData;
  // Puts the matched text in place of the member number and whatever follows it; a name without
  // that mark is kept whole.
  return text.substr(0, text.find(datafiles::kMemberNumber)) + item.psMatch;
}

// Goes through the address in its stored order. As TakeElement keeps the first find, the tag of a
// level comes before the range items of that level.
DutchAddress ReadDutchAddress(const UFElementData& data) {
  DutchAddress address;
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      if (!level.tags.empty()) TakeElement(object.type, level.tags.front().sTagData, address);
      for (const LL2RangeItem& item : level.range.items) {
        if (!item.psMatch.empty()) TakeElement(item.wObjType, ChosenText(item), address);
      }
    }
  }
  return address;
}

KXStatus AnswerDutch(AddenzaComputeRequest& request) {
  KXAllocating what("Allocating barcode value");
  const DutchAddress address = ReadDutchAddress(request.data);
  const std::string& postcode = address.postcode;
  // An address without a house, or a postcode without letters, gets an empty value and no error.
  // Only a postcode that has letters but not six characters after cleaning is a failure.
  if (address.house.empty() ||
      std::none_of(postcode.begin(), postcode.end(), kernel::IsAnyLetter)) {
    return 0;
  }
  std::string& value = request.line.values[0].text;
  value = LettersAndDigits(postcode);
  if (value.size() != 6) return Failed("Invalid postcode");
  value += address.house;
  // "1012 AB" with house "13" and addition "hs" gives "1012AB13Xhs".
  if (!address.addition.empty()) value += "X" + address.addition;
  return 0;
}

constexpr BuiltinItem kDutchItems[] = {{"TPGKIXBar", "TPG KIX Barcode", 18, kBars}};

}  // namespace

// Behind \1 a description says how its values are shown.
const BuiltinSet kAUSBAR = {"AUSBAR", "Customer barcode\1font=Orvo 4State Barcode;bold",
                            kAustralianItems, AnswerAustralian};
const BuiltinSet kGBRBAR = {"GBRBAR", "Customer Barcode\1font=CustomerCode Plain", kBritishItems,
                            AnswerBritish};
const BuiltinSet kSGFBAR = {"SGFBAR", "Address Barcode\1font=CustomerCode Plain", kSingaporeanItems,
                            AnswerSingaporean};
const BuiltinSet kNLDBAR = {"NLDBAR", "TPG KIX Barcode\1font=CustomerCode Plain", kDutchItems,
                            AnswerDutch};

}  // namespace addenza
