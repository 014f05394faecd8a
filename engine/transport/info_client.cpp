// Numbers are little-endian u32 unless said otherwise, texts end with their NUL, values stand in
// typed_value.h. Requests have the parameter 1; that of a reply is 0 when its values are described.
//
//   request  payload                              reply
//   1701     -                                    -       opens the conversation
//   1702     -                                    1752
//   1703     API                                  1753
//   1704     API, row                             1754
//   1705     API, row, item, value                -
//   1706     three words                          -
//   1707     count, for each: API, row            1755
//   1708     API, row, item, two u16, value       1756
//   1709     API, row, item, value                1754
//
//   reply    payload
//   1752     count, for each: API, name
//   1753     count, for each: row, name, u16 attribute, u16 type, largest, smallest, default, unit
//   1754     a list: count, values
//   1755     count, lists
//   1756     u16; unless that is 0, three more u16 and a text
#include "engine/transport/info_client.h"

#include <utility>

#include "kernel/bytes.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"

namespace {

enum Code : uint32_t {
  kOpen = 1701,
  kListApis,
  kReportFields,
  kQuery,
  kChange,
  kCommand,
  kQueries,
  kSetInfo,
  kQueryItem,

  kApisReply = 1752,
  kFieldsReply,
  kListReply,
  kListsReply,
  kAnswerReply,
};

constexpr uint32_t kParameter = 1;
constexpr size_t kLongestName = 127;

using Values = std::vector<ACCValue>;

// What one transaction brought; a reply replaces an earlier one of its kind.
struct Replies {
  std::vector<ACGListApis::Api> apis;
  std::vector<COMReportField> fields;
  std::vector<Values> lists;
  ACGSetInfo::Answer answer;
};

// A count and that many entries. Memory is taken only for those that are really there.
template <typename Read>
auto ReadCounted(ByteReader& in, Read read) {
  std::vector<decltype(read(in))> entries;
  for (uint32_t left = in.U32(); left > 0 && in.Ok(); --left) entries.push_back(read(in));
  return entries;
}

std::string ReadName(ByteReader& in) { return std::string(in.Text().substr(0, kLongestName)); }

ACGListApis::Api ReadApi(ByteReader& in) { return {.id = in.U32(), .name = ReadName(in)}; }

COMReportField ReadField(ByteReader& in) {
  return {.row = in.U32(),
          .name = ReadName(in),
          .attribute = in.U16(),
          .type = in.U16(),
          .largest = in.U32(),
          .smallest = in.U32(),
          .standard = in.U32(),
          .unit = ReadName(in)};
}

ACGSetInfo::Answer ReadAnswer(ByteReader& in) {
  const uint16_t first = in.U16();
  if (first == 0) return {};
  return {.words = {first, in.U16(), in.U16(), in.U16()}, .text = std::string(in.Text())};
}

// False for a reply that is cut short or damaged.
bool Decode(const COMMessage& reply, ACCValue::Form form, Replies& replies) {
  const auto read_list = [form](ByteReader& list) {
    return ReadCounted(list, [form](ByteReader& value) { return ACCValue::Read(value, form); });
  };
  ByteReader in(reply.bytes);
  switch (reply.code) {
    case kApisReply:
      replies.apis = ReadCounted(in, ReadApi);
      break;
    case kFieldsReply:
      replies.fields = ReadCounted(in, ReadField);
      break;
    case kListReply:
      replies.lists.clear();
      replies.lists.push_back(read_list(in));
      break;
    case kListsReply:
      replies.lists = ReadCounted(in, read_list);
      break;
    case kAnswerReply:
      replies.answer = ReadAnswer(in);
      break;
  }
  return in.Ok();
}

// A request with replies.
KXStatus Ask(ACGSession& session, Code code, const ByteWriter& payload, Replies& replies) {
  bool sound = true;
  const auto decode = [&](COMConnection&, const COMMessage& reply) {
    KXAllocating what("In ListAPICallback");
    session.form = reply.parameter == 0 ? ACCValue::Form::kDescribed : ACCValue::Form::kCompact;
    sound = Decode(reply, session.form, replies) && sound;
    return 0;
  };
  KXStatus status = COMDispatch(COMTransact{.connection = session.connection,
                                            .code = code,
                                            .parameter = kParameter,
                                            .bytes = payload.View(),
                                            .reply = decode});
  if (status == 0 && !sound) status = transport::kMalformedMessage;
  return status == 0 ? 0 : KXReportError(status, "In SERVERTRANSACTION");
}

// A request without.
KXStatus Tell(const ACGSession& session, Code code, const ByteWriter& payload) {
  const KXStatus status = COMDispatch(COMTransact{.connection = session.connection,
                                                  .code = code,
                                                  .parameter = kParameter,
                                                  .bytes = payload.View()});
  return status == 0 ? 0 : KXReportError(status, "In SERVERSINGLETRANSACTION");
}

// Asks, and gives the caller one part of the replies.
template <typename Part>
KXStatus AskFor(Part Replies::*part, ACGSession& session, Code code, const ByteWriter& payload,
                Part& result) {
  Replies replies;
  const KXStatus status = Ask(session, code, payload, replies);
  if (status == 0) result = std::move(replies.*part);
  return status;
}

KXStatus AskForValues(ACGSession& session, Code code, const ByteWriter& payload, Values& values) {
  Replies replies;
  RETURN_IF_ERROR(Ask(session, code, payload, replies));
  if (replies.lists.empty()) return KXReportError(transport::kNoInfoValues, "No Info values");
  values = std::move(replies.lists.front());
  return 0;
}

ByteWriter Words(std::initializer_list<uint32_t> words) {
  ByteWriter payload;
  for (const uint32_t word : words) payload.U32(word);
  return payload;
}

template <typename Body>
KXStatus InSession(ACGSession* session, Body&& body) {
  if (KXStartCount() == 0) return KXReportError(transport::kInfoKernelNotStarted);
  if (session == nullptr) return KXReportError(transport::kInvalidHandle);
  return kernel::AtDoor([&] {
    KXAllocating what("Allocating SetInfo send buffer");
    return body(*session);
  });
}

}  // namespace

