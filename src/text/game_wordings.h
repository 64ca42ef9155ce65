// game_wordings.h: translations of what the game itself says, found by its English.
#pragma once

#include <string_view>

#include "text/texts.h"

namespace tr {

// What the game is to say in place of its own `english`; null: its own is right.
const char* game_wording(std::string_view english, lang language, bool in_run);

}  // namespace tr
