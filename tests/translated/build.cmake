add_test(NAME translator_refuses_other_files
    COMMAND translate ${CMAKE_CURRENT_LIST_FILE} ${CMAKE_CURRENT_BINARY_DIR}/refused)
set_tests_properties(translator_refuses_other_files PROPERTIES
    PASS_REGULAR_EXPRESSION "isn't the game's ROM image")

# The patches' test sees itself what the message-text hooks call.
target_link_options(translated_tests PRIVATE
    -Wl,--wrap=_ZN7msgtext7openingERN3sms7MachineEi -Wl,--wrap=_ZN7msgtext5wroteERN3sms7MachineEt)
