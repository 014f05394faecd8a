// The editor against three engine_server processes, each with a configuration of its own.
#include <gmock/gmock.h>

#include "apps/zelsetup/model/servers.h"
#include "apps/zelsetup/model/testing/test_editor.h"
#include "kernel/bytes.h"
#include "kernel/text/text.h"

namespace zelsetup {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Servers 1 and 2 tie with a MirrorTime of 2000 and server 0 gets a null one, so an editor opened
// here works with server 1, the first of the newest. The comment of Orders and the second data set
// differ on each server, which lets a test see whose text has arrived where.
class ServerThreads : public testing::Test {
 protected:
  // The files are filled before Start, so the servers find these texts from their first question
  // on.
  ServerThreads() {
    const char* const times[] = {nullptr, "2000", "2000"};
    for (size_t i = 0; i < std::size(times); ++i) {
      const SampleCopy& copy = servers_[i].copy;
      copy.KeepMappings({"GBR"});
      copy.Set("KXDefault", "InstalledData", InstalledOn(i).c_str());
      copy.Set("KXDefault", "MirrorTime", times[i]);
      copy.Set("Orders", "GBRComment", ("Of server " + std::to_string(i)).c_str());
    }
    servers_[0].copy.Set("KXDefault", "ServerComment", "The first");
    setenv("KXWSERVE", kernel_.folder.Path().c_str(), 1);  // This machine has no configuration.
    settings_ = servers_.Start() + "+\n";
  }

  // For server 0 this gives a gbr line and a lux line, both with the sample data as their path.
  // Only the second set tells the machines apart.
  static std::string InstalledOn(size_t server) {
    const char* const second_sets[] = {"lux", "nld", "dnk"};
    return kernel::Format("gbr,%s\n%s,%s", ZEL_SAMPLE_DATA, second_sets[server], ZEL_SAMPLE_DATA);
  }
  // Reads the files themselves and not what a server answers, so it also works for a server that
  // has been killed. The values stand in the order of the servers, and a key that a file lacks
  // shows as an empty text.
  Lines OnEach(const char* section, const char* key) {
    Lines values;
    for (const SampleServer& server : servers_) values.push_back(server.copy.Value(section, key));
    return values;
  }

