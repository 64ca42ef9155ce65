// Entering and leaving the arena works; the match itself does nothing yet. See arena.h.

#include "game/arena/arena.h"

#include "text/texts.h"

namespace game::arena {

const std::array<const char*, 9> Arena::kStageNames = {
    "ANY", "MT OVRAND", "PIRRU", "MT DUNMO", "HEMLAR", "TARPO", "TOSKEL", "LAKE GLENNA", "CASTLE"};

bool Arena::begin(sms::Machine&, const std::vector<uint8_t>&, uint32_t, const Who*,
                  std::string* err) {
    if (err) *err = tr::fill(tr::SAY_NOT_YET, {{"mode", tr::MODE_ARENA}});
    return false;
}

void Arena::step(sms::Machine&, const uint8_t*) {}
std::vector<std::string> Arena::hud() const {
    return {};
}
const uint8_t* Arena::own16(int) const {
    return nullptr;
}
std::string Arena::winner_text(int) const {
    return "";
}
std::string Arena::clock() const {
    return "";
}
std::string Arena::stat_line(int, int) const {
    return "";
}
std::string Arena::title(int) const {
    return "";
}
uint8_t Arena::suit_colour(const sms::Machine&, int) const {
    return 0;
}

}  // namespace game::arena
