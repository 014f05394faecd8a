// The lines of a layout and the elements on them, as plain values. In a section a line reads
//
//   AddressLine2=W40,TPost,L21,"c/o ",C11
//
// with its width, its title and the codes of its elements. What the editor cannot show, such as the
// literal here, stays with the line and is written back in its place.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "apps/zelsetup/model/key_sequence.h"

// An address element or an Addenza item.
struct KXAddrElem {
  // Bits of `flags`, which say how a layout or a list box uses the element.
  static constexpr uint32_t kCapitalise = 0x1;
  static constexpr uint32_t kSeparator = 0x2;  // no element: an entry of a list box between two
  static constexpr uint32_t kLeading = 0x8;
  static constexpr uint32_t kTrailing = 0x10;
  static constexpr uint32_t kAbbreviate = 0x20;
  static constexpr uint32_t kExclude = 0x40;

  // Bits of `kind`, which say what the element is; the flags of its tag stand among them.
  static constexpr uint32_t kImputable = 0x1;
  static constexpr uint32_t kSubmitted = 0x4;
  static constexpr uint32_t kNotOffered = 0x10;
  static constexpr uint32_t kAbbreviable = 0x20;
  static constexpr uint32_t kFixedCase = 0x40;  // postcodes, ancillary data and sub-items
  static constexpr uint32_t kHasSubmitted = 0x80;
  static constexpr uint32_t kInternal = 0x100;
  static constexpr uint32_t kRepeated = 0x400;
  static constexpr uint32_t kAllRepeats = 0x800;  // the repeated element of a level as a whole
  static constexpr uint32_t kStandard = 0x10000;  // in the order of the form of address
  static constexpr uint32_t kHasSubItems = 0x20000;
  static constexpr uint32_t kSubItem = 0x40000;
  static constexpr uint32_t kFirstOfSet = 0x80000;
  static constexpr uint32_t kAdvanced = 0x100000;

  static constexpr int32_t kNoObject = -1, kAddenzaObject = 14, kRetainedObject = 19;
  static constexpr int32_t kFlowNumber = 399;

  KXAddrElem() = default;
  // Without a code the name serves as one.
  KXAddrElem(std::string its_name, int32_t its_number, uint32_t its_flags,
             const char* its_code = nullptr);
  // "[...]", which lets the elements that no line names share a line with named ones.
  static KXAddrElem Flow();

  std::string DisplayText() const;

  int32_t object_type = kNoObject;
  int32_t number = 0;  // the same in every copy of a catalogue
  std::string code, name, description;
  uint32_t flags = 0;
  uint32_t kind = 0;
};

struct KXAddrElemPList : std::vector<KXAddrElem> {
  using vector::vector;

  // The first with that code, in any case; or null.
  const KXAddrElem* FindByCode(std::string_view code) const;
  KXAddrElem* FindByCode(std::string_view code);
};

class KXAddrLine {
 public:
  static constexpr int32_t kUsualWidth = 60;
  // Keys that end in a line's number and that no page shows. The pasting wizard writes the first.
  static constexpr std::array kUnshownKeys = {"PasteConvert", "PasteIgnore"};
  // All lines of the value of each; none for a key that is absent.
  using UnshownValues = std::array<std::vector<std::string>, kUnshownKeys.size()>;

  const KXAddrElemPList& Elements() const { return elements_; }
  // No elements, and nothing that is not shown either.
  bool IsBlank() const { return elements_.empty() && carried_.empty(); }
  // Null outside the list.
  const KXAddrElem* GetElement(int index) const;
  // Behind the element with that index: first for -1, last for one beyond the list.
  void InsertElement(KXAddrElem element, int index);
  // -1 when there is no such element.
  int RemoveElement(int index);
  // For whoever rearranges a copy of the elements. What is not shown stays on the line.
  void SetElements(KXAddrElemPList elements);

  // Takes width, title and elements from a value. The catalogue is the layout's `elements`.
  void Read(std::string_view value, const KXAddrElemPList& catalogue);
  std::string Value() const;
  // The whole "key=value" of the line with this index, from 0.
  std::string Write(int line_index) const;
  KXAddrLine Clone() const { return *this; }
  bool IsEqual(const KXAddrLine& other) const;

  int32_t width = kUsualWidth;
  std::string title;
  KXKeySequence before{KXKeySequence::kBeforeLine}, after{KXKeySequence::kAfterLine};
  // They follow the line to its new number when lines above it come or go.
  UnshownValues unshown_values;

 protected:
  void ReadTokens(std::string_view value, const KXAddrElemPList& catalogue, bool addenza);

 private:
  struct Carried {
    size_t place;  // how many elements stand before it
    std::string token;
    friend bool operator==(const Carried&, const Carried&) = default;
  };

  KXAddrElemPList elements_;
  std::vector<Carried> carried_;
};

// A line of extra data items. It adds no members, so it converts from and to any line.
class CAddenzaLine : public KXAddrLine {
 public:
  CAddenzaLine() = default;
  explicit CAddenzaLine(KXAddrLine line) : KXAddrLine(std::move(line)) {}

  // The catalogue is the layout's `addenza_elements`.
  void Read(std::string_view value, const KXAddrElemPList& catalogue);
  CAddenzaLine Clone() const { return *this; }
};

// Hands out the parts of a text between separators, untrimmed.
class CfgTokenizer {
 public:
  explicit CfgTokenizer(std::string_view whole) : text_(whole) {}

  // False, and nothing, behind the last.
  bool NextToken(char separator, std::string& token, bool restart = false);
  std::string_view Rest() const { return std::string_view(text_).substr(position_); }

 private:
  std::string text_;
  size_t position_ = 0;
};
