// How far has the game come since the last picture, and where in the level is it now?

#include "render/builder/build_context.h"
#include "render/builder/phases.h"

namespace render {

namespace {

void go_back(BuildContext& build) {
    Holds& holds = build.learned.holds;
    const Holds abandoned = holds;
    build.recalled_exact = build.memory.snapshots.learned_recall(build.record.frame, build.learned,
                                                                 build.memory.cells);
    // The previous picture is from a later frame, and may show another scene if the game was
    // changing screens. So it is replaced by the picture that was held at this frame.
    build.recalled_picture = holds.held;
    if (build.previous && holds.held) build.previous = holds.held.get();
    if (!build.switches.pause_fade_old) return;
    holds.pause_fade = abandoned.pause_fade;
    holds.held_on = abandoned.held_on;
}

}  // namespace

void follow_level(BuildContext& build) {
    build.frame.shake_x = build.options.arena ? build.options.shake_x : 0;
    build.frame.shake_y = build.options.arena ? build.options.shake_y : 0;
    build.frame.bike_present = 0;

    BuilderMemory& memory = build.memory;
    if (memory.prev_valid && is_before(build.record.frame, memory.prev_frame) &&
        !build.switches.rewind_wings_old)
        go_back(build);
    const uint32_t gap = build.record.frame - memory.prev_frame;
    build.step = memory.prev_valid && gap <= kLongestStep ? int(gap) : 1;
    memory.prev_frame = build.record.frame;
    memory.prev_valid = true;

    build.tracker.dive_across = build.options.boat_dive_width;
    build.tracker.update(build.machine, build.record);
}

}  // namespace render
