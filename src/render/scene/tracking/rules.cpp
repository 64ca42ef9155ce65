#include "render/scene/tracking/rules.h"

#include <cstdarg>
#include <cstdio>

#include "base/env.h"

namespace render::tracking {

const Rules& rules() {
    static const Rules values = {
        .rewind_wings_old = env_is_set("TB_REWIND_WINGS_OLD"),
        .gap_predict_old = env_is_set("TB_GAP_PREDICT_OLD"),
        .no_predict = env_int("TB_NO_PREDICT"),
        .dive_track_old = env_is_set("TB_DIVE_TRACK_OLD"),
        .crash_frame_wide = env_is_set("TB_CRASH_FRAME_WIDE"),
        .crash_afresh_old = env_is_set("TB_CRASH_AFRESH_OLD"),
        .pot_afresh_old = env_is_set("TB_POT_AFRESH_OLD"),
        .afresh_old = env_is_set("TB_AFRESH_OLD"),
        .game_col_old = env_is_set("TB_GAME_COL_OLD"),
        .retain_edits_old = env_is_set("TB_RETAIN_EDITS_OLD"),
        .dive_row_old = env_is_set("TB_DIVE_ROW_OLD"),
        .dive_load_old = env_is_set("TB_DIVE_LOAD_OLD"),
        .dive_left_old = env_is_set("TB_DIVE_LEFT_OLD"),
        .boat_end_old = env_is_set("TB_BOAT_END_OLD"),
        .river_end_old = env_is_set("TB_RIVER_END_OLD"),
        .wide_debug = env_is_set("TB_WIDE_DEBUG"),
        .snap_debug = env_is_set("TB_SNAP_DEBUG"),
        .edge_debug = env_int("TB_EDGE_DEBUG"),
    };
    return values;
}

void trace(const char* format, ...) {
    if (!rules().wide_debug) return;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stderr, format, arguments);
    va_end(arguments);
}

}  // namespace render::tracking
