// What is allowed in addresses but seldom meant: elements that the settings do not define, which no
// layout will ever show, runs that share a member, which then is two addresses, names that are too
// long for typedown's index or differ only in capitals, and slips in the signs between elements.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "engine/datafiles/records/element_data.h"

namespace lldbuild {

class Doubts {
 public:
  // The elements of one node, which stands below the node `parent`.
  void Note(const LL2Data& elements, uint32_t parent, uint32_t line);
  void NoteElements(const LL2Data& elements, uint32_t line);
  // The same, when no line before had these elements there.
  void NoteNew(const LL2Data& elements, uint32_t parent, uint32_t line);

  // Texts by line, at most 20 of a kind. Nothing is said of elements when the settings lack even
  // P11.
  std::multimap<uint32_t, std::string> List(std::string_view settings);

 private:
  struct Run {
    uint32_t parent;
    uint32_t kind;  // equal for runs of the same element with the same texts around them
    uint32_t first, last, step;
    uint32_t line;
  };
  // The first 20 of a kind, by line, and how many others there are.
  struct Kind {
    std::multimap<uint32_t, std::string> told;
    uint32_t others = 0;

    void Add(uint32_t line, std::string text);
  };
  struct Name {
    std::string text;
    uint32_t line;
  };
  void NoteLongNames(const DDFElementCode& code, std::string_view text, uint32_t line);
  void NoteSlips(const DDFElementCode& code, std::string_view text, uint32_t line);
  void NoteTwin(const DDFElementCode& code, std::string_view text, uint32_t parent, uint32_t line);
  static bool ShareMember(const Run& a, const Run& b);
  void ListUndefined(std::string_view settings, std::multimap<uint32_t, std::string>& doubts) const;
  void ListOverlaps(std::multimap<uint32_t, std::string>& doubts);

  std::map<std::tuple<uint16_t, uint16_t, uint16_t>, uint32_t> first_lines_;  // by element
  std::vector<Run> runs_;
  std::set<std::string> long_names_;  // each is told of once
  std::multimap<uint32_t, std::string> about_long_names_;
  std::unordered_map<std::string, Name> names_;  // by parent, element, and letters without case
  Kind twins_, slips_;
};

}  // namespace lldbuild
