// What the files of the forms library share: the forms, the levels, the settings, and Qt once it is
// needed. Programs do not include this.
#pragma once

#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "apps/forms/form.h"

namespace forms {

struct Settings {
  uint32_t output_history = 500;
  bool confirm_create = true, confirm_overwrite = true;
  bool common_dialogs = true;
  bool minimise_on_top = false;
  Cells input_form = {15, 5, 0, 0};
  std::string default_font, fixed_font;  // empty: the desktop's
  std::string picture_folder;
};

struct Library {
  uint32_t started_at = 0;  // the kernel's start count; 0 while not started
  std::thread::id thread;
  Settings settings;

  std::vector<std::unique_ptr<Form>> forms;  // oldest first
  // A callback may destroy a form that its callers are still at work on, so the records and their
  // hidden windows stay until the outermost run next waits.
  std::vector<std::unique_ptr<Form>> destroyed;
  // For each level above the first, the form that its forms stand over; it may be null.
  std::vector<Form*> owners;
  bool in_system_dialog = false;

  int Level() const { return static_cast<int>(owners.size()) + 1; }
  Form* Owner() const { return owners.empty() ? nullptr : owners.back(); }
};
Library& TheLibrary();

// Whether a window could be shown. Asking does not start Qt.
bool HasDisplay();

}  // namespace forms
