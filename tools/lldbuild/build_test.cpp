/*
 * Builds whole data sets from short inputs in a test folder and compares the dumped files, the
 * remarks or the error text with what is expected. Compile writes the input to tst.set and builds
 * into out; Tree puts kHead in front, requires success, checks two of the files and returns the
 * records of the base data. A line that begins with a semicolon takes over the beginning of the
 * line before. Positions in the dumps count depth first, and an additional set goes on where the
 * base data end.
 */
#include "tools/lldbuild/build.h"

#include <gmock/gmock.h>

#include <barrier>
#include <cstring>
#include <map>
#include <set>
#include <sstream>
#include <thread>

#include "engine/datafiles/testing/read_every_way.h"
#include "kernel/testing/test_folder.h"
#include "tools/lldbuild/check_file.h"
#include "tools/lldbuild/dump_file.h"
#include "tools/lldbuild/output_files.h"

namespace lldbuild {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// The file's records without the line that describes the file.
std::string Records(const std::filesystem::path& file) {
  // Without a position the whole file is dumped. If the dump had no line break, npos + 1 would be
  // 0 and all of it would be returned.
  std::ostringstream text;
  EXPECT_EQ(0, DumpFile(file, std::nullopt, text));
  return text.str().substr(text.str().find('\n') + 1);
}

// These are four lines, so the first address line of a test has number 5 in errors and warnings.
constexpr char kHead[] =
    "@set TST date=15/03/2026 scheme=1\n"
    "@order\n"
    "L1 L2 S1 C1 C2 P1 P2 O1\n"
    "@data\n";

class Build : public testing::Test {
 protected:
  BuildReport Compile(std::string_view input) {
    return BuildDataSet(folder_.Write("tst.set", input), folder_.Path("out"));
  }
  // The result begins with a line break so that the expected raw string can start on a line of its
  // own.
  std::string Tree(std::string_view lines) {
    EXPECT_THAT(Compile(kHead + std::string(lines)).error, IsEmpty());
    EXPECT_THAT(CheckFile(folder_.Path("out/TST.dts")), IsEmpty());
    EXPECT_THAT(CheckFile(folder_.Path("out/TST.tpx")), IsEmpty());
    return "\n" + Records(folder_.Path("out/TST.dts"));
  }

