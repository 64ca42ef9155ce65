// Entering and leaving the arena.

#include "game/game.h"

namespace game {

bool Game::start_arena(uint32_t seed, const arena::Who* who, std::string* err) {
    end_run();
    reset();
    if (!arena.begin(machine, rom_copy, seed, who, err)) {
        end_arena();
        return false;
    }
    renew_pictures();
    builder_renewals++;
    arena_round = arena.round;
    return true;
}

void Game::end_arena() {
    if (!arena.active && machine.rom == rom_copy) return;
    arena.active = false;
    put_rom_back();
    reset();
}

}  // namespace game
