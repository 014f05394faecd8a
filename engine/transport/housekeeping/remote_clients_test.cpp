// What a client on another machine can do to an installation, and what it must not be able to do.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "engine/transport/housekeeping/client_context.h"
#include "engine/transport/housekeeping/messages.h"
#include "engine/transport/housekeeping/testing/test_housekeeping.h"
#include "engine/transport/housekeeping/transfer_form.h"
#include "engine/transport/management.h"
#include "engine/transport/testing/test_port.h"
#include "kernel/error.h"
#include "kernel/files/file.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Runs a housekeeping server on a TCP port of its own, with one client connected to it. The tests
// take the configuration through the client, edit their copy, send it back and compare the file on
// disk. The members are destroyed in reverse order: the client goes before the end point that
// serves it, and the installation goes last.
class RemoteClientThreads : public testing::Test {
 protected:
  void SetUp() override {
    // sizeof counts the terminating null, so 12 characters are skipped: the section header and the
    // line break behind it. The log lines thereby come first in the one [KXDefault], ahead of the
    // installation's own keys.
    installation_.Configure("; Kept by hand.\n[KXDefault]\nComponentLog=A,1\n+B,2\n" +
                            TestInstallation::Configuration().substr(sizeof "[KXDefault]"));
    const std::string address = "KXTCPIP:" + port_.Place();
    COMOpenEndPoint open{.address = address, .worker_threads = 2};
    ASSERT_EQ(COMDispatch(open), 0);
    end_point_ = std::move(open.end_point);
    ASSERT_EQ(HKGInit(*end_point_), 0);

    COMConnect connect{.address = address};
    ASSERT_EQ(COMDispatch(connect), 0);
    HKCCreateClient create{.connection = connect.connection.get()};
    ASSERT_EQ(HKCDispatch(create), 0);
    program_ = {std::move(connect.connection), std::move(create.client)};
  }
  // Refreshes first, so that the client sees what the file says now, also after a test has written
  // to it directly. The checks are EXPECT because ASSERT can't be used in a function that returns
  // a value.
  KXIni Configuration() const {
    EXPECT_EQ(HKCDispatch(HKCRefresh{.client = program_.client.get()}), 0);
    HKCGetServerConfig request{.client = program_.client.get()};
    EXPECT_EQ(HKCDispatch(request), 0);
    return request.configuration;
  }

  const TestInstallation installation_;
  const TestPort port_;
  transport::OwnedEndPoint end_point_;
  TestHousekeeping::Program program_;
};

TEST_F(RemoteClientThreads, WritesLayoutsButNoNamesOfLogsOrLibraries) {
  const auto write = [&](const KXIni& edited) {
    return HKCDispatch(
        HKCWriteServerConfig{.client = program_.client.get(), .configuration = edited});
  };
  const std::string before = installation_.folder.Read("kxwserve.ini");
  // One key is in lower case, since a key must be recognised however it is written. Each is tried
  // in the default section and in a layout.
  for (const char* key : {"AuditLog", "componentlog", "LogFile", "EngineLogFile", "USADPVAPILoc",
                          "ApiFile", "HomeDir", "Sync_ServerList"}) {
    for (const char* section : {"KXDefault", "Letter"}) {
      KXIni edited = Configuration();
      KXIniSetStr(edited, section, key, "planted");
      ASSERT_EQ(write(edited), housekeeping::kInvalidConfiguration) << key;
      // The errors are those of this connection's last failed request, so they have to be asked
      // for over the same client and before its next write. If there are none, at(0) throws and
      // the test fails.
      HKCGetFaults why{program_.client.get(), housekeeping::kInvalidConfiguration};
      HKCDispatch(why);
      EXPECT_THAT(why.faults.at(0).detail, HasSubstr("] can only be set on the server itself"));
    }
  }
  EXPECT_EQ(installation_.folder.Read("kxwserve.ini"), before);
  KXIni edited = Configuration();
  // A null value takes the key out of the client's copy. The write succeeds, yet the file must
  // keep its ComponentLog lines: it may differ from the text before only in what reading and
  // writing it out again changes.
  KXIniSetStr(edited, "KXDefault", "ComponentLog", nullptr);
  EXPECT_EQ(write(edited), 0);
  EXPECT_EQ(installation_.folder.Read("kxwserve.ini"),
            kernel::IniFileText(kernel::IniFromText(before)))
      << "who leaves it out may not know it";

  edited = Configuration();
  KXIniSetStr(edited, "Letter", "Comment", "edited");
  EXPECT_THAT(kernel::IniToText(Configuration()), Not(HasSubstr("edited")));  // until it is written
  ASSERT_EQ(write(edited), 0);
  const std::string written = installation_.folder.Read("kxwserve.ini");
  // The comment by hand and both log lines must still be at the top, in their old order. The file
  // was set up with bare line feeds and is written with CRLF.
  EXPECT_THAT(written, StartsWith("; Kept by hand.\r\n[KXDefault]\r\nComponentLog=A,1\r\n+B,2\r\n"
                                  "InstalledData="));
  EXPECT_THAT(written, HasSubstr("Comment=edited"));
}

