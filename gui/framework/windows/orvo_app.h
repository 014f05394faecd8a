// What a desktop program derives its application object from: the start and stop of the kernel with
// the forms extensions, the splash, and the commands of the Help menu. One a process, made inside
// gui::RunProgram.
#pragma once

#include <QObject>
#include <memory>
#include <string>

#include "kernel/types.h"

class CIniFile;
class CSplashDlg;
class QWidget;

namespace gui {

struct Product {
  const char* name;
  const char* version;
  const char* revision;
  const char* configuration_file;
  uint32_t start_flags;
};

// The details are those for support: versions, files and directories.
void ShowAboutBox(QWidget* parent, bool with_details);
void OpenWebsite(QWidget* parent);
void OpenSupportSite(QWidget* parent, bool with_customer);

}  // namespace gui

class COrvoApp : public QObject {
 public:
  COrvoApp();
  ~COrvoApp() override;

  // The program's own codes. Any thread may ask. Above 0 for a warning; empty for a code of others.
  virtual uint16_t IsWarningCode(KXStatus /*code*/) const { return 0; }
  virtual std::string GetErrorText(KXStatus /*code*/) const { return {}; }

  // An empty section stands for the kernel's default.
  [[nodiscard]] KXStatus StartAsApp(const gui::Product& product, int argc, char** argv,
                                    const char* section = "");
  [[nodiscard]] KXStatus StartAsDll(const gui::Product& product, const char* section = "");
  // The starts do this themselves; a splash that is shown before them needs it earlier.
  void SetProductInfo(const gui::Product& product);
  void StopKernel();

  // The configuration file that the kernel found. Throws COrvoException.
  CIniFile& OpenIniFile(bool read_only);

  // The splash goes by itself as soon as the program's event loop runs.
  void ShowSplash();
  void SetSplashStatus(const std::string& text);
  void SetSplashMessage(const std::string& text);
  void CloseSplash();

 private:
  [[nodiscard]] KXStatus StartLibraries();

  std::unique_ptr<CSplashDlg> splash_;
  std::unique_ptr<CIniFile> ini_file_;
  bool started_as_library_ = false;
  uint32_t start_flags_ = 0;
};
