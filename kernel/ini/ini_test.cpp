#include "kernel/ini/ini.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <thread>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/list.h"
#include "kernel/memory.h"
#include "kernel/testing/test_folder.h"

using kernel::IniFromText;
using kernel::IniLines;
using kernel::IniToText;
using kernel::IniValue;
using testing::ElementsAre;

namespace {

TEST(Ini, LooksUpByPrefixModeAndDefaultSection) {
  struct Case {
    const char* text;
    // What modes 0, 1, 4 and 5 find with the prefix 033.
    const char* found[4];
  };
  const Case cases[] = {
      {"[S]\n033Name=a", {"a", "a", "a", "a"}},
      {"[S]\nName=b", {"-", "-", "b", "b"}},
      {"[S]\n[KXDefault]\n033Name=c", {"c", "-", "c", "-"}},
      {"[S]\n[KXDefault]\nName=d", {"-", "-", "d", "-"}},
      {"[KXDefault]\n033Name=c\n[S]\nName=b\n033Name=a", {"a", "a", "a", "a"}},
      {"[KXDefault]\n033Name=c\nName=d\n[S]\nName=b", {"c", "-", "b", "b"}},
  };
  for (const Case& c : cases) {
    KXIni ini = IniFromText(c.text);
    KXIniSetKeyPrefix(ini, "033");
    const uint32_t modes[] = {0, kIniNoDefault, kIniPlainKeysToo, kIniPlainKeysToo | kIniNoDefault};
    for (size_t i = 0; i < 4; ++i) {
      KXIniSetMode(ini, modes[i]);
      char value[8];
      EXPECT_EQ(KXIniGetStr(ini, "s", "name", "-", value, sizeof value), *c.found[i] != '-');
      EXPECT_STREQ(value, c.found[i]) << c.text << " in mode " << modes[i];
    }
  }
}

TEST(Ini, ReadsWhateverAFileHolds) {
  const std::string longest(1 << 20, 'x');
  KXIni ini = IniFromText(
      "Lost=1\r[ Demo ]\r\n;Note=1\n Key\t=  a = b  \r+ second \n\t+third\n\nX\n+stray=1\n" +
      ("Long=" + longest) + "\nKEY=later\n[demo]\nKey=hidden\nOther=1\n" +
      std::string("Nul=a\0b\nLast=end", 16));
  EXPECT_THAT(IniLines(ini, "Demo", "key"), ElementsAre("a = b", " second", "third"));
  char value[4];
  EXPECT_EQ(KXIniGetStr(ini, "demo", "long", nullptr, value, sizeof value), 1);
  EXPECT_STREQ(value, "xxx");
  EXPECT_EQ(IniValue(ini, "Demo", "Long"), longest);
  EXPECT_THAT(kernel::IniSections(ini), ElementsAre("Demo"));
  EXPECT_THAT(kernel::IniKeys(ini, "Demo"), ElementsAre("Key", "Long"));
  for (const char* absent : {"Lost", "Note", ";Note", "+stray", "Other", ""}) {
    EXPECT_EQ(IniValue(ini, "Demo", absent, "absent"), "absent") << absent;
  }
  KXIniSetMode(ini, kIniExactSections);
  EXPECT_FALSE(KXIniHasSection(ini, "Demo"));
  EXPECT_EQ(IniValue(ini, "demo", "Nul"), "a b");
  EXPECT_EQ(IniValue(ini, "demo", "Last"), "end");
}

TEST(Ini, ALineOfAListCanBeSwitchedOff) {
  KXIni ini = IniFromText(
      "[A]\nMaps=GBR\n; +USA\n\n# a note\n+AUS\n+NZL\n; Tried=gbr\n+usa\nBooks=1\n;Old=2\n+3\n");
  EXPECT_THAT(IniLines(ini, "A", "Maps"), ElementsAre("GBR", "AUS", "NZL"));
  EXPECT_THAT(IniLines(ini, "A", "Books"), ElementsAre("1"));
  EXPECT_THAT(kernel::IniKeys(ini, "A"), ElementsAre("Maps", "Books"));

  EXPECT_EQ(kernel::IniSetLines(ini, "A", "Maps", {"IRL", "CAN"}), 0);
  EXPECT_EQ(KXIniSetStr(ini, "A", "Books", nullptr), 0);
  EXPECT_EQ(IniToText(ini),
            "[A]\nMaps=IRL\n; +USA\n\n# a note\n+CAN\n; Tried=gbr\n+usa\n;Old=2\n+3\n");
}

TEST(Ini, AListWhoseFirstLineIsSwitchedOffKeepsTheOthers) {
  const struct {
    const char* text;
    std::vector<std::string> data, maps;
  } cases[] = {
      {"DataMappings=GBR\n+FRA\n;InstalledData=gbr\n+fra\n+nld\n", {"fra", "nld"}, {"GBR", "FRA"}},
      {"; InstalledData = gbr\n\n;+fra\n# not yet\n+nld\nDataMappings=GBR\n", {"nld"}, {"GBR"}},
      {"#installeddata=gbr\n;;InstalledData=fra\n+nld\n;DataMappings=GBR\n+FRA\n",
       {"nld"},
       {"FRA"}},
      {";InstalledData=gbr\nOther=1\n;DataMappings=GBR\n", {}, {}},
      // Beside its new form.
      {"InstalledData=gbr2\n;InstalledData=gbr\n+fra\n+nld\n", {"gbr2", "fra", "nld"}, {}},
      {";InstalledData=gbr\nInstalledData=gbr2\n+fra\n;DataMappings=GBR\n", {"gbr2", "fra"}, {}},
      // Beside a new list.
      {";InstalledData=gbr\n+fra\nInstalledData=gbr2\n+fra2\nDataMappings=GBR\n",
       {"gbr2", "fra2"},
       {"GBR"}},
      // Each entry with its key.
      {"InstalledData=gbr\nInstalledData=fra\n+nld\nDataMappings=GBR\nOther=1\nDataMappings=FRA\n",
       {"gbr", "fra", "nld"},
       {"GBR", "FRA"}},
      {"InstalledData=gbr\n+fra\nDataMappings=GBR\nInstalledData=usa\n+can\n",
       {"gbr", "fra", "usa", "can"},
       {"GBR"}},
  };
  for (const auto& [text, data, maps] : cases) {
    KXIni ini = IniFromText(std::string("[A]\n") + text);
    EXPECT_EQ(IniToText(ini), std::string("[A]\n") + text);
    const std::vector<std::string> values[] = {data, {"usa", "can"}, {"dnk"}, {}};
    for (const std::vector<std::string>& value : values) {
      if (&value != values) {
        EXPECT_EQ(kernel::IniSetLines(ini, "A", "InstalledData", value), 0);
      }
      for (KXIni read : {ini, IniFromText(IniToText(ini))}) {
        EXPECT_EQ(IniLines(read, "A", "InstalledData"), value) << IniToText(ini);
        EXPECT_EQ(IniLines(read, "A", "DataMappings"), maps) << IniToText(ini);
      }
    }
  }
}

TEST(Ini, ASwitchedOffEntryOfAListLeavesTheOthersAsTheyAre) {
  const std::string text = "[A]\nPasteConvert=Yes\n+Anytown = A\n;+Otherville = B\n+Newtown = C\n";
  KXIni ini = IniFromText(text);
  EXPECT_THAT(IniLines(ini, "A", "PasteConvert"), ElementsAre("Yes", "Anytown = A", "Newtown = C"));
  EXPECT_EQ(IniToText(ini), text);
}

TEST(Ini, ReadsNumbersAndTruths) {
  KXIni ini = IniFromText("[A]\nN=0x10 \nT= yes\nF=No\nOff=off\nOdd=maybe\nEmpty=\n");
  KXIniCurrentSection(ini, "A");
  EXPECT_EQ(KXIniGetLong(ini, nullptr, "N", 1), 16);
  EXPECT_EQ(KXIniGetLong(ini, nullptr, "Empty", 1), 0);
  EXPECT_EQ(KXIniGetLong(ini, nullptr, "None", 1), 1);
  for (bool fallback : {false, true}) {
    EXPECT_TRUE(KXIniGetBool(ini, nullptr, "T", fallback));
    EXPECT_FALSE(KXIniGetBool(ini, nullptr, "Odd", fallback));
    EXPECT_EQ(KXIniGetBoolChecked(ini, nullptr, "Odd", fallback), fallback);
    EXPECT_FALSE(KXIniGetBoolChecked(ini, nullptr, "F", fallback));
    EXPECT_FALSE(KXIniGetBoolChecked(ini, nullptr, "Off", fallback));
  }
}

TEST(Ini, EditsLeaveAllOtherLinesAsTheyWere) {
  TestFolder folder;
  const std::string name = folder.Write("demo.ini",
                                        "; head \r\n[A]\r\n Key = old\r\n+more\r\n+still\r\nB=1\r\n"
                                        "\r\n# On C, D=4\r\n[C]\r\nkey=2\r\nKEY=3\r\n+x\r\n\tD=4");
  KXIni ini;
  ASSERT_EQ(KXIniOpen(ini, name.c_str()), 0);
  EXPECT_EQ(KXIniSave(ini, name.c_str()), 0);
  EXPECT_TRUE(folder.Read("demo.ini").ends_with("\tD=4"));

  EXPECT_EQ(KXIniSetStr(ini, "a", "key", "new"), 0);
  EXPECT_EQ(KXIniAddNext(ini, "next"), 0);
  EXPECT_EQ(KXIniSetLong(ini, "a", "B", -7), 0);
  EXPECT_EQ(KXIniSetBool(ini, "a", "E", true), 0);
  EXPECT_EQ(KXIniSetStr(ini, "C", "Key", nullptr), 0);  // with its shadow further down
  EXPECT_EQ(KXIniSetStr(ini, "None", "Key", nullptr), 0);
  EXPECT_EQ(KXIniSetStr(ini, "F", "G", "5"), 0);
  EXPECT_EQ(KXIniSave(ini, name.c_str()), 0);
  EXPECT_EQ(folder.Read("demo.ini"),
            "; head \r\n[A]\r\n Key =new\r\n+next\r\nB=-7\r\nE=Yes\r\n"
            "\r\n# On C, D=4\r\n[C]\r\n\tD=4\r\n[F]\r\nG=5\r\n");
  KXIni again;
  ASSERT_EQ(KXIniOpen(again, name.c_str()), 0);
  EXPECT_EQ(IniToText(again), IniToText(ini));
  EXPECT_THAT(IniLines(ini, "A", "Key"), ElementsAre("new", "next"));
  EXPECT_EQ(IniValue(ini, "A", "E"), "Yes");
  const std::string longest(100, 'k');
  EXPECT_EQ(KXIniSetStr(ini, "A", longest.c_str(), "1"), 0);
  EXPECT_EQ(KXIniGetLong(ini, "A", longest.c_str(), 0), 1);
}

TEST(Ini, OddFilesLoseNothingWhenAKeyIsAdded) {
  const std::string longest(1 << 20, 'x');
  const struct {
    std::string content, saved;
  } cases[] = {
      {"No=section\r\n", "No=section\r\n[A]\r\nNew=1\r\n"},
      {"[A]\r\n" + longest + "\r\nKey=" + longest + "\r\n",
       "[A]\r\n" + longest + "\r\nKey=" + longest + "\r\nNew=1\r\n"},
      {"\xEF\xBB\xBF[A]\nKey=Köln\nDir=/Łódź", "[A]\r\nKey=K\xF6ln\r\nDir=/Łódź\r\nNew=1\r\n"},
      {std::string("[A]\nKey=a\0b\nLast=z", 18), "[A]\r\nKey=a b\r\nLast=z\r\nNew=1\r\n"},
  };
  TestFolder folder;
  for (const auto& odd : cases) {
    const std::string name = folder.Write("odd.ini", odd.content);
    KXIni ini;
    ASSERT_EQ(KXIniOpen(ini, name.c_str()), 0);
    EXPECT_EQ(IniValue(ini, "A", "No", "absent"), "absent");
    EXPECT_EQ(KXIniSetLong(ini, "A", "New", 1), 0);
    EXPECT_EQ(KXIniSave(ini, name.c_str()), 0);
    EXPECT_TRUE(folder.Read("odd.ini") == odd.saved) << odd.saved.substr(0, 40);
  }
}

TEST(Ini, NothingWrittenCanAddALineOfItsOwn) {
  KXIni ini = IniFromText("");
  EXPECT_EQ(KXIniSetStr(ini, "S]\n[T", "Key\rX", "a\n[Evil]\nKey=1"), 0);
  EXPECT_EQ(KXIniAddNext(ini, "b\nEvil=1"), 0);
  EXPECT_EQ(IniToText(ini), "[S] [T]\nKey X=a [Evil] Key=1\n+b Evil=1\n");
  EXPECT_EQ(IniValue(ini, "S] [T", "key x"), "a [Evil] Key=1");
  EXPECT_EQ(KXIniSetStr(ini, "S]\n[T", "Second", "2"), 0);  // finds the section that it made
  EXPECT_EQ(KXIniGetLong(ini, "S] [T", "Second", 0), 2);
  for (const char* key : {"", " ", "a=b", "[a]", ";a", "+a"}) {
    EXPECT_EQ(KXIniSetStr(ini, "S", key, "1"), kNotPossible) << key;
  }
  KXIni none;
  EXPECT_EQ(KXIniSetStr(none, "S", "Key", "1"), kFileNotFound);
  EXPECT_EQ(KXIniAddSection(none, "S", ""), kFileNotFound);
}

TEST(Ini, SectionsAreCopiedAddedAndDeletedWhole) {
  KXIni ini = IniFromText("[A]\nKey=1\n;note\n\n[B]\nKey=2\n[a]\nKey=3");
  kernel::Block<char> text(KXIniGetSectionText(ini, "A"));
  EXPECT_STREQ(text.get(), "Key=1\n;note\n\n");
  EXPECT_EQ(KXIniGetSectionText(ini, "None"), nullptr);
  EXPECT_EQ(KXIniAddSection(ini, "New", text.get()), 0);
  EXPECT_EQ(KXIniAddSection(ini, "Later", nullptr), 0);
  EXPECT_EQ(KXIniAddSection(ini, "Ends", "A=1\rB=2\r\n"), 0);
  KXIniDeleteSection(ini, "A");
  KXIniDeleteSection(ini, "None");
  EXPECT_EQ(IniToText(ini), "[B]\nKey=2\n[New]\nKey=1\n;note\n\n[Ends]\nA=1B=2\n");
}

TEST(Ini, ViewsShareEditsUntilOneTakesATextOfItsOwn) {
  KXIni first = IniFromText("[A]\nKey=old"), second = first;
  KXIniSetStr(first, "A", "Key", "edited");
  EXPECT_EQ(IniValue(second, "A", "Key"), "edited");

  KXIni own = second;
  EXPECT_EQ(KXIniCopyText(own), 0);
  KXIniSetStr(own, "A", "Key", "own");
  EXPECT_EQ(IniValue(second, "A", "Key"), "edited");
}

TEST(Ini, TheKernelsConfigurationIsAStackOfFiles) {
  TestFolder folder;
  const std::string a = folder.Write("a.ini", "[KXDefault]\nName=a\n");
  const std::string b = folder.Write("b.ini", "[KXDefault]\nName=b\n");
  auto name = [] {
    char text[16];
    KXKernelIniGetStr(nullptr, "Name", "none", text, sizeof text);
    return std::string(text);
  };
  KXKernelIniReset();
  EXPECT_EQ(name(), "none");
  EXPECT_EQ(KXKernelIniOpen(a.c_str()), 0);
  EXPECT_EQ(KXKernelIniOpen(folder.Path("none.ini").c_str()), kFileNotFound);
  EXPECT_EQ(KXKernelIniOpen(folder.Path("a").c_str()), 0);  // one more use
  EXPECT_EQ(KXKernelIniOpen(b.c_str()), 0);                 // another file on top
  EXPECT_EQ(name(), "b");
  KXKernelIniClose();
  EXPECT_EQ(name(), "a");

  KXKernelIniClose();
  EXPECT_EQ(name(), "a");
  KXKernelIniClose();
  EXPECT_EQ(name(), "none");
}

TEST(Ini, AFailedSaveLeavesTheFile) {
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", "[A]\nKey=old\n");
  KXIni ini;
  ASSERT_EQ(KXIniOpen(ini, name.c_str()), 0);
  KXIniSetStr(ini, "A", "Key", "new");
  KXFileHandle handle;
  ASSERT_EQ(KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, kFileUpdate, &handle), 0);
  EXPECT_EQ(KXIniSave(ini, name.c_str()), kFileInUse);
  KXIni other;
  EXPECT_EQ(KXIniOpen(other, name.c_str()), kFileInUse);
  KXIniClose(other);
  KXFileClose(handle);