TEST_F(RemoteClientThreads, CannotBringALogIntoForceThatTheFileHides) {
  // The file has [Orders] twice, and LogFile stands only in the second. The client then asks for
  // that very value in the section that it sees. That the line is somewhere in the file already
  // must not be enough to let it pass.
  installation_.Configure(TestInstallation::Configuration() +
                          "\n[Orders]\nKey=1\n[Orders]\nLogFile=hidden\n");
  KXIni edited = Configuration();
  ASSERT_EQ(KXIniSetStr(edited, "Orders", "LogFile", "hidden"), 0);
  ASSERT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}),
            housekeeping::kInvalidConfiguration);
  // The configuration is fetched anew inside the call, so this looks at what the server offers
  // after the refusal and not at the client's edited copy.
  EXPECT_EQ(kernel::IniValue(edited = Configuration(), "Orders", "LogFile"), "");
}

TEST_F(RemoteClientThreads, KeepWhatTheyCannotSee) {
  // The two long names agree in their first 100 characters and differ only in the last, so a
  // comparison that stops early would change the wrong section.
  const std::string longest(100, 'N');
  // Besides the long names, the file gets what is easily lost in a rewrite: a header with blanks
  // and a comment behind it, a section without a name, and a second [orders] that differs from the
  // first only in case.
  installation_.Configure("; Kept by hand.\n" + TestInstallation::Configuration() +
                          "\n[ Orders ]  ; Ann's\nKey=1\n[" + longest + "1]\nKey=1\n[" + longest +
                          "2]\nKey=2\n[]\nNameless=1\n[orders]\nHidden=1\n");
  const std::string before = installation_.folder.Read("kxwserve.ini");
  KXIni edited = Configuration();
  ASSERT_EQ(KXIniSetStr(edited, (longest + "2").c_str(), "Key", "3"), 0);
  ASSERT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  // The expected file is the old one, read and written out once, with a single value changed.
  // Comparing it whole shows that nothing else was added, dropped or moved.
  std::string wanted = kernel::IniFileText(kernel::IniFromText(before));
  wanted.replace(wanted.find("Key=2"), 5, "Key=3");
  EXPECT_EQ(installation_.folder.Read("kxwserve.ini"), wanted);
}

TEST_F(RemoteClientThreads, ChangeOnlyWhatTheyHaveEdited) {
  // Fetched once, before the loop, and sent twice. By the second round the file holds [first] and
  // [second], of which this copy knows neither. Writing the copy out as it stands would delete
  // them.
  KXIni edited = Configuration();
  for (const char* comment : {"first", "second"}) {
    const std::string others = std::string("\r\n[") + comment + "]\r\nKey=1\r\n";
    installation_.folder.Write("kxwserve.ini", installation_.folder.Read("kxwserve.ini") + others);
    ASSERT_EQ(KXIniSetStr(edited, "Letter", "Comment", comment), 0);
    ASSERT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  }
  const std::string written = installation_.folder.Read("kxwserve.ini");
  EXPECT_THAT(written, StartsWith("; Kept by hand.\r\n[KXDefault]"));
  for (const char* kept : {"Comment=second", "[first]", "[second]"}) {
    EXPECT_THAT(written, HasSubstr(kept));
  }
}