  // Each test gets a fixture of its own and with it a new folder, so no output is left over from
  // another test.
  TestFolder folder_;
};

// A doubled slash is a slash within one name, a single one separates two names, and the dump must
// keep them apart. The blank between the two carets is dropped, so 2^ ^8 is shown as 2^^8.
TEST_F(Build, ShowsTextsAsTheyAreWritten) {
  EXPECT_THAT(Tree("L11:Kent; P11:1//2\n; P11:1/2\n; P12:The {{Old}} Mill\n; P11:2^ ^8\n"),
              testing::AllOf(HasSubstr("P11:1//2"), HasSubstr("P11:1/2"), HasSubstr("P11:2^^8"),
                             HasSubstr("P12:The {{Old}} Mill")));
}

TEST_F(Build, ListsTwentyErrorsAndCountsTheOthers) {
  std::string lines = "L11:Kent; P11:1\n";
  for (int i = 0; i < 30; ++i) lines += "; P11:{9..1}\n; P11:2\n";
  const std::string error = Compile(kHead + lines).error;
  EXPECT_THAT(error, testing::AllOf(HasSubstr("set:6: "), HasSubstr("set:44: "),
                                    testing::EndsWith("set: and mistakes in 10 more lines")));
  EXPECT_EQ(std::ranges::count(error, '\n'), 20);
}

TEST_F(Build, WarnsOfRunsThatShareMembersAndOfUnknownElements) {
  const BuildReport report = Compile(kHead + std::string(R"(L11:Kent; P11:{2..8/2}
; P11:{1..9/2}
; P11:{2..8/2}; O11:Depot
; P11:{6..12/2}
; P17:Attic
L11:Essex; P11:{2..8/2}
@settings
[KXDefault]
Section=TST
[TST]
PremiseLevels=1,1
+Number
OrganisationLevels=1,1
+Firm
PlaceLevels=1,1
+County
)"));
  EXPECT_THAT(report.error, IsEmpty());
  EXPECT_THAT(
      report.remarks,
      testing::ElementsAre(HasSubstr(":8: warning: the run shares members with that of line 5"),
                           HasSubstr(":9: warning: the settings do not define P17")));
}

TEST_F(Build, WarnsOfSlipsThatSplitAListInSilence) {
  const BuildReport report = Compile(kHead + std::string(R"(L11:Kent; S11:High^Street; P11:1
L11:KENT; P11:2
L11:Kent; S11:Élan^Road; P11:12/14
L11:Kent; S11:Elan Road; P11:12//14
L11:Kent, S11:Mill^Lane; P11:7
@settings
[KXDefault]
Section=MINE
[MINE]
Identifier=TST
Contents=Address
[TSTNAM]
Contents=Names
CacheValueADSData=size
[Common]
DataLanguage=44
[Velmroa]
StopAt=S11Y
[Variation1]
DefaultItmOrder=P11
AddressLine5=L11
33ElementSeparator={, }
)"));
  EXPECT_THAT(report.error, IsEmpty());
  EXPECT_THAT(
      report.remarks,
      testing::ElementsAre(
          HasSubstr(":21: [Velmroa]: warning: no program reads this section"),
          HasSubstr(":24: [Variation1] DefaultItmOrder: warning: no program reads this key"),
          HasSubstr(":6: warning: L11 KENT is another one than Kent of line 5"),
          HasSubstr(":7: warning: 12/14 is one P11 with two names"),
          HasSubstr(":8: warning: S11 Elan Road is another one than Élan^Road of line 7"),
          HasSubstr(":9: warning: L11 goes on to the next semicolon: Kent, S11:Mill^Lane")));
}

TEST_F(Build, WarnsOfWhatNoProgramWouldFind) {
  // The set is called TST but its settings identify GBR, and TSTTEL is named by no KFXFiles. TSTX
  // is listed under DPFiles and so brings no remark, nor does TSTY, which is listed but not built.
  const BuildReport report = Compile(kHead + std::string(R"(L11:Kent; P11:1 +TSTTEL=0123 +TSTX.A=1
@keys TSTTEL return=address element=T11
@addenza TSTX
A type=text max=1
@settings
[KXDefault]
Section=GBR
[GBR]
Identifier=GBR
DPFiles=TSTY,TSTX
)"));
  EXPECT_THAT(report.error, IsEmpty());
  EXPECT_THAT(report.remarks,
              testing::ElementsAre(HasSubstr(":13: [GBR] Identifier: warning: no installation"),
                                   HasSubstr("nobody sees TSTTEL, which no KFXFiles")));
}

// Several tests share this input. It makes 13 base nodes, so the additional set starts at position
// 14. Tests that name positions or codes depend on it and have to be adapted when it changes.
constexpr char kExample[] = R"(@set GBR date=15/03/2026 scheme=1
@order
X1 L1 L2 L3 S1 C1 B1 P1 P2 O1
@settings
[KXDefault]
Section=GBR
[GBR]
Identifier=GBR
Description=Sample data United Kingdom
Copyright=Sample
Contents=Address
AllowedEngines=AllowVerification,AllowBatch
CountryName=United Kingdom
ADSFiles=GBRNAM
DPFiles=GBRGRD
KFXFiles=GBRTPS
@data
X11:United Kingdom; X12:GBR; L21:Anytown\Newtown; S11:High Street; C11:AB1 2CD; P11:{2..20/2}; A11:1A,1B,1D,1E,1F,1G,1H,1J,1L,1N
; P11:25; P12:Rose House; A11:1P
; P11:25; P12:Rose House; P21:Flat^{1..4}; A11:1Q,1R,1S,1T
; C11:AB1 2CE; P11:40; O11:Sample Bakery; A11:1A +GBRGRD.EASTING=532100 +GBRGRD.NORTHING=181200
; B11:77; O11:Sample Post Shop; A11:1B
@ads GBRNAM
@order
P1 P2 N1 N2
L21:Anytown; S11:High Street; C11:AB1 2CD; P11:12; N11:Sample; N21:Alex
@keys GBRTPS return=flag element=T11
01234567890
@dictionary
qualifier=street,st
qualifier=road,rd
builtin=yes
)";

TEST_F(Build, HoldsTheAddressesOfItsInput) {
  BuildReport report = Compile(kExample);
  ASSERT_EQ("", report.error);
  const std::filesystem::path folder = folder_.Path("out");
  // A code counts 26 letters for each number: 1A is 1, 1P is 16 or hexadecimal 10, and 1Q is 11.
  // Rose House is an address and holds flats, so its code stands at the placeholder, position 7.
  // The run of ten premises remains one node with ten codes.
  EXPECT_EQ(Records(folder / "GBR.dts"),
            R"(       1 X11:United Kingdom; X12:GBR
       2   L21:Anytown\Newtown
       3     S11:High Street
       4       C11:AB1 2CD
       5         P11:{2..20/2} [address, delivery point, code 010204050607080a0c0e]
       6         P11:25; P12:Rose House [address]
       7           (the address above) [address, delivery point, code 10]
       8           P21:Flat^{1..4} [address, delivery point, code 11121314]
       9       C11:AB1 2CE
      10         P11:40
      11           O11:Sample Bakery [address, delivery point, code 01]
      12         B11:77
      13           O11:Sample Post Shop [address, delivery point, code 02]
)");
  // The member is counted from 0: 2, 4, 6, 8, 10, 12 makes 12 number 5. It takes the sixth code of
  // the run, 1G, which is 07. The line names only Anytown, one of the two names of that place.
  EXPECT_EQ(Records(folder / "GBRNAM.ads"), R"(below 5 of the base data:
      14 P11:12 [delivery point, stands for 5 member 5, code 07]
      15   N11:Sample; N21:Alex [address]
)");
}

TEST_F(Build, ShowsWhatStandsAtOnePosition) {
  ASSERT_EQ("", Compile(kExample).error);
  auto dump = [&](const char* file, uint32_t position, KXStatus expected = 0) {
    std::ostringstream text;
    EXPECT_EQ(expected, DumpFile(folder_.Path(file), position, text));
    return text.str();
  };
  // The dump of one position shows the path down to it, so the street stands above the postcode.
  EXPECT_THAT(dump("out/GBR.dts", 9),
              testing::EndsWith("S11:High Street\n       9       C11:AB1 2CE\n"));
  EXPECT_EQ(dump("out/GBR.tpx", 11), "GBR of 15/03/2026, 14 nodes\nBAKERY O11 11\nSAMPLE O11 11\n");
  // The base data end at 13, so 14 is the first position that both files must refuse, although
  // GBRNAM has a node there.
  dump("out/GBR.dts", 14, datafiles::kNoSuchPosition);
  dump("out/GBR.tpx", 14, datafiles::kNoSuchPosition);
}

// Faults that opening a file does not notice, all but the first with check sums that are right.
TEST_F(Build, CheckNamesTheSectionThatIsDamaged) {
  ASSERT_EQ("", Compile(kExample).error);
  const struct {
    const char* file;
    const char* section;
    size_t offset;
    // Without new sums a check sum alone would reveal each fault. Repairing them forces CheckFile
    // to find it in the content of the section.
    bool repairs_sums = true;
  } kCases[] = {
      {"GBR.dts", "TEXT", 0, false}, {"GBR.dts", "NODE", 5 * 16 + 4}, {"GBR.dts", "RECS", 8},
      {"GBR.tpx", "WORD", 0},        {"GBR.tpx", "POST", 0},          {"GBR.tpx", "TIXI", 256},
      {"GBRNAM.ads", "GRFT", 0},     {"GBRNAM.ads", "MERG", 0},       {"GBRNAM.ads", "TIXI", 0x3A},
  };
  for (const auto& fault : kCases) {
    const std::string name = std::string("out/") + fault.file;
    std::string bytes = folder_.Read(name);
    // The undamaged file has to pass first, or the finding below could have another cause.
    EXPECT_EQ("", CheckFile(folder_.Path(name)));
    datafiles::SectionEntry section;
    // The entry is found by the first occurrence of the section's name and copied out, because the
    // bytes in the string need not be aligned for it.
    std::memcpy(&section, bytes.data() + bytes.find(fault.section), sizeof section);
    bytes[section.offset + fault.offset] = 0x7F;
    if (fault.repairs_sums) sample::RepairSums(bytes);
    // The damaged copy goes beside the folder out, so the next case starts again from intact
    // files.
    EXPECT_THAT(CheckFile(folder_.Write(fault.file, bytes)), HasSubstr(fault.section))
        << fault.file;
  }
}

TEST_F(Build, OrdersSiblingsAsPeopleExpectThem) {
  // The keys of the numbers are 11 for the run that begins with 1, 12 for 2, then 212, 212A and
  // 3100, and digits sort before letters. Élan counts as ELAN and so comes before Flat; Flat 9
  // precedes Flat 10 by the length put before the digits.
  EXPECT_EQ(Tree("L11:Town; S11:Mill Lane; P11:Rose House\n"
                 "; P11:100\n; P11:12A\n; P11:{1..9/2}\n; P11:12\n; P11:Élan House\n; P11:2\n"
                 "; P11:Flat 10\n; P11:Flat 9\n"),
            R"(
       1 L11:Town
       2   S11:Mill Lane
       3     P11:{1..9/2} [address, delivery point]
       4     P11:2 [address, delivery point]
       5     P11:12 [address, delivery point]
       6     P11:12A [address, delivery point]
       7     P11:100 [address, delivery point]
       8     P11:Élan House [address, delivery point]
       9     P11:Flat 9 [address, delivery point]
      10     P11:Flat 10 [address, delivery point]
      11     P11:Rose House [address, delivery point]
)");
}

TEST_F(Build, TakesSettingsFromSeveralFiles) {
  // DataLanguage has a second line here. The later file replaces the whole value, so the +1 must
  // vanish too.
  folder_.Write("common.ini", "[Common]\nDataLanguage=44\n+1\nExpandableRanges=Yes\n");
  folder_.Write("my own.ini", "[Common]\nDataLanguage=33\n[TST,TSTNAM]\nCopyright=Sample\n");
  // The block's own lines come after the files and win over them, which turns ExpandableRanges to
  // No. A section headed by two names is written out once for each.
  const std::string input =
      "@set TST date=15/03/2026\n"
      "@settings file=common.ini \"my own.ini\"\n[Common]\nExpandableRanges=No\n"
      "@order\nP1\n@data\nP11:1\n";
  EXPECT_THAT(Compile(input).error, IsEmpty());
  EXPECT_THAT(folder_.Read("out/TST.tpx"),
              HasSubstr("[Common]\r\nDataLanguage=33\r\nExpandableRanges=No\r\n"
                        "[TST]\r\nCopyright=Sample\r\n[TSTNAM]\r\nCopyright=Sample\r\n"));
}

TEST_F(Build, AddsRowsAndConditionsToTheSettingsOfEarlierFiles) {
  // Both of the other files include this one, yet LANE may appear only once in the result.
  folder_.Write("words.ini", "[A]\nWords=LANE,LN\n");
  folder_.Write("common.ini",
                "Include=words.ini\n[A,B]\nWords+=STREET,ST\n+ROAD,RD\nClose=S11C\nNeeded=S11M\n");
  // += adds rows, |= joins a condition with + and &= with a full stop, each in brackets so that it
  // stays one unit. New has no earlier value, so its first += starts it. Section B gets no LANE,
  // since words.ini fills only A.
  folder_.Write("country.ini",
                "Include=words.ini\n[A]\nWords+=QUAY,QY\n+PIER\nClose|=L21M.!L21E\nNeeded &= "
                "L21M\nNew+=1\nNew+=2\n");
  const std::string input =
      "@set TST date=15/03/2026\n@settings file=common.ini country.ini\n@order\nP1\n@data\nP11:1\n";
  EXPECT_THAT(Compile(input).error, IsEmpty());
  EXPECT_THAT(folder_.Read("out/TST.tpx"),
              HasSubstr("[A]\r\nWords=LANE,LN\r\n+STREET,ST\r\n+ROAD,RD\r\n+QUAY,QY\r\n+PIER\r\n"
                        "Close=S11C+(L21M.!L21E)\r\nNeeded=S11M.(L21M)\r\nNew=1\r\n+2\r\n"
                        "[B]\r\nWords=STREET,ST\r\n+ROAD,RD\r\nClose=S11C\r\nNeeded=S11M\r\n"));
}

TEST_F(Build, ReadsWhatPeopleWriteInAddresses) {
  // Elements may come in any order: the two lines with Salt;;Pepper are the same address and give
  // one node, number 8. Two semicolons stand for one within a text. 2A to 2C are 27 to 29,
  // hexadecimal 1b to 1d, one for each of the three members of {7..11/2}.
  EXPECT_EQ(Tree("L11:NY; C11:10001; P11:{100..104/2}; C21:{1001..1003}; P12:Rose//Ivy House\n"
                 "; C21:1009; P11:1//2; O11:Salt;;Pepper\n"
                 "; O11:Salt;;Pepper; P11:1//2; C21:1009\n"
                 "; P21:Flat^{001..003}^B\n"
                 "; P21:{A..C}\n"
                 "; P11:{7..11/2 first=1//2}; A11:2A,2B,2C !mark=1,200\n"
                 "; P11:{20..}\n"),
            R"(
       1 L11:NY
       2   C11:10001
       3     P11:{100..104/2}; C21:{1001..1003}; P12:Rose//Ivy House [address, delivery point]
       4     C21:1009
       5       P11:1//2
       6         P21:{A..C} [address, delivery point]
       7         P21:Flat^{001..003}^B [address, delivery point]
       8         O11:Salt;;Pepper [address, delivery point]
       9       P11:{7..11/2 first=1//2} [address, delivery point, alternative record, mark 1, code 1b1c1d]
      10       P11:{20..} [address, delivery point]
)");
}

TEST_F(Build, HangsAdditionalAddressesBelowTheBaseDataThatTheyName) {
  BuildReport report = Compile(kHead + std::string(R"(
L11:Kent; L21:Anytown\Newtown; S11:High Street; C11:AB1 2CD; P11:{2..20/2}; A11:1A,1B,1C,1D,1E,1F,1G,1H,1I,1J
; P11:25; P12:Rose House
; P11:25; P12:Rose House; P21:Flat 1
; P11:27
; C11:AB1 2CE; P11:40; D11:3
@ads TSTNAM key=TSN
@order
P1 P2 O1 N1 N2
L21:Newtown; S11:High Street; P11:12; N11:Sample; N21:Alex
; P11:12; N11:Sample; N21:Kim
; P11:25; P12:Rose House; N11:Example
; P11:27; P21:Flat 9
; P11:27
; P11:99; N11:Tester
; C11:AB1 2CE; P11:40; D11:4; N11:Guest
L21:Farville\Faraway; S11:Mill Lane; P11:1
)"));
  ASSERT_EQ("", report.error);
  EXPECT_THAT(report.remarks,
              testing::ElementsAre(HasSubstr("tst.set:21: warning: not in the base"),
                                   HasSubstr("tst.set: warning: no settings")));
  // P11:99 hangs below the street, the last node that its line shares with the base data. Number
  // 27 had nothing below it in the base data, so the flat there needs the placeholder at 21, and
  // the line that only repeats 27 becomes the copy at 22. D11:4 differs from the D11:3 of the base
  // data but does not keep the line from node 11; it is stored with the guest.
  EXPECT_EQ("\n" + Records(folder_.Path("out/TSTNAM.ads")), R"(
below 0 of the base data:
      12 L21:Farville\Faraway
      13   S11:Mill Lane
      14     P11:1 [address, delivery point]
below 3 of the base data:
      15 P11:99 [delivery point]
      16   N11:Tester [address]
below 5 of the base data:
      17 P11:12 [delivery point, stands for 5 member 5, code 06]
      18   N11:Sample; N21:Alex [address]
      19   N11:Sample; N21:Kim [address]
below 6 of the base data:
      20 N11:Example [address]
below 9 of the base data:
      21 (the address above) [address, delivery point]
      22 P11:27 [address, delivery point, stands for 9]
      23 P21:Flat 9 [address, delivery point]
below 11 of the base data:
      24 N11:Guest; D11:4 [address]
Faraway at 12 | Mill Lane 13 | |
Farville at 12 | Mill Lane 13 | |
)");
}

TEST_F(Build, KeepsExtraDataByPosition) {
  // The three parts of Num go to the three members of the run, the middle one empty, while the
  // single Area holds for all of them. Num given twice for number 9 makes two records, the second
  // without an Area.
  BuildReport report = Compile(kHead + std::string(R"(
L11:Kent; S11:High Street; P11:{2..6/2} +TSTM.Num=007||123 +TSTM.Area=Town
; P11:9 +TSTM.Num=500 +TSTM.Area=Land +TSTM.Num=501
; P11:9; P21:Flat 1
@ads TSTMOV key=MOV suppression=yes
@order
P1 N1
L11:Kent; S11:High Street; P11:4; N11:Mover +TSTMOV.To=L11:Kent;; S11:High Street;; P11:9
; P11:6; N11:Mover +TSTMOV.When=20260315 +TSTMOV.How=By ship, slowly
@addenza TSTM
Num type=number max=3
Area type=list max=4
@suppression TSTMOV
To type=address max=10
When type=date max=8
How type=text max=20 desc=Means of transport
)"));
  ASSERT_EQ("", report.error);
  // Number 9 has a flat below it, so its data stand at position 5, that of its placeholder, and
  // not at 4. The run keeps its own position 3.
  EXPECT_EQ("\n" + Records(folder_.Path("out/TSTM.dap")), R"(
       3 Num=007; Area=Town / Num=; Area=Town / Num=123; Area=Town
       5 Num=500; Area=Land | Num=501; Area=
)");
  // The address in To is stored as the position of its placeholder, 5. The base data end at 6;
  // members 4 and 6 take 7 and 9, which leaves 8 and 10 for the names.
  EXPECT_EQ("\n" + Records(folder_.Path("out/TSTMOV.sdp")), R"(
       8 To=5; When=; How=
      10 To=; When=20260315; How=By ship, slowly
)");
}

TEST_F(Build, ListsWhatCanBeChosenBelowPlacesAndPostcodes) {
  BuildReport report = Compile(
      "@set TST date=15/03/2026\n@order\nL1 L2 S1 C1 B1 P1 O1\n@data\n"
      "L11:Kent; L21:Anytown\\Newtown; S11:High^Street; C11:AB1 2CD; P11:1; O11:Bakery\n"
      "; C11:AB1 2CE; P11:2\n"
      "L11:Kent; L21:Anytown\\Newtown; C11:AB1 9AA; B11:77; O11:Post Shop\n"
      "L11:Kent; L21:Farville; P11:Mill Farm\n"
      "@ads TSTNEW\n@order\nC1 P1 O1\n"
      "L21:Anytown; S11:High^Street; C11:AB1 2CE; P11:2; O11:Dentist\n"
      "L21:Anytown; S11:High^Street; C11:AB1 3XY; P11:3\n");
  ASSERT_EQ("", report.error);
  auto keys = [&](const char* file, const char* first) {
    std::string records = Records(folder_.Path(file));
    return "\n" + records.substr(records.find(first));
  };
  // AB1 9AA sorts before High Street, so its box and firm get 4 and 5 and the street 6. Both names
  // of the town lead to position 2. The asterisk stands where the entry listed, street 6, lies
  // above the key, postcode 10.
  EXPECT_EQ(keys("out/TST.tpx", "AB1 2CE at"), R"(
AB1 2CE at 10 | High Street 6* | |
AB1 9AA at 3 | | Post Shop 5 | 77 4
Anytown at 2 | High Street 6 | Bakery 9, Post Shop 5 | 77 4
Farville at 12 | (no street) 12 | |
Kent at 1 | (no street) 12, High Street 6 | Bakery 9, Post Shop 5 | 77 4
Newtown at 2 | High Street 6 | Bakery 9, Post Shop 5 | 77 4
)");
  // New keys; then AB1 2CE, Anytown, Kent and Newtown, below which there is something new.
  EXPECT_EQ(keys("out/TSTNEW.ads", "AB1 3XY at"), R"(
AB1 3XY at 14 | High Street 6* | |
(in the base data) at 10 | | Dentist 17 |
(in the base data) at 2 | | Dentist 17 |
(in the base data) at 1 | | Dentist 17 |
(in the base data) at 2 | | Dentist 17 |
)");
}

TEST_F(Build, LeadsFromATownToAnAddressThatIsOnlyAPostcode) {
  Tree("L11:Kent; C11:AB1 9ZZ\n");
  // The postcode is itself the address, so Kent leads straight to position 2 although no premise
  // exists.
  EXPECT_THAT(Records(folder_.Path("out/TST.tpx")),
              testing::EndsWith("\nAB1 9ZZ at 2* | | |\nKent at 1 | (no street) 2 | |\n"));
}

TEST_F(Build, DoesNotOfferPlusFourCodesAsPostcodes) {
  Tree("L11:NY; C11:12395; C21:1021; P11:123\n");
  // The expected end begins with the last word, NY, followed at once by the keys. A key made from
  // 1021 would stand between them or after them and fail the comparison.
  EXPECT_THAT(
      Records(folder_.Path("out/TST.tpx")),
      testing::EndsWith("NY L11 1\n12395 at 2 | (no street) 3 | |\nNY at 1 | (no street) 3 | |\n"));
}

TEST_F(Build, GivesNumericCodesTheSizeThatTheSettingsName) {
  auto build = [&](const std::string& size) {
    return Compile(
               "@set TST date=15/03/2026 scheme=2\n@order\nP1\n@data\nP11:1; A11:258\n"
               "@settings\n[Common]\nCodeScheme=Numeric," +
               size)
        .error;
  };
  // A size that does not fit the scheme is refused with the one expected. With 8 the number 258 is
  // written in eight bytes, highest first: 01 and 02 at the end, as 256 + 2.
  EXPECT_THAT(build("4"), HasSubstr("expected CodeScheme=Numeric,8"));
  ASSERT_EQ("", build("8"));
  EXPECT_THAT(Records(folder_.Path("out/TST.dts")), HasSubstr("code 0000000000000102]"));
}

TEST_F(Build, CountsTheBoxesOfRunsThatCannotBeListed) {
  EXPECT_EQ("", Compile("@set TST date=15/03/2026\n@order\nL1 C1 B1 O1\n@data\n"
                        "L11:Kent; C11:AB1; B11:{1..40}\n; B11:77; O11:Post Shop\n")
                    .error);
  std::string records = Records(folder_.Path("out/TST.tpx"));
  // The run has 40 boxes and number 77 is one more, which makes 41, the first of them at position
  // 3. Although the boxes are only counted, the firm is still listed by name.
  EXPECT_EQ(records.substr(records.find("AB1 at")),
            "AB1 at 2 (41 boxes from 3) | | Post Shop 5 |\n"
            "Kent at 1 (41 boxes from 3) | | Post Shop 5 |\n");
}

TEST_F(Build, TakesAddressesUpToTheLimitsOfTheFiles) {
  const std::string text(1023, 'x');
  auto build = [&](const std::string& line) {
    return Compile(
               "@set TST date=01/01/2026\n@order\n"
               "L1 L2 L3 L4 L5 L6 L7 L8 L9 LA LB LC LD LE LF S1 P1\n@data\n" +
               line)
        .error;
  };
  std::string levels;
  // Fifteen levels, each with a text of the full 1023 characters.
  for (char level : std::string_view("123456789ABCDEF"))
    levels += "L" + (level + ("1:" + text)) + ";";
  // With the run these are exactly 16 levels, and 65,535 is also the greatest number of members.
  // Adding a street makes 17, and one more character makes the text too long; both must be
  // refused.
  EXPECT_EQ("", build(levels + "P11:{1..65535}"));
  EXPECT_THAT(build(levels + "S11:High Street; P11:1"),
              HasSubstr(":5: an address of more than 16"));
  EXPECT_THAT(build("L11:" + text + "x"), HasSubstr(":5: a text of more than 1023 characters"));
}

TEST_F(Build, IndexesEveryMemberOfALongRunOfNames) {
  ASSERT_EQ("", Compile(kHead + std::string("L11:Kent; S11:Row {1..10001}\n")).error);
  // The last member is looked up, so a limit at 10,000 members or below would be noticed.
  EXPECT_TRUE(Records(folder_.Path("out/TST.bkx")).find("row10001") != std::string::npos);
}

TEST_F(Build, IndexesAShortStreetAlsoAsTheSettingsWriteOutWhatIsTyped) {
  // The input has only the short form Kerkstr., so the long word in the dictionary can come only
  // from the filter in the settings.
  ASSERT_EQ("", Compile("@set TST date=15/03/2026\n@settings\n[Brenvik]\nFilters=S0,D,straat,str.\n"
                        "@order\nS1 P1\n@data\nS11:Kerkstr.; P11:1\n@dictionary\n")
                    .error);
  EXPECT_THAT(Records(folder_.Path("out/TST.bkx")), HasSubstr("kerkstraat"));
}

TEST_F(Build, WarnsOfNamesThatTypedownCuts) {
  const std::string longest(159, 'x');
  const BuildReport report = Compile(kHead + ("L11:Kent; S11:" + longest + "\\" + longest) +
                                     ("\n; P11:" + longest + "y\n; S11:Short\\y" + longest) +
                                     ("\nL11:" + longest + "z; P11:1\n; P11:2\n"));
  EXPECT_THAT(report.error, IsEmpty());
  EXPECT_THAT(report.remarks,
              testing::ElementsAre(
                  HasSubstr("warning: no settings"),
                  HasSubstr(":7: warning: typedown lists only the first 159 characters of S11"),
                  HasSubstr(":8: warning: typedown lists only the first 159 characters of L11")));
}

TEST_F(Build, TellsRecordsOfAnAddressBookFromComments) {
  // In an address book a number sign followed by a blank starts a comment, but #12 with a tab is a
  // record whose first column is its key. After @typedown the book has ended, and there a number
  // sign with a tab is a comment again.
  const std::string lines =
      "L11:Kent; P11:1\n@book TSTABK key=1\n# Customers\n#12\tGarage\n@typedown\n#\tRules\n";
  ASSERT_EQ("", Compile(kHead + lines).error);
  std::ostringstream records;
  EXPECT_EQ(0, DumpFile(folder_.Path("out/TSTABK.abk"), std::nullopt, records));
  EXPECT_EQ(records.str(), "#12: #12\tGarage\n");
}

TEST_F(Build, NamesTheLineThatIsWrong) {
  // The wrong line is the third, since the remark before it counts as a line.
  folder_.Write("broken.ini", "[Common]\n; A remark.\nDataLanguage 44\n");
  struct {
    const char* lines;  // the first has number 5
    const char* error;
  } kCases[] = {
      {"; P11:1\n", ":5: no line before to take over"},
      {"L11:Kent; S22\n", ":5: expected an element, such as P11:12, not S22"},
      {"L11:Kent; S21:Side\n", ":5: S2 is not in the order of the levels"},
      {"L11:Kent; P11:\n", ":5: P11 has no text"},
      {"L11:Kent; P11:1; P11:2\n", ":5: P11 stands there twice"},
      {"L11:Kent\n\n# Ranges\n; P11:{2..5/2}\n", ":8: expected a last member that the steps reach"},
      {"L11:Kent; P11:{1..70000}\n", ":5: expected at most 65,535 members"},
      {"L11:Kent; P11:{1..3}; C11:{1..4}\n", ":5: expected as many members as in the other run"},
      {"L11:Kent; P11:1; A11:XX\n", ":5: expected an address code such as 1A"},
      {"L11:Kent; P11:{1..3}; A11:1A\n", ":5: expected 3 codes, not 1"},
      {"L11:Kent; S11:Row {1..2}; P11:9; A11:1A,1B\n",
       ":5: expected nothing below a run with codes"},
      {"S11:Row {1..2}; A11:1A,1B\nS11:Row {1..2}; P11:9\n", ":6: a run with codes can hold no"},
      {"S11:Row {1..2}; P11:9\nS11:Row {1..2}; A11:1A,1B\n", ":6: a run with codes can hold no"},
      {"L11:Kent; P11:1; A11:1A\nL11:Kent; P11:1; A11:1B\n", ":6: the address has another code"},
      {"L11:Kent; P11:1 !id=X\n", ":5: expected !id=G or !id=L"},
      {"L11:Kent\n\n@suppression TSTS\nA type=text max=1\n",
       ":7: expected a data set TSTS, to which this belongs"},
      {"L11:Kent; Élan:1\n", ":5: expected an element, such as P11:12, not Élan:1"},
      {"L11:Kent; P11:1 +TSTX.A=1\n", ":5: expected a block @addenza TSTX"},
      {"@keys TSTTEL return=address element=T11\n0123\n", ":6: expected these keys on the lines"},
      {"@book TSTABK key=1\n@book TSTABK key=1\n", ":6: a second address book TSTABK"},
      {"@typedown\nomit=L2\n", ":6: expected an element such as T11, not L2"},
      {"L11:Kent; P11:1 +TSTTEL=0123\n", ":5: expected a block @keys TSTTEL"},
      {"L11:Kent\n; P11:1 +X.D=20260229\n@addenza X\nD type=date max=8\n",
       ":6: expected a date such as 20260315, not 20260229"},
      {"L11:Kent\n; P11:1 +X.D=99991231\n@addenza X\nD type=date max=8\n",
       ":6: expected a year before 8192, not 99991231"},
      {"L11:\xE4\xB8\xAD\n",
       ":5: expected UTF-8 with characters that Windows-1252 has, not U+4E2D"},
      {"L11:Caf\xE9 Nord\n", "has, not the byte E9"},
      {"L11:Kent\n@order\nL1\n", ":7: a second order for the same data"},
      {"L11:Kent\n@street\n", ":6: unknown block @street"},
      {"L11:Kent\n@ads A/B\n", ":6: expected a name of 1 to 8 letters and digits"},
      {"L11:Kent\n@ads TSTA\n@data\n", ":7: expected @order and the addresses of TSTA"},
      {"L11:Kent\n@settings file=none.ini\n", ":6: the file none.ini cannot be read"},
      {"@settings file=broken.ini\n", "broken.ini:3: expected Key=value"},
      {"@settings broken.ini\n", ":5: unexpected broken.ini"},
      {"@settings\nSection=TST\n", ":6: expected a section such as [Common]"},
      {"@settings\n[Common\n", ":6: expected a section such as [Common]"},
      {"@settings\n[A]\nKey=1\n[B]\n+2\n", ":9: expected a key before its further lines"},
      {"@settings\n[A,B]\nKey=1\n[b]\nKEY=2\n", ":9: KEY stands in [b] twice"},
      {"@settings\n[A]\nKey+=1\nKey=2\n", ":8: Key stands in [A] twice"},
      {"@settings\n[KXDefault]\nVCMOverride=zelcore,7.28,BATCH\n+zelfind,1.00,SINGLELINE\n",
       ":7: [KXDefault] VCMOverride: 'SINGLELINE' is not ZIM"},
      {"@settings\n[A]\nKey=1\n+2\nKey|=S11M\n", ":9: a condition cannot join a value of several"},
      {"@settings\n[Common]\nVariationCount=2\n[Variation1]\n[Variation2]\nBreakElements=O11,Z11\n",
       ":10: [Variation2] BreakElements: Invalid Definition in data file"},
      {"@settings\n[Common]\nVariationCount=2\n[Variation1]\n", ":5: [Variation2]: missing"},
      {"@settings\n[Velmora]\nSearchStageCount=1\n", ":6: [Velmora] SearchModes: missing"},
      {"@ads TSTA suppression=maybe\n", ":5: expected yes or no for suppression=, not maybe"},
      {"@ads TSTA\n@order P1 N1\n", ":6: expected the order of the levels on the line after"},
      {"L11:Kent; P11:{A..z}\n", ":5: expected two numbers or two like letters in A..z"},
      {"L11:Kent\x05\n", ":5: expected text in UTF-8, not control characters"},
      {"L11:Kent; P11:1\nL11:Hants; P11:1\n@ads TSTA\n@order\nP1 N1\nP11:1; N11:Lee\n",
       ":10: expected more elements: several addresses of the base data have these"},
      {"L11:Kent\n@ads TSTA\n@order\nN1\nL11:Kent; P11:1; N11:Lee\n",
       ":9: the base data lack this P1"},
  };
  for (const auto& wrong : kCases) {
    EXPECT_THAT(Compile(kHead + std::string(wrong.lines)).error, HasSubstr(wrong.error));
    // All cases share one folder, so a single case that wrote anything would also fail those after
    // it.
    EXPECT_FALSE(folder_.Has("out")) << wrong.lines;
  }
}

TEST_F(Build, LeavesEverythingAsItWasAfterAnError) {
  Tree("L11:Kent; P11:1\n");
  std::string old = folder_.Read("out/TST.dts");
  // The addresses are valid and only the last block is unknown, so the failure comes after input
  // that could have been written.
  EXPECT_NE("", Compile(kHead + std::string("L11:Hants; P11:1\n@nonsense\n")).error);
  EXPECT_EQ(old, folder_.Read("out/TST.dts"));

  // The second file cannot take its place.
  std::filesystem::remove(folder_.Path("out/TST.tpx"));
  // A folder in the place of the file keeps the new one from being moved there. TST.dts must then
  // still have its old content, even if it was replaced before the failure.
  std::filesystem::create_directory(folder_.Path("out/TST.tpx"));
  EXPECT_NE("", Compile(kHead + std::string("L11:Hants; P11:1\n")).error);
  EXPECT_EQ(old, folder_.Read("out/TST.dts"));
  std::filesystem::directory_iterator files(folder_.Path("out"));
  // The three entries are TST.dts, TST.bkx and the folder made above. A fourth would be a working
  // folder left behind by the failed run.
  EXPECT_EQ(3, std::distance(begin(files), end(files)));
}

TEST_F(Build, RemovesTheFolderOfAKilledRun) {
  for (const char* name : {"out/new-killed", "out/new-photos"}) {
    std::filesystem::create_directories(folder_.Path(name));
  }
  // Only a folder with this lock file, which no process holds here, counts as the remains of a
  // run. The other one merely has a similar name and must survive.
  folder_.Write("out/new-killed/lldbuild.lock", "");
  Tree("L11:Kent; P11:1\n");
  EXPECT_FALSE(folder_.Has("out/new-killed"));
  EXPECT_TRUE(folder_.Has("out/new-photos"));
}

TEST_F(Build, LeavesTheFilesOfOneRunWhereTwoEndAtOnce) {
  const std::vector<std::string> names = {"1", "2", "3", "4", "5", "6", "7", "8"};
  for (int round = 0; round < 50; ++round) {
    // Neither run commits before both have written all their files, so the two commits meet as
    // closely as possible. Fifty rounds are made because the outcome depends on timing.
    std::barrier both_have_written(2);
    const auto run = [&](std::string_view content) {
      OutputFiles files(folder_.Path("out"));
      for (const std::string& name : names) EXPECT_EQ(files.Write(name, {&content, 1}, ""), 0);
      both_have_written.arrive_and_wait();
      EXPECT_EQ(files.Commit(), 0);
    };
    {
      // The thread is joined at the end of this block, so both commits are over before the files
      // are read.
      const std::jthread other(run, "Ann's");
      run("Bob's");
    }
    std::set<std::string> contents;
    for (const std::string& name : names) contents.insert(folder_.Read("out/" + name));
    // One content across all eight names means that they come from the same run; two would be a
    // mixture of both.
    ASSERT_EQ(contents.size(), 1U);
  }
}

TEST_F(Build, GivesTheSameBytesForTheSameAddresses) {
  auto build = [&](const std::string& input) {
    // An emptied folder makes sure that the files compared come from this build and not from the
    // one before.
    std::filesystem::remove_all(folder_.Path("out"));
    EXPECT_EQ("", Compile(input).error);
    std::map<std::string, std::string> files;
    for (const auto& file : std::filesystem::directory_iterator(folder_.Path("out"))) {
      files[file.path().filename()] = folder_.Read("out/" + file.path().filename().string());
    }
    return files;
  };
  // A byte order mark, a comment, an empty line and other line ends change the input's bytes but
  // not its addresses. The build number in the settings comes from the checksum of the input, so
  // that must not change either.
  std::string edited = "\xEF\xBB\xBF# The same, from another editor.\r\n\r\n";
  for (char c : std::string_view(kExample)) edited += c == '\n' ? "\r\n" : std::string(1, c);
  const auto files = build(kExample);
  // Keeps the comparison below from succeeding with two empty maps.
  EXPECT_GE(files.size(), 4u);
  EXPECT_TRUE(files == build(edited));
}

}  // namespace
}  // namespace lldbuild
