// song.h: tunes and effects, from music/:
//
//     song 01 meadow           number and name; the game plays it by request 80 + number
//     tempo 6                  frames in a sixteenth note; effects use 1, and so count frames
//     track 0 tone 0           the driver's record (0 to 3 music, 4 to 6 effects) and its channel:
//                              tone 0 to 2, or noise
//     E3 V4 O4 L2  again  c e g+ > c4 < r  [2 d d ]
//
//     c d e f g a b  notes, "+" a half tone up, then the length in sixteenths (default: L)
//     r              silence
//     O4  >  <  L2   octave, one up, one down; the usual length
//     V4  E3  S-3    attenuation 0 (loud) to 15; the driver's envelope; slide each frame
//     N4             noise of that kind, for the usual length
//     [3 ... ]       three times
//     again          the tune repeats from here for ever
#pragma once

#include <filesystem>

namespace pack {

class Assembly;

void write_songs(const std::filesystem::path& folder, Assembly& out);

}  // namespace pack
