// The text behind a KXIni, kept as the lines of its file: what nobody edits is written back as it
// was. Keys and sections are found through indexes; of equal ones the first counts. Only ini.cpp
// needs this; everybody else reads and writes through a KXIni.
#pragma once

#include <atomic>
#include <memory>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "kernel/text/text.h"

namespace kernel {

// What a line of a configuration is. One that is none of these, nor empty, nor a further line
// "+...", is a comment to whoever reads settings.
bool IsIniHeader(std::string_view line);
std::string_view NameInIniHeader(std::string_view header);
std::string_view KeyInIniLine(std::string_view line);  // empty for a line without one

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
  void DeleteSection(uint32_t section);
  std::string SectionText(uint32_t section) const;

  uint32_t LineCount(uint32_t section) const {
    return static_cast<uint32_t>(sections_[section]->lines.size());
  }
  // The line that holds a key.
  uint32_t FindKey(uint32_t section, std::string_view key) const;
  // Empty for lines without a key.
  std::string_view Key(uint32_t section, uint32_t line) const;
  std::string_view Value(uint32_t section, uint32_t line) const;
  // The next continuation line of the value in a line, and how many lines then lie behind; null
  // after the last. Begins with `passed` 0.
  const std::string* NextContinuation(uint32_t section, uint32_t line, uint32_t& passed) const;

  void SetValue(uint32_t section, std::string_view key, std::string_view value);
  // Replaces the value in a line, which may have comments among its lines: they keep their places.
  void SetLines(uint32_t section, uint32_t line, const std::vector<std::string>& value);
  using KeySet = std::unordered_set<std::string, HashNoCase, SameNoCase>;
  void DeleteKeys(uint32_t section, const KeySet& keys);
  void AddContinuation(uint32_t section, uint32_t line, std::string_view text);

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

  void AppendLine(std::string line);
  // Whoever switches off the first line of a list, "InstalledData=gbr", means that entry alone and
  // not the "+fra" and "+nld" below it. So the next one becomes "InstalledData=fra"; or, where the
  // entry's new form stands right above, that comes to stand before the "+fra". If the section has
  // the key elsewhere, a list that is partly switched off stays so as a whole. Once an entry is
  // switched on again, it stands above a list that begins with the same key, and joins that.
  static void TakeUpLists(Section& section);
  void IndexSections();
  static void IndexLine(Section& section, uint32_t line);
  // After lines were put in or taken out behind a line.
  static void MoveKeys(Section& section, uint32_t behind, int32_t by);

  std::vector<SharedSection> sections_;
  NameIndex names_;
  bool open_end_ = false;  // the last line has no line end
};

}  // namespace kernel
