list(APPEND folder_sources
)
list(APPEND folder_tests
)
