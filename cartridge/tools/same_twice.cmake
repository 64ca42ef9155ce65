# Test: makes the whole cartridge again, in another folder, and compares the images.
# Arguments as for make_image.cmake, and PACK, the packer.
set(first ${MADE}/cartridge.sms)
set(MADE ${MADE}/again)
file(REMOVE_RECURSE ${MADE})
file(MAKE_DIRECTORY ${MADE})
execute_process(COMMAND ${LAYOUT} ${HERE}/memory_map.txt names ${MADE} COMMAND_ERROR_IS_FATAL ANY)
if(PACK)
    execute_process(COMMAND ${PACK} ${HERE} ${MADE}/data.s COMMAND_ERROR_IS_FATAL ANY)
endif()
set(IMAGE cartridge)
set(REVISION 0)
include(${CMAKE_CURRENT_LIST_DIR}/make_image.cmake)
execute_process(COMMAND ${CMAKE_COMMAND} -E compare_files ${first} ${MADE}/cartridge.sms COMMAND_ERROR_IS_FATAL ANY)
