// title_art.h: where the title's remastered pictures come from.
//
// They are carried sealed (sealed.h) and open only with the supported ROM. A build that carries
// none shows the title as the console draws it.
#pragma once

#include <cstdint>
#include <vector>

#include "game/sealed.h"
#include "render/scene/title_pictures.h"

namespace title_art {

bool unseal(const std::vector<uint8_t>& rom);
bool unseal(const std::vector<uint8_t>& rom, const SealedBlock& block);
const Art* get();  // null: none; otherwise valid until the process ends

}  // namespace title_art
