// What left-over text is compared with before a retention rule keeps it: templates, and the lists
// of words that the settings call resources.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/settings/records/retention_rules.h"

// How many characters at the start of the text fit the pattern. In it "A" is a letter, "N" a digit,
// "?" anything and a blank any white space; every other character is itself. A "*" lets the
// character before it stand any number of times, but only as often as the rest needs: "N*A" takes
// 12B of "12B FLAT", and "N*" only the 1. A closing blank also fits the end of the text, so "N* "
// takes a whole number. The time is at most the product of the two lengths.
std::optional<size_t> SLGTextMatchTemplate(std::string_view text, std::string_view pattern);

namespace matching {

// Bits of SLGRetentionRule::flags.
struct RetentionFlags {
  // What becomes of a text that the target has already.
  static constexpr uint32_t kKeep = 0x1, kReplace = 0x2, kAppend = 0x4, kPrepend = 0x8;
  static constexpr uint32_t kNoBlank = 0x10;

  static constexpr uint32_t kMayCutStart = 0x20;  // words before a listed one are passed over
  static constexpr uint32_t kNegate = 0x40;
  static constexpr uint32_t kWholeText = 0x80;
  static constexpr uint32_t kRightAdjacent = 0x100;  // and nothing of the text may be left behind
  static constexpr uint32_t kLeftAdjacent = 0x200;   // nor in front
  static constexpr uint32_t kBetweenObjects = 0x400;
  static constexpr uint32_t kNotGlued = 0x800;
  static constexpr uint32_t kCapitalise = 0x1000;
};

// Bits of SLGRetentionResourceEntry::flags.
struct ResourceFlags {
  static constexpr uint32_t kTakesNextWord = 0x2;  // of a list that it refers to
  static constexpr uint32_t kNeedsNextWord = 0x4;
  static constexpr uint32_t kTakesRest = 0x8;
  static constexpr uint32_t kDigitMayFollow = 0x10;
  static constexpr uint32_t kAsListed = 0x20;  // its spelling replaces the typed one
  static constexpr uint32_t kNeedsMore = 0x40;
  static constexpr uint32_t kTakesNumber = 0x80;  // where it is the next word of another
};

// A piece of a token's text.
struct LeftoverText {
  size_t start = 0;
  std::string text;
};

}  // namespace matching

// Whether the rule wants the text, which is then cut down to what its references have matched. A
// rule without references takes any text.
bool SLGRetentionTextTest(const settings::RetentionSettings& settings, const SLGRetentionRule& rule,
                          matching::LeftoverText& leftover);
