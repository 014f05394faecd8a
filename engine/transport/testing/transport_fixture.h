// For tests: a started kernel, an end point in this process and handlers made of a function.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "engine/transport/testing/test_port.h"
#include "engine/transport/transport.h"
#include "kernel/testing/test_kernel.h"

namespace transport {

using HandlerBody = std::function<KXStatus(COMConnection& client, const COMMessage& request)>;

class TestHandler : public Handler {
 public:
  explicit TestHandler(HandlerBody body) : body_(std::move(body)) {}
  KXStatus HandleMessage(COMConnection& client, const COMMessage& request) override {
    return body_(client, request);
  }

 private:
  const HandlerBody body_;
};

// A view and not a copy: the text has to outlive the use of the bytes.
inline std::span<const uint8_t> Bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
inline std::string Text(const COMMessage& message) {
  return {message.bytes.begin(), message.bytes.end()};
}

// One port for the whole test program, kept from the first use to the end, so its tests listen on
// the same address one after another.
inline const TestPort& PortOfThisTest() {
  static const TestPort port;
  return port;
}
inline std::string TcpAddress() { return PortOfThisTest().Address(); }

class TransportTest : public testing::Test {
 protected:
  explicit TransportTest(std::string address = "KXLOCAL:test") : address_(std::move(address)) {}

  // Puts address_ over any address in the options. When opening fails, ASSERT_EQ returns from this
  // method only, and the test goes on with an empty end_point_.
  void Open(COMOpenEndPoint options) {
    options.address = address_;
    ASSERT_EQ(COMDispatch(options), 0);
    end_point_ = std::move(options.end_point);
  }
  KXStatus Register(uint32_t first, uint32_t last, HandlerBody body) {
    return COMDispatch(COMRegister{.end_point = end_point_.get(),
                                   .first_code = first,
                                   .last_code = last,
                                   .handler = std::make_shared<TestHandler>(std::move(body))});
  }
  // EXPECT_EQ records a failure without stopping, so the caller gets the request's connection
  // either way.
  OwnedConnection Connect() {
    COMConnect connect{.address = address_};
    EXPECT_EQ(COMDispatch(connect), 0);
    return std::move(connect.connection);
  }

  const std::string address_;
  const TestKernel kernel_;
  // Declared after kernel_, so it is destroyed first and the end point closes while the kernel
  // still runs.
  OwnedEndPoint end_point_;
};

}  // namespace transport
