// What a desktop program derives its application object from: the start and stop of the kernel with
// the forms extensions, the splash, and the commands of the Help menu. One a process, made inside
// gui::RunProgram.
#pragma once

#include <QObject>
#include <memory>
#include <string>

#include "kernel/types.h"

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

// Prints what -HELP or -VERSION asks for, which needs no display. False when neither does.
bool AnswersOnConsole(const Product& product, int argc, char** argv);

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
  virtual std::string GetErrorText(KXStatus code) const = 0;

  // An empty section stands for the kernel's default.
  [[nodiscard]] KXStatus StartAsApp(const gui::Product& product, int argc, char** argv,
                                    const char* section = "");
  // The starts do this themselves; a splash that is shown before them needs it earlier.
  void SetProductInfo(const gui::Product& product);
  void StopKernel();

  // The splash goes by itself as soon as the program's event loop runs.
  void ShowSplash();
  void SetSplashStatus(const std::string& text);
  void CloseSplash();

 private:
  [[nodiscard]] KXStatus StartLibraries();

  std::unique_ptr<CSplashDlg> splash_;
  uint32_t start_flags_ = 0;
};
