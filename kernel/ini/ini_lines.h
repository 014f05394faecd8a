// What the lines of a configuration are, and to whose value they belong. Whoever reads, edits,
// merges or judges a configuration asks here, so that all of them mean the same lines.
//
//   [KXDefault]
//   DataMappings=GBR,UK,GBR      the first line of a value
//   ; Ann wants this one too     comments and empty lines may stand inside it
//   +LUX,Luxembourg,LUX          a further line of it
//   ;PasteConvert3=Yes           a key that is switched off, and with it
//   +Anytown = {Home}            what stands below
//   ;InstalledData=gbr,/data     but in a shared list that is this one entry:
//   +fra,/data                   this one is still in force
//
// Blanks around a line mean nothing. Of equal sections the first counts, and of equal keys, but a
// shared list may name its key again for each entry. IniText knows it.
#pragma once

#include <iterator>
#include <string_view>

namespace kernel {

// A line that is none of these, nor empty, nor a comment, says nothing to anybody.
bool IsIniHeader(std::string_view line);
std::string_view NameInIniHeader(std::string_view header);
bool IsFurtherIniLine(std::string_view line);
std::string_view KeyInIniLine(std::string_view line);  // empty for a line without one
// What a line with a key, or a further one, adds to the value.
std::string_view ValueInIniLine(std::string_view line);

bool IsIniComment(std::string_view line);
// "PasteConvert3" for that comment above, and nothing for other ones.
std::string_view IniSwitchedOffKey(std::string_view line);
// Whether further lines below this one belong no longer to the value above it.
bool IniLineEndsValue(std::string_view line);

// Is shown the lines of one section from the top, or from the first line of a value, and says whose
// each is. It gives views into these lines.
class IniLineOwner {
 public:
  // The key whose value the line is a part of; empty for all others.
  std::string_view Of(std::string_view line);

 private:
  std::string_view next_;  // to whose value a further line would belong now
};

struct IniLine {
  std::string_view text;     // without its end
  std::string_view section;  // empty before the first one
  std::string_view key;      // whose value the line is a part of, if any
};
// A line that nobody reads, though somebody has written it: "lpg,/data" without its "+", for
// example, and the further lines below it.
bool IsStrayIniLine(const IniLine& line);
// The lines of a text, which may be hundreds of thousands, to be gone through from the top. Views
// into the text.
class IniTextLines {
 public:
  class Iterator {
   public:
    explicit Iterator(std::string_view text) : rest_(text) { ++*this; }
    const IniLine& operator*() const { return line_; }
    Iterator& operator++();
    bool operator==(std::default_sentinel_t) const { return is_end_; }

   private:
    std::string_view rest_;
    IniLine line_;
    IniLineOwner owner_;
    bool is_end_ = false;
  };

  explicit IniTextLines(std::string_view text) : text_(text) {}
  Iterator begin() const { return Iterator(text_); }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::string_view text_;
};

// Takes the first line off a text. Lines may end in CR, LF or CR LF.
std::string_view TakeIniLine(std::string_view& text);

}  // namespace kernel
