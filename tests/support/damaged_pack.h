// damaged_pack.h: an art pack as a damaged file would give it, if the reader found no fault.
//
// If a test damages the bytes of a file, it nearly always hits a pixel, or the reader refuses the
// file. So this also damages the numbers that the builder and the renderer calculate with, up to
// the worst values that the reader accepts.
#pragma once

#include <random>

#include "render/scene/art_pack.h"

render::ArtPack damaged(render::ArtPack pack, std::mt19937& chance);
