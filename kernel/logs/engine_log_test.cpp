/*
 * Checks that the enciphered engine log gives back what was written, stops at damage and writes
 * nothing without a usable key, and that long trace texts are cut into messages. The log tests
 * share a fixture with a kernel in a folder of its own: WriteKey puts the key there, Register
 * opens the log, End closes it and Read deciphers it into lines_. The trace tests need no kernel;
 * each installs its own sender, which stays until another replaces it.
 */
#include "kernel/logs/engine_log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// 64 digits make the 32 bytes of an AES-256 key; capital and small letters are mixed, so both must
// be understood.
const std::string kKey = "00112233445566778899AABBCCDDEEFF00112233445566778899aabbccddeeff";

class EngineLogTest : public testing::Test {
 protected:
  // The line end behind the digits must not spoil the key. The mode matters too: a key file that
  // others may read is refused.
  void WriteKey(std::filesystem::perms mode = std::filesystem::perms{0600}) {
    std::filesystem::permissions(kernel_.folder.Write("key.hex", kKey + "\r\n"), mode);
  }
  // Gives 0 when the log cannot be written, since the request succeeds even then.
  uint32_t Register(const char* settings = "EngineLogKey=key.hex\n") {
    ini_ = kernel::IniFromText("[KXDefault]\n" + std::string(settings));
    KXELGRegister request{&ini_};
    EXPECT_EQ(0, KXELG_Request(request));
    return request.handle;
  }
  void End(uint32_t handle) {
    KXELGEnd request{handle};
    EXPECT_EQ(0, KXELG_Request(request));
  }
  KXStatus Read(const std::string& key = kKey) {
    lines_.clear();
    return KXELG_Read(kernel_.folder.Path("kxelg.enc").c_str(), key.c_str(),
                      [this](const char* line) { lines_.push_back(line); });
  }

  TestKernel kernel_{"LogFile=test\n"};
  KXIni ini_;
  std::vector<std::string> lines_;
};

using EngineLogThreads = EngineLogTest;

TEST_F(EngineLogThreads, TextsOfAllThreadsComeBackWhole) {
  WriteKey();
  std::vector<std::thread> threads;
  for (std::string name : {"Miller", "Smith"}) {
    threads.emplace_back([this, name] {
      // Each thread has its own settings, because Register would overwrite the ini_ they share.
      KXIni ini = kernel::IniFromText("[KXDefault]\nEngineLogKey=key.hex\n");
      KXELGRegister request{&ini};
      KXELG_Request(request);
      for (int i = 0; i < 100; ++i) {
        KXELG_Log(request.handle, (name + " " + std::to_string(i) + "\n").c_str());
      }
      End(request.handle);
    });
  }
  for (std::thread& thread : threads) thread.join();

  ASSERT_EQ(0, Read());
  // One thread may end before the other registers; the file is then closed and opened again, and
  // must keep its first 100 records.
  ASSERT_EQ(lines_.size(), 200U);
  int millers = 0, smiths = 0;
  for (const std::string& line : lines_) {
    // Counts a line only when it has the next number of its thread, so one lost or out of order
    // leaves the count short of 100.
    if (line.ends_with(" Miller " + std::to_string(millers) + "\n")) ++millers;
    if (line.ends_with(" Smith " + std::to_string(smiths) + "\n")) ++smiths;
  }
  EXPECT_EQ(millers, 100);
  EXPECT_EQ(smiths, 100);
  EXPECT_THAT(kernel_.folder.Read("kxelg.enc"), Not(HasSubstr("Miller")));
}

TEST_F(EngineLogTest, WithoutAUsableKeyNothingIsWritten) {
  struct {
    const char* content;
    // The missing key file has to come first, as the other cases leave theirs behind.
    int mode;
  } cases[] = {{nullptr, 0}, {"no digits", 0600}, {kKey.c_str(), 0644}};
  for (const auto& wrong : cases) {
    SCOPED_TRACE(wrong.mode);
    if (wrong.content != nullptr) {
      std::filesystem::permissions(kernel_.folder.Write("key.hex", wrong.content),
                                   std::filesystem::perms{static_cast<unsigned>(wrong.mode)});
    }
    EXPECT_EQ(Register(), 0U);
    KXELG_Log(0, "Miller");
    End(0);
  }
  EXPECT_FALSE(kernel_.folder.Has("kxelg.enc"));
  std::string log = kernel_.folder.Read("test.log");
  EXPECT_THAT(log, Not(HasSubstr("Miller")));
  // Both searches also agree when the text is missing altogether, hence the check that follows.
  EXPECT_EQ(log.find("ELG: No key"), log.rfind("ELG: No key")) << "reported once";
  EXPECT_THAT(log, HasSubstr("ELG: No key"));
}

TEST_F(EngineLogTest, AnEmptyFileNameLeadsToTheKernelLog) {
  uint32_t handle = Register("EngineLogFile=\n");
  KXELG_Log(handle, "Miller\n");
  End(handle);
  EXPECT_THAT(kernel_.folder.Read("test.log"), HasSubstr("Miller\n"));
}

