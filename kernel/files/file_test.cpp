/*
 * Tests the file functions on a real disk, mostly in a folder made for the one test, by the status
 * a call returns and by what the file holds afterwards. Open wraps each handle in a File, so that
 * leaving the statement or block ends the share mode. Rival programs are child processes whose
 * status comes back through the exit code, and StopAtEveryStep looks at the folder between the
 * system calls of such a child. Injected failures and the data release belong to the whole
 * process, so the tests that set them clear them again.
 */
#include "kernel/files/file.h"

#include <fcntl.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/ptrace.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <climits>
#include <csignal>
#include <filesystem>
#include <functional>
#include <thread>

#include "kernel/error.h"
#include "kernel/files/change_lock.h"
#include "kernel/files/path.h"
#include "kernel/files/settings_block.h"
#include "kernel/ini/ini.h"
#include "kernel/memory.h"
#include "kernel/program/start.h"
#include "kernel/testing/test_folder.h"

using kernel::File;

namespace {

// Used as a statement of its own, it closes the file at the semicolon and holds nothing for the
// next line; a test that needs the file held keeps the result. When a failure is expected, the
// File holds -1.
File Open(const std::string& name, uint32_t flags, KXStatus expected = 0) {
  KXFileHandle handle;
  EXPECT_EQ(KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, flags, &handle), expected) << name;
  return File(handle);
}

// What another program gets: the body runs in a process of its own.
template <typename Body>
KXStatus InAnotherProgram(Body body) {
  pid_t child = fork();
  // An exit code has only eight bits, so the thousands are dropped here and put back below: -1016
  // leaves as 16 and returns as -1016. _exit skips the exit handlers and the output buffers that
  // the child has copied from the test.
  if (child == 0) _exit(-(body() % 1000));
  int ended = 0;
  waitpid(child, &ended, 0);
  EXPECT_TRUE(WIFEXITED(ended));
  return WEXITSTATUS(ended) == 0 ? 0 : -1000 - WEXITSTATUS(ended);
}

// The same, with a look before and after each of its system calls at what it would leave behind if
// it were killed at that moment.
template <typename Body, typename Look>
void StopAtEveryStep(Body body, Look look) {
  const pid_t child = fork();
  if (child == 0) {
    const bool is_watched = ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) == 0;
    // Stops the child before the body begins, so that the parent gets its first look at the
    // untouched state. Where tracing is not allowed, the child ends with 1 and the last check
    // fails.
    if (is_watched) raise(SIGSTOP);
    _exit(is_watched && body() == 0 ? 0 : 1);
  }
  int state = 0;
  // Each PTRACE_SYSCALL lets the child run to the next entry into or return from a system call, so
  // one call gives two stops. The null at the end keeps the signal that stopped it from being
  // delivered. Once the child has ended, `state` is no longer a stop and the loop is over.
  while (waitpid(child, &state, 0) == child && WIFSTOPPED(state)) {
    look();
    ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
  }
  // Zero means both that no signal killed the child and that its body succeeded.
  EXPECT_EQ(state, 0);
}