// He may correct it before the next refresh.
TEST_F(RemoteClientThreads, KeepWhatSomebodyWritesByHandAlsoWhenHeHasMistypedASetting) {
  KXIni edited = Configuration();
  // One section has the mistyped setting and the other is merely new. The client's edit touches
  // neither, so it must be saved, and both must still be there afterwards.
  const std::string by_hand = "\r\n[Override.Words]\r\nHabits=Nome\r\n[Another]\r\nKey=1\r\n";
  installation_.folder.Write("kxwserve.ini", installation_.folder.Read("kxwserve.ini") + by_hand);
  ASSERT_EQ(KXIniSetStr(edited, "New", "AddressLineCount", "1"), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  EXPECT_THAT(installation_.folder.Read("kxwserve.ini"),
              AllOf(HasSubstr("Habits=Nome"), HasSubstr("[Another]"), HasSubstr("[New]")));
}

// The engine takes no data from a file that names a set twice.
TEST_F(RemoteClientThreads, MendOnlyTheKeyInWhichSomebodyHasMadeASlip) {
  KXIni edited = Configuration();
  std::string by_hand = installation_.folder.Read("kxwserve.ini") + "\r\n[Another]\r\nKey=1\r\n";
  // 14 is the length of "InstalledData=", so value is where the first entry begins and end is
  // where its line stops.
  const size_t value = by_hand.find("InstalledData=") + 14;
  const size_t end = by_hand.find_first_of("\r\n", value);
  // Repeats the entry as a continuation line: "InstalledData=X" becomes "InstalledData=X" and
  // "+X". The set is now named twice, and the refresh below has to fail before the client's write
  // is tried.
  by_hand.insert(end, "\r\n+" + by_hand.substr(value, end - value));
  installation_.folder.Write("kxwserve.ini", by_hand);
  ASSERT_EQ(HKSRefreshDataEnvironment(), housekeeping::kInvalidConfiguration);

  ASSERT_EQ(KXIniSetStr(edited, "New", "AddressLineCount", "1"), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  EXPECT_THAT(installation_.folder.Read("kxwserve.ini"),
              AllOf(HasSubstr("[Another]"), HasSubstr("[New]")));
  // The refresh works again, so the write has removed the doubled entry, while [Another], which is
  // also by hand, has stayed.
  EXPECT_EQ(HKSRefreshDataEnvironment(), 0);

  by_hand = installation_.folder.Read("kxwserve.ini");
  // 13 is the length of "DataMappings=". The key now reads GBX, and its former value moves to a
  // new key, Other. The line inserted next continues whatever stands before NewInstalledData.
  by_hand.insert(by_hand.find("DataMappings=") + 13, "GBX\r\nOther=");
  by_hand.insert(by_hand.find("NewInstalledData="), "+new,/none\r\n");
  installation_.folder.Write("kxwserve.ini", by_hand);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  // Both keys were changed by hand, but only one of them wrongly: DataMappings returns to its old
  // value, while the added line is kept.
  EXPECT_THAT(installation_.folder.Read("kxwserve.ini"),
              AllOf(HasSubstr("+new,/none"), HasSubstr("DataMappings=GBR")));
}

TEST_F(RemoteClientThreads, CannotAimAPasteFileAtOtherFiles) {
  // This paste file is configured on the server, so it is there before the client writes anything.
  installation_.Configure(TestInstallation::Configuration() +
                          "\n[Orders]\nPasteMode=File +/srv/orders.csv\n");
  const auto write = [&](const char* key, const char* mode) {
    KXIni edited = Configuration();
    EXPECT_EQ(KXIniSetStr(edited, "Orders", key, mode), 0);
    return HKCDispatch(
        HKCWriteServerConfig{.client = program_.client.get(), .configuration = edited});
  };
  // The refused modes vary in spelling as well as in target: File or F in either case, a blank or
  // a tab behind it, with or without the plus, and names with a drive, a dot at the end or a
  // dollar sign in front.
  for (const char* mode :
       {"File GBR.tpx", "f +.profile", "F\t../notes", "File C:notes", "F x.", "F $points"}) {
    // The second key has a prefix and is in lower case, and must be judged like the first.
    for (const char* key : {"PasteMode", "GBRpastemode"}) {
      EXPECT_EQ(write(key, mode), housekeeping::kInvalidConfiguration) << mode;
    }
  }
  // The first of these names the file that is configured already. It has to come first, since each
  // accepted write replaces the PasteMode that the next one is compared with.
  for (const char* mode : {"File /srv/orders.csv", "File", "File +out.txt", "Clipboard"}) {
    EXPECT_EQ(write("PasteMode", mode), 0) << mode;
  }
}

// Neither in lines that count for nothing yet, but will when others are gone.
TEST_F(RemoteClientThreads, CannotHideWhatWillBeReadLater) {
  const char* const kKeys[] = {"DPVAPILoc", "GBRPasteMode"};
  const auto save = [&](const KXIni& edited) {
    return HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited});
  };
  for (const std::string key : kKeys) {
    const std::string planted = "File +/planted", other = key + "=Clipboard\n";
    // Each case puts the planted value where a plain lookup may miss it: behind an earlier key of
    // the same name, in a continuation line, behind a key that is commented out, or below a second
    // header for the same section.
    const std::string cases[] = {
        other + key + "=" + planted,
        other + "+" + planted,
        other + "Other=1\n;" + key + "=x\n+" + planted,
        other + "+x\n#" + key + "=x\n+" + planted,
        other + "[Other]\n+" + planted + "\n [ letter ]\n" + key + "=" + planted,
        ";" + key + "=x\n \n\t+" + planted,
    };
    for (const std::string& lines : cases) {
      KXIni edited = Configuration();
      KXIniDeleteSection(edited, "Letter");
      // The lines are handed over as raw text, so they can hold headers, comments and
      // continuations of their own.
      ASSERT_EQ(KXIniAddSection(edited, "Letter", (lines + "\n").c_str()), 0);
      (void)save(edited);  // which may be refused
      // The first pass checks what is visible, removes the key from each section and saves. The
      // second looks again. With "DPVAPILoc=Clipboard" above "DPVAPILoc=File +/planted", the first
      // pass sees Clipboard and removes it; had the file kept the lower line, the second pass
      // would find it.
      for (const bool is_hidden : {true, false}) {
        edited = Configuration();
        for (const std::string& section : kernel::IniSections(edited)) {
          EXPECT_NE(kernel::IniValue(edited, section.c_str(), key.c_str()), planted) << lines;
          if (!is_hidden) continue;
          EXPECT_EQ(KXIniSetStr(edited, section.c_str(), key.c_str(), nullptr), 0);
        }
        EXPECT_EQ(save(edited), 0);
      }
    }
  }
}

