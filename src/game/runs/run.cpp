// Does nothing yet: there are no stages to run. See run.h.

#include "game/runs/run.h"

#include "game/game.h"

namespace game {

void Game::start_run(uint32_t seed, bool reset_now) {
    start_run(seed, reset_now, {});
}

void Game::start_run(uint32_t, bool, const RunOptions&) {}

void Game::stage_ahead(int) {}

void Game::run_step() {}

void Game::end_run() {}

}  // namespace game
