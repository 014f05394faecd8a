// A program of forms for tests on a real display: a field, OK, a button that asks for a value in a
// dialog, and Exit. It writes a line to standard output for all that happens.
#include <cstdio>
#include <string>

#include "apps/forms/forms.h"
#include "kernel/error.h"
#include "kernel/program/start.h"

namespace {

enum : forms::ControlId { kField = 1, kMore, kExit };

void Say(const std::string& line) {
  std::puts(line.c_str());
  std::fflush(stdout);
}

void AskForMore() {
  char answer[40] = "";
  if (KXGetInputHook()("More", "More:", "", answer, sizeof answer) == 1)
    Say("more " + std::string(answer));
}

int32_t OnEvent(FormHandle form, forms::ControlId control, forms::Event event, intptr_t) {
  if (event == forms::kRunStarted) Say("started");
  if (event == forms::kMinimised) Say("minimised");
  if (event == forms::kRestored) Say("restored");
  if (event == forms::kRunResult) Say("result " + forms::TextOf(form, kField));
  if (event != forms::kPressed) return 0;

  if (control == kMore) AskForMore();
  if (control == kExit) forms::ReleaseFocus();
  return control == forms::kOk ? forms::kOk : 0;
}

int32_t RunMainForm() {
  const forms::Level level;
  FormHandle form = FRMCreateForm(forms::kMainForm | forms::kCentred, 0, 0, 2, 38, "Main", OnEvent);
  RETURN_IF_ERROR(FRMAddEdit(form, kField, 0, 0, 0, 38, 40));
  RETURN_IF_ERROR(FRMAddButton(form, kMore, 0, 1, 0, 12, "&More..."));
  RETURN_IF_ERROR(FRMAddButton(form, forms::kOk, forms::kEnterButton, 1, 13, 12, "OK"));
  RETURN_IF_ERROR(FRMAddButton(form, kExit, 0, 1, 26, 12, "E&xit"));
  return FRMRunForm(form);
}

}  // namespace

int main(int argc, char** argv) {
  KXStatus status = FRMStartApp("formstest", "1.00", "(1)",
                                kStartIniOptional | kStartIgnoreEnvironment, argc, argv, nullptr);
  if (status == 0) status = RunMainForm();
  FRMStopApp(status);
  return status < 0 ? 1 : 0;
}