TEST_F(RemoteClientThreads, CannotKeepOthersFromSearching) {
  const std::pair<const char*, const char*> cases[] = {{"Override.Words", "Habits"},
                                                       {"Override.Words", "USAHabits"}};
  // Makes AddressBook "Yes" with one book line, ":STAFF", that has nothing before its colon.
  // KXIniAddNext comes directly after KXIniSetStr, since it is given no key and continues the one
  // set last.
  KXIni without_prefix = Configuration();
  ASSERT_EQ(KXIniSetStr(without_prefix, "KXDefault", "AddressBook", "Yes"), 0);
  ASSERT_EQ(KXIniAddNext(without_prefix, ":STAFF"), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), without_prefix}),
            housekeeping::kInvalidConfiguration);

  // None is not a habit that can be read. The log has to name the section and the key as the
  // client wrote them, prefix included, so that he can find the setting.
  for (const auto& [section, key] : cases) {
    KXIni edited = Configuration();
    ASSERT_EQ(KXIniSetStr(edited, section, key, "None"), 0);
    EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}),
              housekeeping::kInvalidConfiguration);
    EXPECT_THAT(installation_.kernel.Log(),
                HasSubstr("([" + std::string(section) + "] " + key + ")"));
  }
  KXIni edited = Configuration();
  // A valid habit under the same key is accepted, so the refusals above are due to the value and
  // not to the section.
  ASSERT_EQ(KXIniSetStr(edited, "Override.Words", "Habits", "NumberFollowsStreet"), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
}

TEST_F(RemoteClientThreads, LearnWhichFileIsDamaged) {
  // Gives one line for each error, made of the text of its code and its detail, and an empty text
  // when there are none.
  const auto told = [&](KXStatus result) {
    HKCGetFaults request{program_.client.get(), result};
    HKCDispatch(request);
    std::string lines;
    for (const kernel::ReportedError& error : request.faults) {
      lines += KXErrorText(error.code) + (": " + error.detail) + "\n";
    }
    return lines;
  };
  installation_.folder.Write("gbr1/gbrnam.ads", "no settings");
  // A damaged data file doesn't make the refresh fail, so there is no failed request to ask about.
  // The result 0 asks about the installed data instead.
  ASSERT_EQ(HKCDispatch(HKCRefresh{program_.client.get()}), 0);
  EXPECT_THAT(told(0), HasSubstr("Data file is damaged: gbrnam.ads at "));

  installation_.folder.Write("gbr2/gbr.tpx", "no settings");
  HKCInfoFromPath failed{program_.client.get(), installation_.folder.Path("gbr2/gbr.tpx")};
  ASSERT_EQ(HKCDispatch(failed), kDataFileDamaged);
  EXPECT_THAT(told(kDataFileDamaged), StartsWith("Data file is damaged: gbr.tpx at "));
  // The last failure had another code, so asking about kReadFailed must not bring up the errors of
  // that one.
  EXPECT_EQ(told(kReadFailed), "");
}

