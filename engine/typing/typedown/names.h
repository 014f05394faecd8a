// Which of its names a place or street was typed by, and the places that are named behind a
// postcode to say where it is.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/typing/typedown/typedown_wire.h"

namespace typedown {

// Whether the name begins with the text, as the index compares them, or with `exact` is the text.
bool Fits(std::string_view text, std::string_view name, bool exact);

// One of the names in the texts of a level.
struct NameMatch {
  uint16_t tag;
  uint16_t number;      // over all groups of the text, from 0
  bool is_other_form;   // not the first of its group
  bool is_alternative;  // not in the first group
  bool has_own_name;    // the text has a name before its alternatives
  std::string_view name;
  std::string_view group;  // the text from the start of the name's group on
};

// Finds the name that is the text, or without `exact` begins with it, and notes it in its tag.
// Official names go first, then alternatives, then the other forms of both. Accents may be typed
// as the language writes them out.
std::optional<NameMatch> TIGMatchAlias(LL2Level& level, std::string_view text, bool exact,
                                       uint16_t language);

// The first name of a text as people read it.
std::string ShownName(std::string_view text);

// The name under which to list what a key of the index has found: the official one if it begins
// with the typed text, as everything does before anything is typed, and else the whole name of
// which the key is a form: "Rue de l'Église" for "Église", "Hauptstraße" for "Hauptstrasse". The
// key itself when the object has no such name.
std::string NameOfKey(const LL2Object& object, std::string_view key, std::string_view typed,
                      uint16_t language);

// An item word brings the name that a place was typed by to the entries found within it. From the
// highest byte down it holds the object, level and tag of the node's element, and the name's
// number.
uint32_t ItemWord(const LL2Data& data, const std::optional<NameMatch>& match);
// Notes the name in the first of the objects that the record has.
void ApplyItemWords(LL2Data& data, std::span<const EntryObject> objects);

// The names of the places above one or more nodes, by level.
class ParentTable {
 public:
  explicit ParentTable(const TIGInitRequest& settings);

  void Add(const LL2Data& data);
  // Appends what all the nodes have in common, from the smallest place up: ", Anytown,
  // Sampleshire". Returns the position of the smallest that lies above them, or 0.
  uint32_t AppendTo(std::string& text) const;

 private:
  enum class State { kEmpty, kSet, kHidden, kConflicting };
  struct Slot {
    State state = State::kEmpty;
    uint32_t position = 0;
    std::string name;
  };

  uint16_t parent_type_;
  std::array<Slot, 10> slots_;
};

}  // namespace typedown