TEST_F(EngineLogTest, LeavesAFileAloneThatIsNoEngineLog) {
  WriteKey();
  // Ten bytes, more than the 8 that open an engine log, so the content and not the length must
  // give it away.
  kernel_.folder.Write("kxelg.enc", "Dear diary");
  EXPECT_EQ(Register(), 0U);
  EXPECT_EQ(kernel_.folder.Read("kxelg.enc"), "Dear diary");
}

TEST_F(EngineLogTest, ReadsUpToTheDamage) {
  WriteKey();
  uint32_t handle = Register();
  KXELG_Log(handle, "first");
  size_t first_end = kernel_.folder.Read("kxelg.enc").size();
  KXELG_Log(handle, "second");
  End(handle);
  const std::string whole = kernel_.folder.Read("kxelg.enc");

  std::string flipped = whole, long_record = whole;
  // 16 tag bytes follow the text, so this hits its fourth byte from the end, the "c" of "second".
  flipped[whole.size() - 20] ^= 1;
  // The last of the four length bytes: with the low byte first, the record now claims over 2
  // billion bytes.
  long_record[first_end + 3] = '\x7F';
  for (const std::string& damaged : {flipped, long_record, whole.substr(0, whole.size() - 1)}) {
    kernel_.folder.Write("kxelg.enc", damaged);
    EXPECT_EQ(Read(), kDataFileDamaged);
    EXPECT_EQ(lines_.size(), 1U);
  }
  kernel_.folder.Write("kxelg.enc", whole);
  EXPECT_EQ(Read(std::string(64, '0')), kDataFileDamaged);
  EXPECT_TRUE(lines_.empty());
  EXPECT_EQ(Read(), 0);
  EXPECT_EQ(lines_.size(), 2U);
}

TEST_F(EngineLogTest, AFullDiskLeavesNoHalfRecord) {
  WriteKey();
  uint32_t handle = Register();
  KXELG_Log(handle, "first");
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  // Writing past the limit raises SIGXFSZ, which would end the process; ignored, it leaves just a
  // failed write.
  auto old_handler = signal(SIGXFSZ, SIG_IGN);
  // A record takes 4 + 12 + 16 = 32 bytes even without text, so with 30 it can begin but not end.
  rlimit full = {kernel_.folder.Read("kxelg.enc").size() + 30, usual.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  KXELG_Log(handle, "second");
  setrlimit(RLIMIT_FSIZE, &usual);
  signal(SIGXFSZ, old_handler);
  KXELG_Log(handle, "third");
  End(handle);
  EXPECT_EQ(Read(), 0);
  ASSERT_EQ(lines_.size(), 2U);
  EXPECT_TRUE(lines_[1].ends_with("third"));
}

std::vector<std::string> sent;

KXStatus Collect(void*, uint32_t code, uint32_t flags, const void* data, uint32_t length) {
  EXPECT_EQ(code, 2856U);
  EXPECT_EQ(flags, 0x80000000);
  sent.emplace_back(static_cast<const char*>(data), length);
  return 0;
}

TEST(EngineTrace, LongTextsGoInSeveralMessages) {
  sent.clear();
  KXELG_SetSender(Collect);
  KXELGTrace trace;
  trace.connection = &trace;
  std::string text(3000, 'x');
  // Marks one place, so that parts joined in the wrong order show.
  text[1500] = 'y';
  EXPECT_EQ(0, KXELG_TraceAppend(trace, text.c_str()));
  EXPECT_EQ(0, KXELG_SendTrace(trace));
  // At most 1023 characters fit beside the NUL, so 3000 need three messages, such as 1023 + 1023 +
  // 954.
  ASSERT_EQ(sent.size(), 3U);
  std::string joined;
  for (const std::string& message : sent) {
    EXPECT_LE(message.size(), 1024U);
    EXPECT_EQ(message.find('\0'), message.size() - 1);
    joined += message.c_str();
  }
  EXPECT_EQ(joined, text);
}

TEST(EngineTrace, TellsOfALostConnectionAndGoesOn) {
  KXELG_SetSender([](void*, uint32_t, uint32_t, const void*, uint32_t) { return -4001; });
  KXELGTrace trace;
  EXPECT_EQ(0, KXELG_TraceAppend(trace, std::string(5000, 'x').c_str())) << "no connection";
  trace.connection = &trace;
  // Must not fit behind the rest of the 5000: after four full messages of 1023 that rest is 908.
  EXPECT_EQ(-13004, KXELG_TraceAppend(trace, std::string(1000, 'x').c_str()));
  EXPECT_EQ(0, KXELG_TraceAppend(trace, "next"));
  // The failed send has emptied the buffer as well, or old text would stand before this one.
  EXPECT_STREQ(trace.text, "next");
}

}  // namespace
