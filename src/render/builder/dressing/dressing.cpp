// What is drawn over the finished background, and the values of the HUD.

#include "render/builder/dressing/dressing.h"

#include "render/builder/phases.h"

namespace render {

namespace {

void dress_title(BuildContext& build) {
    colour_title_sky(build);
    draw_title_pictures(build);
    mend_title_lettering(build);
}

}  // namespace

void dress_canvas(BuildContext& build) {
    round_corners(build);
    spread_wave_tops(build);

    if (build.on_title()) dress_title(build);
    draw_title_caption(build);
    draw_message_letters(build);
    draw_ending_letters(build);
    draw_title_menu(build);
    fade_title_backdrops(build);
    draw_run_caption(build);

    build.frame.texts.clear();
    build.learned.status.fill(build.machine, build.options, build.step, build.frame);

    round_block_tops(build);
}

}  // namespace render
