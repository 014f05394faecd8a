#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kernel/classlib/zlist.h"
#include "kernel/classlib/zlock.h"
#include "kernel/classlib/zstring.h"
#include "kernel/classlib/zstrvector.h"
#include "kernel/classlib/zvector.h"
#include "kernel/error.h"

namespace {

using testing::ElementsAre;

// Writes its name down when it is destroyed.
class Task : public ZObject {
 public:
  Task(int countdown, char name, std::string* gone = nullptr)
      : countdown_(countdown), name_(name), gone_(gone) {}
  ~Task() override {
    if (gone_ != nullptr) *gone_ += name_;
  }
  const char* TypeName() const override { return "Task"; }
  static int Compare(const ZObject* a, const ZObject* b) {
    return static_cast<const Task*>(a)->countdown_ - static_cast<const Task*>(b)->countdown_;
  }
  static char Name(const ZObject* item) {
    return item != nullptr ? static_cast<const Task*>(item)->name_ : '-';
  }

 private:
  int countdown_;
  char name_;
  std::string* gone_;
};

template <typename Container>
std::string Names(const Container& container) {
  std::string names;
  for (const ZObject* item : container) names += Task::Name(item);
  return names;
}

template <typename Container>
class Containers : public testing::Test {};
using Both = testing::Types<ZVector, ZList>;
TYPED_TEST_SUITE(Containers, Both);

TYPED_TEST(Containers, KeepTheirOrderAndRefuseDuplicates) {
  Task a(2, 'a'), b(1, 'b'), c(2, 'c'), d(3, 'd');
  TypeParam sorted("Task", kZSorted | 4, Task::Compare);
  for (Task* task : {&d, &a, &b, &c}) EXPECT_EQ(sorted.Insert(task), 0);
  EXPECT_EQ(Names(sorted), "bacd");
  EXPECT_EQ(sorted.InsertAt(0, &a), kNotPossible);

  TypeParam unique("Task", kZUnique, Task::Compare);
  for (Task* task : {&d, &a, &b}) EXPECT_EQ(unique.Insert(task), 0);
  uint32_t position = 99;
  EXPECT_EQ(unique.Insert(&c, &position), 1);
  EXPECT_EQ(position, 1u);
  EXPECT_EQ(Names(unique), "dab");
  unique.SetSorted(true);
  EXPECT_EQ(Names(unique), "bad");
  EXPECT_TRUE(unique.Find(&d, &position));
  EXPECT_EQ(position, 2u);
}

TYPED_TEST(Containers, DestroyTheItemsTheyOwn) {
  std::string gone;
  {
    TypeParam owner("Task", kZOwnsItems);
    for (char name : {'a', 'b', 'c', 'd'}) {
      owner.Insert(std::make_unique<Task>(0, name, &gone).release());
    }
    owner.Delete(1);
    EXPECT_EQ(gone, "b");
    std::unique_ptr<ZObject> detached(owner.Detach(0));
    EXPECT_EQ(gone, "b");
    owner.Delete(7);
    EXPECT_EQ(owner.Detach(7), nullptr);
  }
  EXPECT_EQ(gone, "bacd");
}

TEST(ClassLibrary, VectorSlotsMayBeEmpty) {
  std::string gone;
  ZVector vector("Task", kZOwnsItems);
  Task* first = std::make_unique<Task>(0, 'a', &gone).release();
  EXPECT_EQ(vector.SetAtGrow(2, first), 0);
  EXPECT_EQ(Names(vector), "--a");
  EXPECT_EQ(vector.Replace(2, first), 0);
  EXPECT_EQ(gone, "");
  EXPECT_EQ(vector.Replace(2, std::make_unique<Task>(0, 'b', &gone).release()), 0);
  EXPECT_EQ(gone, "a");
  uint32_t placed = 0;
  EXPECT_EQ(vector.Replace(3, std::make_unique<Task>(0, 'c', &gone).release(), &placed), 0);
  EXPECT_EQ(placed, 3u);
  Task stray(0, 'x');
  EXPECT_EQ(vector.Replace(5, &stray), kNoSuchItem);
  EXPECT_EQ(Names(vector), "--bc");
}

TEST(ClassLibrary, AListCanBeWalkedWhileItemsLeave) {
  Task a(0, 'a'), b(0, 'b'), c(0, 'c');
  ZList list("Task", 0);
  for (Task* task : {&a, &b, &c}) list.Insert(task);
  for (auto place = list.begin(); place != list.end();) {
    place = *place == &b ? list.DetachAt(place) : std::next(place);
  }
  EXPECT_EQ(Names(list), "ac");
}

TEST(ClassLibrary, TextVectorsCompareWithoutCaseWhenAsked) {
  ZStrVector servers(kZSorted | kZUnique, true);
  EXPECT_EQ(servers.Add("KXTCPIP:b:1"), 0);
  EXPECT_EQ(servers.Add("KXLOCAL:"), 0);
  EXPECT_EQ(servers.Add("kxtcpip:B:1"), 1);
  EXPECT_THAT(std::vector(servers.begin(), servers.end()), ElementsAre("KXLOCAL:", "KXTCPIP:b:1"));
  uint32_t position = 0;
  EXPECT_TRUE(servers.Find("kxTCPIP:B:1", &position));
  EXPECT_EQ(position, 1u);
  servers.Delete(0);
  EXPECT_STREQ(servers.Get(0), "KXTCPIP:b:1");
  EXPECT_EQ(servers.Get(1), nullptr);
}

TEST(ClassLibrary, TextsAreNeverNull) {
  ZString text(nullptr);
  EXPECT_STREQ(text.Text(), "");
  text.Assign("  caf\xE9 ");
  text.Trim();
  text.MakeUpper();
  EXPECT_STREQ(text.Text(), "CAF\xC9");
  EXPECT_EQ(text.CompareNoCase("caf\xE9"), 0);
  text.Assign(text.Text() + 2);
  EXPECT_STREQ(text.Text(), "F\xC9");
}

}  // namespace
