// Whatever the bytes are, what is read from them as values survives another journey.
#include "engine/transport/typed_value.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (const ACCValue::Form form : {ACCValue::Form::kDescribed, ACCValue::Form::kCompact}) {
    ByteReader in(data, size);
    while (in.Remaining() > 0) {
      const ACCValue value = ACCValue::Read(in, form);
      if (!in.Ok()) break;
      ByteWriter out;
      value.Write(out, ACCValue::Form::kCompact);
      ByteReader again(out.View());
      if (ACCValue::Read(again, ACCValue::Form::kCompact) != value) __builtin_trap();
    }
  }
  return 0;
}
