// switches.h: the environment switches of the renderer, each read once.
//
// Those whose names end in _OLD bring back how something was drawn before, to compare the pictures
// or the speed. They are on when they hold a number other than 0.
#pragma once

#include <optional>
#include <string>

namespace render {

struct Switches {
    std::optional<int> scene_scale;  // TB_SCENE_SCALE: scene pixels for each console pixel
    std::optional<bool> subpixel;  // TB_SUBPX: scroll between whole pixels, whatever the view says
    bool no_sprite_filter;         // TB_NO_SPRITE_FX: sprites as the atlas has them
    std::string dump_sprites;      // TB_DUMP_SPR: the file that each picture's sprites go to

    bool motion_log;          // TB_MOTION_LOG: what moved by how much, a line for each scene
    bool motion_log_details;  // TB_MOTION_DX
    int pass_pictures;   // TB_PASS_MS: time the passes and report after so many pictures; 0: don't
    bool pass_cpu_time;  // TB_PASS_CPU: this thread's time, not the clock's

    bool scene_fit_old;       // TB_SCENE_FIT_OLD: the scene may be finer than the window
    bool scene_cap_old;       // TB_SCENE_CAP_OLD: no smaller scene on the largest windows
    bool even_scale_old;      // TB_EVEN_SCALE_OLD: odd scales with double-size art
    bool integer_scene_old;   // TB_INTSCALE_SCENE_OLD: the scene's scale apart from the window's
    bool canvas_cover_old;    // TB_CANVAS_COVER_OLD: moving cells snap to scene pixels
    bool backdrop_cover_old;  // TB_BD_COVER_OLD: the same for backdrops
    bool sharp_old;           // TB_SHARP_OLD: plain sampling into the window
    bool upload_old;          // TB_UPLOAD_PERF_OLD: whole rows and pictures go to the GPU
    bool composite_old;       // TB_COMPOSITE_PERF_OLD: the earlier scene shader
    bool each_row_old;        // TB_SCENE_ROWS_OLD: every row of the scene is drawn by itself
    bool shadow_old;          // TB_SHADOW_PERF_OLD: the earlier search for shadows
    bool sky_dither_old;      // TB_SKY_DITHER_OLD: clouds keep the sky's dither pixels
    bool sea_dither_old;      // TB_SEA_DITHER_OLD: the sea's dither moves with it
    bool title_pan_old;       // TB_TITLE_PAN_OLD: no care for a title that has run for days
};

const Switches& switches();

}  // namespace render
