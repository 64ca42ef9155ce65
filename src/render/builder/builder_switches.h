// builder_switches.h: the environment switches of the scene builder, each read once.
//
// Those whose names end in _old bring back an earlier rule, to compare pictures or speed; those in
// _debug print to the error stream. A builder gets its own copy, so a test can set any of them.
// Each field is the variable TB_ + its name in capitals.
#pragma once

#include <optional>
#include <string>

namespace render {

struct BuilderSwitches {
    // Following and decoding.
    bool rewind_wings_old = false;  // what was learned doesn't go back with a rewind
    bool late_mask_old = false;     // a left column that is masked on some lines only isn't noticed

    // Setting up.
    bool qbox_debug = false;
    bool shop_window_old = false;  // the shop's windows are searched for
    bool water_debug = false;
    bool cam_debug = false;
    bool stale_debug = false;
    bool crashwater_old = false;   // level 5 keeps its own backdrop under water
    bool pluvik_map_old = false;   // the lake rooms are looked for while the level starts, too
    bool pluvik_glow_old = false;  // no lights in the lake rooms
    bool gold_wall_old = false;    // the golden room's wall isn't continued
    float room_vignette = 0.55f;   // 0 with TB_ROOM_VIGNETTE_OLD
    double pan_from = 0;           // where the title sky's clock starts
    std::optional<double> backdrop_pan;  // pixels a frame, whatever the camera does
    bool mc_gap_old = false;             // holes under the castle's water stay dry
    bool mc_depth_old = false;           // the castle's pools have no depth table
    bool castle_perf_old = false;        // nor their own water
    bool wall_edge_old = false;          // ledges end one block sooner
    bool wall_round_rooms = false;       // and in rooms one block later
    bool king_robe_old = false;          // a band's colours are open in every room

    // The canvas.
    bool no_put_cache = false;
    bool box_old = false;           // message boxes are lit and tinted like the scene
    bool descent_perf_old = false;  // walls are looked for anew for every run
    bool wing_open_old = false;     // empty wings beside a shaft are cleared run by run
    bool zoom_perf_old = false;     // the map's edge is continued cell by cell
    bool room_above_old = false;    // walls above and below a room are lit like the scene

    // The dressing.
    int round = -1;               // corners: 0 in none of the game's levels, 1 in all
    bool lava_edge_old = false;   // inner corners are filled in lava too; sets the next
    bool lava_side_old = false;   // lava's banks are rounded
    bool lava_frame_old = false;  // only while its waves are low
    bool no_round = false;        // blocks keep their square tops
    bool round_debug = false;
    bool wave_tops_old = false;    // water filled in on the screen gets no waves
    bool title_water_old = false;  // the title's backdrops keep their reflections
    bool title_slide_old = false;  // its pictures change one after another
    bool title_flash_old = false;  // and flash when they have
    bool title_done_old = false;   // its menu is drawn in the game's first mode only

    // Sprites and the finish.
    bool door_view_old = false;      // the hall's door shows the sky's colour, not the room beyond
    bool sprite_column_old = false;  // the lake rooms hide sprites in the left column
    bool ff_picture_old = false;     // flicker is also looked for across skipped frames
    bool unseen_debug = false;
    bool hold_debug = false;
    bool bike_boom_old = false;     // the bike takes on the tiles of its blast
    bool invinc_flash_old = false;  // no pixels are marked as flashing
    bool no_sprite_fx = false;      // likewise, and the renderer leaves sprites alone
    bool shop_blink = false;        // the blank frames before the shop are shown
    bool pause_fade_old = false;  // no fade into the pause screen, and none goes back with a rewind
    bool crown_fade_old = false;  // the ending fades like any other screen
    bool arena_motion_old = false;   // the arena's sprites are matched like the game's
    bool chain_match_old = false;    // like sprites of one figure may be taken for each other
    bool chain_lend_old = false;     // and move with their neighbours
    bool subx_old = false;           // no places between pixels after skipped frames
    bool backdrop_only = false;      // nothing but the backdrops is drawn,
    bool backdrop_sprites = false;   // and with this the sprites too
    std::optional<int> atlas_debug;  // of the sprites on this line
    std::optional<std::string> wing_trace;  // the file: see sprites/wing_trace.cpp
};

// As the process's environment has them.
const BuilderSwitches& builder_switches();

}  // namespace render