TEST(File, MakesFullNames) {
  const std::string here = kernel::DocumentPath(std::filesystem::current_path().string());
  const std::string home = KXHomeDir(), data = KXDataDir();
  struct Case {
    const char *directory, *name, *extension;
    std::string full;
  };
  // None of these files has to exist, but C: must be a known drive and Y:, used further down, an
  // unknown one.
  const Case cases[] = {
      {"/srv", "gbr", "dts", "/srv/gbr.dts"},
      {"C:\\data", "gbr.old", ".dts", "C:\\data\\gbr.old"},
      {"C:\\data", "gbr.old", "!.dts", "C:\\data\\gbr.dts"},
      {"C:\\data.d", "gbr", "!dts", "C:\\data.d\\gbr.dts"},
      {"C:\\data", "gbr.", "dts", "C:\\data\\gbr"},
      {"/srv", "dpv", "!DLL", "/srv/dpv.so"},
      {"/srv", "../bin/kxwserve", nullptr, "/srv/../bin/kxwserve"},
      {"/srv", "/etc/zel.ini", "log", "/etc/zel.ini"},
      {nullptr, "zel", "ini", here + "/zel.ini"},
      {"sub", "zel", "ini", here + "/sub/zel.ini"},
      {"/srv", "!zel", "ini", home + "/zel.ini"},
      {"!", "zel", "ini", home + "/zel.ini"},
      {"/srv", "$\\zel", "ini", data + "/zel.ini"},
      {"/srv", "NUL", "log", "NUL"},
  };
  for (const Case& c : cases) {
    // The result starts out as the name, which shows that the parts are read before `out` is
    // written.
    std::string full = c.name;
    EXPECT_EQ(KXFileMakeName(&full, c.directory, full.c_str(), c.extension), 0) << c.full;
    EXPECT_EQ(full, c.full);
  }
  std::string unchanged = "x";
  EXPECT_EQ(KXFileMakeName(&unchanged, "/srv", "", "ini"), kInvalidFileName);
  EXPECT_EQ(KXFileMakeName(&unchanged, "/srv", "Y:\\zel", "ini"), kInvalidDrive);
  EXPECT_EQ(unchanged, "x");
}

TEST(File, ShareModesHoldWithinAndBetweenPrograms) {
  struct Case {
    uint32_t first, second;
    KXStatus status;
  };
  // Both sides have to agree. A reader without a share flag refuses a writer even if that writer
  // shares everything, and the same reader is itself refused while a writer that shares reading is
  // there, because it wants writers kept out.
  const Case cases[] = {
      {kFileRead, kFileRead, 0},
      {kFileRead, kFileUpdate, kFileInUse},
      {kFileRead, kFileUpdate | kFileShareAll, kFileInUse},
      {kFileShareAll, kFileUpdate | kFileShareAll, 0},
      {kFileShareAll, kFileUpdate, kFileInUse},
      {kFileUpdate, kFileShareAll, kFileInUse},
      {kFileUpdate | kFileShareRead, kFileRead, kFileInUse},
      {kFileUpdate | kFileShareRead, kFileShareAll, 0},
      {kFileUpdate | kFileShareRead, kFileWrite | kFileShareAll, kFileInUse},
      {kFileUpdate | kFileShareAll, kFileUpdate | kFileShareAll, 0},
  };
  TestFolder folder;
  const std::string name = folder.Write("held.ini", "kept");
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << std::hex << c.first << " then " << c.second);
    File first = Open(name, c.first);
    // Closed again at once, so that the other program meets only `first`.
    Open(name, c.second, c.status);
    EXPECT_EQ(InAnotherProgram([&] {
                KXFileHandle handle;
                return KXFileOpen(nullptr, nullptr, name.c_str(), nullptr, c.second, &handle);
              }),
              c.status);
    EXPECT_EQ(folder.Read("held.ini"), "kept");  // refused before it was emptied
  }
  Open(name, kFileUpdate);  // nothing is held any more
}

// Backup programs and file servers lock whole files, for as long as they like.
TEST(File, ALockFromOutsideTheSuiteIsAnsweredAtOnce) {
  TestFolder folder;
  const std::string name = folder.Write("held.ini", "kept");
  for (short type : {F_RDLCK, F_WRLCK}) {
    // Open for both, since a write lock needs a handle that may write. The lock belongs to this
    // handle and not to the process, so it also stands against other handles of this test, and it
    // goes when the round ends.
    File stranger(open(name.c_str(), O_RDWR));
    // Start and length stay 0, which means the whole file however long it grows.
    struct flock whole = {};
    whole.l_type = type;
    ASSERT_EQ(fcntl(stranger.Get(), F_OFD_SETLK, &whole), 0);
    Open(name, kFileRead, type == F_RDLCK ? 0 : kFileInUse);
    Open(name, kFileWrite, kFileInUse);
    EXPECT_EQ(kernel::ReplaceFile(name, "new"), kFileInUse);
  }
  EXPECT_EQ(folder.Read("held.ini"), "kept");
}

