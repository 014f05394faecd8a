// Clients that speak plain text to a server.
#include "engine/transport/tcp/frames.h"
#include "engine/transport/testing/tcp_fixture.h"

namespace transport {
namespace {

// Claims whole lines that begin with its word, and says so while it waits for their end.
class LineHandler : public Handler {
 public:
  LineHandler(std::string word, std::string name)
      : word_(std::move(word)), name_(std::move(name)) {}

  COMTextOffer::Answer OfferText(COMTextOffer& offer) override {
    if (!offer.text.starts_with(word_)) return COMTextOffer::Answer::kDeclined;
    if (offer.data == nullptr) offer.data = std::make_shared<int>(0);
    if (offer.first) ++*static_cast<int*>(offer.data.get());
    if (offer.text.ends_with('\n')) return COMTextOffer::Answer::kClaimed;
    EXPECT_EQ(offer.send("more? "), 0);
    return COMTextOffer::Answer::kMore;
  }

  // Answers with its name, the number of the client's request and the line.
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    EXPECT_EQ(request.code, 2603U);
    const std::string line = Text(request);
    if (line.ends_with("slowly\n")) {
      COMDispatch(COMReply{&client, 2601, 0, Bytes("wait ")});
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    const int number = *static_cast<int*>(client.UserData<COMTextOffer>()->data.get());
    const std::string answer = name_ + " " + std::to_string(number) + ": " + line;
    COMDispatch(COMReply{&client, 2700, 0, Bytes(answer)});
    return line.ends_with("fail\n") ? -1 : 0;
  }

 private:
  const std::string word_;
  const std::string name_;
};

class TextConnectionsThreads : public TcpServerTest {
 protected:
  TextConnectionsThreads() {
    Open({.worker_threads = 4});
    for (const auto& [word, name] :
         {std::pair("GET", "first"), std::pair("GET", "second"), std::pair("PUT", "third")}) {
      const auto handler = std::make_shared<LineHandler>(word, name);
      EXPECT_EQ(COMDispatch(COMRegister{end_point_.get(), 2601, 2700, handler}), 0);
    }
  }
};

TEST_F(TextConnectionsThreads, TheFirstHandlerThatClaimsATextAnswersIt) {
  const Peer peer(port_);
  const std::pair<std::string, std::string> steps[] = {
      {"GET a\n", "first 1: GET a\n"},
      {"\r\n\2 PUT", "more? "},  // it stays text for good
      {" b\n", "third 1: PUT b\n"},
      {"GET c\n", "first 2: GET c\n"},
  };
  for (const auto& [sent, answer] : steps) {
    peer.Send(sent);
    peer.Expect(answer);
  }
  EXPECT_EQ(Echo(Connect(), "frames"), "frames");
}

TEST_F(TextConnectionsThreads, AnswersKeepTheOrderOfTheRequestsAndOutliveTheClientsLastByte) {
  const Peer peer(port_);
  peer.Send("GET slowly\n");
  peer.Expect("wait ");
  peer.Send("PUT at once\n");
  shutdown(peer.Handle(), SHUT_WR);
  EXPECT_EQ(peer.Read(100), "first 1: GET slowly\nthird 1: PUT at once\n");
}

TEST_F(TextConnectionsThreads, TheServerHangsUpAfterAFailureAndOnEndlessText) {
  const Peer failing(port_);
  failing.Send("GET fail\n");
  EXPECT_EQ(failing.Read(100), "first 1: GET fail\n");

  const Peer endless(port_);
  endless.Send(std::string(kLongestPayload + 1, 'x'));
  endless.ExpectHangUp();
}

}  // namespace
}  // namespace transport
