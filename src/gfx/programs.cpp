#include "gfx/programs.h"

#include <algorithm>
#include <string_view>

namespace gfx {

const Program* find_program(std::string_view name) {
    const auto found = std::ranges::find(kPrograms, name, &Program::name);
    return found == kPrograms.end() ? nullptr : &*found;
}

}  // namespace gfx
