#include "console/menu_sounds.h"

#include <gtest/gtest.h>

#include <cstring>
#include <memory>

#include "test_image.h"

namespace {

using menu_sfx::Id;

// An image whose sound driver plays 20 frames of a tone for nearly every request. It is silent for
// 0xA8, and hangs at 0xAE.
std::vector<uint8_t> image_with_driver() {
    std::vector<uint8_t> image(0xC000);
    put_bytes(image, 0x984F,
              {
                  0x3A, 0x10, 0xC1,  // LD A,(0xC110)
                  0xB7,              // OR A
                  0x28, 0x1D,        // JR Z,go_on
                  0xFE, 0xA8,        // CP 0xA8
                  0xC8,              // RET Z
                  0xFE, 0xAE,        // CP 0xAE
                  0x28, 0xFE,        // JR Z to itself
                  0xAF,              // XOR A
                  0x32, 0x10, 0xC1,  // LD (0xC110),A
                  0x3E, 0x14,        // LD A,20
                  0x32, 0x11, 0xC1,  // LD (0xC111),A
                  0x3E, 0x8E,        // LD A,0x8E  period 0x0FE
                  0xD3, 0x7F,        // OUT (0x7F),A
                  0x3E, 0x0F,        // LD A,0x0F
                  0xD3, 0x7F,        // OUT (0x7F),A
                  0x3E, 0x90,        // LD A,0x90  loudest
                  0xD3, 0x7F,        // OUT (0x7F),A
                  0xC9,              // RET
                  0x3A, 0x11, 0xC1,  // go_on: LD A,(0xC111)
                  0xB7,              // OR A
                  0xC8,              // RET Z
                  0x3D,              // DEC A
                  0x32, 0x11, 0xC1,  // LD (0xC111),A
                  0xC0,              // RET NZ
                  0x3E, 0x9F,        // LD A,0x9F  silence
                  0xD3, 0x7F,        // OUT (0x7F),A
                  0xC9,              // RET
              });
    return image;
}

TEST(MenuSounds, AreWhatTheGamesDriverPlays) {
    const auto machine = std::make_unique<sms::Machine>();
    machine->load_rom(image_with_driver());
    machine->reset();
    bus_write(0xFFFF, 1);  // the driver's bank isn't mapped at the moment
    machine->psg.write(0x9A);
    const auto before = std::make_unique<sms::Machine>(*machine);
    menu_sfx::make(*machine);

    const std::vector<int16_t>& sound = menu_sfx::clip(Id::Move);
    EXPECT_NEAR(double(sound.size()) / 2, 20 * 801 + 480, 10);
    EXPECT_NEAR(std::abs(sound[2000]), 8000, 10);
    EXPECT_EQ(sound.back(), 0);
    EXPECT_EQ(menu_sfx::clip(Id::Step), sound) << "each clip starts afresh";

    EXPECT_EQ(menu_sfx::clip(Id::Choose), std::vector<int16_t>(960)) << "a silent request";
    EXPECT_TRUE(menu_sfx::clip(Id::Back).empty()) << "the driver hung";
    EXPECT_TRUE(menu_sfx::clip(Id(4)).empty());
    EXPECT_TRUE(menu_sfx::clip(Id(-1)).empty());

    EXPECT_EQ(std::memcmp(&machine->cpu, &before->cpu, sizeof machine->cpu), 0);
    EXPECT_EQ(std::memcmp(&machine->psg, &before->psg, sizeof machine->psg), 0);
    EXPECT_EQ(machine->ram, before->ram);
    EXPECT_EQ(sms::g_machine, machine.get());
    EXPECT_EQ(zbus.read[0xC000 / 0x400], machine->ram.data()) << "its memory is on the bus again";

    machine->load_rom(std::vector<uint8_t>(0x8000));
    menu_sfx::make(*machine);
    EXPECT_TRUE(menu_sfx::clip(Id::Move).empty()) << "too small to hold the driver";
}

}  // namespace
