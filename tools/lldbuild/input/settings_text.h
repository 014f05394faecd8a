// The settings block of a data set, put together from files and from the lines of its input. The
// values are not looked at here: settings_check.h has the engine read them.
#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kernel/text/text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

class SettingsText {
 public:
  // The lines up to the next block. Single keys take the place of those read before, stand beside
  // them, or add to them:
  //   Key+=row         a further row
  //   Rule|=condition  the rule holds with this condition too
  //   Rule&=condition  the rule holds only with this condition
  // Keys below "[Variation1,Variation2]" go to both sections. A line that the engine would pass
  // over without a word is refused. Before the first section may stand the files of the folder that
  // the lines build on:
  //   Include=english.ini french_words.ini
  void Read(InputFile& input, const std::filesystem::path& folder);
  // A file of such lines, unless it has been read already.
  void ReadFile(InputFile& input, const std::filesystem::path& folder, std::string_view name);

  void Set(std::string_view section, std::string_view key, std::string_view value);
  // Empty when the key is absent.
  std::string Value(std::string_view section, std::string_view key) const;
  // Adds to [Words] the states or provinces that some countries list elsewhere.
  void AddRegions();
  std::string Text() const;

  bool HasSection(std::string_view name) const;
  std::vector<std::string> SectionNames() const;
  std::vector<std::string> KeyNames(std::string_view section) const;
  // The error at the line of the key. What is missing is said to be, where it was expected.
  InputError ErrorAt(std::string_view section, std::string_view key, std::string_view what) const;

 private:
  // In the order in which the names came.
  template <typename Entry>
  struct Named {
    std::vector<Entry> entries;
    std::unordered_map<std::string, size_t, kernel::HashNoCase, kernel::SameNoCase> places;

    const Entry* Find(std::string_view name) const {
      auto place = places.find(name);
      return place != places.end() ? &entries[place->second] : nullptr;
    }
    Entry& FindOrAdd(std::string_view name);
  };
  struct Key {
    std::string name;
    std::string value = {};  // with its further lines
    unsigned source = 0;     // the call of Read that gave it
    std::string place = {};  // the file and line
  };
  struct Section {
    std::string name;
    std::string place = {};  // where it began first
    Named<Key> keys = {};
  };

  Key& KeyOf(std::string_view section, std::string_view key);
  void ReadIncluded(InputFile& input, const std::filesystem::path& folder);
  std::string ReadKey(std::string_view line, const std::vector<std::string>& sections,
                      const std::string& place);

  Named<Section> sections_;
  std::set<std::filesystem::path> files_;  // that have been read
  unsigned sources_ = 0;
  std::string place_;  // where the last one began
};

}  // namespace lldbuild
