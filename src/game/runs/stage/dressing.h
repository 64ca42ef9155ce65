// dressing.h: finds room and places decorations, for the steps that dress the bare ground.
#pragma once

#include "game/runs/stage/work.h"

namespace game::solvane::maker {

// Whether a cell is sky now and was sky before the ground was painted.
bool is_open(const Work& work, int row, int col);
bool area_open(const Work& work, int top, int left, int rows, int cols);
void put_if_open(Work& work, int row, int col, int b);

// Paints the decoration if there is room for it and its edges match the scenery beside them.
bool try_decoration(Work& work, const Decoration& decoration, int top, int left);

}  // namespace game::solvane::maker
