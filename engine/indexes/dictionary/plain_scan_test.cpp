// The trie walk and the intersection, held against the plainest way of finding the same.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "engine/datafiles/search_instance.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "engine/indexes/dictionary/testing/test_dictionary.h"
#include "engine/indexes/dictionary/word_search.h"
#include "kernel/testing/test_kernel.h"
#include "tools/lldbuild/build.h"
#include "tools/lldbuild/indexes/dictionary_words.h"

namespace dictionary {
namespace {

std::string RandomWord(std::mt19937& random, size_t longest, std::string_view letters) {
  std::string word(1 + random() % longest, ' ');
  for (char& c : word) c = letters[random() % letters.size()];
  return word;
}

TEST(PlainScan, AgreesWithTheTrieWalk) {
  std::mt19937 random(1);
  const std::string long_start(140, 'a');
  std::set<std::string> sorted;
  for (int i = 0; i < 600; ++i) {
    sorted.insert((i % 20 == 0 ? long_start : "") + RandomWord(random, 9, "abcd\1"));
  }
  std::vector<lldbuild::TrieWord> words;
  for (const std::string& word : sorted)
    words.push_back({word, static_cast<uint32_t>(words.size())});
  const Alphabet alphabet(lldbuild::WordMaker({}).Form().map);
  const lldbuild::WrittenTrie trie = lldbuild::WriteTrie(words, alphabet);

  for (unsigned i = 0; i < 240; ++i) {
    const std::string text =
        (i % 50 == 0 ? long_start : "") + RandomWord(random, 8, "abcd\1") + (i % 3 == 0 ? "*" : "");
    const WordPattern pattern{text, i % 4, i % 5 < 2, i % 3};
    const std::string name = text.substr(0, text.find_first_of("\1*"));
    std::vector<FoundWord> expected, found;
    for (const auto& [word, data] : words) {
      bool is_reserve = false;
      for (size_t at = 0; at < word.size() && pattern.with_reserve && !name.empty(); ++at) {
        is_reserve |=
            word[at] == kSeparator && BKSEditDistance(name, word.substr(0, at)) <=
                                          std::min(pattern.differences, pattern.name_differences);
      }
      const auto length = static_cast<uint16_t>(word.size());
      const uint16_t distance = BKSEditDistance(text, word);
      if (distance <= pattern.differences) {
        expected.push_back({data, distance, length});
      } else if (is_reserve) {
        expected.push_back({data, BKSTermMatch::kReserve, length});
      }
    }
    Pace pace;
    ASSERT_EQ(FindWords({trie.bytes, alphabet}, pattern, pace, &found), 0);
    ASSERT_EQ(found, expected) << text << " " << pattern.differences;

    // Behind a text that begins alike, the same way is not walked again.
    RecentWords recent;
    std::span<const FoundWord> words_found;
    for (const std::string& next : {name + "\1ab*", text}) {
      const WordPattern begins_alike{next, pattern.differences, pattern.with_reserve,
                                     pattern.name_differences};
      ASSERT_EQ(recent.Find({trie.bytes, alphabet}, begins_alike, pace, &words_found), 0);
    }
    ASSERT_TRUE(std::ranges::equal(words_found, expected)) << text << " " << pattern.differences;
  }
}

// Few names, so that each has a long group and meets the others in every way.
TEST(PlainScan, AgreesWithTheIntersection) {
  const TestKernel kernel;
  std::mt19937 random(2);
  std::string input = "@set TST date=01/01/2026\n@order\nL1 S1 P1 O1\n@data\n";
  for (int i = 0; i < 4000; ++i) {
    input += "L11:t" + RandomWord(random, 4, "abc") + "; S11:s" + RandomWord(random, 2, "abc") +
             "; P12:n" + RandomWord(random, 1, "ab") + "; O11:n" + RandomWord(random, 2, "abc") +
             "\n";
  }
  ASSERT_EQ(lldbuild::BuildDataSet(kernel.folder.Write("t.set", input), kernel.folder.Path()).error,
            "");
  std::unique_ptr<LL2Search> tree;
  ASSERT_EQ(LL2Search::Open("TST", kernel.folder.Path().c_str(), nullptr, &tree), 0);
  std::vector<std::vector<std::string>> paths(1);  // of each node its name and those above
  for (LL2Data data; paths.size() < tree->PositionLimit();) {
    if (tree->GetDataAt(static_cast<uint32_t>(paths.size()), &data) != 0) break;
    paths.emplace_back();
    for (const LL2Object& object : data.objects)
      paths.back().push_back(object.levels[0].tags[0].sTagData);
  }

  TestDictionary index(kernel.folder.Path(), {{"TST.bkx", kPlacesSuffice}});
  for (int i = 0; i < 40; ++i) {
    const std::string texts[] = {"n" + RandomWord(random, 2, "abc*"),
                                 "s" + RandomWord(random, i % 2 == 0 ? 2 : 4, "abc"),
                                 "t" + RandomWord(random, 4, "abc") + (i % 4 == 0 ? "*" : "")};
    auto fits = [](const std::string& term, const std::string& name) {
      const size_t star = term.find('*');
      return star == term.npos ? name == term : name.starts_with(term.substr(0, star));
    };
    std::vector<uint32_t> by_count[4];
    for (uint32_t node = 1; node < paths.size(); ++node) {
      auto covers = [&](const std::string& term) {
        return std::ranges::any_of(paths[node], [&](const auto& name) { return fits(term, name); });
      };
      if (std::ranges::none_of(texts, [&](const auto& term) { return fits(term, paths[node][0]); }))
        continue;
      by_count[std::ranges::count_if(texts, covers)].push_back(node);
    }
    // A fourth term that is not exact lets one of the others be missing.
    index.Find({{texts[0]}, {texts[1]}, {texts[2]}, {.differences = 1, .flags = kSkipTerm}}, 1);
    std::ranges::sort(index.positions);
    EXPECT_EQ(index.positions, by_count[by_count[3].empty() ? 2 : 3])
        << texts[0] << " " << texts[1] << " " << texts[2];
  }
}

}  // namespace
}  // namespace dictionary
