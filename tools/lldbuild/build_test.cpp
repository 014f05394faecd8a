#include "tools/lldbuild/build.h"

#include <gmock/gmock.h>

#include <sstream>

#include "kernel/test_folder.h"
#include "tools/lldbuild/check_file.h"
#include "tools/lldbuild/dump_file.h"

namespace lldbuild {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// The file's records without the line that describes the file.
std::string Records(const std::filesystem::path& file) {
  std::ostringstream text;
  EXPECT_EQ(0, DumpFile(file, std::nullopt, text));
  return text.str().substr(text.str().find('\n') + 1);
}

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
  std::string Tree(std::string_view lines) {
    EXPECT_THAT(Compile(kHead + std::string(lines)).error, IsEmpty());
    EXPECT_THAT(CheckFile(folder_.Path("out/TST.dts")), IsEmpty());
    EXPECT_THAT(CheckFile(folder_.Path("out/TST.tpx")), IsEmpty());
    return "\n" + Records(folder_.Path("out/TST.dts"));
  }

  TestFolder folder_;
};

TEST_F(Build, HoldsTheAddressesOfItsInput) {
  BuildReport report = Compile(R"(@set GBR date=15/03/2026 scheme=1
@order
X1 L1 L2 L3 S1 C1 B1 P1 P2 O1
@settings
[KXDefault]
Section=GBR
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
)");
  ASSERT_EQ("", report.error);
  const std::filesystem::path folder = folder_.Path("out");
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
  EXPECT_EQ(Records(folder / "GBRNAM.ads"), R"(below 5 of the base data:
      14 P11:12 [delivery point, stands for 5 member 5, code 07]
      15   N11:Sample; N21:Alex [address]
)");
}

TEST_F(Build, OrdersSiblingsAsPeopleExpectThem) {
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
  folder_.Write("common.ini", "[Common]\nDataLanguage=44\n+1\nExpandableRanges=Yes\n");
  folder_.Write("own.ini", "[Common]\nDataLanguage=33\n[TST,TSTNAM]\nCopyright=Sample\n");
  const std::string input =
      "@set TST date=15/03/2026\n"
      "@settings file=common.ini own.ini\n[Common]\nExpandableRanges=No\n"
      "@order\nP1\n@data\nP11:1\n";
  EXPECT_THAT(Compile(input).error, IsEmpty());
  EXPECT_THAT(folder_.Read("out/TST.tpx"),
              HasSubstr("[Common]\r\nDataLanguage=33\r\nExpandableRanges=No\r\n"
                        "[TST]\r\nCopyright=Sample\r\n[TSTNAM]\r\nCopyright=Sample\r\n"));
}

}  // namespace
}  // namespace lldbuild
