#include "engine/transport/info_client.h"

#include <gmock/gmock.h>

#include "engine/transport/testing/transport_fixture.h"
#include "kernel/error.h"
#include "kernel/testing/test_hex.h"

namespace transport {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Values = std::vector<ACCValue>;

// A server that notes each request and sends the replies that the test has laid out.
class InfoClient : public TransportTest {
 protected:
  struct Reply {
    uint32_t code;
    uint32_t parameter;
    std::vector<uint8_t> bytes;
  };

  InfoClient() {
    Open({.in_callers_thread = true});
    Register(1701, 1800, [this](COMConnection& client, const COMMessage& request) {
      EXPECT_EQ(request.parameter, 1U);
      code_ = request.code;
      payload_ = Hex(request.bytes);
      for (const auto& [code, parameter, bytes] : replies_) {
        COMDispatch(
            COMReply{.connection = &client, .code = code, .parameter = parameter, .bytes = bytes});
      }
      return result_;
    });
    connection_ = Connect();
    ACGOpenSession open{.connection = connection_.get()};
    EXPECT_EQ(ACGDispatch(open), 0);
    session_ = std::move(open.session);
  }

  void ExpectRequest(uint32_t code, std::string_view payload) const {
    EXPECT_EQ(code_, code);
    EXPECT_EQ(payload_, Hex(FromHex(payload)));
  }

