#include "gui/framework/comms/comms_client.h"

#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "kernel/testing/test_kernel.h"

namespace {

TEST(CommsClient, ClosesOnlyWhatItOpened) {
  const TestKernel kernel;
  const transport::OwnedEndPoint server = CommsCreateServer(nullptr, 4);
  CCommsClient owner;
  owner.Connect();
  COMConnection* const first = owner.Handle();
  owner.Connect("KXLOCAL:other");
  ASSERT_EQ(owner.Handle(), first);

  CCommsClient(owner).Disconnect();
  EXPECT_TRUE(first->Connected());
}

TEST(CommsClient, NamesTheAddressThatFailed) {
  const TestKernel kernel;
  EXPECT_THROW(CCommsClient("KXLOCAL:nobody"), COrvoException);
  EXPECT_EQ(CErrorLog::Instance().GetLastErrorText(),
            "Cannot connect to remote comms subsystem 'KXLOCAL:nobody'");
}

}  // namespace