  // Declared before the servers, so the kernel and its folder are there when they are set up and
  // outlast them at the end.
  const TestKernel kernel_;
  ThreeServers servers_;
  std::string settings_;
};

TEST_F(ServerThreads, TheFirstOfTheNewestWinsAndEachKeepsItsOwnKeys) {
  const std::string first_before = servers_[0].copy.Text();
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  EXPECT_EQ(editor.model.ServerAddress(), servers_[1].Address());
  EXPECT_THAT(OnEach("KXDefault", "Locked"), Each("TRUE"));
  // Opening writes nothing but the lock, even into a file that lacks much of what the newest has.
  // Joining the texts reaches the files only with a save.
  EXPECT_THAT(servers_[0].copy.ChangesSince(first_before), ElementsAre("+[KXDefault]Locked=TRUE"));
  {
    // It finds Locked=TRUE and gets no consent to override it, so AcquireLock gives up. It never
    // held the lock, so its end must not release the first editor's; the check for TRUE after the
    // save would show that.
    TestEditor second(settings_);
    EXPECT_EQ(second.Open(), kGivenUp);
  }

  // The text edited is that of server 1, so "Of server 1, edited" replaces three different
  // comments.
  editor.Layout("GBR", "Orders").comment += ", edited";
  EXPECT_EQ(editor.Preview(), "|12 High Street|Anytown|AB1 2CD");
  ASSERT_EQ(editor.model.Save(), 0);
  EXPECT_THAT(editor.told, IsEmpty());
  EXPECT_THAT(OnEach("Orders", "GBRComment"), Each("Of server 1, edited"));
  EXPECT_THAT(OnEach("KXDefault", "InstalledData"),
              ElementsAre(InstalledOn(0), InstalledOn(1), InstalledOn(2)));
  // This key was on server 0 alone before the editor opened, and still it does not spread, as it
  // describes the machine.
  EXPECT_THAT(OnEach("KXDefault", "ServerComment"), ElementsAre("The first", "", ""));
  EXPECT_THAT(OnEach("KXDefault", "Locked"), Each("TRUE"));
  // The preview above needed settings of its own, and none of them may get into a file with the
  // save.
  EXPECT_THAT(OnEach("KXFormatPreview", "GBRAddressLineCount"), Each(""));
  const Lines times = OnEach("KXDefault", "MirrorTime");
  // Equal stamps make the servers tie again at the next opening. The stamp must also be a real
  // time, far above the 2000 that the files began with.
  EXPECT_THAT(times, Each(times[0]));
  EXPECT_GT(std::stoul(times[0]), 1'700'000'000U);

  editor.model.Shutdown();
  EXPECT_THAT(OnEach("KXDefault", "Locked"), Each("FALSE"));
}

TEST_F(ServerThreads, ADeadServerIsNamedAndCatchesUpWithTheNextSave) {
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  // Taken after opening, so this text already contains the lock.
  const std::string before = servers_[1].copy.Text();
  // This is the very server that the editor works with, so the preview and the save have to manage
  // without it.
  servers_[1].Kill();
  editor.Layout("GBR", "Orders").comment = "Edited";
  EXPECT_THAT(editor.Preview(), HasSubstr("Anytown"));

  EXPECT_EQ(editor.model.Save(), kNotMirrored);
  EXPECT_THAT(editor.told,
              ElementsAre("Succeeded in saving changes to " + servers_[0].Address() + ", " +
                          servers_[2].Address() + "\r\n\r\nFailed to save changes to " +
                          servers_[1].Address() +
                          "\r\n\r\nTry again once the server answers. Until then the editor "
                          "keeps what is not saved."));
  EXPECT_EQ(servers_[1].copy.Text(), before);
  EXPECT_THAT(OnEach("Orders", "GBRComment"), ElementsAre("Edited", "Of server 1", "Edited"));
  // Two of three servers have the edit, but the model counts as modified until the last one has it
  // too.
  EXPECT_TRUE(editor.model.IsModified());

  servers_[1].Start();
  EXPECT_EQ(editor.model.Save(), 0);
  EXPECT_THAT(OnEach("Orders", "GBRComment"), Each("Edited"));
  // The one message is still that of the failed save; a save that succeeds adds none.
  EXPECT_EQ(editor.told.size(), 1);
}

// The rename from Orders to Bills reaches servers 0 and 2 with the second save and server 1 only
// with the last. In between others write to a server that has the new name and to one that still
// has the old.
TEST_F(ServerThreads, ASaveWhileOneIsDownLeavesWhatOthersHaveWrittenSinceTheLast) {
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  for (SampleServer& server : servers_) server.Kill();
  KXLayout& orders = editor.Layout("GBR", "Orders");
  orders.comment = "Edited";
  ASSERT_EQ(orders.Rename(editor.model, "Bills"), 0);
  EXPECT_EQ(editor.model.Save(), kNotMirrored);
  for (const int up : {0, 2}) servers_[up].Start();
  EXPECT_EQ(editor.model.Save(), kNotMirrored);
  EXPECT_THAT(OnEach("Bills", "GBRComment"), ElementsAre("Edited", "", "Edited"));

  // "Edited" has already reached this server, so Ann's text is the newer one. The next save has to
  // take it over and not put "Edited" back.
  servers_[0].copy.Set("Bills", "GBRComment", "Ann's");
  // Server 1 is down and has missed the rename, so in its file the layout is still called Orders.
  // The paste line must follow the layout to Bills once the rename is made up for.
  servers_[1].copy.Set("Orders", "GBRPasteLine", "{Enter}");
  orders.elements.FindByCode("L21")->flags |= KXAddrElem::kCapitalise;
  EXPECT_EQ(editor.model.Save(), kNotMirrored);
  EXPECT_THAT(OnEach("Bills", "GBRComment"), ElementsAre("Ann's", "", "Ann's"));

  servers_[1].Start();
  EXPECT_EQ(editor.model.Save(), 0);
  EXPECT_THAT(OnEach("Bills", "GBRComment"), Each("Ann's"));
  EXPECT_THAT(OnEach("Bills", "GBRCapitaliseItem"), Each("L21"));
  EXPECT_THAT(OnEach("Bills", "GBRPasteLine"), Each("{Enter}"));
  EXPECT_THAT(OnEach("Orders", "GBRConfigured"), Each(""));
  EXPECT_EQ(editor.Layout("GBR", "Bills").comment, "Ann's");
}

// Server 2 is down when the editor opens, so its file is measured against what the others said
// then. Orders was in that text and has been deleted since, so it is deleted there too. Imported
// was not in it, so it counts as written by others and goes to all.
TEST_F(ServerThreads, AServerThatWasAwayFromTheStartBringsNoDeletedLayoutBack) {
  // All three files are made alike in these keys, so that only Imported sets server 2 apart.
  for (const SampleServer& server : servers_) {
    server.copy.Set("KXDefault", "MirrorTime", "2000");
    server.copy.Set("Orders", "GBRComment", "");
    server.copy.Set("Labels", "GBRConfigured", "200");
  }
  servers_[2].copy.Set("Imported", "GBRConfigured", "200");
  servers_[2].Kill();
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  const KXLayout& orders = editor.Layout("GBR", "Orders");
  ASSERT_EQ(editor.model.DeleteLayoutSection(orders), 0);
  orders.owner->RemoveLayout(&orders);
  ASSERT_EQ(editor.Layout("GBR", "Labels").Rename(editor.model, "Bills"), 0);
  EXPECT_EQ(editor.model.Save(), kNotMirrored);

  servers_[2].Start();
  EXPECT_EQ(editor.model.Save(), 0);
  EXPECT_THAT(OnEach("Orders", "GBRConfigured"), Each(""));
  EXPECT_THAT(OnEach("Labels", "GBRConfigured"), Each(""));
  EXPECT_THAT(OnEach("Bills", "GBRConfigured"), Each("200"));
  EXPECT_THAT(OnEach("Imported", "GBRConfigured"), Each("200"));
}

TEST_F(ServerThreads, ASaveKeepsWhatOthersHaveWrittenOnAnyServerAndTakesItToAll) {
  // Keys that describe the machine. Servers 0 and 2 get different values, which the saves must
  // neither exchange nor overwrite.
  const char* const keys_of_data[] = {"NewInstalledData", "PreviousInstalledData",
                                      "AddressBookData", "DPVDataLoc"};
  for (const char* key : keys_of_data) servers_[0].copy.Set("KXDefault", key, "gbr,/of/the/first");
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  for (const char* key : keys_of_data) servers_[2].copy.Set("KXDefault", key, "gbr,/of/the/third");
  // Servers 0 and 2 each add a different line to the same key. A merge that took the key as a
  // whole would lose either GBN or GBT.
  servers_[0].copy.Set("KXDefault", "DataMappings", "GBR,UK,GBR\nGBN,Names,GBR+GBRNAM");
  servers_[2].copy.Set("KXDefault", "DataMappings", "GBR,UK,GBR\nGBT,Twin,GBR");
  servers_[1].copy.Set("Bills", "GBRConfigured", "200");
  servers_[2].copy.Set("Imported", "GBRConfigured", "200");
  servers_[2].copy.Set("Orders", "GBRPasteLine2", "{Tab}");
  // Another writer capitalises C11 while the editor capitalises L21 in the same list, so below
  // only L21 is looked for as a part of the value.
  servers_[2].copy.Set("Orders", "GBRCapitaliseItem", "C11");

  // The first round brings everything together. The second must neither lose nor double any of it,
  // now that the files already agree.
  for (const std::string edit : {"First", "Second"}) {
    KXLayout& orders = editor.Layout("GBR", "Orders");
    orders.comment = edit;
    orders.elements.FindByCode("L21")->flags |= KXAddrElem::kCapitalise;
    ASSERT_EQ(editor.model.Save(), 0);
    EXPECT_THAT(OnEach("Orders", "GBRComment"), Each(edit));
    EXPECT_THAT(OnEach("Orders", "GBRCapitaliseItem"), Each(HasSubstr("L21")));
    EXPECT_THAT(OnEach("Orders", "GBRPasteLine2"), Each("{Tab}"));
    EXPECT_THAT(OnEach("KXDefault", "DataMappings"),
                Each("GBR,UK,GBR\nGBT,Twin,GBR\nGBN,Names,GBR+GBRNAM"));
    EXPECT_THAT(OnEach("Bills", "GBRConfigured"), Each("200"));
    EXPECT_THAT(OnEach("Imported", "GBRConfigured"), Each("200"));
    for (const char* key : keys_of_data) {
      EXPECT_THAT(OnEach("KXDefault", key),
                  ElementsAre("gbr,/of/the/first", testing::_, "gbr,/of/the/third"));
    }
    EXPECT_FALSE(editor.model.IsModified());
    // Only the first save finds something foreign. What the editor itself wrote then must not look
    // like the work of others to the second.
    EXPECT_EQ(editor.model.OthersHaveWritten(), edit == "First");
  }
}

// As by an installer, or by hand.
TEST_F(ServerThreads, WhatWasWrittenOnOneServerWhileNoEditorWasOpenGoesToAll) {
  servers_[2].copy.Set("Imported", "GBRConfigured", "200");
  servers_[2].copy.Set("KXDefault", "DataMappings", "GBR,United Kingdom,GBR\nGBN,Names,GBR+GBRNAM");
  servers_[0].copy.Set("Old server", "Key", "1");  // which has missed a save
  // A comment line belongs to no key, so it shows that more than keys and values is carried over.
  servers_[2].copy.SetText(servers_[2].copy.Text() + "; Ask Ann\n");
  // The other two files say {Tab} here. Where files already differ at the opening, each keeps its
  // own value until somebody edits just that key, so this one is expected unchanged after both
  // saves.
  servers_[2].copy.Set("Orders", "GBRPasteLine", "{Enter}");
  // This value has two lines and only server 2 has it. With nothing to contradict it, it goes to
  // all.
  servers_[2].copy.Set("Orders", "GBRPasteConvert3", "Yes\nAnytown = A");
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  editor.Layout("GBR", "Imported");
  for (const std::string edit : {"First", "Second"}) {
    editor.Layout("GBR", "Orders").comment = edit;
    ASSERT_EQ(editor.model.Save(), 0);
    EXPECT_THAT(OnEach("Orders", "GBRComment"), Each(edit));
    EXPECT_THAT(OnEach("Imported", "GBRConfigured"), Each("200"));
    EXPECT_THAT(OnEach("Old server", "Key"), Each("1"));
    EXPECT_THAT(OnEach("KXDefault", "DataMappings"), Each(HasSubstr("GBN,Names")));
    EXPECT_THAT(OnEach("Orders", "GBRPasteConvert3"), Each("Yes\nAnytown = A"));
    EXPECT_THAT(OnEach("Orders", "GBRPasteLine"), ElementsAre("{Tab}", "{Tab}", "{Enter}"));
    for (const SampleServer& server : servers_)
      EXPECT_THAT(server.copy.Text(), HasSubstr("; Ask Ann"));
  }
}

TEST_F(ServerThreads, NothingIsLostThatIsWrittenInTheMiddleOfASave) {
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  // Server 1 is the one that the editor works with, so its file is both read and written by the
  // saves. Each key returned would be one that was lost.
  EXPECT_THAT(KeysLostDuringSaves(servers_[1].copy, editor), IsEmpty());
}

TEST_F(ServerThreads, ARefusedPasteFileIsNamedAndTheOtherEditsGetThrough) {
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  KXLayout& orders = editor.Layout("GBR", "Orders");
  orders.comment = "Edited";
  orders.paste_mode = PasteMode::kFile;
  orders.paste_file = "C:\\Other\\address.txt";
  // One refused key makes the whole save count as not mirrored, although the comment gets through
  // to every server.
  EXPECT_EQ(editor.model.Save(), kNotMirrored);
  EXPECT_THAT(editor.told, ElementsAre(HasSubstr("'C:\\Other\\address.txt' can only be set on")));
  EXPECT_THAT(OnEach("Orders", "GBRComment"), Each("Edited"));
  EXPECT_TRUE(editor.model.IsModified());
  // The refused value stays pending and is tried anew with each save, so the result does not turn
  // to success by itself.
  EXPECT_EQ(editor.model.Save(), kNotMirrored) << "as long as it is refused";

  // A bare file name is accepted, and with it nothing is left to be saved.
  orders.paste_file = "address.txt";
  EXPECT_EQ(editor.model.Save(), 0);
  EXPECT_THAT(OnEach("Orders", "GBRPasteMode"), Each(HasSubstr("address.txt")));
}

// ApiLog has no GBR prefix and belongs to the one machine. The rename must take it along to Bills
// on server 1, without giving it to the others.
TEST_F(ServerThreads, ALayoutWithALogOfOneServerIsRenamedOnAll) {
  servers_[1].copy.Set("Orders", "ApiLog", "Yes");
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  ASSERT_EQ(editor.Layout("GBR", "Orders").Rename(editor.model, "Bills"), 0);
  EXPECT_EQ(editor.model.Save(), 0);
  EXPECT_THAT(editor.told, IsEmpty());
  EXPECT_THAT(OnEach("Bills", "GBRConfigured"), Each("200"));
  EXPECT_THAT(OnEach("Bills", "ApiLog"), ElementsAre("", "Yes", ""));
}

// They read their files anew for each question, often in the same millisecond.
TEST_F(ServerThreads, AreNeverTakenForEachOther) {
  const Lines addresses = {servers_[0].Address(), servers_[1].Address(), servers_[2].Address()};
  for (int i = 0; i < 100; ++i) {
    // Servers 1 and 2 tie, so the answer stays server 1 only if no text is ever attributed to the
    // wrong address.
    ASSERT_EQ(QueryServers(addresses).best_address, addresses[1]) << "question " << i;
  }
}

TEST_F(ServerThreads, AServerThatMissedASaveLosesAlthoughItIsListedFirst) {
  {
    TestEditor editor(settings_);
    ASSERT_EQ(editor.Open(), 0);
    // This save gives all three the same MirrorTime. The next one misses server 0 and may fall
    // into the same second, so the stamp has to grow even then.
    ASSERT_EQ(editor.model.Save(), 0);
    servers_[0].Kill();
    ASSERT_EQ(editor.model.Save(), kNotMirrored);
  }
  servers_[0].Start();
  TestEditor next(settings_);
  // Server 0 was killed while its file said Locked=TRUE, and that does not stop the opening, as
  // AcquireLock looks only at the text of the server that was chosen.
  ASSERT_EQ(next.Open(), 0);
  EXPECT_EQ(next.model.ServerAddress(), servers_[1].Address());
}

// ChangeServerKeys writes at once, without a save. The mappings must reach all the servers while
// the unsaved comment stays in the editor, and the Reload must not discard it either.
TEST_F(ServerThreads, AChangeOfTheMappingsReachesAllWithoutUnsavedEdits) {
  TestEditor editor(settings_);
  ASSERT_EQ(editor.Open(), 0);
  editor.Layout("GBR", "Orders").comment = "Unsaved";
  editor.Preview();
  // Another writer adds GBT and gives GBR a different name. The added line survives the change,
  // but the name gives way to the one in the list that is set below.
  servers_[2].copy.Set("KXDefault", "DataMappings", "GBR,United Kingdom,GBR\nGBT,Twin,GBR");
  const Lines mappings = {"GBR,UK,GBR", "GBN,Names,GBR+GBRNAM"};
  auto change = [&](KXIni& current) {
    return SectionKeys(current, kDefaultSection).Set("DataMappings", mappings);
  };
  ASSERT_EQ(editor.model.ChangeServerKeys(change), 0);
  ASSERT_EQ(editor.model.Reload(), 0);

  EXPECT_THAT(OnEach("Orders", "GBRComment"),
              ElementsAre("Of server 1", "Of server 1", "Of server 2"));
  EXPECT_EQ(editor.Layout("GBR", "Orders").comment, "Unsaved");
  EXPECT_NE(editor.model.FindDataMap("GBN"), nullptr);
  // The first pass checks what the change itself wrote, the second that a save in between has left
  // it alone.
  for (int saves = 0; saves < 2; ++saves) {
    EXPECT_THAT(OnEach("KXDefault", "DataMappings"),
                Each("GBR,UK,GBR\nGBN,Names,GBR+GBRNAM\nGBT,Twin,GBR"));
    ASSERT_EQ(editor.model.Save(), 0);
  }
}

TEST_F(ServerThreads, TheEditorStartsWhileAnyServerAnswers) {
  // Of the two that are left, server 2 has a MirrorTime and server 0 has none, so server 2 is
  // chosen.
  servers_[1].Kill();
  {
    TestEditor editor(settings_);
    ASSERT_EQ(editor.Open(), 0);
    EXPECT_THAT(editor.told, ElementsAre("Connecting to server '" + servers_[2].Address() +
                                         "', but there were other errors"));
  }
  for (SampleServer& server : servers_) server.Kill();
  TestEditor editor(settings_);
  EXPECT_EQ(editor.Open(), kGivenUp);
  EXPECT_THAT(editor.told,
              ElementsAre(testing::AllOf(HasSubstr("Cannot connect to any server"),
                                         HasSubstr("ServerAddress? " + servers_[0].Address()))));
}

// A host in the editor's own process registers for messages and is to hear of each new default
// once, however often the editor saves.
TEST(HostThreads, IsToldOfNewDefaultLayoutsOnce) {
  constexpr uint32_t kOpenSession = 1701, kSetInformation = 1708;
  struct Host : transport::Handler {
    KXStatus HandleMessage(COMConnection&, const COMMessage& request) override {
      ByteReader in(request.bytes);
      // The first number of the message is passed over; the selector is the second.
      in.U32();
      if (request.code == kSetInformation) selectors.push_back(in.U32());
      return 0;
    }
    std::vector<uint32_t> selectors;
  };
  const TestKernel kernel;
  const SampleCopy copy;
  copy.KeepMappings({"GBR"});
  TestEditor editor("ServerAddress=KXLOCAL:\n");
  ASSERT_EQ(editor.Open(), 0);
  const auto host = std::make_shared<Host>();
  // Possible only after Open, which creates the end point that LocalServers returns.
  COMDispatch(COMRegister{editor.model.LocalServers(), kOpenSession, kSetInformation, host});

  EXPECT_EQ(editor.model.Save(), 0);
  EXPECT_EQ(editor.model.Save(), 0);
  // The list covers both saves, so a repeated message would show as a third entry.
  EXPECT_THAT(host->selectors, ElementsAre(13, 24));
}

}  // namespace
}  // namespace zelsetup
