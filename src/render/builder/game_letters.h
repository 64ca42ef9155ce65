// game_letters.h: letters of the game's own texts that the console hasn't got.
//
// In other languages than English the game's message boxes and its ending's story hold blanks where
// the console's font has no letter. Here are the pixels of those letters, at their places in the
// console's picture. Whoever draws a picture of the game sets them in it.
#pragma once

#include <cstdint>
#include <vector>

namespace sms {
struct Machine;
}

namespace render {

struct LetterPixel {
    uint8_t x, y;    // in the console's picture
    uint8_t colour;  // of the console: 0b00BBGGRR
};

std::vector<LetterPixel> message_letters(const sms::Machine& machine);
std::vector<LetterPixel> ending_letters(const sms::Machine& machine);

// Sets both in the console's own picture.
void draw_game_letters(sms::Machine& machine);

}  // namespace render
