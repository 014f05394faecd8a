#include "kernel/program/language.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kernel/error.h"
#include "kernel/list.h"
#include "kernel/program/chains.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/accents.h"

using namespace kernel::literals;

namespace {

using testing::HasSubstr;

class Languages : public testing::Test {
 protected:
  ~Languages() override { KXSetLanguage(44); }
};

TEST_F(Languages, PickTheBestTableThereIs) {
  const KXLangTable all[] = {{34, "es"}, {33, "fr"}, {44, "en"}, {0, nullptr}};
  const KXLangTable without_english[] = {{34, "es"}, {33, "fr"}, {0, nullptr}};
  const KXLangTable empty[] = {{0, nullptr}};
  auto pick = [](const KXLangTable* table, uint16_t language) {
    return static_cast<const char*>(KXLangPickTable(table, language));
  };
  KXSetLanguage(33);
  EXPECT_STREQ(pick(all, 34), "es");
  EXPECT_STREQ(pick(all, 39), "fr");
  KXSetLanguage(39);
  EXPECT_STREQ(pick(all, 39), "en");
  EXPECT_STREQ(pick(without_english, 39), "es");
  EXPECT_EQ(pick(empty, 44), nullptr);
}

TEST_F(Languages, ChangeNamesAndTellTheModules) {
  static int changes = 0;
  static KXHookNode<KXLanguageHandler> node;
  KXHookRegister(KXChainLanguage(), node, [] { ++changes; });
  EXPECT_EQ(KXSetLanguage(33), 0);
  EXPECT_EQ(KXSetLanguage(33), 0);
  EXPECT_EQ(KXSetLanguage(0), kNotPossible);
  EXPECT_EQ(changes, 1);
  KXHookRegister(KXChainLanguage(), node, nullptr);

  EXPECT_STREQ(KXMonthName(2), "f\xE9vrier");
  EXPECT_STREQ(KXDayName(6), "dimanche");
  KXSetLanguage(2);
  EXPECT_STREQ(KXMonthName(12), "December");
  EXPECT_STREQ(KXMonthName(13), "");
  EXPECT_TRUE(KXLanguageKnown(31));
  EXPECT_FALSE(KXLanguageKnown(39));

  KXList* list = KXLanguageList();
  ASSERT_EQ(KXListCount(list), 6U);
  KXLanguageEntry entry;
  EXPECT_EQ(KXListGetItem(list, 4, &entry), 0);
  EXPECT_EQ(entry.code, 34);
  EXPECT_STREQ(entry.name, u"Español"_w);
  KXListDestroy(list);
}

TEST_F(Languages, ReadTheStringsOfTheLanguageFile) {
  TestFolder folder;
  folder.Write("kerneltest.044",
               "KXResource\r\n[KIRES]\r\nVersion=1\r\n7=Next\\n\\\\\\tdisk\r\n9=Address~\r\n");
  folder.Write("kerneltest.033", "KXResource\r\n[KIRES]\r\nVersion=1\r\n7=Suivant C:\\data\r\n");
  folder.Write("kerneltest.049", "[KIRES]\r\nVersion=1\r\n7=Weiter\r\n");
  TestKernel kernel("ProgDir=" + folder.Path() + "\r\n");
  const int group = _ResModule("KIRES", "1");
  ASSERT_GE(group, 0);
  char buffer[32];
  auto string = [&](uint16_t language, uint32_t number) -> std::string {
    KXSetLanguage(language);
    return KXResString(group, number, buffer, sizeof(buffer)) != 0 ? buffer : "none";
  };
  EXPECT_EQ(string(44, 7), "Next\n\\\tdisk");
  EXPECT_EQ(string(33, 7), "Suivant C:\\data");
  EXPECT_EQ(string(49, 7), "Next\n\\\tdisk");  // its file lacks the mark
  EXPECT_EQ(string(44, 8), "none");
  char cut[5];
  EXPECT_NE(KXResString(group, 9, cut, sizeof(cut)), 0);
  EXPECT_STREQ(cut, "Add~");
  EXPECT_EQ(_ResModule("KIRES", "2"), -1);
  EXPECT_EQ(_ResModule("OTHER", "1"), -1);
  EXPECT_THAT(kernel.Log(), HasSubstr("! Resource version mismatch KIRES\n"));
  EXPECT_THAT(kernel.Log(), HasSubstr("! Resource not found OTHER\n"));
}

}  // namespace
