#include "apps/zelpaste/logic/key_text.h"

#include <gtest/gtest.h>

#include <vector>

namespace zelpaste {
namespace {

const std::vector<std::string> kStates = {"Alabama", "Alaska", "arizona", "Boston", "Austin"};

LSTTraversalKeys Stepping(const char* down = "{down}") { return {"{home}", "{up}", down, false}; }

TEST(KeyText, TokensAreReadOnlyWhenWellFormed) {
  const std::pair<const char*, const char*> kCases[] = {
      {"{shift + tab}x", "|shift + tab|1|13"},
      {" { ctrl  +  alt + \xC4 12}", "|ctrl + alt + \xC4|12|23"},
      {"{= down}", "=|down|1|8"},
      {"{<10 tab 0}", "<10|tab|0|11"},
      {"{down 99999999999}", "|down|4294967295|18"},
      {"{shift+tab}", ""},
      {"{shift +tab}", ""},
      {"{shift+ tab}", ""},
      {"{=1}", ""},
      {"{=down}", ""},
      {"{down 2 }", ""},
      {"{down -2}", ""},
      {"{down up}", ""},
      {"{}", ""},
      {"{down 12", ""},
      {"x{tab}", ""}};
  for (const auto& [text, expected] : kCases) {
    const auto token = LSTParseKeyToken(text);
    EXPECT_EQ(token ? token->guard + "|" + token->name + "|" + std::to_string(token->count) + "|" +
                          std::to_string(token->end)
                    : "",
              expected)
        << text;
  }
}

TEST(KeyText, TheCheckSaysWhatATextHolds) {
  const std::tuple<std::string, bool, uint32_t> kCases[] = {
      {"", true, 0},
      {"{down 0}", true, 0},
      {"j", true, kHasCharacter},
      {"{HOME}{down}", true, kHasToken | kHasSeveral},
      {"{= alt + G 2}", true, kHasToken | kHasGuard | kHasRepeat},
      {" {F12}", true, kHasCharacter | kHasToken | kHasSeveral},
      {"{shift+tab}", true, kHasCharacter | kHasSeveral},
      {"{ctrl + pgdn}x", false, kHasToken | kHasUnknownName},
      {std::string(257, 'x'), false, 0}};
  for (const auto& [text, is_valid, expected] : kCases) {
    uint32_t flags = ~0u;
    EXPECT_EQ(LSTCheckKeyText(text, &flags), is_valid) << text;
    EXPECT_EQ(flags, expected) << text;
  }
}

TEST(KeyText, MatchingCountsPressesAndLeavesTheRest) {
  const std::tuple<const char*, const char*, const char*> kCases[] = {
      {"{down}", "{down 3}abc", "{down 2}abc"},
      {"{down}", "{ >4  DOWN 2}", "{>4 DOWN}"},
      {"{down 2}", "{down} {up 0}{down} x", "x"},
      {"j j", "{J 2}", ""},
      {"{down 3}", "{down 2}", "none"},
      {"{down}", "{up}", "none"},
      {"", "{up}", "none"},
      {"{up 0}", "{up}", "none"}};
  for (const auto& [pattern, text, rest] : kCases) {
    EXPECT_EQ(LSTMatchKeys(pattern, text).value_or("none"), rest) << pattern << " in " << text;
  }
}

TEST(KeyText, MadeKeysSelectTheirEntry) {
  const std::pair<LSTTraversalKeys, std::vector<std::string>> kCases[] = {
      {{}, {"", "A", "AA", "B", "AAA"}},
      {Stepping(), {"", "{down 1}", "{down 2}", "{down 3}", "{down 4}"}},
      {Stepping("{alt + n 2}"), {"", "{alt + n 2}", "{alt + n 4}", "{alt + n 6}", "{alt + n 8}"}},
      {Stepping("j"), {"", "j", "jj", "jjj", "jjjj"}}};
  for (const auto& [traversal, moves] : kCases) {
    for (int32_t entry = 0; entry < std::ssize(kStates); ++entry) {
      const std::string keys = LSTMakeKeys(kStates, traversal, entry);
      EXPECT_EQ(keys, "{home}" + moves[entry]);
      EXPECT_EQ(LSTSimulateKeys(kStates, traversal, keys), entry) << keys;
    }
  }
}

TEST(KeyText, ABlankEntryIsSteppedTo) {
  const std::vector<std::string> regions = {"A", "  B", ""};
  for (const int32_t entry : {1, 2}) {
    const std::string keys = LSTMakeKeys(regions, {}, entry);
    EXPECT_EQ(keys, "{home}{down " + std::to_string(entry) + "}");
    EXPECT_EQ(LSTSimulateKeys(regions, {}, keys), entry);
  }
}

TEST(KeyText, OtherKeysSelectWhatAListBoxWould) {
  const std::tuple<LSTTraversalKeys, const char*, int32_t> kCases[] = {
      {{}, "{home}aaaa", 0},
      {{}, "{home}Z", 0},
      {{}, "{home}AB", kNoEntry},
      {{}, "{home}{down}", kNoEntry},
      {{}, "B", kNoEntry},
      {Stepping(), "{down}{home 2}{down 4}{up}", 3},
      {Stepping(), "{home}{down 5}", kNoEntry},
      {Stepping(), "{home}{up}", kNoEntry},
      {Stepping(), "{home}{down 1", kNoEntry},
      {Stepping(), "{home 4000000000}", kNoEntry},
      {{"", "", "", false}, "x", kNoEntry}};
  for (const auto& [traversal, keys, entry] : kCases) {
    EXPECT_EQ(LSTSimulateKeys(kStates, traversal, keys), entry) << keys;
  }
  EXPECT_EQ(LSTSimulateKeys({}, {}, "{home}"), kNoEntry);
}

}  // namespace
}  // namespace zelpaste
