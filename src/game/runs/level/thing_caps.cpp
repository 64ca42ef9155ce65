#include "game/runs/level/thing_caps.h"

#include <algorithm>
#include <cstdlib>

#include "base/env.h"
#include "game_data/blocks.h"

namespace game::solvane {

bool screen_has_room(const std::vector<ThingList>& lists, int screen) {
    constexpr int kMostOnScreen = 6;
    constexpr int kMostOnTwo = 10;
    static const bool cap_old = env_is_set("TB_SCREEN_CAP_OLD");
    const auto count = [&](int i) {
        return i >= 0 && i < std::ssize(lists) ? lists[i].count() : 0;
    };
    const int beside = std::max(count(screen - 1), count(screen + 1));
    return cap_old || (count(screen) < kMostOnScreen && count(screen) + beside < kMostOnTwo);
}

bool too_close(const ThingList& list, int x, int y) {
    static const bool stack_old = env_is_set("TB_STACK_OLD");
    return !stack_old && std::ranges::any_of(list.things, [&](Thing thing) {
        return std::abs(thing.x - x) < block::kPixels && std::abs(thing.y - y) < block::kPixels;
    });
}

}  // namespace game::solvane
