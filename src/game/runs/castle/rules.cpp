#include "game/runs/castle/rules.h"

#include "base/env.h"

namespace game::solvane::castle {
namespace {

std::optional<int> env_int_if_set(const char* name) {
    return env_is_set(name) ? std::optional(env_int(name)) : std::nullopt;
}

Rules::Traces read_traces() {
    return {
        .blocks_of_level = env_int_if_set("TB_CASTLE_BLOCKS"),
        .map_of_try = env_int_if_set("TB_CASTLE_MAP"),
        .room_dump = env_int_if_set("TB_ROOM_DUMP"),
        .fill2 = env_text("TB_CASTLE_FILL2"),
        .route_file = env_text("TB_CASTLE_ROUTE"),
        .kings_rooms = env_is_set("TB_MORVAD_ROOMS"),
        .decorations = env_is_set("TB_CASTLE_DECOS"),
        .who = env_is_set("TB_WHO"),
        .rooms = env_is_set("TB_CASTLE_TRAPS"),
        .path = env_is_set("TB_CASTLE_PATH"),
        .trap_walk = env_is_set("TB_TRAP_WALK_DEBUG"),
        .spikes = env_is_set("TB_SPIKE_DEBUG"),
        .shower_edge = env_is_set("TB_SHOWER_EDGE"),
        .tries = env_is_set("TB_CASTLE_DEBUG"),
        .sides = env_is_set("TB_CASTLE_SIDES"),
        .empty_rooms = env_is_set("TB_CHECK_EMPTY"),
        .walkers = env_is_set("TB_CHECK_WALKRUN"),
        .weeds = env_is_set("TB_CHECK_WEED"),
        .pools = env_is_set("TB_CASTLE_POOLS"),
    };
}

}  // namespace

const Rules& environment_rules() {
    static const Rules rules = {
        .design_old = env_is_set("TB_CASTLE_DESIGN_OLD"),
        .pool_old = env_is_set("TB_CASTLE_POOL_OLD"),
        .item_old = env_is_set("TB_CASTLE_ITEM_OLD"),
        .walkrun_old = env_is_set("TB_CASTLE_WALKRUN_OLD"),
        .shower_old = env_is_set("TB_CASTLE_SHOWER_OLD"),
        .weed_old = env_is_set("TB_CASTLE_WEED_OLD"),
        .spikes_old = env_is_set("TB_CASTLE_SPIKES_OLD"),
        .wet_doors_old = env_is_set("TB_WET_DOORS_OLD"),
        .pithole_old = env_is_set("TB_CASTLE_PITHOLE_OLD"),
        .shower_edge_old = env_is_set("TB_SHOWER_EDGE_OLD"),
        .shower_head_old = env_is_set("TB_SHOWER_HEAD_OLD"),
        .empty_old = env_is_set("TB_CASTLE_EMPTY_OLD"),
        .frogs_old = env_is_set("TB_CASTLE_FROGS_OLD"),
        .frogwalk_old = env_is_set("TB_CASTLE_FROGWALK_OLD"),
        .flamespk_old = env_is_set("TB_CASTLE_FLAMESPK_OLD"),
        .fill2_old = env_is_set("TB_CASTLE_FILL2_OLD"),
        .boss_pool_old = env_is_set("TB_BOSS_POOL_OLD"),
        .trap_walk_old = env_is_set("TB_TRAP_WALK_OLD"),
        .inside_old = env_is_set("TB_INSIDE_OLD"),
        .finale_short = env_is_set("TB_FINALE_SHORT"),
        .traps_still = env_is_set("TB_TRAPS_STILL"),
        .no_enemy = env_is_set("TB_CASTLE_NOENEMY"),
        .crusher_test = env_is_set("TB_CRUSHER_TEST"),
        .ball_at = env_int_if_set("TB_CASTLE_BALL_AT"),
        .trace = read_traces(),
    };
    return rules;
}

}  // namespace game::solvane::castle
