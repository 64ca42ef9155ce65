# Adds the shader programs to the target `gfx`: each stage is compiled to SPIR-V, translated to the
# other two languages, and written into a C++ file together with what the compiler says about its
# uniforms, textures and inputs (stage_to_cpp.cmake).
find_program(GLSLANG NAMES glslangValidator glslang REQUIRED)  # its old and its new name
find_program(SPIRV_CROSS spirv-cross REQUIRED)

include(${CMAKE_CURRENT_LIST_DIR}/programs.cmake)
set(shader_dir ${CMAKE_CURRENT_LIST_DIR})
set(shader_out ${CMAKE_BINARY_DIR}/shaders)
file(MAKE_DIRECTORY ${shader_out})

set(stage_declarations "")
set(program_rows "")
set(shader_stages "")
list(LENGTH shader_programs words)
math(EXPR last "${words} - 1")
foreach(i RANGE 0 ${last} 3)
    list(SUBLIST shader_programs ${i} 3 row)
    list(POP_FRONT row program vertex fragment)
    string(MAKE_C_IDENTIFIER ${vertex} vertex_id)
    string(MAKE_C_IDENTIFIER ${fragment} fragment_id)
    string(APPEND program_rows "    {\"${program}\", &${vertex_id}, &${fragment_id}},\n")
    list(APPEND shader_stages ${vertex} ${fragment})
endforeach()
list(REMOVE_DUPLICATES shader_stages)

foreach(stage ${shader_stages})
    string(MAKE_C_IDENTIFIER ${stage} id)
    string(APPEND stage_declarations "extern const ShaderStage ${id};\n")
    set(base ${shader_out}/${stage})
    add_custom_command(
        OUTPUT ${base}.spv
        COMMAND ${GLSLANG} -V --quiet --depfile ${base}.d -o ${base}.spv ${shader_dir}/${stage}
        DEPENDS ${shader_dir}/${stage}
        DEPFILE ${base}.d
        COMMENT "Compiling shader ${stage}"
        VERBATIM)
    add_custom_command(
        OUTPUT ${base}.cpp
        COMMAND ${SPIRV_CROSS} ${base}.spv --version 330 --no-es --no-420pack-extension
                --fixup-clipspace --flip-vert-y --output ${base}.glsl
        COMMAND ${SPIRV_CROSS} ${base}.spv --msl --msl-decoration-binding --output ${base}.msl
        COMMAND ${SPIRV_CROSS} ${base}.spv --reflect --output ${base}.json
        COMMAND ${CMAKE_COMMAND} -D BASE=${base} -D ID=${id} -P ${shader_dir}/stage_to_cpp.cmake
        DEPENDS ${base}.spv ${shader_dir}/stage_to_cpp.cmake
        COMMENT "Translating shader ${stage}"
        VERBATIM)
    target_sources(gfx PRIVATE ${base}.cpp)
endforeach()

file(CONFIGURE OUTPUT ${shader_out}/programs.cpp @ONLY CONTENT [[
// Written by the build from src/gfx/shaders/programs.cmake.
#include "gfx/programs.h"

namespace gfx {
@stage_declarations@
static const Program kRows[] = {
@program_rows@};
const std::span<const Program> kPrograms = kRows;

}  // namespace gfx
]])
target_sources(gfx PRIVATE ${shader_out}/programs.cpp)
