#include "kernel/list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "kernel/error.h"
#include "kernel/memory.h"

namespace {

using kernel::ListTexts;
using testing::ElementsAre;

struct Scored {
  int32_t score;
  char name;
};

int CompareScores(const void* a, const void* b, void*) {
  return static_cast<const Scored*>(a)->score - static_cast<const Scored*>(b)->score;
}

std::string Names(KXList* list) {
  std::string names;
  for (uint32_t i = 0; i < KXListCount(list); ++i) {
    Scored item;
    KXListGetItem(list, i, &item);
    names += item.name;
  }
  return names;
}

TEST(List, OrderOfEqualItemsAndOfUnsortedOnes) {
  struct Case {
    uint32_t flags;
    KXCompare compare;
    const char* names;
  };
  const Case cases[] = {
      {0, CompareScores, "bacedf"},         {kListDescending, CompareScores, "fdecab"},
      {kListUnique, CompareScores, "bacf"}, {kListUnique | kListUnsorted, CompareScores, "abcf"},
      {kListUnique, nullptr, "abcdef"},
  };
  for (const Case& c : cases) {
    kernel::List list(KXListCreate(c.flags, c.compare, sizeof(Scored)));
    for (Scored item : {Scored{2, 'a'}, Scored{1, 'b'}, Scored{3, 'c'}, Scored{4, 'f'}}) {
      EXPECT_EQ(KXListAdd(list.get(), &item), 0);
    }
    uint32_t position = 99;
    Scored equal{3, 'e'}, third{3, 'd'};
    EXPECT_EQ(KXListAdd(list.get(), &equal, &position), 0);
    EXPECT_EQ(position, Names(list.get()).find((c.flags & kListUnique) && c.compare ? 'c' : 'e'));
    EXPECT_EQ(KXListAdd(list.get(), &third), 0);
    std::string names = Names(list.get());
    if (c.compare == nullptr) {
      EXPECT_EQ(names, "abcfed");
    } else {
      EXPECT_EQ(names, c.names);
    }
  }
}

TEST(List, FindGivesTheFirstEqualItemOrThePlaceForIt) {
  kernel::List list(KXListCreate(0, KXCompareTextNoCase, kListTexts));
  for (const char* text : {"Road", "Avenue", "road", "Street"}) KXListAdd(list.get(), text);
  int32_t position;
  bool found;
  EXPECT_EQ(KXListFind(list.get(), "ROAD", -1, &position, &found), 0);
  EXPECT_TRUE(found);
  EXPECT_EQ(position, 1);
  KXListFind(list.get(), "Square", -1, &position, &found);
  EXPECT_FALSE(found);
  EXPECT_EQ(position, 3);
  KXListFind(nullptr, "Road", -1, &position, &found);
  EXPECT_FALSE(found);
  EXPECT_EQ(position, -1);
}

TEST(List, TextsAndLengthPrefixedItemsKeepTheirOwnLengths) {
  kernel::List texts(KXListCreate(0, nullptr, kListTexts));
  std::string line(250, 'x');
  KXListAddLines(texts.get(), ("one\r\n\n" + line + "\n").c_str());
  EXPECT_THAT(ListTexts(texts.get()), ElementsAre("one", "", line.substr(0, 199)));
  EXPECT_EQ(KXListSetItem(texts.get(), 1, "two and some more text"), 0);
  char buffer[4];
  EXPECT_EQ(KXListGetItem(texts.get(), 1, buffer, sizeof(buffer)), 0);
  EXPECT_STREQ(buffer, "two");
  EXPECT_EQ(KXListDelete(texts.get(), 0), 0);
  EXPECT_EQ(KXListInsertAt(texts.get(), 2, "end"), 0);
  EXPECT_EQ(KXListInsertAt(texts.get(), 4, "beyond"), kNoSuchItem);
  EXPECT_EQ(KXListGetItem(texts.get(), 3, buffer), kNoSuchItem);
  EXPECT_EQ(KXListItemPtr(texts.get(), 3), nullptr);

  kernel::List blocks(KXListCreate(kListLengthPrefixed, nullptr, kListTexts));
  const char block[] =
      "\x03\x00"
      "a\0b";
  KXListAdd(blocks.get(), block);
  EXPECT_EQ(std::memcmp(KXListItemPtr(blocks.get(), 0), block, 5), 0);
}

TEST(List, TakesACopyOfItsOwnItem) {
  kernel::List list(KXListCreate(0, nullptr, sizeof(Scored)));
  for (char name : {'a', 'b', 'c'}) {
    const Scored item{0, name};
    KXListAdd(list.get(), &item);
  }
  for (int i = 0; i < 2; ++i) KXListInsert(list.get(), 0, KXListItemPtr(list.get(), 2));
  EXPECT_EQ(Names(list.get()), "bcabc");
}

TEST(List, PointersAreHandedBackAsSuch) {
  kernel::List list(KXListCreate(kListPointers, CompareScores, 0));
  Scored second{2, 'b'}, first{1, 'a'};
  KXListAdd(list.get(), &second);
  KXListAdd(list.get(), &first);
  EXPECT_EQ(KXListItemPtr(list.get(), 0), &first);
  void* pointer = nullptr;
  KXListGetItem(list.get(), 1, &pointer);
  EXPECT_EQ(pointer, &second);
}

TEST(List, WithoutMemoryAnItemIsRefusedAndTheListStays) {
  kernel::List list(KXListCreate(0, nullptr, kListTexts));
  KXListAdd(list.get(), "the first text of this list");
  gwStressLevel = 0;
  gtStressMemAlloc.dwChance = 1;
  EXPECT_EQ(KXListCreate(0, nullptr, kListTexts), nullptr);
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
  kernel::List list(KXListCreate(0, KXCompareText, kListTexts));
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
  int32_t position;
  bool found;
  KXListFind(list.get(), "b", -1, &position, &found);
  EXPECT_TRUE(found);
  EXPECT_EQ(position, 1);
  EXPECT_EQ(fetched, 0);
}

TEST(List, SortingIsStableAndSearchingFindsEveryItem) {
  std::vector<Scored> items;
  for (int i = 0; i < 26; ++i) items.push_back({i * 7 % 5, static_cast<char>('a' + i)});
  KXQuickSort(items.data(), items.size(), sizeof(Scored), CompareScores);
  for (size_t i = 1; i < items.size(); ++i) {
    EXPECT_LE(items[i - 1].score, items[i].score);
    EXPECT_TRUE(items[i - 1].score != items[i].score || items[i - 1].name < items[i].name);
  }
  const int32_t numbers[] = {1, 3, 5, 7, 9};
  auto compare = [](const void* a, const void* b, void*) {
    return *static_cast<const int32_t*>(a) - *static_cast<const int32_t*>(b);
  };
  for (size_t count = 0; count <= 5; ++count) {
    for (int32_t key = 0; key <= 10; ++key) {
      const void* expected = nullptr;
      for (size_t i = 0; i < count; ++i) {
        if (numbers[i] == key) expected = &numbers[i];
      }
      EXPECT_EQ(KXBinarySearch(&key, numbers, count, sizeof(int32_t), compare), expected);
    }
  }
}

}  // namespace
