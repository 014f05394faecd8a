#include <gmock/gmock.h>

#include "apps/zelmigrate/conversion/sections.h"
#include "kernel/testing/test_folder.h"
#include "kernel/text/text.h"

namespace {

using testing::HasSubstr;
using testing::Not;

constexpr char kOneMapping[] = "[KXDefault]\nDataMappings=GBR,UK,GBR\n";

// One import, with its log in a folder of its own.
struct Import {
  explicit Import(const std::string& old_file, const std::string& configuration = kOneMapping,
                  uint16_t input_type = 0)
      : output(kernel::IniFromText(configuration)) {
    std::filesystem::current_path(folder.Path());
    EXPECT_EQ(log.Open(), 0);
    status = MIGConvertSections(old_file, input_type, output, log, made);
    KXIniSetMode(output, kIniNoDefault);
  }

  // The lines of a value joined by "|"; "absent" without the key.
  std::string Value(const std::string& key, const char* section = "Imported-A") {
    const auto lines = kernel::IniLines(output, section, key.c_str());
    return lines.empty() ? "absent" : kernel::Join(lines, "|");
  }
  std::string Counts() const { return kernel::Format("%dE %dW", log.Errors(), log.Warnings()); }
  std::string Logged() const { return folder.Read("kwimport.log"); }

