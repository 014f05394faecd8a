// The encoder of Intelligent Mail barcodes behind the set USAIMB: a library of its own with the
// entry of the post office's, which can therefore take its place. The bars are made by zint.
#include <zint.h>

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>

namespace {

constexpr int kEncoded = 0, kNotEncoded = 1, kBadTrackingCode = 11, kBadRoutingCode = 13;
constexpr int kBarCount = 65;

bool IsDigits(std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; }

// Zint draws three rows, and a gap behind each bar.
char BarLetter(const zint_symbol& symbol, int bar) {
  const auto is_set = [&](int row) {
    return (symbol.encoded_data[row][bar * 2 / 8] >> (bar * 2 % 8) & 1) != 0;
  };
  const bool ascends = is_set(0), descends = is_set(2);
  return ascends ? (descends ? 'F' : 'A') : (descends ? 'D' : 'T');
}

}  // namespace

// Writes the letters of 65 bars and a NUL.
extern "C" __attribute__((visibility("default"))) int USPS4CB(const char* tracking_code,
                                                              const char* routing_code,
                                                              char* bars) try {
  const std::string_view tracking = tracking_code, routing = routing_code;
  if (tracking.size() != 20 || !IsDigits(tracking) || tracking[1] > '4') return kBadTrackingCode;
  constexpr size_t kRoutingLengths[] = {0, 5, 9, 11};
  if (std::ranges::count(kRoutingLengths, routing.size()) == 0 || !IsDigits(routing))
    return kBadRoutingCode;

  const std::unique_ptr<zint_symbol, void (*)(zint_symbol*)> symbol(ZBarcode_Create(),
                                                                    ZBarcode_Delete);
  if (symbol == nullptr) return kNotEncoded;
  symbol->symbology = BARCODE_USPS_IMAIL;
  const std::string text = std::string(tracking).append(routing.empty() ? "" : "-").append(routing);
  const auto* bytes = reinterpret_cast<const unsigned char*>(text.c_str());
  if (ZBarcode_Encode(symbol.get(), bytes, static_cast<int>(text.size())) >= ZINT_ERROR)
    return kNotEncoded;

  for (int bar = 0; bar < kBarCount; ++bar) bars[bar] = BarLetter(*symbol, bar);
  bars[kBarCount] = '\0';
  return kEncoded;
} catch (const std::bad_alloc&) {
  return kNotEncoded;
}
