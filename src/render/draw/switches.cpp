#include "render/draw/switches.h"

#include <algorithm>

#include "base/env.h"

namespace render {

namespace {

Switches read_switches() {
    // TB_SHIMMER_OLD stands for everything that keeps edges from shimmering as they move.
    const bool shimmer_old = env_is_on("TB_SHIMMER_OLD");
    Switches s{};
    if (env_is_set("TB_SCENE_SCALE")) s.scene_scale = int(env_number("TB_SCENE_SCALE"));
    if (env_is_set("TB_SUBPX")) s.subpixel = env_is_on("TB_SUBPX");
    s.no_sprite_filter = env_is_set("TB_NO_SPRITE_FX");
    s.dump_sprites = env_text("TB_DUMP_SPR").value_or("");

    s.motion_log = env_is_set("TB_MOTION_LOG");
    s.motion_log_details = env_is_set("TB_MOTION_DX");
    if (env_is_set("TB_PASS_MS")) {
        s.pass_pictures = std::max(1, int(env_number("TB_PASS_MS")));
    }
    s.pass_cpu_time = env_is_on("TB_PASS_CPU");

    s.scene_fit_old = env_is_on("TB_SCENE_FIT_OLD");
    s.scene_cap_old = env_is_on("TB_SCENE_CAP_OLD");
    s.even_scale_old = shimmer_old || env_is_on("TB_EVEN_SCALE_OLD");
    s.integer_scene_old = shimmer_old || env_is_on("TB_INTSCALE_SCENE_OLD");
    s.canvas_cover_old = shimmer_old || env_is_on("TB_CANVAS_COVER_OLD");
    s.backdrop_cover_old = shimmer_old || env_is_on("TB_BD_COVER_OLD");
    s.sharp_old = shimmer_old || env_is_on("TB_SHARP_OLD");
    s.upload_old = env_is_on("TB_UPLOAD_PERF_OLD");
    s.composite_old = env_is_on("TB_COMPOSITE_PERF_OLD");
    s.each_row_old = env_is_on("TB_SCENE_ROWS_OLD");
    s.shadow_old = env_is_on("TB_SHADOW_PERF_OLD");
    s.sky_dither_old = env_is_on("TB_SKY_DITHER_OLD");
    s.sea_dither_old = env_is_on("TB_SEA_DITHER_OLD");
    s.title_pan_old = env_is_on("TB_TITLE_PAN_OLD");
    return s;
}

}  // namespace

const Switches& switches() {
    static const Switches values = read_switches();
    return values;
}

}  // namespace render
