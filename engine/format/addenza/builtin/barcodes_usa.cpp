// Postal barcodes of the United States. POSTNET values are digits for a barcode font. The bars of
// the Intelligent Mail barcode come from the post office's own library, which customers install
// beside the program.
#include <algorithm>
#include <array>
#include <mutex>
#include <string>
#include <string_view>

#include "engine/datafiles/records/range.h"
#include "engine/format/addenza/builtin/builtin_sets.h"
#include "engine/format/addenza/builtin/delivery_point_code.h"
#include "kernel/error.h"
#include "kernel/program/process.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

using datafiles::ElementName;

constexpr uint32_t kBarcodeField = AddenzaFieldDef::kBarcode;

// Tags of the engines' findings, level 0. The first may also hold findings of another kind.
constexpr uint16_t kDeliveryPointTag = 0;
constexpr uint16_t kCheckDigitTag = 1;
constexpr uint16_t kTrackingCodeTag = 17;

std::string_view Finding(const UFElementData& data, uint16_t tag) {
  return ElementName(data, {datafiles::kFinding, 0, tag});
}

// Empty unless there are exactly so many digits.
std::string_view FindDigits(const UFElementData& data, uint16_t tag, size_t count) {
  const std::string_view text = Finding(data, tag);
  const bool digits = std::ranges::all_of(text, kernel::IsDigit);
  return digits && text.size() == count ? text : std::string_view();
}

// Most +4 codes stand in runs beside the house numbers, so the members must have been chosen.
std::string_view PostcodePart(const UFElementData& data, uint16_t level, size_t length) {
  return ElementName(data, {datafiles::kPostcode, level}).substr(0, length);
}

// --- POSTNET

KXStatus AnswerPostnet(AddenzaComputeRequest& request) {
  const UFElementData data = datafiles::WithChosenMembers(request.data);
  DeliveryPointCode code;
  code.delivery_point = FindDigits(data, kDeliveryPointTag, 2);
  code.check_digit = FindDigits(data, kCheckDigitTag, 1);
  if (!code.delivery_point.empty() && !code.check_digit.empty()) {
    code.code.append(PostcodePart(data, 0, 5)).append(PostcodePart(data, 1, 4));
    code.code += code.delivery_point + code.check_digit;
  } else if (auto computed = DPCBuild(data)) {
    code = std::move(*computed);
  } else {
    return KXReportError(kBuiltinSetFailed, "Couldn't create USA barcode");
  }
  auto& values = request.line.values;
  values[0].text = std::move(code.code);
  values[1].text = std::move(code.delivery_point);
  values[2].text = std::move(code.check_digit);
  return 0;
}

constexpr BuiltinItem kPostnetItems[] = {{"", "", 14, kBarcodeField, "/raw/"},
                                         {"DPC", "DPC", 2, kBarcodeField},
                                         {"CheckDigit", "Check Digit", 1, kBarcodeField}};

// --- Intelligent Mail

constexpr KXStatus kEncoderMissing = -2912;
constexpr KXStatus kEncoderEntryMissing = -2913;
constexpr KXStatus kEncoderFailed = -2914;

constexpr char kLibrary[] = "usps4cb32.dll";
constexpr char kFunction[] = "USPS4CB";

// Writes the letters of 65 bars and a NUL; 0 for success.
using USPS4CB = int (*)(const char* tracking_code, const char* routing_code, char* bars);
constexpr size_t kBarCount = 65;

// The set keeps the library until it is closed; the system counts how many have it.
KXStatus USPSIMBLoad(std::shared_ptr<void>& library, USPS4CB* function) {
  if (library == nullptr) {
    void* handle = nullptr;
    if (!kernel::LoadLibraryIfPresent(kLibrary, &handle)) {
      return KXReportError(kEncoderMissing, kLibrary);
    }
    library.reset(handle, KXLibraryFree);
  }
  *function = reinterpret_cast<USPS4CB>(KXLibraryBind(library.get(), kFunction));
  if (*function != nullptr) return 0;
  library.reset();  // another one may have been installed by the next time
  return KXReportError(kEncoderEntryMissing, kFunction);
}

KXStatus EncodeBars(USPS4CB encode, const std::string& tracking_code,
                    const std::string& routing_code, std::string* value) {
  static std::mutex one_at_a_time;  // nothing is known of threads in the library
  std::array<char, kBarCount + 1> bars{};
  bars.fill(' ');
  bars.back() = '\0';
  int failure = 0;
  {
    std::lock_guard guard(one_at_a_time);
    failure = encode(tracking_code.c_str(), routing_code.c_str(), bars.data());
  }
  if (failure != 0) {
    KXReportError(kEncoderFailed, kernel::Format("USPS IMb API return code %u", failure + 0U));
    KXReportError(kEncoderFailed, "Error when calling USPS IMB engine");
    KXReportError(kBuiltinSetFailed, "Couldn't create USA IMB barcode");
    return kEncoderFailed;
  }
  value->assign(bars.data(), kBarCount);
  return 0;
}

KXStatus AnswerIntelligentMail(AddenzaComputeRequest& request) {
  USPS4CB encode = nullptr;
  RETURN_IF_ERROR(USPSIMBLoad(request.kept, &encode));

  const UFElementData data = datafiles::WithChosenMembers(request.data);
  const std::string tracking_code(Finding(data, kTrackingCodeTag).substr(0, 20));
  std::string routing_code(PostcodePart(data, 0, 5));
  std::string& value = request.line.values[0].text;
  if (routing_code.size() != 5 || tracking_code.size() != 20) {
    value.assign(kBarCount, ' ');
    return 0;
  }
  const std::string_view add_on = PostcodePart(data, 1, 4);
  if (add_on.size() == 4) {
    routing_code.append(add_on).append(FindDigits(data, kDeliveryPointTag, 2));
  }
  return EncodeBars(encode, tracking_code, routing_code, &value);
}

constexpr BuiltinItem kIntelligentMailItems[] = {{"Barcode", "Barcode", kBarCount, kBarcodeField}};

}  // namespace

// Behind \1 a description says how its values are shown.
constinit const BuiltinSet kUSABAR = {"USABAR", "Postnet barcode\1font=USPS Barcode", kPostnetItems,
                                      AnswerPostnet};
constinit const BuiltinSet kUSAIMB = {"USAIMB", "Intelligent Mail barcode\1font=USPSIMBStandard",
                                      kIntelligentMailItems, AnswerIntelligentMail,
                                      "Allocating instance for USPS IMB engine"};

}  // namespace addenza
