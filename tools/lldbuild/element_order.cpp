#include "tools/lldbuild/element_order.h"

#include <string>

#include "kernel/element_code.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

using namespace datafiles;

namespace {

DDFElementCode ReadLevel(std::string_view text) {
  DDFElementCode code;
  bool whole = text.size() == 2 && DDFParseElement(text, code).empty();
  if (!whole || code.level == kAnyElement || code.object == kCodeText || code.object == kUnplaced) {
    throw InputError("expected levels such as S1, not " + std::string(text));
  }
  return code;
}

}  // namespace

ElementOrder::ElementOrder(std::string_view codes) {
  for (std::string_view text : kernel::Split(codes, ' ')) {
    if (text.empty()) continue;
    DDFElementCode code = ReadLevel(text);
    if (PlaceOf(code.object, code.level) != kNone) {
      throw InputError(std::string(text) + " stands in the order twice");
    }
    Add(code.object, code.level);
  }
}

void ElementOrder::AddMissing(std::string_view codes) {
  for (std::string_view text : kernel::Split(codes, ' ')) {
    if (text.empty()) continue;
    DDFElementCode code = ReadLevel(text);
    if (PlaceOf(code.object, code.level) == kNone) Add(code.object, code.level);
  }
}

void ElementOrder::Add(uint16_t object, uint16_t level) {
  if (object != kName || object != last_object_) ++size_;
  if (size_ > kMaxPlaces) throw InputError("more levels than an address can have");
  places_[object][level] = static_cast<uint8_t>(size_ - 1);
  last_object_ = object;
}

}  // namespace lldbuild