  auto save_on_a_full_disk = [&] {
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit room = {5, 5};
    setrlimit(RLIMIT_FSIZE, &room);
    _exit(KXIniSave(ini, name.c_str()) == kWriteFailed ? 0 : 1);
  };
  EXPECT_EXIT(save_on_a_full_disk(), testing::ExitedWithCode(0), "");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
  EXPECT_EQ(folder.Read("zel.ini"), "[A]\nKey=old\n");
  EXPECT_EQ(KXIniSave(ini, folder.Path("copy").c_str()), 0);
  EXPECT_EQ(folder.Read("copy.ini"), "[A]\r\nKey=new\r\n");
}

TEST(IniThreads, ReadWhileOneEdits) {
  KXIni shared = IniFromText("[A]\nKey=0\n+0\nOther=1\n");
  std::vector<std::thread> readers;
  for (int i = 0; i < 3; ++i) {
    readers.emplace_back([view = shared]() mutable {
      for (int n = 0; n < 3000; ++n) {
        std::vector<std::string> lines = IniLines(view, "A", "Key");
        // Between the two edits the value has one line.
        ASSERT_TRUE(lines.size() == 1 || (lines.size() == 2 && lines[0] == lines[1]));
        ASSERT_EQ(KXIniGetLong(view, "A", "Other", 0), 1);
      }
    });
  }
  for (int n = 0; n < 1000; ++n) {
    KXIniSetLong(shared, "A", "Key", n);
    KXIniAddNext(shared, std::to_string(n).c_str());
  }
  for (std::thread& reader : readers) reader.join();
}

}  // namespace
