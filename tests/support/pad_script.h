// pad_script.h: plays the console's pads from a line of text, frame by frame.
//
// Entries are FRAME:WHAT, separated by blanks or commas; frames are counted from the reset.
//
//     200:a*5             button 1 for 5 frames (without * for one frame)
//     640:right*2001      right for 2001 frames; the names are up, down, left, right, a (button 1),
//                         b (button 2) and pause
//     660:a*3/12          button 1 for 3 frames, and again every 12 frames, to the end
//     700:pad2.b          a button of the second pad, with left and right held as well: one of
//                         the test cartridge's shortcuts
//     640:walk            from now on the walker plays the test cartridge (cartridge_walker.h)
//     700:C04E=1          writes a byte into the console's RAM before the frame
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "console/machine.h"
#include "support/cartridge_walker.h"

class PadScript {
  public:
    // An entry that it doesn't understand ends the program, since it is a mistake in the test.
    explicit PadScript(const std::string& text);

    // Sets the machine's pads, its pause button and RAM for its next frame, and runs it.
    void run_frame(sms::Machine& machine);
    // Runs until `frame` frames have passed since the reset.
    void run_to(sms::Machine& machine, uint64_t frame);

  private:
    struct Entry {
        uint64_t frame = 0;
        uint64_t hold = 1;
        uint64_t every = 0;  // 0: once
        uint8_t pad1 = 0;
        uint8_t pad2 = 0;
        bool pause = false;
        bool walk = false;
        int address = 0;  // 0: no byte to write
        uint8_t value = 0;
    };
    std::vector<Entry> entries_;
    CartridgeWalker walker_;
};
