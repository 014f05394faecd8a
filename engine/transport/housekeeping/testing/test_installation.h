// A small installation in a folder of its own, with a started kernel, for tests of everything that
// works with installed data. Only tests include this.
//
//   TestInstallation installation;
//   EXPECT_EQ(HKSInit(), 0);  // and the maps GBR, GBN, LPG and USA are there
//
// Its data files hold settings but no addresses. GBR is there in two releases, gbr1 (installed) and
// gbr2 (new).
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "kernel/files/settings_block.h"
#include "kernel/testing/test_kernel.h"

// The constructor only writes files and sets KXWSERVE; the caller starts housekeeping afterwards.
// The variable belongs to the process and the destructor removes it, so keep one installation
// alive at a time.
class TestInstallation {
 public:
  static constexpr std::string_view kRelease = "01/06/2026";
  static constexpr std::string_view kNewRelease = "01/09/2026";

  explicit TestInstallation(std::string_view kernel_settings = {}) : kernel(kernel_settings) {
    WriteBritishData("gbr1", kRelease);
    WriteBritishData("gbr2", kNewRelease);
    WriteDataFile("lp1/lp1.tpx", BaseSettings("LP1", kRelease, "Local premises"));
    // BaseSettings ends inside the section [USA], so ADSFiles and DPFiles become keys of that
    // section. They have to come before the sections of the companions.
    WriteDataFile("usa/usa.tpx", BaseSettings("USA", kRelease, "United States") +
                                     "ADSFiles=usanam\nDPFiles=usadpv\n" +
                                     Section("USANAM", "Residents", "Names") +
                                     Section("USADPV", "Delivery points"));
    for (const char* companion : {"usanam.ads", "usadpv.dap"}) {
      WriteDataFile(std::string("usa/") + companion, Release(kRelease));
    }
    WriteDataFile("books/staff.abk", Release(kRelease));
    Configure(Configuration());
    setenv("KXWSERVE", folder.Path().c_str(), 1);
  }
  ~TestInstallation() { unsetenv("KXWSERVE"); }

  // Replaces kxwserve.ini; "DATA" in the text stands for the folder.
  void Configure(std::string text) const {
    const std::string& path = folder.Path();
    // The search goes on behind the inserted path, so a folder whose own path contains DATA is not
    // replaced again and the loop ends. DATA/gbr1 becomes the folder's path followed by /gbr1. The
    // match is by case, which leaves keys such as InstalledData alone.
    for (size_t at = 0; (at = text.find("DATA", at)) != std::string::npos; at += path.size()) {
      text.replace(at, 4, path);
    }
    folder.Write("kxwserve.ini", text);
  }

  // A data file with these settings behind its data.
  void WriteDataFile(const std::string& name, std::string_view settings,
                     std::string_view data = {}) const {
    // Names such as usa/usa.tpx lie in subdirectories that nothing else creates.
    std::filesystem::create_directories(std::filesystem::path(folder.Path(name)).parent_path());
    // The block is made with the number of data bytes that stand before it; here most files have
    // none, so it starts at 0.
    folder.Write(name, std::string(data) + KXMakeSettingsBlock(settings, data.size()));
  }

  // Parts of the settings of data files.
  static std::string Release(std::string_view date) {
    return "[KXDefault]\nDate=" + std::string(date) + "\n";
  }
  // The text ends without a new section header, so whatever the caller appends next still belongs
  // to this section.
  static std::string Section(std::string_view name, std::string_view description,
                             std::string_view contents = "Address") {
    std::string text = "[" + std::string(name) + "]\n";
    text.append("Identifier=").append(name).append("\nDescription=").append(description);
    return text.append("\nCopyright=Sample data\nContents=").append(contents).append("\n");
  }
  // Keys that follow belong to the section of the set.
  static std::string BaseSettings(std::string_view name, std::string_view date,
                                  std::string_view description) {
    // The order matters: Release opens [KXDefault], which takes Date and Section, and only then
    // does the header of the set follow. For GBR the result is [KXDefault] with Section=GBR, then
    // [GBR] with its keys and CoreCountry=GBR.
    return Release(date) + "Section=" + std::string(name) + "\n" + Section(name, description) +
           "CoreCountry=" + std::string(name) + "\n";
  }

