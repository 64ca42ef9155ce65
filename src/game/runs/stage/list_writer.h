// list_writer.h: finds room in the ROM image for a stage's enemy lists.
//
// The lists must be in the same bank as the game's own. They overwrite the game's lists and use the
// bank's free end, which also holds the pointers to them. If there isn't enough room, screens lose
// things, but never the first or the last one.
#pragma once

#include <string>
#include <vector>

#include "game/runs/level/things.h"

namespace game::solvane::maker {

// The lists of a boat stage's row above the surface, which shows these screens of the boat level.
std::vector<ThingList> surface_lists(const RomImage& rom, const std::vector<int>& screens);

// The pointers to the `surface` lists, if any, come before those to the stage's own.
bool write_lists(RomImage& rom, std::vector<ThingList>& lists,
                 const std::vector<ThingList>& surface, bool leftward, std::string* err);

}  // namespace game::solvane::maker
