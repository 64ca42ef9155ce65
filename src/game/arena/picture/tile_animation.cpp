// The game animates water, lava and the like with one of five routines, chosen by the level. They
// don't run during a match, so this file does their work.

#include "game/arena/arena.h"
#include "game_data/levels.h"
#include "game_data/rom.h"

namespace game::arena {
namespace {

struct Copy {
    uint16_t routine;  // its address in the game
    int steps;         // 4 or 6
    uint16_t table;    // in the ROM: where the tiles of each step are
    int tiles;
    uint16_t destination;  // in the video memory
};

// clang-format off
constexpr Copy kCopies[] = {
    {rom::kAnimateWater, 6, rom::kWaterSteps, 2, 0x1100},
    {rom::kAnimateSwamp, 6, rom::kSwampSteps, 2, 0x08C0},
    {rom::kAnimateLavaA, 4, rom::kLavaASteps, 3, 0x09E0},
    {rom::kAnimateBoil,  4, rom::kBoilSteps,  3, 0x08A0},
    {rom::kAnimateBoil,  6, rom::kWaterSteps, 2, 0x1100},
    {rom::kAnimateLavaB, 4, rom::kLavaBSteps, 3, 0x0B40},
};
// clang-format on

}  // namespace

void Arena::animate_tiles(sms::Machine& machine) {
    constexpr int kFramesAStep = 18;
    if (++tile_anim.frames < kFramesAStep) return;
    tile_anim.frames = 0;
    if (level < 1 || level > level::kLast) return;
    const uint16_t routine = read_u16(rom, rom::kLevelAnimations + 2 * level);
    for (const Copy& copy : kCopies) {
        if (copy.routine != routine) continue;
        int& step = copy.steps == 6 ? tile_anim.six_step : tile_anim.four_step;
        step = (step + 1) % copy.steps;
        const size_t source = rom::kBlockBank + (read_u16(rom, copy.table + 2 * step) & 0x3FFF);
        for (size_t i = 0; i < kTileBytes * copy.tiles; i++) {
            machine.vdp.vram[copy.destination + i] = read_u8(rom, source + i);
        }
    }
}

}  // namespace game::arena
