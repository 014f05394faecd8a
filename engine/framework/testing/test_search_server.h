// The framework's server over the installation that KXWSERVE names, by default the samples, and a
// client that speaks its messages. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/search_wire.h"
#include "engine/framework/server/glue.h"
#include "engine/transport/housekeeping/housekeeping_server.h"

namespace framework {

// Runs a search server inside a test and talks to it by messages: the constructor opens an end
// point, registers the server there and connects, and the helpers turn typed requests into
// messages over that one connection. A typed request passes through Ask to Send, which leaves the
// reply bytes in `answer`, and Replied decodes them from there, so the next request overwrites
// them. `connection` is declared after `end_point` and is therefore destroyed before it.
class TestSearchServer {
 public:
  explicit TestSearchServer(const std::string& address = "KXLOCAL:",
                            const std::string& installation = ZEL_SAMPLE_DATA) {
    // Set before the end point opens and the server registers, so that the value is in place if
    // either reads it. Nothing here restores the old value afterwards.
    setenv("KXWSERVE", installation.c_str(), 1);
    COMOpenEndPoint open{.address = address, .in_callers_thread = address == "KXLOCAL:"};
    EXPECT_EQ(COMDispatch(open), 0);
    end_point = std::move(open.end_point);
    EXPECT_EQ(HKGInit(*end_point), 0);
    EXPECT_EQ(RegisterServer(*end_point, std::chrono::milliseconds(0)), 0);
    COMConnect connect{.address = address};
    EXPECT_EQ(COMDispatch(connect), 0);
    connection = std::move(connect.connection);
  }

  // The last reply that tells no progress is kept in `answer`, and a result above 0 in `number`.
  KXStatus Send(uint32_t code, std::span<const uint8_t> bytes, uint32_t version = wire::kVersion) {
    answer.clear();
    auto keep = [this](COMConnection& server, const COMMessage& reply) {
      static constexpr uint8_t kStop[] = {'X', 0};
      if (reply.code != wire::kProgress) answer.assign(reply.bytes.begin(), reply.bytes.end());
      const bool stops = reply.code == wire::kProgress && cancels;
      // While `cancels` is set, a progress message is answered with the bytes 'X' and 0. In all
      // other cases the callback just returns 0.
      return stops ? COMDispatch(COMContinue{.connection = &server, .bytes = kStop}) : 0;
    };
    return COMDispatch(COMTransact{.connection = connection.get(),
                                   .code = code,
                                   .parameter = version,
                                   .bytes = bytes,
                                   .reply = keep,
                                   .number = &number});
  }
  template <typename Request>
  KXStatus Ask(uint32_t code, const Request& request, uint32_t version = wire::kVersion) {
    ByteWriter out;
    wire::Write(request, out);
    return Send(code, out.View(), version);
  }

  KXStatus Select(const std::string& map, uint32_t show_all_threshold = 750) {
    return Ask(wire::kSelectMapping, wire::SelectMapping{map, show_all_threshold});
  }
  // Ask is an argument of Replied, so the exchange is over and `answer` is filled before Replied
  // reads it.
  wire::Reply Get(const wire::Search& request) { return Replied(Ask(wire::kSearch, request)); }
  wire::Reply Get(const wire::GetData& request) { return Replied(Ask(request.Code(), request)); }
  wire::Reply Below(uint32_t position, uint32_t threshold = wire::kNoLimit) {
    return Get(wire::GetData{
        .mode = wire::DataMode::kStepIn, .threshold = threshold, .positions = {position}});
  }
  // The position of the first entry that the words find.
  uint32_t Find(const std::string& words) {
    const wire::Reply reply = Get(wire::Search{.text = words, .positions = {0}, .threshold = 100});
    EXPECT_FALSE(reply.entries.empty()) << words;
    // The expectation above records a failure but does not leave the function, so an empty list
    // must be caught again before front() is called.
    return reply.entries.empty() ? 0 : GreatestPosition(reply.entries.front().data);
  }

  transport::OwnedEndPoint end_point;
  transport::OwnedConnection connection;
  std::vector<uint8_t> answer;
  int32_t number = 0;
  bool cancels = false;  // at the first progress message

 private:
  wire::Reply Replied(KXStatus status) const {
    wire::Reply reply;
    EXPECT_EQ(status, 0);
    EXPECT_EQ(wire::Read(answer, &reply), 0);
    return reply;
  }
};

}  // namespace framework