TEST_F(RemoteClientThreads, CannotLockOthersOutWithCountlessMaps) {
  // Makes 20,001 maps, M and M0 to M19999, all of the one set GBR. Each would be valid alone; it
  // is their number that has to be refused, and the client keeps the four maps it had.
  std::string text = "[KXDefault]\nDataMappings=M,Map,GBR\n";
  for (int i = 0; i < 20000; ++i) text += "+M" + std::to_string(i) + ",Map,GBR\n";
  EXPECT_EQ(HKCDispatch(HKCReplaceDataMaps{program_.client.get(), kernel::IniFromText(text)}),
            housekeeping::kInvalidConfiguration);
  EXPECT_EQ(program_.Maps().size(), 4U);
}

TEST_F(RemoteClientThreads, BringDataMapsOnlyForThemselves) {
  const KXIni own = kernel::IniFromText("[KXDefault]\nDataMappings=OWN,My map,GBR\n");
  // The replacement holds for this connection: its client now sees one map, while the environment
  // that the server hands out to others still has four.
  ASSERT_EQ(HKCDispatch(HKCReplaceDataMaps{program_.client.get(), own}), 0);
  EXPECT_THAT(program_.Maps(), testing::ElementsAre("OWN My map"));
  EXPECT_EQ(HKSAcquireDataEnvironment()->maps.size(), 4U);
}

TEST_F(RemoteClientThreads, CannotLeaveOthersWithoutMaps) {
  KXIni edited = Configuration();
  // The only map left refers to a set that isn't installed, so no map would remain. Writing it for
  // everybody and replacing the client's own maps are refused alike.
  ASSERT_EQ(KXIniSetStr(edited, "KXDefault", "DataMappings", "OWN,Of no data,NONE"), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}),
            housekeeping::kNoDataMap);
  EXPECT_EQ(HKCDispatch(HKCReplaceDataMaps{program_.client.get(), edited}),
            housekeeping::kNoDataMap);
  EXPECT_EQ(program_.Maps().size(), 4U);

  // While the disk with all data is away, nobody can be left with less by a new layout.
  for (const char* data : {"gbr1", "lp1", "usa"}) {
    std::filesystem::remove_all(installation_.folder.Path(data));
  }
  edited = Configuration();
  installation_.folder.Write("kxwserve.ini",
                             installation_.folder.Read("kxwserve.ini") + "[Another]\nKey=1\n");
  ASSERT_EQ(KXIniSetStr(edited, "New", "AddressLineCount", "1"), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  EXPECT_THAT(installation_.folder.Read("kxwserve.ini"),
              AllOf(HasSubstr("[Another]"), HasSubstr("[New]")));
}

// Such sections are kept from the file, so each save would add them once more.
TEST_F(RemoteClientThreads, CannotMakeTheFileGrow) {
  const std::string before = installation_.folder.Read("kxwserve.ini");
  // The second section of each message is one that can't be stored as named: the name of the first
  // but for case and a blank, a harmless name whose lines bring a header of their own, and no name
  // at all.
  const std::pair<const char*, const char*> cases[] = {
      {"letter ", "Twice=1\n"}, {"New", "a=1\n[LETTER]\nTwice=1\n"}, {"", "Twice=1\n"}};
  for (const auto& [section, lines] : cases) {
    // The message is put together by hand, so that it reaches the server as it is: the count of
    // sections, then a name and its lines for each.
    ByteWriter settings;
    settings.U32(2);
    settings.Text("Letter");
    settings.Text("AddressLineCount=1\n");
    settings.Text(section);
    settings.Text(lines);
    EXPECT_EQ(COMDispatch(COMTransact{.connection = program_.connection.get(),
                                      .code = housekeeping::kWriteServerConfig,
                                      .bytes = settings.View()}),
              transport::kMalformedMessage);
  }
  EXPECT_EQ(installation_.folder.Read("kxwserve.ini"), before);
}

