// face.h: light and shade on the stone's face: slanting bands, rims, and a few cracks.
#pragma once

#include "packgen/paint/img.h"

namespace packgen {

inline constexpr int kDarkestFaceShade = -3;
inline constexpr int kLightestFaceShade = 2;

// `body` is the stone's front with its signs, `face` only its plain grey.
Grid<int> face_shade(const Mask& body, const Mask& face);

}  // namespace packgen
