/*
 * Keeps the stack of search steps, where a new level starts with the modes of the one below it but
 * with an empty text, unless UFStepLevelInheritText is called after the push.
 */
#include "engine/framework/base/step_levels.h"

#include "kernel/error.h"

UFStepLevel& UFStepLevelPush(UFStepStack& stack, uint16_t kind, UFStepLevel::Position position) {
  KXAllocating what("Add new step level");
  UFStepLevel level{.kind = kind, .position = position};
  // The values are copied before the level is added, because emplace_back may move the levels and
  // leave `below` dangling.
  if (const UFStepLevel* below = UFStepLevelCurrent(stack)) {
    level.internal_mode = below->internal_mode;
    level.flag_word = below->flag_word;
    level.in_po_boxes = below->in_po_boxes;
  }
  return stack.levels.emplace_back(std::move(level));
}

void UFStepLevelPop(UFStepStack& stack) {
  if (!stack.levels.empty()) stack.levels.pop_back();
}

void UFStepLevelClear(UFStepStack& stack) {
  stack.levels.clear();
  stack.preferred_po_box_types.clear();
}

UFStepLevel* UFStepLevelCurrent(UFStepStack& stack) {
  return stack.levels.empty() ? nullptr : &stack.levels.back();
}

const UFStepLevel* UFStepLevelCurrent(const UFStepStack& stack) {
  return stack.levels.empty() ? nullptr : &stack.levels.back();
}

void UFStepLevelInheritText(UFStepStack& stack) {
  // Needs two levels; the first has none below it.
  if (stack.top() > 0) stack.levels.back().text = stack.levels[stack.levels.size() - 2].text;
}
