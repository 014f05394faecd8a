list(APPEND folder_sources
  countries/canada.cpp
  countries/countries.cpp
  countries/ireland.cpp
  countries/north_america.cpp
  countries/singapore.cpp
  countries/street_check.cpp
  countries/usa.cpp
  countries/usa_checks.cpp
  countries/usa_units.cpp
  partials/equivalents.cpp
  partials/partial_level.cpp
  partials/partial_matches.cpp
  partials/partial_positions.cpp
  partials/postcode_completion.cpp
  results/element_flags.cpp
  results/flattening.cpp
  results/post_processing.cpp
  results/reply.cpp
  results/status.cpp
  results/unused_input.cpp
)
list(APPEND folder_tests
)
