// rules.h: the switches that bring an earlier way of painting back.
#pragma once

#include "base/env.h"

namespace packgen {

struct Rules {
    bool curtain_old = false;     // the shop's curtains stay as they were redrawn
    bool hall14_old = false;      // so does the hall of level 14
    bool cave_floor_old = false;  // no bands of rock on a cave's floor
    bool sky_top_old = false;     // a sky keeps the thin band at its top
    bool strip_seam_old = false;  // a strip's last piece may run over the seam onto the first
};

inline const Rules& rules_from_env() {
    static const Rules rules = {
        .curtain_old = env_is_set("TB_CURTAIN_OLD"),
        .hall14_old = env_is_set("TB_HALL14_OLD"),
        .cave_floor_old = env_is_set("TB_CAVE_FLOOR_OLD"),
        .sky_top_old = env_is_set("TB_SKY_TOP_OLD"),
        .strip_seam_old = env_is_set("TB_STRIP_SEAM_OLD"),
    };
    return rules;
}

}  // namespace packgen
