// What all forms of the program share, and the ways into them.
#pragma once

#include <map>

#include "apps/zelpaste/logic/state.h"
#include "apps/zelpaste/pages/help.h"

namespace zelpaste {

struct Session {
  LSTState state;
  HelpForm help;
  std::string import_file;  // offered again by the next import
  // What was checked on each page of the wizard when it was left, so that Next leads where Back
  // came from.
  std::map<std::string, ControlId> choices = {};
};

inline constexpr char kUnsuitableTitle[] = "Unsuitable paste line";
inline constexpr char kUnsuitableText[] =
    "This paste line is unsuitable for listbox pasting.\n\n"
    "This may be due to an <auto>, [...] or <addenza>\n"
    "objects, or multiple fixed objects.";

}  // namespace zelpaste

[[nodiscard]] KXStatus LSTRunMainForm(zelpaste::Session& session);

// The caller has set mode, pageTitle and selectedLine. Errors are shown here.
void LSTRunWizard(zelpaste::Session& session);
