#include "kernel/list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kernel/error.h"
#include "kernel/memory.h"

namespace {

using kernel::ListTexts;
using testing::ElementsAre;

TEST(List, TextsAreChangedWhereTheyStand) {
  const kernel::List texts(kernel::NewTextList({"one", "", "three"}));
  EXPECT_EQ(KXListSetItem(texts.get(), 1, "two and some more text"), 0);
  char buffer[4];
  EXPECT_EQ(KXListGetItem(texts.get(), 1, buffer, sizeof(buffer)), 0);
  EXPECT_STREQ(buffer, "two");
  EXPECT_EQ(KXListDelete(texts.get(), 0), 0);
  EXPECT_EQ(KXListAdd(texts.get(), KXListItemPtr(texts.get(), 1)), 0);
  EXPECT_THAT(ListTexts(texts.get()), ElementsAre("two and some more text", "three", "three"));
  EXPECT_EQ(KXListGetItem(texts.get(), 3, buffer), kNoSuchItem);
  EXPECT_EQ(KXListItemPtr(texts.get(), 3), nullptr);
}

TEST(List, WithoutMemoryAnItemIsRefusedAndTheListStays) {
  const kernel::List list(kernel::NewTextList({"the first text of this list"}));
  gwStressLevel = 0;
  gtStressMemAlloc.dwChance = 1;
  EXPECT_EQ(KXListCreate(kListTexts), nullptr);
  EXPECT_EQ(kernel::NewTextList({"text"}), nullptr);
  EXPECT_EQ(KXListAdd(list.get(), "the second text of this list"), kOutOfMemory);
  gtStressMemAlloc.dwChance = 0;
  KXStressEnd();
  EXPECT_THAT(ListTexts(list.get()), ElementsAre("the first text of this list"));
  EXPECT_EQ(KXListAdd(nullptr, "text"), kOutOfMemory);
}

TEST(List, ACallbackServesItems) {
  static const char* const kTexts[] = {"a", "b"};
  static int fetched;
  fetched = 0;
  const kernel::List list(KXListCreate(kListTexts));
  KXListSetCallback(
      list.get(),
      [](KXList*, KXListAction action, uint32_t position, void** item, void*) {
        if (action == KXListAction::kCount) return 2;
        if (action == KXListAction::kFetch) *item = const_cast<char*>(kTexts[position]);
        fetched += action == KXListAction::kFetch ? 1 : -1;
        return 0;
      },
      nullptr);
  EXPECT_THAT(ListTexts(list.get()), ElementsAre("a", "b"));
  EXPECT_EQ(fetched, 0);
}

}  // namespace
