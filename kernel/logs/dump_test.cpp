#include "kernel/logs/dump.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kernel/files/file.h"
#include "kernel/testing/test_kernel.h"

namespace {

using testing::HasSubstr;

TEST(Dump, WritesAPageWithEscapedTexts) {
  TestKernel kernel;
  KXSetAppTraceLevel(2);
  KXFileHandle page;
  ASSERT_EQ(0, KXDumpOpen("UFW", 2, "../a b", "<caller>", 7, &page));
  KXDumpTableBegin(page);
  KXDumpRowBegin(page);
  KXDumpStr(page, "<td>%-5s|</td>", "<&>");
  KXDumpLong(page, "<td>100%% %ld</td>", -5);
  KXDumpWord(page, "<td>%hu</td>", 65535);
  KXDumpChar(page, "<td>%c</td>", '"');
  KXDumpBool(page, "<td>%c</td>", true);
  KXDumpRowEnd(page);
  KXDumpTableEnd(page);
  KXDumpPageEnd(page);

  std::string text = kernel.folder.Read("DumpUFW7-___a_b.html");
  EXPECT_THAT(text, HasSubstr("<title>UFW</title>"));
  EXPECT_THAT(text, HasSubstr("&lt;caller&gt;"));
  EXPECT_THAT(text, HasSubstr("<td>&lt;&amp;&gt;|</td><td>100% -5</td><td>65535</td>"
                              "<td>&quot;</td><td>T</td></tr>"));
}

TEST(Dump, StaysSilentBelowItsLevel) {
  TestKernel kernel;
  KXSetAppTraceLevel(1);
  KXFileHandle page = 5;
  EXPECT_NE(0, KXDumpOpen("UFW", 2, nullptr, nullptr, 1, &page));
  EXPECT_EQ(page, -1);
  KXDumpStr(page, "%s", "text");
  KXDumpPageEnd(page);
  EXPECT_FALSE(kernel.folder.Has("DumpUFW1.html"));
}

}  // namespace