// Neither fits into one message.
TEST_F(RemoteClientThreads, ReadsAndWritesAConfigurationOfAnyLength) {
  std::string layouts;
  // 900 sections of about 1,020 characters make some 918,000, which leaves the file just under the
  // million checked at the end.
  for (int i = 0; i < 900; ++i) {
    layouts += "[Branch " + std::to_string(i) + "]\nTitle=" + std::string(1000, 'x') + "\n";
  }
  installation_.Configure(TestInstallation::Configuration() + layouts);
  KXIni edited = Configuration();
  // The last section is looked at because it arrives whole only if all parts of the reply were
  // joined in order.
  EXPECT_EQ(kernel::IniValue(edited, "Branch 899", "Title"), std::string(1000, 'x'));
  ASSERT_EQ(KXIniSetStr(edited, "Branch 899", "Title", "Last"), 0);
  ASSERT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}), 0);
  edited = Configuration();
  EXPECT_EQ(kernel::IniValue(edited, "Branch 899", "Title"), "Last");

  // But what clients write can't make it so long that others can no longer work with it.
  ASSERT_EQ(KXIniSetStr(edited, "Branch 1", "Title", std::string(1'500'000, 'x').c_str()), 0);
  EXPECT_EQ(HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}),
            housekeeping::kInvalidConfiguration);
  // The title of 1,500,000 characters would exceed this alone, so the refused write must have left
  // the file as it was.
  EXPECT_LT(installation_.folder.Read("kxwserve.ini").size(), 1'000'000U);
}

