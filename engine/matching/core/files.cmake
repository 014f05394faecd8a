list(APPEND folder_sources
  types/match.cpp
  types/match_map.cpp
  types/search_state.cpp
  types/step.cpp
  types/trace.cpp
)
list(APPEND folder_tests
)
