// The configuration editor from its start to its end.
#pragma once

#include <functional>
#include <memory>

#include "gui/framework/windows/orvo_app.h"

class CCfgConfiguration;
class CMainFrame;

class CSplitApp : public COrvoApp {
 public:
  static const gui::Product kProduct;

  CSplitApp();
  ~CSplitApp() override;

  // `work` stands for the program's life with its window, which is Qt's event loop but in tests.
  [[nodiscard]] KXStatus Run(int argc, char** argv, const std::function<void(CMainFrame&)>& work);

  std::string GetErrorText(KXStatus code) const override;

 private:
  // Both throw COrvoException.
  void StartEditor(int argc, char** argv);
  void RunWindow(const std::function<void(CMainFrame&)>& work);
  void CloseConfiguration();

  std::unique_ptr<CCfgConfiguration> configuration_;
};
