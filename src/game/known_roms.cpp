// The images that this build knows, by the digests that the translator wrote down.
#include "game/rom.h"
#include "translated/generated.h"

namespace game {

const std::array<KnownRom, 2> kRoms = {{
    {rec_other_rom_sha1, "Tavi Brek in Solvane World (USA, Europe)", rec_other_rom_crc32},
    {rec_rom_sha1, "Tavi Brek in Solvane World (USA, Europe) (Rev 1)", rec_rom_crc32},
}};

const bool kForTestCartridge = FOR_TEST_CARTRIDGE;

}  // namespace game
