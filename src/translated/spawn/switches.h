// switches.h: the environment switches of the spawn patch, each read once.
#pragma once

#include "base/env.h"

namespace engine::hooks::spawn {

struct Switches {
    // Off if the variable is unset, empty or begins with 0.
    bool debug = env_text("TB_SPAWN_DEBUG").value_or("").find_first_not_of('0') == 0;
    bool hold_flames = !env_is_set("TB_SPAWN_FLAME_HOLD_OLD");
    bool match_flames = !env_is_set("TB_SPAWN_FLAME_OLD");
    bool leave_scenery = !env_is_set("TB_SPAWN_SCENE_OLD");
};

inline const Switches& switches() {
    static const Switches values;
    return values;
}

}  // namespace engine::hooks::spawn