// Whoever may only read can hold these locks as long as he likes, and keeps no reader out.
TEST(FileThreads, ALockThatStaysIsNotWaitedForWithoutEnd) {
  TestFolder folder;
  const std::string name = folder.Write("held.ini", "kept");
  File reader(open(name.c_str(), O_RDONLY));
  struct flock all_marks = {};
  all_marks.l_type = F_RDLCK;
  // Starts far behind the last byte and, with length 0, reaches to the largest offset, so the
  // content itself is not locked. A read lock needs no more than a handle that may read.
  all_marks.l_start = off_t{1} << 62;
  ASSERT_EQ(fcntl(reader.Get(), F_OFD_SETLK, &all_marks), 0);
  File folder_reader(open(folder.Path().c_str(), O_RDONLY));
  // The folder is held too; flock grants an exclusive lock even on a handle that may only read.
  ASSERT_EQ(flock(folder_reader.Get(), LOCK_EX), 0);

  Open(name, kFileRead, 0);
  // Both attempts run at the same time, and each has to give up by itself, since the locks are
  // held until the test ends.
  std::thread other([&] { EXPECT_EQ(kernel::ReplaceFile(name, "new"), kFileInUse); });
  EXPECT_EQ(kernel::ChangeLock(name).Status(), kFileInUse);
  other.join();
  EXPECT_EQ(folder.Read("held.ini"), "kept");
}

TEST(File, OpenSaysWhatIsWrong) {
  TestFolder folder;
  Open(folder.Path("none"), kFileRead, kFileNotFound);
  Open(folder.Path("none"), kFileUpdate, kFileNotFound);
  Open(folder.Path("none/new"), kFileCreate, kDirectoryNotFound);
  // A directory is there but is no file, so it counts as not found for reading and writing alike.
  Open(folder.Path(), kFileRead, kFileNotFound);
  Open(folder.Path(), kFileWrite, kFileNotFound);
  // Opening a pipe to read normally waits until somebody writes to it, so a plain open would hang
  // the test here.
  ASSERT_EQ(mkfifo(folder.Path("pipe.ini").c_str(), 0666), 0);
  ASSERT_EQ(mknod(folder.Path("socket.ini").c_str(), S_IFSOCK | 0666, 0), 0);
  // Following this link never arrives, which the system reports as an error of its own; callers
  // still get "not found".
  std::filesystem::create_symlink("itself.ini", folder.Path("itself.ini"));
  for (const char* name : {"pipe", "socket", "itself"}) {
    Open(folder.Path(name) + ".ini", kFileRead, kFileNotFound);  // at once
    EXPECT_FALSE(KXFileExists(folder.Path().c_str(), name, "ini"));
  }
  // 300 characters pass KXFileMakeName, whose limit is 4095 for the whole path, but not the file
  // system, which usually allows 255 for one part. The status therefore comes from the attempt to
  // open.
  Open(folder.Path(std::string(300, 'x')), kFileRead, kInvalidFileName);
  EXPECT_FALSE(KXFileExists(folder.Path().c_str(), "none", "ini"));
  folder.Write("There.INI", "");
  std::string full_name;
  EXPECT_TRUE(KXFileExists(&full_name, folder.Path().c_str(), "there", "ini"));
  // The name comes back as it was asked for, not as the disk spells it.
  EXPECT_EQ(full_name, folder.Path("there.ini"));

  // 2^42 bytes are 4 TiB, so the file system has to allow files of that size.
  constexpr off_t kMoreThanTheMemory = off_t{1} << 42;  // but nothing on the disk
  ASSERT_EQ(truncate(folder.Write("hole.ini", "").c_str(), kMoreThanTheMemory), 0);
  KXIni ini;
  EXPECT_EQ(KXIniOpen(ini, folder.Path("hole.ini").c_str()), kReadFailed);
}

