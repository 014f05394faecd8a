// The setting ExtendedRetentionRules keeps input that matched nothing, such as a flat that the data
// lack. Each rule walks over the stretches that the map leaves out, tests their neighbours and
// their text (templates.h), and writes those that pass into an element. The rule
//
//   S11,[1],[2],U11,Unit,[1 32]
//
// puts "Apt 9" of "123 Main St Rear Apt 9" into U11, if the second resource list has the word Apt.
// What one rule has kept is mapped for the next.
#pragma once

#include "engine/verification/matching/core/types/instance.h"

// For the best match and its alternatives. -1000 when a map is full or a rule has an unknown mode.
[[nodiscard]] KXStatus SLGTextApplyRetentionRules(SLGInstance& instance);

[[nodiscard]] KXStatus SLGTextApplyRetentionRule(const SLGInstance& instance,
                                                 const SLGRetentionRule& rule, SLGMatch& match);