  // The lists up to SynchroniseFiles are keys of [GBR]. Some entries are special cases: missing
  // has neither a file nor a section, gbrpse has a section but no file, and gbrsup has a file but
  // no section.
  static std::string BritishSettings(std::string_view date) {
    return BaseSettings("GBR", date, "United Kingdom sample") + R"(AllowedEngines=AllowVerification
+AllowBatch
DPFiles=gbrdem,gbrgrd,missing
SDPFiles=gbrsup
ADSFiles=gbrnam,gbrmps,gbrnyb,gbrold
KFXFiles=gbrtel
DSFiles=gbr:dts
AddressBooks=staff
PseudoDPSets=gbrpse
SynchroniseFiles=gbr:dts
)" + Section("GBRDEM", "Demo items") +
           Section("GBRGRD", "Grid references") + Section("GBRPSE", "Worked out items") +
           Section("GBRNAM", "Residents", "Names") +
           Section("GBRMPS", "Mailing preferences", "Suppression") +
           Section("GBRNYB", "Not yet built") + Section("GBROLD", "Of another release") +
           Section("GBRTEL", "Telephone numbers", "KeyFinder") + R"(
[Engine]
Setting=for clients too
[Engine.Server]
Setting=for the server alone
)";
  }

  // The entries nofile, badline and BAD are there to be skipped, which leaves the four maps GBR,
  // GBN, LPG and USA. The map LPG takes its base from the set LP1, so the name of a map and that
  // of its base can differ.
  static std::string Configuration() {
    return R"([KXDefault]
InstalledData=gbr,DATA/gbr1
+lp1,DATA/lp1
+usa,DATA/usa
+nofile,DATA/none
+badline
NewInstalledData=gbr,DATA/gbr2
AddressBookData=DATA/books
DataMappings=GBR,United Kingdom,GBR
+GBN,With names,GBRNAM+GBRMPS+GBR
+LPG,Local and national,LP1+GBR
+USA,United States,USA+USANAM
+BAD,Broken
044MappingNames=GBR,Great Britain
033MappingNames=GBR,Royaume-Uni
AddressLineCount=5
AddressLine1=W40,O11
AddressLine2=W40,P11,S11
AddressLine3=W40
AddressLine4=W30,L11
AddressLine5=W10,C11
[Letter]
CountryBase=GBR GBN
AddressLineCount=6
AddressLine1=TName,N11
AddressLine2=W30,O11
AddressLine3=W20,...,S11
AddressLine4=W30,L11
AddressLine5=W10,C11
AddressLine6=W20,GBRDEM.Units,GBRDEM.Area
[Merrow Batch Session]
DataMappings=MBS,Batch,GBR
)";
  }

  // Has to stand before folder, which refers to a member of it: members are initialized in the
  // order of their declaration.
  const TestKernel kernel;
  const TestFolder& folder = kernel.folder;

 private:
  void WriteBritishData(const std::string& directory, std::string_view date) const {
    WriteDataFile(directory + "/gbr.tpx", BritishSettings(date));
    for (const char* companion : {"gbr.dts", "gbrdem.dap", "gbrgrd.dap", "gbrsup.sdp", "gbrnam.ads",
                                  "gbrmps.ads", "gbrnyb.ads", "gbrtel.kfx"}) {
      WriteDataFile(directory + "/" + companion, Release(date));
    }
    // This date is that of neither release, so the file disagrees with its gbr.tpx in gbr1 and in
    // gbr2 alike.
    WriteDataFile(directory + "/gbrold.ads", Release("01/06/2025"));
  }
};