TEST(File, WritesReplaceOrAppendAndLinesAreReadOneByOne) {
  TestFolder folder;
  const std::string name = folder.Path("demo.log");
  KXFilePrint(Open(name, kFileWrite).Get(), "gone");
  // The handle lives until the whole statement is done, so the text is written before the file
  // closes. A line feed behind a CR gets no second one: 3 + 2 + 2 makes the 7 bytes expected
  // below.
  KXFilePrint(Open(name, kFileWrite).Get(), "one\r\n\n");
  File file;
  KXFileHandle handle;
  ASSERT_EQ(KXFileOpen(nullptr, folder.Path().c_str(), "+demo", "log", kFileWrite, &handle), 0);
  file = File(handle);
  EXPECT_EQ(KXFileTell(handle), 7u);
  // Longer than the 512 bytes that KXFileReadLn takes at a time. With a buffer of 8 the first 7
  // characters are kept, and the other 593 are skipped together with the line end, so the next
  // call starts at "two".
  const std::string longest(600, 'x');
  KXFilePrint(handle, (longest + "\ntwo").c_str());
  EXPECT_EQ(folder.Read("demo.log"), "one\r\n\r\n" + longest + "\r\ntwo");

  char line[8];
  EXPECT_EQ(KXFileSeek(handle, 0), 0);
  std::string read;
  while (KXFileReadLn(handle, line, sizeof line) > 0) {
    read += std::string(line) + "|";
    // Every other call on the handle goes on behind the line.
    if (read == "one|") {
      EXPECT_EQ(KXFileTell(handle), 5u);
    }
  }
  // The empty line counts as a line, and so does the last one, though nothing ends it.
  EXPECT_EQ(read, "one||xxxxxxx|two|");
}

TEST(File, LinesOfAnyLengthEndAtAnyLineEnd) {
  TestFolder folder;
  // Lengths around the pieces of 512 bytes. At 511 the CR is the last byte of a piece and the LF
  // the extra one behind it; at 512 the line fills the piece and its end is found in the next
  // round. 1023 and 1024 do the same one piece later.
  for (size_t length : {0, 510, 511, 512, 513, 1023, 1024}) {
    for (const char* end : {"\r\n", "\r", "\n"}) {
      const std::string text(length, 'x');
      // A line feed left over from the first line would show up as an empty second one. At length
      // 511 the "y" makes the last line fill a piece exactly, just where the file ends.
      File file = Open(folder.Write("lines", text + end + text + "y"), kFileRead);
      char line[2000];
      EXPECT_EQ(KXFileReadLn(file.Get(), line, sizeof line), 1);
      EXPECT_EQ(line, text) << length;
      EXPECT_EQ(KXFileReadLn(file.Get(), line, sizeof line), 1);
      EXPECT_EQ(line, text + "y") << length;
      EXPECT_EQ(KXFileReadLn(file.Get(), line, sizeof line), kReadFailed);
    }
  }
}

TEST(File, ReadsWholeOrFails) {
  TestFolder folder;
  File file = Open(folder.Path("data"), kFileCreate | kFileUpdate);
  EXPECT_EQ(KXFileWrite(file.Get(), std::string(700, '.').c_str(), 700), 0);
  // From 600 the next 100 bytes reach exactly to the end, which is still whole; one more byte is
  // not.
  EXPECT_EQ(KXFileSeek(file.Get(), 600), 0);
  char buffer[200];
  EXPECT_EQ(KXFileRead(file.Get(), buffer, 100), 0);
  EXPECT_EQ(KXFileRead(file.Get(), buffer, 1), kReadFailed);
  // 150 of the 200 bytes are there, which is a failure all the same.
  EXPECT_EQ(KXFileReadAt(file.Get(), 550, buffer, 200), kReadFailed);
  KXFileSeek(file.Get(), 690);
  EXPECT_EQ(KXFileReadAvail(file.Get(), buffer, 200), 10u);
}

