# Units, elements and positions: how well a record fits the tokens.
list(APPEND folder_sources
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
  elements/value_rules.cpp
  elements/value_score.cpp
)
list(APPEND folder_tests
)

# The choice between candidates.
list(APPEND folder_sources
)
list(APPEND folder_tests
)

# The scripts of the stages, and the descent from a position to the addresses below it.
list(APPEND folder_sources
)
list(APPEND folder_tests
)
