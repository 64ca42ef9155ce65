// game_wordings.h: translations of what the game itself says, found by its English.
#pragma once

#include <span>
#include <string_view>

#include "text/texts.h"

namespace tr {

// Lines and pages end as the game's own do: rom_texts.h.
struct GameWording {
    bool of_a_place;             // true only where it stands in the story's levels, not in a run
    const char* in[kLanguages];  // by lang; English as in the image
};

std::span<const GameWording> game_wordings();

// What the game is to say in place of its own `english`; null: its own is right.
const char* game_wording(std::string_view english, lang language, bool in_run);

}  // namespace tr