TEST(File, InjectedFailuresLookLikeRealOnes) {
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", "old\n");
  // Opened before the failures are switched on, because opening is one of the things that will
  // fail.
  File file = Open(name, kFileUpdate | kFileShareAll);
  tagSTRESSINFO* const kinds[] = {&gtStressFileOpen, &gtStressFileRead, &gtStressFileWrite};
  for (tagSTRESSINFO* kind : kinds) kind->dwChance = 1;
  gwStressLevel = 0;
  char buffer[4] = "x";
  // The same injected failure has two faces: a reader is told that the file is missing, a writer
  // that it cannot be made.
  Open(name, kFileRead, kFileNotFound);
  Open(name, kFileUpdate, kCannotCreate);
  EXPECT_EQ(KXFileRead(file.Get(), buffer, 1), kReadFailed);
  EXPECT_EQ(KXFileReadAvail(file.Get(), buffer, 1), 0u);
  // An injected failure gives an empty line and not the end of the file; the "x" from above shows
  // that the buffer was really emptied.
  EXPECT_EQ(KXFileReadLn(file.Get(), buffer, sizeof buffer), 1);
  EXPECT_STREQ(buffer, "");
  EXPECT_EQ(KXFileWrite(file.Get(), "new", 3), kWriteFailed);
  // Opening has to work again, or ReplaceFile would fail before it comes to the write that is
  // tested here.
  gtStressFileOpen.dwChance = 0;
  EXPECT_EQ(kernel::ReplaceFile(name, "new"), kWriteFailed);
  gwStressLevel = 1;
  for (tagSTRESSINFO* kind : kinds) kind->dwChance = 0;
  EXPECT_EQ(folder.Read("zel.ini"), "old\n");
}

TEST(File, ReplacingClearsAwayWhatKilledWritersLeft) {
  TestFolder folder;
  // Linux gives no process a number above 4194304, so the writer named here cannot be running.
  const std::string dead = "zel.ini.999999999-1.tmp";
  // Of an earlier program that had the number of this one.
  const std::string forerunner = "zel.ini." + std::to_string(getpid()) + "-4000000000.tmp";
  // Each differs in one point from what may go: its process, the parent, still runs; something
  // follows the ".tmp"; the count has a leading zero; it belongs to another file.
  const std::string kept[] = {"zel.ini." + std::to_string(getppid()) + "-1.tmp", dead + ".bak",
                              "zel.ini.999999999-01.tmp", "other.ini.999999999-1.tmp"};
  for (const std::string& name : kept) folder.Write(name, "half");
  // The leftover is a link to a file that must stay, so removing it has to take the link and not
  // what it leads to.
  std::filesystem::create_symlink(folder.Path(kept[0]), folder.Path(dead));
  folder.Write(forerunner, "half");
  ASSERT_EQ(kernel::ReplaceFile(folder.Path("zel.ini"), "new"), 0);
  for (const std::string& name : {dead, forerunner}) {
    EXPECT_FALSE(std::filesystem::is_symlink(folder.Path(name)) || folder.Has(name)) << name;
  }
  for (const std::string& name : kept) EXPECT_TRUE(folder.Has(name)) << name;
}

