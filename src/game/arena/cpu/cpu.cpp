// The computer players take their seats but don't think yet.

#include "game/arena/cpu/cpu.h"

namespace game::arena::cpu {

void nav_tick(Arena&) {}
void dig_tick(Arena&) {}
void cpu_move(Arena&, int, uint8_t&) {}
void cpu_shoot(Arena&, int, uint8_t&) {}
void thumb(const Arena&, Fighter&, uint8_t&, int) {}
void guard(Arena&, int, uint8_t&, int) {}
void forget_way(Fighter&) {}
void block_broken(Arena&, int, float, float, std::optional<Box::Kind>) {}
void dig_walls(Arena&, sms::Machine&) {}

}  // namespace game::arena::cpu
