#include "support/cartridge.h"

#include <fstream>
#include <iterator>

#include "base/sha1.h"
#include "game/runs/level/rom_image.h"
#include "translated/generated.h"

namespace {

std::vector<uint8_t> read(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

bool plays_other_habits() {
    static const bool other = sha1_hex(cartridge_with_other_habits()) == rec_rom_sha1;
    return other;
}

std::string cartridge_path() {
    return plays_other_habits() ? CARTRIDGE_FOLDER "/other_habits.sms"
                                : CARTRIDGE_FOLDER "/cartridge.sms";
}

const std::vector<uint8_t>& cartridge_image() {
    static const std::vector<uint8_t> image = read(cartridge_path());
    return image;
}

const std::vector<uint8_t>& cartridge_with_other_habits() {
    static const std::vector<uint8_t> image = read(CARTRIDGE_FOLDER "/other_habits.sms");
    return image;
}

const std::vector<uint8_t>& second_revision_image() {
    static const std::vector<uint8_t> image = read(CARTRIDGE_FOLDER "/second_revision.sms");
    return image;
}

std::vector<uint8_t> padded_cartridge() {
    std::vector<uint8_t> rom = cartridge_image();
    rom.resize(game::solvane::kStageImageBytes);
    return rom;
}
