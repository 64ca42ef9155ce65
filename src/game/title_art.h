// title_art.h: where the title's remastered pictures come from.
//
// A build carries them sealed (sealed.h), and they open only with the supported ROM. A build
// without them shows the title as the console draws it.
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
