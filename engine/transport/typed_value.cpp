#include "engine/transport/typed_value.h"

#include <algorithm>
#include <utility>

#include "kernel/text/text.h"

namespace {

constexpr size_t kDescribedTextLimit = 127;

void WriteWithLength(ByteWriter& out, std::string_view text) {
  out.U32(static_cast<uint32_t>(text.size() + 1));
  out.Text(text);
}

}  // namespace

ACCValue ACCValue::Text(std::string text, uint32_t id, uint16_t flags, uint16_t attribute) {
  return {id, static_cast<uint16_t>(kText | flags), attribute, std::move(text)};
}

ACCValue ACCValue::Number(uint32_t number, uint32_t id, uint16_t flags, uint16_t attribute) {
  return {id, static_cast<uint16_t>(kNumber | flags), attribute, {}, number};
}

ACCValue ACCValue::Pair(uint32_t first, uint32_t second, uint32_t id, uint16_t flags,
                        uint16_t attribute) {
  return {id, static_cast<uint16_t>(kPair | flags), attribute, {}, first, second};
}

ACCValue ACCValue::Count(uint64_t count, uint32_t id, uint16_t flags, uint16_t attribute) {
  return Pair(static_cast<uint32_t>(count), static_cast<uint32_t>(count >> 32), id, flags,
              attribute);
}

void ACCValue::Write(ByteWriter& out, Form form) const {
  const bool described = form == Form::kDescribed;
  out.U32(id);
  out.U16(type);
  out.U16(attribute);
  switch (Kind()) {
    case kText:
      if (described) {
        WriteWithLength(out, std::string_view(text).substr(0, kDescribedTextLimit));
      } else {
        out.Text(text);
      }
      break;
    case kNumber:
      if (described) out.U32(4);
      out.U32(first);
      break;
    case kPair:
      if (described) {
        WriteWithLength(out, std::to_string(first) + " " + std::to_string(second));
      } else {
        out.U32(first);
        out.U32(second);
      }
      break;
    default:
      if (described) out.U32(0);
  }
}

ACCValue ACCValue::Read(ByteReader& in, Form form) {
  const bool described = form == Form::kDescribed;
  ACCValue value;
  value.id = in.U32();
  value.type = in.U16();
  value.attribute = in.U16();
  const size_t length = described ? in.U32() : SIZE_MAX;
  switch (value.Kind()) {
    case kText:
      value.text = in.Text().substr(0, length);
      break;
    case kNumber:
      value.first = in.U32();
      break;
    case kPair:
      if (described) {
        const std::string pair(in.Text());
        const char* rest = nullptr;
        value.first = static_cast<uint32_t>(KXStrToLong(pair.c_str(), &rest));
        value.second = static_cast<uint32_t>(KXStrToLong(*rest != 0 ? rest + 1 : rest));
      } else {
        value.first = in.U32();
        value.second = in.U32();
      }
      break;
    case kEmpty:
      break;
    default:
      in.Fail();
  }
  return in.Ok() ? value : ACCValue{};
}
