// rules.h: the environment switches of the wide tracker, each read once.
//
// Those whose names end in _OLD bring back an earlier rule; they are on when they are present.
#pragma once

namespace render::tracking {

struct Rules {
    bool rewind_wings_old;  // TB_REWIND_WINGS_OLD: nothing that was learned follows a rewind
    bool gap_predict_old;   // TB_GAP_PREDICT_OLD: skipped frames allow no longer scroll step
    int no_predict;         // TB_NO_PREDICT: 1 the scroll only breaks ties, 2 it isn't asked at all
    bool dive_track_old;    // TB_DIVE_TRACK_OLD: a dive is matched like any other screen
    bool crash_frame_wide;  // TB_CRASH_FRAME_WIDE: a crash counts in every screen column
    bool crash_afresh_old;  // TB_CRASH_AFRESH_OLD: no row search for a crash
    bool pot_afresh_old;    // TB_POT_AFRESH_OLD: no search for a screen that goes down the pot
    bool afresh_old;        // TB_AFRESH_OLD: of equal places the first, not the game's column
    bool game_col_old;      // TB_GAME_COL_OLD: the game's column is taken even while it runs ahead
    bool retain_edits_old;  // TB_RETAIN_EDITS_OLD: merging two maps forgets what was learned
    bool dive_row_old;      // TB_DIVE_ROW_OLD: the map doesn't grow for a row that is partly seen
    bool dive_load_old;     // TB_DIVE_LOAD_OLD: no open water left of a dive that is found afresh
    bool dive_left_old;     // TB_DIVE_LEFT_OLD: a dive begins under the camera, whatever its column
    bool boat_end_old;      // TB_BOAT_END_OLD: a dive is cut off where the map ends
    bool river_end_old;     // TB_RIVER_END_OLD: a dive is pushed back to end with the map

    bool wide_debug;  // TB_WIDE_DEBUG: maps made, changed and exchanged
    bool snap_debug;  // TB_SNAP_DEBUG: matches that contradict the scroll
    int edge_debug;   // TB_EDGE_DEBUG: blocks drawn 1 at the screen's edges, 2 anywhere
};

const Rules& rules();

// Prints to standard error under TB_WIDE_DEBUG.
[[gnu::format(printf, 1, 2)]] void trace(const char* format, ...);

}  // namespace render::tracking
