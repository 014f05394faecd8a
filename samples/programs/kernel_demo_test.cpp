// Runs the demonstration in a fresh folder, as a person would, and looks at what it leaves there.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "kernel/files/file.h"
#include "kernel/testing/test_folder.h"
#include "samples/programs/kernel_demo_files.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class KernelDemoThreads : public testing::Test {
 protected:
  KernelDemoThreads() {
    for (const samples::DemoFile& file : samples::KernelDemoFiles()) {
      folder_.Write(file.name, file.content);
    }
  }
  // True when every step went well. The output is what the person saw.
  bool Run() {
    std::string command = "cd '" + folder_.Path() + "' && '" KERNEL_DEMO "'";
    for (const char* argument : samples::kKernelDemoArguments) {
      command += std::string(" ") + argument;
    }
    int status = std::system((command + " > output 2>&1").c_str());
    output_ = folder_.Read("output");
    return status == 0;
  }

  TestFolder folder_;
  std::string output_;
};

TEST_F(KernelDemoThreads, EveryStepShowsItsResultAndLeavesItsFiles) {
  const std::string settings = folder_.Read("kxdemo.ini");
  ASSERT_TRUE(Run()) << output_;
  for (const char* step : {
           "Start\n"
           "  plain argument       first.txt\n"
           "  section              Demo\n"
           "  language             33\n",

           "  in this language     Rue non trouvée\n"
           "  in English           Street not found\n"
           "  second thread        > Rue non trouvée (Abbey Road)\n"
           "  all threads          > Rue non trouvée (Abbey Road)\n"
           "  all threads          > Rue non trouvée (Baker Street)\n"
           "  first thread         > Rue non trouvée (Baker Street)\n\n",

           "  033, mode 0          Name=Démo, LogFile=(none)\n"
           "  033, mode 4          Name=Démo, LogFile=demo\n"
           "  server               KXLOCAL:\n"
           "  server               KXTCPIP:host:1234\n"
           "  after saving         KXLOCAL:\n"
           "  after saving         KXTCPIP:host:1234\n"
           "  after saving         KXTCPIP:spare:1234\n\n",

           "  country              United Kingdom\n"
           "  data of              15 mars 2006 (Release 2)\n",

           "  threads served       8\n"
           "  made, destroyed      1, 1\n",

           " 1 Searching on: 221b Baker Street\n"
           "  in the file itself   not to be found\n",

           "System information\n"
           "  Program:             kernel_demo\n",

           "Once more, without options\n"
           "  section              KXDefault\n",
       }) {
    EXPECT_THAT(output_, HasSubstr(step));
  }

  const std::string log = folder_.Read("demo.log");
  EXPECT_THAT(log, HasSubstr("> Rue non trouv\351e (Baker Street)\n"));
  EXPECT_THAT(log, HasSubstr("> Rue non trouv\351e (Abbey Road)\n"));
  EXPECT_THAT(log, HasSubstr("Data file opened: United Kingdom\n"));
  EXPECT_THAT(folder_.Read("api.log"), HasSubstr("! Function: KXSystemInfo\n!     Line -> 0\n"));

  std::string expected = settings;
  const std::string last_server = "+KXTCPIP:host:1234\r\n";
  expected.insert(expected.find(last_server) + last_server.size(), "+KXTCPIP:spare:1234\r\n");
  EXPECT_EQ(folder_.Read("kxdemo.ini"), expected);

  EXPECT_THAT(folder_.Read("kxelg.enc"), Not(HasSubstr("Baker Street")));
  EXPECT_THAT(folder_.Read("kxelg.enc"), testing::StartsWith("KXELG001"));
}

TEST_F(KernelDemoThreads, SettingsHeldByAnotherProgramStayAsTheyAre) {
  const std::string settings = folder_.Read("kxdemo.ini");
  KXFileHandle handle;
  ASSERT_EQ(0, KXFileOpen(nullptr, nullptr, folder_.Path("kxdemo.ini").c_str(), nullptr,
                          kFileShareRead, &handle));
  kernel::File held(handle);
  EXPECT_FALSE(Run());
  EXPECT_THAT(output_, HasSubstr("File is in use or access is denied"));
  EXPECT_EQ(folder_.Read("kxdemo.ini"), settings);
}

}  // namespace
