// The game animates water, lava and the like with one of five routines, chosen by the level. Its
// code no longer runs in a match, so here they are again.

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
    // routine  steps  table  tiles  destination
    {0x15D2,    6,     0x1620,  2,   0x1100},
    {0x15DF,    6,     0x162C,  2,   0x08C0},
    {0x15EC,    4,     0x1638,  3,   0x09E0},
    {0x15F9,    4,     0x1640,  3,   0x08A0},
    {0x15F9,    6,     0x1620,  2,   0x1100},
    {0x1612,    4,     0x1648,  3,   0x0B40},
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
