# What scoring needs of texts and types.
list(APPEND folder_sources
  text/premise_range.cpp
  text/spans.cpp
  text/text_compare.cpp
  text/word_lists.cpp
  types/state_table.cpp
)
list(APPEND folder_tests text/text_compare_test.cpp)

list(APPEND folder_sources
  data/element_search.cpp
  data/map_queries.cpp
  data/precedence.cpp
  data/record_queries.cpp
  text/text_tools.cpp
  types/flag_masks.cpp
  types/match.cpp
  types/match_map.cpp
  types/search_state.cpp
  types/step.cpp
  types/trace.cpp
)
list(APPEND folder_tests
)
