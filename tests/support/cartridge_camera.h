// cartridge_camera.h: finds the test cartridge's camera by the game's own variables. Tests use it
// to check the wide tracker, which finds the camera by comparing the picture with the level's map.
#pragma once

#include <cstdlib>

#include "console/machine.h"
#include "game_data/ram.h"

class CartridgeCamera {
  public:
    // Call it after every frame.
    void watch(const sms::Machine& machine) {
        namespace ram = game::ram;
        const sms::FrameRecord::Line& line = machine.vdp.record.lines[96];
        const bool was_running = running_;
        running_ = ram::read(machine, ram::kMode) == (0x80 | ram::kPlay) && (line.regs[1] & 0x40);

        // The variables are already a step ahead of the picture, so they only say roughly where the
        // camera is. The scroll register gives the exact column.
        const int ahead = ram::read(machine, ram::kScreenColumn) * 256 +
                          uint16_t(-ram::read_word(machine, ram::kScrollX)) / 256;
        x = ahead + int8_t(-line.regs[8] - ahead);

        // Vertically the variables only say which row of screens the camera is moving to, so the
        // changes of the scroll register are added up.
        const int step = (line.vscroll - vscroll_ + 224 + 112) % 224 - 112;
        const int row_y = ram::read(machine, ram::kScreenRow) * 192;
        const bool shaft = ram::read(machine, ram::kLevel) == 1;
        if (was_running || (shaft && std::abs(y + step - row_y) < 192)) {
            y += step;
        } else {
            y = row_y;
        }
        vscroll_ = line.vscroll;
    }

    bool running() const { return running_; }  // a level is being played and shown

    int x = 0;  // the level's pixel in the top left corner of the picture
    int y = 0;

  private:
    bool running_ = false;
    int vscroll_ = 0;
};