  const TestFolder folder;
  migration::Log log;
  KXIni output;
  std::vector<migration::NewLayout> made;
  KXStatus status;
};

struct Case {
  const char* old_keys;
  const char* new_key;
  const char* value;
  const char* counts = "0E 0W";
};

// Each is a layout of one line, for a mapping whose id is "M" whatever sets it needs.
void Expect(std::initializer_list<Case> cases) {
  for (const auto& [old_keys, new_key, value, counts] : cases) {
    const bool has_line = std::string_view(old_keys).starts_with("Line1=");
    Import import(
        std::string("[A]\nAddressLines=1\n") + (has_line ? "" : "Line1=TOWN\n") + old_keys,
        "[KXDefault]\nDataMappings=M,,GBR\n+M,,GBR+GBRNAM\n+M,,GBR+GBRBUS\n");
    EXPECT_EQ(import.Value(std::string("M") + new_key), value) << old_keys;
    EXPECT_EQ(import.Counts(), counts) << old_keys << import.Logged();
  }
}

TEST(Migration, ConvertsAddressLines) {
  const char* line = "AddressLine1";
  Expect({
      {"Line1=PERS town\tPOSTCODE", line, "N23,N21,N22,N11,L21,C11"},
      {"Line1=TOWN USR4 POST", line, "L21,,C11"},
      {"Line1=W30 LMain,Street ... XW5", line, "W30,TMain_Street,...,W5"},
      {"Line1=.. TOW xTOWN W3x POST", line, "C11", "4E 0W"},
      {"Line1=", line, "", "1E 0W"},
      {"Line1=COUN", line, "L11,L12"},
      {"Line1=TOWN COUN\n[KXDefault]\nNoCounty=always", line, "L21,"},
      {"Line1=ORGA", line, "O11,O21", "0E 1W"},
      {"Line1=ORGA\nDataSets=Yes\n+dataset:dbtl", line, "O11"},
      {"Line1=ORGA\n[KXIndex]\nname=BUSINDEX.DAT", "ConditionalFormat", "HalvornOrgPref"},
      {"Line1=NUMB pers~T F S~TOWN", line, "P11,N23,N21,N11,L21"},
      {"Line1=PERS~1.2.S~", line, "N21,N22,N11"},
      {"Line1=PERS~1.2-S~", line, "N21,N22,N11", "0E 1W"},
      {"Line1=PERS~Tq~", line, "N23", "0E 1W"},
      {"Line1=PERS~0~ TOWN", line, ",L21", "1E 0W"},
      {"Line1=TOWN XPERS~T S POST", line, "L21", "1E 0W"},
  });
}

TEST(Migration, NamesWhatTheNewLayoutLacks) {
  const Import import("[A]\nAddressLines=1\nLine1=TOWN\nline2=POST\nComment=\x90\nTitleBar=Yes\n");
  EXPECT_EQ(import.Counts(), "0E 2W");
  EXPECT_EQ(Import("[A]\nLine1=TOWN\n[B]\nKey=1\n").Counts(), "0E 1W");
  EXPECT_THAT(import.Logged(), HasSubstr("left out: line2, TitleBar"));
}

TEST(Migration, ConvertsAddenzaLines) {
#define GRID "AddenzaLines=1\nDataSets=Yes\n+DATASET:GRID\n"
  const char* line = "AddressLine2";
  Expect({
      {GRID "ConvertNIGrids=Yes\nAddenzaLine1=grid.easting", line, "GBRGRD.OSEast"},
      {GRID "ConvertNIGrids=OSNI\nAddenzaLine1=W9 GRID", line, "W9,GBRGRD.RawEast,GBRGRD.RawNorth"},
      {GRID "AddenzaLine1=GRID.Northing", line, "GBRGRD.RawNorth", "1E 0W"},
      {GRID "+FORMAT:LAND\nConvertNIGrids=OSNI\nAddenzaLine1=GRID", line, "GBRGRD.OSLand", "1E 0W"},
      {GRID "+SIZE:8\n+DATASET:WARD\n+OLD\nAddenzaLine1=WARD.WardName", line, "GBRGOV.WardName",
       "0E 3W"},
      {GRID "AddenzaLine1=DBPM DPSX.DPS MNAD LText", line, ",A11", "3E 0W"},
      {GRID "AddenzaLine1=TYPE\nPasteLine5={Tab}", "PasteLine2", "{Tab}"},
      {GRID "AddenzaLine1=TYPE", "AddressLineCount", "2"},
      {"AddenzaLines=1\nAddenzaLine1=TYPE", line, "absent", "1E 1W"},
      {"AddenzaLines=1\nAddenzaLine1=TYPE", "AddenzaLines", "0", "1E 1W"},
  });
#undef GRID
}

TEST(Migration, ConvertsOptions) {
  const char* separator = "ElementSeparator";
  Expect({
      {"", "ExcludeItem", "L32"},
      {"PNRL=Yes", "ExcludeItem", "absent"},
      {"PNRL=Yes\nNoCounty=Always", "ExcludeItem", "L11 L12"},
      {"Line1=XCOUN\nExclude=DEPT", "ExcludeItem", "S21 L32 L11 L12"},
      {"NoCounty=Always\nAbbreviate=COUN", "AbbreviateItem", "L11 L12"},
      {"Line1=PERS~1~ PERS", "AbbreviateItem", "N21", "0E 1W"},
      {"Line1=PERS PERS~1.~", "AbbreviateItem", "absent", "0E 1W"},
      {"Line1=PERS~T 1.2.S~", "AbbreviateItem", "N21 N22"},
      {"Line1=PERS~F 2.S~", "AbbreviateItem", "N22"},
      {"Line1=PERS PERS~1.~", "SeparateElements", "No", "0E 1W"},
      {"Capitalise=TOWN POST", "CapitaliseItem", "L21 C11"},
      {"LinePad=32", "PaddingCharacter", "0x20"},
      {"LinePad=233", "PaddingCharacter", "0xe9", "0E 1W"},
      {"", "TerminateLines", "No"},
      {"LineEnd=59", "LineTerminator", "{;} C11{^} A11{^} X11{.^.}", "0E 1W"},
      {"LineEnd=7", "LineTerminator", "{,} C11{^} A11{^} X11{.^.}", "0E 1W"},
      {"Line1=PERS~1.2.S~\nSuppressSpace=Yes", separator,
       "{, } N23{, ^ } N21{, ^. } N22{, ^. } C11{ ^ } P11{, ^ } P21{, ^ } X11{ ^ } A11{ ^ }"},
      {"Line1=ORGA PERS~F 2/~\nFieldEnd=59\nSuppressSpace=Yes", separator,
       "{;} N23{;^ } N21{;^ } N22{;^/ } C11{ ^ } P11{;^ } P21{;^ } X11{ ^ } A11{ ^ } O21{: ^ }",
       "0E 3W"},
      {"", "PasteMode", "Keypress"},
      {"", "PasteQuery", "absent"},
      {"PasteLine2={Tab}", "PasteLine1", "{Tab}"},
      {"PasteLine2={Tab}\n+{wait 9}", "PasteLine1", "{Tab}|{wait 9}"},
      {"PasteHeader=a\n+b", "PasteHeader", "a|b"},
      {"PasteLine={<9 Tab 2}{Ctrl-Tabb}", "PasteLine", "{<9 Tab 2}{Ctrl-Tabb}", "0E 1W"},
      {"Capitalise=LONDON W5 ... TOWN", "CapitaliseItem", "L21", "3E 0W"},
  });
}

TEST(Migration, LayoutsShareADataMappingOrGetANewOne) {
  const std::string gas = "AddressLines=1\nLine1=TOWN\nDataSets=Yes\n+DATASET:MNUM\n";
  const std::string others = "GB0,Taken,GBR+GBRGAS+" + std::string(600, 'S') + "|GBR,UK,GBR";
  std::string configuration = "[KXDefault]\nDataMappings=" + others + "\n";
  configuration.replace(configuration.find('|'), 1, "\n+");

  Import shared("[A]\n" + gas + "[B]\n" + gas, configuration);
  EXPECT_EQ(shared.Value("DataMappings", "KXDefault"), "GB1,United Kingdom 1,GBR+GBRGAS|" + others);
  EXPECT_EQ(shared.Value("GB1AddressLine1", "Imported-B"), "L21");

  Import business("[A]\n" + gas, kOneMapping, migration::kAddresses | migration::kBusiness);
  EXPECT_EQ(business.Value("DataMappings", "KXDefault"),
            "GB0,United Kingdom 0,GBR+GBRBUS|GBR,UK,GBR");

  for (int digit = 0; digit < 10; ++digit) configuration += kernel::Format("+GB%d,,USA\n", digit);
  Import full("[A]\n" + gas, configuration);
  EXPECT_EQ(full.Value("zzzAddressLine1"), "L21");
  EXPECT_EQ(full.Counts(), "0E 1W");
}

TEST(Migration, CarriesSettingsAndHotKeysOverAndKeepsTheOthers) {
  const std::string old_file =
      "[A]\nAddressLines=1\nLine1=TOWN\nHotkey=ALT+U\nMaxPostcodes=9\nSessionNagle=No\n"
      "[kxdefault]\nAddressLines=1\nLine1=POST\nHotkey=ALT+Z\nComment=Mine\n";
  Import import(old_file, std::string(kOneMapping) + "HotKey=ALT+Q\n+ALT+P [Orders,GBR]\n");
  const char* hot_keys = "ALT+Z|ALT+P [Orders,GBR]|ALT+U [Imported-A,GBR]";
  EXPECT_EQ(import.Value("HotKey", "KXDefault"), hot_keys);
  EXPECT_EQ(import.Value("GBRComment", "KXDefault"), "Mine (Converted from UK INI file)");
  EXPECT_EQ(import.Value("SLMaxMatches") + import.Value("SocketTCPNoDelay"), "9Yes");
  EXPECT_EQ(import.Counts(), "0E 1W");

  const std::string once = kernel::IniToText(import.output);
  EXPECT_EQ(kernel::IniToText(Import(old_file, once).output), once);
}

TEST(Migration, AHotKeyFindsALayoutWithACommaInItsName) {
  Import import("[Letters, UK]\nAddressLines=1\nLine1=TOWN\nHotkey=ALT+U\n");
  EXPECT_EQ(import.Value("HotKey", "KXDefault"), "|ALT+U [Imported-Letters_ UK,GBR]");
  EXPECT_EQ(import.Value("GBRAddressLine1", "Imported-Letters_ UK"), "L21");
}

TEST(Migration, SaysWhichHotKeysAreOfNoUse) {
  const std::pair<const char*, const char*> cases[] = {
      {"ALT+U", "belongs to another layout too: \"Alt+U [Orders,GBR]\""},
      {"Ctrl-C", "Other programs need this hotkey"},
      {"F5", "Other programs need this hotkey"},
      {"ALT+Foo", "not known"},
      {"ALT+1 ", nullptr},
      {"CTRL+#", nullptr}};
  for (const auto& [key, entry] : cases) {
    Import import(std::string("[A]\nAddressLines=1\nLine1=TOWN\nHotkey=") + key,
                  std::string(kOneMapping) + "HotKey=ALT+Q\n+Alt+U [Orders,GBR]\n");
    EXPECT_EQ(import.log.Errors() + import.log.Warnings(), entry != nullptr ? 1 : 0) << key;
    EXPECT_THAT(import.Logged(), HasSubstr(entry != nullptr ? entry : "hotkey added"));
  }
  EXPECT_EQ(
      Import("[KXDefault]\nAddressLines=1\nLine1=TOWN\nHotkey=Foo").Value("HotKey", "KXDefault"),
      "ALT+Q");
}

TEST(Migration, NoLayoutTakesThePlaceOfAnotherWithoutAWord) {
  const std::string lines = "AddressLines=1\nLine1=TOWN\n", stem(70, 'x');
  const std::string old_file = "[A,B]\n" + lines + "[A_B]\n" + lines + "[" + stem + "y]\n" + lines +
                               "[" + stem + "z]\n" + lines;
  Import first(old_file);
  EXPECT_EQ(first.Counts(), "0E 0W");
  for (const std::string& name :
       {std::string("A_B"), std::string("A_B 2"), stem, stem.substr(2) + " 2"})
    EXPECT_EQ(first.Value("GBRAddressLine1", ("Imported-" + name).c_str()), "L21") << name;
  EXPECT_EQ(Import(old_file, kernel::IniToText(first.output)).Counts(), "0E 4W");
}

TEST(Migration, ASecondImportLeavesNoListOfTheFirstOne) {
  const std::string layout = "[A]\nAddressLines=1\nLine1=TOWN\n";
  Import first(layout + "Capitalise=TOWN\n");
  ASSERT_EQ(first.Value("GBRCapitaliseItem"), "L21");
  EXPECT_EQ(Import(layout, kernel::IniToText(first.output)).Value("GBRCapitaliseItem"), "absent");
}

TEST(Migration, NoPartOfADamagedFileIsMissingWithoutAWord) {
  const std::string layout = "AddressLines=1\nLine1=TOWN\n", whole = "[A]\n" + layout;
  const std::pair<std::string, const char*> cases[] = {
      {"\n; [B\n+TOWN\n\x1A\n", nullptr},
      {"[B\n" + layout, "line 4: [B"},
      {"[a]\n" + layout, "line 4: [a]"},
      {"[ ]\n" + layout, "line 4: [ ]"},
      {"\x1A[B]\n" + layout, "line 5: AddressLines=1"},
      {"line1=POST\n", "line 4: line1=POST"}};
  for (const auto& [rest, told] : cases) {
    const Import import(whole + rest);
    EXPECT_EQ(import.Counts(), told != nullptr ? "0E 1W" : "0E 0W") << rest << import.Logged();
    EXPECT_THAT(import.Logged(), HasSubstr(told != nullptr ? told : "FINISHED SECTION"));
  }
}

TEST(Migration, TheLogSaysWhatIsWrongWithAFile) {
  Import empty("Line1=TOWN\n");
  EXPECT_EQ(empty.status, migration::kNoSections);
  EXPECT_EQ(empty.Counts(), "1E 0W");
  EXPECT_THAT(empty.Logged(), HasSubstr("\r\n****  ERROR:    Input file does not contain any"));

  EXPECT_THAT(Import(std::string("\xFF\xFE[\0A\0]\0", 8)).Logged(), HasSubstr("binary data"));

  std::string towns;
  while (towns.size() < 1 << 20) towns += "TOWN POST ";
  Import long_line("[A]\nAddressLines=1\nLine1=" + towns + "\n[B]\nAddressLines=65537\n");
  EXPECT_EQ(long_line.status, 0);
  EXPECT_THAT(long_line.Logged(), HasSubstr("\"Line1\" has 1048579 characters"));
  EXPECT_THAT(long_line.Logged(), Not(HasSubstr("Unmatched")));
  EXPECT_EQ(long_line.Value("GBRAddressLine1").size(), 102 * 4 - 1);
  EXPECT_THAT(long_line.Logged(), HasSubstr("cannot have 65535 lines"));
}

}  // namespace
