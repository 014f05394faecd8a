# Units, elements and positions: how well a record fits the tokens.
list(APPEND folder_sources
  choice/acceptance.cpp
  choice/as_typed.cpp
  choice/candidate.cpp
  choice/comparison.cpp
  choice/decision.cpp
  choice/keys.cpp
  choice/name_fit.cpp
  choice/name_reading.cpp
  choice/names.cpp
  choice/people.cpp
  choice/set_merge.cpp
  units/equivalence_lines.cpp
  units/equivalence_table.cpp
  units/token_index.cpp
  elements/alignment.cpp
  elements/conflicts.cpp
  elements/element_score.cpp
  elements/element_work.cpp
  elements/match_order.cpp
  elements/range_score.cpp
  elements/score_entries.cpp
  elements/thresholds.cpp
  elements/untyped_items.cpp
  elements/value_rules.cpp
  elements/value_score.cpp
  position/assignment.cpp
  position/element_match.cpp
  position/element_order.cpp
  position/excuses.cpp
  position/leftovers.cpp
  position/mismatches.cpp
  position/position_score.cpp
  position/rule_evaluation.cpp
  position/rule_tests.cpp
  position/rule_texts.cpp
  position/sibling_streets.cpp
  position/skipped_words.cpp
  position/tag_merge.cpp
  position/token_mapping.cpp
  position/typed_numbers.cpp
  position/weights.cpp
  descent/step_score.cpp
  descent/street_rules.cpp
)
list(APPEND folder_tests
  units/units_test.cpp
  elements/elements_test.cpp
  position/position_test.cpp
  position/rule_evaluation_test.cpp
  descent/step_score_test.cpp
)

# The choice between candidates.
list(APPEND folder_sources
)
list(APPEND folder_tests
  choice/decision_test.cpp
)

# The scripts of the stages, and the descent from a position to the addresses below it.
list(APPEND folder_sources
  stage_scripts/stage_scripts.cpp
  stage_scripts/token_expression.cpp
  descent/premise_stack.cpp
  descent/word_test.cpp
  descent/drilling.cpp
  descent/premise_scan.cpp
  descent/steps.cpp
  descent/tree_points.cpp
)
list(APPEND folder_tests
  stage_scripts/stage_scripts_test.cpp
  descent/descent_test.cpp
  descent/premise_stack_test.cpp
)
