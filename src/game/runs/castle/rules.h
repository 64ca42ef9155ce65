// rules.h: the castle maker's switches. With none set they are today's rules and silence.
#pragma once

#include <optional>
#include <string>

namespace game::solvane::castle {

struct Rules {
    // Earlier rules.
    bool design_old = false;     // every room is built, the longest walk is the way, no late passes
    bool pool_old = false;       // the finale's floor spikes are chosen by count too
    bool item_old = false;       // loose items stay in the pool and in the rooms
    bool walkrun_old = false;    // walkers stay where they were put
    bool shower_old = false;     // shower rooms aren't fitted to their exit
    bool weed_old = false;       // weeds grow on dry land
    bool spikes_old = false;     // no spike traps or runs, and creatures may stand by spikes
    bool wet_doors_old = false;  // trap rooms may have water at their doors
    bool pithole_old = false;    // spike runs may lie by a hole in the floor
    bool shower_edge_old = false;  // the shower keeps its place and width
    bool shower_head_old = false;  // the widened shower cuts through walls
    bool empty_old = false;        // no walkers for empty rooms
    bool frogs_old = false;        // no frogs
    bool frogwalk_old = false;     // a frog is content with a floor of two blocks
    bool flamespk_old = false;     // knights are pruned like any creature
    bool fill2_old = false;        // no second fill
    bool boss_pool_old = false;    // the bosses' helpers are in the pool
    bool trap_walk_old = false;    // the flow alone decides whether a room can be crossed
    bool inside_old = false;       // things aren't lifted out of blocks

    // Aids for trying things out. Rooms are named by row * 10 + column.
    bool finale_short = false;     // the king sits next to the hall
    bool traps_still = false;      // trap rooms come without what moves
    bool no_enemy = false;         // the dressing places no creatures
    bool crusher_test = false;     // two crushers in the hall
    std::optional<int> ball_at{};  // a room that gets the goal too

    // What is told on standard error.
    struct Traces {
        std::optional<int> blocks_of_level;
        std::optional<int> map_of_try;
        std::optional<int> room_dump;
        std::optional<std::string> fill2;  // "2" also draws the rooms that stay empty
        std::optional<std::string> route_file;
        bool kings_rooms = false, decorations = false, who = false, rooms = false, path = false;
        bool trap_walk = false, spikes = false, shower_edge = false, tries = false, sides = false;
        bool empty_rooms = false, walkers = false, weeds = false, pools = false;
    } trace{};
};

// The switches of the environment, read once.
const Rules& environment_rules();

}  // namespace game::solvane::castle
