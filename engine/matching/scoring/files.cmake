# Units, elements and positions: how well a record fits the tokens.
list(APPEND folder_sources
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
