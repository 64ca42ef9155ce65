#include "render/builder/build_context.h"
#include "render/builder/phases.h"

namespace render {

void set_up(BuildContext& build) {
    const auto& lines = build.record.lines;
    build.frame.display_on = std::any_of(lines.begin(), lines.end(), game::video::display_on);
}

}  // namespace render
