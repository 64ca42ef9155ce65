// pack: turns the cartridge's pictures, maps and tunes into assembler text.
//
//     pack CARTRIDGE_FOLDER OUTPUT_FILE             writes everything as data
//     pack CARTRIDGE_FOLDER --pictures OUTPUT_FOLDER  draws every level and screen, to look at
//
// With --other-habits at the end, either command works on the other image: pictures in
// other_habits/pictures/ replace those of the same name, and the lines in other_habits/levels/ are
// added to the levels.
#include <cstring>
#include <iostream>

#include "assembly.h"
#include "figures.h"
#include "level.h"
#include "palette.h"
#include "preview.h"
#include "screen.h"
#include "song.h"
#include "text.h"
#include "theme.h"

namespace {

struct Cartridge {
    pack::Palettes palettes;
    std::map<std::string, pack::Theme> themes;
    std::vector<pack::Level> levels;
    std::vector<pack::StillScreen> screens;
    pack::Assembly data;
};

Cartridge read_cartridge(const std::filesystem::path& folder, bool other_habits) {
    Cartridge cartridge;
    const std::filesystem::path art = folder / "art";
    const std::filesystem::path other = folder / "other_habits";
    pack::Pictures pictures = pack::read_pictures(art / "pictures");
    if (other_habits) {
        for (const auto& [name, picture] : pack::read_pictures(other / "pictures"))
            pictures.at(name) = picture;
    }
    const std::set<std::string> places = pack::read_places(folder / "memory_map.txt");
    cartridge.palettes = pack::write_palettes(art / "palettes.txt", places, cartridge.data);
    const std::set<std::string> skins =
        pack::write_figures(art / "figures.txt", pictures, places, cartridge.data);
    cartridge.screens =
        pack::write_screens(art / "screens.txt", pictures, cartridge.palettes, cartridge.data);

    for (const auto& path : pack::text_files(art / "themes"))
        cartridge.themes[path.stem().string()] = pack::read_theme(path, pictures);
    const pack::ThingKinds kinds =
        pack::write_thing_kinds(folder / "levels/things.txt", cartridge.data);
    for (int number = 1; number <= pack::kLevels; number++) {
        const std::string file =
            "level_" + std::string(number < 10 ? "0" : "") + std::to_string(number) + ".txt";
        std::vector<pack::Line> lines = pack::read_lines(folder / "levels" / file);
        if (other_habits && std::filesystem::exists(other / "levels" / file)) {
            const std::vector<pack::Line> more = pack::read_lines(other / "levels" / file);
            lines.insert(lines.end(), more.begin(), more.end());
        }
        cartridge.levels.push_back(pack::read_level(lines, cartridge.themes, pictures, kinds));
    }
    for (auto& [name, theme] : cartridge.themes) {
        std::set<uint8_t> shown;
        for (const pack::Level& level : cartridge.levels) {
            if (level.theme != name) continue;
            for (const pack::Screen& screen : level.screens)
                shown.insert(screen.begin(), screen.end());
        }
        theme.keep_only(shown);
    }
    cartridge.data.place("empty_block");
    for (int i = 0; i < 4; i++) cartridge.data.word(0);
    std::map<pack::BlockWords, std::string> written_blocks;
    for (const auto& [name, theme] : cartridge.themes)
        pack::write_theme(theme, written_blocks, cartridge.data);
    cartridge.data.place("trap_block_pictures");
    for (const char* castle : {"castle", "night_castle"})
        pack::write_trap_block(cartridge.themes.at(castle), cartridge.data);
    pack::write_levels(cartridge.levels, cartridge.themes, skins, cartridge.data);
    if (other_habits)
        pack::write_later_pictures(cartridge.levels, cartridge.themes, pictures, cartridge.data);
    pack::write_songs(folder / "music", cartridge.data);
    return cartridge;
}

}  // namespace

int main(int count, char** arguments) {
    const bool other_habits = count > 3 && std::strcmp(arguments[count - 1], "--other-habits") == 0;
    count -= other_habits;
    const bool pictures = count == 4 && std::strcmp(arguments[2], "--pictures") == 0;
    if (count != 3 && !pictures) {
        std::cerr << "usage: pack CARTRIDGE_FOLDER OUTPUT_FILE [--other-habits]\n"
                     "       pack CARTRIDGE_FOLDER --pictures OUTPUT_FOLDER [--other-habits]\n";
        return 2;
    }
    try {
        const Cartridge cartridge = read_cartridge(arguments[1], other_habits);
        if (pictures) {
            pack::draw_levels(cartridge.levels, cartridge.themes, cartridge.palettes, arguments[3]);
            pack::draw_screens(cartridge.screens, cartridge.palettes, arguments[3]);
        } else {
            pack::write_if_changed(arguments[2], cartridge.data.text());
        }
    } catch (const std::exception& error) {
        std::cerr << "pack: " << error.what() << "\n";
        return 1;
    }
    return 0;
}
