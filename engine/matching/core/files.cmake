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
