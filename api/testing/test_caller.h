// A caller of the exported functions, for tests: one instance, with texts as strings.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "api/zelcore.h"
#include "kernel/testing/test_folder.h"

namespace api {

using Texts = std::vector<std::string>;

// A configuration file with the section [Test]; the library is shut down when it goes.
class TestConfiguration {
 public:
  static constexpr const char* kSamples = "ProgDir=" ZEL_SAMPLE_DATA "\n";

  // The start text goes into [KXDefault] and the settings into [Test], where they may open further
  // sections of their own. A different start text replaces kSamples, so it has to repeat that
  // where the samples are still wanted.
  explicit TestConfiguration(const std::string& settings = {}, const std::string& start = kSamples)
      : file(folder.Write("test.ini", "[KXDefault]\n" + start + "HomeDir=" + folder.Path() +
                                          "\nLogFile=test\n[Test]\n" + settings)) {}
  // Runs before the members are destroyed, so the library is down before the folder object goes.
  // TestCaller does not close its handle, so this is also where the instances end.
  ~TestConfiguration() { KX_Shutdown(); }

  // Whole only after a shutdown.
  std::string Log() const { return folder.Read("test.log"); }

  // Has to stay in front of file: members are initialised in the order of their declaration, and
  // the value of file comes from folder.Write.
  const TestFolder folder;
  const std::string file;
};

// The calling thread's error history.
inline std::string Errors() {
  std::string errors;
  char line[1024];
  // Reads on until an index gives an error, as no count is asked for.
  for (int32_t i = 0; KXErrorHistory(0, i, line, sizeof line) == 0; ++i) {
    errors.append(line).append("\n");
  }
  return errors;
}

class TestCaller {
 public:
  explicit TestCaller(const TestConfiguration& configuration, const char* data = "GBR",
                      int32_t engine = KX_ENGINE_SINGLE_LINE) {
    // EXPECT, because gtest's ASSERT cannot be used in a constructor: a failed call is reported,
    // and the object exists all the same.
    EXPECT_EQ(KX_Open(configuration.file.c_str(), "Test", &handle_), 0) << Errors();
    EXPECT_EQ(KX_SetEngine(handle_, engine), 0);
    EXPECT_EQ(KX_SetActiveData(handle_, data), 0) << Errors();
  }
  operator int32_t() const { return handle_; }

  // The text that a function gives out, or its error as a number.
  template <typename Read>
  static std::string TextOf(Read read) {
    char text[1024];
    const int32_t status = read(text, static_cast<int32_t>(sizeof text));
    return status == 0 ? text : std::to_string(status);
  }

  // An error code comes back in place of the number, so a comparison with the expected value fails
  // and shows the code.
  int32_t Status(int32_t type) const {
    int32_t number = 0;
    const int32_t status = KX_GetSearchStatusDetail(handle_, type, &number, nullptr, 0);
    return status == 0 ? number : status;
  }
  int32_t State() const { return Status(KX_STATUS_STATE); }
  int32_t Option(int32_t option) const {
    int32_t value = 0;
    const int32_t status = KX_GetEngineOption(handle_, option, &value);
    return status == 0 ? value : status;
  }
  int32_t Flags(int32_t entry) const {
    int32_t flags = 0;
    EXPECT_EQ(KX_GetResult(handle_, entry, nullptr, 0, nullptr, &flags), 0);
    return flags;
  }
  std::string Detail(int32_t entry, int32_t type) const {
    return TextOf([&](char* text, int32_t room) {
      return KX_GetResultDetail(handle_, entry, type, nullptr, text, room);
    });
  }
  std::string ListMoniker() const {
    return TextOf([&](char* text, int32_t room) {
      return KX_GetSearchStatusDetail(handle_, KX_STATUS_MONIKER, nullptr, text, room);
    });
  }
  std::string Prompt(int32_t line = 0) const {
    return TextOf([&](char* text, int32_t room) {
      return KX_GetPrompt(handle_, line, text, room, nullptr, nullptr, 0);
    });
  }
  std::string ActiveData() const {
    return TextOf([&](char* text, int32_t room) { return KX_GetActiveData(handle_, text, room); });
  }
  std::string ActiveLayout() const {
    return TextOf(
        [&](char* text, int32_t room) { return KX_GetActiveLayout(handle_, text, room); });
  }

  Texts Entries() const {
    Texts entries;
    for (int32_t i = 0, size = Status(KX_STATUS_PICKLIST_SIZE); i < size; ++i) {
      entries.push_back(Detail(i, KX_DETAIL_TEXT));
    }
    return entries;
  }
  // The new pick list, or the error as its only entry.
  Texts Type(const std::string& text) const { return After(KX_Search(handle_, text.c_str())); }
  Texts StepIn(int32_t entry = 0) const { return After(KX_StepIn(handle_, entry)); }
  Texts Restore(const std::string& moniker, const char* text = "") const {
    return After(KX_SetStateFromSPM(handle_, moniker.c_str(), text));
  }

  // Each as "text" or "label=text".
  Texts Lines(int32_t entry = 0, const char* extra = "") const {
    int32_t count = 0;
    // KX_FormatResult must come first: it takes the entry and gives the number of lines that
    // KX_GetFormattedLine then reads.
    if (const int32_t status = KX_FormatResult(handle_, entry, extra, &count, nullptr)) {
      return {std::to_string(status)};
    }
    Texts lines;
    for (int32_t i = 0; i < count; ++i) {
      char text[1024], label[1024];
      EXPECT_EQ(KX_GetFormattedLine(handle_, i, text, 1024, label, 1024, nullptr), 0);
      // The label "No mail" with the text "Y" gives "No mail=Y". With an empty text the label and
      // "=" remain, and Find does not count such a line as empty.
      lines.push_back(*label != '\0' ? std::string(label) + "=" + text : text);
    }
    return lines;
  }
  // A whole search: the first entry's lines that are not empty, or the error.
  std::string Find(const std::string& text) const {
    // After an error the address is that number, and no line is added to it. The search is ended
    // in both cases, so KX_EndSearch must give 0 even after a search that failed.
    const int32_t status = KX_Search(handle_, text.c_str());
    std::string address = status == 0 ? "" : std::to_string(status);
    for (const std::string& line : status == 0 ? Lines() : Texts()) {
      if (!line.empty()) address += (address.empty() ? "" : "|") + line;
    }
    EXPECT_EQ(KX_EndSearch(handle_), 0);
    return address;
  }

 private:
  // The library call has already been made when this runs, as its status is the argument, so
  // Entries reads the list that the call left behind.
  Texts After(int32_t status) const {
    return status == 0 ? Entries() : Texts{std::to_string(status)};
  }

  int32_t handle_ = 0;
};

inline constexpr const char* kHighStreetSearch = "12 high street, anytown";
inline constexpr const char* kHighStreetAddress = "12 High Street|Anytown|AB1 2CD";

}  // namespace api
