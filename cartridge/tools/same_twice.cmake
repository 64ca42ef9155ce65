# Test: makes the whole cartridge again, in a folder with an awkward name, and compares the images.
# Arguments as for make_image.cmake, and PACK, the packer.
set(first ${MADE}/cartridge.sms)
set(SOUNDS ${HERE}/../src/game_data/sounds.h)

# The copy's sources come before its build folder in the alphabet, unlike cartridge/ and build/:
# that order must not matter.
set(again "${MADE}/100% made again (2)")
file(REMOVE_RECURSE ${again})
file(COPY ${HERE}/ DESTINATION ${again}/a_sources)
set(HERE ${again}/a_sources)
set(MADE ${again}/b_made)
file(MAKE_DIRECTORY ${MADE})
execute_process(COMMAND ${LAYOUT} ${HERE}/memory_map.txt names ${MADE} ${SOUNDS} COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${PACK} ${HERE} ${MADE}/data.s COMMAND_ERROR_IS_FATAL ANY)
set(IMAGE cartridge)
include(${CMAKE_CURRENT_LIST_DIR}/make_image.cmake)
execute_process(COMMAND ${CMAKE_COMMAND} -E compare_files ${first} ${MADE}/cartridge.sms COMMAND_ERROR_IS_FATAL ANY)
