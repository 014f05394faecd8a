/*
 * Sends sets, maps and settings through the writers and readers and compares both ends. Sets are
 * compared as text, because the pointers between them differ on the two sides. Damage is tried by
 * cutting a message at each possible length, and one test fixes the exact bytes, which a round
 * trip alone would not notice if writer and reader changed together.
 */
#include "engine/transport/housekeeping/transfer_form.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/transport/housekeeping/environment.h"
#include "engine/transport/housekeeping/testing/test_installation.h"
#include "engine/transport/transport.h"
#include "kernel/testing/test_hex.h"

namespace {

using transport::kMalformedMessage;

// Each name has a space before it, so an empty list gives an empty text and two names give "
// GBRNAM GBRMPS".
std::string Names(const HKHSetList& sets) {
  std::string names;
  for (const HKHDataSet* set : sets) names += " " + set->name;
  return names;
}

// All that a version carries of a set, on one line.
std::string Describe(const HKHDataSet& set, uint32_t version) {
  // The name of the base is not in the message; the reader works it out from the owners. Having it
  // in the text checks that it comes to the same result as the server.
  std::string text = std::to_string(set.kind) + "|" + std::to_string(set.contents) + "|" +
                     std::to_string(set.engines) + "|" + set.file + "|" + set.directory + "|" +
                     set.name + "|" + set.section + "|" + set.description + "|" + set.copyright +
                     "|" + set.date_text + "|" + kernel::DateText("yyyymmdd", set.date) + "|" +
                     (set.base != nullptr ? set.base->name : "") + Names(set.additional) + "|" +
                     Names(set.key_finders) + "|" + Names(set.addenza) + "|" +
                     Names(set.address_books);
  if (version >= 2) text += "|" + set.core_country;
  if (version >= 3) text += "|" + std::to_string(set.allowed_uses);
  return text;
}

std::vector<std::string> Describe(const HKHDataSets& sets, uint32_t version) {
  std::vector<std::string> texts;
  for (const HKHDataSet& set : sets) {
    // The writer leaves these sets out, so the expected side must do so too.
    if (set.kind != HKHDataSet::kSuppression) texts.push_back(Describe(set, version));
  }
  return texts;
}

TEST(TransferForm, CarriesAWholeInstallationInEveryVersion) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  const auto environment = HKSAcquireDataEnvironment();
  for (uint32_t version = 1; version <= 3; ++version) {
    SCOPED_TRACE(version);
    ByteWriter out;
    HKHWriteDataSets(environment->sets, version, out);
    HKHWriteDataMaps(environment->maps, out);

    ByteReader in(out.View());
    HKHDataSets sets;
    HKHDataMaps maps;
    ASSERT_EQ(HKHReadDataSets(in, version, sets), 0);
    ASSERT_EQ(HKHReadDataMaps(in, sets, maps), 0);
    // Sets and maps share one message, so a reader that took a byte too many or too few would show
    // here or in the maps.
    EXPECT_EQ(in.Remaining(), 0U);
    EXPECT_EQ(Describe(sets, version), Describe(environment->sets, version));
    // The core country travels from version 2 on, and a reader of version 1 leaves it empty.
    EXPECT_EQ(sets.front().core_country, version >= 2 ? "GBR" : "");
    ASSERT_EQ(maps.size(), 4U);
    EXPECT_EQ(maps[1].description, "With names");
    // Compares addresses: the map must point into the sets just received, not into those of the
    // environment.
    EXPECT_EQ(maps[1].base, &sets.front());
    EXPECT_EQ(Names(maps[1].additional), " GBRNAM GBRMPS");
    EXPECT_EQ(Names(maps[2].subsidiary), " GBR");
  }
}

TEST(TransferForm, ADamagedMessageGivesAnErrorAndNothingElse) {
  TestInstallation installation;
  ASSERT_EQ(HKSInit(), 0);
  const auto environment = HKSAcquireDataEnvironment();
  ByteWriter sets_form, maps_form;
  HKHWriteDataSets(environment->sets, 3, sets_form);
  HKHWriteDataMaps(environment->maps, maps_form);
  // Stops one byte short of the whole message, so every length tried, 0 included, is a damaged
  // one.
  for (size_t length = 0; length < sets_form.Size(); ++length) {
    ByteReader in(sets_form.View().first(length));
    HKHDataSets sets;
    EXPECT_EQ(HKHReadDataSets(in, 3, sets), kMalformedMessage) << length;
    EXPECT_TRUE(sets.empty());
  }
  for (size_t length = 0; length < maps_form.Size(); ++length) {
    ByteReader in(maps_form.View().first(length));
    HKHDataMaps maps;
    // Reads against the full sets of the environment, so each name resolves and only the cut can
    // cause the error.
    EXPECT_EQ(HKHReadDataMaps(in, environment->sets, maps), kMalformedMessage) << length;
    EXPECT_TRUE(maps.empty());
  }
}

TEST(TransferForm, NoTextBeginsALineOfItsSender) {
  HKHDataSets sets, received;
  sets.emplace_back().kind = HKHDataSet::kBase;
  sets.front().description = "Data\r\n> Forged";
  ByteWriter out;
  HKHWriteDataSets(sets, 3, out);
  ByteReader in(out.View());
  ASSERT_EQ(HKHReadDataSets(in, 3, received), 0);
  // CR and LF each become a space, hence the two spaces.
  EXPECT_EQ(received.front().description, "Data  > Forged");
}

