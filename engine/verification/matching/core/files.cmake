# What scoring needs of texts and types.
list(APPEND folder_sources
  text/spans.cpp
  text/text_compare.cpp
  text/word_lists.cpp
  types/gaps.cpp
  types/state_table.cpp
)
list(APPEND folder_tests text/text_compare_test.cpp)

list(APPEND folder_sources
  data/address_place.cpp
  data/element_search.cpp
  data/map_queries.cpp
  data/open_data.cpp
  data/precedence.cpp
  data/record_queries.cpp
  data/typedown_lookup.cpp
  driver/completion.cpp
  driver/input_rules.cpp
  driver/replies.cpp
  driver/set_up.cpp
  stages/typedown_words.cpp
  text/given_names.cpp
  text/premise_range.cpp
  text/term_texts.cpp
  text/text_tools.cpp
  text/token_text.cpp
  types/flag_masks.cpp
  types/match.cpp
  types/match_map.cpp
  types/search_state.cpp
  types/step.cpp
  types/suppression.cpp
  types/trace.cpp
)
list(APPEND folder_tests
  data/queries_test.cpp
  text/token_text_test.cpp
)

# The stages and their driver.
list(APPEND folder_sources
  driver/known_firms.cpp
  driver/other_firm.cpp
  driver/other_names.cpp
  driver/outcome.cpp
  driver/search.cpp
  driver/server.cpp
  stages/best_places.cpp
  stages/dictionaries.cpp
  stages/dictionary_stage.cpp
  stages/dictionary_terms.cpp
  stages/early_warning.cpp
  stages/key_stage.cpp
  stages/place_groups.cpp
  stages/place_search.cpp
  stages/stepping_stage.cpp
  stages/typedown_stage.cpp
  stages/zip_stage.cpp
)
list(APPEND folder_tests
  driver/search_test.cpp
  driver/server_test.cpp
  stages/early_warning_test.cpp
)