TEST(File, IsReplacedAsAWholeOrNotAtAll) {
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", "old");
  std::filesystem::create_symlink(name, folder.Path("link.ini"));
  // Not what a new file usually gets, so the check below can tell whether the rights were carried
  // over.
  chmod(name.c_str(), 0640);
  {
    File holder = Open(name, kFileUpdate | kFileShareRead);
    EXPECT_EQ(InAnotherProgram([&] { return kernel::ReplaceFile(name, "new"); }), kFileInUse);
    EXPECT_EQ(KXFileDelete(name.c_str()), kFileInUse);
  }
  // A disk that fills up on the way.
  EXPECT_EQ(InAnotherProgram([&] {
              // Without this the signal would kill the child at the limit. Ignored, it lets the
              // write fail with an error, as on a full disk. The limit is set in a child because
              // it would hold for the rest of the process.
              std::signal(SIGXFSZ, SIG_IGN);
              const rlimit limit = {1000, 1000};
              setrlimit(RLIMIT_FSIZE, &limit);
              return kernel::ReplaceFile(name, std::string(2000, 'n'));
            }),
            kWriteFailed);
  EXPECT_EQ(folder.Read("zel.ini"), "old");

  EXPECT_EQ(kernel::ReplaceFile(folder.Path("link.ini"), "new"), 0);
  EXPECT_EQ(folder.Read("zel.ini"), "new");
  EXPECT_TRUE(std::filesystem::is_symlink(folder.Path("link.ini")));
  struct stat info = {};
  stat(name.c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0640u);
  // The file and the link: nothing that was written beside them remains, not even from the attempt
  // that failed half way.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 2);
  EXPECT_EQ(kernel::ReplaceFile("NUL", "new"), kCannotCreate);  // the null device stays
  EXPECT_EQ(KXFileDelete("NUL"), kFileInUse);
  EXPECT_EQ(KXFileDelete(name.c_str()), 0);
  EXPECT_EQ(KXFileDelete(name.c_str()), kFileNotFound);
}

TEST(File, IsTheOldOrTheNewOneWheneverItsWriterIsKilled) {
  // Different letters and lengths, so that a mixture, a cut or an empty file equals neither text.
  const std::string old_text(5000, 'o'), new_text(3000, 'n');
  TestFolder folder;
  const std::string name = folder.Path("zel.ini");
  auto replace = [&] { return kernel::ReplaceFile(name, new_text); };
  // This way holds the file without a share flag all along, so the replacement has to get by with
  // a handle that is already open.
  auto replace_open = [&] {
    File file = Open(name, kFileUpdate);
    return kernel::ReplaceOpenFile(name, new_text, kFileUpdate, &file);
  };
  for (const std::function<KXStatus()>& way :
       {std::function<KXStatus()>(replace), {replace_open}}) {
    folder.Write("zel.ini", old_text);
    int steps = 0;
    StopAtEveryStep(way, [&] {
      ++steps;
      const std::string text = folder.Read("zel.ini");
      EXPECT_TRUE(text == old_text || text == new_text) << "step " << steps << ": " << text.size();
    });
    // Guards against a watch that saw next to nothing: more than 20 stops are more than ten system
    // calls.
    EXPECT_GT(steps, 20);
    EXPECT_EQ(folder.Read("zel.ini"), new_text);
  }
}

TEST(File, AnOpenFileThatIsReplacedStillKeepsOthersOut) {
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", "old");
  File file = Open(name, kFileUpdate);
  ASSERT_EQ(kernel::ReplaceOpenFile(name, "new", kFileUpdate, &file), 0);
  // The second time starts from the handle that the first one put into `file`, which must serve as
  // well as the original.
  ASSERT_EQ(kernel::ReplaceOpenFile(name, "newer", kFileUpdate, &file), 0);
  // Asks for as little as possible and is still refused, since the new file is held without a
  // share flag as the old one was.
  Open(name, kFileShareAll, kFileInUse);
  std::string text;
  EXPECT_EQ(kernel::ReadWholeFile(file.Get(), &text), 0);
  EXPECT_EQ(text, "newer");
  file = File();
  EXPECT_EQ(folder.Read("zel.ini"), "newer");
}

