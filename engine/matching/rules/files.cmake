list(APPEND folder_sources
  partials/partial_positions.cpp
)
list(APPEND folder_tests
)
