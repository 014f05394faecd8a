// The test installation with real extra data for GBR, and servers that answer for it. Only tests
// include this.
//
//   GBRDEM  of the base set: the file of test_set_file.h
//   GBRGRD  of the base set, but its file is no set file
//   GBRPSE  of the base set, without a file
//   GBRSUP  a suppression set of the base set, with the records of GBRDEM
//   GBRPRF  of the suppression data GBRMPS, with the records of GBRDEM
//   GBRSRC  what the engines say of matches in GBRNYB
#pragma once

#include <string>

#include "engine/format/addenza/addenza_server.h"
#include "engine/format/addenza/testing/test_set_file.h"
#include "engine/transport/housekeeping/housekeeping_server.h"
#include "engine/transport/housekeeping/testing/test_installation.h"

class TestAddenzaServer {
 public:
  explicit TestAddenzaServer(std::string address = "KXLOCAL:") : address_(std::move(address)) {
    std::string settings = TestInstallation::BritishSettings(TestInstallation::kRelease);
    const auto add = [&](const std::string& section, const char* keys) {
      settings.insert(settings.find("[" + section + "]\n") + section.size() + 3, keys);
    };
    add("GBRDEM",
        "DPFieldCount=3\nDPField1=NAME:Homes\n+GROUP:Size\nDPField2=NAME:Kind\n"
        "DPField3=NAME:Finished\n");
    add("GBRMPS", "DPFiles=gbrprf\n");
    add("GBRNYB", "EngineDPSets=GBRSRC\n");
    settings += TestInstallation::Section("GBRPRF", "Preferences") +
                "DPSetName=Wishes\nDPFieldCount=1\nDPField1=NAME:Homes\n"
                "[GBRSRC]\nDPSetName=Source\nDPADSSet=NYB\nDPFieldCount=1\n"
                "DPField1=NAME:Engine\n+CODE:ENG\n+MAXLEN:20\n+ATTR:2\n+FORMAT:x\n";
    installation.WriteDataFile("gbr1/gbr.tpx", settings);
    WriteSet("gbrdem.dap", "GBRDEM");
    WriteSet("gbrprf.dap", "GBRPRF");
    WriteSet("gbrsup.sdp", "GBRSUP");

    COMOpenEndPoint open{.address = address_, .in_callers_thread = address_ == "KXLOCAL:"};
    EXPECT_EQ(COMDispatch(open), 0);
    end_point_ = std::move(open.end_point);
    EXPECT_EQ(HKGInit(*end_point_), 0);
    EXPECT_EQ(DS2RegisterServer(*end_point_), 0);
  }

  transport::OwnedConnection Connect() const {
    COMConnect connect{.address = address_};
    EXPECT_EQ(COMDispatch(connect), 0);
    return std::move(connect.connection);
  }

  const TestInstallation installation;

 private:
  void WriteSet(const std::string& file, const char* code) const {
    const std::vector<uint8_t> bytes = addenza::TestSetFile();
    std::string data(bytes.begin(), bytes.end());
    data.replace(data.find("GBRDEM"), 6, code);
    installation.WriteDataFile("gbr1/" + file,
                               TestInstallation::Release(TestInstallation::kRelease), data);
  }

  const std::string address_;
  transport::OwnedEndPoint end_point_;
};