TEST(TransferForm, IsKeptToTheByte) {
  HKHDataSets sets;
  HKHDataSet& set = sets.emplace_back();
  set.kind = HKHDataSet::kBase;
  set.contents = HKHDataSet::kNames;
  set.engines = 3;
  set.allowed_uses = -1;
  set.file = "f";
  set.directory = "d";
  set.name = "n";
  set.core_country = "c";
  set.section = "s";
  set.description = "t";
  set.copyright = "r";
  set.date_text = "1";
  set.date = {1, 6, 2026};
  ByteWriter out;
  HKHWriteDataSets(sets, 3, out);
  // Two hex digits for each of the 32 reserved bytes make 64 zeros.
  const std::string reserved(2 * (3 * 2 + 4 + 1 + 4 + 3 * 2 + 3 * 1 + 2 * 4), '0');
  // Four empty lists, each a count of two bytes with two digits a byte, make 16 zeros.
  const std::string no_children(2 * 4 * 2, '0');
  // The leading 0100 is the count of one set, the next its kind. Integers have their low byte
  // first: -1 is ffff, and the year 2026, 0x07ea, ends the date as ea07.
  EXPECT_EQ(Hex(out.View()),
            "0100"
            "0100"
            "02000000"
            "03000000"
            "ffff"
            "66006400"
            "6e00"
            "6300"
            "7300"
            "7400"
            "7200"
            "3100"
            "01000600ea07" +
                reserved + no_children);
}

TEST(TransferForm, LongTextsAreCutAndTheNextFieldIsFound) {
  HKHDataSets sent, received;
  HKHDataSet& set = sent.emplace_back();
  // Each text is longer than its field allows. The reader keeps 254, 255 and 31 characters but
  // still moves past the NUL, or the date further on would come out wrong.
  set.file = std::string(300, 'f');
  set.directory = std::string(300, 'd');
  set.name = std::string(100, 'n');
  set.date_text = "1/6/2026";
  ByteWriter out;
  HKHWriteDataSets(sent, 3, out);
  ByteReader in(out.View());
  ASSERT_EQ(HKHReadDataSets(in, 3, received), 0);
  EXPECT_EQ(received.front().file, std::string(254, 'f'));
  EXPECT_EQ(received.front().directory, std::string(255, 'd'));
  EXPECT_EQ(received.front().name, std::string(31, 'n'));
  EXPECT_EQ(received.front().date_text, "1/6/2026");
}

TEST(TransferForm, RefusesSetsThatCannotBelongTogether) {
  TestKernel kernel;
  HKHDataSets sets, received;
  HKHDataSet &first = sets.emplace_back(), &second = sets.emplace_back();
  first.name = "ONE";
  second.name = "TWO";
  first.kind = second.kind = HKHDataSet::kAdditional;
  const auto read = [&] {
    ByteWriter out;
    HKHWriteDataSets(sets, 3, out);
    ByteReader in(out.View());
    return HKHReadDataSets(in, 3, received);
  };
  first.additional = {&second};
  second.additional = {&first};
  EXPECT_EQ(read(), kMalformedMessage);  // a lookup would never end

  // Its name goes out in the list of ONE, but it is not among the sets and so has no record.
  HKHDataSet elsewhere;
  elsewhere.name = "THREE";
  first.additional = {&elsewhere};
  EXPECT_EQ(read(), -2478);
  EXPECT_THAT(kernel.Log(), testing::HasSubstr("Data map 'ONE' could not locate data set 'THREE' "
                                               "in the avaiable sets"));
  // Differs from ONE in case only and still counts as the same name. This is noticed while the
  // records are read, before the unknown child THREE is looked up.
  second.name = "one";
  EXPECT_EQ(read(), housekeeping::kInvalidConfiguration);
  EXPECT_TRUE(received.empty());
}

TEST(TransferForm, CarriesSettings) {
  // Holds what a parser could easily lose: a continued line, a comment, a section without lines
  // and a key without a value.
  const std::string text = "[KXDefault]\nA=1\n+2\n; kept\n[Empty]\n[Letter]\nB=\n";
  ByteWriter out;
  HKSWriteSettings(kernel::IniFromText(text), out);
  ByteReader in(out.View());
  KXIni settings;
  ASSERT_EQ(HKSReadSettings(in, settings), 0);
  EXPECT_EQ(kernel::IniToText(settings), text);
  for (size_t length = 0; length < out.Size(); ++length) {
    ByteReader cut(out.View().first(length));
    EXPECT_EQ(HKSReadSettings(cut, settings), kMalformedMessage) << length;
  }
  // The failed reads above were given the same settings, which must still hold the whole text.
  EXPECT_EQ(kernel::IniToText(settings), text);

  ByteWriter other_line_ends;
  // Built by hand, with one section whose lines end in CR, in CR LF and in nothing; they come back
  // as three lines parted by LF.
  other_line_ends.U32(1);
  other_line_ends.Text("Letter");
  other_line_ends.Text("A=1\rB=2\r\nC=3");
  in = ByteReader(other_line_ends.View());
  ASSERT_EQ(HKSReadSettings(in, settings), 0);
  EXPECT_EQ(kernel::IniToText(settings), "[Letter]\nA=1\nB=2\nC=3");
}

}  // namespace
