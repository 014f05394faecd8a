// The lines of a layout that carry extra data. A line's value is made of items, and an item may
// have several alternatives, such as the meters of a house. Items that the layout gives a name form
// a group, through whose alternatives the operator pages, ticking those that are to be pasted.
#pragma once

#include <string>
#include <vector>

#include "apps/zelfind/engine/univ_state.h"

struct CAddenzaGroup {
  std::string Caption() const;

  std::string name;
  std::vector<bool> returned;  // one for each page
  size_t page = 0;
};

class CAddenzaLine {
 public:
  // The line as it was formatted, and its items apart (KXFAddr::AddenzaLine).
  CAddenzaLine(const std::string& formatted, const std::string& items, const XLineInfo& info,
               const XLayoutInfo& layout);
  bool operator==(const CAddenzaLine&) const = default;

  // Adds the groups of this line that are not there yet.
  void AddGroups(std::vector<CAddenzaGroup>& groups) const;
  // With each group's present page.
  std::string DisplayText(const std::vector<CAddenzaGroup>& groups, bool is_last) const;
  // With all alternatives that are ticked.
  std::string ReturnText(const std::vector<CAddenzaGroup>& groups, bool is_last) const;

  std::string caption;
  // The font that the layout asks for: the first of the faces that is installed, if any is.
  std::vector<std::string> faces;
  bool bold = false;

 private:
  struct XAddenzaItemInfo {
    std::string name;
    std::vector<std::string> values;
    bool operator==(const XAddenzaItemInfo&) const = default;
  };

  std::string ReadOptions(const std::string& options);
  bool IsMultiValued() const;
  std::string Terminated(std::string text, bool is_last) const;

  std::string formatted_, joiner_;
  char value_separator_, terminator_;
  size_t longest_;
  std::vector<XAddenzaItemInfo> items_;
};
