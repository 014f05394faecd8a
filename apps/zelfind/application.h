// The capture program from its start to its end.
#pragma once

#include <functional>
#include <memory>

#include "gui/framework/windows/orvo_app.h"

class CStatusManager;
class CZimDlg;

// Starts and stops the engine side.
class CZimCore {
 public:
  CZimCore();
  ~CZimCore();

  // After a warning the program can work all the same. `show_wait` is told what the start waits
  // for.
  [[nodiscard]] KXStatus Start(std::function<void(const std::string& what)> show_wait = {});
  void Stop();
  CStatusManager& Manager() { return *manager_; }

 private:
  std::unique_ptr<CStatusManager> manager_;
};

class CZimV4App : public COrvoApp {
 public:
  static const gui::Product kProduct;

  // `work` stands for the program's life with its window, which is Qt's event loop but in tests.
  [[nodiscard]] KXStatus Run(int argc, char** argv, const std::function<void(CZimDlg&)>& work);

  uint16_t IsWarningCode(KXStatus code) const override;
  std::string GetErrorText(KXStatus code) const override;

 private:
  [[nodiscard]] KXStatus RunWindow(const std::function<void(CZimDlg&)>& work);

  CZimCore core_;
};
