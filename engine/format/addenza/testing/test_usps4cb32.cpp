// Stands in for the post office's library of Intelligent Mail barcodes in tests. It does not know
// how bars are made, only the four examples that the post office publishes with its standard.
#include <cstring>

namespace {

constexpr char kTrackingCode[] = "01234567094987654321";

struct Example {
  const char* routing_code;
  const char* bars;
};
constexpr Example kExamples[] = {
    {"", "ATTFATTDTTADTAATTDTDTATTDAFDDFADFDFTFFFFFTATFAAAATDFFTDAADFTFDTDT"},
    {"01234", "DTTAFADDTTFTDTFTFDTDDADADAFADFATDDFTAAAFDTTADFAAATDFDTDFADDDTDFFT"},
    {"012345678", "ADFTTAFDTTTTFATTADTAAATFTFTATDAAAFDDADATATDTDTTDFDTDATADADTDFFTFA"},
    {"01234567891", "AADTFFDFTDADTAADAATFDTDDAAADDTDTTDAFADADDDTFFFDDTTTADFAAADFTDAADA"},
};

}  // namespace

extern "C" __attribute__((visibility("default"))) int USPS4CB(const char* tracking_code,
                                                              const char* routing_code,
                                                              char* bars) {
  if (std::strcmp(tracking_code, kTrackingCode) != 0) return 11;
  for (const Example& example : kExamples) {
    if (std::strcmp(routing_code, example.routing_code) != 0) continue;
    std::strcpy(bars, example.bars);
    return 0;
  }
  return 13;
}
