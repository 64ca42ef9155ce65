#include "game/runs/stage/stage_maker.h"

namespace game::solvane {

int arena_narrow = 0;

bool make_stage(std::vector<uint8_t>&, unsigned, int, Stage*, std::string* err, bool, int, bool,
                bool) {
    if (err) *err = "stages can't be made yet";
    return false;
}

}  // namespace game::solvane
