target_link_libraries(translate_tests PRIVATE translator)

add_test(NAME translator_refuses_other_files
    COMMAND translate ${CMAKE_CURRENT_LIST_FILE} ${CMAKE_CURRENT_BINARY_DIR}/refused)
set_tests_properties(translator_refuses_other_files PROPERTIES
    PASS_REGULAR_EXPRESSION "isn't the game's ROM image")
