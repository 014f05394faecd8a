/*
 * Packs the lookup request and its reply into bytes and reads them back. One template for each
 * message names its fields; Write runs it with a FieldWriter and Read with a FieldReader, which
 * keeps both directions in the same order, and Finish turns a failure during reading into the
 * returned status.
 */
#include "engine/verification/client/protocol/lookup_message.h"

#include "engine/verification/client/protocol/fields.h"

namespace protocol {
namespace {

constexpr size_t kLongestLookupText = 255;

// The message is const when called from Write and not from Read; auto& accepts both.
void LookupFields(auto& fields, auto& message) {
  fields.Text(message.postcode, kLongestLookupText);
  fields.Text(message.extension, kLongestLookupText);
}

void LookupReplyFields(auto& fields, auto& reply) {
  fields.template List<uint16_t>(reply.positions, sizeof(uint32_t),
                                 [&](auto& position) { fields.Long(position); });
}

}  // namespace

void LookupMessage::Write(ByteWriter& bytes) const {
  FieldWriter fields(bytes);
  LookupFields(fields, *this);
}

KXStatus LookupMessage::Read(ByteReader& bytes) {
  FieldReader fields(bytes);
  LookupFields(fields, *this);
  return fields.Finish("SLG: Bad lookup request");
}

void LookupReply::Write(ByteWriter& bytes) const {
  FieldWriter fields(bytes);
  LookupReplyFields(fields, *this);
}

KXStatus LookupReply::Read(ByteReader& bytes) {
  FieldReader fields(bytes);
  LookupReplyFields(fields, *this);
  return fields.Finish("SLC: Bad lookup reply");
}

}  // namespace protocol
