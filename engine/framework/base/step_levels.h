// The steps of a search: one level for each step into an entry, none while the first list is shown.
// The framework and the typedown client share one stack, and each pushes the steps that it makes.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct UFStepLevel {
  // Who made the step: an engine by its number, or the framework within its own lists.
  static constexpr uint16_t kTypedown = 2, kFramework = 10;

  // A bit of `flag_word`.
  static constexpr uint32_t kMoreOrganisations = 0x200;

  enum class Position : uint32_t {
    kNew = 1,
    kContinuation = 2,  // the same list again, with all its matches
    kPoBox = 3,         // into the entry for the PO Box types
  };

  uint16_t kind = 0;
  Position position = Position::kNew;
  std::string text = {};  // typed at this level

  // A new level takes these three over from the one below it.
  uint32_t internal_mode = 0;  // typedown's
  uint32_t flag_word = 0;      // of typedown's last reply
  bool in_po_boxes = false;    // the way here led through the entry for the PO Box types
};

struct UFStepStack {
  // The index of the current level; -1 without any.
  int top() const { return static_cast<int>(levels.size()) - 1; }

  std::vector<UFStepLevel> levels = {};
  std::vector<uint16_t> preferred_po_box_types = {};  // ascending; see po_box_entry.h
};

// References to levels end with the next push or pop.
UFStepLevel& UFStepLevelPush(UFStepStack& stack, uint16_t kind, UFStepLevel::Position position);

// On an empty stack these do nothing, or give null.
void UFStepLevelPop(UFStepStack& stack);
// Forgets the preferred PO Box types too.
void UFStepLevelClear(UFStepStack& stack);
UFStepLevel* UFStepLevelCurrent(UFStepStack& stack);
const UFStepLevel* UFStepLevelCurrent(const UFStepStack& stack);
// Gives the current level the text of the one below it.
void UFStepLevelInheritText(UFStepStack& stack);
