// The editor's model without windows, and a person who reads its messages. Only tests include this.
#pragma once

#include <signal.h>
#include <sys/resource.h>

#include <atomic>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/testing/test_installation.h"
#include "gui/framework/base/error_log.h"
#include "kernel/files/change_lock.h"
#include "kernel/program/start.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/text.h"
#include "kernel/thread.h"

namespace zelsetup {

// Each example address in each section of the text, by mapping, as the formatter gives them.
inline std::map<std::string, Lines> AllAddresses(const CCfgConfiguration& model,
                                                 const std::string& file) {
  const KXIni configuration = kernel::IniFromText(file);
  std::map<std::string, Lines> addresses;
  for (const auto& mapping : model.DataMaps()) {
    for (const std::string& section : kernel::IniSections(configuration)) {
      CCfgFormatter formatter;
      if (formatter.Load(*mapping, configuration, section, mapping->Name()) != 0) continue;
      for (int i = 1; i < formatter.GetExampleCount(); ++i) {
        UFElementData address;
        formatter.GetExampleAddress(i, address);
        formatter.FormatAddress(address, addresses[mapping->Name() + "/" + section]);
      }
    }
  }
  return addresses;
}

// While it lives, no file of this process grows beyond a few lines.
class FullDisk {
 public:
  FullDisk() {
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit full = {1000, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

 private:
  rlimit before_;
};

// Works on what KXWSERVE names, or on the servers of the settings, which are lines of KXDefault in
// the editor's own file. The kernel must have been started, as by a TestKernel.
class TestEditor {
 public:
  explicit TestEditor(const std::string& settings = {})
      : file_(folder_.Write("zelsetup.ini", "[KXDefault]\n" + settings)) {
    model.hooks.warn = [this](const std::string& message) { told.push_back(message); };
    model.hooks.confirm = [this](const std::string& question) {
      told.push_back(question);
      return says_yes;
    };
    presenter_before_ = gui::SetErrorPresenter([this](const gui::ErrorReport& report) {
      told.push_back(report.text);
      return gui::kDialogCancelled;
    });
  }
  ~TestEditor() {
    model.Shutdown();
    gui::SetErrorPresenter(presenter_before_);
  }

  KXStatus Open() { return model.Open(file_); }

  // Makes the layout and its mapping the current ones.
  KXLayout& Layout(const std::string& mapping, const std::string& name = "< Default >") {
    model.SetCurrentDataMap(model.FindDataMap(mapping));
    KXDataMap* const found = model.CurrentDataMap();
    model.SetCurrentLayout(found != nullptr ? found->FindLayout(name) : nullptr);
    if (model.CurrentLayout() == nullptr) throw std::out_of_range(mapping + " has no " + name);
    return *model.CurrentLayout();
  }

  // The first example address in the current layout: "12 High Street|Anytown|AB1 2CD".
  std::string Preview() {
    KXDataMap& mapping = *model.CurrentDataMap();
    model.CopyLayoutToPreview(*model.CurrentLayout());
    EXPECT_EQ(model.PreparePreview(), 0);
    UFElementData address;
    EXPECT_EQ(mapping.settings.formatter.GetExampleAddress(1, address), 0);
    Lines lines;
    EXPECT_EQ(mapping.preview_formatter.FormatAddress(address, lines), 0);
    return kernel::Join(lines, "|");
  }

  std::vector<std::string> told;  // questions, warnings and error dialogs
  bool says_yes = false;
  CCfgConfiguration model;

 private:
  const TestFolder folder_;
  const std::string file_;
  gui::ErrorPresenter presenter_before_;
};

// An installer writes key after key into the file while the editor saves again and again. Gives the
// keys that are missing at the end.
inline Lines KeysLostDuringSaves(const SampleCopy& copy, TestEditor& editor) {
  const std::string name = copy.folder.Path("kxwserve.ini");
  std::atomic<bool> is_over = false;
  Lines written;
  std::thread installer([&] {
    const KXThreadAttachment attached;
    while (!is_over) {
      // Longer than the editor pauses between two attempts at the lock.
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      const kernel::ChangeLock lock(name);
      if (lock.Status() != 0) continue;  // a slow save has kept it
      const KXIni file = kernel::IniFromText(copy.Text());
      written.push_back("Key" + std::to_string(written.size()));
      EXPECT_EQ(SectionKeys(file, "Installer").Set(written.back(), {"1"}), 0);
      KXIni view = file;
      EXPECT_EQ(KXIniSave(view, name.c_str()), 0);
    }
  });
  for (int i = 0; i < 8; ++i) {
    editor.Layout("GBR", "Orders").comment = std::to_string(i);
    EXPECT_EQ(editor.model.Save(), 0);
  }
  is_over = true;
  installer.join();

  std::erase_if(
      written, [&](const std::string& key) { return copy.Value("Installer", key.c_str()) == "1"; });
  return written;
}

}  // namespace zelsetup
