// All that the wizard knows while it runs: the two files that it edits, what the user has chosen,
// and the lists that its pages show. The functions of this folder work on it and open no window.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "apps/zelpaste/logic/key_text.h"
#include "kernel/ini/ini.h"

// A data mapping of the installation.
struct LSTCountry {
  std::string name;
  std::string id;               // the prefix of its keys in every layout
  std::string descriptionFile;  // of its base set
  std::string code;             // of its base set
};

struct LSTPasteLine {
  uint32_t number = 0;      // from 1; 0 is no line
  bool converted = false;   // it pastes into a list box
  bool unsuitable = false;  // it holds anything but one element
  std::string text;
};

// What is typed in place of one output of a paste line.
struct LSTMapping {
  std::string output;  // may hold wildcards
  std::string keys;
  std::string entry;  // the one that the keys select; empty for keys of the user's own

  friend bool operator==(const LSTMapping&, const LSTMapping&) = default;
};

namespace zelpaste {

enum class Mode { kNoWizard = 0, kNew = 1, kConfigure = 2 };

// What the keys of some mappings were made for. So they tell which entry is meant, wherever that
// stands by now.
struct MadeFor {
  std::vector<std::string> entries;
  LSTTraversalKeys keys;
};

// The mappings of a paste line that have been set but not saved. Without lines they were deleted.
struct UnsavedKey {
  std::string layout;
  std::string country;  // its id
  uint32_t line = 0;
  std::vector<std::string> lines;

  bool IsOfSameLine(const UnsavedKey& other) const {
    return layout == other.layout && country == other.country && line == other.line;
  }
};

}  // namespace zelpaste

struct LSTState {
  // Keys are looked up in these only where they are named, never in [KXDefault] instead.
  KXIni server;
  KXIni serverAsRead;  // without the edits since
  KXIni own, ownAsRead;
  KXIni dataSetSettings;  // of the country; without a text when they could not be read
  std::string serverPath, ownPath;
  std::vector<zelpaste::UnsavedKey> unsaved;

  LSTCountry country;
  std::string layout;
  LSTPasteLine selectedLine;  // in the main form; none while a new line is set up
  LSTPasteLine wizardLine;
  zelpaste::Mode mode = zelpaste::Mode::kNoWizard;
  std::string pageTitle;

  // Stored mappings are read with the keys and contents that made them, and made anew with those of
  // the pages.
  LSTTraversalKeys storedKeys, workKeys;
  uint32_t storedContentsIndex = 0, contentsIndex = 0;
  std::vector<std::vector<std::string>> storedContents;  // all of them, as the wizard found them
  std::string addressLine;
  bool hasStoredAddressLine = false;

  // A list that would be empty holds one item that says so.
  std::vector<LSTCountry> ghCountryList;
  std::vector<std::string> ghLayoutList;
  bool hasCountries = false, hasLayouts = false;

  std::vector<LSTPasteLine> ghListPastelines;
  std::vector<LSTMapping> ghListMapping;     // unique, in the order of LSTCompareOutputs
  std::optional<zelpaste::MadeFor> madeFor;  // those; none before the wizard has come to them
  std::vector<std::string> ghOutputText;     // unique, by byte values
};

namespace zelpaste {

// A view for the keys with a prefix, which leaves the text's other readers as they are.
inline KXIni WithPrefix(KXIni ini, const std::string& prefix) {
  KXIniSetMode(ini, kIniNoDefault);
  KXIniSetKeyPrefix(ini, prefix.c_str());
  return ini;
}

// The keys of the chosen country in the server's file.
inline KXIni CountryKeys(const LSTState& state) {
  return WithPrefix(state.server, state.country.id);
}

inline std::string PasteConvertKey(uint32_t line) { return "PasteConvert" + std::to_string(line); }

}  // namespace zelpaste
