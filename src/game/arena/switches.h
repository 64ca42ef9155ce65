// switches.h: the arena's environment switches. They are for developers; a player sets none.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace game::arena {

// An earlier rule that holds before a given frame of every round, or always when that is 0 or less.
struct UntilFrame {
    std::optional<int> last;

    bool holds_at(int frame) const { return last && (*last <= 0 || frame < *last); }
};

// "X" or "X,Y".
struct GivenPlace {
    float x = 0;
    std::optional<float> y;
};

struct Switches {
    // --- earlier rules ---
    bool flash_old = false;         // TB_ARENA_FLASH_OLD: flash masks outlast a round
    bool invinc_flash_old = false;  // TB_INVINC_FLASH_OLD: no flash masks at all
    bool no_spot_filter = false;    // TB_NO_SPOT_FILTER: fighters come in at bad spots too
    bool fist_old = false;          // TB_FIST_OLD: the big fist doesn't launch
    bool bike_old = false;          // TB_ARENA_BIKE_OLD: the bike runs no creature down
    bool puff_old = false;          // TB_ARENA_PUFF_OLD: creatures fly to pieces
    bool go_song_now = false;       // TB_GO_SONG_NOW: the music cuts the start signal off
    bool nav_old = false;           // TB_NAV_OLD: the computer has no graph of ways
    bool shoot_old = false;         // TB_SHOOT_OLD: it doesn't aim
    bool wobble_old = false;        // TB_ARENA_WOBBLE_OLD: its thumb doesn't follow its guard
    bool face_old = false;          // TB_ARENA_FACE_OLD, or the above: it may steer round at once
    UntilFrame old_turns;           // TB_ARENA_OLD_TURNS: it may turn round at once
    UntilFrame old_push;            // TB_ARENA_OLD_PUSH: pushes out of walls and apart

    // --- left out ---
    bool no_music = false;        // TB_NO_MUSIC
    bool no_countdown = false;    // TB_NO_COUNTDOWN
    bool no_count_sound = false;  // TB_NO_COUNT_SOUND
    bool shower_silent = false;   // TB_SHOWER_SILENT
    bool guard_off = false;       // TB_GUARD_OFF: the computer doesn't look before it leaps
    bool dig_off = false;         // TB_DIG_OFF: it doesn't dig for boxes
    bool dig_solo = false;        // TB_DIG_SOLO: it does nothing else, and leaves opponents alone
    bool no_shield_flee = false;  // TB_NO_SHIELD_FLEE: it doesn't run from a shield

    // --- rigged rounds, see rules/rigs.cpp ---
    std::string personas;                // TB_PERSONA: B, S, R or anything else for each seat
    bool crown = false;                  // TB_CROWN: P1 has a win
    std::vector<int> wins;               // TB_WINS: "1,0,2"
    std::optional<int> dig_box;          // TB_DIG_BOX: a box is walled in, 1 to 3 blocks thick
    std::optional<GivenPlace> dig_at;    // TB_DIG_AT: the box nearest to this x
    std::optional<GivenPlace> p1_place;  // TB_ARENA_P1
    int bracelet_for = 0;                // TB_ARENA_BRACELET: player 1 to 4 has it for good
    int glove_for = 0;                   // TB_ARENA_GLOVE
    int shield_for = 0;                  // TB_ARENA_SHIELD
    int powder_for = 0;                  // TB_ARENA_POWDER
    bool cane_for_all = false;           // TB_ARENA_CANE
    std::optional<int> sudden_at;        // TB_SUDDEN_AT: seconds until the last ten
    int glove_every = 0;                 // TB_GLOVE_EVERY: frames
    int capsule_every = 0;               // TB_CAPSULE_EVERY: frames
    std::string rides;                   // TB_RIDES: B bike, C zoomrig, O boat for each seat
    std::optional<int> high_item;        // TB_HIGH_ITEM: frames between two
    int high_kind = 9;                   // TB_HIGH_KIND
    std::optional<GivenPlace> high_xy;   // TB_HIGH_XY
    int powder_at = -1;                  // TB_POWDER_AT: the frame at which P1 gets it
    int trap_at = -1;                    // TB_TRAP_AT: the frame at which the button is pressed
    int trap_rig = -1;                   // TB_TRAP_RIG: the frame from which P1 drops P3

    // --- reports, on standard error or into the file named ---
    std::optional<std::string> solid_dump;  // TB_SOLID_DUMP
    std::optional<std::string> spot_dump;   // TB_SPOT_DUMP
    bool spot_why = false;                  // TB_SPOT_WHY
    bool spot_check = false;                // TB_SPOT_CHECK
    bool edge_check = false;                // TB_EDGE_CHECK
    bool sound_trace = false;               // TB_SOUND_TRACE
    int trace_player = 0;                   // TB_ARENA_TRACE: 1 to 4
    bool jitter = false;                    // TB_ARENA_JITTER
    bool idle_check = false;                // TB_IDLE_CHECK
    bool idle_verbose = false;              // TB_IDLE_VERBOSE
    bool climb_check = false;               // TB_CLIMB_CHECK
    bool through_check = false;             // TB_THROUGH_CHECK
    bool launch_trace = false;              // TB_LAUNCH_TRACE
    bool enemy_check = false;               // TB_ENEMY_CHECK
    bool draw_log = false;                  // TB_ARENA_DRAWLOG

    // --- the computer players' reports; a trace is that of player 1 to 4 ---
    int cpu_trace = 0;           // TB_CPU_TRACE
    std::optional<int> nav_log;  // TB_NAV_LOG: from 2 on with every link
    int nav_trace = 0;           // TB_NAV_TRACE
    bool dig_check = false;      // TB_DIG_CHECK
    bool dig_why = false;        // TB_DIG_WHY
    int dig_trace = 0;           // TB_DIG_TRACE
    bool guard_log = false;      // TB_GUARD_LOG
    int guard_trace = 0;         // TB_GUARD_TRACE
};

const Switches& switches_of_environment();

}  // namespace game::arena
