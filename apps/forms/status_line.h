// The line at the foot of a form: quiet for hints, a banner with an icon for warnings and
// questions.
#pragma once

#include <QLabel>

#include "apps/forms/form.h"

namespace forms {

class StatusLine : public QLabel {
 public:
  explicit StatusLine(QWidget* window);

  int Height() const;
  void Set(uint16_t kind, const QString& status);
  bool IsBanner() const;

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  uint16_t kind_ = kPlainStatus;
};

// The program is about to wait: plain texts may replace a lasting one from now on.
void ReleaseLastingStatus();

// While this lives, a banner on the form counts as lasting.
class StatusKept {
 public:
  explicit StatusKept(const Form& form);
  ~StatusKept();
  StatusKept(const StatusKept&) = delete;
  StatusKept& operator=(const StatusKept&) = delete;

 private:
  const Form* const holder_before_;
};

}  // namespace forms