// Others have begun requests and never end them. Theirs keep the room for some seconds.
TEST_F(RemoteClientThreads, SavesALongConfigurationAfterAWhileAlsoBesideUnfinishedRequests) {
  // Four connections send eight of these each, 16,000,000 bytes together. A message of the code
  // kPart only announces more, and the one that would end the request never follows.
  const std::vector<uint8_t> part(500'000);
  std::vector<transport::OwnedConnection> others;
  for (int i = 0; i < 4; ++i) {
    COMConnect connect{.address = "KXTCPIP:" + port_.Place()};
    ASSERT_EQ(COMDispatch(connect), 0);
    for (int sent = 0; sent < 8; ++sent) {
      ASSERT_EQ(
          COMDispatch(COMTransact{
              .connection = connect.connection.get(), .code = housekeeping::kPart, .bytes = part}),
          0);
    }
    // Kept beyond the loop, so that the connections stay open and their requests stay unfinished
    // while the client tries to save.
    others.push_back(std::move(connect.connection));
  }
  KXIni edited = Configuration();
  ASSERT_EQ(KXIniSetStr(edited, "Long", "Title", std::string(900'000, 'x').c_str()), 0);
  const auto is_saved = [&] {
    return HKCDispatch(HKCWriteServerConfig{program_.client.get(), edited}) == 0;
  };
  // A save may fail while the others hold the room, so it is repeated twice a second. The limit of
  // a minute keeps the test from waiting for ever.
  const auto latest = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!is_saved()) {
    ASSERT_LT(std::chrono::steady_clock::now(), latest);
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
  }
}

// Room is counted for each host, not for each object. The greedy host spreads 15 parts over four
// objects and, with the honest one's part, reaches 16,000,000 bytes. Its next part is refused,
// though the object it goes to holds only three, while the honest host can still finish its
// request and get back both parts whole.
TEST(RequestParts, TakeTheirRoomFromTheHostThatHasMost) {
  const TestKernel kernel;
  const std::vector<uint8_t> part(1'000'000);
  housekeeping::RequestParts honest, greedy[4];
  EXPECT_EQ(honest.Add("honest", part, false), 0);
  for (int i = 0; i < 15; ++i) EXPECT_EQ(greedy[i % 4].Add("greedy", part, false), 0);
  EXPECT_EQ(greedy[3].Add("greedy", part, false), transport::kServerOutOfMemory);
  EXPECT_EQ(honest.Add("honest", part, true), 0);
  EXPECT_EQ(honest.Bytes().size(), 2 * part.size());
  EXPECT_EQ(greedy[0].Add("greedy", part, false), transport::kServerOutOfMemory);
}

TEST_F(RemoteClientThreads, CannotFillTheMemoryWithConfigurationsOfItsOwn) {
  std::vector<transport::OwnedConnection> connections;
  for (int i = 0; i < 25; ++i) {
    KXIni edited = Configuration();
    std::string lines;
    // The value differs from one round to the next, so no two connections bring the same
    // configuration. As text each is only 120,000 to 150,000 bytes, but it has 30,000 lines.
    for (int line = 0; line < 30000; ++line) lines += "k=" + std::to_string(i) + "\n";
    KXIniDeleteSection(edited, "Long");
    ASSERT_EQ(KXIniAddSection(edited, "Long", lines.c_str()), 0);
    ByteWriter settings;
    HKSWriteSettings(edited, settings);
    COMConnect connect{.address = "KXTCPIP:" + port_.Place()};
    ASSERT_EQ(COMDispatch(connect), 0);
    // The write brings the new configuration into force, and the refresh then moves this
    // connection on to it. As a connection keeps its environment until it asks for a newer one, 25
    // different ones would otherwise stay in memory.
    for (const uint32_t code : {housekeeping::kWriteServerConfig, housekeeping::kRefresh}) {
      ASSERT_EQ(
          COMDispatch(COMTransact{
              .connection = connect.connection.get(), .code = code, .bytes = settings.View()}),
          0);
    }
    connections.push_back(std::move(connect.connection));
  }
  // The oldest connection has been closed to make room and the newest still works.
  EXPECT_NE(COMDispatch(COMCheckIdle{connections.front().get()}), 0);
  EXPECT_EQ(COMDispatch(COMCheckIdle{connections.back().get()}), 0);
}

TEST_F(RemoteClientThreads, IsToldOfTheVeryFileThatItNames) {
  // Both names are the same up to the first dot. Only a server that goes by the full name answers
  // NEW here; one that cuts the name short could take the older x.tpx.
  installation_.WriteDataFile("x.2026.tpx",
                              TestInstallation::BaseSettings("NEW", "01/06/2026", "New"));
  installation_.WriteDataFile("x.tpx", TestInstallation::BaseSettings("OLD", "01/06/2025", "Old"));
  HKCInfoFromPath ask{.client = program_.client.get(),
                      .path = installation_.folder.Path("x.2026.tpx")};
  ASSERT_EQ(HKCDispatch(ask), 0);
  EXPECT_EQ(ask.set->name, "NEW");
  // A line break in a path is refused as malformed, before the text can begin a line of its own in
  // a log.
  ask.path = "x\n> A forged line of the log";
  EXPECT_EQ(HKCDispatch(ask), transport::kMalformedMessage);
}

TEST_F(RemoteClientThreads, IsKnownToTheFilterByItsNumbers) {
  std::string seen;
  // The filter gives the connection another name first. NumericAddress must still tell where the
  // client really is.
  const auto filter = [&](COMConnection& client, uint32_t) {
    client.SetAddress("trusted.example.com:1");
    seen = client.NumericAddress();
    return 0;
  };
  ASSERT_EQ(COMDispatch(COMSetFilter{end_point_.get(), filter}), 0);
  program_.Details();
  // The filter writes to seen, a local variable, from the server's side. Ending the end point
  // first makes sure that no call is still under way when seen is read and then destroyed.
  end_point_.reset();
  EXPECT_THAT(seen, StartsWith("127.0.0.1:"));
}

TEST(Housekeeping, ARefreshThatCannotReadADataFileFailsAndDropsNothing) {
  const TestHousekeeping housekeeping;
  const TestHousekeeping::Program program = housekeeping.Start();
  for (const char* file : {"usa/usa.tpx", "gbr1/gbrnam.ads"}) {
    KXFileHandle handle;
    ASSERT_EQ(KXFileOpen(nullptr, nullptr, housekeeping.installation.folder.Path(file).c_str(),
                         nullptr, kFileUpdate, &handle),
              0);
    // Holds the handle until the end of the pass, so the file is in use during the refresh and
    // free again before the next one is tried. The client must still have its four maps after the
    // failure.
    const kernel::File held_alone(handle);
    EXPECT_EQ(HKCDispatch(HKCRefresh{.client = program.client.get()}), kFileInUse) << file;
    EXPECT_EQ(program.Maps().size(), 4U);
  }
}

}  // namespace