KXStatus ACGDispatch(ACGOpenSession& request) {
  request.session.reset();
  ACGSession opening{.connection = request.connection};
  return InSession(&opening, [&](ACGSession& session) {
    KXRegisterLibrary("KXACGLD", "5.40", "1.73-");
    KXStatus status = KXGenRegister();
    if (status == 0) status = Tell(session, kOpen, {});
    if (status == 0) request.session = std::make_unique<ACGSession>(session);
    return status;
  });
}

KXStatus ACGDispatch(ACGListApis& request) {
  return InSession(request.session, [&](ACGSession& session) {
    return AskFor(&Replies::apis, session, kListApis, {}, request.apis);
  });
}

KXStatus ACGDispatch(ACGReportFields& request) {
  return InSession(request.session, [&](ACGSession& session) {
    return AskFor(&Replies::fields, session, kReportFields, Words({request.api}), request.fields);
  });
}

KXStatus ACGDispatch(ACGQuery& request) {
  return InSession(request.session, [&](ACGSession& session) {
    return AskForValues(session, kQuery, Words({request.api, request.row}), request.values);
  });
}

KXStatus ACGDispatch(ACGQueryItem& request) {
  return InSession(request.session, [&](ACGSession& session) {
    ByteWriter payload = Words({request.api, request.row, request.item});
    request.argument.Write(payload, session.form);
    return AskForValues(session, kQueryItem, payload, request.values);
  });
}

KXStatus ACGDispatch(ACGQueries& request) {
  return InSession(request.session, [&](ACGSession& session) {
    ByteWriter payload = Words({static_cast<uint32_t>(request.queries.size())});
    for (const auto& [api, row] : request.queries) {
      payload.U32(api);
      payload.U32(row);
    }
    return AskFor(&Replies::lists, session, kQueries, payload, request.lists);
  });
}

KXStatus ACGDispatch(const ACGChange& request) {
  return InSession(request.session, [&](ACGSession& session) {
    ByteWriter payload = Words({request.api, request.row, request.item});
    request.value.Write(payload, session.form);
    return Tell(session, kChange, payload);
  });
}

KXStatus ACGDispatch(ACGSetInfo& request) {
  return InSession(request.session, [&](ACGSession& session) {
    ByteWriter payload = Words({request.api, request.row, request.item});
    for (const uint16_t word : request.words) payload.U16(word);
    request.value.Write(payload, session.form);
    return AskFor(&Replies::answer, session, kSetInfo, payload, request.answer);
  });
}

KXStatus ACGDispatch(const ACGCommand& request) {
  return InSession(request.session, [&](ACGSession& session) {
    const auto& [first, second, third] = request.words;
    return Tell(session, kCommand, Words({first, second, third}));
  });
}
