// The text behind a KXIni, kept as the lines of its file: what nobody edits is written back as it
// was. Keys and sections are found through indexes; of equal ones the first counts. Only ini.cpp
// needs this; everybody else reads and writes through a KXIni.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "kernel/ini/ini_lines.h"
#include "kernel/ini/section_values.h"
#include "kernel/text/text.h"

namespace kernel {

class IniText {
 public:
  static constexpr uint32_t kNone = UINT32_MAX;

  explicit IniText(std::string_view text) : sections_(1) { Append(text); }
  // Takes no time to speak of, however long the text is.
  explicit IniText(IniText& original);

  // Held by the callers of everything below, alone by those who change something.
  std::shared_mutex lock;
  // What IniFingerprint has found, or 0. Whoever changes the text sets it to 0.
  std::atomic<uint64_t> fingerprint = 0;

  // Lines may end in CR, LF or CR LF.
  void Append(std::string_view text);
  // Lines ended by LF; only the last one may lack its end, as the file's did.
  std::string Text() const;

  // Section 0 is what stands before the first header; it has no name and is never found.
  uint32_t SectionCount() const { return static_cast<uint32_t>(sections_.size()); }
  // With the blanks that surround it between the brackets.
  std::string_view SectionName(uint32_t section) const;
  uint32_t FindSection(std::string_view name, bool exact) const;
  uint32_t AddSection(std::string_view name);
  void RenameSection(uint32_t section, std::string_view name);
  void DeleteSections(const std::function<bool(std::string_view name)>& goes);
  // Leaves what readers find: no lines before the first section, no section without a name or with
  // that of an earlier one, and nothing beside a section's name.
  void LeaveFoundSections();
  std::string SectionText(uint32_t section) const;

  // The lines that hold the value of a key; none when the section has no such key. Whose they are
  // says ini_lines.h. What stands between the entries of a shared list does not matter: they would
  // come to count when it goes.
  std::vector<uint32_t> ValueLines(uint32_t section, std::string_view key) const;
  // The first of them.
  uint32_t FindKey(uint32_t section, std::string_view key) const;
  std::vector<std::string> Keys(uint32_t section) const;
  // What one of these lines says.
  std::string_view Value(uint32_t section, uint32_t line) const {
    return ValueInIniLine(sections_[section]->lines[line]);
  }

  // Replaces values, which may have comments among their lines: these keep their places. Keys that
  // are not there go behind the others, and those without lines are deleted. No key comes twice.
  void SetValues(uint32_t section, const IniValues& values);

 private:
  using NameIndex = std::unordered_map<std::string, uint32_t, HashNoCase, SameNoCase>;
  struct Section {
    std::string header;
    std::vector<std::string> lines;
    NameIndex keys;
  };
  // Copies of a text hold the same sections until one of them changes its own.
  class SharedSection {
   public:
    SharedSection() : section_(std::make_shared<Section>()) {}
    const Section& operator*() const { return *section_; }
    const Section* operator->() const { return section_.get(); }
    SharedSection Share() {
      is_shared_ = true;
      return *this;
    }
    Section& Own() {
      if (std::exchange(is_shared_, false)) section_ = std::make_shared<Section>(*section_);
      return *section_;
    }

   private:
    std::shared_ptr<Section> section_;
    bool is_shared_ = false;
  };

  // What comes and goes in a section. Until all is known, each line keeps its place.
  struct LineEdits {
    struct NewLine {
      size_t above;  // the number of old lines that stand above it
      std::string text;
    };
    size_t end_of_keys;
    std::vector<bool> goes;
    std::vector<NewLine> added;
  };

  void SetValue(uint32_t section, std::string_view key, const std::vector<std::string>& value,
                LineEdits& edits);
  static void Apply(LineEdits& edits, Section& section);
  void AppendLine(std::string line);
  void IndexSections();
  static void IndexLine(Section& section, uint32_t line);

  std::vector<SharedSection> sections_;
  NameIndex names_;
  bool open_end_ = false;  // the last line has no line end
};

}  // namespace kernel