  std::vector<Reply> replies_;
  KXStatus result_ = 0;
  uint32_t code_ = 0;
  std::string payload_;
  OwnedConnection connection_;
  std::unique_ptr<ACGSession> session_;
};

// The number 9 with id 4, compact.
const std::string kNine = " 04000000 0200 0000 09000000";

TEST_F(InfoClient, KeepsEveryMessageToTheByte) {
  ExpectRequest(1701, "");
  ACGSession* session = session_.get();
  const ACCValue nine = ACCValue::Number(9, 4);

  replies_ = {{1752, 1, FromHex("02000000 00000000 4100 08000000 426300")}};
  ACGListApis apis{.session = session};
  EXPECT_EQ(ACGDispatch(apis), 0);
  ExpectRequest(1702, "");
  EXPECT_THAT(apis.apis, ElementsAre(FieldsAre(0, "A"), FieldsAre(8, "Bc")));

  replies_ = {
      {1753, 1, FromHex("01000000 06000000 4e00 0200 0c00 32000000 0a000000 1e000000 5500")}};
  ACGReportFields fields{.session = session, .api = 1};
  EXPECT_EQ(ACGDispatch(fields), 0);
  ExpectRequest(1703, "01000000");
  EXPECT_THAT(fields.fields, ElementsAre(FieldsAre(6, "N", 2, 12, 50, 10, 30, "U")));

  replies_ = {{1754, 1, FromHex("02000000" + kNine + kNine)}};
  ACGQuery query{.session = session, .api = 1, .row = 2};
  EXPECT_EQ(ACGDispatch(query), 0);
  ExpectRequest(1704, "01000000 02000000");
  EXPECT_EQ(query.values, (Values{nine, nine}));

  ACGQueryItem item{.session = session, .api = 1, .row = 2, .item = 3, .argument = nine};
  EXPECT_EQ(ACGDispatch(item), 0);
  ExpectRequest(1709, "01000000 02000000 03000000" + kNine);
  EXPECT_EQ(item.values, query.values);

  EXPECT_EQ(
      ACGDispatch(ACGChange{.session = session, .api = 1, .row = 2, .item = 3, .value = nine}), 0);
  ExpectRequest(1705, "01000000 02000000 03000000" + kNine);

  EXPECT_EQ(ACGDispatch(ACGCommand{.session = session, .words = {7, 8, 9}}), 0);
  ExpectRequest(1706, "07000000 08000000 09000000");

  replies_ = {{1755, 1, FromHex("02000000 00000000 01000000" + kNine)}};
  ACGQueries queries{.session = session, .queries = {{1, 2}, {3, 4}}};
  EXPECT_EQ(ACGDispatch(queries), 0);
  ExpectRequest(1707, "02000000 01000000 02000000 03000000 04000000");
  EXPECT_THAT(queries.lists, ElementsAre(Values{}, Values{nine}));

  replies_ = {{1756, 1, FromHex("0100 0200 0300 0400 4f4b00")}};
  ACGSetInfo set{.session = session, .api = 1, .row = 2, .item = 3, .value = nine, .words = {5, 6}};
  EXPECT_EQ(ACGDispatch(set), 0);
  ExpectRequest(1708, "01000000 02000000 03000000 0500 0600" + kNine);
  EXPECT_THAT(set.answer, FieldsAre(ElementsAre(1, 2, 3, 4), "OK"));

  replies_ = {{1756, 1, FromHex("0000")}};
  EXPECT_EQ(ACGDispatch(set), 0);
  EXPECT_THAT(set.answer, FieldsAre(ElementsAre(0, 0, 0, 0), ""));
}

TEST_F(InfoClient, SendsValuesInTheFormOfTheLastReply) {
  const std::string described = " 04000000 0200 0000 04000000 09000000";
  ACGQueryItem query{.session = session_.get(), .argument = ACCValue::Number(9, 4)};
  const std::string head = "00000000 00000000 00000000";
  replies_ = {{1754, 0, FromHex("01000000" + described)}};
  EXPECT_EQ(ACGDispatch(query), 0);
  EXPECT_EQ(query.values, Values{query.argument});
  replies_ = {{1754, 7, FromHex("00000000")}};
  EXPECT_EQ(ACGDispatch(query), 0);
  ExpectRequest(1709, head + described);
  EXPECT_EQ(ACGDispatch(query), 0);
  ExpectRequest(1709, head + kNine);
}

TEST_F(InfoClient, TakesTheLastReplyOfAKindAndCutsLongNames) {
  replies_ = {{1752, 1, FromHex("01000000 01000000 4100")},
              {1752, 1, FromHex("01000000 02000000" + std::string(400, '4') + "00")},
              {1799, 1, FromHex("ff")}};
  ACGListApis apis{.session = session_.get()};
  EXPECT_EQ(ACGDispatch(apis), 0);
  EXPECT_THAT(apis.apis, ElementsAre(FieldsAre(2, std::string(127, 'D'))));
}

TEST_F(InfoClient, NeverPassesAnOldListOffAsTheAnswer) {
  replies_ = {{1754, 1, FromHex("01000000" + kNine)}};
  ACGQuery query{.session = session_.get()};
  EXPECT_EQ(ACGDispatch(query), 0);
  replies_.clear();
  EXPECT_EQ(ACGDispatch(query), kNoInfoValues);
  EXPECT_THAT(kernel_.Log(), HasSubstr("No Info values"));
}

TEST_F(InfoClient, RefusesDamagedReplies) {
  const Reply whole[] = {
      {1752, 1, FromHex("01000000 08000000 4100")},
      {1753, 1, FromHex("01000000 06000000 4e00 0200 0c00 32000000 0a000000 1e000000 5500")},
      {1754, 1, FromHex("01000000" + kNine)},
      {1755, 1, FromHex("01000000 01000000" + kNine)},
      {1756, 1, FromHex("0100 0200 0300 0400 4f4b00")},
  };
  for (Reply reply : whole) {
    std::vector<Reply> damaged = {{reply.code, 1, FromHex("ffffffff ffffffff")}};
    while (!reply.bytes.empty()) {
      reply.bytes.pop_back();
      damaged.push_back(reply);
    }
    for (const Reply& sent : damaged) {
      replies_ = {sent, whole[2]};
      ACGQuery query{.session = session_.get()};
      EXPECT_EQ(ACGDispatch(query), kMalformedMessage) << sent.code << " " << Hex(sent.bytes);
      EXPECT_THAT(query.values, IsEmpty());
    }
  }
}

TEST_F(InfoClient, PassesOnWhatTheServerRefuses) {
  result_ = -7;
  ACGListApis apis{.session = session_.get()};
  EXPECT_EQ(ACGDispatch(apis), -7);
  EXPECT_THAT(kernel_.Log(), HasSubstr("In SERVERTRANSACTION"));
  ACGOpenSession open{.connection = connection_.get()};
  EXPECT_EQ(ACGDispatch(open), -7);
  EXPECT_THAT(kernel_.Log(), HasSubstr("In SERVERSINGLETRANSACTION"));
  EXPECT_EQ(ACGDispatch(ACGCommand{.session = open.session.get()}), kInvalidHandle);
}

TEST(InfoSession, NeedsTheKernel) {
  ACGOpenSession open;
  EXPECT_EQ(ACGDispatch(open), kInfoKernelNotStarted);
}

// As much of a host's handler as it takes to query and change through the management interface.
KXStatus ServeInformation(COMConnection& client, const COMMessage& request) {
  if (request.code == 1701) return 0;
  ByteReader in(request.bytes);
  if (request.code == 1705) {
    COMChange change{.end_point = client.AcceptedBy(),
                     .requester = &client,
                     .api = in.U32(),
                     .row = in.U32(),
                     .item = in.U32(),
                     .value = ACCValue::Read(in, ACCValue::Form::kDescribed)};
    change.remove = change.value.IsEmpty();
    return in.Ok() ? COMDispatch(change) : kMalformedMessage;
  }
  COMQuery query{
      .end_point = client.AcceptedBy(), .requester = &client, .api = in.U32(), .row = in.U32()};
  RETURN_IF_ERROR(COMDispatch(query));
  ByteWriter out;
  out.U32(static_cast<uint32_t>(query.values.size()));
  for (const ACCValue& value : query.values) value.Write(out, ACCValue::Form::kDescribed);
  return COMDispatch(COMReply{.connection = &client, .code = 1754, .bytes = out.View()});
}

using InfoServerThreads = TransportTest;

TEST_F(InfoServerThreads, AClientListsTheClientsAndSendsAnotherAway) {
  Open({});
  const OwnedConnection other = Connect();
  const OwnedConnection own = Connect();
  ACGOpenSession open{.connection = own.get()};
  EXPECT_EQ(ACGDispatch(open), kUnknownMessage);
  Register(1701, 1800, ServeInformation);
  ASSERT_EQ(ACGDispatch(open), 0);

  ACGQuery clients{.session = open.session.get(), .row = kConnectedClients};
  ASSERT_EQ(ACGDispatch(clients), 0);
  ASSERT_EQ(clients.values.size(), 2U);
  ACGChange disconnect{
      .session = open.session.get(), .row = kConnectedClients, .item = clients.values[0].id};
  EXPECT_EQ(ACGDispatch(disconnect), kOwnConnection);
  disconnect.item = clients.values[1].id;
  EXPECT_EQ(ACGDispatch(disconnect), 0);
  EXPECT_FALSE(other->Connected());
  ASSERT_EQ(ACGDispatch(clients), 0);
  EXPECT_EQ(clients.values.size(), 1U);
}

}  // namespace
}  // namespace transport
