// How far has the game come since the last picture, and where in the level is it now?

#include "render/builder/build_context.h"
#include "render/builder/phases.h"

namespace render {

namespace {

// More frames than this at once are a jump, over which no counter should run.
constexpr uint32_t kLongestStep = 8;

}  // namespace

void follow_level(BuildContext& build) {
    build.frame.shake_x = build.options.arena ? build.options.shake_x : 0;
    build.frame.shake_y = build.options.arena ? build.options.shake_y : 0;
    build.frame.bike_present = 0;

    BuilderMemory& memory = build.memory;
    const uint32_t gap = build.record.frame - memory.prev_frame;
    build.step = memory.prev_valid && gap <= kLongestStep ? int(gap) : 1;
    memory.prev_frame = build.record.frame;
    memory.prev_valid = true;

    build.tracker.dive_across = build.options.boat_dive_width;
    build.tracker.update(build.machine, build.record);
}

}  // namespace render