TEST(File, IsReplacedUnderTheLongestNameAndBehindALinkToAMissingFile) {
  TestFolder folder;
  // One byte and then two for each further character: 1 + 2 * 127 is exactly the 255 of NAME_MAX.
  // A name for the file beside it cannot be made by adding to this one.
  std::string longest = "x";
  while (longest.size() < NAME_MAX) longest += "\u00e9";
  const std::string missing = folder.Path("missing.ini"), link = folder.Path("link.ini");
  // A relative target counts from the folder of the link, not from the current directory.
  std::filesystem::create_symlink("missing.ini", link);
  EXPECT_EQ(kernel::ReplaceFile(link, "new"), 0);
  EXPECT_EQ(folder.Read("missing.ini"), "new");

  std::filesystem::remove(link);
  std::filesystem::create_symlink("not mounted/zel.ini", link);
  EXPECT_EQ(kernel::ReplaceFile(link, "new"), kDirectoryNotFound);
  // A failure must not leave a plain file where the link was.
  EXPECT_TRUE(std::filesystem::is_symlink(link));

  // The first round creates the file and the second replaces it.
  for (const char* text : {"new", "newer"}) {
    EXPECT_EQ(kernel::ReplaceFile(kernel::DocumentPath(folder.Path(longest)), text), 0);
    EXPECT_EQ(folder.Read(longest), text);
  }
}

// Colleagues who share a file through their group must not lock each other out by saving it.
TEST(File, StaysWithItsGroupWhenAColleagueReplacesIt) {
  if (geteuid() != 0) GTEST_SKIP() << "only the administrator can act as two people";
  constexpr gid_t kTeam = 54321;
  constexpr uid_t kOwner = 54322, kColleague = 54323;
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", "old");
  ASSERT_EQ(chmod(folder.Path().c_str(), 0777), 0);
  ASSERT_EQ(chown(name.c_str(), kOwner, kTeam), 0);
  ASSERT_EQ(chmod(name.c_str(), 0660), 0);
  EXPECT_EQ(InAnotherProgram([&]() -> KXStatus {
              // The user is changed last, because the right to change groups goes with it. The
              // team is only an additional group, so a new file would normally get the group
              // kColleague and shut the team out. None of this can be undone, hence the child
              // process.
              const bool is_colleague =
                  setgroups(1, &kTeam) == 0 && setgid(kColleague) == 0 && setuid(kColleague) == 0;
              return is_colleague ? kernel::ReplaceFile(name, "new") : kNotPossible;
            }),
            0);
  struct stat info = {};
  stat(name.c_str(), &info);
  EXPECT_EQ(folder.Read("zel.ini"), "new");
  EXPECT_EQ(info.st_gid, kTeam);
  EXPECT_EQ(info.st_mode & 0777, 0660u);
}

TEST(File, TakesNoAccessListFromItsFolderWhenItIsReplaced) {
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", "old");
  ASSERT_EQ(chmod(name.c_str(), 0660), 0);
  // The version, then a tag, rights and a person or group each: the owner, user 54322, the group,
  // the mask and all others.
  constexpr uint16_t kNobody = 0xFFFF;
  constexpr uint16_t kForNewFiles[] = {2,       0,       1,    7, kNobody, kNobody, 2,    6,
                                       54322,   0,       4,    4, kNobody, kNobody, 0x10, 6,
                                       kNobody, kNobody, 0x20, 0, kNobody, kNobody};
  // Set after zel.ini was written, so that only files made from now on inherit the list, such as
  // the one that ReplaceFile writes.
  if (setxattr(folder.Path().c_str(), "system.posix_acl_default", kForNewFiles, sizeof kForNewFiles,
               0) != 0) {
    GTEST_SKIP() << "no access lists on this disk";
  }
  EXPECT_EQ(kernel::ReplaceFile(name, "new"), 0);
  // The mode alone would not tell: with a list its middle digit shows the mask, which is 6 here as
  // well, so 0660 could hide the extra person.
  EXPECT_EQ(getxattr(name.c_str(), "system.posix_acl_access", nullptr, 0), -1);
  struct stat info = {};
  stat(name.c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0660u);
}

