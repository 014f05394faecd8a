// A small data set with two additional ones, for tests. Only tests include this.
//
// Base data GBR, limit 18:
//   1  X  United Kingdom
//   2    L  Anytown, or Newtown
//   3      S  High Street
//   4        C  AB1 2CD
//   5          P  2 to 20, even
//   6          P  25, Rose House
//   7             placeholder: the house itself
//   8             P  Flat 1 to 4
//   9        C  AB1 2CE
//  10          P  40
//  11            O  Sample Bakery
//  12      S  Station Road
//  13        C  AB1 3EF
//  14          P  7
//  15    L  Samplebury
//  16      S  High Street
//  17        P  12
//
// Residents GBRNAM (key GBN), positions 18 to 22:        Suppressed GBRMOR, first position 23:
//  18 below 5:  P  12, for member 5 of the range          23 below 5:  P  14, for member 6
//  19             N  Sample, Alex                         24             N  Specimen, Kim
//  20 below 14: N  Example, Robin                         25 below 14: N  Example, Sam
//  21 below 14: N  Example, Toni
//  22 below 16: P  99
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "engine/datafiles/search_instance.h"
#include "kernel/testing/test_folder.h"
#include "tools/lldbuild/write_store.h"

namespace sample {

inline constexpr uint16_t kEnd = datafiles::kLevelBaseEnd | datafiles::kLevelDeliveryPoint;
inline constexpr uint16_t kAdditionalEnd =
    datafiles::kLevelAdditionalEnd | datafiles::kLevelDeliveryPoint;

struct Text {
  const char* code;  // "S11"
  std::string_view text;
};

// The levels of one node; all get the flags.
inline LL2Data Node(std::initializer_list<Text> texts, uint16_t flags = 0) {
  LL2Data node;
  for (const Text& text : texts) {
    DDFElementCode code;
    DDFParseElement(text.code, code);
    LL2AddAddressElement(node, 0, code, text.text).wAdsFlags = flags;
  }
  return node;
}

inline LL2Data Placeholder(uint16_t flags) {
  LL2Data node;
  LL2Object& object = node.objects.Add();
  object.type = datafiles::kPlaceholder;
  object.levels.Add().wAdsFlags = flags;
  return node;
}

// A run of premises of one level, with a text before the number.
inline LL2Data Range(uint16_t level, uint32_t first, uint32_t step, uint32_t count,
                     std::string_view before, uint16_t flags) {
  LL2Data node;
  LL2Object& object = node.objects.Add();
  object.type = datafiles::kRange;
  LL2Level& stored = object.levels.Add();
  stored.number = level;
  stored.wAdsFlags = flags;
  stored.range.dwCount = count;
  LL2RangeItem& item = stored.range.items.Add();
  item.dwNum = first;
  item.dwStep = static_cast<int32_t>(step);
  item.wObjType = datafiles::kPremise;
  item.wLevelNum = level;
  if (!before.empty()) item.ptTag.Add().sTagData = before;
  return node;
}

// A premise of an additional set that stands for one member of a base range.
inline LL2Data Member(std::string_view text, uint32_t range, uint32_t member) {
  LL2Data node = Node({{"P11", text}}, datafiles::kLevelMerged | datafiles::kLevelDeliveryPoint);
  LL2Level& level = node.objects[0].levels[0];
  level.dwMergedDplPos = range;
  level.dwMergedRangeOffset = member;
  return node;
}

inline void AddBase(lldbuild::StoreTree& tree) {
  tree.Add(1, Node({{"X11", "United Kingdom"}, {"X12", "GBR"}}));
  tree.Add(2, Node({{"L21", "Anytown\x05Newtown"}}));
  tree.Add(3, Node({{"S11", "High\x11Street"}}));
  tree.Add(4, Node({{"C11", "AB1 2CD"}}));
  LL2Data even = Range(0, 2, 2, 10, "", kEnd);
  even.objects[0].levels[0].ancillary = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  tree.Add(5, even);
  tree.Add(5, Node({{"P11", "25"}, {"P12", "Rose House"}}, datafiles::kLevelBaseEnd));
  tree.Add(6, Placeholder(kEnd));
  tree.Add(6, Range(1, 1, 1, 4, "Flat\x11", kEnd));
  tree.Add(4, Node({{"C11", "AB1 2CE"}}));
  tree.Add(5, Node({{"P11", "40"}}));
  tree.Add(6, Node({{"O11", "Sample Bakery"}}, kEnd));
  tree.Add(3, Node({{"S11", "Station\x11Road"}}));
  tree.Add(4, Node({{"C11", "AB1 3EF"}}));
  tree.Add(5, Node({{"P11", "7"}}, kEnd));
  tree.Add(2, Node({{"L21", "Samplebury"}}));
  tree.Add(3, Node({{"S11", "High\x11Street"}}));
  tree.Add(4, Node({{"P11", "12"}}, kEnd));
}

inline void AddResidents(lldbuild::StoreTree& tree) {
  tree.HangBelow(5);
  tree.Add(1, Member("12", 5, 5));
  tree.Add(2, Node({{"N11", "Sample"}, {"N21", "Alex"}}, datafiles::kLevelAdditionalEnd));
  tree.HangBelow(14);
  tree.Add(1, Node({{"N11", "Example"}, {"N21", "Robin"}}, datafiles::kLevelAdditionalEnd));
  tree.Add(1, Node({{"N11", "Example"}, {"N21", "Toni"}}, datafiles::kLevelAdditionalEnd));
  tree.HangBelow(16);
  tree.Add(1, Node({{"P11", "99"}}, kAdditionalEnd));
}

inline void AddSuppressed(lldbuild::StoreTree& tree) {
  tree.HangBelow(5);
  tree.Add(1, Member("14", 5, 6));
  tree.Add(2, Node({{"N11", "Specimen"}, {"N21", "Kim"}}, datafiles::kLevelAdditionalEnd));
  tree.HangBelow(14);
  tree.Add(1, Node({{"N11", "Example"}, {"N21", "Sam"}}, datafiles::kLevelAdditionalEnd));
}

inline lldbuild::SetDescription Description(std::string name, std::string key = {}) {
  lldbuild::SetDescription set;
  set.name = std::move(name);
  set.key = std::move(key);
  set.date = 20260315;
  set.build = 0x1234567890;
  set.settings = "[KXDefault]\r\nDate=15/03/2026\r\n";
  return set;
}

// The three sets in a folder of their own.
class Sets {
 public:
  Sets() {
    lldbuild::OutputFiles files(folder.Path());
    lldbuild::StoreTree base;
    AddBase(base);
    lldbuild::StoreTree residents(base), suppressed(base);
    AddResidents(residents);
    AddSuppressed(suppressed);
    lldbuild::SetDescription mor = Description("GBRMOR", "GBM");
    mor.suppression = true;
    EXPECT_EQ(0, WriteBaseSet(base, Description("GBR"), files));
    EXPECT_EQ(0, WriteAdditionalSet(residents, Description("GBRNAM", "GBN"), files));
    EXPECT_EQ(0, WriteAdditionalSet(suppressed, mor, files));
    EXPECT_EQ(0, files.Commit());
  }

  std::unique_ptr<LL2Search> Open(std::initializer_list<const char*> additional = {}) const {
    std::unique_ptr<LL2Search> search;
    EXPECT_EQ(0, LL2Search::Open("gbr", folder.Path().c_str(), nullptr, &search));
    for (const char* name : additional) {
      EXPECT_EQ(0, search->AddSet(name, folder.Path().c_str()));
    }
    return search;
  }

  // Gives one of the files other bytes. In place: some file systems wait for the disk when a file
  // was emptied and written anew.
  void Overwrite(const char* name, const std::string& content) const {
    std::fstream(folder.Path(name), std::ios::in | std::ios::out | std::ios::binary) << content;
    std::filesystem::resize_file(folder.Path(name), content.size());
  }

  TestFolder folder;
};

}  // namespace sample
