#include "render/builder/builder_switches.h"

#include <string>

#include "base/env.h"

namespace render {

namespace {

float room_vignette_strength() {
    if (env_is_set("TB_ROOM_VIGNETTE_OLD")) return 0;
    const std::string step = env_text("TB_ROOM_VIGNETTE").value_or("");
    return step == "1" ? 0.35f : step == "3" ? 0.8f : BuilderSwitches{}.room_vignette;
}

BuilderSwitches read_switches() {
    BuilderSwitches s;
    s.rewind_wings_old = env_is_set("TB_REWIND_WINGS_OLD");
    s.late_mask_old = env_is_on("TB_LATE_MASK_OLD");

    s.qbox_debug = env_is_set("TB_QBOX_DEBUG");
    s.shop_window_old = env_is_set("TB_SHOP_WINDOW_OLD");
    s.water_debug = env_is_set("TB_WATER_DEBUG");
    s.cam_debug = env_is_set("TB_CAM_DEBUG");
    s.stale_debug = env_is_set("TB_STALE_DEBUG");
    s.crashwater_old = env_is_set("TB_CRASHWATER_OLD");
    s.pluvik_map_old = env_is_on("TB_PLUVIK_MAP_OLD");
    s.pluvik_glow_old = env_is_set("TB_PLUVIK_GLOW_OLD");
    s.gold_wall_old = env_is_set("TB_GOLD_WALL_OLD");
    s.room_vignette = room_vignette_strength();
    s.pan_from = env_number("TB_PAN_FROM");
    if (env_is_set("TB_BACKDROP_PAN")) s.backdrop_pan = env_number("TB_BACKDROP_PAN");
    s.mc_gap_old = env_is_set("TB_MC_GAP_OLD");
    s.mc_depth_old = env_is_set("TB_MC_DEPTH_OLD");
    s.castle_perf_old = env_is_on("TB_CASTLE_PERF_OLD");
    s.wall_edge_old = env_is_set("TB_WALL_EDGE_OLD");
    s.wall_round_rooms = env_is_set("TB_WALL_ROUND_ROOMS");
    s.king_robe_old = env_is_set("TB_KING_ROBE_OLD");

    s.no_put_cache = env_is_set("TB_NO_PUT_CACHE");
    s.box_old = env_is_set("TB_BOX_OLD");
    s.descent_perf_old = env_is_on("TB_DESCENT_PERF_OLD");
    s.wing_open_old = env_is_on("TB_WING_OPEN_OLD");
    s.zoom_perf_old = env_is_set("TB_ZOOM_PERF_OLD");
    s.room_above_old = env_is_on("TB_ROOM_ABOVE_OLD");

    if (env_is_set("TB_ROUND")) s.round = env_int("TB_ROUND");
    s.lava_edge_old = env_is_set("TB_LAVA_EDGE_OLD");
    s.lava_side_old = s.lava_edge_old || env_is_set("TB_LAVA_SIDE_OLD");
    s.lava_frame_old = env_is_set("TB_LAVA_FRAME_OLD");
    s.no_round = env_is_set("TB_NO_ROUND");
    s.round_debug = env_is_set("TB_ROUND_DEBUG");
    s.wave_tops_old = env_is_set("TB_WAVE_TOPS_OLD");
    s.title_water_old = env_is_set("TB_TITLE_WATER_OLD");
    s.title_slide_old = env_is_on("TB_TITLE_SLIDE_OLD");
    s.title_flash_old = env_is_on("TB_TITLE_FLASH_OLD");
    s.title_done_old = env_is_set("TB_TITLE_DONE_OLD");

    s.door_view_old = env_is_set("TB_DOOR_VIEW_OLD");
    s.sprite_column_old = env_is_set("TB_SPRITE_COLUMN_OLD");
    s.ff_picture_old = env_is_set("TB_FF_PICTURE_OLD");
    s.unseen_debug = env_is_set("TB_UNSEEN_DEBUG");
    s.hold_debug = env_is_set("TB_HOLD_DEBUG");
    s.bike_boom_old = env_is_set("TB_BIKE_BOOM_OLD");
    s.invinc_flash_old = env_is_set("TB_INVINC_FLASH_OLD");
    s.no_sprite_fx = env_is_set("TB_NO_SPRITE_FX");
    s.shop_blink = env_is_set("TB_SHOP_BLINK");
    s.pause_fade_old = env_is_set("TB_PAUSE_FADE_OLD");
    s.crown_fade_old = env_is_set("TB_CROWN_FADE_OLD");
    s.arena_motion_old = env_is_set("TB_ARENA_MOTION_OLD");
    s.chain_match_old = env_is_set("TB_CHAIN_MATCH_OLD");
    s.chain_lend_old = env_is_set("TB_CHAIN_LEND_OLD");
    s.subx_old = env_is_set("TB_SUBX_OLD");
    s.backdrop_only = env_is_set("TB_BACKDROP_ONLY");
    s.backdrop_sprites = env_is_set("TB_BACKDROP_SPRITES");
    if (env_is_set("TB_ATLAS_DEBUG")) s.atlas_debug = env_int("TB_ATLAS_DEBUG");
    s.wing_trace = env_text("TB_WING_TRACE");
    return s;
}

}  // namespace

const BuilderSwitches& builder_switches() {
    static const BuilderSwitches switches = read_switches();
    return switches;
}

}  // namespace render
