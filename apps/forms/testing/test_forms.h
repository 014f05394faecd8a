// The started library with a person in front of it, for the library's own tests.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

#include "apps/forms/testing/form_user.h"
#include "kernel/list.h"
#include "kernel/testing/test_kernel.h"

class TestForms {
 public:
  // The settings are lines of the kernel's configuration.
  explicit TestForms(std::string_view settings = {}, FormUser::Look look = FormUser::Look::kLight)
      : user(look), kernel(settings) {
    EXPECT_EQ(0, FRMInitialise());
  }
  ~TestForms() { FRMTerminate(); }

  // Its events are recorded, and then given to `react`. Without that, OK ends the run.
  FormHandle NewForm(uint32_t style = forms::kDialog, const char* title = "Page", int rows = 12) {
    return FRMCreateForm(
        style, 3, 3, rows, 60, title,
        [this](FormHandle form, forms::ControlId control, forms::Event event, intptr_t parameter) {
          Record(control, event);
          if (react) return react(form, control, event, parameter);
          return event == forms::kPressed && control == forms::kOk ? 1024 : 0;
        });
  }
  int32_t Run(FormHandle form, const std::function<void()>& script,
              forms::ControlId first = forms::kFirstControl) {
    return user.Run([&] { return FRMRunForm(form, first); }, script);
  }

  // Those since the last call, as "4102:7 4116"; the ones that painting causes are left out.
  std::string Events() { return std::exchange(events_, {}); }

  FormUser user;
  const TestKernel kernel;
  FormEventProc react;

 private:
  void Record(forms::ControlId control, forms::Event event) {
    if (event == forms::kHighlightQuery || event == forms::kListShown) return;
    events_ += (events_.empty() ? "" : " ") + std::to_string(event);
    if (control != forms::kNoControl) events_ += ":" + std::to_string(control);
  }

  std::string events_;
};

inline kernel::List TextList(const std::vector<std::string>& texts) {
  return kernel::List(kernel::NewTextList(texts));
}
