#include "game/runs/shaft/shaft.h"

#include "base/env.h"
#include "game/runs/level/trace.h"
#include "game/runs/shaft/shaft_work.h"

namespace game::solvane {

ShaftRules ShaftRules::from_environment() {
    return {.look = env_int("TB_SHAFT_LOOK"),
            .layout_old = env_is_set("TB_SHAFT_OLD"),
            .storm_old = env_is_set("TB_STORM_SHAFT_OLD"),
            .storm_stack_old = env_is_set("TB_STORM_STACK_OLD"),
            .ends_old = env_is_set("TB_SHAFT_ENDS_OLD"),
            .boss_pool_old = env_is_set("TB_BOSS_POOL_OLD"),
            .inside_old = env_is_set("TB_INSIDE_OLD"),
            .trace_tries = env_is_set("TB_VERT_DEBUG"),
            .trace_caps = env_is_set("TB_CAP_DEBUG"),
            .trace_things = env_is_set("TB_SHAFT_WHO")};
}

bool make_vertical(RomImage& rom, Schedule run, int stage, Stage* out, std::string* err,
                   const ShaftRules& rules) {
    const int look = rules.look >= 1 ? rules.look : shaft_look(run, stage);
    if (look != level::kShaft) {
        std::string why;
        if (make_vertical_look(rom, run.seed, stage, look, out, &why, rules)) return true;
        trace(rules.trace_tries, "vertical: the other look failed (%s): Mt Ovrand's\n",
              why.c_str());
    }
    return shaft::make_in_own_look(rom, run.seed, stage, out, err, rules);
}

}  // namespace game::solvane