// Two programs that save, change and read one file must neither refuse each other nor mix.
TEST(FileThreads, ReadersSeeWholeFilesWhileOthersReplaceThem) {
  TestFolder folder;
  const std::string name = folder.Write("zel.ini", std::string(5000, 'a'));
  auto replace = [&](char content) {
    for (int i = 0; i < 50; ++i)
      EXPECT_EQ(kernel::ReplaceFile(name, std::string(5000, content)), 0);
  };
  std::thread first(replace, 'a'), second(replace, 'b');
  std::string text(5000, 0);
  for (int i = 0; i < 500; ++i) {
    // Shares everything, so the reader does not stand in the way of the writers. A file renamed
    // over this one leaves the open handle with the old content, and the 5000 bytes come from one
    // version.
    File file = Open(name, kFileShareAll);
    ASSERT_EQ(KXFileRead(file.Get(), text.data(), text.size()), 0);
    // Each version consists of one letter, so a second letter would mean that two were mixed.
    ASSERT_EQ(text, std::string(5000, text[0]));
  }
  first.join();
  second.join();
}

TEST(File, DataFilesSayTheirReleaseAndMustShareIt) {
  TestFolder folder;
  auto write = [&](const char* name, const std::string& settings) {
    std::string content(100, '.');
    // The block goes at the very end and is told how many bytes stand before it, 100 here.
    return folder.Write(name, content + KXMakeSettingsBlock(settings, content.size()));
  };
  const std::string first =
      write("GBR.dts", "[KXDefault]\nDate=15/03/2006 Release 2\n[GBR]\nA=1\n");
  // Differs from the first only in capitals, which do not make it another release.
  const std::string same = write("FRA.dts", "[KXDefault]\nDate=15/03/2006 RELEASE 2\n");
  const std::string other = write("USA.dts", "[KXDefault]\nDate=16/03/2006\n");
  const std::string none = write("NLD.dts", "[KXDefault]\nDate=\n");
  constexpr uint32_t kBoth = kFileCheckDate | kFileLoadSettings;

  KXDataVersionReset();
  // A file without a date is refused and must not set the release for those that follow.
  Open(none, kBoth, kDataDateWrong);
  EXPECT_STREQ(KXDataVersionText(), "");
  // The file closes at once, but its release and settings stay in force for the process.
  Open(first, kBoth);
  EXPECT_STREQ(KXDataVersionText(), "15 March 2006 (Release 2)");
  EXPECT_EQ(KXKernelIniGetLong("GBR", "A", 0), 1);
  Open(other, kBoth, kDataDateWrong);
  EXPECT_EQ(KXKernelIniGetLong("GBR", "A", 0), 1);  // the refused file's settings never showed
  KXKernelIniClose();
  EXPECT_EQ(KXKernelIniGetLong("GBR", "A", 0), 0);
  // Closing the settings has not forgotten the release, and this file agrees with it.
  Open(same, kFileCheckDate);

  KXFileHandle handle;
  KXDataFileInfo info;
  // Without kFileCheckDate the other release is no obstacle, though `info` still makes the call
  // read the block.
  ASSERT_EQ(KXFileOpen(nullptr, folder.Path().c_str(), "usa", "!dts", 0, &handle, &info), 0);
  File file(handle);
  EXPECT_EQ(info.date, (KXDate{16, 3, 2006}));
  EXPECT_EQ(info.full_name, folder.Path("usa.dts"));
  // Reading the block at the end must leave the caller at the start.
  EXPECT_EQ(KXFileTell(handle), 0u);
  Open(folder.Write("bad.dts", std::string(100, '.')), kBoth, kDataFileDamaged);
  KXDataVersionReset();
}

}  // namespace
